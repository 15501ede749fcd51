/*
 * Carries out arithmetic on the value stack, choosing a path by the shape of the operands. Two
 * real scalars are lifted off as Operands and go through the inline functions of operand.h;
 * complex scalars are popped and computed directly; matrices go to the matrix functions or, for
 * powers, to repeated multiplication. OnStack leads the other way, from Operands back to a stack
 * operator, so the two sides call each other, and a case handed over must be one the other side
 * finishes.
 */
#include "engine/numeric/operators.h"

#include <cmath>
#include <numbers>
#include <numeric>

#include "engine/numeric/matrices.h"
#include "engine/numeric/operand.h"
#include "engine/terms/numbers.h"

namespace {

struct RealOperands {
  Operand second;
  Operand top;
};

// Pops nothing unless both values are real scalars, so callers can go on to test for other shapes.
// The top has to be lifted first.
std::optional<RealOperands> PopRealOperands() {
  if (!AreTopTwoRealScalars()) return {};
  const Operand top = LiftTopValue();
  return RealOperands{LiftTopValue(), top};
}

bool AreTopTwoScalars() { return IsTopScalar() && ValueAtDepth(1).shape().isScalar(); }

template <class Number>
Number PowerBySquaring(Number base, int64_t n) {
  // n must be at least 1; with 0 this loop would not end. For n = 6 it leaves base = x^2 and n =
  // 3, and the next loop multiplies x^2 by x^4.
  for (; n % 2 == 0; n /= 2) base = base * base;
  Number power = base;
  while (n /= 2) {
    base = base * base;
    if (n % 2 == 1) power = base * power;
  }
  return power;
}

// x^-n is 1 / x^n, which rounds less than (1/x)^n, unless x^n is out of range.
double ScalarPower(double x, int64_t n) {
  const double power = PowerBySquaring(x, std::abs(n));
  if (n > 0) return power;
  // For x = 1e160 and n = -2, x^2 overflows and its reciprocal would be 0, while (1e-160)^2 still
  // gives about 1e-320.
  return std::isnormal(power) ? 1 / power : PowerBySquaring(1 / x, -n);
}

Complex ScalarPower(Complex z, int64_t n) {
  const Complex power = PowerBySquaring(z, std::abs(n));
  if (n > 0) return power;
  return std::isnormal(SquaredModulus(power)) ? ComplexReciprocal(power)
                                              : PowerBySquaring(ComplexReciprocal(z), -n);
}

void RaiseTopMatrix(int64_t n) {
  if (n < 0) ReciprocalTopValue();
  // The stack holds the current square with the power so far above it. Starting from the scalar 1
  // avoids building an identity matrix. For n = 5 the power becomes B, stays B while the square
  // reaches B^4, then becomes B^5.
  PushInteger(1);
  for (n = std::abs(n);; n /= 2) {
    if (n % 2 == 1) {
      PushSecondValue();
      MultiplyTopValues();
    }
    if (n < 2) break;
    SwapTopValues();
    DuplicateTopValue();
    MultiplyTopValues();
    SwapTopValues();
  }
  DropValuesBelow(1, 1);
}

struct Ratio {
  int64_t numerator;
  int64_t denominator;
};

// The exponent as a fraction whose denominator divides 7!, if it is one.
std::optional<Ratio> ExponentAsRatio(double y) {
  constexpr double kLargestExponent = 1e9;
  constexpr int64_t kCommonDenominator = 5040;
  // Written as a negation so that NaN is refused too. The bound keeps 5040 * y well inside
  // int64_t.
  if (!(std::abs(y) <= kLargestExponent)) return {};
  for (const int64_t denominator : {int64_t{1}, kCommonDenominator}) {
    const double nearest = std::floor(denominator * y + 0.5);
    // The error is relative to the nearest whole number. If that is 0, the division gives infinity
    // or NaN and the test fails, so tiny exponents yield no ratio. For y = 1/3 the second pass
    // finds 1680/5040, reduced to 1/3.
    if (std::abs((nearest - denominator * y) / nearest) < 100 * gNumericTolerance) {
      const auto numerator = static_cast<int64_t>(nearest);
      const int64_t divisor = std::gcd(numerator, denominator);
      return Ratio{numerator / divisor, denominator / divisor};
    }
  }
  return {};
}

// sqrt(sum of v_i conj(v_i))
void LengthOfTopVector() {
  const StackValue vector = PopRawValue();
  long double sum = 0;  // has room for the square of any real
  for (int i = 0; i < vector.shape().elementCount(); ++i) {
    const auto [re, im] = vector.element(i);
    sum += 1.0L * re * re + 1.0L * im * im;
  }
  PushReal(static_cast<double>(std::sqrt(sum)));
}

}  // namespace

Operand OnStack(void (*unary)(), Operand x) {
  PushOperand(x);
  unary();
  return LiftTopValue();
}

Operand OnStack(void (*binary)(), Operand first, Operand second) {
  PushOperand(first);
  PushOperand(second);
  // If only the second operand was on the stack already, the first has just been pushed over it.
  // If both were, they already lie in order.
  if (second.isStacked() && !first.isStacked()) SwapTopValues();
  binary();
  return LiftTopValue();
}

