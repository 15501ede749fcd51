// The canvas of everything that the toolkit can paint on. For this layer only.
#pragma once

#include <QPainter>
#include <QPainterPath>

#include "platform/drawing/canvas.h"
#include "platform/drawing/region.h"

namespace platform {

class PainterCanvas : public Canvas {
 public:
  void fillRect(const Rect& rect, Rgb color) override;
  void tintRect(const Rect& rect, Rgb color, float opacity) override;
  void fillPolygon(std::span<const Point> corners, const Brush& brush) override;
  void fillEllipse(const Rect& rect, Rgb color) override;
  void polyline(std::span<const Point> points, Rgb color, PenStyle style) override;
  void fillBezier(std::span<const Point> path, Rgb color) override;
  void strokeBezier(std::span<const Point> path, Rgb color) override;
  void fillOutline(std::span<const Point> path, Rgb color) override;
  void strokeSmooth(std::span<const FinePoint> points, const Stroke& stroke) override;
  void fillSmooth(std::span<const FinePoint> corners, Rgb color, FillRule rule) override;
  void fillCell(const CellCorners& corners, Rgb fill, const Stroke& mesh) override;
  void text(const Font& font, std::string_view text, Point start, Rgb color, int angle) override;
  void stretch(const Rect& to, const Bitmap& source, const Rect& from, bool smooth) override;

  // False for a page, on which every raster operation is a copy.
  bool combinesPixels() const { return !isOpen() || onPixels_; }

  // The painter stays open from one operation to the next, since opening it costs more than most
  // of them. `area` is in the canvas's units, each of which is `ratio` pixels of the device.
  bool open(QPaintDevice& device, const Rect& area, int ratio);
  bool close();
  bool isOpen() const { return painter_.isActive(); }

  void setLimit(std::optional<Region> limit);

 protected:
  // Called before drawing while the painter is closed.
  virtual void reopen() {}
  virtual void touched(const Rect&) {}

 private:
  // Runs a drawing that stays within `reach`, unless all of that is clipped away.
  template <class Drawing>
  void paint(const Rect& reach, bool antialiased, Drawing drawing);
  void applyClip(const Rect& visible);
  void applyRop();
  // The quick way for plain text on a screen's pixels; false where it does not serve.
  bool blendText(const Font& font, std::string_view text, QPoint start, Rgb color);
  // Runs a drawing on each visible part of a screen's pixels; false where there are none.
  template <class Drawing>
  bool drawOnPixels(Drawing drawing);
  QPen unitPen(Rgb color, PenStyle style) const;

  QPainter painter_;
  Rect area_;
  int ratio_ = 1;
  bool onPixels_ = false;  // a page has none
  std::optional<Region> limit_;
  std::optional<Rect> appliedClip_;
};

}  // namespace platform
