// The points of plots. Their coordinates are fixed-point numbers that run from -1 to 1 across the
// graph's ranges. Notebooks may store them, so the widths and the order of the fields stay.
#pragma once

#include <cmath>
#include <cstdint>
#include <limits>

// Four bits before the point, twelve after it.
using Fixed = std::int16_t;
inline constexpr int kFixedShift = 12;
inline constexpr int kFixedOne = 1 << kFixedShift;
inline constexpr Fixed kUndefinedFixed = std::numeric_limits<Fixed>::min();

constexpr int FixedMul(Fixed a, Fixed b) { return (a * b + kFixedOne / 2) >> kFixedShift; }

inline Fixed DoubleToFixed(double x) {
  constexpr double kLargest = 7.99975;
  if (!(std::abs(x) <= kLargest)) return kUndefinedFixed;
  return static_cast<Fixed>(std::floor(x * kFixedOne + 0.5));
}

constexpr double FixedToDouble(Fixed v) {
  return v == kUndefinedFixed ? std::numeric_limits<double>::quiet_NaN() : double(v) / kFixedOne;
}

// Points somewhat outside the ranges can still be drawn; those far off drop out.
inline constexpr int kFarthestFixed = 3 * kFixedOne;
constexpr Fixed ClampFixedCoord(Fixed v) {
  return v < -kFarthestFixed || v > kFarthestFixed ? kUndefinedFixed : v;
}

struct PointBit {
  enum : std::uint8_t {
    Computed = 0x01,
    ColourComputed = 0x02,
    ColourUndefined = 0x04,
    Undefined = 0x08,  // one of the coordinates is
  };
};

struct PlotPoint {
  bool has(std::uint8_t bit) const { return flags & bit; }
  bool isDefined() const {
    return !has(PointBit::Undefined) && x != kUndefinedFixed && y != kUndefinedFixed &&
           z != kUndefinedFixed;
  }
  // The first two bytes as one number: a contour's level, or the size of a marker.
  std::uint16_t word() const { return red | green << 8; }
  void setWord(std::uint16_t word) {
    red = word & 0xFF;
    green = word >> 8;
  }

  // The colour of a surface cell, or the direction of an arrow.
  std::uint8_t red = 0;
  std::uint8_t green = 0;
  std::uint8_t blue = 0;
  std::uint8_t flags = 0;  // PointBit
  Fixed tipX = 0;          // of an arrow
  Fixed tipY = 0;
  Fixed tipZ = 0;
  Fixed x = kUndefinedFixed;
  Fixed y = kUndefinedFixed;
  Fixed z = kUndefinedFixed;  // 0 in a 2-D graph
};
static_assert(sizeof(PlotPoint) == 16);
