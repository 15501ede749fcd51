// The published layout of Windows metafiles, shared by the recorder and the player.
#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

#include "platform/types.h"

namespace platform::wmf {

enum class Record : uint16_t {
  End = 0x0000,
  SaveState = 0x001E,
  CreatePalette = 0x00F7,
  SetBackgroundMode = 0x0102,
  SetMapMode = 0x0103,
  SetRop = 0x0104,
  SetFillMode = 0x0106,
  RestoreState = 0x0127,
  SelectObject = 0x012D,
  SetTextAlign = 0x012E,
  CreateDibBrush = 0x0142,
  DeleteObject = 0x01F0,
  CreateBitmapBrush = 0x01F9,
  SetTextColor = 0x0209,
  SetWindowOrigin = 0x020B,
  SetWindowExtent = 0x020C,
  SetViewportExtent = 0x020E,
  LineTo = 0x0213,
  MoveTo = 0x0214,
  CreatePen = 0x02FA,
  CreateFont = 0x02FB,
  CreateBrush = 0x02FC,
  Polygon = 0x0324,
  Polyline = 0x0325,
  Ellipse = 0x0418,
  Rectangle = 0x041B,
  SetPixel = 0x041F,
  TextOut = 0x0521,
  PolyPolygon = 0x0538,
  Escape = 0x0626,
  CreateRegion = 0x06FF,
  ExtTextOut = 0x0A32,
  StretchDib = 0x0F43,
};

// Lengths are counted in words of two bytes.
inline constexpr size_t kWord = 2;
inline constexpr size_t kHeaderWords = 9;
inline constexpr size_t kRecordHeadWords = 3;
inline constexpr int kInMemory = 1;
inline constexpr int kOnDisk = 2;
inline constexpr int kVersion = 0x0300;
inline constexpr uint32_t kPlaceableKey = 0x9AC6CDD7;
inline constexpr size_t kPlaceableBytes = 22;

inline constexpr int kCommentEscape = 15;
inline constexpr int kAnisotropic = 8;
inline constexpr int kTransparent = 1;
inline constexpr int kEvenOdd = 1;
inline constexpr int kWinding = 2;
inline constexpr int kNoPen = 5;  // the styles before it begin like PenStyle
inline constexpr int kSolidBrush = 0;
inline constexpr int kNoBrush = 1;
inline constexpr int kDibBrush = 5;
inline constexpr int kRegularWeight = 400;
inline constexpr int kBoldWeight = 700;
inline constexpr size_t kFaceBytes = 32;

inline constexpr int kAlignRight = 2;
inline constexpr int kAlignCentre = 6;
inline constexpr int kAlignBottom = 8;
inline constexpr int kAlignBaseline = 24;
inline constexpr int kTextOpaque = 2;
inline constexpr int kTextClipped = 4;

inline constexpr int kDibHeaderBytes = 40;
inline constexpr size_t DibRowBytes(int width, int bitsPerPixel) {
  return (size_t(width) * bitsPerPixel + 31) / 32 * 4;
}

// Each raster operation has one code for pens and brushes and one for images.
struct RopCodes {
  Rop rop;
  int forShapes;
  uint32_t forImages;
};
inline constexpr RopCodes kRopCodes[] = {
    {Rop::Copy, 13, 0x00CC0020}, {Rop::Xor, 7, 0x00660046}, {Rop::Invert, 6, 0x00550009},
    {Rop::And, 9, 0x008800C6},   {Rop::Or, 15, 0x00EE0086},
};

// Reads little-endian values. Past the end it gives zeros and is no longer ok().
class Reader {
 public:
  explicit Reader(std::string_view bytes) : rest_(bytes) {}

  bool ok() const { return ok_; }
  size_t left() const { return rest_.size(); }

  std::string_view bytes(size_t count) {
    if (count > rest_.size()) {
      ok_ = false;
      return rest_ = {};
    }
    const std::string_view taken = rest_.substr(0, count);
    rest_.remove_prefix(count);
    return taken;
  }
  uint8_t byte() { return uint8_t(number(1)); }
  uint16_t word() { return uint16_t(number(kWord)); }
  int signedWord() { return int16_t(word()); }
  uint32_t doubleWord() { return number(2 * kWord); }
  Rgb color() { return doubleWord() & kWhite; }
  Point xy() { return {signedWord(), signedWord()}; }
  Point yx() {
    const auto [y, x] = xy();
    return {x, y};
  }

 private:
  uint32_t number(size_t count) {
    uint32_t value = 0;
    int shift = 0;
    for (const uint8_t part : bytes(count)) {
      value |= uint32_t{part} << shift;
      shift += 8;
    }
    return value;
  }

  std::string_view rest_;
  bool ok_ = true;
};

// Visits the records after the header. False when they do not lead to an end record.
bool ForEachRecord(std::string_view metafile, const std::function<void(Record, Reader&)>& visit);

}  // namespace platform::wmf
