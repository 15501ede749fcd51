#include "engine/algebra/sign_class.h"

#include "engine/algebra/formula.h"
#include "engine/names/dependence.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/numeric/evaluator.h"

namespace {

// Bounds may refer to each other in a circle.
constexpr int kMostBoundsInARow = 6;

int SignOf(Term term, int boundsLeft);

bool IsAngleUnit(Term term) { return Is(term, Predefined::Pi) || Is(term, Predefined::Degree); }

int SignOfNumber(Complex z) {
  if (z.im != 0) return Sign::NonReal;
  return z.re > 0 ? Sign::Positive : z.re < 0 ? Sign::Negative : Sign::Zero;
}

// x > b, b >= 0: x is neither negative nor zero. `beyond` is the sign on the far side of the bound.
int ExcludedByBound(Term bound, bool inclusive, int beyond, int boundsLeft) {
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

}  // namespace

int SignClass(Term term) { return SignOf(term, kMostBoundsInARow); }

std::optional<Complex> ConstantValueOf(Term term) {
  const auto evaluate = [&]() -> std::optional<Complex> {
    if (TermClass(term) == NameClass::Matrix || !IsFreeOfVariables(term)) return std::nullopt;
    return EvaluateToComplex(WithExactZeros(formula::Copy(term)));
  };
  return formula::Attempt(evaluate).value_or(std::nullopt);
}

bool IsVanishingCircularFunction(Term term) {
  using enum Predefined;
  if (!Is(term, Kind::Application) || !formula::Contains(Child(term, 1), IsAngleUnit)) return false;
  const Predefined function = PredefinedNumberOfTerm(Child(term, 0));
  if (function < Sin || function > Cot || !IsFreeOfVariables(term)) return false;
  const auto angle = formula::FiniteValueOf(Child(term, 1)), value = formula::FiniteValueOf(term);
  return angle && value && ComplexMagnitude(*angle) > 1 &&
         ComplexMagnitude(*value) < gNumericTolerance;
}

OwnedTerm WithExactZeros(OwnedTerm term) {
  if (IsVanishingCircularFunction(term)) return formula::Int(0);
  formula::ChangeChildren(term, WithExactZeros);
  return term;
}
