/*
 * Works out which signs a term can have, as a set of bits in which several may be set at once.
 * SignClass relies on constant values, on the bounds of variables and on the factors of products.
 * SignOfReal takes the term to be real and narrows that set by the operators, calling itself for
 * the operands. Both depend on ConstantValueOf, which evaluates terms without variables after
 * replacing circular functions that ought to vanish by an exact 0. ParityOf and MayBeNonReal
 * answer the related questions about exponents and complex parts.
 */
#include "engine/algebra/sign_class.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "engine/algebra/formula.h"
#include "engine/names/dependence.h"
#include "engine/names/names.h"
#include "engine/names/onlooking.h"
#include "engine/names/term_class.h"
#include "engine/numeric/evaluator.h"
#include "portable/runtime/scoped.h"

namespace {

// Bounds may refer to each other in a circle.
constexpr int kMostBoundsInARow = 6;

// The second argument counts down with each step from a variable to its bound. At 0 a variable is
// Unknown, which ends a < b, b < a.
int SignOf(Term term, int boundsLeft);

bool IsAngleUnit(Term term) { return Is(term, Predefined::Pi) || Is(term, Predefined::Degree); }

// Compares with 0 exactly, so rounding noise would pass for a sign; WithExactZeros removes the
// usual cause beforehand.
int SignOfNumber(Complex z) {
  if (z.im != 0) return Sign::NonReal;
  return z.re > 0 ? Sign::Positive : z.re < 0 ? Sign::Negative : Sign::Zero;
}

// x > b, b >= 0: x is neither negative nor zero. `beyond` is the sign on the far side of the bound.
int ExcludedByBound(Term bound, bool inclusive, int beyond, int boundsLeft) {
  // For x > 2 the bound is positive, so Negative and Zero are both excluded; x >= 0 excludes
  // Negative alone. For x > -1 the bound itself lies on the far side and nothing can be excluded.
  // A missing bound acts the same way.
  const int sign = bound ? SignOf(bound, boundsLeft - 1) : Sign::Unknown;
  if (sign & beyond) return 0;
  return inclusive && (sign & Sign::Zero) ? beyond : beyond | Sign::Zero;
}

int SignOfVariable(Term variable, int boundsLeft) {
  const NameBounds bounds = LookupNameBounds(variable);
  return Sign::Unknown &
         ~ExcludedByBound(bounds.lower, bounds.lowerInclusive, Sign::Negative, boundsLeft) &
         ~ExcludedByBound(bounds.upper, bounds.upperInclusive, Sign::Positive, boundsLeft);
}

// A product is zero only where a factor is.
int SignOfProduct(Term product, int boundsLeft) {
  // Starts with all but Zero, so the loop can only add Zero, when some factor may be zero. The
  // result tells whether the product can vanish, not whether it is positive or negative.
  int sign = Sign::Unknown & ~Sign::Zero;
  for (Term factor : Children(product)) {
    const int ofFactor = SignOf(factor, boundsLeft);
    if (ofFactor == Sign::Zero) return Sign::Zero;
    sign |= ofFactor;
  }
  return sign;
}

int SignOf(Term term, int boundsLeft) {
  if (const auto value = ConstantValueOf(term); value && !HasNaN(*value))
    return SignOfNumber(*value);
  if (Is(term, Kind::Product)) return SignOfProduct(term, boundsLeft);
  return boundsLeft > 0 && FindVarRecord(term) ? SignOfVariable(term, boundsLeft) : Sign::Unknown;
}

// ---- Of real terms

constexpr int kAnyReal = Sign::Positive | Sign::Zero | Sign::Negative;

int SignOfRealProduct(int a, int b) {
  // Zero if either factor may be zero; a positive a passes on the signs of b, a negative one their
  // opposites. Positive or zero times negative gives zero or negative.
  return ((a | b) & Sign::Zero) | (a & Sign::Positive ? b & ~Sign::Zero : 0) |
         (a & Sign::Negative ? OppositeSign(b) & ~Sign::Zero : 0);
}

// Terms of one sign add up to it.
int SignOfRealSum(int a, int b) {
  const int either = a | b;
  if ((either & Sign::Positive) && (either & Sign::Negative)) return kAnyReal;
  // Zero survives only if both parts may be zero: x^2 + 1 combines positive or zero with positive,
  // and is positive.
  return either & ~((a & b) & Sign::Zero ? 0 : Sign::Zero);
}

// A positive base settles the sign without the exponent. Otherwise an odd exponent keeps the signs
// of the base, and an even numerator or denominator leaves no negative real result.
int SignOfRealPower(Term power) {
  const int base = SignOfReal(Child(power, 0));
  if (base == Sign::Positive) return Sign::Positive;
  switch (ParityOf(Child(power, 1))) {
    case Parity::Unknown: return kAnyReal;
    case Parity::Odd: return base;
    default: return Sign::Positive | (base & Sign::Zero);
  }
}

int SignByOperator(Term term) {
  if (TermClass(term) > NameClass::Variable) return kAnyReal;
  const auto ofChild = [&](int i) { return SignOfReal(Child(term, i)); };
  const auto combined = [&](int (*combine)(int, int)) {
    int sign = ofChild(0);
    for (int i = 1; i < ChildCount(term); ++i) sign = combine(sign, ofChild(i));
    return sign;
  };
  switch (KindOf(term)) {
    case Kind::Parentheses: return ofChild(0);
    case Kind::Negation: return OppositeSign(ofChild(0));
    case Kind::Sum: return combined(SignOfRealSum);
    case Kind::Product: return combined(SignOfRealProduct);
    // A zero denominator gives no value, so that case is taken out before the signs are combined.
    case Kind::Quotient: return SignOfRealProduct(ofChild(0), ofChild(1) & ~Sign::Zero);
    case Kind::Power: return SignOfRealPower(term);
    case Kind::SquareRoot:
    case Kind::AbsoluteValue: return Sign::Positive | (ofChild(0) & Sign::Zero);
    case Kind::Application:
      return Is(Child(term, 0), Predefined::Exp) ? int{Sign::Positive} : kAnyReal;
    default: return kAnyReal;
  }
}

// |z|, Re(z), Im(z)
bool IsRealOfAny(Term term) {
  if (!Is(term, Kind::Application)) return Is(term, Kind::AbsoluteValue);
  return Is(Child(term, 0), Predefined::Re) || Is(Child(term, 0), Predefined::Im);
}

bool MayBeNonReal(Term term, std::unordered_set<Term>& definitions) {
  if (IsRealOfAny(term)) return false;
  if (const auto value = ConstantValueOf(term); value && !HasNaN(*value)) return value->im != 0;
  if (FindVarRecord(term)) {
    const Term value = ValueInSight(term);
    // Each definition is followed once, which ends circular ones. A repeat may answer false, since
    // a non-real part found on the first visit would already have ended the search. A name without
    // a value counts as real.
    return value && definitions.insert(value).second && MayBeNonReal(value, definitions);
  }
  return std::ranges::any_of(Children(term),
                             [&](Term part) { return MayBeNonReal(part, definitions); });
}

}  // namespace

