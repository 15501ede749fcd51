// The toolkit's start-up, and what it knows about the display.
#pragma once

#include "platform/types.h"

namespace platform {

// Starts the toolkit on the first call, without a screen when there is no display. Whatever in
// this layer needs the toolkit calls it, so a program or test never has to.
void EnsureApplication();

// Whether windows would appear on a real screen.
bool HasDisplay();

// The program lays out for this resolution on every screen.
inline constexpr int kDisplayDpi = 96;

// Image pixels for each pixel of the program, in each direction: the densest screen's ratio,
// rounded up.
int PixelRatio();

struct DisplayInfo {
  Size pixels;
  int bitsPerPixel = 0;
  int dpi = kDisplayDpi;
};
DisplayInfo Display();

enum class SysColor {
  DarkShadow,
  Light,
  ActiveBorder,
  ActiveCaption,
  AppWorkspace,
  Background,
  ButtonFace,
  ButtonHighlight,
  ButtonShadow,
  ButtonText,
  CaptionText,
  GradientActiveCaption,
  GradientInactiveCaption,
  GrayText,
  Highlight,
  HighlightText,
  HotLight,
  InactiveBorder,
  InactiveCaption,
  InactiveCaptionText,
  InfoBackground,
  InfoText,
  Menu,
  MenuText,
  ScrollBar,
  Window,
  WindowFrame,
  WindowText,
};
inline constexpr int kSysColorCount = int(SysColor::WindowText) + 1;

Rgb ColorOf(SysColor which);

}  // namespace platform
