#include "boxes/layout/glyph_shapes.h"

#include <algorithm>
#include <cmath>

#include "boxes/layout/smooth_shapes.h"
#include "portable/ui/ports/port.h"

namespace {

// A finer stroke would fade to grey on a screen.
constexpr double kFinest = .7;

// The measures that all shapes share. Coordinates count from the top left corner of the box.
struct Pen {
  Pen(const BoxRect& box, int textSize)
      : w(box.width()),
        d(box.height()),
        e(textSize),
        rule(RuleThickness(textSize)),
        inset((textSize + 4) / 10),
        middle(d / 2),
        reach(w - e / 16),
        hair(std::max(e / 32, kFinest)),
        stem(std::max(std::min(e / 10, e / 24 + d / 56), 1.5 * kFinest)) {}

  double w, d, e;  // width, height and em
  int rule;
  int inset;  // free room outside a bracket
  double middle;
  double reach;  // where the tips of a left bracket end
  double hair, stem;
};

// A crescent: only its belly needs the weight that a screen asks for, and its tips run out.
Outline Paren(const Pen& pen) {
  const double p = pen.w / 6, z = pen.w - std::max(pen.e / 20, kFinest);
  const double h = std::max(pen.e / 48, kFinest / 2);
  const double k = std::max(std::min(pen.e / 11, pen.e / 22 + pen.d / 64), kFinest);
  const double r = std::min(pen.middle, 1.5 * pen.e);
  const double g = z - p;
  return Outline({p, r})
      .curve({p, .55 * r}, {p + .35 * g, .22 * r}, {z - h, 0})
      .line({z, h})
      .curve({p + k + g / 5, .3 * r}, {p + k, .58 * r}, {p + k, r})
      .mirrorAtY(pen.middle);
}

Outline Brace(const Pen& pen) {
  const double p = pen.inset, z = pen.reach, h = pen.hair, c = pen.middle;
  const double r = std::min(pen.d / 4, pen.e / 2);
  const double m = std::round((p + z - pen.stem) / 2);
  const double n = m + pen.stem;
  return Outline({p, c - h / 2})
      .curve({m, c - r / 5}, {m, c - r / 2}, {m, c - r})
      .line({m, r})
      .curve({m, r / 3}, {n, r / 12}, {z, 0})
      .line({z, h})
      .curve({n, r / 4}, {n, r / 2}, {n, r})
      .line({n, c - r})
      .curve({n, c - r / 3}, {m, c - r / 12}, {p + h, c})
      .mirrorAtY(c);
}

// The long stroke keeps its weight however steep it gets.
Outline Radical(const Pen& pen) {
  const double w = pen.w, d = pen.d, t = pen.rule;
  const double m = std::min(.48 * d, pen.e);  // the height of the hook
  const double y = d - m;
  const double j = pen.e / 22;
  const double lean = w / 2 / std::max(d - t, 1.);
  const double stroke = std::max(j, kFinest) * std::hypot(1, lean);
  const auto inner = [&](double at) { return Vertex{w / 2 + lean * (d - at) - stroke, at}; };
  return Outline({j, y + 2.6 * j})
      .line({w / 4, y})
      .line(inner(d - .24 * m))
      .line(inner(0))
      .line({w, 0})
      .line({w, t})
      .line({w / 2, d})
      .line({w / 2 - .6 * j, d})
      .line({w / 4 - j, y + 1.7 * j})
      .line({1.3 * j, y + 3.1 * j});
}

Outline IntegralSign(const Pen& pen) {
  const double w = pen.w, c = pen.middle, h = .75 * pen.hair;
  return Outline({.455 * w, c})
      .curve({.51 * w, c / 2}, {.58 * w, 0}, {.85 * w, 0})
      .curve({w, 0}, {w, .15 * w}, {.9 * w, .15 * w})
      .curve({.81 * w, .15 * w}, {.82 * w, .07 * w}, {.83 * w, h})
      .curve({.66 * w, h}, {.6 * w, c / 2}, {.545 * w, c})
      .halfTurn({w / 2, c});
}

Outline Ring(const Pen& pen) {
  const Vertex centre{pen.w / 2, pen.middle};
  const double across = pen.w / 2 - pen.e / 8, high = .3 * pen.e, thick = pen.e / 24;
  return Outline::Ellipse(centre, across, high)
      .cutOut(Outline::Ellipse(centre, across - thick, high - thick));
}

Outline SumSign(const Pen& pen) {
  const double w = pen.w, d = pen.d, t = pen.rule;
  return Outline({0, 0})
      .line({.92 * w, 0})
      .line({.95 * w, .2 * d})
      .curve({.88 * w, t}, {.82 * w, t}, {.7 * w, t})
      .line({.25 * w, t})
      .line({.62 * w, .47 * d})
      .line({.18 * w, d - 2 * t})
      .line({.74 * w, d - 2 * t})
      .curve({.88 * w, d - 2 * t}, {.92 * w, .86 * d}, {w, .75 * d})
      .line({.93 * w, d})
      .line({0, d})
      .line({.44 * w, .53 * d});
}

Outline ProductSign(const Pen& pen) {
  const double w = pen.w, d = pen.d, h = pen.hair, t = pen.rule;
  const double a = std::round(w / 7), b = a + pen.e / 7;  // the edges of a leg
  const double y = d - h;
  return Outline({w / 2, 0})
      .line({0, 0})
      .line({0, h})
      .curve({a, h}, {a, h}, {a, a})
      .line({a, d - a})
      .curve({a, y}, {a, y}, {0, y})
      .line({0, d})
      .line({a + b, d})
      .line({a + b, y})
      .curve({b, y}, {b, y}, {b, d - a})
      .line({b, t})
      .line({w / 2, t})
      .mirrorAtX(w / 2);
}

bool OpensLeftward(Shape shape) {
  return shape == Shape::ParenRight || shape == Shape::BraceRight || shape == Shape::SquareRight ||
         shape == Shape::FloorRight || shape == Shape::CeilingRight ||
         shape == Shape::DoubleSquareRight;
}

// Draws the left-hand form of a shape, or its mirror image.
class ShapePainter {
 public:
  ShapePainter(oGraphPort& port, const BoxRect& box, int textSize, const PortColor& colour,
               bool mirrored)
      : pen(box, textSize), port_(port), box_(box), colour_(colour), mirrored_(mirrored) {}

