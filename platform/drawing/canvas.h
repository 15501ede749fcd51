// Something to draw on: a bitmap, a printer's page or a metafile that is being recorded.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string_view>

#include "platform/drawing/stroke.h"
#include "platform/types.h"

namespace platform {

class Bitmap;
class Font;

// 8 x 8 cells that repeat over the plane, the top row first and its left cell in the highest bit.
// Cells whose bit is clear are left as they are.
using Pattern8 = std::array<uint8_t, 8>;

struct Brush {
  Rgb color = kBlack;
  std::optional<Pattern8> pattern;
  int cell = 1;  // the side of one cell of the pattern
};

enum class PenStyle { Solid, Dashed, Dotted };

enum class FillRule { NonZero, EvenOdd };

// The points of an outline count these parts of a unit.
inline constexpr int kOutlineUnit = 64;

// A shape covers the pixels whose centres lie inside it. Only text, outlines and what is given in
// fine points are antialiased, so every other shape drawn twice by exclusive-or or inversion leaves
// no trace.
class Canvas {
 public:
  Canvas() = default;
  Canvas(const Canvas&) = delete;
  Canvas& operator=(const Canvas&) = delete;
  virtual ~Canvas() = default;

  Rop rop() const { return rop_; }
  void setRop(Rop rop) { rop_ = rop; }
  const std::optional<Rect>& clip() const { return clip_; }
  void setClip(const std::optional<Rect>& clip) { clip_ = clip; }

  virtual void fillRect(const Rect& rect, Rgb color) = 0;
  // Lets what is there show through the colour. Only pixels can do that.
  virtual void tintRect(const Rect&, Rgb, float /*opacity*/) {}
  virtual void fillPolygon(std::span<const Point> corners, const Brush& brush) = 0;
  virtual void fillEllipse(const Rect& rect, Rgb color) = 0;
  // One unit wide, through the pixels at the points.
  virtual void polyline(std::span<const Point> points, Rgb color,
                        PenStyle style = PenStyle::Solid) = 0;

  // A path is its first point, then two control points and an end for each cubic segment.
  virtual void fillBezier(std::span<const Point> path, Rgb color) = 0;
  virtual void strokeBezier(std::span<const Point> path, Rgb color) = 0;
  // Fills a closed path, given in kOutlineUnit, smoothly and by the non-zero rule.
  virtual void fillOutline(std::span<const Point> path, Rgb color) = 0;

  // A single point gives a dot.
  virtual void strokeSmooth(std::span<const FinePoint> points, const Stroke& stroke) = 0;
  virtual void fillSmooth(std::span<const FinePoint> corners, Rgb color,
                          FillRule rule = FillRule::NonZero) = 0;
  // Leaves no seam toward cells that share its edges. A mesh without width is not drawn.
  virtual void fillCell(const CellCorners& corners, Rgb fill, const Stroke& mesh) = 0;

  // `start` is the left end of the baseline; the angle is in tenths of a degree, anticlockwise.
  virtual void text(const Font& font, std::string_view text, Point start, Rgb color,
                    int angle = 0) = 0;

  virtual void stretch(const Rect& to, const Bitmap& source, const Rect& from,
                       bool smooth = false) = 0;

  // The pixels behind this canvas, if it has any.
  virtual const Bitmap* bitmap() const { return nullptr; }

  // A frame that lies inside the rectangle.
  void frameRect(const Rect& rect, int width, Rgb color);

 private:
  Rop rop_ = Rop::Copy;
  std::optional<Rect> clip_;
};

// Puts a canvas's clip and raster operation back at the end of a scope.
class CanvasState {
 public:
  explicit CanvasState(Canvas& canvas)
      : canvas_(canvas), rop_(canvas.rop()), clip_(canvas.clip()) {}
  CanvasState(const CanvasState&) = delete;
  CanvasState& operator=(const CanvasState&) = delete;
  ~CanvasState() {
    canvas_.setRop(rop_);
    canvas_.setClip(clip_);
  }

 private:
  Canvas& canvas_;
  Rop rop_;
  std::optional<Rect> clip_;
};

}  // namespace platform
