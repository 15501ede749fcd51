/*
 * Turns a port's drawing calls into calls on a platform canvas. Operations commonly make a PortDc,
 * which fetches the canvas, keeps its state, narrows its clip to the port's and sets the raster
 * mode; with no canvas nothing is drawn. Coordinates arrive in the port's own system and get
 * `origin` added on the way. A line is a sequence: beginLine sets the pen, dotAt places it, lineTo
 * draws from there and moves it, endLine drops the pen. Feedback such as invertBoxDc relies on Xor
 * or Invert, so that the same call again restores the pixels.
 */
#include "portable/ui/ports/native_port.h"

#include <vector>

#include "portable/ui/ports/native_shapes.h"
#include "portable/ui/ports/pixmap.h"
#include "portable/ui/ports/region.h"

namespace {

using platform::Point;
using platform::Rect;
using platform::Rop;

constexpr int kHundredthsInTenth = 10;

std::vector<Point> Moved(std::span<const BoxPoint> points, int dx, int dy) {
  std::vector<Point> result;
  result.reserve(points.size());
  for (const BoxPoint& point : points) result.push_back({point.x + dx, point.y + dy});
  return result;
}

std::vector<FinePoint> Moved(std::span<const FinePoint> points, BoxPoint by) {
  std::vector<FinePoint> result;
  result.reserve(points.size());
  for (const FinePoint& point : points) result.push_back({point.x + by.x, point.y + by.y});
  return result;
}

void DrawBitmap(oNativePort& port, const Rect& to, const platform::Bitmap& bitmap,
                DrawMode mode = DrawMode::Normal) {
  if (const PortDc dc{port, mode}) dc->stretch(to, bitmap, bitmap.bounds(), true);
}

}  // namespace

PortDc::PortDc(oNativePort& port, Rop rop) : canvas_(port.canvas()) {
  if (!canvas_) return;
  // Must come before the clip and the mode are changed, so that the state kept is the canvas's
  // own.
  saved_.emplace(*canvas_);
  const Rect clip = port.toDevice(port.clip);
  // A clip already on the canvas still holds; the port can only narrow it.
  canvas_->setClip(canvas_->clip() ? canvas_->clip()->intersected(clip) : clip);
  canvas_->setRop(rop);
}

PortDc::PortDc(oNativePort& port, DrawMode mode)
    : PortDc(port, mode == DrawMode::Xor ? Rop::Xor : Rop::Copy) {}

platform::Pattern8 oDashPattern(Dash dash, int dx, int dy) {
  constexpr int kPeriod = 8;
  const int inked = dash == Dash::Dashed ? 6 : dash == Dash::Dotted ? 3 : 1;
  const int64_t run = dx;
  const int64_t rise = std::abs(dy);
  // Flat lines get upright stripes, steep ones level stripes, the rest slanting ones. With dx 10,
  // a dy of 3 is flat (20 >= 15), 10 slants and 30 is steep (50 < 60). dx must not be negative.
  const bool steep = 5 * run < 2 * rise;
  const bool flat = 2 * run >= 5 * rise;
  // The stripes lie across the line.
  const int perColumn = steep ? 0 : 1;
  // A step of 7 is a step of -1 modulo 8, which slants the stripes the other way for a rising line
  // without a negative remainder.
  const int perRow = flat ? 0 : (steep || dy >= 0) ? 1 : kPeriod - 1;

  platform::Pattern8 pattern{};
  // x = 0 is the highest bit. Dotted at 45 degrees downwards gives 0xE0 in row 0 and 0xC1 in row
  // 1, the stripe one pixel further left.
  for (int y = 0; y < kPeriod; ++y)
    for (int x = 0; x < kPeriod; ++x)
      if ((x * perColumn + y * perRow) % kPeriod < inked) pattern[y] |= 1 << (kPeriod - 1 - x);
  return pattern;
}

void oNativePort::drawStringColored(std::string_view text, FontId font, int x, int y,
                                    const PortColor& color, DrawMode mode) {
  const PortDc dc(*this, mode);
  if (!dc) return;
  const platform::Font& device = EnsureFontForScale(font, scale);
  const int drop = mode == DrawMode::Xor ? device.metrics().ascent : 0;
  dc->text(device, text, toDevice(x, y + drop), color.rgb());
}

