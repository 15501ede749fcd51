// The PostScript port's circles, outlines, bracket corners and integral signs.
#include "portable/runtime/poll.h"
#include "portable/runtime/streams.h"
#include "portable/ui/ports/native_shapes.h"
#include "portable/ui/postscript/postscript_port.h"

namespace {

// A point of the integral sign: 32nds of its radius away from the start (-1), the middle (0) or the
// end (1) of the stretch that makes the sign fill its box.
struct SignPoint {
  int x, y;
  int xSide, ySide;
};

// One half; the other is this one turned about the centre.
constexpr SignPoint kPSIntegralSign[] = {
    {16, -32, 1, -1}, {52, -32, 1, -1}, {16, 8, 1, -1}, {16, -28, 1, -1}, {-8, -28, 1, -1},
    {0, 0, 1, -1},    {0, 0, 1, 0},     {0, 0, 1, 1},   {0, 32, -1, 1},
};
constexpr int kHalfSignPoints = std::size(kPSIntegralSign);

// The opposite signs of the 16, with division that cuts toward zero, make a turned point the exact
// mirror of its partner. With radius 10 and stretch 40, factor 16 at side -1 gives 144 / 32 = 4,
// and factor -16 at side 1 gives -4 + 40 = 36.
int SignCoordinate(int factor, int side, int radius, int stretch) {
  if (side == 0) return stretch / 2;
  return side < 0 ? (factor * radius - 16) / 32 : (factor * radius + 16) / 32 + stretch;
}

}  // namespace

void oPostScriptPort::fillOval(const BoxRect& box) {
  oPollUserBreak();
  setColor(foreground);
  fillCircle(box);
}

// Only the width of the box is read, as the diameter, so the box should be square.
void oPostScriptPort::fillCircle(const BoxRect& box) {
  // The circle grows from its corner towards greater y, which on a flipped page is upward.
  const int cornerY = flipsY() ? box.top + box.width() : box.top;
  if (plain()) {
    // Takes x, y and the width from the stack. The radius is half of the width less onepx, and the
    // centre lies one radius from the corner both ways.
    defineOnce(Procedure::Circle,
               "/Rz {newpath onepx sub .5 mul exch 1 index add 3 1 roll exch 1 index add 3 1 roll "
               "0 360 arc fill} bind def");
    writePoint(box.left, cornerY);
    writeCoord(box.width());
    out_.writeLine("Rz");
    return;
  }
  const double radius = toPoints(box.width() / 2);
  // Here y runs upward in points. On a flipped page 100 high, a box with top 10 and width 20 has
  // its corner at 30, so the circle reaches from 70 to 90.
  writeIllustratorOval(toPoints(box.left) + radius, toPoints(height - cornerY) + radius, radius,
                       radius);
  out_.writeLine("f");
}

// Writes the path only; the caller paints it with f or S. The y operator takes one control point,
// here a corner of the surrounding box, and uses the end as the second. Halfway along a quarter of
// a circle the curve is about 1.008 radii from the centre.
void oPostScriptPort::writeIllustratorOval(double centreX, double centreY, double radiusX,
                                           double radiusY) {
  const double left = centreX - radiusX;
  const double right = centreX + radiusX;
  const double low = centreY - radiusY;
  const double high = centreY + radiusY;
  const auto quarter = [&](double cornerX, double cornerY, double x, double y) {
    out_.printLine("%.5f %.5f %.5f %.5f y", cornerX, cornerY, x, y);
  };
  out_.printLine("%.5f %.5f m", centreX, low);
  quarter(right, low, right, centreY);
  quarter(right, high, centreX, high);
  quarter(left, high, left, centreY);
  quarter(left, low, centreX, low);
}

void oPostScriptPort::fillOutline(std::span<const BoxPoint> path, const PortColor& color) {
  oPollUserBreak();
  if (path.empty()) return;
  setColor(color);
  // Leaves out an unfinished last segment: of 9 points 7 are written, a start and two curves. The
  // empty path had to go first, since size() - 1 would wrap round.
  for (size_t i = 0; i < path.size() - (path.size() - 1) % 3; ++i) {
    const double x = double(path[i].x) / kOutlineUnit;
    const double down = double(path[i].y) / kOutlineUnit;
    const double y = flipsY() ? height - down : down;
    if (plain())
      out_.printf("%.3f %.3f ", x, y);
    else
      out_.printf("%.6f %.6f ", toPoints(x), toPoints(y));
    if (i == 0)
      writeOperator("moveto", "m");
    else if (i % 3 == 0)
      writeOperator("curveto", "c");
  }
  writeOperator("fill", "f");
}

void oPostScriptPort::drawBrace(const BoxRect& box, int strokeWidth, int corner, bool horizontal) {
  oPollUserBreak();
  setColor(foreground);
  // The screen's outline, less the second control point of each curve.
  const BezierPath path = BraceCornerPath(ToRect(box), strokeWidth, corner, horizontal);
  // The path holds two cubic segments, from point 0 to 3 and from 3 to 6; points 2 and 5 are the
  // ones left out.
  const auto start = path[0], inner = path[1], tip = path[3], outer = path[4], end = path[6];
  const auto write = [&](std::initializer_list<platform::Point> points, const char* name) {
    for (const platform::Point& point : points) writePoint(point.x, point.y);
    out_.writeLine(name);
  };
  if (plain()) {
    defineOnce(Procedure::Brace, "/H {newpath moveto 2 copy curveto 2 copy curveto fill} bind def");
    // Last written is first used: H moves to start, curves by inner to tip, then by outer to end.
    // Its 2 copy doubles each end to stand in for the missing control point.
    write({outer, end, inner, tip, start}, "H");
    return;
  }
  out_.writeLine("0 i");
  write({start}, "m");
  write({inner, tip}, "y");
  write({outer, end}, "y");
  out_.writeLine("F");
}

