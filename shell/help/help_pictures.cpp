/*
 * Draws the pictures of the help dialogs in code instead of loading them, and registers each under
 * its resource id. A recipe is a size and a function that draws into a port of that size, so the
 * coordinates in a drawing function must fit the size given in the table of RegisterHelpPictures.
 * Larger pictures are put together from shared pieces such as the band, centred text and formulas.
 * The cells of the legends, the key caps and the tour pictures are registered in the same call.
 */
#include "shell/help/help_pictures.h"

#include <cmath>
#include <functional>
#include <string>

#include "boxes/style.h"
#include "engine/terms/owned.h"
#include "engine/terms/special_chars.h"
#include "engine/terms/term_text.h"
#include "platform/text_encoding.h"
#include "portable/runtime/resources.h"
#include "portable/ui/dialogs/key_caps.h"
#include "portable/ui/ports/pixmap.h"
#include "portable/ui/ports/sketch.h"
#include "shell/help/help_strings.h"
#include "shell/help/tour_pictures.h"
#include "shell/palettes/cell_drawing.h"
#include "shell/palettes/cell_table.h"
#include "shell/palettes/layouts.h"
#include "view/cells.h"

namespace {

using namespace sketch;

constexpr PortColor kPaleBlue{200, 220, 248};
constexpr PortColor kStripColour{160, 192, 236};

FontId Serif(int points) { return FindFontForSpec({"Times New Roman", points}); }
FontId Sans(int points) { return FindFontForSpec({"Arial", points}); }

// Centres by the measured width of the text; the baseline is counted from the top of the port.
void DrawCentred(oGraphPort& port, std::string_view text, FontId font, int baseline,
                 const PortColor& colour = kText) {
  port.drawStringColored(text, font, (port.width - port.stringWidth(text, font)) / 2, baseline,
                         colour);
}

// The formula is centred between top and the foot of the port, not in the whole port. OwnedTerm
// keeps the parsed term until it is drawn.
void DrawFormula(oGraphPort& port, std::string_view text, int top) {
  const OwnedTerm formula(ParseTermText(text).term);
  DrawTermCenteredInBox(port, formula, {0, top, port.width, port.height});
}

// White paper under a blue band, along whose foot a wave dies away.
void DrawBand(oGraphPort& port, int height) {
  constexpr PortColor kWave{96, 144, 208};
  port.fillRect(port.bounds, kPaper);
  port.fillRect({0, 0, port.width, height}, kAccent);
  // Starts 11 pixels above the foot and swings at most 8 to either side, so it stays inside the
  // band. A full swing takes about 100 pixels, and at x = 260 its height has sunk to 8/e, about 3.
  const auto wave = [&](double x) {
    return Spot{x, height - 11 - 8 * std::sin(x / 16) * std::exp(-x / 260)};
  };
  Sketch(port).line(Plot(0, port.width / 2, wave) + Plot(port.width / 2, port.width, wave), kWave,
                    kCurve);
}

// The band takes three fifths of the height and the formula the rest: a picture 214 high has a
// band of 128, the name on baseline 68 and the motto on 98.
void DrawTitlePicture(oGraphPort& port) {
  const int band = port.height * 3 / 5;
  DrawBand(port, band);
  DrawCentred(port, oLoadResString(ProductString::Name), Serif(44), band / 2 + 4, kPaper);
  DrawCentred(port, oLoadResString(HelpString::Motto), Sans(10), band / 2 + 34, kPaleBlue);
  DrawFormula(port, "x = (-b + Sqrt[b^2 - 4*a*c])/(2*a)", band);
}

void DrawWelcome(oGraphPort& port) {
  DrawTitlePicture(port);
  // Framed last, since the band and the paper fill the port to its edges.
  port.frameRect(port.bounds, 1, kAccent);
}

void DrawAcknowledgements(oGraphPort& port) {
  using enum HelpString;
  constexpr int kBand = 110, kLine = 28;
  DrawBand(port, kBand);
  DrawCentred(port, oLoadResString(Thanks), Serif(32), 64, kPaper);
  // The loop adds kLine before it draws, so the baselines are 152, 180 and 208, and the last text
  // stands at 264. A further line of thanks would need a taller picture than the 290 pixels
  // registered below.
  int baseline = kBand + kLine / 2;
  for (const HelpString line : {ThanksToolkit, ThanksMathFont, ThanksTextFonts})
    DrawCentred(port, oLoadResString(line), Serif(14), baseline += kLine);
  DrawCentred(port, oLoadResString(ThanksToAll), Serif(14), baseline + 2 * kLine, kAccent);
}

void DrawStarterBanner(oGraphPort& port) {
  constexpr int kLeft = 20, kBaseline = 40;
  const std::string_view name = oLoadResString(ProductString::Name);
  DrawBand(port, port.height);
  port.drawStringColored(name, Serif(26), kLeft, kBaseline, kPaper);
  // Begins one kLeft after the end of the name, wherever the name's width puts that.
  port.drawStringColored(oLoadResString(HelpString::StarterLibrary), Sans(16),
                         2 * kLeft + port.stringWidth(name, Serif(26)), kBaseline, kPaleBlue);
}

void DrawDigit(char16_t digit, oGraphPort& port) {
  Sketch s(port);
  // A radius of 9.5 around (10, 10) leaves half a pixel free on each side of the 20 pixel picture,
  // room for a smooth edge.
  s.oval({10, 10}, 9.5, 9.5, kNone, kAccent);
  s.set({{{&digit, 1}, Type::SansBold, 13, kPaper}}, 10, 14.5);
}

// The area under a curve, in strips.
void DrawStrips(oGraphPort& port) {
  constexpr int kFoot = 28, kStrip = 4, kStep = kStrip + 1;
  const auto top = [](double x) { return 6 + (x - 18) * (x - 18) / 20; };
  Sketch s(port);
  // Five strips, at x = 4, 9, 14, 19 and 24, with a pixel between them. Each is as high as the
  // curve at its middle: the first has its middle at 6, where top is 13.2, so its height is 28 -
  // 13.2, rounded to 15.
  for (int x = 4; x + kStrip <= 28; x += kStep) {
    const double height = std::round(kFoot - top(x + kStrip / 2));
    s.bar(x, kFoot - height, kStrip, height, kStripColour);
  }
  s.rule({{1, kFoot + .5}, {31, kFoot + .5}});
  s.line(Plot(1.5, 30.5, [&](double x) { return Spot{x, top(x)}; }), kAccent, 1.8);
}

// Text and baseline follow the height of the badge: 92 pixels give 23 points on baseline 55, and
// 48 give 12 points on 28.
void DrawBadge(HelpString word, oGraphPort& port) {
  Sketch(port).box({0, 0}, {double(port.width), double(port.height)}, kNone, kAccent, 6);
  DrawCentred(port, oLoadResString(word), Serif(port.height / 4), port.height * 3 / 5, kPaper);
}

void DrawWindow(std::string_view formula, oGraphPort& port) {
  constexpr int kTitleBar = 14;
  port.fillRect(port.bounds, kPaper);
  port.fillRect({0, 0, port.width, kTitleBar}, kTint);
  Sketch(port).dots({{8, 7.5}, {15, 7.5}, {22, 7.5}}, kFaint, 2);
  DrawFormula(port, formula, kTitleBar);
  // The frame goes over the title bar and the paper, which both reach the edges.
  port.frameRect(port.bounds, 1, kBorder);
}

// Icons are drawn in a square of this side at the top of their pictures.
constexpr int kIconSide = 32;

// Centres the square across the port, so one drawing serves with and without a name: the offset is
// 28 in a picture 88 wide and 0 in one of 32.
Sketch IconOn(oGraphPort& port) { return Sketch(port, {(port.width - kIconSide) / 2, 0}); }

void DrawFileIcon(oGraphPort& port) {
  Sketch s = IconOn(port);
  s.shape({{4.5, .5}, {20.5, .5}, {27.5, 7.5}, {27.5, 31.5}, {4.5, 31.5}}, kInk, kPaper, kRule);
  s.rule({{20.5, .5}, {20.5, 7.5}, {27.5, 7.5}});
  s.set({{u"x", Type::Italic, 17, kAccent}, {u"2", Type::Roman, 10, kText, 6}}, 16, 24);
}

void DrawFolderIcon(oGraphPort& port) {
  Sketch s = IconOn(port);
  s.shape({{.5, 5.5}, {11.5, 5.5}, {14.5, 9.5}, {.5, 9.5}}, kInk, kTint, kRule);
  s.box({.5, 9.5}, {31.5, 29.5}, kInk, kPaleBlue);
}

void DrawNamedIcon(void (*drawIcon)(oGraphPort&), std::string_view name, oGraphPort& port) {
  drawIcon(port);
  // Nothing is filled in behind the name, so it takes the system's colour for window text rather
  // than kText.
  DrawCentred(port, name, Sans(9), port.height - 4, oSystemColor(SysColor::WindowText));
}

void DrawDownloadIcon(oGraphPort& port) {
  Sketch s(port);
  s.arrow({{11.5, 2}, {11.5, 16}}, kAccent, 7);
  s.line({{3.5, 15}, {3.5, 20.5}, {19.5, 20.5}, {19.5, 15}}, kAccent);
}

void DrawArrow(oGraphPort& port) { Sketch(port).arrow({{0, 5.5}, {19, 5.5}}, kWorking, 6); }

// Shrunk as a whole: drawn at half its size, its border would cut into the headings.
void DrawHalfPalette(oGraphPort& port) {
  // Takes the port's scale but the palette's full size; the reduction happens when the pixmap is
  // drawn into the bounds.
  const auto whole = NewPixMap(GridBox(FullPaletteLayout(), 1), port.scale, PixelKind::Screen);
  DrawPaletteGrid(*whole, FullPaletteLayout(), {}, 1);
  port.drawPixMapInBox(port.bounds, *whole);
}

// What an apostrophe makes of the letter after it.
void DrawEscapes(oGraphPort& port) {
  constexpr std::string_view kLetters = "bcdGDLPJQUWBKAZNIRoH";
  // Twenty letters in five columns make four rows, 230 by 76 pixels, which just fits the 232 by 78
  // picture. A 21st letter would start a row that needs a taller one.
  constexpr int kColumns = 5, kWidth = 46, kHeight = 19;
  port.fillRect(port.bounds, kPaper);
  port.frameRect(port.bounds, 1, kBorder);
  for (int place = 0; const char letter : kLetters) {
    const char code = SpecialCharForLetter(letter);
    // The barred h is given directly; the other codes go through their byte in the Symbol font to
    // reach Unicode.
    const char16_t sign =
        code == kHBar ? u'ħ' : platform::UnicodeOfSymbol(SpecialCharSymbolByte(code));
    const char16_t typed[] = {u'\'', char16_t(letter)};
    // Fills row by row: place 7 is column 2 of row 1, with its corner at (92, 19).
    Sketch s(port, {place % kColumns * kWidth, place / kColumns * kHeight});
    s.set({{{typed, 2}, Type::Sans, 12, kInk}}, 15, 15);
    s.set({{{&sign, 1}, Type::Roman, 15, kAccent}}, 33, 15);
    ++place;
  }
}

// The cells that have no picture of their own on the palette.
void RegisterLegendCells() {
  constexpr int kFirstCell = 22864, kCellStep = 32;
  const auto style = [](StandardStyle which) { return Command::Style + int(which); };
  using enum StandardStyle;
  // The ids come from the order of the list: Plain has 22864, Default 22896, and the ninth,
  // Letters, 23120. A code put in the middle would move the pictures after it to other ids, so new
  // ones belong at the end.
  int id = kFirstCell;
  for (const int code :
       {style(Plain), style(Default), style(Symbol), style(Times), style(Larger), style(Smaller),
        style(Italic), style(Bold), PopupCell(Sub::Letters), PopupCell(Sub::Greek),
        PopupCell(Sub::GreekCapitals), PopupCell(Sub::Wildcards), PopupCell(Sub::Signs)}) {
    // Captures the code by value, because the registered picture outlives this turn of the loop.
    const auto draw = [code](oGraphPort& port) {
      DrawPaletteCell(port, CellOfCode(code), port.bounds, 1);
      port.frameRect(port.bounds, 1, kBorder);
    };
    RegisterResourceImage(id, {{kCellSide, kCellSide}, draw});
    id += kCellStep;
  }
}

}  // namespace

