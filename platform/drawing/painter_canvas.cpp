/*
 * Carries out the canvas's drawing calls with one painter that stays open between them. Each call
 * works out the rectangle it can reach and hands paint a closure; paint reopens the painter if
 * need be, drops what is clipped away, sets clip, raster operation and smoothing, runs the closure
 * and reports the changed rectangle. Coordinates arrive in canvas units and are multiplied by
 * ratio_ on the way to the device. On raster devices some closures write the image's pixels
 * themselves and fall back on the painter when that does not serve.
 */
#include "platform/drawing/painter_canvas.h"

#include <QPaintEngine>
#include <QVarLengthArray>

#include "platform/desktop/application.h"
#include "platform/drawing/bitmap.h"
#include "platform/drawing/font_impl.h"
#include "platform/drawing/qt_graphics.h"
#include "platform/drawing/smooth_pixels.h"

namespace platform {
namespace {

using graphics::FromQt;
using graphics::ToQt;

constexpr bool kCrisp = false;
constexpr bool kAntialiased = true;
constexpr int kDashPixels = 6;
constexpr int kDotPixels = 2;
constexpr int kGapPixels = 2;
constexpr double kTenthsOfDegree = 10;

// The margin of one takes in the pixel at the last point, since right and bottom are exclusive,
// and what the division cuts off: with a unit of 1000, 1999 becomes 1 and then 2. No points give
// an empty reach, which paint skips.
Rect ReachOf(std::span<const Point> points, int unit = 1) {
  if (points.empty()) return {};
  const auto [left, right] = std::ranges::minmax(points, {}, &Point::x);
  const auto [top, bottom] = std::ranges::minmax(points, {}, &Point::y);
  return Rect{left.x / unit, top.y / unit, right.x / unit, bottom.y / unit}.grown(1);
}

// The shift is in canvas units, as it is added before scaling: 3 with shift 0.5 at ratio 2 becomes
// 7, the middle of pixels 6 and 7.
QVarLengthArray<QPointF> Scaled(std::span<const Point> points, double factor, double shift = 0) {
  QVarLengthArray<QPointF> result;
  for (const Point& p : points) result.append({(p.x + shift) * factor, (p.y + shift) * factor});
  return result;
}

QPolygonF Scaled(std::span<const FinePoint> points, double factor) {
  QPolygonF result;
  for (const FinePoint& p : points) result.append({p.x * factor, p.y * factor});
  return result;
}

QPen RoundPen(Rgb color, double width) {
  return QPen(ToQt(color), width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
}

// After the start, each curve takes three points, and an incomplete rest is ignored: 8 points give
// two curves. There must be at least one point; callers build the path inside paint, which an
// empty path does not get past.
QPainterPath BezierPath(std::span<const Point> path, double factor, double shift = 0) {
  const auto points = Scaled(path, factor, shift);
  QPainterPath result(points[0]);
  for (qsizetype i = 1; i + 2 < points.size(); i += 3)
    result.cubicTo(points[i], points[i + 1], points[i + 2]);
  return result;
}

// The pattern has one byte for each row and as many columns as rows. Clear bits become transparent
// and set bits take the brush's colour. Each bit grows to a block of cell * ratio pixels, so side
// 8 with cell 2 at ratio 2 makes a tile of 32.
QBrush ToQt(const Brush& brush, int ratio) {
  if (!brush.pattern) return ToQt(brush.color);
  const int side = int(brush.pattern->size());
  QImage tile(brush.pattern->data(), side, side, 1, QImage::Format_Mono);
  tile.setColorTable({qRgba(0, 0, 0, 0), ToQt(brush.color).rgb()});
  const int scaledSide = side * brush.cell * ratio;
  return tile.convertToFormat(QImage::Format_ARGB32_Premultiplied).scaled(scaledSide, scaledSide);
}

QPainter::CompositionMode ModeOf(Rop rop) {
  switch (rop) {
    case Rop::Copy: break;
    case Rop::Xor: return QPainter::RasterOp_SourceXorDestination;
    case Rop::Invert: return QPainter::RasterOp_NotDestination;
    case Rop::And: return QPainter::RasterOp_SourceAndDestination;
    case Rop::Or: return QPainter::RasterOp_SourceOrDestination;
  }
  return QPainter::CompositionMode_SourceOver;
}

}  // namespace

// The top and bottom bands take the corners and the side bands only the rows between, so no pixel
// is filled twice, which Xor or Invert would undo. A 10 by 10 rectangle with width 2 has a hole
// from 2 to 8; with width 5 no hole is left and it is filled whole.
void Canvas::frameRect(const Rect& rect, int width, Rgb color) {
  const Rect hole = rect.grown(-width);
  if (hole.empty()) return fillRect(rect, color);
  fillRect({rect.left, rect.top, rect.right, hole.top}, color);
  fillRect({rect.left, hole.top, hole.left, hole.bottom}, color);
  fillRect({hole.right, hole.top, rect.right, hole.bottom}, color);
  fillRect({rect.left, hole.bottom, rect.right, rect.bottom}, color);
}

bool PainterCanvas::open(QPaintDevice& device, const Rect& area, int ratio) {
  if (!painter_.begin(&device)) return false;
  // A PDF file would otherwise hold its images as blurred photographs.
  painter_.setRenderHint(QPainter::LosslessImageRendering);
  // A printer goes on with the last document's pen, and would not hear of the painter's first one.
  painter_.setPen(Qt::NoPen);
  area_ = area;
  ratio_ = ratio;
  onPixels_ = painter_.paintEngine()->type() == QPaintEngine::Raster;
  // A newly begun painter has no clip, so the remembered one no longer holds.
  appliedClip_.reset();
  return true;
}

bool PainterCanvas::close() { return isOpen() && painter_.end(); }

void PainterCanvas::setLimit(std::optional<Region> limit) {
  limit_ = std::move(limit);
  // The remembered rectangle leaves the limit out, so an equal one would otherwise keep the old
  // limit in force.
  appliedClip_.reset();
}

void PainterCanvas::applyClip(const Rect& visible) {
  if (appliedClip_ == visible) return;
  appliedClip_ = visible;
  if (!limit_) return painter_.setClipRect(ToQt(visible, ratio_));
  const QRegion allowed = limit_->native().intersected(ToQt(visible));
  painter_.setClipRegion(QTransform::fromScale(ratio_, ratio_).map(allowed));
}

void PainterCanvas::applyRop() {
  if (onPixels_) painter_.setCompositionMode(ModeOf(rop()));
}

// applyClip must run before the drawing, because drawOnPixels and blendText read appliedClip_
// without a check. The painter's state is set here each time since clip and raster operation may
// have changed between calls. touched gets the clipped bounding rectangle, not the exact pixels.
template <class Drawing>
void PainterCanvas::paint(const Rect& reach, bool antialiased, Drawing drawing) {
  if (!isOpen()) reopen();
  if (!isOpen()) return;
  const Rect visible = clip() ? area_.intersected(*clip()) : area_;
  const Rect changed = reach.intersected(visible);
  if (changed.empty() || (limit_ && !limit_->meets(changed))) return;

  applyClip(visible);
  applyRop();
  if (painter_.testRenderHint(QPainter::Antialiasing) != antialiased)
    painter_.setRenderHint(QPainter::Antialiasing, antialiased);
  drawing();
  touched(changed);
}

// Qt counts dash patterns in pen widths, so they follow the ratio by themselves. On pixels, Dashed
// gives {5, 3}: the caps make that a dash of 6 and a gap of 2.
QPen PainterCanvas::unitPen(Rgb color, PenStyle style) const {
  QPen pen(ToQt(color), ratio_, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin);
  if (style == PenStyle::Solid) return pen;
  // Dashes are as long on paper as on the screen. Each grows by its two caps, one width together.
  const double pixel = onPixels_ ? 1 : double(painter_.device()->logicalDpiX()) / kDisplayDpi;
  const double dash = (style == PenStyle::Dashed ? kDashPixels : kDotPixels) * pixel;
  pen.setDashPattern({dash - 1, kGapPixels * pixel + 1});
  return pen;
}

// The rectangle is cut to the area before it is scaled, which keeps the products small even for a
// huge one.
void PainterCanvas::fillRect(const Rect& rect, Rgb color) {
  paint(rect, kCrisp,
        [&] { painter_.fillRect(ToQt(rect.intersected(area_), ratio_), ToQt(color)); });
}

void PainterCanvas::tintRect(const Rect& rect, Rgb color, float opacity) {
  QColor tint = ToQt(color);
  tint.setAlphaF(opacity);
  paint(rect, kCrisp, [&] { painter_.fillRect(ToQt(rect.intersected(area_), ratio_), tint); });
}

void PainterCanvas::fillPolygon(std::span<const Point> corners, const Brush& brush) {
  paint(ReachOf(corners), kCrisp, [&] {
    const auto points = Scaled(corners, ratio_);
    painter_.setPen(Qt::NoPen);
    painter_.setBrush(ToQt(brush, ratio_));
    painter_.drawPolygon(points.data(), int(points.size()));
  });
}

void PainterCanvas::fillEllipse(const Rect& rect, Rgb color) {
  paint(rect, kCrisp, [&] {
    QPainterPath ellipse;
    ellipse.addEllipse(ToQt(rect, ratio_));
    painter_.fillPath(ellipse, ToQt(color));
  });
}

void PainterCanvas::polyline(std::span<const Point> points, Rgb color, PenStyle style) {
  paint(ReachOf(points), kCrisp, [&] {
    // The toolkit's thinnest pen already runs through the pixel right of and below a point.
    const auto centres = Scaled(points, ratio_, ratio_ == 1 && onPixels_ ? 0 : 0.5);
    painter_.setPen(unitPen(color, style));
    painter_.drawPolyline(centres.data(), int(centres.size()));
  });
}

// A curve stays within the hull of its control points, so their bounds are reach enough.
void PainterCanvas::fillBezier(std::span<const Point> path, Rgb color) {
  paint(ReachOf(path), kCrisp, [&] { painter_.fillPath(BezierPath(path, ratio_), ToQt(color)); });
}

void PainterCanvas::strokeBezier(std::span<const Point> path, Rgb color) {
  paint(ReachOf(path), kCrisp,
        [&] { painter_.strokePath(BezierPath(path, ratio_), unitPen(color, PenStyle::Solid)); });
}

void PainterCanvas::fillOutline(std::span<const Point> path, Rgb color) {
  paint(ReachOf(path, kOutlineUnit), rop() == Rop::Copy ? kAntialiased : kCrisp, [&] {
    QPainterPath outline = BezierPath(path, double(ratio_) / kOutlineUnit);
    // Where the outline overlaps itself in the same direction it stays filled, instead of turning
    // into a hole.
    outline.setFillRule(Qt::WindingFill);
    painter_.fillPath(outline, ToQt(color));
  });
}

// Writing to the image passes by the painter's clip, so the shape is drawn once for each rectangle
// of the limit, cut to the visible part. Those rectangles do not overlap, so no pixel is mixed
// twice. The cast relies on open being given a QImage wherever the engine is a raster one.
template <class Drawing>
bool PainterCanvas::drawOnPixels(Drawing drawing) {
  if (!onPixels_) return false;
  QImage& image = static_cast<QImage&>(*painter_.device());
  if (!SmoothPixels::suit(image)) return false;
  const auto drawWithin = [&](const Rect& area) {
    if (!area.empty()) drawing(SmoothPixels(image, area, ratio_));
  };
  if (!limit_)
    drawWithin(*appliedClip_);
  else
    for (const QRect& part : limit_->native()) drawWithin(FromQt(part).intersected(*appliedClip_));
  return true;
}

void PainterCanvas::strokeSmooth(std::span<const FinePoint> points, const Stroke& stroke) {
  // A crisp line may move and widen by half a pixel each.
  paint(ReachOf(points, stroke.width / 2 + 1), kAntialiased, [&] {
    if (drawOnPixels([&](SmoothPixels pixels) { pixels.stroke(points, stroke); })) return;
    painter_.setPen(RoundPen(stroke.color, stroke.width * ratio_));
    ForEachDash(points, stroke, [&](std::span<const FinePoint> dash) {
      const QPolygonF line = Scaled(dash, ratio_);
      // Only a dash without any extent has a null rectangle; a level line still has width. The
      // round cap turns the point into a dot.
      if (line.boundingRect().isNull())
        painter_.drawPoint(line.front());
      else
        painter_.drawPolyline(line);
    });
  });
}

void PainterCanvas::fillSmooth(std::span<const FinePoint> corners, Rgb color, FillRule rule) {
  // The toolkit's time grows with the square of the crossings in a row.
  constexpr size_t kManyCorners = 512;
  paint(ReachOf(corners, 0), kAntialiased, [&] {
    // Shapes of up to 512 corners stay with the painter, as do larger ones when the pixels cannot
    // be written directly.
    if (corners.size() > kManyCorners &&
        drawOnPixels([&](SmoothPixels pixels) { pixels.fill(corners, color, rule); }))
      return;
    painter_.setPen(Qt::NoPen);
    painter_.setBrush(ToQt(color));
    painter_.drawPolygon(Scaled(corners, ratio_),
                         rule == FillRule::NonZero ? Qt::WindingFill : Qt::OddEvenFill);
  });
}

void PainterCanvas::fillCell(const CellCorners& corners, Rgb fill, const Stroke& mesh) {
  paint(ReachOf(corners, mesh.width / 2), kAntialiased, [&] {
    if (drawOnPixels([&](SmoothPixels pixels) { pixels.fillCell(corners, fill, mesh); })) return;
    // Without a mesh, an edge of the cell's own colour closes the seams.
    const double seam = onPixels_ ? 1 : 0.5 * painter_.device()->logicalDpiX() / kDisplayDpi;
    // A width of 0 must not reach the pen, as Qt draws that one pixel wide. The seam already
    // counts device pixels and is not scaled.
    painter_.setPen(mesh.width > 0 ? RoundPen(mesh.color, mesh.width * ratio_)
                                   : RoundPen(fill, seam));
    painter_.setBrush(ToQt(fill));
    painter_.drawPolygon(Scaled(corners, ratio_));
  });
}

// The start is already in pixels, while the areas are in canvas units and are scaled on the way.
// Masks only mix colours, so text calls this for Rop::Copy alone.
bool PainterCanvas::blendText(const Font& font, std::string_view text, QPoint start, Rgb color) {
  if (!onPixels_) return false;
  QImage& image = static_cast<QImage&>(*painter_.device());
  if (!GlyphMasks::suit(font.impl(), image, ratio_)) return false;
  const auto blendWithin = [&](const Rect& area) {
    if (!area.empty())
      font.impl().masks(ratio_).blend(image, text, start, color, ToQt(area, ratio_));
  };
  if (!limit_)
    blendWithin(*appliedClip_);
  else
    for (const QRect& part : limit_->native()) blendWithin(FromQt(part).intersected(*appliedClip_));
  return true;
}

// The angle counts tenths of a degree counterclockwise, so 900 makes the text run upward. The
// reach is the bounds of the turned text, moved to the start.
void PainterCanvas::text(const Font& font, std::string_view text, Point start, Rgb color,
                         int angle) {
  const QTransform turn = QTransform().rotate(-angle / kTenthsOfDegree);
  const Rect reach = FromQt(turn.mapRect(ToQt(font.impl().reach(text)))).moved(start.x, start.y);
  const auto draw = [&](QPainter& painter, QPoint at) {
    if (painter.pen().style() != Qt::SolidLine || painter.pen().color() != ToQt(color))
      painter.setPen(ToQt(color));
    if (angle == 0) return font.impl().draw(painter, text, at, ratio_);
    // The text turns about its own start and only then moves into place. The transform is reset
    // afterwards because the painter stays open for drawings that expect none.
    painter.setTransform(turn * QTransform::fromTranslate(at.x(), at.y()));
    font.impl().draw(painter, text, {}, ratio_);
    painter.resetTransform();
  };

  paint(reach, kCrisp, [&] {
    const QPoint at = QPoint(start.x, start.y) * ratio_;
    if (rop() == Rop::Copy && angle == 0 && blendText(font, text, at, color)) return;
    if (rop() == Rop::Copy || !onPixels_) return draw(painter_, at);
    // Smooth edges can only be undone when they are combined as one finished image.
    const QRect place = ToQt(reach.intersected(area_), ratio_);
    QImage image(place.size(), QImage::Format_RGB32);
    // The background must leave the paper as it is: white does under And, black under Xor and Or.
    image.fill(rop() == Rop::And ? Qt::white : Qt::black);
    {
      QPainter painter(&image);
      draw(painter, at - place.topLeft());
    }
    painter_.drawImage(place.topLeft(), image);
  });
}

void PainterCanvas::stretch(const Rect& to, const Bitmap& source, const Rect& from, bool smooth) {
  if (!source.valid() || from.empty()) return;
  paint(to, kCrisp, [&] {
    const QRect target = ToQt(to, ratio_);
    const QRect part = ToQt(from, source.ratio());
    // One smaller side is enough: a part of 100 by 50 drawn to 80 by 60 counts as shrinking.
    const bool shrinks = target.width() < part.width() || target.height() < part.height();
    if (smooth && shrinks) {
      // The painter's own smoothing would skip most pixels instead of averaging them.
      const QImage image = source.image().copy(part);
      painter_.drawImage(
          target, image.scaled(target.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    } else if (&source == bitmap()) {
      // When the canvas draws from its own bitmap, the part is copied first, so that overlapping
      // areas do not read pixels already overwritten.
      painter_.drawImage(target, source.image().copy(part));
    } else {
      painter_.drawImage(target, source.image(), part);
    }
  });
}

}  // namespace platform
