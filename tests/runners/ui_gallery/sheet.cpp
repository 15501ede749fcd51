/*
 * Draws a fixed sheet of text, lines, shapes, signs and pixel maps on whatever port it is given.
 * DrawSheet wraps the port in a Sheet and calls its sections from top to bottom, each with its own
 * vertical place. Sections think in points, and the small helpers at the end of the class turn
 * points into the port's units, so one layout serves every scale. SheetBox gives the matching
 * size, and SheetFonts lists the face and style combinations for a port that must know them
 * beforehand.
 */
#include "sheet.h"

#include <cmath>
#include <numbers>

#include "portable/ui/ports/pixmap.h"

namespace {

// All places are in points.
constexpr int kSheetWidth = 540;
constexpr int kSheetHeight = 520;
constexpr int kMargin = 12;

constexpr PortColor kRed{200, 30, 30};
constexpr PortColor kBlue{30, 70, 190};
constexpr PortColor kGreen{20, 140, 60};
constexpr PortColor kPale{255, 235, 170};

constexpr const char* kFaces[] = {"Times New Roman", "Arial", "Courier New", "Symbol"};

// The order gives the columns of families(): plain, italic, bold, bold italic, underlined. Five
// columns 104 points apart start at 12 and the last at 428, which leaves 112 points up to the
// sheet's right edge.
std::vector<FontId> StylesOf(const char* face) {
  return {FindFontForSpec({face}), FindFontForSpec({.face = face, .italic = true}),
          FindFontForSpec({.face = face, .bold = true}),
          FindFontForSpec({.face = face, .bold = true, .italic = true}),
          FindFontForSpec({.face = face, .underline = true})};
}

class Sheet {
 public:
  explicit Sheet(oGraphPort& port) : port_(port) {}

  // Here top is the first baseline, not an upper edge. From 24 the four faces stand on baselines
  // 24, 46, 68 and 90.
  void families(int top) {
    for (const char* face : kFaces) {
      int x = kMargin;
      for (const FontId font : StylesOf(face)) {
        boxedText("Wafer jig 42", font, x, top);
        x += 104;
      }
      top += 22;
    }
  }

  void prose(int top) {
    int x = kMargin;
    for (const int size : {7, 9, 12, 18, 24}) {
      port_.drawString("Caf\xE9 (x\xB2)", FindFontForSpec({kFaces[0], size}), at(x), at(top));
      // The step grows with the size to keep the samples apart: they start at 12, 57, 112, 182 and
      // 282, all on one baseline.
      x += 5 * size + 10;
    }
    const FontId symbols = FontIndexForStyleLetter('s');
    port_.drawString("abgdefjpqw GDLSW + - = \xB1 \xB4 \xD7 \xA3 \xB3 \xB9", symbols, at(kMargin),
                     at(top + 22));
    port_.drawString("\xA5 \xB6 \xD1 \xAE \xE1\xF1 \xE5 \xD5 \xF2 \xC0 \xC2 \xCE", symbols, at(300),
                     at(top + 22));
    DrawWrappedText(port_,
                    "\x93Mathematics is set as a good book sets it\x94 \x96 in lines that break "
                    "between words.\r\nA new paragraph begins where the text says so.",
                    FontIndexForStyleLetter('t'), box(kMargin, top + 32, 270, 60));
  }

  void lines(int top) {
    int x = kMargin;
    for (const int weight : {1, 2, 5}) {
      fan(x, top, at(weight), kPortBlack, Dash::Solid);
      x += 86;
    }
    // The loop has left x at 12 + 3 * 86 = 270, so the dotted fan starts there, the dashed one at
    // 356 and the dots at 450.
    fan(x, top, at(1), kRed, Dash::Dotted);
    fan(x + 86, top, at(1), kBlue, Dash::Dashed);
    port_.beginLine(at(8), kGreen);
    for (int i = 0; i < 4; ++i) port_.dotAt(at(x + 180 + 18 * i), at(top + 10 + 12 * i));
    port_.endLine();
  }

  void shapes(int top) {
    port_.fillRect(box(kMargin, top, 60, 44), kPale);
    port_.frameRect(box(kMargin, top, 60, 44), at(3), kBlue);
    // The weight 1 is one unit of the port, not one point, so this frame gets thinner on paper as
    // the scale gets finer; the frame above uses at(3) and keeps its weight.
    port_.frameRect(box(86, top, 60, 44), 1, kPortBlack, Dash::Dashed);
    port_.fillOval(box(160, top, 44, 44));
    port_.fillOval(box(214, top + 16, 12, 12));

    std::vector<BoxPoint> triangle{
        {at(240), at(top + 44)}, {at(270), at(top)}, {at(300), at(top + 44)}};
    port_.fillPolygon(triangle, &kPale, DrawMode::Normal, 1);
    petals(345, top + 22, 24);

    // The clip lasts until the end of the method, so anything drawn after it would be cut too. It
    // is 22 points high and the circle 44, so only the upper half shows.
    const ScopedClip clip(port_, box(390, top, 60, 22));
    port_.fillOval(box(398, top, 44, 44));
  }

