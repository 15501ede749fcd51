#include "view/cells.h"

#include <algorithm>

#include "boxes/command_codes.h"
#include "boxes/editor/editor.h"
#include "engine/names/declarations.h"
#include "engine/terms/build.h"
#include "engine/terms/owned.h"
#include "notebook/tree.h"
#include "platform/drawing/bitmap.h"
#include "platform/drawing/canvas.h"
#include "platform/windows/window.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/widget.h"
#include "view/layout/term_layout.h"

namespace {

constexpr std::size_t kMostNumberedNames = 256;
constexpr int kRowsOfName = 2;

// Centred where there is room, else from the left or the top; in the current port and looks.
// In smaller type when it would be cut above and below, as in a dialog of a notebook with large
// fonts.
void LayoutWithinHeight(Term term, int height) {
  for (int level = 0; level <= kSmallestLevel; ++level) {
    ClearTermLayouts(term);
    LayoutTerm(term, level);
    if (Node(term).box.height() <= height) return;
  }
}

void DrawCentred(Term term, const BoxRect& box) {
  BoxRect& own = Node(term).box;
  OffsetBoxRect(own, box.left + std::max(0, (box.width() - own.width()) / 2) - own.left,
                box.top + std::max(0, (box.height() - own.height()) / 2) - own.top);
  const ScopedClip clip(*gDrawPort, box);
  gTermClipBox = box;
  DrawTerm(term);
}

void DrawCell(oGraphPort& port, const BoxRect& box, const PortColor& colour, OwnedTerm term) {
  const DrawScope scope(port);
  const ScopedSet ink(port.foreground, colour);
  LayoutTerm(term, 0);
  DrawCentred(term, box);
}

int WidthInCell(Term term) {
  LayoutTerm(term, 0);
  return Node(term).box.width() + gQuarterLineUnit;
}

// A function has an argument where there is room for one.
OwnedTerm SampleOfDeclaration(Term declaration, int room) {
  if (ClassOfDeclaration(declaration) == NameClass::Function) {
    OwnedTerm call(MakeFunctionReference(NewVariableReference(declaration), NewNameTerm("x")));
    if (WidthInCell(call) <= room) return call;
  }
  return OwnedTerm(NewVariableReference(declaration));
}

int ColumnsOfName(Term declaration, int columnWidth, int columnsOfCall) {
  const int width = WidthInCell(SampleOfDeclaration(declaration, columnsOfCall * columnWidth));
  return std::clamp((width + columnWidth - 1) / columnWidth, 1, kNamePopupAnchor.x);
}

// Answers whether all the names found room.
bool FillNamePopup(std::vector<int>& units, NameClass nameClass, int columnWidth,
                   int columnsOfCall) {
  units.assign(kNamePopupRows * kNamePopupColumns, 0);
  const auto cover = [&](BoxPoint at, int columns, int code) {
    for (int row = at.y; row < at.y + kRowsOfName; ++row)
      std::fill_n(&units[row * kNamePopupColumns + at.x], columns, code);
  };
  constexpr int kFirstNamePopup = 8;
  const int popup =
      kFirstNamePopup + static_cast<int>(nameClass) - static_cast<int>(NameClass::Constant);
  cover(kNamePopupAnchor, 1, Command::PopupTitle + popup);

  const std::vector<Term> declarations = NumberedDeclarations();
  BoxPoint at;
  for (int number = 0; number < std::ssize(declarations); ++number) {
    if (ClassOfDeclaration(declarations[number]) != nameClass) continue;
    const int columns = ColumnsOfName(declarations[number], columnWidth, columnsOfCall);
    const int bandEnd = at.y == kNamePopupAnchor.y ? kNamePopupAnchor.x : kNamePopupColumns;
    if (at.x + columns > bandEnd) at = {0, at.y + kRowsOfName};
    if (at.y >= kNamePopupRows) return false;
    cover(at, columns, Command::DeclaredName + number);
    at.x += columns;
  }
  return true;
}

}  // namespace

void DrawTermCenteredInPort(oGraphPort& port) {
  // A theory has a margin only at its left and top, which would push it out of the middle.
  const int margin = Is(gDialogTerm, Kind::MainTheory) ? gLineUnit : 0;
  const BoxRect& box = port.bounds;
  DrawTermCenteredInBox(port, gDialogTerm,
                        {box.left - margin, box.top - margin, box.right, box.bottom});
}

