#include "engine/terms/decimal.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>

#include "engine/terms/numbers.h"

namespace {

// m 10^e
Decimal Scaled(double m, int e) {
  constexpr int kLargestExact = 22;
  Decimal result(m);
  for (int left = std::abs(e); left > 0; left -= kLargestExact) {
    const Decimal power(std::pow(10, std::min(left, kLargestExact)));
    result = e > 0 ? result * power : result / power;
  }
  return result;
}

}  // namespace

Decimal::Decimal(double value, double rest) : value_(value) {
  if (!std::isfinite(rest)) return;
  value_ += rest;
  rest_ = std::isfinite(value_) ? value - value_ + rest : 0;
}

Decimal Decimal::of(double x) {
  constexpr double kFirstInexactWhole = 0x1p53;
  const bool isExact = x == std::floor(x) && std::abs(x) < kFirstInexactWhole;
  if (isExact || !std::isfinite(x)) return Decimal(x);
  // -1.602e-19
  char text[40];
  char* end = std::to_chars(text, std::end(text), x, std::chars_format::scientific).ptr;
  char* const mark = std::find(text, end, 'e');
  char* const point = std::find(text, mark, '.');
  const int places = std::max<int>(mark - point - 1, 0);
  if (places >= gMaxPrecision) return Decimal(x);

  int exponent = 0;
  std::from_chars(mark + (mark[1] == '+' ? 2 : 1), end, exponent);
  std::int64_t digits = 0;
  std::from_chars(text, std::copy(std::min(point + 1, mark), mark, point), digits);
  const Decimal decimal = Scaled(static_cast<double>(digits), exponent - places);
  return decimal.value() == x ? decimal : Decimal(x);
}

Decimal operator+(Decimal a, Decimal b) {
  const double sum = a.value_ + b.value_;
  const double ofB = sum - a.value_;
  const double lost = (a.value_ - (sum - ofB)) + (b.value_ - ofB);
  return Decimal(sum, lost + (a.rest_ + b.rest_));
}

Decimal operator*(Decimal a, Decimal b) {
  const double product = a.value_ * b.value_;
  const double lost = std::fma(a.value_, b.value_, -product);
  return Decimal(product, lost + (a.value_ * b.rest_ + a.rest_ * b.value_));
}

Decimal operator/(Decimal a, Decimal b) {
  const double quotient = a.value_ / b.value_;
  const double left = std::fma(-quotient, b.value_, a.value_);
  return Decimal(quotient, (left + (a.rest_ - quotient * b.rest_)) / b.value_);
}
