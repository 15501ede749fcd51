#include "engine/numeric/complex.h"

#include <cmath>
#include <limits>

// The square of the modulus leaves the range of the reals long before the quotient does.
Complex operator/(Complex a, Complex b) {
  const Complex scaled = a * Conjugate(b);
  if (std::isnormal(SquaredModulus(b)) && std::isnormal(std::abs(scaled.re) + std::abs(scaled.im)))
    return scaled / SquaredModulus(b);
  const double modulus = ComplexMagnitude(b);
  return a * (Conjugate(b) / modulus) / modulus;
}

double ComplexMagnitude(Complex z) { return std::hypot(z.re, z.im); }

Complex ComplexLog(Complex z) {
  const double square = SquaredModulus(z);
  const double size = std::isnormal(square) ? std::log(square) / 2 : std::log(ComplexMagnitude(z));
  return {size, std::atan2(z.im, z.re)};
}

Complex ComplexExp(Complex z) {
  double modulus = std::exp(z.re);
  if (std::isinf(modulus) && std::isfinite(z.re))
    modulus = std::numeric_limits<double>::quiet_NaN();
  return modulus * Complex(std::cos(z.im), std::sin(z.im));
}

Complex ComplexSqrt(Complex z) {
  if (z.re == 0 && z.im == 0) return z;
  // w = sqrt((|re| + |z|) / 2), with the larger part taken out so that nothing overflows
  const double x = std::abs(z.re);
  const double y = std::abs(z.im);
  const double ratio = y <= x ? y / x : x / y;
  const double hypotenuse = std::sqrt(ratio * ratio + 1);
  const double w = y <= x ? std::sqrt(x) * std::sqrt((hypotenuse + 1) / 2)
                          : std::sqrt(y) * std::sqrt((hypotenuse + ratio) / 2);
  if (z.re >= 0) return {w, z.im / (2 * w)};
  const double im = z.im > 0 ? w : -w;
  return {z.im / (2 * im), im};
}

Complex ComplexSqrtSquareShift(Complex z, SquareShift shift) {
  using enum SquareShift;
  Complex w = z * z;
  if (shift == OneMinusSquare || shift == MinusSquareMinusOne) w = -w;
  w.re += shift == SquarePlusOne || shift == OneMinusSquare ? 1 : -1;
  return ComplexSqrt(w);
}
