/*
 * Draws marks as filled shapes fitted to a given box. DrawMark reads the kind and the below flag
 * from the variant and hands them to a short-lived painter. Bars go straight to the port as
 * rectangles, while dots, lines and curves are built as outlines. MarkHeight is asked separately
 * and uses the same rule thickness.
 */
#include "boxes/layout/marks.h"

#include <algorithm>
#include <initializer_list>

#include "boxes/layout/glyph_shapes.h"
#include "boxes/layout/smooth_shapes.h"
#include "portable/ui/ports/port.h"

namespace {

struct MarkPainter {
  oGraphPort& port;
  const BoxRect& box;
  const PortColor& colour;
  int rule;
  bool upsideDown;

  void fill(const Outline& shape) const { shape.fill(port, {box.left, box.top}, colour); }
  void bar(int top) const { port.fillRect({box.left, top, box.right, top + rule}, colour); }

  // With m the box height, each dot is m wide and the centres stand 2m apart: three dots lie at
  // -2m, 0 and 2m from the middle.
  void dots(int count) const {
    const double m = box.height();
    for (int i = 0; i < count; ++i)
      fill(Outline::Ellipse({box.width() / 2. + (2 * i - count + 1) * m, m / 2}, m / 2, m / 2));
  }

  // From fractions of width and height.
  Vertex place(Vertex v, double dy = 0) const {
    // The shift dy is no fraction and is added after the turn, so it moves a point down in both
    // cases.
    return {v.x * box.width(), (upsideDown ? 1 - v.y : v.y) * box.height() + dy};
  }

  void lines(std::initializer_list<Vertex> points) const {
    for (const Vertex* p = points.begin() + 1; p != points.end(); ++p)
      fill(Outline::Band(place(p[-1]), place(*p), rule));
  }

  // One closed outline: along the upper edge, down by the rule, and back with the control points
  // in reverse order.
  void curve(Vertex from, Vertex first, Vertex second, Vertex to) const {
    const double half = rule / 2.;
    fill(Outline(place(from, -half))
             .curve(place(first, -half), place(second, -half), place(to, -half))
             .line(place(to, half))
             .curve(place(second, half), place(first, half), place(from, half)));
  }

  void arrow(bool left, bool right) const {
    // Divided by the width because place() multiplies by it again; max() guards against a width of
    // 0.
    const double head = box.height() / 2. / std::max(box.width(), 1);
    lines({{0, .5}, {1, .5}});
    if (left) lines({{head, 0}, {0, .5}, {head, 1}});
    if (right) lines({{1 - head, 0}, {1, .5}, {1 - head, 1}});
  }
};

}  // namespace

int MarkHeight(MarkKind kind, int textSize) {
  const int rule = RuleThickness(textSize);
  switch (kind) {
    case MarkKind::None: return 0;
    case MarkKind::Bar: return rule;
    // Two rules with a gap of one between them.
    case MarkKind::DoubleBar: return 3 * rule;
    case MarkKind::Dot:
    case MarkKind::TwoDots:
    case MarkKind::ThreeDots: return std::max(2 * rule, textSize / 8);
    default: return textSize / 5;
  }
}

void DrawMark(oGraphPort& port, int variant, const BoxRect& box, int textSize,
              const PortColor& colour) {
  const MarkKind kind = MarkVariant::KindOf(variant);
  const bool turns = (variant & MarkVariant::kBelow) && kind != MarkKind::Tilde;
  const MarkPainter paint{port, box, colour, RuleThickness(textSize), turns};
  switch (kind) {
    case MarkKind::None: return;
    case MarkKind::Dot: return paint.dots(1);
    case MarkKind::TwoDots: return paint.dots(2);
    case MarkKind::ThreeDots: return paint.dots(3);
    // Draws the lower bar, then falls through for the upper one.
    case MarkKind::DoubleBar: paint.bar(box.bottom - paint.rule); [[fallthrough]];
    case MarkKind::Bar: return paint.bar(box.top);
    case MarkKind::Hat: return paint.lines({{0, 1}, {.5, 0}, {1, 1}});
    case MarkKind::Tilde: return paint.curve({0, .8}, {.35, -1.3}, {.65, 2.3}, {1, .2});
    // A cubic stays short of its control points: the middle is at (1 - .9 - .9 + 1) / 8 = .025,
    // just inside the top.
    case MarkKind::Arc: return paint.curve({0, 1}, {.25, -.3}, {.75, -.3}, {1, 1});
    case MarkKind::ArrowRight: return paint.arrow(false, true);
    case MarkKind::ArrowLeft: return paint.arrow(true, false);
    case MarkKind::ArrowBoth: return paint.arrow(true, true);
  }
}
