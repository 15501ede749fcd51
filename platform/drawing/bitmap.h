// Pixels in memory: the image of a window, or an offscreen picture.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "platform/drawing/region.h"
#include "platform/types.h"

class QImage;

namespace platform {

class Canvas;

// All places and sizes count the program's pixels. Each of them is ratio x ratio pixels of the
// image, which is what keeps text sharp on a dense screen.
class Bitmap {
 public:
  enum class Kind {
    Mono,    // black and white
    Screen,  // like a window
    Bgr24,   // rows of blue, green and red bytes
  };

  // A white bitmap, with the screen's pixel ratio if it is of the screen's kind, else with ratio 1.
  // It is not valid() when its size is negative or too large for memory.
  explicit Bitmap(Size size = {}, Kind kind = Kind::Screen);
  Bitmap(Size size, Kind kind, int ratio);
  Bitmap(const Bitmap& other);  // the pixels, without the observer and the limit
  Bitmap(Bitmap&& other) noexcept;
  Bitmap& operator=(Bitmap other) noexcept;
  ~Bitmap();

  bool valid() const;
  Size size() const;
  Rect bounds() const { return Rect::at({}, size()); }
  Kind kind() const;
  int ratio() const;

  // Draws on this bitmap. Like the observer, it lasts across resize() but not across assignment.
  Canvas& canvas();

  // The observer hears of every area that changes, which is how a window knows what to show anew.
  void setObserver(std::function<void(const Rect& touched)> observer);
  // Keeps all drawing inside an area, as while a window repaints; none lifts the limit.
  void limitDrawing(std::optional<Region> area);

  // Keeps the pixels that still fit; new ones are white.
  void resize(Size size, int ratio);
  // Moves the pixels of an area within that area. The strip that is uncovered stays as it was.
  void scroll(const Rect& area, int dx, int dy);

  Rgb pixel(Point point) const;  // white outside
  void setPixel(Point point, Rgb color);
  // The three bytes a pixel of one row of a Bgr24 bitmap.
  std::span<uint8_t> row(int y);
  std::span<const uint8_t> row(int y) const;

  // A copy of the screen's kind in which white has become `paper` and all else `ink`.
  Bitmap twoColored(Rgb ink, Rgb paper) const;

  // Equal in size, ratio and every pixel of the image.
  bool operator==(const Bitmap& other) const;

  bool savePng(const std::string& path) const;

  // For this layer only: size() times ratio() large, and itself of pixel ratio 1.
  const QImage& image() const;

 private:
  struct Impl;
  std::unique_ptr<Impl> impl_;
};

}  // namespace platform
