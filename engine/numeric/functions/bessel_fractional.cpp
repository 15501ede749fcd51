// Bessel functions of any real order nu >= 0. A continued fraction gives f'/f of the first kind at
// order nu, and recurrence takes it down to a low order mu. There the second kind comes from
// Temme's series (small x) or a second continued fraction, and the Wronskian fixes the scale of the
// first. A sum that does not converge is NaN, which spreads to both results.
#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <span>

#include "engine/numeric/functions/special_functions.h"
#include "portable/runtime/poll.h"

namespace {

using std::numbers::pi;

constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
constexpr double kConvergence = 1e-10;
constexpr double kTiny = 1e-30;
constexpr int kMaxIterations = 10000;
constexpr double kSeriesBelow = 2;
constexpr double kLargestOrder = 1e9;

// The sign with which x^2 enters the differential equation.
constexpr double kOrdinary = -1;
constexpr double kModified = 1;

// clang-format off
constexpr double kGammaOdd[] = {-1.142022680371172, 0.006516511267076, 0.000308709017308,
                                -3.470626964e-6, 6.943764e-9, 3.678e-11, -1.36e-13};
constexpr double kGammaEven[] = {1.843740587300906, -0.076852840844786, 0.001271927136655,
                                 -4.971736704e-6, -3.312612e-8, 2.4231e-10, -1.7e-13, -1e-15};
// clang-format on

// Clenshaw's recurrence on [-1, 1].
double ChebyshevEvaluate(std::span<const double> c, double y) {
  double next = 0;
  double current = 0;
  for (size_t j = c.size() - 1; j > 0; --j) {
    const double below = 2 * y * current - next + c[j];
    next = current;
    current = below;
  }
  return y * current - next + c[0] / 2;
}

double AwayFromZero(double x) { return std::abs(x) < kTiny ? kTiny : x; }
Complex AwayFromZero(Complex z) { return std::abs(z.re) + std::abs(z.im) < kTiny ? kTiny : z; }

// f(x) / x, with its limit 1 at 0.
double OverArgument(double (*f)(double), double x) {
  return std::abs(x) < kConvergence ? 1 : f(x) / x;
}

// What is known of the first kind before its scale is.
struct FirstKind {
  double logDerivative;  // f'/f at order mu
  double topOverLow;     // f_nu / f_mu
  double sign;           // of f_mu
};

FirstKind DescendFirstKind(double family, double order, int steps, double x) {
  // f'/f = nu/x + family / (2(nu + 1)/x + family / (2(nu + 2)/x + ...)), by Lentz's method
  double ratio = std::max(order / x, kTiny);
  double c = ratio;
  double d = 0;
  double sign = 1;
  for (int k = 1;; ++k) {
    if (k > kMaxIterations) return {kNaN, kNaN, kNaN};
    const double b = 2 * (order + k) / x;
    d = 1 / AwayFromZero(b + family * d);
    c = AwayFromZero(b + family / c);
    ratio *= c * d;
    if (d < 0) sign = -sign;
    if (std::abs(c * d - 1) < kConvergence) break;
    oPollUserBreak();
  }
  // f_(n-1) = (n/x) f_n + f'_n,  f'_(n-1) = ((n-1)/x) f_(n-1) + family f_n
  const double top = sign * kTiny;
  double value = top;
  double slope = ratio * top;
  for (int k = 0; k < steps; ++k) {
    const double n = order - k;
    const double lower = n / x * value + slope;
    slope = (n - 1) / x * lower + family * value;
    value = lower;
    oPollUserBreak();
  }
  if (value == 0) value = kConvergence;
  return {slope / value, top / value, std::copysign(1, value)};
}

// The second kind at the orders mu and mu + 1.
struct SecondKind {
  double low;
  double next;
};

// Y and K for |mu| <= 1/2 are sums over k of (family x^2/4)^k / k! times terms f, p and q.
SecondKind TemmeSeries(double family, double mu, double x) {
  const double odd = ChebyshevEvaluate(kGammaOdd, 8 * mu * mu - 1);
  const double even = ChebyshevEvaluate(kGammaEven, 8 * mu * mu - 1);
  const double logarithm = -std::log(x / 2);
  const double sigma = mu * logarithm;
  const double halfSinc = OverArgument(std::sin, pi * mu / 2);
  const bool ordinary = family == kOrdinary;
  const double scale = ordinary ? -2 / pi : 1;
  const double shareOfQ = ordinary ? pi * pi * mu / 2 * halfSinc * halfSinc : 0;

  double f = scale / OverArgument(std::sin, pi * mu) *
             (odd * std::cosh(sigma) + even * logarithm * OverArgument(std::sinh, sigma));
  double p = scale / 2 * std::exp(sigma) / (even - mu * odd);
  double q = scale / 2 * std::exp(-sigma) / (even + mu * odd);
  double power = 1;
  double low = f + shareOfQ * q;
  double next = p;
  for (int k = 1; k <= kMaxIterations; ++k) {
    f = (k * f + p + q) / (k * k - mu * mu);
    p /= k - mu;
    q /= k + mu;
    power *= family * x * x / 4 / k;
    const double term = power * (f + shareOfQ * q);
    low += term;
    next += power * p - k * term;
    if (std::abs(term) < kConvergence * (std::abs(low) + ordinary)) return {low, next * 2 / x};
  }
  return {kNaN, kNaN};
}

// (J' + i Y') / (J + i Y) = i - 1/(2x) + (i/x) a_1 / (b_1 + a_2 / (b_2 + ...))
// with a_k = (k - 1/2)^2 - mu^2 and b_k = 2 (x + k i)
Complex HankelLogDerivative(double mu, double x) {
  Complex ratio(-0.5 / x, 1);
  Complex c = ratio;
  Complex d;
  for (int k = 1; k <= kMaxIterations; ++k) {
    const double size = (k - 0.5) * (k - 0.5) - mu * mu;
    const Complex a = k == 1 ? Complex(0, size / x) : Complex(size);
    const Complex b(2 * x, 2 * k);
    d = ComplexReciprocal(AwayFromZero(b + a * d));
    c = AwayFromZero(b + a / c);
    const Complex factor = c * d;
    ratio = ratio * factor;
    if (std::abs(factor.re - 1) + std::abs(factor.im) < kConvergence) return ratio;
  }
  return {kNaN, kNaN};
}

// K for x >= 2: Steed's continued fraction h, summed together with the series s that gives
// K_mu = sqrt(pi / 2x) e^-x / s.
SecondKind SteedK(double mu, double x) {
  const double first = 0.25 - mu * mu;
  double b = 2 * (1 + x);
  double d = 1 / b;
  double change = d;
  double h = d;
  double a = -first;
  double weight = first;
  double weighted = first;
  double previousQ = 0;
  double currentQ = 1;
  double s = 1 + weighted * change;
  for (int k = 2; k <= kMaxIterations; ++k) {
    a -= 2 * (k - 1);
    weight *= -a / k;
    const double nextQ = (previousQ - b * currentQ) / a;
    previousQ = currentQ;
    currentQ = nextQ;
    weighted += weight * nextQ;
    b += 2;
    d = 1 / (b + a * d);
    change *= b * d - 1;
    h += change;
    s += weighted * change;
    if (std::abs(weighted * change / s) < kConvergence) {
      const double low = std::sqrt(pi / (2 * x)) * std::exp(-x) / s;
      return {low, low * (mu + x + 0.5 - first * h) / x};
    }
  }
  return {kNaN, kNaN};
}

double AscendSecondKind(double family, SecondKind g, double mu, int steps, double x) {
  for (int k = 1; k <= steps; ++k) {
    g = {g.next, 2 * (mu + k) / x * g.next + family * g.low};
    oPollUserBreak();
  }
  return g.low;
}

double Slope(SecondKind g, double mu, double x) { return mu / x * g.low - g.next; }

bool IsInDomain(double order, double x) { return x > 0 && order >= 0 && order < kLargestOrder; }

}  // namespace

