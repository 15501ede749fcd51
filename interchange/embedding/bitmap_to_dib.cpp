/*
 * Packs a bitmap into one string of header, colour table and pixel rows, and works out the size of
 * such a table from a header. Depths of 24 and 32 bits go straight to the platform's writer. For
 * indexed depths each row, from the bottom up, is turned into palette indices and then into plain
 * or run-length bytes. The header is made after the rows because it holds their total size, and
 * the table is then fitted to what that header announces.
 */
#include "interchange/embedding/bitmap_to_dib.h"

#include <algorithm>
#include <vector>

#include "interchange/com/bytes.h"
#include "platform/metafile/dib.h"

namespace {

using platform::Rgb;

constexpr uint32_t kCoreHeaderSize = 12;
// The short core header has its bit count at 10 and no count of used colours; the longer header
// has them at 14 and 32.
constexpr size_t kCoreBitsAt = 10;
constexpr size_t kBitsAt = 14;
constexpr size_t kUsedColoursAt = 32;
constexpr int kBitsInByte = 8;

// Black and white come first, so that they are in the smallest table too.
constexpr Rgb kStockPalette[] = {
    0x000000, 0xFFFFFF, 0x000080, 0x008000, 0x008080, 0x800000, 0x800080,
    0x808000, 0xC0C0C0, 0x808080, 0x0000FF, 0x00FF00, 0x00FFFF, 0xFF0000,
    0xFF00FF, 0xFFFF00, 0xC0DCC0, 0xF0CAA6, 0xF0FBFF, 0xA4A0A0,
};

constexpr bool IsIndexed(int bits) { return bits == 1 || bits == 4 || bits == 8; }
constexpr bool IsDirect(int bits) { return bits == 24 || bits == 32; }

constexpr bool Suits(DibCompression compression, int bits) {
  return compression == DibCompression::None ||
         bits == (compression == DibCompression::Runs8 ? 8 : 4);
}

int BitsOf(const platform::Bitmap& bitmap) {
  using enum platform::Bitmap::Kind;
  return bitmap.kind() == Mono ? 1 : bitmap.kind() == Bgr24 ? 24 : 32;
}

template <class Number>
Number FieldAt(std::string_view header, size_t offset) {
  // Removing more than the view holds would be undefined, so the offset stops at the header's end.
  header.remove_prefix(std::min(offset, header.size()));
  return TakeLowFirst<Number>(header);
}

bool IsCoreHeader(std::string_view header) {
  return FieldAt<uint32_t>(header, 0) == kCoreHeaderSize;
}

int NearestIndex(std::span<const Rgb> palette, Rgb colour) {
  const auto distance = [colour](Rgb other) {
    int sum = 0;
    for (const auto part : {platform::RedOf, platform::GreenOf, platform::BlueOf})
      sum += (part(colour) - part(other)) * (part(colour) - part(other));
    return sum;
  };
  // Of equally near colours the first in the palette wins. The palette must not be empty, which
  // BitmapToDib sees to. The largest sum, 3 times 255 squared, fits an int.
  return int(std::ranges::min_element(palette, {}, distance) - palette.begin());
}

std::vector<int> IndicesOfRow(const platform::Bitmap& bitmap, int y, std::span<const Rgb> palette) {
  std::vector<int> indices;
  std::optional<Rgb> last;
  int index = 0;
  for (int x = 0; x < bitmap.size().width; ++x) {
    // The palette is searched only when the colour differs from the pixel before, which spares
    // most of the work in even areas.
    if (const Rgb colour = bitmap.pixel({x, y}); colour != last)
      index = NearestIndex(palette, last.emplace(colour));
    indices.push_back(index);
  }
  return indices;
}

// The leftmost pixel lies in the highest bits.
std::string PlainRow(std::span<const int> indices, int bits) {
  std::string row(platform::DibRowBytes(int(indices.size()), bits), '\0');
  for (int at = 0; const int index : indices) {
    // With 4 bits, the indices 1 and 2 are shifted by 4 and by 0 and give the byte 0x12. The
    // depths 1, 4 and 8 divide a byte evenly, so no index crosses into the next one; an index too
    // large for its bits would spoil its neighbour.
    row[at / kBitsInByte] |= char(index << (kBitsInByte - bits - at % kBitsInByte));
    at += bits;
  }
  return row;
}

// Pairs of a count and a byte full of the index. The count 0 ends the row, or the whole image.
std::string RowOfRuns(std::span<const int> indices, int bits, bool isLast) {
  std::string row;
  while (!indices.empty()) {
    const int index = indices.front();
    size_t count = 1;
    while (count < std::min<size_t>(indices.size(), UINT8_MAX) && indices[count] == index) ++count;
    // With 4 bits the index fills both halves of the byte, with 8 bits the shift is 0. A row of
    // 300 pixels of index 3 at 4 bits becomes 255, 0x33, 45, 0x33 and then the end mark, since a
    // count has one byte.
    row += {char(count), char(index << (kBitsInByte - bits) | index)};
    indices = indices.subspan(count);
  }
  return row + '\0' + char(isLast);
}

}  // namespace

std::optional<std::string> BitmapToDib(const platform::Bitmap& bitmap, DibCompression compression,
                                       int bits, std::span<const Rgb> palette) {
  // Comes before the check of the compression, so 0 bits together with runs is refused: a bitmap's
  // own depth is 1, 24 or 32.
  if (bits == 0) bits = BitsOf(bitmap);
  if (!bitmap.valid() || bitmap.bounds().empty() || !Suits(compression, bits)) return std::nullopt;
  if (IsDirect(bits)) return platform::DibFromBitmap(bitmap, bits);
  if (!IsIndexed(bits)) return std::nullopt;
  if (palette.empty()) palette = kStockPalette;
  // Keeps every index within its bits. One bit leaves black and white of the stock palette, four
  // bits its first sixteen colours.
  palette = palette.first(std::min(palette.size(), size_t{1} << bits));

  std::string image;
  // The rows of such an image are stored bottom first, so the top row, y 0, is the last one and
  // closes the runs.
  for (int y = bitmap.size().height - 1; y >= 0; --y) {
    const std::vector<int> indices = IndicesOfRow(bitmap, y, palette);
    image += compression == DibCompression::None ? PlainRow(indices, bits)
                                                 : RowOfRuns(indices, bits, y == 0);
  }
  const std::string header =
      platform::DibHeader(bitmap.size(), bits, image.size(), uint32_t(compression));
  std::string table;
  for (const Rgb colour : palette)
    table += {char(platform::BlueOf(colour)), char(platform::GreenOf(colour)),
              char(platform::RedOf(colour)), 0};
  // Fills up with zeros, or cuts, to the length a reader will work out from the header; otherwise
  // the pixels would not start where it looks for them.
  table.resize(DibColorTableSize(header));
  return header + table + image;
}

size_t DibColorCount(std::string_view header) {
  const bool core = IsCoreHeader(header);
  // A count in the header goes before the depth. When it is 0, 4 bits mean 16 colours, and direct
  // depths have no table.
  if (const size_t used = core ? 0 : FieldAt<uint32_t>(header, kUsedColoursAt)) return used;
  const int bits = FieldAt<uint16_t>(header, core ? kCoreBitsAt : kBitsAt);
  return IsIndexed(bits) ? size_t{1} << bits : 0;
}

size_t DibColorTableSize(std::string_view header) {
  constexpr size_t kColourBytes = 3;
  return DibColorCount(header) * (IsCoreHeader(header) ? kColourBytes : kColourBytes + 1);
}
