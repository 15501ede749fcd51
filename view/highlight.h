// Where the selection stands on the screen, and how it is shown there.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/terms/term.h"
#include "notebook/selection.h"

class FileView;
class oNativePort;

// Returns the state before. `ScopedHiliteOff` keeps it off for a while.
bool SetSelectionHilite(bool on);

// The box of a term in its notebook; nothing when it is hidden or has no layout.
std::optional<BoxRect> PlacedBox(Term term);
// The same, also left in `gTermRect`, with 1 x 1 at -1 for nothing.
BoxRect ComputeTermScreenRect(Term term);
// What is inverted for an entry; for a caret, its bar; nothing when it is not shown.
std::optional<BoxRect> EntryBox(const SelectionEntry& entry);
bool HitTestSelections(BoxPoint point);
// The tick of the last press in a notebook, until a command comes.
inline std::optional<std::uint32_t> gPressedAt;

// The current notebook's highlight within the port's clip: before and after the statements are
// drawn.
void DrawHighlightGround(oNativePort& port);
void DrawHighlight(oNativePort& port);
void BlinkNotebookCaret(FileView& view);
