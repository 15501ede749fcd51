// What the library knows about the screen: its measures and the system's colours.
#pragma once

#include <algorithm>

#include "platform/desktop/application.h"
#include "portable/ui/ports/port_color.h"

// A scale counts the sixteenths of a device unit in one point.
inline constexpr int kPointScale = 16;  // one unit a point

constexpr int ScaleOfResolution(int dpi) { return (2 * dpi + 4) / 9; }
constexpr int PointsToUnits(int points, int scale) {
  return (points * scale + kPointScale / 2) / kPointScale;
}
constexpr int UnitsPerPoint(int scale) { return std::max(1, PointsToUnits(1, scale)); }

enum class ColorClass { Monochrome = 2, FewColors = 4, Palette = 32, TrueColor = 255 };

// Screens report their physical size unreliably, so the physical measures equal the logical ones.
struct DisplayMetrics {
  int bitsPerPixel = 24;
  int planes = 1;
  ColorClass colorClass = ColorClass::TrueColor;
  int logDpi = platform::kDisplayDpi;
  int physDpi = platform::kDisplayDpi;
  int logScale = ScaleOfResolution(platform::kDisplayDpi);
  int physScale = logScale;  // the scale of every port on the screen
  int physPoint = UnitsPerPoint(physScale);
  int screenWidth = 0;
  int screenHeight = 0;
  int pictureDpi = platform::kDisplayDpi;
};

// All but the screen's size and depth are right even before oMeasureDisplay.
extern DisplayMetrics gDisplayMetrics;
void oMeasureDisplay();

using platform::SysColor;

// Takes the copies that oSystemColor answers with, if that has not happened yet or the theme
// changed.
void oCopySystemColors();
PortColor oSystemColor(SysColor which);

// Drawing's share of the library's start-up (colours, display, fonts) and of its shutdown.
void oInitDrawing();
void oShutdownDrawing();
