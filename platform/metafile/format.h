// The published layout of Windows metafiles, shared by all that reads or writes them.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/metafile/metafile.h"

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
  SetBackgroundColor = 0x0201,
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
  IntersectClip = 0x0416,
  Ellipse = 0x0418,
  Rectangle = 0x041B,
  SetPixel = 0x041F,
  TextOut = 0x0521,
  PolyPolygon = 0x0538,
  RoundRectangle = 0x061C,
  PatternBlit = 0x061D,
  Escape = 0x0626,
  CreateRegion = 0x06FF,
  Arc = 0x0817,
  Pie = 0x081A,
  Chord = 0x0830,
  CopyBlit = 0x0940,
  ExtTextOut = 0x0A32,
  StretchBlit = 0x0B41,
  StretchDib = 0x0F43,
};

// Lengths are counted in words of two bytes.
inline constexpr size_t kWord = 2;
inline constexpr size_t kHeaderWords = 9;
inline constexpr size_t kRecordHeadWords = 3;
inline constexpr int kLargestWord = INT16_MAX;
inline constexpr int kInMemory = 1;
inline constexpr int kOnDisk = 2;
inline constexpr int kVersion = 0x0300;
inline constexpr uint32_t kPlaceableKey = 0x9AC6CDD7;
inline constexpr size_t kPlaceableBytes = 22;

inline constexpr int kCommentEscape = 15;
inline constexpr int kTransparent = 1;
inline constexpr int kEvenOdd = 1;
inline constexpr int kWinding = 2;
inline constexpr int kPenStyleBits = 0xF;
inline constexpr int kNoPen = 5;  // the styles before it begin like PenStyle
inline constexpr int kSolidBrush = 0;
inline constexpr int kNoBrush = 1;
inline constexpr int kDibBrush = 5;
inline constexpr int kRegularWeight = 400;
inline constexpr int kBoldWeight = 700;
inline constexpr size_t kFaceLength = 32;
inline constexpr char kSymbolFace[] = "Symbol";
inline constexpr int kSymbolPage = 0xF000;  // where wide text has the bytes of a symbol font

inline constexpr int kAlignRight = 2;
inline constexpr int kAlignCentre = 6;
inline constexpr int kAlignBottom = 8;
inline constexpr int kAlignBaseline = 24;
inline constexpr int kTextOpaque = 2;
inline constexpr int kTextClipped = 4;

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

template <class Code>
Rop RopOf(Code RopCodes::*column, Code code) {
  const auto* found = std::ranges::find(kRopCodes, code, column);
  return found == std::end(kRopCodes) ? Rop::Copy : found->rop;
}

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
  std::string_view rest() { return bytes(left()); }
  uint8_t byte() { return uint8_t(number(1)); }
  uint16_t word() { return uint16_t(number(kWord)); }
  int signedWord() { return int16_t(word()); }
  uint32_t doubleWord() { return number(2 * kWord); }
  int signedDoubleWord() { return int32_t(doubleWord()); }
  Rgb color() { return doubleWord() & kWhite; }
  Point xy() { return {signedWord(), signedWord()}; }
  Point yx() {
    const auto [y, x] = xy();
    return {x, y};
  }
  Rect backwardRect() {
    const Point end = yx();
    const Point start = yx();
    return {start.x, start.y, end.x, end.y};
  }
  std::vector<Point> points(size_t count);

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

// Builds little-endian bytes.
struct Fields {
  Fields& byte(int value) {
    bytes += char(value);
    return *this;
  }
  Fields& word(int value) { return byte(value).byte(value >> 8); }
  Fields& doubleWord(uint32_t value) { return word(int(value & 0xFFFF)).word(int(value >> 16)); }
  // What lies too far out stays far out, instead of wrapping around into the picture.
  Fields& coordinate(int value) { return word(std::clamp(value, -kLargestWord, kLargestWord)); }
  Fields& xy(Point p) { return coordinate(p.x).coordinate(p.y); }
  Fields& yx(Point p) { return coordinate(p.y).coordinate(p.x); }
  Fields& yx(Size size) { return yx(Point{size.width, size.height}); }
  Fields& raw(std::string_view more) {
    bytes += more;
    return *this;
  }
  Fields& padded(std::string_view more) {
    return more.size() % kWord ? raw(more).byte(0) : raw(more);
  }

  std::string bytes;
};

// Visits the records after the header. Answers the length up to and with the end record, or 0 when
// they lead to none.
size_t ForEachRecord(std::string_view metafile, const std::function<void(Record, Reader&)>& visit);

struct LogicalFont {
  int height = 0;  // of the cell; when negative, of the em
  int angle = 0;
  int weight = 0;
  bool italic = false;
  bool underline = false;
  int charset = 0;
  int pitchAndFamily = 0;
  std::string face;
};
LogicalFont ReadFont(Reader& in);
// The eight bytes before the face, which are alike in both kinds of metafile.
void ReadFontStyle(Reader& in, LogicalFont& font);

struct TextRecord {
  Point place;
  int options = 0;
  Rect box;
  std::string_view text;
  std::vector<int> advances;
};
TextRecord ReadText(Record record, Reader& in);
std::u16string Widened(std::string_view text, bool isSymbol);

struct ImageRecord {
  uint32_t ropCode = 0;
  Rect from;  // counted from the top row
  Rect to;
  std::string_view dib;
};
ImageRecord ReadImage(Record record, Reader& in);
// Some records count a part of a DIB from its bottom row.
Rect OtherWayUp(const Rect& part, std::string_view dib);

}  // namespace platform::wmf
