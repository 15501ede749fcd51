/*
 * Turns the command codes of palette cells into drawings on a port. A grid is drawn button by
 * button: first ground and hairlines, then the face, which is picked by the whole code, by its
 * family or, failing both, by the cell's image id. The faces that have an image id sit in one map,
 * built at first use and unchanged afterwards, which also supplies the registered resource images.
 * Faces are drawn in the pixels of a cell's design and the Sketch applies corner and zoom, while
 * boxes and line widths are already in the port's units.
 */
#include "shell/palettes/cell_drawing.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>

#include "boxes/style.h"
#include "platform/text_encoding.h"
#include "portable/runtime/resources.h"
#include "portable/ui/ports/pixmap.h"
#include "shell/palettes/cell_ids.h"
#include "shell/palettes/cell_table.h"
#include "shell/palettes/face_art.h"
#include "shell/palettes/layouts.h"
#include "view/cells.h"
#include "view/layout/term_layout.h"

namespace {

using namespace sketch;

constexpr int kFirstLabelString = 416;
constexpr int kCharacterPoints = 12;
constexpr double kCharacterPixels = 16;
constexpr double kCharacterBaseline = 17;

// `rows` sets the height of the registered button; the face itself is drawn without knowing it.
struct Picture {
  int rows;
  std::function<void(Sketch&)> draw;
};

// The key is the image id, not the command code. Codes that share an image share one entry, and
// the face added last wins.
std::map<int, Picture> CollectPictures() {
  using std::placeholders::_1;
  std::map<int, Picture> pictures{{CellImage::Blank, {kRowsOfCell, [](Sketch&) {}}}};
  const auto add = [&pictures](int code, int rows, std::function<void(Sketch&)> draw) {
    // An image of 0 means that the cell table has no picture for the code, so the face is dropped.
    if (const int image = CellOfCode(code).image) pictures[image] = {rows, std::move(draw)};
  };
  // The titles from Constants (0x08) to Functions (0x0C) have consecutive codes, so one range test
  // picks out those that are two rows high.
  for (const auto faces : {GraphFaces(), TemplateFaces(), CommandFaces()})
    for (const auto& [code, draw] : faces)
      add(code, code >= Title::Constants && code <= Title::Functions ? 2 : kRowsOfCell, draw);
  // The 1 by 1 matrix has image 0 and is dropped by `add`, which leaves 15 pictures of the 16
  // sizes.
  for (const int rows : {1, 2, 3, 4})
    for (const int columns : {1, 2, 3, 4})
      add(MatrixCell(rows, columns), kRowsOfCell, std::bind(DrawMatrixFace, _1, rows, columns));
  // Steps of 2 because a key is named by the digit of its left half: 0, 2, 4, 6, 8 and 10.
  for (int key = Command::KeypadCell; key <= kInfinityAndPointKey; key += 2)
    add(key, 1, std::bind(DrawKeyFace, _1, key));
  add(Command::ExponentMark, 1, std::bind(DrawKeyFace, _1, Command::ExponentMark));
  // A switch has two images and `add` finds just one for a code, so both are entered directly.
  for (const PaletteToggle& toggle : PaletteToggles()) {
    pictures[toggle.onImage] = {kRowsOfCell, std::bind(DrawSwitchFace, _1, toggle.code, true)};
    pictures[toggle.offImage] = {kRowsOfCell, std::bind(DrawSwitchFace, _1, toggle.code, false)};
  }
  return pictures;
}

// Built on the first call and never changed, so references to its entries stay valid; the
// functions that RegisterPaletteImages hands out rely on that.
const std::map<int, Picture>& Pictures() {
  static const std::map<int, Picture> kPictures = CollectPictures();
  return kPictures;
}

void DrawCellImage(Sketch& s, int image) {
  if (const auto found = Pictures().find(image); found != Pictures().end()) found->second.draw(s);
}

void DrawPaletteCharacter(Sketch& s, char16_t character, Type type,
                          double size = kCharacterPixels) {
  // The length 1 is given because no terminating zero follows a lone character.
  s.set({{{&character, 1}, type, size}}, kMid, kCharacterBaseline);
}

void DrawTypedCharacter(Sketch& s, int code) {
  const int byte = Command::ArgumentOf(code);
  if (Command::FamilyOf(code) == Command::SymbolCharacter)
    DrawPaletteCharacter(s, platform::UnicodeOfSymbol(byte), Type::Roman);
  else
    DrawPaletteCharacter(s, platform::UnicodeOf(byte), Type::Italic);
}

// The style's sample letter, in that style.
void DrawStyleSample(Sketch& s, int number) {
  const auto& [letter, style] = kCharacterStyles.at(number);
  // There is one Type for both traits, and bold is tested first: a style that is bold and italic
  // shows as bold.
  const Type type = style.bold == StyleSwitch::On        ? Type::Bold
                    : style.italic == StyleSlant::Italic ? Type::Italic
                                                         : Type::Roman;
  // A size relative to the text around it has no sample of its own, so it shows as an A with a
  // sign: 16 pixels with a plus when larger, 11 with a minus when smaller.
  const bool steps = !style.hasAbsoluteSize() && style.size != kOpenSize;
  if (steps) {
    const bool larger = style.size > kOpenSize;
    return s.set({Upright(u"A", larger ? kCharacterPixels : 11),
                  In(kAccent, Upright(larger ? u"+" : u"−", 11, 4, -1))},
                 kMid, kCharacterBaseline);
  }
  DrawPaletteCharacter(
      s, style.hasSymbolFont() ? platform::UnicodeOfSymbol(letter) : platform::UnicodeOf(letter),
      type);
}

void DrawSwatch(Sketch& s, const PortColor& colour) {
  // The product is an int, so it can't overflow a byte: 255 * 4 / 5 = 204.
  constexpr auto darker = [](uint8_t part) { return uint8_t(part * 4 / 5); };
  s.box({5.5, 5.5}, {19.5, 19.5}, {darker(colour.red), darker(colour.green), darker(colour.blue)},
        colour, 2);
}

// `height` is in design pixels, so the triangle stays at the bottom of a popup of any height; its
// right edge is fixed at 23.
void DrawPopupMark(Sketch& s, double height) {
  constexpr PortColor kMark{109, 135, 174};
  s.fill({{23, height - 4.6}, {23, height - 1}, {19.4, height - 1}}, kMark);
}

void DrawLabel(Sketch& s, int section, double width) {
  s.caption(oLoadResString(kFirstLabelString + section), Type::SansBold, width / 2 + .5,
            kRowHeight - 1, kInk, 2);
}

// These show what the notebook would, in its own typesetting.
void DrawTypesetCell(oGraphPort& port, int code, BoxRect box, double zoom) {
  OffsetBoxRect(box, 1, 1);  // the middle of what the hairline leaves
  const bool isName = Command::FamilyOf(code) == Command::DeclaredName;
  // Sizes grow with the zoom and are then converted from the display's scale to the port's: 12
  // points at zoom 2 stay 24 where both scales agree. `scope` has a name so that it lives until
  // the drawing below is done.
  const double points = (isName ? kDeclaredNameSize : kCharacterPoints) * zoom;
  const DrawScope scope =
      UsePaletteStyles(port, int(std::lround(points * gDisplayMetrics.physScale / port.scale)));
  if (isName)
    DrawDeclaredNameCell(box, kText, code);
  else if (code == Command::CommentFont)
    DrawCurrentStyleCell(port, box, kText);
  else
    DrawWildcardCell(port, box, kText, code);
}

// Set large, and with its top left square shrunk into the box.
void DrawShrunkFormula(oGraphPort& port, Term formula, const BoxRect& box) {
  constexpr int kLargeScale = 64;
  // Measured at the scale that the pixmap below also has, so that the side found here fits it.
  oGraphPort measuring(kLargeScale);
  const DrawScope scope(measuring, gCurrentNotebook);
  const OwnedTerm copy(CopyTerm(formula));
  LayoutTerm(copy, 0);
  // The shorter side counts: a formula of 90 by 40 gives a square of 40.
  const int side = std::min(Node(copy).box.width(), Node(copy).box.height());
  const auto large = NewPixMap({0, 0, side, side}, kLargeScale, PixelKind::Screen);
  DrawTermCenteredInBox(*large, formula, large->bounds);
  port.drawPixMapInBox(box, *large);
}

void DrawPictureCell(oGraphPort& port, int code, BoxRect box) {
  const PalettePicture* picture = FindPaletteItem(code);
  if (!picture) return;
  InsetBoxRect(box, 2, 2);
  if (picture->formula)
    DrawShrunkFormula(port, picture->formula, box);
  else
    port.drawResourceImage(picture->icon, box, kInk, kPaper);
}

// Truncated, but never below 1: zoom 2.7 gives 2, and zoom 0.5 still gives a visible line.
int LineWidth(double zoom) { return std::max(1, int(zoom)); }

}  // namespace

