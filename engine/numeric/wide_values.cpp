/*
 * Numbers are held here as a long double mantissa with a separate 64-bit exponent, so that a term
 * whose parts overflow or underflow a double can still be worked out. The three entry points at
 * the end set gIsWide and call WideValueOf, which descends through the operations it can handle
 * and leaves other terms to the ordinary evaluator through PlainValueOf. While gIsWide is set,
 * ValueThroughWideParts returns at once, so that ordinary evaluation does not start the wide one
 * again. A mantissa that is not finite means that the value can't be told, and the arithmetic
 * passes this on.
 */
#include "engine/numeric/wide_values.h"

#include <algorithm>
#include <cfenv>
#include <cfloat>
#include <cmath>
#include <functional>
#include <limits>
#include <numbers>
#include <random>

#include "engine/numeric/handlers.h"
#include "engine/numeric/rounding.h"
#include "engine/terms/match.h"
#include "engine/terms/special_names.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/transient.h"

namespace {

// Meanwhile the parts are not looked at once more.
bool& gIsWide = Transient(false);

constexpr double kLargestFactorial = 1e5;  // to be multiplied out
constexpr double kLargestOfDoubles = 170;
constexpr long double kNaN = std::numeric_limits<long double>::quiet_NaN();

// mantissa 2^exponent
class Wide {
 public:
  Wide(long double mantissa, std::int64_t exponent = 0) {
    int shift = 0;
    // frexp brings the magnitude of the mantissa to at least 0.5 and below 1, as in 12 = 0.75 *
    // 2^4, so the exponents alone tell which of two numbers is much larger. Exponents of 10^15 and
    // more become NaN, which keeps sums of them far from the end of int64_t.
    mantissa_ = std::abs(exponent) < kFarthest ? std::frexp(mantissa, &shift) : kNaN;
    exponent_ = mantissa_ == 0 ? 0 : exponent + shift;
  }

  // 2^x
  static Wide powerOfTwo(long double x) {
    if (!(std::abs(x) < kFarthest)) return kNaN;
    const long double whole = std::floor(x);
    return {std::exp2(x - whole), static_cast<std::int64_t>(whole)};
  }

  bool isUnknown() const { return !std::isfinite(mantissa_); }

  double value() const {
    constexpr std::int64_t kBeyondAnyDouble = 5000;
    const auto shift = std::clamp(exponent_, -kBeyondAnyDouble, kBeyondAnyDouble);
    return static_cast<double>(std::ldexp(mantissa_, static_cast<int>(shift)));
  }

  friend Wide operator*(Wide a, Wide b) {
    return {a.mantissa_ * b.mantissa_, a.exponent_ + b.exponent_};
  }
  friend Wide operator/(Wide a, Wide b) {
    return {a.mantissa_ / b.mantissa_, a.exponent_ - b.exponent_};
  }
  friend Wide operator+(Wide a, Wide b) {
    // A 0 has exponent 0, so lined up by exponents it would pass for the larger number beside a
    // tiny one, and the tiny one would be lost.
    if (a.mantissa_ == 0 || b.mantissa_ == 0) return a.mantissa_ == 0 ? b : a;
    if (a.exponent_ < b.exponent_) std::swap(a, b);
    // Past the bits of a long double the smaller number no longer changes the sum, so the gap can
    // stop there and fits an int.
    const auto gap = std::min<std::int64_t>(a.exponent_ - b.exponent_, LDBL_MANT_DIG + 1);
    const long double sum = a.mantissa_ + std::ldexp(b.mantissa_, static_cast<int>(-gap));
    // 200! + 1 - 200! has lost its 1.
    return {std::abs(sum) < kLeastShare * std::abs(a.mantissa_) ? kNaN : sum, a.exponent_};
  }

  Wide magnitude() const { return {std::abs(mantissa_), exponent_}; }

  Wide shaken() const {
    std::uniform_real_distribution<long double> share(-kShakeInRoundings, kShakeInRoundings);
    return {(1 + share(gShaker) * LDBL_EPSILON) * mantissa_, exponent_};
  }

  long double logarithmToTwo() const { return std::log2(mantissa_) + exponent_; }

  Wide raisedTo(double y) const {
    constexpr double kLargestWhole = 1e9;
    // Without this, an unknown base to the power 0 would come out as 1, since the loop below would
    // not run.
    if (!std::isfinite(mantissa_)) return kNaN;
    if (mantissa_ == 0 && y > 0) return 0;
    // The logarithm of a negative base is NaN, so whole exponents are multiplied out instead and
    // (-2)^3 gets its sign.
    if (y != std::floor(y) || std::abs(y) > kLargestWhole) return powerOfTwo(y * logarithmToTwo());
    Wide power = 1, square = *this;
    // Squares along the binary digits of |y|: for 5, which is 101, it multiplies x and x^4.
    for (auto n = static_cast<std::int64_t>(std::abs(y)); n > 0; n /= 2, square = square * square)
      if (n % 2 == 1) power = power * square;
    return y < 0 ? 1 / power : power;
  }

 private:
  static constexpr std::int64_t kFarthest = 1'000'000'000'000'000;
  static constexpr long double kLeastShare = 1e-6;

