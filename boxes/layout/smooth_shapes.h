// Smooth shapes in real coordinates, for a port to fill.
#pragma once

#include <vector>

#include "portable/runtime/box_rect.h"

class oGraphPort;
struct PortColor;

struct Vertex {
  double x, y;
};

// A closed path of straight and cubic segments.
class Outline {
 public:
  explicit Outline(Vertex start) : points_{start} {}

  static Outline Ellipse(Vertex centre, double radiusX, double radiusY);
  // A straight line of the given thickness.
  static Outline Band(Vertex from, Vertex to, double thickness);

  Outline& line(Vertex to);
  Outline& curve(Vertex first, Vertex second, Vertex to);

  // The path goes on backwards through its mirror image in a level or an upright line.
  Outline& mirrorAtY(double y);
  Outline& mirrorAtX(double x);
  // The path goes on through itself, turned by half about the centre.
  Outline& halfTurn(Vertex centre);
  // Takes a closed shape out of this one; both must run the same way round.
  Outline& cutOut(const Outline& hole);

  // The whole shape becomes its mirror image within a box of this width.
  Outline& flip(double width);

  void fill(oGraphPort& port, BoxPoint origin, const PortColor& colour) const;

 private:
  Outline& goOn(std::vector<Vertex> path);

  std::vector<Vertex> points_;  // the start, then three for each segment
};
