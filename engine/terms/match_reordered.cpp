// Matching a sum or product whose children stand in another order than the pattern's, or are more.
#include <algorithm>
#include <array>
#include <bitset>

#include "engine/names/term_class.h"
#include "engine/terms/build.h"
#include "engine/terms/matcher.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"

namespace {

constexpr int kMostChildren = 16;
using ChildSet = std::bitset<kMostChildren>;
using ChildOrder = std::vector<int>;

// Every part of the pattern is given one child of the term, by trial and backtracking; wildcards
// then also collect the children that are left over. What nobody takes is the rest.
class ReorderedMatch {
 public:
  ReorderedMatch(Matcher& matcher, Term term, Term pattern)
      : matcher_(matcher), term_(term), pattern_(pattern) {}

  bool run() { return scanCandidates() && assignFrom(0); }

 private:
  int childCount() const { return ChildCount(term_); }
  int partCount() const { return ChildCount(pattern_); }
  Term part(int p) const { return SkipParentheses(Child(pattern_, p)); }
  bool isWildcard(int p) const { return Is(part(p), Kind::Wildcard); }
  bool mayLeaveRest() const { return matcher_.depth == 0; }

  bool scanCandidates();
  bool assignFrom(int turn);
  bool bindWildcards();
  bool gather(const std::array<ChildSet, kMostChildren>& covered);
  bool isAllowedOrder(const ChildOrder& order) const;
  Term copyOf(const ChildOrder& children) const;
  ChildOrder membersOf(ChildSet set) const;

  Matcher& matcher_;
  Term term_;
  Term pattern_;
  std::array<ChildSet, kMostChildren> candidates_{};  // for each part
  ChildSet contested_;                                // candidates of several parts
  ChildOrder turns_;                                  // the parts, wildcards last
  std::array<int, kMostChildren> chosen_{};           // for each part
  ChildSet taken_;
};

ChildOrder ReorderedMatch::membersOf(ChildSet set) const {
  ChildOrder members;
  for (int t = 0; t < childCount(); ++t)
    if (set[t]) members.push_back(t);
  return members;
}

Term ReorderedMatch::copyOf(const ChildOrder& children) const {
  Term copy = NewNaryTerm(KindOf(term_), 0);
  for (int t : children) AppendChild(copy, CopyTerm(Child(term_, t)));
  return ChildCount(copy) == 1 ? KeepOnlyChild(copy, 0) : copy;
}

bool ReorderedMatch::scanCandidates() {
  const ScopedSet trial(matcher_.mode, Matcher::Mode::Trial);
  ChildSet wanted;
  for (bool wildcards : {false, true}) {
    for (int p = 0; p < partCount(); ++p) {
      if (isWildcard(p) != wildcards) continue;
      for (int t = 0; t < childCount(); ++t)
        candidates_[p][t] = matcher_.match(Child(term_, t), part(p));
      if (candidates_[p].none()) return false;
      contested_ |= wanted & candidates_[p];
      wanted |= candidates_[p];
      turns_.push_back(p);
    }
  }
  return mayLeaveRest() || static_cast<int>(wanted.count()) == childCount();
}

bool ReorderedMatch::assignFrom(int turn) {
  oPollUserBreak();
  if (turn == partCount()) return bindWildcards();
  const int p = turns_[turn];
  // Children that no other part could take come first.
  for (bool contested : {false, true}) {
    for (int t = 0; t < childCount(); ++t) {
      if (!candidates_[p][t] || taken_[t] || contested_[t] != contested) continue;
      const std::size_t mark = matcher_.mark();
      chosen_[p] = t;
      taken_[t] = true;
      if ((isWildcard(p) || matcher_.match(Child(term_, t), part(p))) && assignFrom(turn + 1))
        return true;
      taken_[t] = false;
      matcher_.undo(mark);
    }
  }
  return false;
}

bool ReorderedMatch::bindWildcards() {
  std::array<ChildSet, kMostChildren> covered{};
  ChildSet left = ~taken_;
  for (int p = 0; p < partCount(); ++p) {
    covered[p][chosen_[p]] = true;
    if (!isWildcard(p)) continue;
    const ChildSet more = left & candidates_[p];
    if (more.any() &&
        matcher_.bindWildcard(OwnedTerm(copyOf(membersOf(covered[p] | more))), part(p))) {
      covered[p] |= more;
      left &= ~more;
    } else if (!matcher_.match(Child(term_, chosen_[p]), part(p))) {
      return false;
    }
  }
  return gather(covered);
}

// Summands may stand in any order; a factor may pass only those with which it commutes.
bool ReorderedMatch::isAllowedOrder(const ChildOrder& order) const {
  if (Is(term_, Kind::Sum)) return true;
  for (auto first = order.begin(); first != order.end(); ++first)
    for (auto second = first + 1; second != order.end(); ++second)
      if (*first > *second && !TermsCommute(Child(term_, *first), Child(term_, *second)))
        return false;
  return true;
}

// Brings the covered children together in the pattern's order, if possible where the first stands.
bool ReorderedMatch::gather(const std::array<ChildSet, kMostChildren>& covered) {
  ChildOrder block;
  ChildSet uncovered = ~ChildSet{};
  for (int p = 0; p < partCount(); ++p) {
    std::ranges::copy(membersOf(covered[p]), std::back_inserter(block));
    uncovered &= ~covered[p];
  }
  const ChildOrder rest = membersOf(uncovered);
  if (!mayLeaveRest()) return rest.empty() && isAllowedOrder(block);

  const std::size_t places = rest.size() + 1;
  const std::size_t usualPlace = std::ranges::lower_bound(rest, block.front()) - rest.begin();
  for (std::size_t tried = 0; tried < places; ++tried) {
    const std::size_t place = (usualPlace + tried) % places;
    ChildOrder order = rest;
    order.insert(order.begin() + place, block.begin(), block.end());
    if (!isAllowedOrder(order)) continue;

    PatternMatch& result = *matcher_.result;
    result.restKind = KindOf(term_);
    if (place > 0) result.restBefore.reset(copyOf({rest.begin(), rest.begin() + place}));
    if (place < rest.size()) result.restAfter.reset(copyOf({rest.begin() + place, rest.end()}));
    // An operator that has lost its constant operand still acts on 1.
    if (Is(term_, Kind::Product) && TermClass(Child(term_, order.back())) == NameClass::Operator &&
        TermClass(term_) != NameClass::Operator) {
      Term after = result.restAfter.release();
      result.restAfter.reset(after ? MakeProduct(after, NewOneTerm()) : NewOneTerm());
    }
    return true;
  }
  return false;
}

}  // namespace

bool Matcher::matchReordered(Term term, Term pattern) {
  if (ChildCount(term) > kMostChildren || ChildCount(term) < ChildCount(pattern) ||
      ChildCount(pattern) == 0)
    return false;
  return ReorderedMatch(*this, term, pattern).run();
}
