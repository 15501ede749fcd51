// The plain values that the platform layer takes and gives: places, sizes and colours.
#pragma once

#include <algorithm>
#include <cstdint>

namespace platform {

struct Point {
  int x = 0;
  int y = 0;

  friend constexpr bool operator==(Point, Point) = default;
  friend constexpr Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
  friend constexpr Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
};

struct Size {
  int width = 0;
  int height = 0;

  friend constexpr bool operator==(Size, Size) = default;
};

// The right and bottom edges lie just outside.
struct Rect {
  int left = 0;
  int top = 0;
  int right = 0;
  int bottom = 0;

  // A corner of (10, 20) and a size of 30 by 40 give the edges 10, 20, 40 and 60.
  static constexpr Rect at(Point corner, Size size) {
    return {corner.x, corner.y, corner.x + size.width, corner.y + size.height};
  }

  constexpr int width() const { return right - left; }
  constexpr int height() const { return bottom - top; }
  constexpr Size size() const { return {width(), height()}; }
  constexpr Point topLeft() const { return {left, top}; }
  // Crossed edges count as empty too, so a rectangle with a negative width or height holds no
  // point.
  constexpr bool empty() const { return right <= left || bottom <= top; }
  constexpr bool contains(Point p) const {
    return p.x >= left && p.x < right && p.y >= top && p.y < bottom;
  }

  constexpr Rect moved(int dx, int dy) const {
    return {left + dx, top + dy, right + dx, bottom + dy};
  }
  // A negative value shrinks and may cross the edges: a width of 4 grown by -3 becomes -2.
  constexpr Rect grown(int by) const { return {left - by, top - by, right + by, bottom + by}; }
  // Where the two don't meet, the edges come out crossed, not zero: 0 to 10 with 20 to 30 gives
  // left 20 and right 10. Test empty() before using the width.
  constexpr Rect intersected(const Rect& other) const {
    return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
            std::min(bottom, other.bottom)};
  }
  // An empty rectangle adds nothing, so a default one can start a running union without stretching
  // the result to (0, 0).
  constexpr Rect united(const Rect& other) const {
    if (empty()) return other;
    if (other.empty()) return *this;
    return {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
            std::max(bottom, other.bottom)};
  }

  friend constexpr bool operator==(const Rect&, const Rect&) = default;
};

// A colour as 0x00BBGGRR.
using Rgb = uint32_t;

constexpr Rgb MakeRgb(int red, int green, int blue) {
  // The masks keep the low eight bits, so 256 becomes 0 and doesn't spill into the next channel.
  // Red 1, green 2 and blue 3 give 0x030201.
  return Rgb(red & 0xFF) | Rgb(green & 0xFF) << 8 | Rgb(blue & 0xFF) << 16;
}
constexpr int RedOf(Rgb color) { return int(color & 0xFF); }
constexpr int GreenOf(Rgb color) { return int(color >> 8 & 0xFF); }
constexpr int BlueOf(Rgb color) { return int(color >> 16 & 0xFF); }

inline constexpr Rgb kBlack = MakeRgb(0, 0, 0);
inline constexpr Rgb kWhite = MakeRgb(255, 255, 255);

// How drawn pixels combine with those already there.
enum class Rop { Copy, Xor, Invert, And, Or };

}  // namespace platform
