// Antialiased lines and cells, put straight into an image's pixels: a graph has tens of thousands
// of them, and the toolkit takes ten times as long for each. For this layer only.
#pragma once

#include <QImage>
#include <span>

#include "platform/drawing/canvas.h"

namespace platform {

// Mixes `share` 256ths of the ink into the paper. Red and blue are mixed in one multiplication,
// each in its own half of the word.
inline QRgb MixPixel(QRgb paper, QRgb ink, uint32_t share) {
  constexpr uint32_t kRedBlue = 0x00FF00FF;
  constexpr uint32_t kGreen = 0x0000FF00;
  constexpr uint32_t kOpaque = 0xFF000000;
  const auto part = [&](uint32_t bits) {
    return ((paper & bits) * (256 - share) + (ink & bits) * share) >> 8 & bits;
  };
  return kOpaque | part(kRedBlue) | part(kGreen);
}

// Takes places and widths in a canvas's units, each of which is `ratio` pixels of the image.
class SmoothPixels {
 public:
  static bool suit(const QImage& image) { return image.format() == QImage::Format_RGB32; }
  SmoothPixels(QImage& image, const Rect& clip, int ratio);

  void stroke(std::span<const FinePoint> points, const Stroke& stroke);
  void fillCell(const CellCorners& corners, Rgb fill, const Stroke& mesh);
  // For a shape whose edges may cross by the thousand: its time grows with their length alone.
  void fill(std::span<const FinePoint> corners, Rgb color, FillRule rule);

 private:
  QRgb* row(int y) const { return pixels_ + y * stride_; }

  QRgb* pixels_;
  ptrdiff_t stride_;
  Rect clip_;  // in pixels
  int ratio_;
};

}  // namespace platform