void oNativePort::drawStringRotated(std::string_view text, FontId font, int x, int y,
                                    const PortColor& color, DrawMode mode, int angle) {
  // From here on `mode` plays no part: text at any other angle is drawn with Copy.
  if (angle == 0) return drawStringColored(text, font, x, y, color, mode);
  const PortDc dc(*this);
  if (!dc) return;
  // The origin counts on one axis only.
  const Point start = angle == -kQuarterTurn ? Point{x + origin.x, y} : Point{x, y + origin.y};
  // Lifts the port's clip again, so turned text may run beyond it.
  dc->setClip(std::nullopt);
  dc->text(EnsureFontForScale(font, scale), text, start, color.rgb(), angle / kHundredthsInTenth);
}

void oNativePort::beginLine(int lineWidth, const PortColor& color, Dash dash, DrawMode mode) {
  line_ = Pen{lineWidth, color, dash, mode};
}

void oNativePort::lineTo(int x, int y) {
  // Without a pen the position stays where it was, unlike in dotAt, which moves it first.
  if (!line_) return;
  drawThickLine(toDevice(pen_.x, pen_.y), toDevice(x, y), *line_);
  pen_ = {x, y};
}

void oNativePort::dotAt(int x, int y) {
  pen_ = {x, y};
  if (!line_) return;
  const PortDc dc(*this, line_->mode);
  if (!dc) return;
  if (line_->width <= 1)
    dc->fillRect(Rect::at(toDevice(x, y), {1, 1}), line_->color.rgb());
  else
    dc->fillEllipse(Rect::at(toDevice(x, y), {}).grown(line_->width / 2), line_->color.rgb());
}

void oNativePort::endLine() { line_.reset(); }

// What a square of the pen's width covers while its top left corner runs along the line.
void oNativePort::drawThickLine(Point from, Point to, const Pen& pen) {
  const PortDc dc(*this, pen.mode);
  if (!dc) return;
  // From here dx is not negative, which oDashPattern and the choice of corners below count on.
  if (from.x > to.x) std::swap(from, to);
  const auto [dx, dy] = to - from;
  const Point right{pen.width, 0};
  const Point down{0, pen.width};

  platform::Brush brush{pen.color.rgb()};
  // At a scale of 600 over a screen of 96 a cell becomes 6, cut from 6.25; a coarser port than the
  // screen gets 1.
  if (pen.dash != Dash::Solid) {
    brush.pattern = oDashPattern(pen.dash, dx, dy);
    // Dashes are as long on paper as on the screen.
    brush.cell = std::max(1, scale / gDisplayMetrics.physScale);
  }

  if (dx == 0 || dy == 0) {
    // Only an upright line can get here with dy below 0. From (0, 0) to (10, 0) with width 2 the
    // rectangle spans 12 by 2.
    if (dy < 0) std::swap(from, to);
    const Point end = to + right + down;
    dc->fillPolygon({{from, {end.x, from.y}, end, {from.x, end.y}}}, brush);
  } else if (dy < 0) {
    // Of the eight corners of the squares at both ends, two lie inside the hull and are left out:
    // from + right and to + down here, from + right + down and to in the other case.
    dc->fillPolygon({{from, to, to + right, to + right + down, from + right + down, from + down}},
                    brush);
  } else {
    dc->fillPolygon({{from, from + down, to + down, to + right + down, to + right, from + right}},
                    brush);
  }
}

void oNativePort::fillRect(const BoxRect& box, const PortColor& color) {
  if (const PortDc dc{*this}) dc->fillRect(toDevice(box), color.rgb());
}

void oNativePort::paintRegion(const oRegion& region) { PaintRegion(region, *this); }

