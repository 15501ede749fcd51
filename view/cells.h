// Mathematics outside a notebook's window: in dialogs and in the cells of the palette.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "engine/terms/owned.h"
#include "engine/terms/predefined.h"
#include "engine/terms/term.h"
#include "view/layout/metrics.h"

class oWidget;

// What `DrawTermCenteredInPort` draws; not owned, and may be null.
inline Term gDialogTerm = nullptr;
void DrawTermCenteredInPort(oGraphPort& port);
// Draws a copy of a formula, a statement or a whole theory, clipped to the box.
void DrawTermCenteredInBox(oGraphPort& port, Term term, const BoxRect& box);

// A push button over a box of the widget: true when the mouse is released inside.
bool TrackButtonBox(oWidget& widget, const BoxRect& box);
// The whole widget as a button that ends its dialog with index + 1.
void TrackPortButton(const std::function<bool(int)>& exists, oWidget& widget, int index);

// Makes the port current, with the palette's fonts at a size in points, while the result lives.
DrawScope UsePaletteStyles(oGraphPort& port, int characterSize);
void DrawWildcardCell(oGraphPort& port, const BoxRect& box, const PortColor& colour, int code);
void DrawCurrentStyleCell(oGraphPort& port, const BoxRect& box, const PortColor& colour);
void DrawDeclaredNameCell(const BoxRect& box, const PortColor& colour, int code);

// The declarations of the current notebook that `Command::DeclaredName` numbers.
std::vector<Term> NumberedDeclarations();

// The popup of the names of one class: the command codes of its units, row by row.
inline constexpr int kNamePopupRows = 14;
inline constexpr int kNamePopupColumns = 16;
inline constexpr BoxPoint kNamePopupAnchor{15, 4};
std::vector<int> DeclaredNamePopup(NameClass nameClass, int columnWidth);

// What a cell of the family `Command::PaletteItem` shows: the formula that it inserts, or else a
// two-colour icon.
struct PalettePicture {
  OwnedTerm formula;
  int icon = 0;
};
// By code. The built-in layouts have no such cell.
inline std::map<int, PalettePicture> gPaletteItems;
const PalettePicture* FindPaletteItem(int code);
