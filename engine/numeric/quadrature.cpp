// Definite integrals by the adaptive three-point Gauss rule. A panel splits into three that are
// centred on its nodes, so no value of the integrand is wasted.
#include <algorithm>
#include <array>
#include <cmath>

#include "engine/calculus/integrate.h"
#include "engine/numeric/handlers.h"
#include "engine/numeric/namevalues.h"
#include "portable/runtime/scoped.h"

namespace {

constexpr double kNodeOffset = 0.3872983346207417;  // sqrt(3/5) / 2 of the width
constexpr double kOuterWeight = 5.0 / 18;
constexpr double kMiddleWeight = 4.0 / 9;
constexpr double kSmallestTolerance = 1e-20;
constexpr double kRoundingLevel = 1e-15;
constexpr double kOffCentre = 0.512345;
constexpr double kDefaultTailStart = 3;

// How many integrals are under way.
int gIntegrationLevel = 0;

double SizeOf(Complex z) { return std::abs(z.re) + std::abs(z.im); }

double RelativeTolerance() {
  const EngineOptions& options = *gEngineOptions;
  const std::array byLevel{options.tolerance1, options.tolerance2, options.tolerance3};
  return std::max(byLevel[std::min<size_t>(gIntegrationLevel, byLevel.size()) - 1],
                  kSmallestTolerance);
}

// Of those that are finite and not 0; 0 when there is none.
double LowerMedianMagnitude(std::array<double, 6> numbers) {
  for (double& x : numbers) x = std::isfinite(x) ? std::abs(x) : 0;
  std::ranges::sort(numbers);
  return numbers[(std::ranges::count(numbers, 0) + numbers.size() - 1) / 2];
}

struct IntegrationPanel {
  double a, b;
  double left, middle, right;
  Complex atLeft, atMiddle, atRight;

  Complex estimate() const {
    return (b - a) * (kOuterWeight * (atLeft + atRight) + kMiddleWeight * atMiddle);
  }
};

// The tails of an infinite range are integrated over t = 1/x.
enum class Over { X, Reciprocal };

class Integration {
 public:
  Integration(Term integrand, Term variable) : integrand_(integrand), variable_(variable) {
    PushNameIncrement(variable, DefaultIncrement::Allowed);
    increment_ = PopReal();
  }

  // a <= b
  Complex overRange(double a, double b) {
    if (a == gPosInfinity || b == gNegInfinity) return 0;
    const auto tailStart = [](double end) {
      return end == 0 || std::isinf(end) ? kDefaultTailStart : 2 * std::abs(end);
    };
    const double first = std::isinf(a) ? -tailStart(b) : a;
    const double last = std::isinf(b) ? tailStart(a) : b;
    Complex sum = piece(first, last, Over::X);
    if (std::isinf(a)) sum = sum + piece(1 / a, 1 / first, Over::Reciprocal);
    if (std::isinf(b)) sum = sum + piece(1 / last, 1 / b, Over::Reciprocal);
    return sum;
  }

 private:
  // A failure may come from a node that hit a singular point, so the piece gets a second chance.
  Complex piece(double a, double b, Over over) {
    over_ = over;
    const double largestBefore = largest_;
    if (const Complex whole = adaptive(a, b); !HasNaN(whole)) return whole;
    largest_ = largestBefore;  // the panels beside a pole would excuse any error
    const double split = kOffCentre * a + (1 - kOffCentre) * b;
    const Complex first = adaptive(a, split);
    return HasNaN(first) ? first : first + adaptive(split, b);
  }

  Complex adaptive(double a, double b) {
    const double middle = (a + b) / 2;
    const IntegrationPanel p = panelAround(a, b, middle, integrandAt(middle));
    const double typical = LowerMedianMagnitude(
        {p.atLeft.re, p.atLeft.im, p.atMiddle.re, p.atMiddle.im, p.atRight.re, p.atRight.im});
    tolerance_ = RelativeTolerance() * typical;
    return refine(p, 0);
  }

  Complex refine(const IntegrationPanel& p, int depth) {
    const double innerA = 2 * p.left - p.a;
    const double innerB = 2 * p.right - p.b;
    const IntegrationPanel left = panelAround(p.a, innerA, p.left, p.atLeft);
    const IntegrationPanel middle = panelAround(innerA, innerB, p.middle, p.atMiddle);
    const IntegrationPanel right = panelAround(innerB, p.b, p.right, p.atRight);
    const Complex coarse = p.estimate();
    const Complex fine = left.estimate() + middle.estimate() + right.estimate();
    if (!std::isfinite(SizeOf(fine)) || depth >= gEngineOptions->maxDepth) return gQuietNaN;

    // The first samples may have missed a peak, and with it the scale: nothing is refined below
    // the rounding of the largest panel.
    largest_ = std::max(largest_, SizeOf(fine));
    const bool agrees = SizeOf(fine - coarse) <= std::max(tolerance_, kRoundingLevel * largest_);
    if (agrees && depth >= gEngineOptions->minDepth) return (3 * fine - coarse) / 2;

    // The outer panels are narrower, and count as two levels.
    Complex sum = refine(middle, depth + 1);
    if (!HasNaN(sum)) sum = sum + refine(left, depth + 2);
    if (!HasNaN(sum)) sum = sum + refine(right, depth + 2);
    return sum;
  }

  IntegrationPanel panelAround(double a, double b, double middle, Complex atMiddle) {
    const double left = middle - (b - a) * kNodeOffset;
    const double right = middle + (b - a) * kNodeOffset;
    return {a, b, left, middle, right, integrandAt(left), atMiddle, integrandAt(right)};
  }

  // The integrand ends in d x, whose value is divided out again.
  Complex integrandAt(double t) {
    variable_.set(over_ == Over::X ? t : 1 / t);
    EvaluateTerm(integrand_);
    CheckRecursionDepth(integrand_);
    const Complex value = PopComplex() / increment_;
    return over_ == Over::X ? value : value / (-t * t);
  }

  Term integrand_;
  NameValueScope variable_;
  double increment_;
  Over over_ = Over::X;
  double tolerance_ = 0;
  double largest_ = 0;
};

}  // namespace

void IntegrateNumerically(Term integral) {
  Term variable = FindDifferentialVariable(Child(integral, 0));
  if (!variable) RaiseEvaluationError(Message::NoDifferential);
  if (ChildCount(integral) != 3) RaiseEvaluationError(Message::TooAbstract);
  EvaluateTerm(Child(integral, 2));
  const double upper = PopReal();
  EvaluateTerm(Child(integral, 1));
  const double lower = PopReal();
  if (std::isunordered(lower, upper)) return PushReal(gQuietNaN);

  const ScopedSet level(gIntegrationLevel, gIntegrationLevel + 1);
  const ScopedSet increments(gAllowDefaultIncrement, true);
  const ScopedSet smooth(gRoundingProbe, false);
  Integration integration(Child(integral, 0), variable);
  PushComplex(upper < lower ? -integration.overRange(upper, lower)
                            : integration.overRange(lower, upper));
}
