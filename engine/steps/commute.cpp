#include "engine/steps/commute.h"

#include <algorithm>

#include "engine/algebra/formula.h"
#include "engine/names/term_class.h"
#include "engine/terms/error_term.h"
#include "engine/terms/special_names.h"

using namespace formula;

namespace {

// A move is the exchange of two neighbouring runs: from first to middle, and from there to end.
struct Exchange {
  int first;
  int middle;
  int end;
};

Exchange ExchangeFor(int first, int end, int destination) {
  return destination < first ? Exchange{destination, first, end}
                             : Exchange{first, end, destination};
}

template <class Reorder>
void ReorderChildren(Term term, Reorder reorder) {
  Terms children = TakeChildren(term);
  reorder(children);
  for (int i = 0; OwnedTerm & child : children) Put(term, i++, std::move(child));
}

}  // namespace

bool CanMoveChildRange(Term term, int first, int end, int destination) {
  if (destination >= first && destination <= end) return false;
  if (Is(term, Kind::Sum)) return true;

  const Exchange runs = ExchangeFor(first, end, destination);
  // d x stays together, or the integral would lose its variable.
  for (const int cut : {runs.first, runs.middle, runs.end})
    if (cut > 0 && cut < ChildCount(term) && IsDifferentialOperator(Child(term, cut - 1)))
      return false;
  for (int left = runs.first; left < runs.middle; ++left) {
    oPollUserBreak();
    for (int right = runs.middle; right < runs.end; ++right)
      if (!TermsCommute(Child(term, left), Child(term, right))) return false;
  }
  // An operator that ends the product must not come to act on anything.
  const auto isOperator = [&](int i) { return TermClass(Child(term, i)) == NameClass::Operator; };
  return runs.end < ChildCount(term) || isOperator(runs.middle - 1) == isOperator(runs.end - 1);
}

void MoveChildRange(Term term, int first, int end, int destination) {
  const Exchange runs = ExchangeFor(first, end, destination);
  ReorderChildren(term, [&](Terms& children) {
    const auto start = children.begin();
    std::rotate(start + runs.first, start + runs.middle, start + runs.end);
  });
}

Term CommuteStep(Term term) {
  OwnedTerm owned(term);
  if (!IsCommutableTerm(term)) RaiseErrorAtTerm(Message::BadCommute, term);
  for (int i = 1; i < ChildCount(term); ++i)
    if (!CanMoveChildRange(term, i, ChildCount(term), 0))
      RaiseErrorAtTerm(Message::FactorsDoNotCommute, term);
  ReorderChildren(term, [](Terms& children) { std::ranges::reverse(children); });
  return owned.release();
}

void ReapplyCommuteDrag(SelectedPart part, std::span<const std::int32_t> words) {
  auto [term, code] = part;
  if (!IsCommutableTerm(term) || words.empty()) RaiseErrorAtTerm(Message::SelectionGone, term);
  const int destination = words.front();
  // A path keeps no range of a dot product, but there is only one way to each of its ends.
  if (Is(term, Kind::DotProduct) && IsWholeCode(code))
    code = destination == 0 ? RangeCode(1, 2) : RangeCode(0, 1);

  const int first = FirstOfRangeCode(code), end = EndOfRangeCode(code);
  if (first < 0 || first >= end || destination < 0 || std::max(end, destination) > ChildCount(term))
    RaiseErrorAtTerm(Message::SelectionGone, term);
  if (!CanMoveChildRange(term, first, end, destination))
    RaiseErrorAtTerm(Message::FactorsDoNotCommute, term);
  MoveChildRange(term, first, end, destination);
}
