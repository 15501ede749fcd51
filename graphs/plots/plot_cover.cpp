/*
 * Keeps a map of 160 by 160 squares over the graph's frame, each holding the least depth drawn
 * there. ClearCover must come before a drawing, since it sizes the map for that graph; in 2-D the
 * map is empty and the other calls find nothing to do. Cells and lines lower the depths, and the
 * three queries compare the least depth under a box with a limit.
 */
#include "graphs/plots/plot_cover.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "graphs/graph_view.h"

namespace {

constexpr int kSquaresAcross = 160;
// A smaller depth is nearer. Bare paper, grid lines and other lines take the three largest values
// in this order, so one comparison tells them apart.
constexpr int kBare = std::numeric_limits<int>::max();
constexpr int kGridDepth = kBare - 1;
constexpr int kLineDepth = kBare - 2;

// The least depth in each square, row by row; empty for a 2-D graph.
std::vector<int> gDepths;

// Visits the squares that the box between the two corners touches.
template <class Visit>
void ForEachSquare(FinePoint least, FinePoint most, Visit visit) {
  if (gDepths.empty()) return;
  const BoxRect& frame = gGraphView.frame;
  const auto square = [](double at, int low, int length) {
    const double place = (at - low) * kSquaresAcross / std::max(length, 1);
    // A bare cast would turn -0.5 into square 0. Adding one first gives -1, so a box wholly off
    // the frame leaves the loops empty; clamping before the cast keeps far places within an int.
    return static_cast<int>(std::clamp(place + 1, 0.0, kSquaresAcross + 1.0)) - 1;
  };
  const int left = std::max(square(least.x, frame.left, frame.width()), 0);
  const int top = std::max(square(least.y, frame.top, frame.height()), 0);
  const int right = std::min(square(most.x, frame.left, frame.width()), kSquaresAcross - 1);
  const int bottom = std::min(square(most.y, frame.top, frame.height()), kSquaresAcross - 1);
  for (int row = top; row <= bottom; ++row)
    for (int column = left; column <= right; ++column)
      visit(gDepths[row * kSquaresAcross + column]);
}

int LeastDepthIn(const BoxRect& box) {
  int least = kBare;
  // Drawn in by one unit, so that merely touching a neighbour's edge seldom counts.
  ForEachSquare({box.left + 1.0, box.top + 1.0}, {box.right - 1.0, box.bottom - 1.0},
                [&](int depth) { least = std::min(least, depth); });
  return least;
}

}  // namespace

void ClearCover() { gDepths.assign(gGraphView.is3D ? kSquaresAcross * kSquaresAcross : 0, kBare); }

// Covers the box around the corners, not their exact shape. There must be at least one corner; the
// order of the calls does not matter, as the least depth stays.
void CoverWithCell(std::span<const FinePoint> corners, int depth) {
  FinePoint least = corners.front(), most = least;
  for (const auto [x, y] : corners) {
    least = {std::min(least.x, x), std::min(least.y, y)};
    most = {std::max(most.x, x), std::max(most.y, y)};
  }
  ForEachSquare(least, most, [&](int& known) { known = std::min(known, depth); });
}

void CoverWithLine(FinePoint from, FinePoint to, LineCover cover) {
  const int depth = cover == LineCover::Grid ? kGridDepth : kLineDepth;
  const double squares = Length(to - from) * kSquaresAcross / std::max(gGraphView.frame.width(), 1);
  // A slanted line noted whole would cover its entire bounding box, so it goes in pieces about a
  // square long. In a frame 320 wide, a line of length 100 gives 51 pieces; the limit holds for
  // lines that run far outside.
  const int pieces = 1 + static_cast<int>(std::min<double>(squares, kSquaresAcross));
  const auto at = [&](int i) { return from + (to - from) * (double(i) / pieces); };
  for (int i = 0; i < pieces; ++i) CoverWithCell({{at(i), at(i + 1)}}, depth);
}

bool IsCovered(const BoxRect& box) { return LeastDepthIn(box) < kGridDepth; }
bool IsMarked(const BoxRect& box) { return LeastDepthIn(box) != kBare; }
bool IsHidden(const BoxRect& box, int depth) { return LeastDepthIn(box) < depth; }