void oPostScriptPort::paintIntegralSign(const BoxRect& box, int inset) {
  setColor(foreground);
  // What the two radii leave over is the stretch. A box of 24 by 60 with an inset of 4 has radius
  // 10 and stretches of 4 and 40.
  const int radius = (box.width() - inset) / 2;
  // Points 0 to 8 are the half as listed and 9 to 17 the same half turned. Point 18 is the first
  // again and closes the outline, which makes a start and six curves.
  for (int i = 0; i <= 2 * kHalfSignPoints; ++i) {
    const SignPoint& p = kPSIntegralSign[i % kHalfSignPoints];
    const int turn = i / kHalfSignPoints == 1 ? -1 : 1;
    const int x = SignCoordinate(turn * p.x, turn * p.xSide, radius, box.width() - 2 * radius);
    const int y = SignCoordinate(turn * p.y, turn * p.ySide, radius, box.height() - 2 * radius);
    writePoint(box.left + radius + x, box.top + radius + y);
    if (i == 0)
      writeOperator("moveto", "m");
    else if (i % 3 == 0)
      writeOperator("curveto", "c");
  }
  writeOperator("fill", "f");
}

void oPostScriptPort::drawIntegralSigns(const BoxRect& box, int spacing, int count, int flags,
                                        int strokeWidth) {
  oPollUserBreak();
  for (int i = 0; i < count; ++i) {
    BoxRect sign = box;
    OffsetBoxRect(sign, i * spacing, 0);
    paintIntegralSign(sign, strokeWidth);
  }
  if (!(flags & (IntegralFlags::kRing | IntegralFlags::kArrow))) return;

  dropDash();
  // The contour writes its own line width straight to the output, so the remembered one no longer
  // holds and the next line has to set its width anew.
  lineWidth_ = kNoWidth;
  // The right edge of the last sign: with box.right 40, three signs and a spacing of 12, it is 64.
  const int right = box.right + (count - 1) * spacing;
  if (plain()) {
    writeCoord(strokeWidth);
    out_.writeLine("6 div setlinewidth");
    writePlainContour(box, right, spacing, flags);
  } else {
    out_.printLine("%.5f w", toPoints(strokeWidth / 6));
    writeIllustratorContour(box, right, spacing, flags);
  }
}

void oPostScriptPort::writePlainContour(const BoxRect& first, int right, int spacing, int flags) {
  writePoint(first.left, first.top);
  writePoint(right, first.bottom);
  // The stack holds left, top, right, bottom; the roll brings top up beside bottom, and their mean
  // is the middle height. TO and BO lie half a sign's width either side of it: top 0, bottom 60
  // and width 20 give 20 and 40. The contour so runs round the middle of all the signs.
  out_.writeLine("3 2 roll add .5 mul");
  writeCoord(first.width());
  out_.write(
      "2 div 2 copy sub /TO exch def add /BO exch def /RI exch def /LE exch def\n"
      "newpath LE TO BO add 2 div moveto LE TO LE RI add 2 div TO 2 copy curveto\n"
      "RI TO RI TO BO add 2 div 2 copy curveto\n"
      "RI BO RI LE add 2 div BO 2 copy curveto\n"
      "LE BO LE BO TO add 2 div 2 copy curveto stroke\n");
  if (!(flags & IntegralFlags::kArrow)) return;
  writeCoord(spacing);
  // The arrowhead is drawn relative to its apex on the contour. With HE at 2 it runs from (-2, 2)
  // to the apex and on to (2, 2); the negated HE makes it point the same way on a flipped page.
  out_.write(flip_ ? " neg " : "").writeLine("6 div /HE exch def");
  out_.write(flags & IntegralFlags::kRing ? "RI " : "LE ");
  out_.writeLine("TO BO add 2 div moveto HE neg HE rmoveto HE HE neg rlineto HE HE rlineto stroke");
}

void oPostScriptPort::writeIllustratorContour(const BoxRect& first, int right, int spacing,
                                              int flags) {
  const double radiusX = toPoints((right - first.left) / 2);
  const double centreX = toPoints(first.left) + radiusX;
  const double centreY = toPoints(height - first.top - first.height() / 2);
  // As wide as the whole row of signs, but only as high as one sign is wide.
  writeIllustratorOval(centreX, centreY, radiusX, toPoints(first.width() / 2));
  out_.writeLine("S");
  if (!(flags & IntegralFlags::kArrow)) return;
  const double barb = toPoints(spacing / 6) * (flip_ ? 1 : -1);
  const double apex = centreX + radiusX;
  // S ends the path, so each barb is a stroke of its own, from the apex to one side and then to
  // the other.
  for (const double across : {barb, -barb})
    out_.printf("%.5f %.5f m\n%.5f %.5f l\nS\n", apex, centreY, apex + across, centreY - barb);
}
