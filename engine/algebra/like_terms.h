// Simplify's rules for sums, products and quotients. Private to the engine.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/algebra/formula.h"
#include "engine/algebra/order.h"
#include "engine/terms/decimal.h"

OwnedTerm SimplifySum(OwnedTerm term);
OwnedTerm SimplifyProduct(OwnedTerm term);
OwnedTerm SimplifyQuotient(OwnedTerm term);

inline constexpr double kFirstInexactWhole = 0x1p53;
// Whether the sum drops whole digits of one of the two, as that of 1e16 and 1 does.
bool SumLosesUnits(double a, double b);

// A number that is an exact fraction until a real joins it or it outgrows 32 bits.
class Coefficient {
 public:
  explicit Coefficient(Fraction exact) : exact_(exact) {}
  explicit Coefficient(double real) : real_(Decimal::of(real)) {}
  // Of an integer, a signed real or infinity.
  static std::optional<Coefficient> of(Term term);

  const std::optional<Fraction>& exact() const { return exact_; }
  double value() const {
    return exact_ ? static_cast<double>(exact_->numerator) / exact_->denominator : real_.value();
  }

  // False, and no change, when a whole number would be rounded.
  bool add(const Coefficient& other, int sign);
  // Multiplies (sign 1) or divides (sign -1). False, and no change, when the result of ordinary
  // numbers is too large or too small even for a real, or a whole number would be rounded.
  bool multiply(const Coefficient& other, int sign = 1);

  // A negative number is the negation of its magnitude.
  OwnedTerm term() const;

 private:
  Decimal real() const { return exact_ ? Decimal::of(*exact_) : real_; }

  std::optional<Fraction> exact_;
  Decimal real_{0};
};

// A summand with its coefficient, or a factor with its exponent.
struct CollectEntry {
  CollectEntry(Fraction weight, OwnedTerm term);

  bool isDropped() const { return weight.numerator == 0; }
  void drop() { weight = {0, 1}; }
  void replace(Fraction newWeight, OwnedTerm newTerm) {
    *this = CollectEntry(newWeight, std::move(newTerm));
  }

  Fraction weight;
  OwnedTerm term;
  std::uint64_t fingerprint;
  NameClass termClass;
};
using CollectEntries = std::vector<CollectEntry>;

// Finds identical entries by their fingerprints, before any sorting, in a list that only grows.
class TwinFinder {
 public:
  // Adds the entry's weight to an identical one among the earlier entries and drops it, if it can.
  void absorb(std::span<CollectEntry> earlier, CollectEntry& entry);

 private:
  struct Place {
    std::uint32_t key = 0;  // of the fingerprint; never 0 in a place that is taken
    std::uint32_t position = 0;
  };
  CollectEntry* find(std::span<CollectEntry> earlier, std::uint64_t fingerprint);
  Place& placeOf(std::uint64_t fingerprint);

  std::vector<Place> places_;
  std::uint32_t listed_ = 0;
};

using EntryComparator = Order (*)(const CollectEntry&, const CollectEntry&);
void SortCollectEntries(std::span<CollectEntry> entries, EntryComparator compare);

// Moves the weight of `previous` to `current`, whose term is equal. A sum of weights that is no
// longer a fraction joins the term under the scaling operator: a product or a power.
void MergeWeights(CollectEntry& previous, CollectEntry& current, Kind scaling);

// A sum of numbers that cancel as far as their digits tell: sqrt(8) - 2 sqrt(2).
bool LooksLikeZero(Term term);

// A derivative operator that acts on the factors after it, having no operand of its own.
bool AwaitsOperand(Term term);
