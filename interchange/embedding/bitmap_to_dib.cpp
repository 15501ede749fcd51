#include "interchange/embedding/bitmap_to_dib.h"

#include <algorithm>
#include <vector>

#include "interchange/com/bytes.h"

namespace {

using platform::Rgb;

constexpr uint32_t kCoreHeaderSize = 12;
constexpr uint32_t kHeaderSize = 40;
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

template <class Number>
Number FieldAt(std::string_view header, size_t offset) {
  header.remove_prefix(std::min(offset, header.size()));
  return TakeLowFirst<Number>(header);
}

bool IsCoreHeader(std::string_view header) {
  return FieldAt<uint32_t>(header, 0) == kCoreHeaderSize;
}

std::string Header(platform::Size size, int bits, size_t imageBytes) {
  constexpr uint16_t kPlanes = 1;
  constexpr uint32_t kUncompressed = 0;
  std::string header = LowFirst(kHeaderSize) + LowFirst(size.width) + LowFirst(size.height) +
                       LowFirst(kPlanes) + LowFirst(uint16_t(bits)) + LowFirst(kUncompressed) +
                       LowFirst(uint32_t(imageBytes));
  header.resize(kHeaderSize);
  return header;
}

int NearestIndex(std::span<const Rgb> palette, Rgb colour) {
  const auto distance = [colour](Rgb other) {
    int sum = 0;
    for (const auto part : {platform::RedOf, platform::GreenOf, platform::BlueOf})
      sum += (part(colour) - part(other)) * (part(colour) - part(other));
    return sum;
  };
  return int(std::ranges::min_element(palette, {}, distance) - palette.begin());
}

// The leftmost pixel lies in the highest bits, and a row is whole words of 32 bits.
std::string Row(const platform::Bitmap& bitmap, int y, int bits, std::span<const Rgb> palette) {
  const int width = bitmap.size().width;
  std::string row((size_t(width) * bits + 31) / 32 * 4, '\0');
  std::optional<Rgb> last;
  int index = 0;
  for (int x = 0; x < width; ++x) {
    if (const Rgb colour = bitmap.pixel({x, y}); colour != last)
      index = NearestIndex(palette, last.emplace(colour));
    row[x * bits / kBitsInByte] |= char(index << (kBitsInByte - bits - x * bits % kBitsInByte));
  }
  return row;
}

}  // namespace

std::optional<std::string> BitmapToDib(const platform::Bitmap& bitmap, int bits,
                                       std::span<const Rgb> palette) {
  if (!bitmap.valid() || bitmap.bounds().empty() || !IsIndexed(bits)) return std::nullopt;
  if (palette.empty()) palette = kStockPalette;
  palette = palette.first(std::min(palette.size(), size_t{1} << bits));

  std::string image;
  for (int y = bitmap.size().height - 1; y >= 0; --y) image += Row(bitmap, y, bits, palette);
  const std::string header = Header(bitmap.size(), bits, image.size());
  std::string table;
  for (const Rgb colour : palette)
    table += {char(platform::BlueOf(colour)), char(platform::GreenOf(colour)),
              char(platform::RedOf(colour)), 0};
  table.resize(DibColorTableSize(header));
  return header + table + image;
}

size_t DibColorCount(std::string_view header) {
  const bool core = IsCoreHeader(header);
  if (const size_t used = core ? 0 : FieldAt<uint32_t>(header, kUsedColoursAt)) return used;
  const int bits = FieldAt<uint16_t>(header, core ? kCoreBitsAt : kBitsAt);
  return IsIndexed(bits) ? size_t{1} << bits : 0;
}

size_t DibColorTableSize(std::string_view header) {
  constexpr size_t kColourBytes = 3;
  return DibColorCount(header) * (IsCoreHeader(header) ? kColourBytes : kColourBytes + 1);
}
