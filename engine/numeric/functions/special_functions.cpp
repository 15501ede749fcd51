#include "engine/numeric/functions/special_functions.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <numbers>
#include <span>

#include "portable/runtime/poll.h"

namespace {

using std::numbers::pi;

constexpr double kTwoOverPi = 0.636619772;
constexpr double kLargestWholeOrder = std::numeric_limits<int32_t>::max();

// Polynomials in ascending powers; where two rows stand together they are for orders 0 and 1.
// clang-format off
constexpr double kJOver[2][6] = {
    {57568490574., -13362590354., 651619640.7, -11214424.18, 77392.33017, -184.9052456},
    {72362614232., -7895059235., 242396853.1, -2972611.439, 15704.4826, -30.16036606}};
constexpr double kJUnder[2][6] = {
    {57568490411., 1029532985., 9494680.718, 59272.64853, 267.8532712, 1},
    {144725228442., 2300535178., 18583304.74, 99447.43394, 376.9991397, 1}};
constexpr double kYOver[2][6] = {
    {-2957821389., 7062834065., -512359803.6, 10879881.29, -86327.92757, 228.4622733},
    {-4.900604943e12, 1.27527439e12, -5.153438139e10, 7.349264551e8, -4.237922726e6, 8511.937935}};
constexpr double kYUnder[2][7] = {
    {40076544269., 745249964.8, 7189466.438, 47447.2647, 226.1030244, 1},
    {2.49958057e13, 4.244419664e11, 3.733650367e9, 2.245904002e7, 102042.605, 354.9632885, 1}};
constexpr double kWavePhase[2] = {0.785398164, 2.356194491};
constexpr double kWaveP[2][5] = {
    {1, -1.098628627e-3, 2.734510407e-5, -2.073370639e-6, 2.093887211e-7},
    {1, 1.83105e-3, -3.516396496e-5, 2.457520174e-6, -2.40337019e-7}};
constexpr double kWaveQ[2][5] = {
    {-1.562499995e-2, 1.430488765e-4, -6.911147651e-6, 7.621095161e-7, -9.34935152e-8},
    {4.687499995e-2, -2.002690873e-4, 8.449199096e-6, -8.8228987e-7, 1.05787412e-7}};
constexpr double kWaveQOfY0[5] =
    {-1.562499995e-2, 1.430488765e-4, -6.911147651e-6, 7.621095161e-7, -9.34945152e-8};
constexpr double kINear[2][7] = {
    {1, 3.5156229, 3.0899424, 1.2067492, 0.2659732, 0.0360768, 0.0045813},
    {0.5, 0.87890594, 0.51498869, 0.15084934, 0.02658733, 0.00301532, 0.00032411}};
constexpr double kIFar[2][9] = {
    {0.39894228, 0.01328592, 0.00225319, -0.00157565, 0.00916281, -0.02057706, 0.02635537,
     -0.01647633, 0.00392377},
    {0.39894228, -0.03988024, -0.00362018, 0.00163801, -0.01031555, 0.02282967, -0.02895312,
     0.01787654, -0.00420059}};
constexpr double kKNear[2][7] = {
    {-0.57721566, 0.4227842, 0.23069756, 0.0348859, 0.00262698, 0.0001075, 0.0000074},
    {1, 0.15443144, -0.67278579, -0.18156897, -0.01919402, -0.00110404, -0.00004686}};
constexpr double kKFar[2][7] = {
    {1.25331414, -0.07832358, 0.02189568, -0.01062446, 0.00587872, -0.0025154, 0.00053208},
    {1.25331414, 0.23498619, -0.0365562, 0.01504268, -0.00780353, 0.00325614, -0.00068245}};

constexpr double kLanczos[9] = {
    0.99999999999980993, 676.5203681218851, -1259.1392167224028, 771.32342877765313,
    -176.61502916214059, 12.507343278686905, -0.13857109526572012, 9.9843695780195716e-6,
    1.5056327351493116e-7};
// clang-format on

// Where the approximations for small arguments end.
constexpr double kJYBreak = 8;
constexpr double kIBreak = 3.75;
constexpr double kKBreak = 2;

double Polynomial(std::span<const double> coefficients, double y) {
  double sum = 0;
  for (size_t k = coefficients.size(); k-- > 0;) sum = sum * y + coefficients[k];
  return sum;
}

// Far out, J + i Y = sqrt(2 / (pi x)) e^(i (x - phase)) (P + i Q 8/x).
Complex Wave(int order, double x, std::span<const double> q) {
  const double z = kJYBreak / x;
  const double angle = x - kWavePhase[order];
  const Complex slow(Polynomial(kWaveP[order], z * z), z * Polynomial(q, z * z));
  return std::sqrt(kTwoOverPi / x) * (Complex(std::cos(angle), std::sin(angle)) * slow);
}

// The four functions of order 0 or 1; J and I for x >= 0.
double LowJ(int order, double x) {
  if (x >= kJYBreak) return Wave(order, x, kWaveQ[order]).re;
  const double ratio = Polynomial(kJOver[order], x * x) / Polynomial(kJUnder[order], x * x);
  return order == 0 ? ratio : x * ratio;
}

double LowY(int order, double x) {
  if (x >= kJYBreak) return Wave(order, x, order == 0 ? kWaveQOfY0 : kWaveQ[1]).im;
  const double ratio = Polynomial(kYOver[order], x * x) / Polynomial(kYUnder[order], x * x);
  const double logarithmic = LowJ(order, x) * std::log(x);
  return order == 0 ? ratio + kTwoOverPi * logarithmic
                    : x * ratio + kTwoOverPi * (logarithmic - 1 / x);
}

double LowI(int order, double x) {
  if (x >= kIBreak) return std::exp(x) / std::sqrt(x) * Polynomial(kIFar[order], kIBreak / x);
  const double series = Polynomial(kINear[order], (x / kIBreak) * (x / kIBreak));
  return order == 0 ? series : x * series;
}

double LowK(int order, double x) {
  if (x > kKBreak) return std::exp(-x) / std::sqrt(x) * Polynomial(kKFar[order], kKBreak / x);
  const double series = Polynomial(kKNear[order], x * x / 4);
  const double logarithmic = std::log(x / 2) * LowI(order, x);
  return order == 0 ? series - logarithmic : series / x + logarithmic;
}

// The recurrence between three neighbouring orders: next = (2j / x) f_j + sign previous.
constexpr double kOrdinary = -1;
constexpr double kModified = 1;

double RecurUpward(double (*low)(int, double), double sign, int64_t n, double x) {
  if (n < 2) return low(static_cast<int>(n), x);
  double previous = low(0, x);
  double current = low(1, x);
  for (int64_t j = 1; j < n; ++j) {
    const double next = j * (2 / x) * current + sign * previous;
    previous = current;
    current = next;
    oPollUserBreak();
  }
  return current;
}

// Miller's method: from a high order downward, any start settles on a multiple of J or I.
struct Downward {
  double atOrder = 0;
  double atZero = 1;
  double sumOfEven = 0;
};

Downward RecurDownward(double sign, int64_t start, int64_t n, double x) {
  constexpr double kRescaleAbove = 1e10;
  Downward found;
  double above = 0;
  double& current = found.atZero;
  for (int64_t j = start; j > 0; --j) {
    const double below = j * (2 / x) * current + sign * above;
    above = current;
    current = below;
    if (std::abs(current) > kRescaleAbove) {
      for (double* value : {&current, &above, &found.atOrder, &found.sumOfEven})
        *value /= kRescaleAbove;
    }
    if (j % 2 == 1) found.sumOfEven += current;
    if (j == n) found.atOrder = above;
    oPollUserBreak();
  }
  return found;
}

int64_t MillerStart(double n) {
  constexpr double kAccuracy = 40;
  return static_cast<int64_t>(n + std::floor(std::sqrt(kAccuracy * n)));
}

double WholeJ(int64_t n, double x) {
  if (n < 2 || x > n) return RecurUpward(LowJ, kOrdinary, n, x);
  if (x == 0) return 0;
  // 1 = J_0 + 2 J_2 + 2 J_4 + ...
  const Downward found = RecurDownward(kOrdinary, MillerStart(n) / 2 * 2, n, x);
  return found.atOrder / (2 * found.sumOfEven - found.atZero);
}

double WholeI(int64_t n, double x) {
  if (n < 2) return LowI(static_cast<int>(n), x);
  if (x == 0) return 0;
  const double scale = LowI(0, x);
  if (!std::isfinite(scale)) return scale;
  // I falls off with the order only beyond about sqrt(x), so a large x needs a higher start.
  const int64_t start = std::max(2 * MillerStart(n), n + MillerStart(x) - static_cast<int64_t>(x));
  const Downward found = RecurDownward(kModified, start, n, x);
  return found.atOrder / found.atZero * scale;
}

bool IsWhole(double order) {
  return std::abs(order) <= kLargestWholeOrder && order == std::trunc(order);
}
int64_t Magnitude(double order) { return static_cast<int64_t>(std::abs(order)); }
double NegatedIfOdd(bool reflected, double order, double value) {
  return reflected && Magnitude(order) % 2 == 1 ? -value : value;
}

// J_-m + i Y_-m = e^(i m pi) (J_m + i Y_m)
Complex FractionalJY(double order, double x) {
  const auto [j, y] = BesselJYFractional(std::abs(order), x);
  if (order >= 0) return {j, y};
  return Complex(std::cos(-order * pi), std::sin(-order * pi)) * Complex(j, y);
}

// Ai and Bi, through the Bessel functions of order 1/3 at (2/3) |x|^(3/2).
BesselPair Airy(double x) {
  constexpr double kAiAtZero = 0.35502805;
  constexpr double kOneOverRoot3 = 0.57735027;
  if (x == 0) return {kAiAtZero, kAiAtZero / kOneOverRoot3};
  const double root = std::sqrt(std::abs(x));
  const double z = 2.0 / 3 * std::abs(x) * root;
  if (x > 0) {
    const auto [i, k] = BesselIKFractional(1.0 / 3, z);
    return {root * kOneOverRoot3 * k / pi, root * (k / pi + 2 * kOneOverRoot3 * i)};
  }
  const auto [j, y] = BesselJYFractional(1.0 / 3, z);
  return {root / 2 * (j - kOneOverRoot3 * y), -root / 2 * (y + kOneOverRoot3 * j)};
}

}  // namespace

