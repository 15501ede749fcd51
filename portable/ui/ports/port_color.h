// The colours that ports draw with.
#pragma once

#include <cstdint>

#include "platform/types.h"

struct PortColor {
  static constexpr uint8_t kSet = 255;

  uint8_t red = 0;
  uint8_t green = 0;
  uint8_t blue = 0;
  uint8_t set = kSet;  // 0 for "no colour"

  static constexpr PortColor of(platform::Rgb rgb) {
    return {uint8_t(platform::RedOf(rgb)), uint8_t(platform::GreenOf(rgb)),
            uint8_t(platform::BlueOf(rgb))};
  }
  constexpr platform::Rgb rgb() const { return platform::MakeRgb(red, green, blue); }

  friend constexpr bool operator==(const PortColor&, const PortColor&) = default;
};

inline constexpr PortColor kPortBlack{0, 0, 0};
inline constexpr PortColor kPortWhite{255, 255, 255};
// Of the pictures in dialogs.
inline constexpr PortColor kProgramBlue{40, 90, 170};

// Notebooks keep a colour as 0xRRGGBB, or as kNoColorValue.
inline constexpr int kNoColorValue = -1;
void SetPortColorRGB(PortColor& color, int value);
int PortColorToRGB(const PortColor& color);

// One byte for a colour: three bits of red, three of green, two of blue.
PortColor Color332ToRGB(uint8_t index);
uint8_t RGBToColor332(const PortColor& color);

// The direction of (x, y) on a colour wheel that has red at the right.
PortColor ComplexPhaseColour(double x, double y, bool softer);
