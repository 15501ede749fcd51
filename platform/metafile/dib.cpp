/*
 * Takes packed bitmaps apart and builds them. Reading goes through SplitDib, which checks the
 * sizes in the header against the block before a decoder touches a row; BitmapFromDib then turns
 * each row into blue, green and red bytes. Writing puts a header in front of rows that are padded
 * to four bytes. Rows are written from the bottom up, and are turned over again on reading unless
 * the height is negative.
 */
#include "platform/metafile/dib.h"

#include <QImage>
#include <bit>

#include "platform/drawing/qt_graphics.h"
#include "platform/metafile/format.h"

namespace platform {
namespace {

using wmf::Fields;
using wmf::Reader;

constexpr size_t kCoreHeaderBytes = 12;
constexpr int kUncompressed = 0;
constexpr int kBitFields = 3;
constexpr int kMostIndexedBits = 8;
constexpr int kBgrBits = 24;
constexpr int kBgrBytes = 3;
constexpr std::array<uint32_t, 3> kMasks16{0x001F, 0x03E0, 0x7C00};
constexpr std::array<uint32_t, 3> kMasks32{0x0000FF, 0x00FF00, 0xFF0000};

void DecodeIndexed(const DibParts& dib, std::string_view row, std::span<uint8_t> out) {
  const size_t bits = dib.bitsPerPixel;
  for (size_t x = 0; x < size_t(dib.size.width); ++x) {
    // The leftmost pixel sits in the highest bits. With 4 bits, pixel 3 is in byte 1 and is
    // shifted by 8 - 4 - 4 = 0, which takes the low half.
    const size_t index =
        uint8_t(row[x * bits / 8]) >> (8 - bits - x * bits % 8) & ((1 << bits) - 1);
    // An index past a short table takes its last entry. SplitDib makes sure that an indexed bitmap
    // has at least one.
    const size_t at = std::min(index * dib.colorBytes, dib.colors.size() - dib.colorBytes);
    std::copy_n(&dib.colors[at], kBgrBytes, &out[kBgrBytes * x]);
  }
}

// Stretches each masked field to 0 to 255 without shifting it down first: green 0x0200 under the
// mask 0x03E0 gives 512 * 255 / 992 = 131. The value has 64 bits because a field in the highest
// bits, times 255, does not fit in 32.
void DecodeMasked(const DibParts& dib, std::string_view row, std::span<uint8_t> out) {
  Reader in(row);
  for (size_t x = 0; x < size_t(dib.size.width); ++x) {
    const uint64_t value = dib.bitsPerPixel == 16 ? in.word() : in.doubleWord();
    for (int i = 0; i < kBgrBytes; ++i)
      out[kBgrBytes * x + i] = dib.masks[i] ? (value & dib.masks[i]) * UINT8_MAX / dib.masks[i] : 0;
  }
}

void DecodeRow(const DibParts& dib, std::string_view row, std::span<uint8_t> out) {
  if (dib.bitsPerPixel <= kMostIndexedBits) return DecodeIndexed(dib, row, out);
  if (dib.bitsPerPixel == kBgrBits) return void(std::copy_n(row.data(), out.size(), out.data()));
  if (dib.bitsPerPixel == 16 || dib.masks != kMasks32) return DecodeMasked(dib, row, out);
  for (size_t x = 0; x < size_t(dib.size.width); ++x)
    std::copy_n(&row[x * sizeof(uint32_t)], kBgrBytes, &out[x * kBgrBytes]);
}

}  // namespace

std::string DibHeader(Size size, int bitsPerPixel, size_t imageBytes, uint32_t compression,
                      Size pixelsInMetre) {
  Fields header;
  header.doubleWord(kDibHeaderBytes).doubleWord(size.width).doubleWord(size.height);
  header.word(1).word(bitsPerPixel).doubleWord(compression).doubleWord(imageBytes);  // one plane
  header.doubleWord(pixelsInMetre.width).doubleWord(pixelsInMetre.height);
  // Adds eight zero bytes, which are the two counts of colours. A count of 0 means a full table.
  header.bytes.resize(kDibHeaderBytes);
  return header.bytes;
}

std::optional<DibParts> SplitDib(std::string_view dib) {
  Reader in(dib);
  const size_t headerBytes = in.doubleWord();
  const bool isCore = headerBytes == kCoreHeaderBytes;
  if (!isCore && headerBytes < kDibHeaderBytes) return std::nullopt;
  // What the short header lacks is read as 0, which is the usual value.
  Reader header(in.bytes(headerBytes - sizeof(uint32_t)));
  const int width = isCore ? header.word() : header.signedDoubleWord();
  // Kept in 64 bits, since the lowest 32-bit height has no positive counterpart in an int.
  const int64_t height = isCore ? header.word() : header.signedDoubleWord();
  header.word();  // planes
  const int bits = header.word();
  const int compression = header.signedDoubleWord();
  const size_t imageBytes = header.doubleWord();
  header.bytes(2 * sizeof(uint32_t));  // resolutions
  const size_t colorsUsed = header.doubleWord();
  header.doubleWord();  // important colours
  const bool masked = compression == kBitFields && (bits == 16 || bits == 32);
  if ((compression != kUncompressed && !masked) || width <= 0 || height == 0 ||
      std::ranges::count(std::array{1, 4, 8, 16, 24, 32}, bits) == 0)
    return std::nullopt;

  DibParts parts{.topDown = height < 0,
                 .bitsPerPixel = bits,
                 .masks = bits == 16 ? kMasks16 : kMasks32,
                 .colorBytes = isCore ? kBgrBytes : sizeof(uint32_t)};
  // The masks are stored with red first, while the array begins with blue. A header of just 40
  // bytes has them behind it, a longer one inside.
  if (masked)
    for (int i = kBgrBytes - 1; i >= 0; --i)
      parts.masks[i] = (headerBytes > kDibHeaderBytes ? header : in).doubleWord();
  const bool fullTable = bits <= kMostIndexedBits && colorsUsed == 0;
  // Deeper bitmaps may carry a table too. It is read here all the same, so that the pixels start
  // at the right place.
  parts.colors = in.bytes(parts.colorBytes * (fullTable ? size_t{1} << bits : colorsUsed));

  const size_t rowBytes = DibRowBytes(width, bits);
  // Dividing what is left avoids a product that could overflow. `rowBytes` is at least 4, as the
  // width is positive.
  if (!in.ok() || size_t(std::abs(height)) > in.left() / rowBytes) return std::nullopt;
  parts.size = {width, int(std::abs(height))};
  parts.pixels = in.bytes(rowBytes * parts.size.height);
  if (imageBytes > parts.pixels.size()) parts.extra = in.bytes(imageBytes - parts.pixels.size());
  return parts;
}

std::optional<Bitmap> BitmapFromDib(std::string_view dib) {
  const std::optional<DibParts> parts = SplitDib(dib);
  if (!parts) return std::nullopt;
  Bitmap bitmap(parts->size, Bitmap::Kind::Bgr24);
  if (!bitmap.valid()) return std::nullopt;
  const auto [width, height] = parts->size;
  const size_t rowBytes = DibRowBytes(width, parts->bitsPerPixel);
  for (int y = 0; y < height; ++y)
    DecodeRow(*parts, parts->pixels.substr(y * rowBytes, rowBytes),
              bitmap.row(parts->topDown ? y : height - 1 - y));
  return bitmap;
}

std::string DibOfImage(const QImage& source, int bitsPerPixel, Size pixelsInMetre) {
  const QImage image = source.convertToFormat(QImage::Format_BGR888);
  const size_t rowBytes = DibRowBytes(image.width(), bitsPerPixel);
  const size_t imageBytes = rowBytes * image.height();
  std::string dib = DibHeader({image.width(), image.height()}, bitsPerPixel, imageBytes,
                              kUncompressed, pixelsInMetre);
  // The new zeros serve as padding and as the fourth byte of 32-bit pixels, which the loop leaves
  // alone. Five pixels of 24 bits take 15 bytes in a row of 16.
  dib.resize(dib.size() + imageBytes);
  char* row = dib.data() + kDibHeaderBytes;
  for (int y = image.height() - 1; y >= 0; --y, row += rowBytes) {
    const uchar* bgr = image.constScanLine(y);
    if (bitsPerPixel == kBgrBits)
      std::copy_n(bgr, image.width() * kBgrBytes, row);
    else
      for (int x = 0; x < image.width(); ++x)
        std::copy_n(bgr + x * kBgrBytes, kBgrBytes, row + x * sizeof(uint32_t));
  }
  return dib;
}

std::string DibFromBitmap(const Bitmap& bitmap, int bitsPerPixel, Size pixelsInMetre) {
  return DibOfImage(bitmap.image(), bitsPerPixel, pixelsInMetre);
}

std::string DibOfPart(const Bitmap& bitmap, const Rect& part) {
  if (part == bitmap.bounds()) return DibFromBitmap(bitmap);
  return DibOfImage(bitmap.image().copy(graphics::ToQt(part, bitmap.ratio())), kBgrBits, {});
}

std::string DibOfPattern(const Pattern8& pattern, Rgb color) {
  const int side = int(pattern.size());
  Fields dib{DibHeader({side, side}, 1, side * DibRowBytes(side, 1))};
  for (const Rgb entry : {kWhite, color})
    dib.byte(BlueOf(entry)).byte(GreenOf(entry)).word(RedOf(entry));
  // The eight cells of a row fill its first byte, and the other three are the padding to four
  // bytes.
  for (int y = side - 1; y >= 0; --y) dib.doubleWord(pattern[y]);
  return dib.bytes;
}

}  // namespace platform
