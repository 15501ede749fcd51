#include "shell/help/tour_pictures.h"

#include <algorithm>
#include <functional>
#include <string>

#include "engine/names/declarations.h"
#include "portable/ui/menus.h"
#include "portable/ui/ports/pixmap.h"
#include "portable/ui/ports/sketch.h"
#include "shell/palettes/cell_drawing.h"
#include "shell/palettes/cell_table.h"
#include "shell/palettes/layouts.h"
#include "view/cells.h"
#include "view/menu_commands.h"

namespace {

using namespace sketch;

constexpr int kMargin = 3;
constexpr int kArrowRoom = 20;

// Parts of the full palette.
constexpr GridSpan kBuild{{0, 9}, 14, 7};
constexpr GridSpan kBuildTop{{0, 9}, 7, 5};
constexpr GridSpan kSymbols{{0, 16}, 6, 5};
constexpr GridSpan kSymbolsRight{{0, 18}, 6, 3};

PaletteGrid PartOfPalette(const GridSpan& part) {
  PaletteGrid grid = NewPaletteGrid(part.rows, part.columns);
  for (int row = 0; row < part.rows; ++row)
    for (int column = 0; column < part.columns; ++column)
      grid.at({row, column}) =
          FullPaletteLayout().at({part.first.row + row, part.first.column + column});
  return grid;
}

// A grid at its place in a picture.
struct ShownGrid {
  PaletteGrid grid;
  double zoom = 1;
  BoxPoint corner;