int SignClass(Term term) { return SignOf(term, kMostBoundsInARow); }

int SignOfReal(Term term) {
  CheckRecursionDepth(term);
  const int sign = SignClass(term) & kAnyReal;
  // Both sets hold every sign thought possible, so their intersection does too, and it is
  // narrower. A constant already has its sign from its value.
  return IsFreeOfVariables(term) ? sign : sign & SignByOperator(term);
}

bool MayBeNonReal(Term term) {
  std::unordered_set<Term> definitions;
  return MayBeNonReal(term, definitions);
}

// Zero stays, positive and negative change places, and any other bit is dropped.
int OppositeSign(int sign) {
  return (sign & Sign::Zero) | (sign & Sign::Positive ? Sign::Negative : 0) |
         (sign & Sign::Negative ? Sign::Positive : 0);
}

Parity ParityOf(Term exponent) {
  using enum Parity;
  if (const auto fraction = formula::AsFraction(exponent)) {
    // Reducing first matters: 2/6 is 1/3 and thus odd, and at most one of the two numbers is still
    // even.
    const auto [numerator, denominator] = ReduceFraction(*fraction);
    return !formula::IsOdd(numerator)    ? EvenNumerator
           : formula::IsOdd(denominator) ? Odd
                                         : EvenDenominator;
  }
  // Decimals and names count as fractions in the way that they do for the evaluator.
  constexpr int kCommonDenominator = 5040, kPowerOfTwoInIt = 16;
  constexpr double kRoundingError = 1e-9;
  const auto value = ConstantValueOf(exponent);
  if (!value || value->im != 0 || !std::isfinite(value->re)) return Unknown;
  const auto isMultipleOf = [&](int n) {
    return std::abs(std::remainder(value->re * kCommonDenominator, n)) < kRoundingError;
  };
  // 5040 is 16 * 315. Thus 2 gives 10080 = 32 * 315, an even numerator; 0.2 gives 1008 = 16 * 63,
  // odd; 0.5 gives 2520, no multiple of 16, an even denominator.
  return isMultipleOf(2 * kPowerOfTwoInIt) ? EvenNumerator
         : isMultipleOf(kPowerOfTwoInIt)   ? Odd
                                           : EvenDenominator;
}

std::optional<Complex> ConstantValueOf(Term term) {
  // With x isolated from c = a x^2, that equation is not yet what c stands for.
  const ScopedSet unchanged(gMayMakeWorking, false);
  const auto evaluate = [&]() -> std::optional<Complex> {
    if (TermClass(term) == NameClass::Matrix || !IsFreeOfVariables(term)) return std::nullopt;
    return EvaluateToComplex(WithExactZeros(formula::Copy(term)));
  };
  // A failed evaluation and a term without a constant value both come out as nullopt.
  return formula::Attempt(evaluate).value_or(std::nullopt);
}

bool IsVanishingCircularFunction(Term term) {
  using enum Predefined;
  if (!Is(term, Kind::Application) || !formula::Contains(Child(term, 1), IsAngleUnit)) return false;
  const Predefined function = PredefinedNumberOfTerm(Child(term, 0));
  if (function < Sin || function > Cot || !IsFreeOfVariables(term)) return false;
  const auto angle = formula::FiniteValueOf(Child(term, 1)), value = formula::FiniteValueOf(term);
  // The angle must exceed 1 in size, so that the sine of a tiny multiple of pi, which is small but
  // not zero, is kept. sin(pi), which floating point makes about 1e-16, passes.
  return angle && value && ComplexMagnitude(*angle) > 1 &&
         ComplexMagnitude(*value) < gNumericTolerance;
}

// Consumes the term, so ConstantValueOf hands it a copy. A function is tested before its children
// are changed.
OwnedTerm WithExactZeros(OwnedTerm term) {
  if (IsVanishingCircularFunction(term)) return formula::Int(0);
  formula::ChangeChildren(term, WithExactZeros);
  return term;
}
