// Arithmetic on decimals as it is done by hand: 20.4 - 19.7 is 0.7.
#pragma once

#include "engine/terms/numbers.h"

// A number with twice the digits of a double. Those behind the double make up for the fact that it
// only comes close to a decimal.
class Decimal {
 public:
  explicit constexpr Decimal(double value) : value_(value) {}
  // The very decimal that a person sees or typed, if that is a short one.
  static Decimal of(double x);
  static Decimal of(Fraction f) { return Decimal(f.numerator) / Decimal(f.denominator); }

  double value() const { return value_; }

  Decimal operator-() const;
  friend Decimal operator+(Decimal a, Decimal b);
  friend Decimal operator*(Decimal a, Decimal b);
  friend Decimal operator/(Decimal a, Decimal b);

 private:
  Decimal(double value, double rest);

  double value_;
  double rest_ = 0;
};
