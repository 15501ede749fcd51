/*
 * Keeps the screen's measures and a snapshot of the system colours in globals, and starts and
 * stops the drawing services. The snapshot is taken at start-up or at the first question for a
 * colour, and stays as it is until oCopySystemColors runs again.
 */
#include "portable/ui/ports/display.h"

#include <array>
#include <optional>

#include "portable/ui/ports/fonts.h"
#include "portable/ui/ports/pix_cache.h"

DisplayMetrics gDisplayMetrics;

namespace {

std::optional<std::array<PortColor, platform::kSysColorCount>> gSystemColors;

ColorClass ClassOfDepth(int bits) {
  if (bits < 2) return ColorClass::Monochrome;
  if (bits <= 4) return ColorClass::FewColors;
  return bits <= 8 ? ColorClass::Palette : ColorClass::TrueColor;
}

}  // namespace

void oMeasureDisplay() {
  const platform::DisplayInfo display = platform::Display();
  DisplayMetrics& m = gDisplayMetrics;
  m.bitsPerPixel = display.bitsPerPixel;
  m.colorClass = ClassOfDepth(m.bitsPerPixel * m.planes);
  m.logDpi = m.physDpi = m.pictureDpi = display.dpi;
  // At 96 dpi the scale is (192 + 4) / 9 = 21. Below 72 dpi it is held at 16, so a point never
  // gets less than one unit.
  m.logScale = m.physScale = std::max(kPointScale, ScaleOfResolution(display.dpi));
  m.physPoint = UnitsPerPoint(m.physScale);
  m.screenWidth = display.pixels.width;
  m.screenHeight = display.pixels.height;
}

void oCopySystemColors() {
  gSystemColors.emplace();
  for (int i = 0; i < platform::kSysColorCount; ++i)
    (*gSystemColors)[i] = PortColor::of(platform::ColorOf(SysColor(i)));
}

PortColor oSystemColor(SysColor which) {
  if (!gSystemColors) oCopySystemColors();
  return (*gSystemColors)[size_t(which)];
}

void oInitDrawing() {
  oCopySystemColors();
  oMeasureDisplay();
  BuildFontList();
  InitFontCache();
}

void oShutdownDrawing() {
  PixCacheClearAll();
  ReleaseDeviceFonts();
}