  BoxRect box() const { return moved(GridBox(grid, zoom)); }
  BoxRect moved(BoxRect box) const {
    OffsetBoxRect(box, corner.x, corner.y);
    return box;
  }
  // Empty when the grid has no such cell.
  BoxRect boxOf(int code) const {
    for (const GridSpan& button : ButtonsOf(grid))
      if (grid.at(button.first).code == code) return moved(SpanBox(button, zoom));
    return {};
  }
  void centreOn(BoxPoint middle) {
    const BoxRect whole = GridBox(grid, zoom);
    corner = {middle.x - whole.width() / 2, middle.y - whole.height() / 2};
  }
  void draw(oGraphPort& port) const { DrawPaletteGrid(port, grid, corner, zoom); }
};

Spot MiddleOf(const BoxRect& box) {
  return {(box.left + box.right + 1) / 2., (box.top + box.bottom + 1) / 2.};
}

void DrawRing(oGraphPort& port, const BoxRect& box) {
  if (box.empty()) return;
  for (const double out : {.5, -.5})
    Sketch(port).box({box.left - out, box.top - out}, {box.right + 1 + out, box.bottom + 1 + out},
                     kWorking, kNone, 3 + out);
}

void DrawPressed(oGraphPort& port, const ShownGrid& shown, int code) {
  const BoxRect box = shown.boxOf(code);
  if (box.empty()) return;
  port.fillRect(box, kSelectionColour);
  DrawCellFace(port, CellOfCode(code), box, shown.zoom);
  DrawRing(port, box);
}

// The part of the palette at the left, and at the right the popup that one of its cells opens.
void DrawChoice(const GridSpan& part, Sub sub, int chosen, oGraphPort& port) {
  ShownGrid section{PartOfPalette(part)}, popup{OpenSubPalette(PopupCell(sub))};
  const double width = port.width - kArrowRoom - 2 * kMargin, height = port.height - 2 * kMargin;
  section.zoom = popup.zoom =
      std::min({1.0, width / (section.box().width() + popup.box().width()),
                height / std::max(section.box().height(), popup.box().height())});
  const int left = (port.width - section.box().width() - kArrowRoom - popup.box().width()) / 2;
  section.centreOn({left + section.box().width() / 2, port.height / 2});
  popup.centreOn({section.box().right + kArrowRoom + popup.box().width() / 2, port.height / 2});

  section.draw(port);
  popup.draw(port);
  DrawPressed(port, section, PopupCell(sub));
  DrawPressed(port, popup, chosen);
  const double y = MiddleOf(section.boxOf(PopupCell(sub))).y;
  Sketch(port).arrow({{section.box().right + 3., y}, {popup.box().left - 2., y}}, kWorking, 6);
}

ShownGrid DrawnInMiddle(PaletteGrid grid, oGraphPort& port) {
  ShownGrid shown{std::move(grid)};
  shown.zoom = std::min({1.0, double(port.width - 2 * kMargin) / shown.box().width(),
                         double(port.height - 2 * kMargin) / shown.box().height()});
  shown.centreOn({port.width / 2, port.height / 2});
  shown.draw(port);
  return shown;
}

void DrawPowerButton(oGraphPort& port) {
  DrawPressed(port, DrawnInMiddle(PartOfPalette(kBuild), port), Command::Power);
}

// A key of the keypad holds two digits, the even one at the left.
void DrawDigitTwo(oGraphPort& port) {
  BoxRect key = DrawnInMiddle(PartOfPalette(kBuild), port).boxOf(Command::KeypadCell + 2);
  key.right = (key.left + key.right) / 2;
  InsetBoxRect(key, 0, -1);
  DrawRing(port, key);
}

void DrawFunctionsButton(oGraphPort& port) {
  const BoxRect box{kMargin, port.height / 2 - kRowHeight, kMargin + kCellSide,
                    port.height / 2 + kRowHeight};
  port.fillRect(box, kSelectionColour);
  DrawCellFace(port, CellOfCode(PopupCell(Sub::Functions)), box, 1);
  DrawRing(port, box);
}

void DrawSineChosen(oGraphPort& port) {
  const ShownGrid popup = DrawnInMiddle(OpenSubPalette(PopupCell(Sub::Functions)), port);
  for (int code = Command::DeclaredName; const Term declaration : NumberedDeclarations()) {
    if (NameText(declaration) == "sin") return DrawPressed(port, popup, code);
    ++code;
  }
}

// From the top: the cell is pressed, its popup opens, and the square root is chosen.
void DrawRootChosen(oGraphPort& port) {
  constexpr int kRoots = Command::Popup + int(Sub::Roots);
  const int x = port.width / 2;
  ShownGrid views[] = {
      {PartOfPalette(kBuildTop), .9}, {OpenSubPalette(kRoots)}, {OpenSubPalette(kRoots)}};
  constexpr int kPressed[] = {kRoots, Title::Roots, Command::SquareRoot};
  constexpr int kMiddles[] = {42, 124, 192};
  for (std::size_t i = 0; i < std::size(views); ++i) {
    views[i].centreOn({x, kMiddles[i]});
    views[i].draw(port);
    DrawPressed(port, views[i], kPressed[i]);
    if (i > 0)
      Sketch(port).arrow(
          {{x + .5, views[i - 1].box().bottom + 8.}, {x + .5, views[i].box().top - 8.}}, kWorking,
          6);
  }
}

constexpr int kItemHeight = 16;
constexpr int kItemIndent = 7;

void DrawMenuItem(oGraphPort& port, const platform::MenuItem& item, const BoxRect& box, bool lit) {
  const FontId font = FindFontForSpec({"Arial", 8});
  const PortColor ink = lit ? kPaper : kText;
  const int baseline = box.bottom - 4;
  const std::string text = oWithoutMnemonics(item.text);
  const std::size_t tab = std::min(text.find('\t'), text.size());
  if (lit) port.fillRect(box, kAccent);
  port.drawStringColored(text.substr(0, tab), font, box.left + kItemIndent, baseline, ink);
  if (item.popup) {
    const double x = box.right - kItemIndent, y = (box.top + box.bottom) / 2.;
    Sketch(port).fill({{x - 3, y - 3}, {x + 1, y}, {x - 3, y + 3}}, ink);
  } else if (lit && tab < text.size()) {
    const std::string key = text.substr(tab + 1);
    port.drawStringColored(key, font, box.right - kItemIndent - port.stringWidth(key, font),
                           baseline, ink);
  }
}

// As many items as there is room for.
void DrawMenu(oGraphPort& port, const platform::Menu& menu, BoxRect box, const std::string& lit) {
  port.fillRect(box, kPaper);
  BoxRect line{box.left + 1, box.top + 1, box.right - 1, box.top + 1 + kItemHeight};
  for (const platform::MenuItem& item : menu.items) {
    if (item.isSeparator()) continue;
    if (line.bottom >= box.bottom) break;
    DrawMenuItem(port, item, line, item.text == lit);
    OffsetBoxRect(line, 0, kItemHeight);
  }
  port.frameRect(box, 1, kBorder);
}

void DrawInsertNewMenu(oGraphPort& port) {
  constexpr int kTitleWidth = 62, kMenuWidth = 140, kSubmenuItems = 6;
  const auto opener = [](const platform::Menu& menu, const platform::Menu* popup) {
    return *std::ranges::find(menu.items, popup,
                              [](const platform::MenuItem& item) { return item.popup.get(); });
  };
  const platform::Menu* notebook = gMainMenu->findMenu(MenuNumber::Notebook);
  const platform::Menu* insert = gMainMenu->findMenuHolding(MenuCommand::NewAssumption);
  port.fillRect(port.bounds, kTint);
  const BoxRect title{kMargin, kMargin, kMargin + kTitleWidth, kMargin + kItemHeight};
  DrawMenuItem(port, {.text = opener(*gMainMenu, notebook).text}, title, true);
  const BoxRect menu{title.left, title.bottom, title.left + kMenuWidth, port.height - kMargin};
  DrawMenu(port, *notebook, menu, opener(*notebook, insert).text);
  DrawMenu(port, *insert,
           {menu.right, menu.bottom - kSubmenuItems * kItemHeight - 2, port.width - kMargin,
            menu.bottom},
           insert->items.front().text);
}

}  // namespace

void RegisterTourPictures() {
  using std::bind_front;
  using namespace Command;
  constexpr platform::Size kWide{308, 121};
  constexpr int kPi = SymbolCharacter + 'p', kDegree = SymbolCharacter + 0xB0;
  // By the ids in resources/.
  const std::pair<int, ImageRecipe> pictures[] = {
      {20464, {kWide, DrawInsertNewMenu}},
      {20560, {kWide, bind_front(DrawChoice, kSymbols, Sub::Letters, Key + 'y')}},
      {20656, {kWide, bind_front(DrawChoice, kBuild, Sub::Operators, Equal)}},
      {20752, {kWide, bind_front(DrawChoice, kSymbols, Sub::Letters, Key + 'x')}},
      {20848, {kWide, DrawPowerButton}},
      {20944, {kWide, DrawDigitTwo}},
      {21648, {{31, 35}, DrawFunctionsButton}},
      {21680, {{272, 111}, DrawSineChosen}},
      {21744, {{120, 224}, DrawRootChosen}},
      {22256, {{245, 82}, bind_front(DrawChoice, kSymbols, Sub::Greek, kPi)}},
      {22384, {{224, 62}, bind_front(DrawChoice, kSymbolsRight, Sub::Signs, kDegree)}},
  };
  for (const auto& [id, recipe] : pictures) RegisterResourceImage(id, recipe);
}