void oNativePort::fillPolygon(std::span<BoxPoint> points, const PortColor* fill, DrawMode mode,
                              int outline) {
  // Shifts the caller's own points for good, even if nothing is drawn, so a second call with them
  // would add the origin twice.
  for (BoxPoint& point : points) point = {point.x + origin.x, point.y + origin.y};
  const PortDc dc(*this, mode);
  if (!dc || points.empty()) return;

  std::vector<Point> corners = Moved(points, 0, 0);
  const PortColor& penColor = fill ? *fill : line_ ? line_->color : kPortBlack;
  if (fill) {
    dc->fillPolygon(corners, {fill->rgb()});
    // An edge of the same colour would take back the pixels that it shares with the inside.
    if (mode == DrawMode::Xor && outline == 0) return;
    // Closes the edge; without a fill the line stays open from the last point to the first.
    corners.push_back(corners.front());
  }
  dc->polyline(corners, (outline != 0 ? foreground : penColor).rgb());
}

void oNativePort::frameRect(const BoxRect& box, int lineWidth, const PortColor& color, Dash dash,
                            DrawMode mode) {
  const PortDc dc(*this, mode);
  if (!dc || box.empty()) return;
  const Rect r = toDevice(box);
  if (lineWidth >= 2 || (dash != Dash::Dotted && dash != Dash::Dashed))
    return dc->frameRect(r, std::max(1, lineWidth), color.rgb());

  // The right and bottom of a Rect lie just outside it: a box from 0 to 10 has its last line at 9.
  const int right = r.right - 1;
  const int bottom = r.bottom - 1;
  dc->polyline({{r.topLeft(), {right, r.top}, {right, bottom}, {r.left, bottom}, r.topLeft()}},
               color.rgb(),
               dash == Dash::Dotted ? platform::PenStyle::Dotted : platform::PenStyle::Dashed);
}

void oNativePort::fillOval(const BoxRect& box) {
  if (const PortDc dc{*this}) dc->fillEllipse(toDevice(box), foreground.rgb());
}

void oNativePort::fillOutline(std::span<const BoxPoint> path, const PortColor& color) {
  // The path counts kOutlineUnit steps to one port unit, so the origin is brought to the same
  // measure first.
  if (const PortDc dc{*this})
    dc->fillOutline(Moved(path, origin.x * kOutlineUnit, origin.y * kOutlineUnit), color.rgb());
}

void oNativePort::drawIntegralSigns(const BoxRect& box, int spacing, int count, int flags,
                                    int strokeWidth) {
  const PortDc dc(*this);
  if (!dc) return;
  const Rect first = toDevice(box);
  for (int i = 0; i < count; ++i) {
    const BezierPath sign = IntegralSignPath(first.moved(i * spacing, 0), strokeWidth,
                                             flags & IntegralFlags::kStraight);
    dc->fillBezier(sign, foreground.rgb());
    dc->strokeBezier(sign, foreground.rgb());
  }
  if (flags & (IntegralFlags::kRing | IntegralFlags::kArrow))
    dc->fillBezier(IntegralOverlayPath(first, spacing, count, flags, strokeWidth),
                   foreground.rgb());
}

void oNativePort::drawBrace(const BoxRect& box, int strokeWidth, int corner, bool horizontal) {
  if (const PortDc dc{*this})
    dc->fillBezier(BraceCornerPath(toDevice(box), strokeWidth, corner, horizontal),
                   foreground.rgb());
}

void oNativePort::strokeSmooth(std::span<const FinePoint> points, const SmoothPen& pen) {
  if (const PortDc dc{*this}) dc->strokeSmooth(Moved(points, origin), strokeOf(pen));
}

void oNativePort::fillSmooth(std::span<const FinePoint> corners, const PortColor& color) {
  if (const PortDc dc{*this}) dc->fillSmooth(Moved(corners, origin), color.rgb());
}

void oNativePort::fillCell(const CellCorners& corners, const PortColor& fill, double meshWidth) {
  CellCorners moved = corners;
  for (FinePoint& corner : moved) corner = {corner.x + origin.x, corner.y + origin.y};
  if (const PortDc dc{*this}) dc->fillCell(moved, fill.rgb(), {foreground.rgb(), meshWidth});
}

