/*
 * Collects the commands that have a palette cell or a menu key, and prints them with their keys on
 * one page below a picture of the full palette. QuickReferenceLines takes the cells first and the
 * menus after them, since a menu item either corrects the key of a line already there or adds its
 * own. Sheet then sets the lines in columns and scales everything by a single zoom.
 */
#include "shell/help/quick_reference.h"

#include <algorithm>
#include <cctype>
#include <cmath>

#include "portable/runtime/resources.h"
#include "portable/runtime/streams.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/menus.h"
#include "portable/ui/ports/printing.h"
#include "portable/ui/ports/sketch.h"
#include "shell/help/help_strings.h"
#include "shell/keyboard.h"
#include "shell/palettes/cell_drawing.h"
#include "shell/palettes/cell_table.h"
#include "shell/palettes/layouts.h"

namespace {

using Lines = std::vector<ReferenceLine>;

// Of several keys, the shortest that ends in a letter, as the legends show, or else the shortest.
// No function keys: with Ctrl and Alt, the system takes them to leave the desktop.
std::string KeyOfCommand(int code) {
  // Pairs compare the first part first and false comes before true: a name of 8 characters ending
  // in a letter beats one of 5 ending in a digit. back() needs a name that is not empty, so the
  // caller tests that first. On a tie the earlier key stays.
  const auto rank = [](const std::string& name) {
    return std::pair(!std::isalpha(static_cast<unsigned char>(name.back())), name.size());
  };
  std::string best;
  for (int key = 0; key < std::ssize(gKeystrokeTable); ++key) {
    // The index combines a key with its modifiers; masking leaves the key itself, so a function
    // key is passed over with whatever modifiers.
    if ((key & KeyCodeBit::Base) >= int(platform::Key::F1)) continue;
    const std::string name = gKeystrokeTable[key] == code ? KeyCodeName(key) : "";
    if (!name.empty() && (best.empty() || rank(name) < rank(best))) best = name;
  }
  return best;
}

// A cell's name is what its tip says before the colon.
void AddCells(const PaletteGrid& grid, Lines& lines, bool withPopups) {
  for (const GridSpan& button : ButtonsOf(grid)) {
    const int code = grid.at(button.first).code;
    if (const SubPalette* popup = FindSubPalette(code)) {
      if (withPopups) AddCells(popup->grid, lines, false);
    } else if (CellOfCode(code).image && TipOfCode(code) &&
               std::ranges::count(lines, code, &ReferenceLine::code) == 0) {
      const std::string tip = oLoadResString(TipOfCode(code));
      if (const std::size_t colon = tip.find(':'); colon != tip.npos)
        lines.push_back({tip.substr(0, colon), KeyOfCommand(code), code});
    }
  }
}

// Needed because a line shows one key of its command, while a menu may name another.
bool KeyRuns(std::string_view keyName, int code) {
  for (int key = 0; key < std::ssize(gKeystrokeTable); ++key)
    if (gKeystrokeTable[key] == code && KeyCodeName(key) == keyName) return true;
  return false;
}

// A menu may give a cell's command another name and another of its keys; its key is the one shown.
void AddMenuKeys(const platform::Menu& menu, Lines& lines) {
  for (const platform::MenuItem& item : menu.items) {
    if (item.popup) AddMenuKeys(*item.popup, lines);
    // The key follows a tab in the item's text, and items without one are skipped. "Ctrl+K"
    // becomes "Ctrl K", to compare with the names from KeyCodeName.
    const std::size_t tab = item.text.find('\t');
    if (tab == item.text.npos) continue;
    const std::string name = oWithoutMnemonics(item.text.substr(0, tab));
    std::string key = item.text.substr(tab + 1);
    std::ranges::replace(key, '+', ' ');
    // An item belongs to a line if it has the same key, if its key runs the line's command, or if
    // the names agree, apart from dots after the menu's name.
    const auto repeats = [&](const ReferenceLine& line) {
      return line.key == key || (line.code && KeyRuns(key, line.code)) ||
             name.starts_with(line.name + "...") || line.name == name;
    };
    if (const auto line = std::ranges::find_if(lines, repeats); line != lines.end())
      line->key = key;
    else
      lines.push_back({name, key});
  }
}

// Laid out in pixels of the screen, and enlarged to fill the paper.
class Sheet {
 public:
  // The smaller ratio keeps the whole sheet on the paper: a port of 1440 by 1800 gives 2 and
  // 1.875, so the zoom is 1.875.
  explicit Sheet(oGraphPort& port)
      : port_(port), zoom_(std::min(double(port.width) / kWidth, double(port.height) / kHeight)) {}

