/*
 * Turns numbers into label text, finds room for them in the graph's frame and draws them.
 * FormatNumberLabel gives a text and an exponent, NumberText splits these into runs of one font
 * and height and measures them, PlaceBoxAt makes a box of a size, and ClaimLabelBox enters a box
 * in gGraphView.labels if nothing is in the way. Widths are measured through gDrawPort both when a
 * NumberText is made and when it is drawn, so the port must be the same for both.
 */
#include "graphs/plots/labels.h"

#include <algorithm>
#include <cfloat>
#include <charconv>
#include <cmath>
#include <vector>

#include "graphs/graph_drawing.h"
#include "graphs/graph_view.h"
#include "graphs/handling/frame_controls.h"
#include "view/layout/icons.h"
#include "view/layout/metrics.h"

namespace {

// Carries infinity through the label's text; appendRuns exchanges it for the symbol font's code.
constexpr char kInfinitySign = '\xB0';
constexpr int kGroup = 3;

std::string Printed(double value, int digits) {
  constexpr int kMostDigits = 17;
  // The longest result, such as -1.2345678901234567e-308, takes 24 of these 34 characters.
  // to_chars writes no closing zero, so its end pointer bounds the string.
  char text[2 * kMostDigits];
  return {text, std::to_chars(text, std::end(text), value, std::chars_format::general,
                              std::clamp(digits, 1, kMostDigits))
                    .ptr};
}

bool MeetsControl(const BoxRect& box) {
  using enum GraphControl;
  const auto meets = [&](GraphControl control) {
    return BoxRectsMeet(box, GraphControlBox(control));
  };
  // While an export runs, the controls block no label.
  return !graphExportRunning && AreIconsShown(true) &&
         std::ranges::any_of(std::array{Icon, Strip, Size, Orientation}, meets);
}

}  // namespace

std::string GroupDigits(std::string_view number) {
  const std::size_t end = std::min(number.find('e'), number.size());
  const std::size_t point = std::min(number.find('.'), end);
  const auto isDigit = [&](std::size_t i) { return number[i] >= '0' && number[i] <= '9'; };
  std::string grouped;
  for (std::size_t i = 0; i < number.size(); ++i) {
    // 12345.6789 becomes 12 345.678 9. Asking for a digit on both sides keeps blanks away from the
    // sign and the point, and the exponent is copied unchanged.
    const std::size_t fromPoint = i < point ? point - i : i - point - 1;
    if (i > 0 && i < end && isDigit(i - 1) && isDigit(i) && fromPoint % kGroup == 0) grouped += ' ';
    grouped += number[i];
  }
  return grouped;
}

NumberLabel FormatNumberLabel(double value, int digits) {
  constexpr int kDigitsWrittenOut = 5;
  if (std::isnan(value)) return {"?"};
  if (std::isinf(value)) return {{kInfinitySign}};
  // Zero and values too small for a normal double are both written as 0.
  if (std::abs(value) < DBL_MIN) return {"0"};

  const std::string text = Printed(value, digits);
  const std::size_t e = text.find('e');
  if (e == text.npos) return {GroupDigits(text)};
  const int exponent = std::stoi(text.substr(e + 1));
  // With three digits, 12345 prints as 1.23e+04; its exponent 4 is below five, so it is printed
  // again with five digits and becomes 12 345. 1234567 stays 1.23x10 with the exponent 6.
  if (exponent >= 0 && exponent < kDigitsWrittenOut)
    return {GroupDigits(Printed(value, exponent + 1))};
  return {GroupDigits(text.substr(0, e)) + "x10", std::to_string(exponent)};
}

BoxRect PlaceBoxAt(platform::Size size, FinePoint place, FinePoint alignment, const BoxRect& room) {
  const auto start = [](double at, int length, double side, int low, int high) {
    // With length 20 at place 100, the sides -1, 0 and 1 start the box at 100, 90 and 80.
    const double wanted = at - length * (side + 1) / 2;
    const double inside = std::min<double>(wanted, high - gLineWeight - length);
    // The low edge is applied last, so a box longer than the room starts at the left or top and
    // runs out at the other end.
    return static_cast<int>(std::lround(std::max<double>(inside, low + gLineWeight)));
  };
  const int left = start(place.x, size.width, alignment.x, room.left, room.right);
  const int top = start(place.y, size.height, alignment.y, room.top, room.bottom);
  return {left, top, left + size.width, top + size.height};
}

// The gap widens the box only sideways. The list keeps the box without its gap, and a refused box
// leaves the list as it was, so earlier claims win.
bool ClaimLabelBox(const BoxRect& box) {
  BoxRect withGap = box;
  InsetBoxRect(withGap, -3 * gLineWeight, 0);
  const auto isInTheWay = [&](const BoxRect& other) { return BoxRectsMeet(withGap, other); };
  if (std::ranges::any_of(gGraphView.labels, isInTheWay) || MeetsControl(box)) return false;
  gGraphView.labels.push_back(box);
  return true;
}

NumberText::NumberText(double value, int digits, int level) {
  const NumberLabel label = FormatNumberLabel(value, digits);
  const int rise = label.exponent.empty() ? 0 : TextSizeAt(level) / 3;
  appendRuns(label.text, level, 0);
  appendRuns(label.exponent, level + 1, rise);
  const int margins = 2 * gLineWeight;
  // At text size 12 and line weight 1 an exponent rises by 4 and the box is 13 high, against 11
  // without one.
  size_ = {margins, 3 * TextSizeAt(level) / 4 + rise / 2 + margins};
  for (const Run& run : runs_) size_.width += gDrawPort->stringWidth(run.text, run.font);
}

// The signs come from the symbol font, as in formulas.
void NumberText::appendRuns(std::string_view text, int level, int rise) {
  constexpr char kSymbolTimes = '\xB4', kSymbolInfinity = '\xA5';
  for (const char character : text) {
    const char sign = character == '-'             ? '-'
                      : character == 'x'           ? kSymbolTimes
                      : character == kInfinitySign ? kSymbolInfinity
                                                   : '\0';
    const FontId font = TermFont(sign ? FontRole::Symbol : FontRole::Text, level);
    // Neighbours of the same font and rise share a run, so that -12x10 needs four.
    if (runs_.empty() || runs_.back().font != font || runs_.back().rise != rise)
      runs_.push_back({"", font, rise});
    runs_.back().text += sign ? sign : character;
  }
}

void NumberText::drawRuns(int left, int bottom, const PortColor& colour) const {
  for (int x = left + gLineWeight; const Run& run : runs_) {
    gDrawPort->drawStringColored(run.text, run.font, x, bottom - 2 * gLineWeight - run.rise,
                                 colour);
    x += gDrawPort->stringWidth(run.text, run.font);
  }
}

void NumberText::draw(const BoxRect& box, const PortColor& colour) const {
  gDrawPort->eraseRect(box);
  drawRuns(box.left, box.bottom, colour);
}

void NumberText::drawOutlined(const BoxRect& box, const PortColor& colour) const {
  // Nine copies in the background colour make the rim. They must all come before the coloured
  // text, or they would cut into it.
  for (const int dx : {-gLineWeight, 0, gLineWeight})
    for (const int dy : {-gLineWeight, 0, gLineWeight})
      drawRuns(box.left + dx, box.bottom + dy, gDrawPort->background);
  drawRuns(box.left, box.bottom, colour);
}