void RegisterPaletteImages() {
  for (const auto& [image, picture] : Pictures()) {
    const BoxRect box = SpanBox({{}, picture.rows, 1}, 1);
    // The box is copied, but the picture is held by reference into the static map, since the
    // function is called after this loop has moved on.
    const auto draw = [box, &picture = picture](oGraphPort& port) {
      port.fillRect(box, kPaper);
      // Pictures of a single row, such as the keypad's, get no frame.
      if (picture.rows > 1) port.frameRect(box, 1, kBorder);
      Sketch s(port);
      picture.draw(s);
    };
    RegisterResourceImage(image, {{box.width(), box.height()}, draw});
  }
}

void DrawCellFace(oGraphPort& port, const PaletteCell& cell, const BoxRect& box, double zoom) {
  Sketch s(port, {box.left, box.top}, zoom);
  const int argument = Command::ArgumentOf(cell.code);
  if (Command::IsCharacter(cell.code) || Command::FamilyOf(cell.code) == Command::Key)
    return DrawTypedCharacter(s, cell.code);
  // The state is asked at each drawing. The cell's own image is not used here, as the table gives
  // a switch its "on" picture whatever its state.
  if (const PaletteToggle* toggle = FindToggle(cell.code))
    return DrawCellImage(s, toggle->isOn() ? toggle->onImage : toggle->offImage);

  switch (Command::FamilyOf(cell.code)) {
    case Command::Style: return DrawStyleSample(s, argument);
    case Command::Colour: return DrawSwatch(s, Color332ToRGB(argument));
    case Command::Label: return DrawLabel(s, argument, box.width() / zoom);
    case Command::PaletteItem: return DrawPictureCell(port, cell.code, box);
    case Command::CommentFont:
    case Command::DeclaredName:
    case Command::Wildcard: return DrawTypesetCell(port, cell.code, box, zoom);
    // A popup shows the face of the code it resolves to, drawn by a second call of this function,
    // with the mark on top. A popup without a sub-palette shows nothing.
    case Command::Popup:
      if (!FindSubPalette(cell.code)) return;
      DrawCellFace(port, CellOfCode(ResolvePaletteCode(cell.code)), box, zoom);
      return DrawPopupMark(s, box.height() / zoom);
    default: return DrawCellImage(s, cell.image);
  }
}