  void draw(const Lines& lines) {
    const std::string title =
        oFormat(oLoadResString(HelpString::QuickReference), oLoadResString(ProductString::Name));
    port_.drawStringColored(title, font(24), at(kMargin), at(40), sketch::kAccent);
    DrawPaletteGrid(port_, FullPaletteLayout(), {at(kMargin), at(54)}, zoom_);
    port_.drawString(oLoadResString(HelpString::QuickReferenceNote), font(kTextSize), at(kMargin),
                     at(186));

    const int rows = (int(lines.size()) + kColumns - 1) / kColumns;
    const double pitch = std::min<double>(kCellSide, double(kHeight - kMargin - kListTop) / rows);
    for (int i = 0; i < std::ssize(lines); ++i)
      drawLine(lines[i], kMargin + i / rows * kColumnWidth, kListTop + i % rows * pitch, pitch);
  }

 private:
  // A column is 234 wide, including a margin on its right, so the third ends at 702, as far from
  // the edge as the first begins.
  static constexpr int kWidth = 720, kHeight = 960, kMargin = 18, kListTop = 198;
  static constexpr int kColumns = 3, kColumnWidth = (kWidth - kMargin) / kColumns;
  static constexpr int kTextSize = 10;

  int at(double pixels) const { return int(std::lround(pixels * zoom_)); }
  // Fonts are asked for in points, so the zoomed pixels are converted and the port's scale is
  // divided out.
  FontId font(int pixels) const {
    return FindFontForSpec({"Arial", int(std::lround(pixels * zoom_ * kPointScale / port_.scale))});
  }

  void drawLine(const ReferenceLine& line, double left, double top, double height) {
    const int right = at(left + kColumnWidth - kMargin);
    const int bottom = at(top + height);
    const int baseline = at(top + height / 2 + kTextSize * 0.4);
    const FontId text = font(kTextSize);
    // The keypad's face is a third as high as the others.
    const double faceTop = line.code == Command::ExponentMark ? top + height / kRowsOfCell : top;
    // The face is a square as high as the row and shrinks with it. The name starts a full cell's
    // side from the left even without a face, which keeps the names aligned.
    if (line.code)
      DrawCellFace(port_, CellOfCode(line.code), {at(left), at(faceTop), at(left + height), bottom},
                   zoom_ * height / kCellSide);
    port_.drawString(line.name, text, at(left + kCellSide), baseline);
    port_.drawStringColored(line.key, text, right - port_.stringWidth(line.key, text), baseline,
                            sketch::kAccent);
    // At a small zoom half a pixel rounds to 0, so the rule is kept at least 1 thick.
    port_.fillRect({at(left), bottom, right, bottom + std::max(1, at(0.5))}, sketch::kHairline);
  }

  oGraphPort& port_;
  double zoom_;
};

}  // namespace

Lines QuickReferenceLines() {
  Lines lines;
  AddCells(FullPaletteLayout(), lines, true);
  AddCells(SmallPaletteLayout(), lines, true);
  AddMenuKeys(*gMainMenu, lines);
  return lines;
}

// Cancelling either dialog prints nothing. The lines are collected anew for each printing, so they
// follow the present key table and menus.
void PrintQuickReference() {
  if (oRunModalDialog(DialogId::PrintingQuickReference, {}) == kDialogCancelled) return;
  oPrinterSetup().nameDocument(oLoadResString(ProductString::Name));
  if (oPrintDialog())
    oPrintJob(1, [](wPrinterPort& port, int) { Sheet(port).draw(QuickReferenceLines()); });
}
