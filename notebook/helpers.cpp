/*
 * Helpers that keep no state of their own: they compute a digit count or a colour, or work on the
 * button, port or key table handed to them.
 */
#include "notebook/helpers.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "notebook/notebook.h"
#include "portable/ui/menus.h"
#include "portable/ui/ports/port.h"

namespace {

constexpr int kHatchPoints = 8;
constexpr int kOtherColourItem = 21267;
constexpr int kFullByte = 255;

}  // namespace

int DigitsForRange(double step, double a, double b) {
  const double digits = std::floor(std::log10(std::max(std::abs(a), std::abs(b)))) -
                        std::floor(std::log10(std::abs(step)));
  // A zero step, or zero for both bounds, makes this infinite or NaN, which must not reach the
  // cast to int.
  if (!std::isfinite(digits)) return 1;
  return std::clamp(int(digits), 1, gEngineOptions->displayDigits);
}

PortColor ComplexPhaseColour(double x, double y, bool softer) {
  if (std::isnan(x) || std::isnan(y) || (x == 0 && y == 0)) return kPortWhite;
  // In sixths of a turn: a primary colour is full within one of its own place, and gone at two.
  const double hue = std::atan2(y, x) * 3 / std::numbers::pi;
  const auto primary = [&](double place) {
    // `remainder` takes the shorter way round the wheel. Hue 1 is 1 from red at 0 and from green
    // at 2, but 3 from blue at 4: full red and green, no blue.
    const double share = std::clamp(2 - std::abs(std::remainder(hue - place, 6)), 0.0, 1.0);
    const int byte = int(std::lround(share * kFullByte));
    return std::uint8_t(softer ? (byte + kFullByte) / 2 : byte);
  };
  return {primary(0), primary(2), primary(4)};
}

void SetColourButtonFromPortColor(const PortColor& colour, MenuButton& button) {
  const int item = oMenuCodeOfValue(PopupMenu::Color, PortColorToRGB(colour));
  InitMenuButtonByCode(button, PopupMenu::Color, item ? item : kOtherColourItem);
}

void DrawHatchOverRect(oGraphPort& port, const BoxRect& box) {
  const ScopedClip clip(port, box);
  // At least 1, or the loop below would never advance.
  const int spacing = std::max(1, kHatchPoints * port.scale / kPointScale);
  port.beginLineSimple(port.unitsPerPoint);
  // Starts one height further left, so that the slanted lines also fill the upper left corner; the
  // clip cuts off the rest.
  for (int x = box.left - box.height(); x < box.right; x += spacing) {
    port.moveTo(x, box.bottom);
    port.lineTo(x + box.height(), box.top);
  }
  port.endLine();
}

void ResetCharacterMap(std::span<int> keystrokeTable) {
  // Characters index the table directly, so it needs at least 256 entries.
  for (int character = ' '; character <= kFullByte; ++character)
    keystrokeTable[character] = Command::Key + character;
}
