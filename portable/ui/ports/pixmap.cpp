/*
 * Implements an offscreen bitmap that is drawn on like a port, and converts its pixels to and from
 * other forms: six-bit text, four-byte pixels and hexadecimal rows. The conversions walk the
 * bitmap from the top row down, using the port's own width and height. Resource images are made on
 * request: a registered recipe is looked up by its id and draws on a new pixmap that has first
 * been filled with the paper colour.
 */
#include "portable/ui/ports/pixmap.h"

#include <map>

#include "portable/runtime/error.h"

namespace {

using platform::Bitmap;
using platform::Rgb;

constexpr int kPixelsInByte = 8;
constexpr int kPixelsInCharacter = 6;
constexpr char kAllWhite = ' ';
constexpr int kScreenPixMapLimit = 4096;

int BytesInRow(int width) { return (width + kPixelsInByte - 1) / kPixelsInByte; }

// Rows are padded to whole bytes first and then to whole characters: a width of 10 takes 2 bytes,
// and their 16 bits take 3 characters.
int CharactersInRow(int width) {
  return (BytesInRow(width) * kPixelsInByte + kPixelsInCharacter - 1) / kPixelsInCharacter;
}

bool IsDark(const Bitmap& bitmap, int x, int y) { return bitmap.pixel({x, y}) != platform::kWhite; }

void AppendHex(std::string& text, int byte) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  text += kDigits[byte >> 4 & 0xF];
  text += kDigits[byte & 0xF];
}

platform::Size SizeOf(const BoxRect& box) {
  const auto side = [](int64_t from, int64_t to) {
    // The difference is taken in 64 bits, so that edges far apart cannot overflow. An inverted box
    // gives -1, which keeps it apart from an empty one.
    return int(std::clamp<int64_t>(to - from, -1, INT32_MAX));
  };
  return {side(box.left, box.right), side(box.top, box.bottom)};
}

// Built on first use, so that static initialisers in other files can register recipes in whatever
// order they run.
std::map<int, ImageRecipe>& Recipes() {
  static std::map<int, ImageRecipe> recipes;
  return recipes;
}

}  // namespace

oPixMap::oPixMap(const BoxRect& box, int portScale, PixelKind kind)
    : oNativePort(portScale), bitmap_(SizeOf(box), kind) {
  if (!bitmap_.valid()) oRaiseError(Message::AllocationTooLarge);
  setArea(box);
  // The bounds stay where setArea has just put them; the call is there to set the origin to minus
  // the box's corner.
  relocate(box.left, box.top);
}

bool oPixMap::isBoxVisible(int x, int y, platform::Size size) const {
  return x >= bounds.left && x + size.width <= bounds.right && y >= bounds.top &&
         y + size.height <= bounds.bottom;
}

bool oPixMap::allocateScreenBitmap() {
  bitmap_ = Bitmap({width, height});
  return bitmap_.valid();
}

size_t oPixMap::monochromeLength(platform::Size size) {
  return size_t(CharactersInRow(size.width)) * size.height;
}

std::string oPixMap::toMonochromeBits() const {
  const size_t rowLength = CharactersInRow(width);
  // A space stands for six white pixels, and the leftmost pixel is the lowest bit. Dark pixels 0
  // and 2 add 1 + 4 to the space's code 32, which gives '%'. Adding can stand for setting a bit
  // because each pixel is visited once.
  std::string text(rowLength * height, kAllWhite);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      if (IsDark(bitmap_, x, y))
        text[y * rowLength + x / kPixelsInCharacter] += char(1 << x % kPixelsInCharacter);
  return text;
}

// The text holds no dimensions, so the pixmap must already have the row length with which the text
// was written.
void oPixMap::fromMonochromeBits(std::string_view text) {
  const size_t rowLength = CharactersInRow(width);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const size_t index = y * rowLength + x / kPixelsInCharacter;
      const int group = index < text.size() ? text[index] - kAllWhite : 0;
      const bool dark = group >> x % kPixelsInCharacter & 1;
      bitmap_.setPixel({x, y}, dark ? platform::kBlack : platform::kWhite);
    }
  }
}

