// Where the selection stands on the screen, and how it is shown there.
#pragma once

#include "engine/terms/term.h"
#include "notebook/selection.h"

class FileView;

// Returns the state before.
bool SetSelectionHilite(bool on);

// Keeps the highlight off while terms and the selection change.
class [[nodiscard]] HighlightPause {
 public:
  HighlightPause() : wasOn_(SetSelectionHilite(false)) {}
  HighlightPause(const HighlightPause&) = delete;
  ~HighlightPause() { SetSelectionHilite(wasOn_); }

 private:
  bool wasOn_;
};

// The box of a term in its notebook, also left in `gTermRect`; 1 x 1 at -1 when it is not shown.
BoxRect ComputeTermScreenRect(Term term);
// What is inverted for an entry; for a caret, its bar.
BoxRect EntryBox(const SelectionEntry& entry);
bool HitTestSelections(BoxPoint point);

// Lays the highlight over a part of a view that has just been painted.
void DrawHighlight(FileView& view, const BoxRect& painted);
void BlinkNotebookCaret(FileView& view);