void oNativePort::copyPort(int x, int y, oGraphPort& destination) {
  auto* target = dynamic_cast<oNativePort*>(&destination);
  const platform::Canvas* source = canvas();
  if (!target || !target->canvas() || !source || !source->bitmap()) return;
  const platform::Size size{target->width, target->height};
  // Goes to the target's canvas directly, so neither its origin nor its `clip` counts. Equal sizes
  // mean no scaling.
  target->canvas()->stretch(Rect::at({}, size), *source->bitmap(), Rect::at(toDevice(x, y), size));
}

void oNativePort::drawPixMapAt(int x, int y, const oPixMap& pixMap) {
  DrawBitmap(*this, Rect::at(toDevice(x, y), pixMap.bitmap().size()), pixMap.bitmap());
}

void oNativePort::drawPixMapInBox(const BoxRect& box, const oPixMap& pixMap) {
  DrawBitmap(*this, toDevice(box), pixMap.bitmap());
}

void oNativePort::drawMaskedPixMap(int x, int y, const oPixMap& pixMap, const PortColor& ink,
                                   const PortColor& paper) {
  DrawBitmap(*this, Rect::at(toDevice(x, y), pixMap.bitmap().size()),
             pixMap.bitmap().twoColored(ink.rgb(), paper.rgb()));
}

void oNativePort::drawResourceImage(int id, const BoxRect& box, const PortColor& ink,
                                    const PortColor& paper, DrawMode mode) {
  // Ids fall into three ranges: icons keep their own size at the box's corner and ignore `mode`;
  // two-coloured bitmaps and, above them, coloured ones are stretched over the box.
  const bool isIcon = id < kFirstBitmapId;
  const bool twoColors = !isIcon && id < kFirstColorBitmapId;
  const auto image = twoColors ? RenderResourceImage(id, PixelKind::Mono)
                               : RenderResourceImage(id, PixelKind::Screen, paper);
  if (!image) return;
  const platform::Bitmap& bitmap = image->bitmap();
  if (isIcon)
    DrawBitmap(*this, Rect::at(toDevice(box.left, box.top), bitmap.size()), bitmap);
  else if (twoColors)
    DrawBitmap(*this, toDevice(box), bitmap.twoColored(ink.rgb(), paper.rgb()), mode);
  else
    DrawBitmap(*this, toDevice(box), bitmap, mode);
}

void oNativePort::setClip(const BoxRect* box) {
  clipToBounds(box);
  ++clip.right;
  ++clip.bottom;
}

void oNativePort::tintAsSelected(const BoxRect& box) {
  // A quarter of this over white gives 0.75 * 255 = 191 for red, 191 + 32 = 223 for green and 255
  // for blue, which is kSelectionColour.
  constexpr PortColor kTint{0x00, 0x80, 0xFF};
  constexpr float kOpacity = 0.25f;
  if (const PortDc dc{*this}) dc->tintRect(toDevice(box), kTint.rgb(), kOpacity);
}

void oNativePort::invertBox(const BoxRect& box) {
  // background ^ (highlight ^ background) is highlight, and the same again gives background back.
  if (const PortDc dc{*this, Rop::Xor})
    dc->fillRect(toDevice(box), oSystemColor(SysColor::Highlight).rgb() ^ background.rgb());
}

void oNativePort::invertBoxDc(const BoxRect& box) {
  if (const PortDc dc{*this, Rop::Invert}) dc->fillRect(toDevice(box), platform::kBlack);
}

void oNativePort::xorFrameBox(const BoxRect& box, int lineWidth) {
  if (const PortDc dc{*this, Rop::Invert})
    dc->frameRect(toDevice(box), std::max(1, lineWidth), platform::kBlack);
}

void oNativePort::invertRegion(const oRegion* region) {
  if (region) InvertRegion(*region, *this);
}

void oNativePort::xorFrameRegion(const oRegion* region, int lineWidth) {
  if (region) FrameRegionXor(*region, *this, lineWidth);
}

void oNativePort::invertPolyline(std::span<const BoxPoint> points) {
  if (const PortDc dc{*this, Rop::Invert})
    dc->polyline(Moved(points, origin.x, origin.y), platform::kBlack);
}
