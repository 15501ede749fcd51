// Complex numbers as plain pairs of doubles. Nothing raises: what is out of range comes back as
// infinities or NaN.
#pragma once

struct Complex {
  double re = 0;
  double im = 0;

  constexpr Complex() = default;
  constexpr Complex(double real, double imaginary = 0) : re(real), im(imaginary) {}
  friend constexpr bool operator==(Complex, Complex) = default;
};

constexpr double SquaredModulus(Complex z) { return z.re * z.re + z.im * z.im; }
constexpr Complex Conjugate(Complex z) { return {z.re, -z.im}; }
constexpr bool HasNaN(Complex z) { return z.re != z.re || z.im != z.im; }

constexpr Complex operator-(Complex z) { return {-z.re, -z.im}; }
constexpr Complex operator+(Complex a, Complex b) { return {a.re + b.re, a.im + b.im}; }
constexpr Complex operator-(Complex a, Complex b) { return {a.re - b.re, a.im - b.im}; }
constexpr Complex operator*(double x, Complex z) { return {x * z.re, x * z.im}; }
constexpr Complex operator/(Complex z, double x) { return {z.re / x, z.im / x}; }
constexpr Complex operator*(Complex a, Complex b) {
  return {a.re * b.re - a.im * b.im, a.im * b.re + a.re * b.im};
}
Complex operator/(Complex a, Complex b);

inline Complex ComplexReciprocal(Complex z) { return Complex(1) / z; }
double ComplexMagnitude(Complex z);

// The principal logarithm.
Complex ComplexLog(Complex z);
// NaN when the modulus overflows.
Complex ComplexExp(Complex z);
// The principal root, except on the negative real axis itself: the root of (-4, 0) is -2i.
Complex ComplexSqrt(Complex z);

enum class SquareShift { SquarePlusOne, OneMinusSquare, SquareMinusOne, MinusSquareMinusOne };
// The square root of z^2 + 1, 1 - z^2, z^2 - 1 or -z^2 - 1.
Complex ComplexSqrtSquareShift(Complex z, SquareShift shift);
