/*
 * Turns shapes and characters, given in fractions of a drawing's pixel, into smooth fills and
 * strokes on a port. The drawing methods all come down to fill, line or fillGlyph, and these apply
 * the corner and the zoom through place, so spots must reach them unplaced. Characters are drawn
 * from glyph outlines that are fetched once for each type and sign and then kept, and they are
 * positioned by their ink rather than by their advance alone.
 */
#include "portable/ui/ports/sketch.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

#include "platform/drawing/glyph_outline.h"
#include "platform/text_encoding.h"

namespace sketch {
namespace {

using platform::GlyphOutline;
using platform::kGlyphUnit;
using std::numbers::pi;

constexpr double kFullTurn = 360;
constexpr double kDegreesInStep = 10;

// The two spots must differ, since their distance is the divisor.
Spot Direction(Spot from, Spot to) { return (to - from) * (1 / Length(to - from)); }
// As y grows downward, the left of rightward (1, 0) is upward (0, -1).
Spot LeftOf(Spot way) { return {way.y, -way.x}; }

// Gives steps + 1 spots, both ends included. There must be at least one step, since steps is a
// divisor.
Spots Sample(double from, double to, int steps, const std::function<Spot(double)>& at) {
  Spots spots;
  for (int i = 0; i <= steps; ++i) spots.push_back(at(from + (to - from) * i / steps));
  return spots;
}

const GlyphOutline& OutlineOf(Type type, char16_t sign) {
  // A map never moves its entries, so the references handed out stay good while other outlines are
  // added.
  static std::map<std::pair<Type, char16_t>, GlyphOutline> known;
  const auto [place, isNew] = known.try_emplace({type, sign});
  if (isNew)
    place->second = platform::OutlineOfGlyph(
        {.face = type == Type::Sans || type == Type::SansBold ? "Arial" : "Times New Roman",
         .bold = type == Type::Bold || type == Type::SansBold,
         .italic = type == Type::Italic},
        sign);
  return place->second;
}

double InkLeft(const Run& run) {
  return OutlineOf(run.type, run.text.front()).ink.left * run.size / kGlyphUnit;
}

// From the left edge of the first sign's ink to the right edge of the last one's. With advances of
// 500 and 600, a first ink that starts at 50 and a last that ends at 560, that is 500 + 560 - 50 =
// 1010 glyph units. The run must not be empty.
double InkWidth(const Run& run) {
  int right = OutlineOf(run.type, run.text.back()).ink.right;
  for (const char16_t sign : run.text.substr(0, run.text.size() - 1))
    right += OutlineOf(run.type, sign).advance;
  return right * run.size / kGlyphUnit - InkLeft(run);
}

}  // namespace

Spots Plot(double from, double to, const std::function<Spot(double)>& at) {
  constexpr int kSteps = 64;
  return Sample(from, to, kSteps, at);
}

Spots Arc(Spot centre, double a, double b, double from, double to) {
  // A quarter turn takes 9 steps and so 10 spots; an arc of no length still gets one step.
  const int steps = int(std::ceil(std::abs(to - from) / kDegreesInStep));
  return Sample(from * 2 * pi / kFullTurn, to * 2 * pi / kFullTurn, std::max(1, steps),
                [=](double t) {
                  return centre + Spot{a * std::cos(t), -b * std::sin(t)};
                });
}

Spots operator+(Spots first, const Spots& second) {
  first.insert(first.end(), second.begin(), second.end());
  return first;
}

Spots Sketch::place(Spots spots) const {
  for (Spot& spot : spots) spot = place(spot);
  return spots;
}

void Sketch::fill(const Spots& corners, const PortColor& colour) {
  if (colour != kNone) port_.fillSmooth(place(corners), colour);
}

void Sketch::bar(double left, double top, double width, double height, const PortColor& colour) {
  fill({{left, top}, {left + width, top}, {left + width, top + height}, {left, top + height}},
       colour);
}

void Sketch::line(const Spots& spots, const PortColor& colour, double width) {
  if (width == 0) width = colour == kAccent ? kCurve : kRule;
  // The width grows with the zoom as the places do: at zoom 2 an accent curve of 1.25 gets a pen
  // of 2.5 units.
  if (colour != kNone) port_.strokeSmooth(place(spots), {colour, width * zoom_});
}

// The edge comes second, so that the inner half of its stroke lies over the filling. The first
// corner is repeated to close the line, so there must be one.
void Sketch::shape(const Spots& corners, const PortColor& edge, const PortColor& inside,
                   double width) {
  fill(corners, inside);
  line(corners + Spots{corners.front()}, edge, width);
}

void Sketch::box(Spot topLeft, Spot bottomRight, const PortColor& edge, const PortColor& inside,
                 double rounding) {
  const auto [left, top] = topLeft + Spot{rounding, rounding};
  const auto [right, bottom] = bottomRight - Spot{rounding, rounding};
  // Quarter 0 is the top right corner, and the others follow anticlockwise. The straight sides
  // come from joining the arcs: from (0, 0) to (10, 10) with a rounding of 1, the first arc ends
  // at (9, 0) and the second starts at (1, 0).
  const auto corner = [rounding](Spot centre, int quarter) {
    return Arc(centre, rounding, rounding, quarter * kFullTurn / 4, (quarter + 1) * kFullTurn / 4);
  };
  shape(corner({right, top}, 0) + corner({left, top}, 1) + corner({left, bottom}, 2) +
            corner({right, bottom}, 3),
        edge, inside, kRule);
}

void Sketch::oval(Spot centre, double a, double b, const PortColor& edge, const PortColor& inside,
                  double width) {
  shape(Arc(centre, a, b, 0, kFullTurn), edge, inside, width);
}

void Sketch::dots(const Spots& centres, const PortColor& colour, double radius) {
  for (const Spot& centre : centres) oval(centre, radius, radius, kNone, colour);
}

// The line stops at the neck, short of the tip, so that its round end stays hidden in the head. A
// head of 4 has its base 4 from the tip and its neck at 3.2, so they overlap by 0.8. The first
// spot is kept even when it is near the tip, and must differ from it.
void Sketch::arrow(Spots spots, const PortColor& colour, double head) {
  const double neck = head * 0.8;
  const double barb = head * 0.62;
  const Spot tip = spots.back();
  while (spots.size() > 1 && Length(tip - spots.back()) < neck) spots.pop_back();
  const Spot way = Direction(spots.back(), tip);
  spots.push_back(tip - way * neck);
  // Only a line of two spots counts as straight here; one sampled into more gets the width of its
  // colour.
  const bool upright = spots.size() == 2 && (way.x == 0 || way.y == 0);
  line(spots, colour, upright ? kRule : 0);
  const Spot base = tip - way * head;
  fill({tip, base + LeftOf(way) * barb, base - LeftOf(way) * barb}, colour);
}

void Sketch::fillGlyph(Type type, char16_t sign, Spot start, Spot em, const PortColor& colour) {
  std::vector<BoxPoint> path;
  for (const auto [x, y] : OutlineOf(type, sign).path) {
    // Rounding comes after the zoom and in the port's finest unit, so signs keep their places
    // between pixels.
    const Spot fine = place(start + Spot{x * em.x, y * em.y} * (1.0 / kGlyphUnit)) * kOutlineUnit;
    path.push_back({int(std::lround(fine.x)), int(std::lround(fine.y))});
  }
  if (path.empty()) return;
  port_.fillOutline(path, colour);
  // Thin strokes would look pale beside the rules; a second coat darkens their edges.
  if (type != Type::SansBold) port_.fillOutline(path, colour);
}

void Sketch::set(const std::vector<Run>& runs, double x, double baseline) {
  // Each run adds a pixel after itself, and the last one needs none. Inks of 10 and 6 make 17, so
  // centred on 50 they start at 41.5 and 52.5.
  double width = -1;
  for (const Run& run : runs) width += run.gap + InkWidth(run) + 1;
  x -= width / 2;
  for (const Run& run : runs) {
    x += run.gap;
    Spot start{x - InkLeft(run), baseline - run.rise};
    for (const char16_t sign : run.text) {
      fillGlyph(run.type, sign, start, {run.size, run.size}, run.colour);
      start.x += OutlineOf(run.type, sign).advance * run.size / kGlyphUnit;
    }
    x += InkWidth(run) + 1;
  }
}

void Sketch::glyph(char16_t sign, Spot topLeft, double width, double height,
                   const PortColor& colour) {
  const platform::Rect ink = OutlineOf(Type::Roman, sign).ink;
  if (ink.empty()) return;
  // An em of this size makes the ink, not the advance, as large as the box; the start is then
  // moved back by the stretched margins. A sign without ink has left already, as it would divide
  // by zero.
  const Spot em = Spot{width / ink.width(), height / ink.height()} * kGlyphUnit;
  const Spot start = topLeft - Spot{ink.left * em.x, ink.top * em.y} * (1.0 / kGlyphUnit);
  fillGlyph(Type::Roman, sign, start, em, colour);
}

void Sketch::caption(std::string_view text, Type type, double x, double baseline,
                     const PortColor& colour, int spacing) {
  constexpr double kEm = 8.72;  // makes capitals and digits six pixels high
  constexpr double kNarrowing = 0.4;
  const auto inkOf = [type](char c) { return OutlineOf(type, platform::UnicodeOf(c)).ink; };
  const auto widthOf = [&](char c) {
    // A scaled ink of 5.2 pixels becomes 5, and one of 4.7 becomes 4. A blank has no ink and takes
    // one pixel.
    return std::max(1.0, std::round(inkOf(c).width() * kEm / kGlyphUnit - kNarrowing));
  };
  double width = -spacing;
  for (const char character : text) width += widthOf(character) + spacing;
  // Widths of 4, 1 and 4 with a spacing of 1 make 11; centred on 20, the characters begin at 15,
  // 20 and 22.
  x = std::round(x - width / 2);
  for (const char character : text) {
    const platform::Rect ink = inkOf(character);
    // Stretches each character sideways until its ink is exactly its whole number of pixels wide,
    // while the height keeps to kEm.
    const double em = widthOf(character) * kGlyphUnit / std::max(1, ink.width());
    fillGlyph(type, platform::UnicodeOf(character), {x - ink.left * em / kGlyphUnit, baseline},
              {em, kEm}, colour);
    x += widthOf(character) + spacing;
  }
}

}  // namespace sketch
