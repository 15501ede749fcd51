/*
 * Builds closed outlines from cubic segments and hands them to a port in fine integer units. Every
 * step appends whole segments to one point list or maps it in place, so it keeps the form of a
 * start and three points for each segment. The mirrors, the half turn and cutOut all append
 * through goOn.
 */
#include "boxes/layout/smooth_shapes.h"

#include <algorithm>
#include <cmath>

#include "portable/ui/ports/port.h"

namespace {

// How far the control points of a quarter circle lie from its ends, in radii.
constexpr double kCircleControl = 0.5523;

template <class Map>
std::vector<Vertex> Mapped(std::vector<Vertex> points, Map map) {
  std::ranges::transform(points, points.begin(), map);
  return points;
}

std::vector<Vertex> Reversed(std::vector<Vertex> points) {
  std::ranges::reverse(points);
  return points;
}

}  // namespace

// Only the upper left quarter is drawn. The first mirror adds the upper right one, the second the
// lower half, so the list grows from 4 to 10 to 22 points.
Outline Outline::Ellipse(Vertex centre, double radiusX, double radiusY) {
  const auto [x, y] = centre;
  Outline shape({x - radiusX, y});
  shape.curve({x - radiusX, y - kCircleControl * radiusY},
              {x - kCircleControl * radiusX, y - radiusY}, {x, y - radiusY});
  return shape.mirrorAtX(x).mirrorAtY(y);
}

Outline Outline::Band(Vertex from, Vertex to, double thickness) {
  const double length = std::hypot(to.x - from.x, to.y - from.y);
  // Dividing by the length here makes (dx, dy) half a thickness long: from (0, 0) to (10, 0) with
  // thickness 2 it is (0, -1). Equal ends give 0 instead of a division by zero.
  const double half = length > 0 ? thickness / 2 / length : 0;
  const double dx = (to.y - from.y) * half;
  const double dy = (from.x - to.x) * half;
  return Outline({from.x + dx, from.y + dy})
      .line({to.x + dx, to.y + dy})
      .line({to.x - dx, to.y - dy})
      .line({from.x - dx, from.y - dy});
}

Outline& Outline::line(Vertex to) { return curve(points_.back(), to, to); }

Outline& Outline::curve(Vertex first, Vertex second, Vertex to) {
  points_.insert(points_.end(), {first, second, to});
  return *this;
}

// The path's first point is reached by a line and then skipped, which keeps three points for each
// segment.
Outline& Outline::goOn(std::vector<Vertex> path) {
  line(path.front());
  points_.insert(points_.end(), path.begin() + 1, path.end());
  return *this;
}

Outline& Outline::mirrorAtY(double y) {
  return goOn(Reversed(Mapped(points_, [y](Vertex v) { return Vertex{v.x, 2 * y - v.y}; })));
}

Outline& Outline::mirrorAtX(double x) {
  return goOn(Reversed(Mapped(points_, [x](Vertex v) { return Vertex{2 * x - v.x, v.y}; })));
}

Outline& Outline::halfTurn(Vertex centre) {
  return goOn(Mapped(points_, [centre](Vertex v) {
    return Vertex{2 * centre.x - v.x, 2 * centre.y - v.y};
  }));
}

// The hole runs backwards, against the outer path. The line back to the old end retraces the way
// in, provided the hole ends where it starts.
Outline& Outline::cutOut(const Outline& hole) {
  const Vertex end = points_.back();
  return goOn(Reversed(hole.points_)).line(end);
}

Outline& Outline::flip(double width) {
  // Mirroring without reversing changes the way round, which matters to a later cutOut.
  points_ = Mapped(std::move(points_), [width](Vertex v) { return Vertex{width - v.x, v.y}; });
  return *this;
}

void Outline::fill(oGraphPort& port, BoxPoint origin, const PortColor& colour) const {
  const auto fine = [](double value) {
    return static_cast<int>(std::lround(value * kOutlineUnit));
  };
  std::vector<BoxPoint> path;
  path.reserve(points_.size());
  for (const Vertex& v : points_) path.push_back({fine(origin.x + v.x), fine(origin.y + v.y)});
  port.fillOutline(path, colour);
}
