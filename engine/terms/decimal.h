// Arithmetic on decimals as it is done by hand: 20.4 - 19.7 is 0.7.
#pragma once

// A number with twice the digits of a double. Those behind the double make up for the fact that it
// comes only close to a decimal.
class Decimal {
 public:
  // The very decimal, if that is a short one.
  static Decimal of(double x);
  explicit Decimal(double value, double rest = 0);

  double value() const { return value_; }

  Decimal operator-() const { return Decimal(-value_, -rest_); }
  friend Decimal operator+(Decimal a, Decimal b);
  friend Decimal operator*(Decimal a, Decimal b);
  friend Decimal operator/(Decimal a, Decimal b);

 private:
  double value_;
  double rest_ = 0;
};
