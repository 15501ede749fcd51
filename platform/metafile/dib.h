// Device-independent bitmaps, packed: a header, a table of colours and the rows, in one block.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/drawing/bitmap.h"
#include "platform/drawing/canvas.h"

namespace platform {

inline constexpr int kDibHeaderBytes = 40;

// Before the colours and the rows, which are `imageBytes` long. Compression 0 is none.
std::string DibHeader(Size size, int bitsPerPixel, size_t imageBytes, uint32_t compression = 0,
                      Size pixelsInMetre = {});

constexpr size_t DibRowBytes(int width, int bitsPerPixel) {
  return (size_t(width) * bitsPerPixel + 31) / 32 * 4;
}

// The parts of a block; all of them lie inside it.
struct DibParts {
  Size size;
  bool topDown = false;
  int bitsPerPixel = 0;
  std::array<uint32_t, 3> masks{};  // of blue, green and red in 16 or 32 bits
  size_t colorBytes = 0;            // of one entry
  std::string_view colors;
  std::string_view pixels;
  // What the header counts as image beyond the pixels; empty when the block does not hold it all.
  std::string_view extra;
};

// None for a compressed bitmap, and for one whose header promises more than the block holds.
std::optional<DibParts> SplitDib(std::string_view dib);
// Of the kind Bgr24.
std::optional<Bitmap> BitmapFromDib(std::string_view dib);

// With 24 or 32 bits for each pixel of the image, from the bottom row up.
std::string DibFromBitmap(const Bitmap& bitmap, int bitsPerPixel = 24, Size pixelsInMetre = {});
// For this layer only.
std::string DibOfImage(const QImage& source, int bitsPerPixel, Size pixelsInMetre);
std::string DibOfPart(const Bitmap& bitmap, const Rect& part);
// In two colours, with white for the cells whose bit is clear.
std::string DibOfPattern(const Pattern8& pattern, Rgb color);

}  // namespace platform
