/*
 * Converts port colours to and from a notebook's integer and a single byte, and gives a direction
 * in the plane its hue. Of the two compact forms, only the integer keeps the absence of a colour.
 */
#include "portable/ui/ports/port_color.h"

#include <algorithm>
#include <cmath>
#include <numbers>

void SetPortColorRGB(PortColor& color, int value) {
  color = {uint8_t(value >> 16), uint8_t(value >> 8), uint8_t(value),
           value == kNoColorValue ? uint8_t{0} : PortColor::kSet};
}

int PortColorToRGB(const PortColor& color) {
  return color.set ? color.red << 16 | color.green << 8 | color.blue : kNoColorValue;
}

PortColor Color332ToRGB(uint8_t index) {
  constexpr uint8_t kThreeBits[] = {0, 36, 73, 109, 145, 182, 218, 255};
  constexpr uint8_t kTwoBits[] = {0, 73, 182, 255};
  return {kThreeBits[index >> 5], kThreeBits[index >> 2 & 0b111], kTwoBits[index & 0b11]};
}

// Each level of the tables above falls back into its own step, as 109 >> 5 is 3 again, so a byte
// survives the trip to RGB and back.
uint8_t RGBToColor332(const PortColor& color) {
  return uint8_t((color.red >> 5) << 5 | (color.green >> 5) << 2 | color.blue >> 6);
}

PortColor ComplexPhaseColour(double x, double y, bool softer) {
  constexpr int kFullByte = 255;
  if (std::isnan(x) || std::isnan(y) || (x == 0 && y == 0)) return kPortWhite;
  // In sixths of a turn: a primary colour is full within one of its own place, and gone at two.
  const double hue = std::atan2(y, x) * 3 / std::numbers::pi;
  const auto primary = [&](double place) {
    // The remainder wraps the distance round the wheel. Straight left, hue is 3: red is 3 away and
    // gone, green and blue are 1 away and full, which makes cyan.
    const double share = std::clamp(2 - std::abs(std::remainder(hue - place, 6)), 0.0, 1.0);
    const int byte = int(std::lround(share * kFullByte));
    return std::uint8_t(softer ? (byte + kFullByte) / 2 : byte);
  };
  return {primary(0), primary(2), primary(4)};
}
