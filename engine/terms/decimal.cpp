#include "engine/terms/decimal.h"

#include <cmath>

Decimal::Decimal(double value, double rest) : value_(value) {
  if (!std::isfinite(rest)) return;
  value_ += rest;
  rest_ = std::isfinite(value_) ? value - value_ + rest : 0;
}

Decimal Decimal::of(double x) {
  constexpr double kFirstLong = 1e15, kLastExactPower = 1e22;
  for (double power = 1; power <= kLastExactPower; power *= 10) {
    const double digits = std::round(x * power);
    if (std::abs(digits) >= kFirstLong) break;
    if (digits / power == x) return Decimal(digits) / Decimal(power);
  }
  return Decimal(x);
}

Decimal Decimal::operator-() const { return {-value_, -rest_}; }

Decimal operator+(Decimal a, Decimal b) {
  const double sum = a.value_ + b.value_;
  const double ofB = sum - a.value_;
  const double lost = (a.value_ - (sum - ofB)) + (b.value_ - ofB);
  return {sum, lost + (a.rest_ + b.rest_)};
}

Decimal operator*(Decimal a, Decimal b) {
  const double product = a.value_ * b.value_;
  const double lost = std::fma(a.value_, b.value_, -product);
  return {product, lost + (a.value_ * b.rest_ + a.rest_ * b.value_)};
}

Decimal operator/(Decimal a, Decimal b) {
  const double quotient = a.value_ / b.value_;
  const double left = std::fma(-quotient, b.value_, a.value_);
  return {quotient, (left + (a.rest_ - quotient * b.rest_)) / b.value_};
}
