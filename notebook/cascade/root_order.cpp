#include "notebook/cascade/root_order.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>
#include <vector>

#include "engine/algebra/formula.h"
#include "engine/calculus/variables.h"
#include "engine/names/names.h"
#include "engine/names/onlooking.h"
#include "engine/terms/derivation.h"
#include "engine/terms/sources.h"
#include "notebook/cascade/cascade.h"
#include "portable/runtime/scoped.h"

using namespace formula;

namespace {

constexpr char kMark = '>';

Term FirstNameIn(Term term) {
  if (FindVarRecord(term)) return term;
  for (Term part : Children(term))
    if (const Term name = FirstNameIn(part)) return name;
  return nullptr;
}

// 3 of x - 3
std::optional<double> RootOf(Term factor) {
  const Term x = FirstNameIn(factor);
  if (!x) return std::nullopt;
  const auto at = [&](int place) { return FiniteValueOf(Substituted(factor, x, Int(place))); };
  const auto start = at(0), next = at(1), last = at(2);
  if (!start || !next || !last || start->im != 0) return std::nullopt;
  const double slope = next->re - start->re;
  if (slope == 0 || std::abs(last->re - next->re - slope) > 1e-9 * std::abs(slope))
    return std::nullopt;
  return -start->re / slope;
}

// Of -(x - 3)(x + 2) = 0; null when there is none.
Term ProductIn(Term equation) {
  Term left = Is(equation, Kind::Equal) ? Child(equation, 0) : nullptr;
  if (Is(left, Kind::Negation)) left = Child(left, 0);
  return Is(left, Kind::Product) ? left : nullptr;
}

struct LinearFactor {
  int index;
  double root;
};

// Of (x - 3)(x + 2) = 0. None when a factor has another form.
std::vector<LinearFactor> LinearFactorsOf(Term equation) {
  const Untraced look;
  const ScopedSet unchanged(gMayMakeWorking, false);
  std::vector<LinearFactor> found;
  const Term product = ProductIn(equation);
  if (!product) return found;
  for (int i = 0; i < ChildCount(product); ++i) {
    if (!FirstNameIn(Child(product, i))) continue;
    const auto root = RootOf(Child(product, i));
    if (!root) return {};
    found.push_back({i, *root});
  }
  return found;
}

std::string RanksOf(const std::vector<LinearFactor>& factors) {
  std::string ranks;
  for (const LinearFactor& factor : factors)
    ranks += static_cast<char>('a' + std::ranges::count_if(factors, [&](const LinearFactor& other) {
                                 return other.root < factor.root;
                               }));
  return ranks;
}

bool IsSolvedByFactors(Term conclusion) {
  return std::ranges::any_of(DependentsOf(conclusion), PicksFactor);
}

// Whether something else than the next step reads a solution. In a damaged file the steps may form
// a circle.
bool IsSolutionUsed(Term conclusion) {
  std::vector<Term> steps{conclusion};
  for (std::size_t i = 0; i < steps.size(); ++i)
    for (Term dependent : DependentsOf(steps[i])) {
      if (!Is(dependent, Kind::Conclusion) || Sources(dependent).front() != steps[i] ||
          IsWorkingStatement(dependent))
        return true;
      if (!std::ranges::count(steps, dependent)) steps.push_back(dependent);
    }
  return false;
}

}  // namespace

RootOrder::RootOrder(Term conclusion, Term formula) : conclusion_(conclusion) {
  if (!IsSolvedByFactors(conclusion)) return;
  for (const std::string& text : NotedNames(conclusion))
    if (isNote(text)) ranks_ = text.substr(1);
  if (ranks_.empty()) ranks_ = RanksOf(LinearFactorsOf(formula));
}

bool RootOrder::isNote(const std::string& text) { return text.starts_with(kMark); }

void RootOrder::keep() const {
  if (ranks_.empty() || !IsSolutionUsed(conclusion_)) return;
  const Term formula = StatementBody(conclusion_);
  const std::vector<LinearFactor> factors = LinearFactorsOf(formula);
  std::string ranks = RanksOf(factors);
  if (!std::ranges::is_permutation(ranks, ranks_)) {
    std::set<std::string> notes = NotedNames(conclusion_);
    notes.insert(kMark + ranks_);
    return NoteNames(conclusion_, notes);
  }
  const Term product = ProductIn(formula);
  std::vector<OwnedTerm> ordered;
  for (const char rank : ranks_) {
    const std::size_t place = ranks.find(rank);
    ordered.push_back(Copy(Child(product, factors[place].index)));
    ranks[place] = kMark;  // the y of x y = 0 has the same root
  }
  for (std::size_t i = 0; i < factors.size(); ++i)
    Put(product, factors[i].index, std::move(ordered[i]));
}
