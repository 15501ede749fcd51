/*
 * Does the arithmetic of coefficients and joins weighted entries whose terms are equal. A
 * Coefficient stays an exact fraction while it can, and refuses a step that would round a whole
 * number, so the caller must keep the refused number elsewhere. TwinFinder catches equal entries
 * by fingerprint while a list grows; sorting comes later, and MergeWeights then moves the weight
 * of one entry to another. A weight of 0 marks an entry as dropped, but it stays in the list until
 * the caller erases it.
 */
#include "engine/algebra/like_terms.h"

#include <algorithm>
#include <bit>
#include <cfloat>
#include <cmath>

#include "engine/names/dependence.h"
#include "engine/names/term_class.h"
#include "engine/numeric/rounding.h"
#include "engine/terms/match.h"
#include "engine/terms/memo.h"

using namespace formula;

namespace {

bool IsWhole(const std::optional<Fraction>& f) { return f && f->denominator == 1; }

// A larger real is a decimal with an exponent, of which nobody expects the last units.
bool IsExactWhole(double x) { return std::abs(x) < kFirstInexactWhole && x == std::floor(x); }

// 1/3 - 0.333333333333333 is 0: what is left of it lies beyond the digits of a decimal.
bool Cancel(double a, double b) {
  return a + b == 0 || (b != std::floor(b) && std::abs(a + b) <= 2 * DBL_EPSILON * std::abs(b));
}

// Zeros at the end go into the exponent, and are not lost.
bool ProductLosesUnits(double a, double b) {
  constexpr double kFirstUnshown = 1e15;
  // A factor of 0 must leave here, as digits would divide it by 10 without end.
  if (std::abs(a * b) < kFirstInexactWhole || !IsExactWhole(a) || !IsExactWhole(b)) return false;
  const auto digits = [](double x) {
    while (std::fmod(x, 10) == 0) x /= 10;
    return std::abs(x);
  };
  // 3e9 * 4e9 passes, as 3 * 4 is only 12. 123456789 squared is about 1.5e16 with no zeros to
  // strip, and counts as a loss.
  return digits(a) * digits(b) >= kFirstUnshown;
}

}  // namespace

bool SumLosesUnits(double a, double b) {
  // Taking either number from the sum must give back the other: 1e16 + 2 does so and loses
  // nothing. An infinite sum is not reported as a loss.
  const double sum = a + b;
  return std::abs(sum) >= kFirstInexactWhole && std::isfinite(sum) &&
         (IsExactWhole(a) || IsExactWhole(b)) && (sum - a != b || sum - b != a);
}

std::optional<Coefficient> Coefficient::of(Term term) {
  if (Is(term, Kind::Integer)) return Coefficient(Fraction{IntegerValue(term), 1});
  if (IsSignedRealTerm(term) || IsInfinityTerm(term)) return Coefficient(TermToDouble(term));
  return std::nullopt;
}

bool Coefficient::add(const Coefficient& other, int sign) {
  if (exact_ && other.exact_) {
    const auto sum = (sign > 0 ? AddFractions : SubtractFractions)(*exact_, *other.exact_);
    if (sum) {
      exact_ = sum;
      return true;
    }
  }
  // Reached too when two fractions have no 32-bit sum. The refusal comes before any member is
  // changed.
  if (SumLosesUnits(value(), sign * other.value())) return false;
  const Decimal added = sign > 0 ? other.real() : -other.real();
  // real_ must be set before exact_ is reset, because value() and real() read exact_ while it is
  // there.
  real_ = Cancel(value(), added.value()) ? Decimal(0) : real() + added;
  exact_.reset();
  return true;
}

bool Coefficient::multiply(const Coefficient& other, int sign) {
  // Nearly all products are of two small whole numbers.
  if (sign > 0 && IsWhole(exact_) && IsWhole(other.exact_)) {
    // Multiplied in 64 bits, so the product itself cannot overflow. 50000 * 50000 = 2500000000 is
    // beyond INT32_MAX and goes on to the slower ways below.
    const std::int64_t product = std::int64_t{exact_->numerator} * other.exact_->numerator;
    if (std::abs(product) < INT32_MAX) {
      exact_->numerator = static_cast<std::int32_t>(product);
      return true;
    }
  }
  if (exact_ && other.exact_) {
    const auto result = (sign > 0 ? MultiplyFractions : DivideFractions)(*exact_, *other.exact_);
    if (result) {
      exact_ = result;
      return true;
    }
  }
  const Decimal result = sign > 0 ? real() * other.real() : real() / other.real();
  // 1e200 * 1e200 is refused here. With 0 or infinity as an operand, a result that is not normal
  // is accepted.
  if (std::isnormal(value()) && std::isnormal(other.value()) && !std::isnormal(result.value()))
    return false;
  if (sign > 0 && ProductLosesUnits(value(), other.value())) return false;
  real_ = result;
  exact_.reset();
  return true;
}

OwnedTerm Coefficient::term() const {
  // INT32_MIN has no positive counterpart in 32 bits, so std::abs below could not take it.
  if (!exact_ || exact_->denominator == 0 || exact_->numerator == INT32_MIN) return Real(value());
  return NegatedIf(exact_->numerator < 0,
                   Rational({std::abs(exact_->numerator), exact_->denominator}));
}

// The parameter has been moved from by the time the fingerprint is taken, hence this->term. This
// relies on term being declared before fingerprint and termClass.
CollectEntry::CollectEntry(Fraction weight, OwnedTerm term)
    : weight(weight),
      term(std::move(term)),
      fingerprint(Fingerprint(this->term)),
      termClass(TermClass(this->term)) {}