  void signs(int top) {
    int x = kMargin;
    for (const int flags :
         {0, IntegralFlags::kRing, IntegralFlags::kRing | IntegralFlags::kArrow}) {
      port_.drawIntegralSigns(box(x, top, 16, 60), at(16), 1, flags, at(3));
      port_.drawIntegralSigns(box(x + 30, top, 16, 60), at(16), 2, flags, at(3));
      x += 84;
    }
    // A horizontal piece is 15 by 8 points and an upright one 8 by 15. The four upright pieces
    // follow each other in steps of 15 and the four horizontal ones run from 320 to 380, so each
    // set has to meet without gaps.
    const auto corner = [&](int left, int y, int which, bool horizontal) {
      port_.drawBrace(horizontal ? box(left, y, 15, 8) : box(left, y, 8, 15), at(3), which,
                      horizontal);
    };
    corner(285, top, 4, false);
    corner(280, top + 15, 2, false);
    corner(280, top + 30, 1, false);
    corner(285, top + 45, 3, false);
    corner(320, top + 22, 1, true);
    corner(335, top + 27, 3, true);
    corner(350, top + 27, 4, true);
    corner(365, top + 22, 2, true);
  }

  void pixMaps(int top) {
    constexpr int kSide = 16;
    const BoxRect area{0, 0, kSide, kSide};
    oPixMap colors(area, kPointScale, PixelKind::Bgr24);
    // Each pixel gets its own colour: 15 * 17 = 255, so both ramps use the full range and still
    // fit a byte. A swapped axis or channel shows at once.
    for (int y = 0; y < kSide; ++y)
      for (int x = 0; x < kSide; ++x)
        colors.fillRect({x, y, x + 1, y + 1}, {uint8_t(x * 17), uint8_t(y * 17), 160});
    port_.drawPixMapInBox(box(kMargin, top, 48, 48), colors);

    oPixMap letter(area, kPointScale, PixelKind::Mono);
    letter.frameRect(area, 1, kPortBlack);
    letter.drawString("F", FontIndexForStyleLetter('h'), 4, 12);
    port_.drawPixMapInBox(box(72, top, 48, 48), letter);
  }

 private:
  int at(int points) const { return PointsToUnits(points, port_.scale); }
  // Converts the far edges themselves, not the width and height, so boxes that touch in points
  // share the same edge after rounding.
  BoxRect box(int left, int top, int width, int height) const {
    return {at(left), at(top), at(left + width), at(top + height)};
  }

  // The pale ground must come before the text or it would cover it. It is the port's own measure
  // of the string, so text that sticks out shows that measuring and drawing disagree.
  void boxedText(std::string_view text, FontId font, int x, int baseline) {
    BoxRect measured = port_.stringBox(text, font);
    OffsetBoxRect(measured, at(x), at(baseline) - measured.descent);
    port_.fillRect(measured, kPale);
    port_.drawString(text, font, at(x), at(baseline));
  }

  // The weight is already in port units, while x and top are in points. Each line starts again
  // from the same corner because lineBy leaves the pen at the line's end.
  void fan(int x, int top, int weight, const PortColor& color, Dash dash) {
    port_.beginLine(weight, color, dash);
    for (const BoxPoint end : {BoxPoint{70, 0}, {70, 24}, {56, 56}, {18, 56}, {0, 56}}) {
      port_.moveTo(at(x), at(top));
      port_.lineBy(at(end.x), at(end.y));
    }
    port_.endLine();
  }

  // Loops that overlap in the middle, where only the non-zero rule leaves no hole.
  void petals(int centreX, int centreY, double radius) {
    constexpr int kPetals = 5;
    // Outline points are finer than port units by kOutlineUnit, so they are computed in floating
    // point and cut to integers only at the end.
    const double unit = double(port_.scale) / kPointScale * kOutlineUnit;
    // One turn is a fifth of the circle, clockwise from the top: point(0, 24) lies straight above
    // the centre, and y is subtracted because it grows downwards.
    const auto point = [&](double turns, double reach) {
      const double angle = 2 * std::numbers::pi * turns / kPetals;
      return BoxPoint{int((centreX + reach * std::sin(angle)) * unit),
                      int((centreY - reach * std::cos(angle)) * unit)};
    };
    std::vector<BoxPoint> path{point(0, radius)};
    // Steps of two over five tips visit 0, 2, 4, 1, 3 and return to 0, so the path crosses itself.
    // Each step adds three points, 1 + 5 * 3 = 16 in all.
    for (int i = 0; i < 2 * kPetals; i += 2)
      path.insert(path.end(),
                  {point(i + 0.5, radius / 2), point(i + 1.5, radius / 2), point(i + 2, radius)});
    port_.fillOutline(path, kRed);
  }

  oGraphPort& port_;
};

}  // namespace

BoxRect SheetBox(int scale) {
  return {0, 0, PointsToUnits(kSheetWidth, scale), PointsToUnits(kSheetHeight, scale)};
}

std::vector<FontId> SheetFonts() {
  std::vector<FontId> fonts;
  for (const char* face : kFaces) std::ranges::copy(StylesOf(face), std::back_inserter(fonts));
  return fonts;
}

// The first two numbers are baselines, the others upper edges. A section that grows must not reach
// the next one; the last ends at 452 + 48 = 500 of 520 points.
void DrawSheet(oGraphPort& port) {
  Sheet sheet(port);
  sheet.families(24);
  sheet.prose(124);
  sheet.lines(230);
  sheet.shapes(308);
  sheet.signs(372);
  sheet.pixMaps(452);
}