void DrawPaletteCell(oGraphPort& port, const PaletteCell& cell, const BoxRect& box, double zoom) {
  if (Command::FamilyOf(cell.code) == Command::Label) {
    port.fillRect(box, kTint);
  } else {
    const int line = LineWidth(zoom);
    const bool isKey =
        Command::FamilyOf(cell.code) == Command::KeypadCell || cell.code == Command::ExponentMark;
    // The second fill starts one line further right and down, so the first colour remains at the
    // top and left. Keys have paper in both fills and so show no hairline.
    port.fillRect(box, isKey ? kPaper : kHairline);
    port.fillRect({box.left + line, box.top + line, box.right, box.bottom}, kPaper);
  }
  DrawCellFace(port, cell, box, zoom);
}

void DrawPaletteGrid(oGraphPort& port, const PaletteGrid& grid, BoxPoint corner, double zoom) {
  const int line = LineWidth(zoom);
  BoxRect whole = GridBox(grid, zoom);
  OffsetBoxRect(whole, corner.x, corner.y);
  port.fillRect(whole, kPaper);
  std::vector<int> sectionStarts;
  for (const GridSpan& button : ButtonsOf(grid)) {
    const PaletteCell& cell = grid.at(button.first);
    // An empty place keeps the white ground and gets no hairlines of its own.
    if (cell.code == Command::None) continue;
    BoxRect box = SpanBox(button, zoom);
    OffsetBoxRect(box, corner.x, corner.y);
    // No neighbour may follow to draw the hairlines at the right and below.
    port.fillRect({box.left, box.top, box.right + line, box.bottom + line}, kHairline);
    // Only labels in the top row start a section; their left edges are kept for the dividers.
    if (Command::FamilyOf(cell.code) == Command::Label && button.first.row == 0) {
      sectionStarts.push_back(box.left);
      OffsetBoxRect(box, 0, line);  // clear of the border
    }
    DrawPaletteCell(port, cell, box, zoom);
  }
  // Dividers and frame come last because the cells' fills would cover them.
  for (const int x : sectionStarts) port.fillRect({x, whole.top, x + line, whole.bottom}, kBorder);
  port.frameRect(whole, line, kBorder);
}
