// Lines and cells that are placed finer than a pixel, as graphs need them.
#pragma once

#include <array>
#include <functional>
#include <span>

#include "platform/types.h"

namespace platform {

// The pixel (x, y) reaches from x to x + 1, so its centre is (x + 0.5, y + 0.5).
struct FinePoint {
  double x = 0;
  double y = 0;

  friend constexpr bool operator==(FinePoint, FinePoint) = default;
  friend constexpr FinePoint operator+(FinePoint a, FinePoint b) { return {a.x + b.x, a.y + b.y}; }
  friend constexpr FinePoint operator-(FinePoint a, FinePoint b) { return {a.x - b.x, a.y - b.y}; }
  friend constexpr FinePoint operator*(FinePoint a, double by) { return {a.x * by, a.y * by}; }
};

double Length(FinePoint vector);

// In the order of a walk around the cell.
using CellCorners = std::array<FinePoint, 4>;

// A pen with round ends and joints, centred on its line.
struct Stroke {
  Rgb color = kBlack;
  double width = 0;
  double dash = 0;         // without its round ends
  double gap = 0;          // 0 for a solid line
  double travelled = 0;    // along the curve before this line, so that the dashes go on evenly
  bool continued = false;  // other lines go on from both ends, and must not be overlapped
  bool crisp = false;      // a level or upright line is moved onto whole pixels

  Stroke scaled(double factor) const;
};

// Visits each dash of a line; a solid line is one dash.
void ForEachDash(std::span<const FinePoint> line, const Stroke& stroke,
                 const std::function<void(std::span<const FinePoint>)>& visit);

// The pixels that lie within a margin of the points' bounds, and their soft edge. Empty when a
// point is absurdly far out or no number, so that nothing is drawn then.
Rect ReachOf(std::span<const FinePoint> points, double margin);

}  // namespace platform
