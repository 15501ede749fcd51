// Simplify's rule for sums: flatten, sort, merge like summands, rebuild.
#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "engine/algebra/like_terms.h"
#include "engine/names/declarations.h"
#include "engine/names/term_class.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"

using namespace formula;

namespace {

// A summand seen as a real number times its other factors.
class ScaledSummand {
 public:
  explicit ScaledSummand(Term term)
      : term_(term), hasReal_(Is(term, Kind::Product) && Is(Child(term, 0), Kind::Real)) {}

  bool hasReal() const { return hasReal_; }
  Decimal real() const { return Decimal::of(hasReal_ ? RealValue(Child(term_, 0)) : 1); }
  // subspan(hasReal_) skips one child when a real leads and none otherwise. A term that is no
  // product is shown as a span of one over term_ itself, so the result must not outlive this
  // object.
  std::span<const Term> rest() const {
    return Is(term_, Kind::Product) ? Children(term_).subspan(hasReal_) : std::span(&term_, 1);
  }

 private:
  Term term_;
  bool hasReal_;
};

// a X + b X -> (a + b) X    a or b real
void MergeScaledSummands(CollectEntry& previous, CollectEntry& current) {
  const ScaledSummand a(previous.term);
  const ScaledSummand b(current.term);
  // Equal terms go to MergeWeights in mergeLikeEntries, so two summands without a real have
  // nothing left to join here.
  if (!a.hasReal() && !b.hasReal()) return;
  if (!std::ranges::equal(a.rest(), b.rest(), TermsEqual)) return;
  const Decimal total =
      Decimal::of(previous.weight) * a.real() + Decimal::of(current.weight) * b.real();
  const double sum = total.value();
  if (!std::isfinite(sum)) return;

  // hasReal() is a stored flag, so b can still be asked after the move. Without a real, an empty
  // slot goes in front for the number. For 0.5 X - 2 X the total is -1.5: the term becomes 1.5 X
  // and the weight -1. A total of 0 gives the weight 0, so current counts as dropped along with
  // previous.
  Terms factors = Operands(Kind::Product, std::move(current.term));
  if (!b.hasReal()) factors.emplace(factors.begin());
  factors.front() = Own(NewRealLeaf(std::abs(sum)));
  current.replace({(sum > 0) - (sum < 0), 1}, NodeOf(Kind::Product, std::move(factors)));
  previous.drop();
}

// The n of ln(n) or log_b(n); 0 for any other term.
std::int32_t NumberUnderLogarithm(Term term) {
  const bool isLogarithm = Is(term, Kind::Application) && Is(Child(term, 1), Kind::Integer) &&
                           IsLogarithm(PredefinedNumberOfFunction(Child(term, 0)));
  return isLogarithm ? IntegerValue(Child(term, 1)) : 0;
}

// w ln(m) - w ln(n) -> w ln(m/n)    m/n whole
bool MergeLogarithms(CollectEntry& previous, CollectEntry& current) {
  const std::int32_t a = NumberUnderLogarithm(previous.term);
  const std::int32_t b = a > 0 ? NumberUnderLogarithm(current.term) : 0;
  // b <= 0 is tested first, as % must not meet a 0. The weights must be exact opposites: 2 ln(6) -
  // 2 ln(3) passes with 6 % 3 = 0 and becomes 2 ln(2).
  if (b <= 0 || std::max(a, b) % std::min(a, b) != 0 ||
      previous.weight.numerator != -current.weight.numerator ||
      previous.weight.denominator != current.weight.denominator ||
      !TermsEqual(Child(previous.term, 0), Child(current.term, 0)))
    return false;
  Put(current.term, 1, Int(std::max(a, b) / std::min(a, b)));
  // The weight that stood with the larger number is kept. Put has changed the term in place, so
  // replace builds the entry anew to make its fingerprint and class fit.
  current.replace(a > b ? previous.weight : current.weight, std::move(current.term));
  previous.drop();
  return true;
}

// Takes p off p X, and leaves 1 of p alone.
std::int32_t TakeNumber(Term quotient, int side) {
  Term term = Child(quotient, side);
  const bool isProduct = Is(term, Kind::Product) && ChildCount(term) > 1;
  const Term number = isProduct ? Child(term, 0) : term;
  if (!Is(number, Kind::Integer)) return 1;
  const std::int32_t value = IntegerValue(number);
  // A bare number leaves 1 in its place, while 3 X becomes X itself and not a product of one
  // factor, so that it can equal an X written without a number.
  if (!isProduct)
    Put(quotient, side, Int(1));
  else if (ChildCount(term) == 2)
    Put(quotient, side, Take(term, 1));
  else
    RemoveChildRange(term, 0, 1);
  return value;
}

// w (p X)/(q Y) -> (w p/q) X/Y
void MoveNumbersToWeight(CollectEntry& entry) {
  // Works on a copy, so the entry stays untouched when the new weight is no fraction, or is 0 and
  // would mark it as dropped. x/(2 g) with the weight -1 gives p = 1 and q = 2, hence the weight
  // -1/2 and the term x/g.
  OwnedTerm rest = Copy(entry.term);
  const std::int32_t p = TakeNumber(rest, 0), q = TakeNumber(rest, 1);
  const auto scale = DivideFractions({p, 1}, {q, 1});
  const auto weight = scale ? MultiplyFractions(entry.weight, *scale) : std::nullopt;
  if (weight && weight->numerator != 0) entry.replace(*weight, std::move(rest));
}

// x/g - x/(2 g) -> (1/2) x/g. A quotient without such a partner stays as it is written.
void MergeScaledQuotients(CollectEntries& entries) {
  const auto isQuotient = [](const CollectEntry& entry) { return Is(entry.term, Kind::Quotient); };
  if (std::ranges::count_if(entries, isQuotient) < 2) return;
  // From the fingerprint of a quotient without its numbers to the latest entry that has it.
  std::unordered_map<std::uint64_t, std::size_t> places;
  for (std::size_t i = 0; i < entries.size(); ++i) {
    if (!isQuotient(entries[i])) continue;
    CollectEntry entry(entries[i].weight, Copy(entries[i].term));
    MoveNumbersToWeight(entry);
    const auto [place, isFirst] = places.emplace(entry.fingerprint, i);
    if (isFirst) continue;
    // The place now points to i, because MergeWeights leaves the total there and a third like
    // quotient must meet that total. The earlier entry is rewritten only now that a possible
    // partner has turned up.
    CollectEntry& earlier = entries[std::exchange(place->second, i)];
    MoveNumbersToWeight(earlier);
    entries[i] = std::move(entry);
    if (TermsEqual(earlier.term, entries[i].term)) MergeWeights(earlier, entries[i], Kind::Product);
  }
  // Erased after the loop, since places holds indexes into entries.
  std::erase_if(entries, std::mem_fn(&CollectEntry::isDropped));
}

Order CompareSummands(const CollectEntry& a, const CollectEntry& b) {
  if (a.termClass != b.termClass) return a.termClass > b.termClass ? Order::Before : Order::After;
  return CompareSumTermsOfOneClass(a.term, b.term);
}

// Rebuilds a sum in three steps that depend on their order: the constructor flattens it into the
// table, mergeLikeEntries joins neighbours, and build turns the entries back into a term. Numbers
// go to constant_ or spare_ while these accept them, other summands to entries_. build releases
// the terms it uses, so it is good for one call.
class SumTable {
 public:
  explicit SumTable(OwnedTerm sum) {
    entries_.reserve(ChildCount(sum));
    add(std::move(sum), 1);
  }

