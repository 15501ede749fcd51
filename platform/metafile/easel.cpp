/*
 * Draws a metafile's picture on a canvas, one operation at a time. Points in the picture's units
 * go through `state.toCanvas` and become a Figure of bounded canvas places; the shape methods then
 * choose between whole pixels and the smooth calls by pen, brush, raster operation and scale.
 * Everything is drawn through canvas(), which first sets the clip and the operation. The selected
 * objects and settings live in `state`, which save() and restore() keep on a stack, while `fonts_`
 * keeps the fonts already made from one text to the next.
 */
#include "platform/metafile/easel.h"

#include <cmath>
#include <numbers>
#include <numeric>

#include "platform/drawing/bitmap.h"
#include "platform/metafile/dib.h"
#include "platform/text_encoding.h"

namespace platform::wmf {
namespace {

using std::numbers::pi;

constexpr size_t kMostSavedStates = 1024;
constexpr size_t kMostFonts = 32;
constexpr double kFarthest = 1 << 20;
constexpr double kMostDashes = 10000;
// A thin line that could cover its area so many times is a mass of ink, smooth or not.
constexpr double kMostCoverings = 8;
constexpr int kStepsInCircle = 96;
constexpr int kMostCurveSteps = 24;
constexpr double kTenthsInHalfTurn = 1800;
constexpr uint32_t kFillWithBrush = 0x00F00021;

// What is no number lands far out, too.
double Bounded(double value) {
  return std::abs(value) <= kFarthest ? value : std::copysign(kFarthest, value);
}
FinePoint Bounded(FinePoint p) { return {Bounded(p.x), Bounded(p.y)}; }
int Whole(double value) { return int(std::lround(Bounded(value))); }
Point Whole(FinePoint p) { return {Whole(p.x), Whole(p.y)}; }

std::vector<Point> Whole(const Figure& figure) {
  std::vector<Point> points;
  for (const FinePoint& point : figure) points.push_back(Whole(point));
  return points;
}

std::pair<FinePoint, FinePoint> CornersOf(const Figure& figure) {
  const auto [left, right] = std::ranges::minmax(figure, {}, &FinePoint::x);
  const auto [top, bottom] = std::ranges::minmax(figure, {}, &FinePoint::y);
  return {{left.x, top.y}, {right.x, bottom.y}};
}

Rect BoundsOf(const Figure& figure) {
  if (figure.empty()) return {};
  const auto [low, high] = CornersOf(figure);
  return {Whole(low.x), Whole(low.y), Whole(high.x), Whole(high.y)};
}

// Takes both ways of walking around the rectangle, with a level or an upright side first. Only
// exactly equal coordinates count.
bool IsUprightRectangle(const Figure& f) {
  if (f.size() != 4 && !(f.size() == 5 && f[4] == f[0])) return false;
  return (f[0].y == f[1].y && f[1].x == f[2].x && f[2].y == f[3].y && f[3].x == f[0].x) ||
         (f[0].x == f[1].x && f[1].y == f[2].y && f[2].x == f[3].x && f[3].y == f[0].y);
}

// Each further figure hangs on the first by a way there and back, which encloses nothing.
Figure Joined(const std::vector<Figure>& figures) {
  if (figures.size() == 1) return figures[0];
  Figure corners;
  for (const Figure& figure : figures) {
    if (figure.empty()) continue;
    corners.insert(corners.end(), figure.begin(), figure.end());
    // Two triangles become a0 a1 a2 a0 a0 b0 b1 b2 b0 a0, so the way between a0 and b0 is walked
    // in both directions.
    corners.insert(corners.end(), {figure[0], corners[0]});
  }
  return corners;
}

double LengthOf(const Figure& line) {
  double length = 0;
  for (size_t i = 1; i < line.size(); ++i) length += Length(line[i] - line[i - 1]);
  return length;
}

Bitmap Mirrored(const Bitmap& image, bool across, bool down) {
  constexpr size_t kBytes = 3;
  const auto [width, height] = image.size();
  Bitmap result(image.size(), Bitmap::Kind::Bgr24);
  for (int y = 0; y < height && result.valid(); ++y) {
    const auto from = image.row(down ? height - 1 - y : y);
    const auto to = result.row(y);
    for (int x = 0; x < width; ++x)
      std::copy_n(&from[kBytes * (across ? width - 1 - x : x)], kBytes, &to[kBytes * x]);
  }
  return result;
}

// A character in the program's own encodings.
struct Letter {
  char byte;
  bool isSymbol;
};

// A symbol font is addressed by the byte itself, alone or on the symbol page. Other codes are
// looked up in the font's own encoding first and then in the other one, in which case drawText
// changes fonts for the letter.
Letter LetterOf(char16_t code, bool inSymbolFont) {
  if (inSymbolFont && (code <= UINT8_MAX || (code & ~UINT8_MAX) == kSymbolPage))
    return {char(code), true};
  for (const bool isSymbol : {inSymbolFont, !inSymbolFont})
    for (int byte = ' '; byte <= UINT8_MAX; ++byte)
      if ((isSymbol ? UnicodeOfSymbol : UnicodeOf)(uint8_t(byte)) == code)
        return {char(byte), isSymbol};
  return {code < ' ' ? ' ' : '?', false};
}

// A face that is not here gives way to one of its kind. Only known names are taken, or a picture
// could make the program load fonts without end.
std::string KnownFace(const LogicalFont& font) {
  constexpr int kFamilyBits = 0xF0, kRoman = 0x10, kModern = 0x30;
  const auto has = [&](const char* part) { return font.face.find(part) != std::string::npos; };
  if (std::ranges::count(Families(), font.face, &Family::face) > 0) return font.face;
  if (Charset(font.charset) == Charset::Symbol) return kSymbolFace;
  const int family = font.pitchAndFamily & kFamilyBits;
  if (family == kModern || has("Courier")) return "Courier New";
  return family == kRoman || has("Times") ? "Times New Roman" : "Arial";
}

}  // namespace

// Puts `from` on `to` and scales each axis on its own. Going from 100 with a side of 200 to 10
// with a side of 50 gives a factor of 0.25 and a shift of -15, so 300 lands on 60. An axis whose
// side is 0 is left unscaled.
Transform Transform::between(FinePoint from, FinePoint fromSides, FinePoint to, FinePoint toSides) {
  const double x = fromSides.x != 0 ? toSides.x / fromSides.x : 1;
  const double y = fromSides.y != 0 ? toSides.y / fromSides.y : 1;
  return {{x, 0}, {0, y}, {to.x - from.x * x, to.y - from.y * y}};
}

// `across` and `down` are directions, so they are turned without a shift; only `shift` is a place
// and takes all of `next`.
Transform Transform::then(const Transform& next) const {
  const Transform turn{next.across, next.down, {}};
  return {turn(across), turn(down), next(shift)};
}

BrushObject BrushObject::of(int style, Rgb color) {
  return {style == kNoBrush ? std::nullopt : std::optional(Brush{color})};
}

// Whatever is not white in the tile is painted, in one colour.
BrushObject BrushObject::ofTile(std::string_view dib) {
  const std::optional<Bitmap> tile = BitmapFromDib(dib);
  if (!tile) return {};
  Brush brush{kWhite, Pattern8{}};
  const int side = int(brush.pattern->size());
  for (int y = 0; y < side; ++y) {
    for (int x = 0; x < side; ++x) {
      const Rgb color = tile->pixel({x, y});
      if (color == kWhite) continue;
      brush.color = color;
      (*brush.pattern)[y] |= 1 << (side - 1 - x);
    }
  }
  return {brush};
}

FontObject FontObject::of(const LogicalFont& font) {
  FontObject object;
  if (font.height != 0) object.request.pixelHeight = Whole(std::abs(double(font.height)));
  object.request.face = KnownFace(font);
  object.request.bold = font.weight > (kRegularWeight + kBoldWeight) / 2;
  object.request.italic = font.italic;
  object.request.underline = font.underline;
  object.heightIsOfCell = font.height > 0;
  object.angle = font.angle;
  return object;
}

// Adds a cubic Bézier curve that starts at the figure's last point, so the figure must not be
// empty. The number of steps grows with the root of the control path's length: 50 units give
// sqrt(100) = 10 steps, and from about 280 units on it stays at 24.
void AppendCurve(Figure& figure, FinePoint lead, FinePoint trail, FinePoint end) {
  const FinePoint start = figure.back();
  const double length = Length(lead - start) + Length(trail - lead) + Length(end - trail);
  const int steps = std::clamp(Whole(std::sqrt(2 * length)), 2, kMostCurveSteps);
  for (int i = 1; i <= steps; ++i) {
    const double t = double(i) / steps, s = 1 - t;
    figure.push_back(start * (s * s * s) + lead * (3 * s * s * t) + trail * (3 * s * t * t) +
                     end * (t * t * t));
  }
}

// ---- State

Easel::Easel(Canvas& canvas, const Rect& area)
    : canvas_(canvas), saved_(canvas), area_(area.intersected(canvas.clip().value_or(area))) {
  resetClip();
}

void Easel::save() {
  if (stack_.size() < kMostSavedStates) stack_.push_back(state);
}

// A negative level counts back from the latest save, a positive one up from the first: with three
// saved, -1 and 3 both take the third. That state and those above it leave the stack. A level out
// of range, 0 included, changes nothing.
void Easel::restore(int level) {
  const int64_t index = level < 0 ? std::ssize(stack_) + level : level - 1;
  if (index < 0 || index >= std::ssize(stack_)) return;
  state = stack_[index];
  stack_.resize(index);
}

void Easel::select(const Object& object) {
  if (const auto* pen = std::get_if<PenObject>(&object)) state.pen = *pen;
  if (const auto* brush = std::get_if<BrushObject>(&object)) state.brush = *brush;
  if (const auto* font = std::get_if<FontObject>(&object)) state.font = *font;
}

void Easel::clipTo(const Figure& figure) { state.clip = state.clip.intersected(BoundsOf(figure)); }

Canvas& Easel::canvas(Rop rop) {
  canvas_.setRop(rop);
  canvas_.setClip(state.clip);
  return canvas_;
}

// Makes a font only for a request that is not held yet. drawText keeps the addresses of several
// fonts while it asks for more, so `fonts_` must not move its elements when it grows.
const Font& Easel::fontFor(const FontRequest& request) {
  return fonts_.try_emplace(request, request).first->second;
}

double Easel::penWidth() const {
  return Bounded(std::abs(double(state.pen.width)) * Length(state.toCanvas.across));
}

bool Easel::drawsUnitForUnit() const {
  return state.toCanvas.across == FinePoint{1, 0} && state.toCanvas.down == FinePoint{0, 1};
}

// ---- Figures

Figure Easel::map(std::span<const Point> points) const {
  Figure figure;
  for (const Point& point : points) figure.push_back(Bounded(state.toCanvas(Fine(point))));
  return figure;
}

Figure Easel::rectangle(const Rect& r) const {
  return map({{{r.left, r.top}, {r.right, r.top}, {r.right, r.bottom}, {r.left, r.bottom}}});
}

// Joins four quarter arcs, starting at the right and going by way of the bottom, as y grows
// downwards; the straight sides are the jumps from one arc to the next. The radius stops at half a
// side, so an oval 100 wide in a box 40 wide gets 20.
Figure Easel::roundRectangle(const Rect& box, Point ovalSides) const {
  const FinePoint middle = (Fine(box.topLeft()) + Fine({box.right, box.bottom})) * 0.5;
  const FinePoint half{std::abs(box.right - middle.x), std::abs(box.bottom - middle.y)};
  const FinePoint radius{std::min(half.x, std::abs(ovalSides.x / 2.)),
                         std::min(half.y, std::abs(ovalSides.y / 2.))};
  Figure figure;
  for (int quarter = 0; quarter < 4; ++quarter) {
    const FinePoint centre{middle.x + (half.x - radius.x) * (quarter % 3 == 0 ? 1 : -1),
                           middle.y + (half.y - radius.y) * (quarter < 2 ? 1 : -1)};
    for (int i = 0; i <= kStepsInCircle / 4; ++i) {
      const double angle = quarter * pi / 2 + 2 * pi * i / kStepsInCircle;
      figure.push_back(Bounded(state.toCanvas(
          centre + FinePoint{radius.x * std::cos(angle), radius.y * std::sin(angle)})));
    }
  }
  return figure;
}

// Angles are those of a circle stretched to the ellipse, and grow anticlockwise because y is
// negated. From the right to the top is a quarter turn; from the top to the right is three
// quarters, as 2 pi is added. Equal angles give a full turn.
Figure Easel::arc(const Rect& box, Point start, Point end, ArcKind kind) const {
  const FinePoint middle = (Fine(box.topLeft()) + Fine({box.right, box.bottom})) * 0.5;
  const FinePoint radius{std::abs(box.right - middle.x), std::abs(box.bottom - middle.y)};
  const auto angleOf = [&](Point p) {
    // Multiplying by the other radius, instead of dividing by its own, keeps a flat box from
    // causing a division by zero.
    return std::atan2((middle.y - p.y) * radius.x, (p.x - middle.x) * radius.y);
  };
  const double from = angleOf(start);
  const double sweep = angleOf(end) - from + (angleOf(end) <= from ? 2 * pi : 0);
  const int steps = 1 + int(sweep / (2 * pi) * kStepsInCircle);
  Figure figure;
  for (int i = 0; i <= steps; ++i) {
    const double angle = from + sweep * i / steps;
    figure.push_back(middle + FinePoint{radius.x * std::cos(angle), -radius.y * std::sin(angle)});
  }
  if (kind == ArcKind::Pie) figure.push_back(middle);
  for (FinePoint& point : figure) point = Bounded(state.toCanvas(point));
  return figure;
}

// ---- Shapes

// A fraction's bar should be a black line, not two grey ones.
bool Easel::fillAsRule(const Figure& figure, Rgb color) {
  if (!canvas_.bitmap() || !IsUprightRectangle(figure)) return false;
  // A thin side keeps its thickness: 10.3 to 11.5 becomes 10 to 11, where rounding each edge would
  // give 10 to 12. Thicker sides round each edge, so that neighbours still meet.
  const auto snapped = [](double from, double to) {
    constexpr double kThin = 2;
    if (to - from >= kThin || to == from) return std::pair(Whole(from), Whole(to));
    const int thickness = std::max(1, Whole(to - from));
    const int start = Whole((from + to - thickness) / 2);
    return std::pair(start, start + thickness);
  };
  const auto [low, high] = CornersOf(figure);
  const auto [left, right] = snapped(low.x, high.x);
  const auto [top, bottom] = snapped(low.y, high.y);
  canvas(state.rop).fillRect({left, top, right, bottom}, color);
  return true;
}

void Easel::fill(const std::vector<Figure>& figures) {
  const std::optional<Brush>& brush = state.brush.brush;
  const Figure corners = Joined(figures);
  if (!brush || corners.empty()) return;
  const FillRule rule = state.fillMode == kWinding ? FillRule::NonZero : FillRule::EvenOdd;
  // Patterns and other raster operations are drawn in whole pixels. Plain shapes at unit scale are
  // too, unless they use the winding rule, which fillSmooth is told about.
  if (brush->pattern || state.rop != Rop::Copy || (drawsUnitForUnit() && rule == FillRule::EvenOdd))
    canvas(state.rop).fillPolygon(Whole(corners), *brush);
  else if (!fillAsRule(corners, brush->color))
    canvas(state.rop).fillSmooth(corners, brush->color, rule);
}

void Easel::stroke(const Figure& line) {
  const PenObject& pen = state.pen;
  if (pen.style == kNoPen || line.size() < 2) return;
  const bool isBroken = pen.style != int(PenStyle::Solid) && pen.style < kNoPen;
  const bool isDotted = pen.style == int(PenStyle::Dotted);
  const double width = penWidth();
  const double pixels = double(state.clip.width()) * state.clip.height();
  const bool isMassOfInk =
      canvas_.bitmap() && width < 2 && LengthOf(line) > kMostCoverings * pixels;
  // Whole pixels also serve thin lines that are broken or at unit scale, and a pen of width 0 on a
  // canvas without a bitmap.
  if (state.rop != Rop::Copy || isMassOfInk || (width <= 1 && (isBroken || drawsUnitForUnit())) ||
      (pen.width == 0 && !canvas_.bitmap())) {
    const PenStyle broken = isDotted ? PenStyle::Dotted : PenStyle::Dashed;
    return canvas(state.rop).polyline(Whole(line), pen.color, isBroken ? broken : PenStyle::Solid);
  }
  // The thinnest pen stays visible however the picture shrinks.
  Stroke stroke{pen.color, pen.width <= 1 ? std::max(width, 1.) : width};
  stroke.crisp = true;
  // A period takes at least two widths, so the limit allows about 5000 dashes, and a longer line
  // is drawn solid. So is a line of width 0, whose gap would be 0.
  if (isBroken && LengthOf(line) < kMostDashes * width) {
    // The round ends add one width to the ink and take it from the gap: at width 4, dashes look 16
    // long and dots 4, with 4 between them.
    stroke.dash = isDotted ? 0 : 3 * width;
    stroke.gap = 2 * width;
  }
  canvas(state.rop).strokeSmooth(line, stroke);
}

void Easel::fillAndStroke(const std::vector<Figure>& figures) {
  const std::optional<Brush>& brush = state.brush.brush;
  if (figures.size() == 1 && figures[0].size() == CellCorners().size() && brush &&
      !brush->pattern && state.pen.style == int(PenStyle::Solid) && state.pen.width > 1 &&
      state.rop == Rop::Copy && !IsUprightRectangle(figures[0])) {
    // The cell of a surface, of which there may be thousands.
    const Figure& f = figures[0];
    return canvas(state.rop).fillCell({f[0], f[1], f[2], f[3]}, brush->color,
                                      {state.pen.color, penWidth()});
  }
  fill(figures);
  // Outlines follow the fill, which would otherwise cover their inner half. Each copy is closed by
  // its first corner, because stroke() leaves lines open.
  for (Figure edge : figures) {
    if (!edge.empty()) edge.push_back(edge.front());
    stroke(edge);
  }
}

void Easel::drawEllipse(const Rect& box) {
  if (!drawsUnitForUnit()) return fillAndStroke({ellipse(box)});
  if (const auto& brush = state.brush.brush)
    canvas(state.rop).fillEllipse(BoundsOf(rectangle(box)), brush->color);
  stroke(ellipse(box));
}

void Easel::drawPixel(Point place, Rgb color) {
  canvas(state.rop).fillRect(Rect::at(Whole(state.toCanvas(Fine(place))), {1, 1}), color);
}

void Easel::drawImage(const Rect& to, std::string_view dib, std::optional<Rect> from,
                      uint32_t ropCode) {
  const Figure place = rectangle(to);
  if (ropCode == kFillWithBrush) return fill({place});
  std::optional<Bitmap> image = BitmapFromDib(dib);
  if (!image) return;
  Rect part = from.value_or(image->bounds()).intersected(image->bounds());
  const bool across = place[2].x < place[0].x, down = place[2].y < place[0].y;
  if (part.empty()) return;
  if (across || down) {
    image = Mirrored(*image, across, down);
    // Mirroring moves the part as well: 10 to 30 in a width of 100 becomes 70 to 90, a shift of
    // 100 - 30 - 10 = 60.
    part = part.moved(across ? image->size().width - part.right - part.left : 0,
                      down ? image->size().height - part.bottom - part.top : 0);
  }
  const Rect target = BoundsOf(place);
  // Rounding alone must not blur the pixels.
  const bool smooth = target.width() < part.width() - 1 || target.height() < part.height() - 1;
  canvas(RopOf(&RopCodes::forImages, ropCode)).stretch(target, *image, part, smooth);
}

// ---- Text

void Easel::drawText(std::u16string_view text, Point place, std::span<const int> advances) {
  // Emptied only here, before any reference to a font is taken.
  if (fonts_.size() > kMostFonts) fonts_.clear();
  FontRequest request = state.font.request;
  double height = request.pixelHeight * Length(state.toCanvas.down);
  if (state.font.heightIsOfCell) {
    const Font& measure = fontFor(request);
    // Turns the height of a cell into that of the letters. If a font of 20 has a cell 23 high, a
    // recorded 20 becomes 20 * 20 / 23, which rounds to 17.
    height *= double(measure.request().pixelHeight) / std::max(1, measure.metrics().height());
  }
  request.pixelHeight = std::max(1, Whole(height));
  const Font& own = fontFor(request);
  const bool inSymbolFont = own.charset() == Charset::Symbol;
  request.face = inSymbolFont ? "Times New Roman" : kSymbolFace;

  // Runs of one font, or single characters where the font is not as wide as the one recorded.
  struct Run {
    const Font* font;
    std::string text;
    double width;
  };
  std::vector<Run> runs;
  for (const char16_t code : text) {
    const Letter letter = LetterOf(code, inSymbolFont);
    const Font* font = letter.isSymbol == inSymbolFont ? &own : &fontFor(request);
    if (runs.empty() || runs.back().font != font) runs.push_back({font});
    // Each code adds exactly one byte, so letters and advances can be matched by counting.
    runs.back().text += letter.byte;
  }
  double width = 0;
  for (Run& run : runs) width += run.width = run.font->width(run.text);
  const double scale = Length(state.toCanvas.across);
  const double recorded = std::accumulate(advances.begin(), advances.end(), 0.) * scale;
  constexpr double kTolerance = 0.02, kSlack = 2;
  // A measured width of 100 puts up with a difference of 4. Beyond that, each letter is placed by
  // its recorded advance. A list of advances whose length does not match the text is ignored.
  if (advances.size() == text.size() && std::abs(recorded - width) > kTolerance * width + kSlack) {
    std::vector<Run> singles;
    for (const Run& run : runs)
      for (const char byte : run.text)
        singles.push_back({run.font, {byte}, advances[singles.size()] * scale});
    runs = std::move(singles);
    width = recorded;
  }

  const FinePoint& across = state.toCanvas.across;
  // A level baseline counts as no turn, since atan2 would give half a turn for a mirrored scale
  // and set the text upside down.
  const double turn = across.y == 0 ? 0 : std::atan2(-across.y, across.x);
  const double angle = std::remainder(state.font.angle * pi / kTenthsInHalfTurn + turn, 2 * pi);
  // As y grows downwards, an angle of 90 degrees gives (0, -1) for forward and (1, 0) for
  // downward.
  const FinePoint forward{std::cos(angle), -std::sin(angle)}, downward{-forward.y, forward.x};
  FinePoint start = state.toCanvas(Fine(place));
  // Centre contains the bits of right, so the masked value is compared as a whole.
  if ((state.textAlign & kAlignCentre) == kAlignCentre) start = start - forward * (width / 2);
  if ((state.textAlign & kAlignCentre) == kAlignRight) start = start - forward * width;
  // Text is drawn from its baseline, so a place at the bottom moves up by the descent, and one at
  // the top moves down by the ascent.
  if ((state.textAlign & kAlignBaseline) == kAlignBottom)
    start = start - downward * own.metrics().descent;
  if ((state.textAlign & kAlignBaseline) == 0) start = start + downward * own.metrics().ascent;
  for (const Run& run : runs) {
    canvas(Rop::Copy).text(*run.font, run.text, Whole(start), state.textColor,
                           Whole(angle / pi * kTenthsInHalfTurn));
    // The place moves on in fractions and is rounded only for drawing, so the errors do not add
    // up.
    start = start + forward * run.width;
  }
}

}  // namespace platform::wmf