Operand PowerOf(Operand base, Operand exponent) {
  // Exponent 0 must go to the stack operator, which handles a NaN base; PowerBySquaring cannot
  // take it.
  if (base.isStacked() || !exponent.isInteger() || exponent.number == 0)
    return OnStack(PowerTopValues, base, exponent);
  const auto n = static_cast<int64_t>(exponent.number);
  // A negative power of an integer is marked real, as 2^-1 = 0.5; a positive one becomes real once
  // it leaves the 32-bit range, as 2^40 does.
  return Operand::result(base.isInteger() && n > 0, ScalarPower(base.number, n));
}

void AddTopValues() {
  if (const auto x = PopRealOperands()) return PushOperand(SumOf(x->second, x->top));
  if (!AreTopTwoScalars()) return AddTopMatrices();
  const Complex top = PopComplex();
  PushComplex(PopComplex() + top);
}

void MultiplyTopValues() {
  if (const auto x = PopRealOperands()) return PushOperand(ProductOf(x->second, x->top));
  if (!AreTopTwoScalars()) return MultiplyTopMatrices();
  const Complex left = PopComplex();
  PushComplex(left * PopComplex());
}

void DivideTopValues() {
  if (const auto x = PopRealOperands()) return PushOperand(QuotientOf(x->second, x->top));
  // The inverse of B ends up on top, where MultiplyTopValues expects the left factor; hence B^-1 A
  // for matrices.
  ReciprocalTopValue();
  MultiplyTopValues();
}

void NegateTopValue() {
  const StackValue value = TopEntry();
  const ValueShape shape = value.shape();
  for (int i = 1; i <= shape.doubleCount(); ++i) {
    double& x = value.cells[i].number;
    // An integer has no negative zero, and the smallest one has no opposite.
    x = shape.type == ValueType::Integer ? 0 - x : -x;
    // One element of -2147483648 turns the whole value real. shape keeps the old type, so the
    // remaining elements are still negated as integers.
    if (shape.type == ValueType::Integer && x > INT32_MAX)
      value.cells->shape.type = ValueType::Real;
  }
}

void ReciprocalTopValue() {
  if (!IsTopScalar()) return InvertTopMatrix();
  if (TopValueType() == ValueType::Complex) return PushComplex(ComplexReciprocal(PopComplex()));
  PushReal(1 / PopReal());
}

void PowerTopValues() {
  const ValueShape exponent = TopEntry().shape();
  // Tested first, because this is the branch that can raise a matrix to a power.
  if (exponent.isScalar() && exponent.type == ValueType::Integer) return IntegerPowerTopValues();
  if (AreTopTwoRealScalars()) return RealPowerTopValues();
  // z^w = e^(w ln z)
  const Complex w = PopComplex();
  PushComplex(ComplexExp(w * ComplexLog(PopComplex())));
}

void IntegerPowerTopValues() {
  const int64_t n = PopInteger();
  const ValueShape base = TopEntry().shape();
  if (n == 0) {
    // An unknown scalar to the power 0 stays NaN; any other base, a matrix included, gives the
    // scalar 1.
    const bool isUnknown = base.isScalar() && HasNaN(TopEntry().element(0));
    PopRawValue();
    isUnknown ? PushReal(gQuietNaN) : PushInteger(1);
  } else if (base.isRealScalar()) {
    PushOperand(PowerOf(LiftTopValue(), Operand::result(true, n)));
  } else if (base.isScalar()) {
    PushComplex(ScalarPower(PopComplex(), n));
  } else {
    RaiseTopMatrix(n);
  }
}

void RealPowerTopValues() {
  const double y = PopReal();
  const double x = PopReal();
  if (x >= 0) return PushReal(std::pow(x, y));
  if (y == 0) return PushInteger(1);
  const std::optional<Ratio> ratio = ExponentAsRatio(y);
  if (!ratio || std::isnan(x)) return PushReal(gQuietNaN);

  // (-a)^(p/q) -> a^(p/q) for even p,  -a^(p/q) for odd p and q,  else the principal value
  const double r = std::pow(-x, y);
  // The ratio is in lowest terms, so an even p means an odd q. (-8)^(2/3) gives 4, (-8)^(1/3)
  // gives -2, and (-4)^(1/2) passes both tests to become 2i.
  if (ratio->numerator % 2 == 0) return PushReal(r);
  if (ratio->denominator % 2 != 0) return PushReal(-r);
  const double angle = std::numbers::pi * y;
  const double sine = std::sin(angle);
  // i or -i is exact.
  PushComplex(ratio->denominator == 2 ? Complex(0, std::copysign(r, sine))
                                      : r * Complex(std::cos(angle), sine));
}

void SquareRootTopValue() {
  if (TopValueType() == ValueType::Complex) return PushComplex(ComplexSqrt(PopComplex()));
  const double x = PopReal();
  // -4 gives 2i. NaN fails the comparison and comes out of the real root as NaN.
  x < 0 ? PushComplex({0, std::sqrt(-x)}) : PushReal(std::sqrt(x));
}

void AbsoluteTopValue() {
  const ValueShape shape = TopEntry().shape();
  if (shape.isRealScalar()) return PushReal(std::abs(PopReal()));
  if (shape.isScalar()) return PushReal(ComplexMagnitude(PopComplex()));
  shape.isVector() ? LengthOfTopVector() : DeterminantOfTopMatrix();
}

void AdjointTopValue() {
  if (!IsTopScalar()) return TransposeTopMatrix(true);
  const StackValue value = TopEntry();
  value.setElement(0, Conjugate(value.element(0)));
}