BesselPair BesselJYFractional(double order, double x) {
  if (!IsInDomain(order, x)) return {kNaN, kNaN};
  const int steps =
      static_cast<int>(x < kSeriesBelow ? order + 0.5 : std::max(0., order - x + 1.5));
  const double mu = order - steps;
  const FirstKind j = DescendFirstKind(kOrdinary, order, steps, x);
  if (std::isnan(j.sign)) return {kNaN, kNaN};

  // J Y' - J' Y = 2 / (pi x)
  const double wronskian = 2 / (pi * x);
  double lowJ;
  SecondKind y;
  if (x < kSeriesBelow) {
    y = TemmeSeries(kOrdinary, mu, x);
    lowJ = wronskian / (Slope(y, mu, x) - j.logDerivative * y.low);
  } else {
    const auto [p, q] = HankelLogDerivative(mu, x);
    const double yOverJ = (p - j.logDerivative) / q;
    lowJ = j.sign * std::sqrt(wronskian / (q + yOverJ * (p - j.logDerivative)));
    y.low = lowJ * yOverJ;
    y.next = mu / x * y.low - (p * y.low + q * lowJ);
  }
  return {lowJ * j.topOverLow, AscendSecondKind(kOrdinary, y, mu, steps, x)};
}

BesselPair BesselIKFractional(double order, double x) {
  if (!IsInDomain(order, x)) return {kNaN, kNaN};
  const int steps = static_cast<int>(order + 0.5);
  const double mu = order - steps;
  const FirstKind i = DescendFirstKind(kModified, order, steps, x);
  if (std::isnan(i.sign)) return {kNaN, kNaN};

  // I' K - I K' = 1 / x
  const SecondKind k = x < kSeriesBelow ? TemmeSeries(kModified, mu, x) : SteedK(mu, x);
  const double lowI = 1 / x / (i.logDerivative * k.low - Slope(k, mu, x));
  return {lowI * i.topOverLow, AscendSecondKind(kModified, k, mu, steps, x)};
}