std::vector<uint8_t> oPixMap::readPixels() const {
  std::vector<uint8_t> pixels(size_t(width) * height * kPixelBytes);
  uint8_t* next = pixels.data();
  for (int y = 0; y < height; ++y) {
    const std::span<const uint8_t> bgr = bitmap_.row(y);
    for (int x = 0; x < width; ++x, next += kPixelBytes) {
      const Rgb color = bgr.empty() ? bitmap_.pixel({x, y})
                                    : platform::MakeRgb(bgr[3 * x + 2], bgr[3 * x + 1], bgr[3 * x]);
      next[1] = uint8_t(platform::RedOf(color));
      next[2] = uint8_t(platform::GreenOf(color));
      next[3] = uint8_t(platform::BlueOf(color));
    }
  }
  return pixels;
}

void oPixMap::writePixels(std::span<const uint8_t> pixels) {
  for (int y = 0; y < height; ++y) {
    const std::span<uint8_t> bgr = bitmap_.row(y);
    // Stops when fewer than four bytes are left; the remaining pixels keep their colours.
    for (int x = 0; x < width && pixels.size() >= kPixelBytes; ++x) {
      if (bgr.empty())
        bitmap_.setPixel({x, y}, platform::MakeRgb(pixels[1], pixels[2], pixels[3]));
      else
        std::reverse_copy(&pixels[1], &pixels[1] + 3, &bgr[3 * x]);
      pixels = pixels.subspan(kPixelBytes);
    }
  }
}

std::vector<std::string> oPixMap::hexRows(bool invert) const {
  std::vector<std::string> rows(height);
  for (int y = 0; y < height; ++y) {
    if (pixelKind() == PixelKind::Mono) {
      for (int first = 0; first < width; first += kPixelsInByte) {
        int byte = 0;
        for (int x = first; x < first + kPixelsInByte; ++x)
          byte = byte << 1 | IsDark(bitmap_, x, y);
        // The leftmost pixel is the highest bit. A byte of 80 comes out inverted as 7F, because
        // AppendHex masks away the upper bits that ~ sets.
        AppendHex(rows[y], invert ? ~byte : byte);
      }
    } else {
      for (int x = 0; x < width; ++x) {
        const PortColor color = PortColor::of(bitmap_.pixel({x, y}));
        for (const int byte : {color.red, color.green, color.blue}) AppendHex(rows[y], byte);
      }
    }
  }
  return rows;
}

std::unique_ptr<oPixMap> NewPixMap(const BoxRect& box, int scale, PixelKind kind) {
  return std::make_unique<oPixMap>(box, scale, kind);
}

std::unique_ptr<oPixMap> TryNewScreenPixMap(const BoxRect& box) {
  const platform::Size size = SizeOf(box);
  std::unique_ptr<oPixMap> pixMap;
  if (size.width < kScreenPixMapLimit && size.height < kScreenPixMapLimit)
    oCatchError([&] { pixMap = NewPixMap(box, gDisplayMetrics.physScale, PixelKind::Screen); });
  return pixMap;
}

std::unique_ptr<oPixMap> RotatePixMap(const oPixMap& pixMap, int angle) {
  BoxRect turned{0, 0, pixMap.width, pixMap.height};
  RotateBox(angle, turned);
  auto result = NewPixMap({0, 0, turned.width(), turned.height()}, gDisplayMetrics.physScale,
                          pixMap.pixelKind());
  for (int y = 0; y < pixMap.height; ++y) {
    for (int x = 0; x < pixMap.width; ++x) {
      // The pixel is turned as a box of one unit, since its top left corner may become another
      // corner. Under a turn that takes (x, y) to (-y, x), the first pixel spans -1 to 0, so its
      // left is -1, where the point alone would give 0. Subtracting the corner of the turned whole
      // brings the result back to start at 0.
      BoxRect pixel{x, y, x + 1, y + 1};
      RotateBox(angle, pixel);
      result->bitmap().setPixel({pixel.left - turned.left, pixel.top - turned.top},
                                pixMap.bitmap().pixel({x, y}));
    }
  }
  return result;
}

void RegisterResourceImage(int id, ImageRecipe recipe) { Recipes()[id] = std::move(recipe); }

platform::Size ResourceImageSize(int id) {
  const auto found = Recipes().find(id);
  return found == Recipes().end() ? platform::Size{} : found->second.size;
}

std::unique_ptr<oPixMap> RenderResourceImage(int id, PixelKind kind, const PortColor& paper) {
  const auto found = Recipes().find(id);
  if (found == Recipes().end()) return nullptr;
  const auto& [size, draw] = found->second;
  auto image = NewPixMap({0, 0, size.width, size.height}, gDisplayMetrics.physScale, kind);
  // The paper must be set before eraseRect, which fills with the background.
  image->background = paper;
  image->eraseRect(image->bounds);
  draw(*image);
  return image;
}
