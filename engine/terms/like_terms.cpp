/*
 * Supports the collecting of like terms, where an entry pairs a term with a fraction as its
 * weight. GatherIdenticalEntries adds up the weights of equal terms, SortCollectEntries orders
 * entries by a given comparator, and MergeWeights joins two entries that the caller has chosen.
 * Coefficient calculates with an exact fraction for as long as one can be had, and with a double
 * beside it.
 */
#include "engine/terms/like_terms.h"

#include <bit>
#include <cmath>

#include "engine/terms/match.h"
#include "engine/terms/memo.h"
#include "engine/terms/term_class.h"

using namespace formula;

std::optional<Coefficient> Coefficient::of(Term term) {
  if (Is(term, Kind::Integer)) return Coefficient(Fraction{IntegerValue(term), 1});
  if (IsSignedRealTerm(term) || IsInfinityTerm(term)) return Coefficient(TermToDouble(term));
  return std::nullopt;
}

void Coefficient::add(const Coefficient& other, int sign) {
  const double approximate = value() + sign * other.value();
  exact_ = exact_ && other.exact_
               ? (sign > 0 ? AddFractions : SubtractFractions)(*exact_, *other.exact_)
               : std::nullopt;
  real_ = approximate;
}

bool Coefficient::multiply(const Coefficient& other, int sign) {
  const double approximate = sign > 0 ? value() * other.value() : value() / other.value();
  // Two normal numbers whose result is zero, subnormal or infinite are refused and nothing
  // changes: 1e200 times 1e200 gives false. A factor of 0 is not normal itself, so 0 times 5
  // passes.
  if (std::isnormal(value()) && std::isnormal(other.value()) && !std::isnormal(approximate))
    return false;
  exact_ = exact_ && other.exact_
               ? (sign > 0 ? MultiplyFractions : DivideFractions)(*exact_, *other.exact_)
               : std::nullopt;
  real_ = approximate;
  return true;
}

OwnedTerm Coefficient::term() const {
  // The absolute value of INT32_MIN would overflow. Otherwise the sign goes into a negation: -3/4
  // becomes the negation of 3/4.
  if (!exact_ || exact_->denominator == 0 || exact_->numerator == INT32_MIN) return Real(value());
  return NegatedIf(exact_->numerator < 0,
                   Rational({std::abs(exact_->numerator), exact_->denominator}));
}

// The parameter has been moved from, so the fingerprint and the class are read from this->term,
// which must be declared before them.
CollectEntry::CollectEntry(Fraction weight, OwnedTerm term)
    : weight(weight),
      term(std::move(term)),
      fingerprint(Fingerprint(this->term)),
      termClass(TermClass(this->term)) {}

namespace {

// A weight must stay negatable.
std::optional<Fraction> AddWeights(Fraction a, Fraction b) {
  const auto sum = AddFractions(a, b);
  return sum && sum->numerator != INT32_MIN ? sum : std::nullopt;
}

bool Absorb(CollectEntry& keeper, CollectEntry& twin) {
  if (keeper.fingerprint != twin.fingerprint || !TermsEqual(keeper.term, twin.term)) return false;
  const auto sum = AddWeights(keeper.weight, twin.weight);
  if (!sum) return false;
  keeper.weight = *sum;
  twin.drop();
  return true;
}

// Puts the pivot, the middle entry, between the entries that come before it and all others.
std::size_t Partition(std::span<CollectEntry> entries, EntryComparator compare) {
  std::size_t low = 0;
  std::size_t high = entries.size() - 1;
  std::swap(entries[entries.size() / 2], entries[high]);
  CollectEntry pivot = std::move(entries[high]);
  CollectEntry examined = std::move(entries[low]);
  // The two entries held aside leave gaps at low and high, and the examined one fills the gap on
  // its side. From 3 1 2 the pivot is 1; 3 and 2 go right, giving 1 2 3 and the result 0.
  while (low != high) {
    const bool before = compare(examined, pivot) == Order::Before;
    entries[before ? low++ : high--] = std::move(examined);
    if (low != high) examined = std::move(entries[before ? low : high]);
  }
  entries[low] = std::move(pivot);
  return low;
}

}  // namespace

void GatherIdenticalEntries(std::span<CollectEntry> entries) {
  constexpr std::size_t kFewEntries = 8;
  if (entries.size() <= kFewEntries) {
    for (std::size_t i = 1; i < entries.size(); ++i)
      for (std::size_t j = 0; j < i; ++j)
        if (Absorb(entries[j], entries[i])) break;
    return;
  }
  // At most half of the places are ever taken, so a search is sure to end: 9 entries get 32
  // places.
  std::vector<CollectEntry*> seen(std::bit_ceil(2 * entries.size()));
  const std::size_t mask = seen.size() - 1;
  for (CollectEntry& entry : entries) {
    std::size_t place = entry.fingerprint & mask;
    while (seen[place] && seen[place]->fingerprint != entry.fingerprint) place = (place + 1) & mask;
    // When the weights cannot be added, the newer entry takes the place and later twins join it.
    if (!seen[place] || !Absorb(*seen[place], entry)) seen[place] = &entry;
  }
}

// A quicksort of our own: stored notebooks hold the order that it gives to entries which the
// comparators cannot tell apart or rank in a circle.
void SortCollectEntries(std::span<CollectEntry> entries, EntryComparator compare) {
  while (entries.size() > 2) {
    oPollUserBreak();
    const std::size_t pivot = Partition(entries, compare);
    std::span<CollectEntry> smaller = entries.first(pivot);
    entries = entries.subspan(pivot + 1);
    // Recursing only into the smaller part keeps the depth within the binary logarithm of the
    // count.
    if (smaller.size() > entries.size()) std::swap(smaller, entries);
    SortCollectEntries(smaller, compare);
  }
  if (entries.size() == 2 && compare(entries[0], entries[1]) == Order::After)
    std::swap(entries[0], entries[1]);
}

void MergeWeights(CollectEntry& previous, CollectEntry& current, Kind scaling) {
  if (const auto sum = AddWeights(previous.weight, current.weight)) {
    current.weight = *sum;
  } else {
    // No fraction holds the sum, so it moves into the term as a real operand and the weight
    // becomes 1.
    const double weight =
        Coefficient(previous.weight).value() + Coefficient(current.weight).value();
    current.replace({1, 1}, Binary(scaling, std::move(current.term), Real(weight)));
  }
  previous.drop();
}

bool CanUnnestPower(Term power) {
  Term base = Child(power, 0);
  // For b = -2, (b^2)^(1/2) is 2 but b^1 is -2, so a constant whose known value is negative or
  // complex is refused. One without a known value is let through.
  if (IsNumberTerm(base) || TermClass(base) != NameClass::Constant) return true;
  const auto value = FiniteValueOf(base);
  return !value || (value->re >= 0 && value->im == 0);
}