bool LooksLikeZero(Term term) {
  return Is(term, Kind::Sum) && IsFreeOfVariables(term) && VanishesWithinRounding(term);
}

namespace {

// A weight must stay negatable.
std::optional<Fraction> AddWeights(Fraction a, Fraction b) {
  const auto sum = AddFractions(a, b);
  return sum && sum->numerator != INT32_MIN ? sum : std::nullopt;
}

// Infinity less infinity is not 0, nor is their quotient 1 or that of two zeros.
bool MayCancel(Term term) { return !Contains(term, IsInfinityTerm) && !LooksLikeZero(term); }

// The upper half of the fingerprint, while placeOf starts its search from the lower bits. Setting
// the last bit keeps the key from being 0, the mark of a free place.
std::uint32_t KeyOf(std::uint64_t fingerprint) { return fingerprint >> 32 | 1; }

// Puts the pivot, the middle entry, between the entries that come before it and all others.
std::size_t Partition(std::span<CollectEntry> entries, EntryComparator compare) {
  std::size_t low = 0;
  std::size_t high = entries.size() - 1;
  std::swap(entries[entries.size() / 2], entries[high]);
  CollectEntry pivot = std::move(entries[high]);
  CollectEntry examined = std::move(entries[low]);
  // Slots low and high are both empty at the start of each round. The examined entry fills one,
  // and the next is taken from beside it. When the two meet, the one empty slot left is the
  // pivot's. For c, a, b the pivot a goes last, c and b move to the right, and a lands in slot 0.
  while (low != high) {
    const bool before = compare(examined, pivot) == Order::Before;
    entries[before ? low++ : high--] = std::move(examined);
    if (low != high) examined = std::move(entries[before ? low : high]);
  }
  entries[low] = std::move(pivot);
  return low;
}

}  // namespace

void TwinFinder::absorb(std::span<CollectEntry> earlier, CollectEntry& entry) {
  CollectEntry* twin = find(earlier, entry.fingerprint);
  // Different terms can share a key, so the fingerprint alone does not decide.
  if (!twin || !TermsEqual(twin->term, entry.term)) return;
  const auto sum = AddWeights(twin->weight, entry.weight);
  // Otherwise the entry keeps its weight, and the caller lists it separately.
  if (sum && (sum->numerator != 0 || MayCancel(entry.term))) {
    twin->weight = *sum;
    entry.drop();
  }
}

CollectEntry* TwinFinder::find(std::span<CollectEntry> earlier, std::uint64_t fingerprint) {
  constexpr std::size_t kFewEntries = 16;
  if (earlier.size() <= kFewEntries) {
    const auto twin = std::ranges::find(earlier, fingerprint, &CollectEntry::fingerprint);
    return twin == earlier.end() ? nullptr : &*twin;
  }
  // At most half of the places are taken, so the search in placeOf meets a free one. The size is a
  // power of two for its mask: 17 entries give 128 places, which last up to 64 entries.
  if (2 * earlier.size() > places_.size()) {
    places_.assign(std::bit_ceil(4 * earlier.size()), {});
    listed_ = 0;
  }
  // Lists what was appended since the last call. Of entries with the same key, the latest takes
  // the place.
  for (; listed_ < earlier.size(); ++listed_) {
    const CollectEntry& entry = earlier[listed_];
    if (!entry.isDropped()) placeOf(entry.fingerprint) = {KeyOf(entry.fingerprint), listed_};
  }
  const Place& place = placeOf(fingerprint);
  return place.key ? &earlier[place.position] : nullptr;
}

TwinFinder::Place& TwinFinder::placeOf(std::uint64_t fingerprint) {
  for (std::size_t i = fingerprint;; ++i) {
    Place& place = places_[i & (places_.size() - 1)];
    if (place.key == 0 || place.key == KeyOf(fingerprint)) return place;
  }
}

// A quicksort of our own: stored notebooks hold the order that it gives to entries which the
// comparators cannot tell apart or rank in a circle.
void SortCollectEntries(std::span<CollectEntry> entries, EntryComparator compare) {
  const auto outOfOrder = [&](const CollectEntry& a, const CollectEntry& b) {
    return compare(a, b) != Order::Before;
  };
  // What is in order stays, or entries that rank in a circle would turn with every pass.
  if (std::ranges::adjacent_find(entries, outOfOrder) == entries.end()) return;
  // The pivot is in its final slot and belongs to neither part. Recursion takes the smaller part
  // and the loop the larger, so the depth stays logarithmic even with bad pivots.
  while (entries.size() > 2) {
    oPollUserBreak();
    const std::size_t pivot = Partition(entries, compare);
    std::span<CollectEntry> smaller = entries.first(pivot);
    entries = entries.subspan(pivot + 1);
    if (smaller.size() > entries.size()) std::swap(smaller, entries);
    SortCollectEntries(smaller, compare);
  }
  if (entries.size() == 2 && compare(entries[0], entries[1]) == Order::After)
    std::swap(entries[0], entries[1]);
}

void MergeWeights(CollectEntry& previous, CollectEntry& current, Kind scaling) {
  if (const auto sum = AddWeights(previous.weight, current.weight)) {
    // Both entries stay as they are, so infinity less infinity remains written out.
    if (sum->numerator == 0 && !MayCancel(current.term)) return;
    current.weight = *sum;
  } else {
    // 2000000000 X + 2000000000 X has no 32-bit weight, so the real 4000000000 joins X in the term
    // and the weight becomes 1.
    const double weight =
        Coefficient(previous.weight).value() + Coefficient(current.weight).value();
    current.replace({1, 1}, Binary(scaling, std::move(current.term), Real(weight)));
  }
  previous.drop();
}