  void mergeLikeEntries() {
    // absorb can bring an entry to the weight 0 without removing it. Left in, it could stand
    // between two like neighbours.
    std::erase_if(entries_, std::mem_fn(&CollectEntry::isDropped));
    MergeScaledQuotients(entries_);
    SortCollectEntries(entries_, CompareSummands);
    // A merge moves the total to the later entry, so of three equal terms the second carries the
    // sum on to the third.
    for (std::size_t i = 1; i < entries_.size(); ++i) {
      oPollUserBreak();
      if (TermsEqual(entries_[i - 1].term, entries_[i].term))
        MergeWeights(entries_[i - 1], entries_[i], Kind::Product);
      else if (!MergeLogarithms(entries_[i - 1], entries_[i]))
        MergeScaledSummands(entries_[i - 1], entries_[i]);
    }
  }

  OwnedTerm build() {
    Terms summands;
    summands.reserve(entries_.size() + 1);
    for (CollectEntry& entry : entries_) {
      if (entry.isDropped()) continue;
      const auto [numerator, denominator] = entry.weight;
      Term scaled = MakeScaledTerm(entry.term.release(), std::abs(numerator), denominator);
      summands.push_back(NegatedIf(numerator < 0, Own(scaled)));
    }
    // constant_ may have changed since spare_ was filled, so the addition is tried again. If it is
    // refused, the larger number is pushed here and the smaller stays in constant_ to be pushed
    // after it: 1e16, then 1.
    if (spare_.value() != 0 && !constant_.add(spare_, 1)) {
      if (std::abs(spare_.value()) < std::abs(constant_.value())) std::swap(spare_, constant_);
      summands.push_back(spare_.term());
    }
    const bool hasConstant = constant_.value() != 0;
    if (hasConstant) summands.push_back(constant_.term());
    OwnedTerm sum = Joined(Kind::Sum, std::move(summands));
    // 3 i + 2 -> 2 + 3 i
    if (hasConstant && Is(sum, Kind::Sum)) OrderLastTwoSummands(sum, ChildCount(sum));
    return Unwrapped(std::move(sum));
  }

