// All roots of a polynomial: Laguerre's method, deflation, then polishing on the whole polynomial.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/algebra/roots.h"
#include "engine/terms/numbers.h"
#include "portable/runtime/poll.h"

namespace {

using Number = std::complex<double>;
using Coefficients = std::span<const Number>;

constexpr int kMaxIterations = 100;
constexpr int kMaxAttempts = 99;
// A step that has stopped shrinking is rounding noise from this iteration on, before it divergence.
constexpr int kFirstNoisyIteration = 8;
constexpr double kNoisyResidual = 1e-9;

struct Evaluation {
  Number value;
  Number slope;
  Number halfCurvature;
  double scale;  // of the terms that were added up
};

Evaluation Horner(Coefficients a, Number x) {
  Evaluation at{.value = a.back(), .scale = std::abs(a.back())};
  for (int j = static_cast<int>(a.size()) - 2; j >= 0; --j) {
    at.halfCurvature = x * at.halfCurvature + at.slope;
    at.slope = x * at.slope + at.value;
    at.value = x * at.value + a[j];
    at.scale = std::abs(at.value) + std::abs(x) * at.scale;
  }
  return at;
}

enum class Goal { Find, Polish };

// Moves x to a root; on failure x is where the iteration stopped.
bool LaguerreRoot(Coefficients a, Number& x, Goal goal) {
  const double m = a.size() - 1;
  double previousStep = std::abs(a[0]) + std::abs(x) + 1;
  for (int iteration = 1; iteration <= kMaxIterations; ++iteration) {
    oPollUserBreak();
    const Evaluation at = Horner(a, x);
    if (!std::isfinite(at.scale)) return false;
    if (std::abs(at.value) <= at.scale * gNumericTolerance) return true;

    // dx = m / (g +- sqrt((m - 1) (m h - g^2)))    g = p'/p, h = g^2 - p''/p
    const Number g = at.slope / at.value;
    const Number h = g * g - 2.0 * at.halfCurvature / at.value;
    const Number s = std::sqrt((m - 1) * (m * h - g * g));
    const Number denominator = std::abs(g - s) > std::abs(g + s) ? g - s : g + s;
    if (denominator == 0.0) return false;
    const Number dx = m / denominator;
    if (x - dx == x) return true;
    x -= dx;

    const double step = std::abs(dx);
    if (step >= previousStep && iteration > 1)
      return iteration >= kFirstNoisyIteration && std::abs(at.value) <= at.scale * kNoisyResidual;
    previousStep = step;
    if (goal == Goal::Find && step <= std::abs(x) * gNumericTolerance) return true;
  }
  return false;
}

// The search above stops some digits short of what a double holds, too early for a root to be
// recognised as exact. Newton's steps are taken for as long as they lower the residual.
Number Sharpened(Coefficients a, Number x) {
  constexpr int kMaxSteps = 4;
  for (int i = 0; i < kMaxSteps; ++i) {
    const Evaluation at = Horner(a, x);
    const Number next = x - at.value / at.slope;
    if (!(std::abs(Horner(a, next).value) < std::abs(at.value))) break;
    x = next;
  }
  // Repeated or crowded roots stay blurred, but a whole number can be tried exactly.
  constexpr double kBlur = 1e-5;
  const Number whole = std::round(x.real());
  return std::abs(whole - x) <= kBlur * std::abs(x) && Horner(a, whole).value == 0.0 ? whole : x;
}

// The starts lie at the mean distance of the roots, each a golden angle on from the last: far from
// a ring of roots the steps jump to and fro, and dividing out neighbours in a row ruins the rest.
Number FindOneRoot(Coefficients a) {
  constexpr double kGoldenAngle = 2 * std::numbers::pi * (2 - std::numbers::phi);
  const double degree = a.size() - 1;
  const double radius = std::pow(std::abs(a.front() / a.back()), 1 / degree);
  Number x;
  for (int attempt = 0; attempt < kMaxAttempts; ++attempt) {
    x = std::polar(radius, (degree + attempt) * kGoldenAngle);
    if (LaguerreRoot(a, x, Goal::Find)) break;
  }
  const bool isReal = std::abs(x.imag()) <= 2 * gNumericTolerance * std::abs(x.real());
  return isReal ? x.real() : x;
}

// a <- a / (z - root)
void Deflate(std::vector<Number>& a, Number root) {
  Number carry = a.back();
  a.pop_back();
  for (auto c = a.rbegin(); c != a.rend(); ++c) carry = root * carry + std::exchange(*c, carry);
}

// Polishing can lead two estimates to one root. The factors must multiply back to the polynomial,
// which is tried beside every root.
bool AccountForPolynomial(Coefficients a, const std::vector<Number>& roots) {
  constexpr double kAgreement = 1e-6;
  const Number aside = std::polar(1.0 + 1.0 / roots.size(), 1.0 / roots.size());
  return std::ranges::all_of(roots, [&](Number near) {
    const Number z = near * aside;
    Number product = a.back();
    for (const Number root : roots) product *= z - root;
    const Evaluation at = Horner(a, z);
    return std::abs(product - at.value) <= kAgreement * at.scale;
  });
}

}  // namespace

std::optional<std::vector<Number>> PolynomialRoots(Coefficients coefficients) {
  std::vector<Number> rest(coefficients.begin(), coefficients.end());
  std::vector<Number> roots(rest.size() - 1);
  for (Number& root : roots) {
    root = FindOneRoot(rest);
    Deflate(rest, root);
  }
  for (Number& root : roots) {
    if (!LaguerreRoot(coefficients, root, Goal::Polish)) return std::nullopt;
    root = Sharpened(coefficients, root);
  }
  return AccountForPolynomial(coefficients, roots) ? std::optional(roots) : std::nullopt;
}