void DrawTermCenteredInBox(oGraphPort& port, Term term, const BoxRect& box) {
  if (!term) return;
  const DrawScope scope(port, gCurrentNotebook);
  const OwnedTerm copy(CopyTerm(term));
  LayoutWithinHeight(copy, box.height());
  DrawCentred(copy, box);
}

bool TrackButtonBox(oWidget& widget, const BoxRect& box) {
  platform::Bitmap released = widget.nativeWindow()->pixels();
  bool pressed = false;
  const auto show = [&](bool inside) {
    if (std::exchange(pressed, inside) == inside) return;
    if (inside)
      widget.tintAsSelected(box);
    else
      widget.canvas()->stretch(widget.toDevice(box), released, widget.toDevice(box));
  };
  const auto follow = [&](BoxPoint point) { show(BoxRectContainsPoint(box, point)); };
  bool isScrolling = false;
  const auto aroundScroll = [&](BoxPoint) {
    if (std::exchange(isScrolling, !isScrolling))
      released = widget.nativeWindow()->pixels();
    else
      show(false);
  };
  show(true);
  const bool isReleased = widget.trackMouse(follow, aroundScroll);
  show(false);
  return isReleased && BoxRectContainsPoint(box, widget.mousePosition());
}

void TrackPortButton(const std::function<bool(int)>& exists, oWidget& widget, int index) {
  if (exists(index) && TrackButtonBox(widget, widget.bounds)) gDialogResult = index + 1;
}

DrawScope UsePaletteStyles(oGraphPort& port, int characterSize) {
  NotebookPrefs prefs;
  prefs.face = "Times";
  prefs.smallerSize = characterSize * prefs.smallerSize / prefs.mainSize;
  prefs.smallestSize = characterSize * prefs.smallestSize / prefs.mainSize;
  prefs.mainSize = characterSize;
  return {port, LooksOf(BuildNotebookStyles(prefs), prefs)};
}

void DrawWildcardCell(oGraphPort& port, const BoxRect& box, const PortColor& colour, int code) {
  DrawCell(port, box, colour,
           OwnedTerm(NewWildcardTerm(static_cast<char>(Command::ArgumentOf(code)))));
}

void DrawCurrentStyleCell(oGraphPort& port, const BoxRect& box, const PortColor& colour) {
  constexpr std::string_view kSample = "Abc";
  const ExprStyle style = ResolveStyle(gTypingStyle, StyleOf(StandardStyle::Default));
  const FontId font = FontOfStyle(style, FontKeyOf(gTextFontId).size);
  const ScopedClip clip(port, box);
  port.drawStringColored(kSample, font,
                         box.left + (box.width() - port.stringWidth(kSample, font)) / 2,
                         box.top + box.height() / 2 + BaselineDrop(gTextSize), colour);
}

void DrawDeclaredNameCell(const BoxRect& box, const PortColor& colour, int code) {
  const std::vector<Term> declarations = NumberedDeclarations();
  const std::size_t number = Command::ArgumentOf(code);
  if (number < declarations.size())
    DrawCell(*gDrawPort, box, colour, SampleOfDeclaration(declarations[number], box.width()));
}

std::vector<Term> NumberedDeclarations() {
  std::vector<Term> declarations;
  if (!gCurrentNotebook) return declarations;
  ForEachStatement(gCurrentNotebook->root, [&](Term statement) {
    if (Is(statement, Kind::Declaration) && !NameText(statement).empty() &&
        declarations.size() < kMostNumberedNames)
      declarations.push_back(statement);
  });
  return declarations;
}

// In a crowded popup the longest functions give up their arguments first.
std::vector<int> DeclaredNamePopup(NameClass nameClass, int columnWidth) {
  std::vector<int> units;
  for (int columnsOfCall = kNamePopupAnchor.x; columnsOfCall > 0; --columnsOfCall)
    if (FillNamePopup(units, nameClass, columnWidth, columnsOfCall)) break;
  return units;
}

const PalettePicture* FindPaletteItem(int code) {
  const auto found = gPaletteItems.find(code);
  return found != gPaletteItems.end() ? &found->second : nullptr;
}
