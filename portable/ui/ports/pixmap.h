// Offscreen bitmaps that are ports, and the images that the program draws for itself.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "portable/ui/ports/native_port.h"

using PixelKind = platform::Bitmap::Kind;  // Mono, Screen or Bgr24

class oPixMap : public oNativePort {
 public:
  // White at first. Raises an error when the box is too large for memory.
  oPixMap(const BoxRect& box, int portScale, PixelKind kind);

  platform::Canvas* canvas() override { return &bitmap_.canvas(); }
  bool isBoxVisible(int x, int y, platform::Size size) const override;

  PixelKind pixelKind() const { return bitmap_.kind(); }
  const platform::Bitmap& bitmap() const { return bitmap_; }
  platform::Bitmap& bitmap() { return bitmap_; }
  bool isEmpty() const { return !bitmap_.valid(); }
  // Replaces the pixels by white ones of the screen's kind.
  bool allocateScreenBitmap();  // not called yet

  // The image as printable text, six pixels a character; whatever is not white counts as dark.
  std::string toMonochromeBits() const;            // not called yet
  void fromMonochromeBits(std::string_view text);  // pixels beyond the text's end are white
  static size_t monochromeLength(platform::Size size);

  // Rows from the top, four bytes a pixel: 0, red, green, blue.
  static constexpr int kPixelBytes = 4;
  std::vector<uint8_t> readPixels() const;
  void writePixels(std::span<const uint8_t> pixels);

  // Each row in hexadecimal: one set bit for a dark pixel of a Mono pixmap, else red, green, blue.
  std::vector<std::string> hexRows(bool invert = false) const;

 private:
  platform::Bitmap bitmap_;
};

std::unique_ptr<oPixMap> NewPixMap(const BoxRect& box, int scale, PixelKind kind);
// Null when the box is too large.
std::unique_ptr<oPixMap> TryNewScreenPixMap(const BoxRect& box);
// A copy turned by a multiple of a quarter turn.
std::unique_ptr<oPixMap> RotatePixMap(const oPixMap& pixMap, int angle);

// Images are drawn by recipes. Icons keep their size and bitmaps are stretched; a two-colour bitmap
// is drawn in black on white, and comes out in the colours that its user asks for.
inline constexpr int kFirstBitmapId = 8192;
inline constexpr int kFirstColorBitmapId = 12288;

struct ImageRecipe {
  platform::Size size;
  std::function<void(oGraphPort&)> draw;
};

void RegisterResourceImage(int id, ImageRecipe recipe);
platform::Size ResourceImageSize(int id);  // 0 by 0 when there is no such image; not called yet
// The image on a new pixmap of its size, or null.
std::unique_ptr<oPixMap> RenderResourceImage(int id, PixelKind kind,
                                             const PortColor& paper = kPortWhite);