  long double mantissa_;
  std::int64_t exponent_;
};

// e^x, ln x
Wide Exponential(Wide x) {
  return Wide::powerOfTwo(x.value() * std::numbers::log2e_v<long double>);
}
Wide Logarithm(Wide x) { return x.logarithmToTwo() * std::numbers::ln2_v<long double>; }

Wide WideValueOf(Term term);

bool IsOperator(Term factor) { return Is(factor, Kind::Summation) || IsDerivativeOperator(factor); }

Wide PlainValueOf(Term term) {
  const Operand value = EvaluateOperand(term);
  // A stacked result is no single number to go on with, but it still has to leave the stack.
  if (value.isStacked()) PopRawValue();
  // No wider number helps where only rounding makes a divisor differ from 0.
  const bool isAtPole = MayBeAtEdge(value, 0) && IsOnlyRounding([&] { EvaluateTerm(term); });
  return value.isStacked() || isAtPole ? kNaN : value.number;
}

Wide WideFactorial(Term term) {
  const double n = WideValueOf(Child(term, 0)).value();
  if (n != std::floor(n) || n < 0 || n > kLargestFactorial) {
    // Written as a negation so that NaN goes to the plain evaluator too, along with negatives and
    // fractions such as 2.5; 200.5 goes on to lgamma.
    if (!(n > kLargestOfDoubles)) return PlainValueOf(term);
    return Wide::powerOfTwo(std::lgamma(n + 1.0L) * std::numbers::log2e_v<long double>);
  }
  Wide product = 1;
  for (int k = 2; k <= n; ++k) {
    oPollUserBreak();
    product = product * k;
  }
  return product;
}

template <class Operator>
Wide Folded(Term term, Operator combine) {
  Wide value = WideValueOf(Child(term, 0));
  for (Term part : Children(term).subspan(1)) value = combine(value, WideValueOf(part));
  return gRoundingProbe ? value.shaken() : value;
}

// f(201)/f(199), where f(?n) = ?n!
Wide WideValueOfCall(Term application) {
  Wide value = kNaN;
  const auto look = [&](Term body) { value = WideValueOf(body); };
  return LookIntoCall(application, look) ? value : PlainValueOf(application);
}

Wide WideValueOf(Term term) {
  const auto ofChild = [&](int index) { return WideValueOf(Child(term, index)); };
  CheckRecursionDepth(term);
  switch (KindOf(term)) {
    case Kind::Parentheses: return ofChild(0);
    case Kind::Negation: return ofChild(0) * -1;
    case Kind::Quotient: return Folded(term, std::divides<Wide>());
    case Kind::Power: return ofChild(0).raisedTo(ofChild(1).value());
    case Kind::SquareRoot: return ofChild(0).raisedTo(0.5);
    case Kind::Root: return ofChild(0).raisedTo((1 / ofChild(1)).value());
    case Kind::AbsoluteValue: return ofChild(0).magnitude();
    case Kind::Factorial: return WideFactorial(term);
    case Kind::Sum:
      if (ChildCount(term) == 0) break;
      return Folded(term, std::plus<Wide>());
    case Kind::Product:
      if (ChildCount(term) == 0 || std::ranges::any_of(Children(term), IsOperator)) break;
      return Folded(term, std::multiplies<Wide>());
    case Kind::Application:
      if (Is(Child(term, 0), Predefined::Exp)) return Exponential(ofChild(1));
      if (Is(Child(term, 0), Predefined::Ln)) return Logarithm(ofChild(1));
      if (PredefinedNumberOfTerm(Child(term, 0)) == Predefined::None) return WideValueOfCall(term);
      break;
    case Kind::DeclaredName:
      if (Term value = FollowDefinitions(term); value != term) return WideValueOf(value);
      break;
    default: break;
  }
  return PlainValueOf(term);
}

}  // namespace

Operand ValueThroughWideParts(Term term, Operand found) {
  if (gIsWide) return found;
  const ScopedSet wide(gIsWide, true);
  const double value = WideValueOf(term).value();
  if (!std::isfinite(value)) return found;
  // The stacked value is given up only now, because the returns above still hand it back.
  if (found.isStacked()) PopRawValue();
  // A 0 may be what is left of a number too small for a double, so it is made a real: IsOutOfRange
  // passes over integers.
  return value == 0 ? Operand::real(value) : Operand::wholeOrReal(value);
}

double ValueInWideRange(Term term, double found) {
  std::fexcept_t flags;
  std::fegetexceptflag(&flags, kOutOfRange);
  std::feclearexcept(kOutOfRange);
  const ScopedSet wide(gIsWide, true);
  const Wide value = WideValueOf(term);
  // The flags are tested before value() narrows the result to a double. A flag raised by that last
  // step therefore stays set and tells the caller that the whole itself is out of range.
  if (!std::fetestexcept(kOutOfRange) && !value.isUnknown()) return value.value();
  std::fesetexceptflag(&flags, kOutOfRange);
  return found;
}

double LogarithmInWideRange(Term term) {
  const ScopedSet wide(gIsWide, true);
  // The magnitude comes first because a negative mantissa has no real logarithm. For 0.5 * 2^5001
  // this gives -1 + 5001 = 5000.
  return static_cast<double>(WideValueOf(term).magnitude().logarithmToTwo());
}