 private:
  void add(OwnedTerm term, int sign) {
    CheckRecursionDepth(term);
    // The sign travels down the recursion: in a - (b - c) the inner sum is entered with -1, so b
    // counts -1 and c, negated once more, +1.
    if (Is(term, Kind::Negation)) return add(Take(term, 0), -sign);
    if (!Is(term, Kind::Sum)) return addSimplified(Simplified(std::move(term)), sign);
    for (int i = 0; i < ChildCount(term); ++i) add(Take(term, i), sign);
  }

  void addSimplified(OwnedTerm term, int sign) {
    std::optional<Coefficient> number = Coefficient::of(term);
    if (const auto fraction = AsFraction(term)) number = Coefficient(*fraction);
    // A number that both refuse goes on below as an ordinary entry with the weight 1.
    if (number && (constant_.add(*number, sign) || spare_.add(*number, sign))) return;

    // (p/q) X is X with the weight p/q
    const bool isProduct = Is(term, Kind::Product) && ChildCount(term) > 1;
    const auto leading = isProduct ? AsFraction(Child(term, 0)) : std::nullopt;
    if (leading) {
      RemoveChildRange(term, 0, 1);
      if (ChildCount(term) == 1) term = Take(term, 0);
    }
    const Fraction weight = leading.value_or(Fraction{1, 1});
    CollectEntry entry({sign * weight.numerator, weight.denominator}, std::move(term));
    // While terms are being added, entries_ may grow but not be reordered or erased from, since
    // twins_ remembers positions in it.
    twins_.absorb(entries_, entry);
    if (!entry.isDropped()) entries_.push_back(std::move(entry));
  }

  Coefficient constant_{Fraction{0, 1}};
  Coefficient spare_{Fraction{0, 1}};  // numbers of so different a size that units would be lost
  CollectEntries entries_;
  TwinFinder twins_;
};

// c + (a:b) -> (a + c : b + c)    c of no higher class than the ends
OwnedTerm AbsorbIntoRange(OwnedTerm sum) {
  const auto isRange = [](Term term) { return Is(term, Kind::Range); };
  // With no range, or with several, the sum goes back as it came.
  if (!Is(sum, Kind::Sum) || std::ranges::count_if(Children(sum), isRange) != 1) return sum;
  OwnedTerm range(RemoveChild(sum, IndexInParent(*std::ranges::find_if(Children(sum), isRange))));
  // Taken before anything is added, so each summand is measured against the original ends.
  const NameClass endClass = std::max(TermClass(Child(range, 0)), TermClass(Child(range, 1)));

  // The first slot is kept free for the range, which still changes in the loop. In 1 + (2:5) each
  // end gets its own copy of the 1.
  Terms summands(1);
  for (OwnedTerm& summand : TakeChildren(sum)) {
    if (TermClass(summand) > endClass)
      summands.push_back(std::move(summand));
    else
      ChangeChildren(range, [&](OwnedTerm end) { return std::move(end) + Copy(summand); });
  }
  ChangeChildren(range, Stabilized);
  summands.front() = std::move(range);
  return Joined(Kind::Sum, std::move(summands));
}

}  // namespace

OwnedTerm SimplifySum(OwnedTerm term) {
  SumTable table(std::move(term));
  table.mergeLikeEntries();
  return AbsorbIntoRange(table.build());
}