  void fill(Outline outline) const {
    if (mirrored_) outline.flip(pen.w);
    outline.fill(port_, {box_.left, box_.top}, colour_);
  }

  void upright(int x) const { rule(x, 0, x + pen.rule, box_.height()); }

  void corner(bool topFoot, bool bottomFoot) const {
    const int end = static_cast<int>(std::lround(pen.reach));
    upright(pen.inset);
    if (topFoot) rule(pen.inset, 0, end, pen.rule);
    if (bottomFoot) rule(pen.inset, box_.height() - pen.rule, end, box_.height());
  }

  const Pen pen;

 private:
  void rule(int left, int top, int right, int bottom) const {
    const int x = mirrored_ ? box_.right - right : box_.left + left;
    port_.fillRect({x, box_.top + top, x + right - left, box_.top + bottom}, colour_);
  }

  oGraphPort& port_;
  const BoxRect& box_;
  const PortColor& colour_;
  bool mirrored_;
};

}  // namespace

int RuleThickness(int textSize) { return std::max(1, (textSize + 8) / 20); }

int ShapeWidth(Shape shape, int height, int textSize) {
  // Any less leaves no room for the serifs, and the bracket would read as an absolute value.
  constexpr int kNarrowestCorner = 5;
  const int e = textSize;
  switch (shape) {
    case Shape::ParenLeft:
    case Shape::ParenRight: return std::min(3 * e / 4, (2 * e + height + 7) / 8);
    case Shape::BraceLeft:
    case Shape::BraceRight: return std::min(3 * e / 4, 3 * e / 8 + height / 8);
    case Shape::DoubleBar:
    case Shape::DoubleSquareLeft:
    case Shape::DoubleSquareRight: return e / 2;
    case Shape::Radical: return std::min(e, 3 * e / 4 + height / 16);
    case Shape::Integral: return 7 * e / 8;
    case Shape::Sum:
    case Shape::Product: return 5 * height / 6;
    case Shape::FractionBar:
    case Shape::Ring: return 0;
    case Shape::SquareLeft:
    case Shape::SquareRight:
    case Shape::FloorLeft:
    case Shape::FloorRight:
    case Shape::CeilingLeft:
    case Shape::CeilingRight: return std::max(e / 3, kNarrowestCorner);
    default: return e / 3;
  }
}

void DrawShape(oGraphPort& port, Shape shape, const BoxRect& box, int textSize,
               const PortColor& colour) {
  const ShapePainter paint(port, box, textSize, colour, OpensLeftward(shape));
  const Pen& pen = paint.pen;
  switch (shape) {
    case Shape::ParenLeft:
    case Shape::ParenRight: return paint.fill(Paren(pen));
    case Shape::BraceLeft:
    case Shape::BraceRight: return paint.fill(Brace(pen));
    case Shape::DoubleSquareLeft:
    case Shape::DoubleSquareRight: paint.upright(box.width() / 2); [[fallthrough]];
    case Shape::SquareLeft:
    case Shape::SquareRight: return paint.corner(true, true);
    case Shape::FloorLeft:
    case Shape::FloorRight: return paint.corner(false, true);
    case Shape::CeilingLeft:
    case Shape::CeilingRight: return paint.corner(true, false);
    case Shape::Bar: return paint.upright((box.width() - pen.rule) / 2);
    case Shape::DoubleBar: {
      const int left = (box.width() - 4 * pen.rule) / 2;
      paint.upright(left);
      return paint.upright(left + 3 * pen.rule);
    }
    case Shape::Radical: return paint.fill(Radical(pen));
    case Shape::FractionBar: return port.fillRect(box, colour);
    case Shape::Slash: return paint.fill(Outline::Band({0, pen.d}, {pen.w, 0}, pen.rule));
    case Shape::Integral: return paint.fill(IntegralSign(pen));
    case Shape::Ring: return paint.fill(Ring(pen));
    case Shape::Sum: return paint.fill(SumSign(pen));
    case Shape::Product: return paint.fill(ProductSign(pen));
  }
}