double GammaReal(double x) { return std::tgamma(x); }

Complex GammaComplex(Complex z) {
  // Gamma(z) Gamma(1 - z) = pi / sin(pi z)
  if (z.re < 0.5) {
    const Complex w = pi * z;
    const Complex sine(std::sin(w.re) * std::cosh(w.im), std::cos(w.re) * std::sinh(w.im));
    return pi * ComplexReciprocal(sine * GammaComplex(1 - z));
  }
  // Gamma(t + 1) = sqrt(2 pi) u^(t + 1/2) e^-u (c_0 + sum of c_k / (t + k))    u = t + 7.5
  const Complex t = z - 1;
  const Complex u = t + 7.5;
  Complex series = kLanczos[0];
  for (int k = 1; k < std::ssize(kLanczos); ++k)
    series = series + kLanczos[k] * ComplexReciprocal(t + k);
  return std::sqrt(2 * pi) * (ComplexExp((t + 0.5) * ComplexLog(u) - u) * series);
}

double BesselJ(double order, double x) {
  if (!IsWhole(order)) return FractionalJY(order, x).re;
  return NegatedIfOdd((order < 0) != (x < 0), order, WholeJ(Magnitude(order), std::abs(x)));
}

double BesselY(double order, double x) {
  if (!IsWhole(order)) return FractionalJY(order, x).im;
  return NegatedIfOdd(order < 0, order, RecurUpward(LowY, kOrdinary, Magnitude(order), x));
}

double BesselI(double order, double x) {
  if (IsWhole(order)) return NegatedIfOdd(x < 0, order, WholeI(Magnitude(order), std::abs(x)));
  // I_-m = I_m + (2 / pi) sin(m pi) K_m
  const auto [i, k] = BesselIKFractional(std::abs(order), x);
  return order >= 0 ? i : i + 2 / pi * std::sin(-order * pi) * k;
}

double BesselK(double order, double x) {
  if (!IsWhole(order)) return BesselIKFractional(std::abs(order), x).second;
  return RecurUpward(LowK, kModified, Magnitude(order), x);
}

double AiryAi(double x) { return Airy(x).first; }
double AiryBi(double x) { return Airy(x).second; }