// bind_front fixes the leading arguments and leaves a function of the port alone, which is why the
// port comes last in DrawDigit, DrawBadge, DrawWindow and DrawNamedIcon.
void RegisterHelpPictures() {
  using std::bind_front;
  // By the ids in resources/.
  const std::pair<int, ImageRecipe> pictures[] = {
      {18048, {{32, 32}, DrawStrips}},
      {18064, {{20, 20}, bind_front(DrawDigit, u'1')}},
      {18096, {{20, 20}, bind_front(DrawDigit, u'2')}},
      {18128, {{20, 20}, bind_front(DrawDigit, u'3')}},
      {21520, {{20, 10}, DrawArrow}},
      {21616, {{253, 57}, DrawHalfPalette}},
      {23376, {{278, 92}, bind_front(DrawBadge, HelpString::ExpressionEditor)}},
      {23408, {{170, 92}, bind_front(DrawWindow, "Sqrt[1 + x^2]/2")}},
      {23568, {{32, 32}, DrawFileIcon}},
      {23696, {{232, 78}, DrawEscapes}},
      {23776, {{132, 100}, bind_front(DrawWindow, "y = a*x^2 + b")}},
      {23808, {{132, 100}, bind_front(DrawWindow, "z = x^2 - y^2")}},
      {23936, {{88, 50}, bind_front(DrawNamedIcon, DrawFileIcon, "NewNote.vdn")}},
      {24032, {{60, 50}, bind_front(DrawNamedIcon, DrawFolderIcon, "Starters")}},
      {24064, {{132, 48}, bind_front(DrawBadge, HelpString::PlugIn)}},
      {24096, {{24, 24}, DrawDownloadIcon}},
      {24192, {{498, 258}, DrawWelcome}},
      {24224, {{498, 214}, DrawTitlePicture}},
      {24256, {{680, 70}, DrawStarterBanner}},
      {24288, {{498, 290}, DrawAcknowledgements}},
  };
  for (const auto& [id, recipe] : pictures) RegisterResourceImage(id, recipe);
  RegisterLegendCells();
  RegisterKeyCaps();
  RegisterTourPictures();
}
