/*
 * Fills the black entries in the middle of a system palette with a colour cube followed by a gray
 * ramp, leaving ten entries at each end alone.
 */
#include "portable/ui/ports/color_table.h"

namespace {

constexpr size_t kSystemEntries = 10;  // at each end
constexpr size_t kLevels = 6;
constexpr size_t kCubeEntries = kLevels * kLevels * kLevels;
// 256 - 20 - 216 leaves 20 grays.
constexpr size_t kGrayEntries = ColorPalette{}.size() - 2 * kSystemEntries - kCubeEntries;

// A colour cube, then grays.
PortColor ProgramColor(size_t index) {
  const auto level = [](size_t step, size_t steps) { return uint8_t(step * UINT8_MAX / steps); };
  if (index >= kCubeEntries) {
    // Steps 1 to 20 of 21 give 12 to 242, so black and white, which the cube has, don't recur.
    const uint8_t gray = level(index - kCubeEntries + 1, kGrayEntries + 1);
    return {gray, gray, gray};
  }
  return {level(index / kLevels / kLevels, kLevels - 1),
          level(index / kLevels % kLevels, kLevels - 1), level(index % kLevels, kLevels - 1)};
}

}  // namespace

ColorPalette CreateProgramPalette(const ColorPalette& systemPalette) {
  ColorPalette palette = systemPalette;
  for (size_t i = kSystemEntries; i < palette.size() - kSystemEntries; ++i)
    if (palette[i].rgb() == platform::kBlack) palette[i] = ProgramColor(i - kSystemEntries);
  return palette;
}
