#include "graphs/plots/labels.h"

#include <algorithm>
#include <cfloat>
#include <charconv>
#include <cmath>
#include <vector>

#include "graphs/graph_view.h"
#include "view/layout/metrics.h"

namespace {

constexpr char kInfinitySign = '\xB0';
constexpr int kGroup = 3;

std::string Printed(double value, int digits) {
  constexpr int kMostDigits = 17;
  char text[2 * kMostDigits];
  return {text, std::to_chars(text, std::end(text), value, std::chars_format::general,
                              std::clamp(digits, 1, kMostDigits))
                    .ptr};
}

struct Run {
  std::string text;
  FontId font;
  int rise;
};

// The signs come from the symbol font, as in formulas.
void AppendRuns(std::string_view text, int level, int rise, std::vector<Run>& runs) {
  constexpr char kSymbolTimes = '\xB4', kSymbolInfinity = '\xA5';
  for (const char character : text) {
    const char sign = character == '-'             ? '-'
                      : character == 'x'           ? kSymbolTimes
                      : character == kInfinitySign ? kSymbolInfinity
                                                   : '\0';
    const FontId font = TermFont(sign ? FontRole::Symbol : FontRole::Text, level);
    if (runs.empty() || runs.back().font != font || runs.back().rise != rise)
      runs.push_back({"", font, rise});
    runs.back().text += sign ? sign : character;
  }
}

}  // namespace

std::string GroupDigits(std::string_view number) {
  const std::size_t end = std::min(number.find('e'), number.size());
  const std::size_t point = std::min(number.find('.'), end);
  const auto isDigit = [&](std::size_t i) { return number[i] >= '0' && number[i] <= '9'; };
  std::string grouped;
  for (std::size_t i = 0; i < number.size(); ++i) {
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
  if (std::abs(value) < DBL_MIN) return {"0"};

  const std::string text = Printed(value, digits);
  const std::size_t e = text.find('e');
  if (e == text.npos) return {GroupDigits(text)};
  const int exponent = std::stoi(text.substr(e + 1));
  if (exponent >= 0 && exponent < kDigitsWrittenOut)
    return {GroupDigits(Printed(value, exponent + 1))};
  return {GroupDigits(text.substr(0, e)) + "x10", std::to_string(exponent)};
}

BoxRect PlaceBoxAt(platform::Size size, FinePoint place, FinePoint alignment) {
  const auto start = [](double at, int length, double side, int low, int high) {
    const double wanted = at - length * (side + 1) / 2;
    const double inside = std::min<double>(wanted, high - gLineWeight - length);
    return static_cast<int>(std::lround(std::max<double>(inside, low + gLineWeight)));
  };
  const BoxRect& frame = gGraphView.frame;
  const int left = start(place.x, size.width, alignment.x, frame.left, frame.right);
  const int top = start(place.y, size.height, alignment.y, frame.top, frame.bottom);
  return {left, top, left + size.width, top + size.height};
}

bool ClaimLabelBox(const BoxRect& box) {
  BoxRect withGap = box;
  InsetBoxRect(withGap, -gLineWeight, 0);
  const auto isInTheWay = [&](const BoxRect& other) { return BoxRectsMeet(withGap, other); };
  if (std::ranges::any_of(gGraphView.labels, isInTheWay)) return false;
  gGraphView.labels.push_back(box);
  return true;
}

bool DrawNumberLabel(double value, FinePoint place, FinePoint alignment, int digits,
                     const PortColor& colour) {
  const NumberLabel label = FormatNumberLabel(value, digits);
  // In space the axes are foreshortened, and leave less room.
  const int level = gGraphView.is3D ? 1 : 0;
  const int rise = label.exponent.empty() ? 0 : TextSizeAt(level) / 3;
  std::vector<Run> runs;
  AppendRuns(label.text, level, 0, runs);
  AppendRuns(label.exponent, level + 1, rise, runs);

  const int margin = gLineWeight;
  platform::Size size{2 * margin, 3 * TextSizeAt(level) / 4 + rise / 2 + 2 * margin};
  for (const Run& run : runs) size.width += gDrawPort->stringWidth(run.text, run.font);
  const BoxRect box = PlaceBoxAt(size, place, alignment);
  if (!ClaimLabelBox(box)) return false;

  gDrawPort->eraseRect(box);
  for (int x = box.left + margin; const Run& run : runs) {
    gDrawPort->drawStringColored(run.text, run.font, x, box.bottom - 2 * margin - run.rise, colour);
    x += gDrawPort->stringWidth(run.text, run.font);
  }
  return true;
}
