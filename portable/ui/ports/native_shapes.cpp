/*
 * Works out the outlines of integral signs, of the rings and arrows across them, and of pieces of
 * braces, for a canvas to fill. A path is one starting point followed by three points for each
 * cubic curve, and whatever is added must keep that count; straight edges are curves too. A ring
 * is a single path: the outer round, a step inwards, and the inner round backwards, which leaves
 * the middle empty. Results are in the coordinates of the box that was passed in.
 */
#include "portable/ui/ports/native_shapes.h"

#include "portable/ui/ports/port.h"

namespace {

using platform::Point;
using platform::Rect;

void AddLine(BezierPath& path, Point end) {
  // Controls that sit on the two ends make the curve straight. The path must not be empty.
  const Point start = path.back();
  path.insert(path.end(), {start, end, end});
}

// Seven eighths of an ellipse about (0, 0), anticlockwise from its upper right to its right end.
BezierPath OpenEllipse(int rx, int ry) {
  constexpr double kDiagonal = 0.7071;
  const Point start{int(kDiagonal * rx), -int(kDiagonal * ry)};
  const int leadX = 2 * rx / 3;
  // Puts the first control on the tangent at the start, so the arc leaves it smoothly: with both
  // radii 30, start (21, -21) and control (20, -22). The max guards against a radius of 0.
  const int leadY = start.y - (start.x - leadX) * ry / std::max(1, rx);
  const int hx = 3 * rx / 5;
  const int hy = 3 * ry / 5;
  // clang-format off
  return {start,
          {leadX, leadY}, {rx / 2, -ry}, {0, -ry},
          {-hx, -ry},     {-rx, -hy},    {-rx, 0},
          {-rx, hy},      {-hx, ry},     {0, ry},
          {hx, ry},       {rx, hy},      {rx, 0}};
  // clang-format on
}

BezierPath ArrowRing(const Rect& box, int thickness, bool arrowAtRight) {
  const int rx = box.width() / 2;
  const int ry = box.height() / 2;
  // With radii 40 and 20 this is 5: the arrow's tip lies 10 above the ring's centre and its base 5
  // below.
  const int barb = std::min(rx, ry) / 4;

  BezierPath path = OpenEllipse(rx, ry);
  AddLine(path, {rx + 2 * barb, barb});
  AddLine(path, {rx - thickness / 2, -2 * barb});
  AddLine(path, {rx - thickness - 2 * barb, barb});
  AddLine(path, {rx - thickness, 0});
  const BezierPath inner = OpenEllipse(rx - thickness, ry - thickness);
  // The last inner point is where the path already stands; skipping it keeps three points to a
  // curve.
  path.insert(path.end(), inner.rbegin() + 1, inner.rend());
  AddLine(path, path.front());

  for (Point& point : path) {
    point = point + Point{(box.left + box.right) / 2, (box.top + box.bottom) / 2};
    if (!arrowAtRight) point.x = box.left + box.right - point.x;
  }
  return path;
}

// Down from the middle of the left side, and round.
BezierPath RoundedBox(const Rect& box) {
  const auto [l, t, r, b] = box;
  const int x = (l + r) / 2;
  const int y = (t + b) / 2;
  const int nearLeft = (r + 4 * l) / 5;
  const int nearRight = (l + 4 * r) / 5;
  const int nearTop = (b + 4 * t) / 5;
  const int nearBottom = (t + 4 * b) / 5;
  // clang-format off
  return {{l, y},
          {l, nearBottom}, {nearLeft, b},   {x, b},
          {nearRight, b},  {r, nearBottom}, {r, y},
          {r, nearTop},    {nearRight, t},  {x, t},
          {nearLeft, t},   {l, nearTop},    {l, y}};
  // clang-format on
}

BezierPath PlainRing(const Rect& box, int thickness) {
  BezierPath path = RoundedBox(box);
  const BezierPath inner = RoundedBox(box.grown(-thickness));
  AddLine(path, inner.back());
  path.insert(path.end(), inner.rbegin() + 1, inner.rend());
  return path;
}

}  // namespace

BezierPath IntegralSignPath(const Rect& box, int strokeWidth, bool straight) {
  const int top = box.height() / 2;
  const int right = box.width() / 2;
  const int knob = std::min(strokeWidth, box.width());
  const int s = knob / 2;  // half the stem, and the radius of the knob
  const int t = s * 7 / 12;
  // A height of 80 has a half of 40: bent all the way, or, when straight, 20 of stem and 20 of
  // bend.
  const int bend = straight ? top / 2 : top;
  const int stem = top - bend;
  const int shoulder = int(top - 0.3 * s);
  const int neck = int(right - 1.7 * s);

  // The upper half, from the centre and with y pointing up.
  // clang-format off
  BezierPath path{
      {s, stem},
      {s, stem + 3 * bend / 4},    {s / 3, shoulder},           {neck, shoulder},
      {neck, shoulder},            {right - knob, top + t - s}, {right - knob, top - s},
      {right - knob, top - s - t}, {right - s - t, top - knob}, {right - s, top - knob},
      {right + t - s, top - knob}, {right, top - s - t},        {right, top - s},
      {right, top + t - s},        {right + t - s, top},        {right - s, top},
      {s / 3, top},                {-s, stem + 3 * bend / 4},   {-s, stem}};
  // clang-format on
  const BezierPath upper = path;
  // With the first turned point, (-s, -stem), these make one straight curve down the left of the
  // stem.
  path.insert(path.end(), {{-s, stem}, {-s, -stem}});
  for (const Point& point : upper) path.push_back({-point.x, -point.y});

  for (Point& point : path) point = {box.left + right + point.x, box.top + top - point.y};
  return path;
}

BezierPath IntegralOverlayPath(const Rect& box, int spacing, int count, int flags,
                               int strokeWidth) {
  const int wide = count * box.width();
  const int middle = (box.top + box.bottom) / 2;
  const Rect ring{box.left, middle - spacing / 2, box.left + wide + wide % 2, middle + spacing / 2};
  const int thickness = (strokeWidth + 3) / 4;
  // With kArrow, kRing only chooses the side: both flags put the arrow at the right, kArrow alone
  // at the left.
  return flags & IntegralFlags::kArrow ? ArrowRing(ring, thickness, flags & IntegralFlags::kRing)
                                       : PlainRing(ring, thickness);
}

BezierPath BraceCornerPath(const Rect& box, int strokeWidth, int corner, bool horizontal) {
  // Worked out for a horizontal piece; a vertical one is the same with x and y exchanged.
  const Rect r = horizontal ? box : Rect{box.top, box.left, box.bottom, box.right};
  // Corners 2 and 3 have their tip at the right, and those up to 2 at the top, before any exchange
  // of axes.
  const bool tipAtEnd = corner == 2 || corner == 3;
  const int near = tipAtEnd ? r.right : r.left;
  const int far = tipAtEnd ? r.left : r.right;
  const int tip = corner <= 2 ? r.top : r.bottom;
  const int back = corner <= 2 ? r.bottom : r.top;
  const int inner = corner <= 2 ? back - strokeWidth : back + strokeWidth;

  // Two curves run to the tip and back, so the piece is strokeWidth thick at the far end and
  // narrows to a point.
  BezierPath path{{far, inner}, {near, inner}, {near, tip},
                  {near, tip},  {near, back},  {(near + 4 * far) / 5, back},
                  {far, back}};
  if (!horizontal)
    for (Point& point : path) std::swap(point.x, point.y);
  return path;
}
