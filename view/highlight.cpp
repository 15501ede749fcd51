// The highlight is drawn with each part of a view as that is painted. Switching it only has its
// boxes painted again, so no inverted rest can stay behind when terms move.
#include "view/highlight.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "boxes/editor/editor.h"
#include "boxes/layout/draw.h"
#include "engine/terms/payload.h"
#include "notebook/comments.h"
#include "notebook/file_view.h"
#include "notebook/plot_settings.h"
#include "notebook/tree.h"
#include "platform/desktop/system.h"
#include "platform/windows/queue.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "view/layout/leaf_runs.h"
#include "view/layout/metrics.h"
#include "view/layout/statements.h"
#include "view/layout/term_layout.h"
#include "view/layout/typed_brackets.h"
#include "view/refresh.h"
#include "view/typing/entries.h"

namespace {

bool gHighlightOn = true;
bool gCaretLit = true;
// What the views of the current notebook may be showing of the highlight.
std::vector<BoxRect> gLitBoxes;

BoxRect CaretBar(BoxRect box, int x) {
  box.left = x - gHalfLineWeight;
  box.right = x + gHalfLineWeight;
  return box;
}

BoxRect BoxOfText(const SelectionEntry& entry, BoxRect box) {
  const EntryRange range(entry);
  const int from = box.left + CaretX(entry.term, range.first);
  if (range.isEmpty()) return CaretBar(box, from);
  box.right = box.left + CaretX(entry.term, range.end);
  box.left = from;
  return box;
}

BoxRect BoxOfChildren(const SelectionEntry& entry, const BoxRect& whole) {
  std::optional<BoxRect> all;
  for (const Term child : CoveredChildren(entry)) {
    if (!IsPlaced(child)) continue;
    if (!all) all = Node(child).box;
    UnionBoxRect(*all, *all, Node(child).box);
  }
  if (!all) return whole;
  OffsetBoxRect(*all, whole.left, whole.top);
  return *all;
}

// Brackets that are only drawn lie outside the term's box, and so does a caret beside them.
BoxRect CaretBeside(const SelectionEntry& caret, const BoxRect& box) {
  const int bracket = IsBracketed(caret.term) ? gTextSize / 3 : 0;
  return CaretBar(box, caret.code == kCaretBefore ? box.left - bracket : box.right + bracket);
}

// A selected statement is lit with the whole group that would go with it.
std::vector<SelectionEntry> LitEntries() {
  std::vector<SelectionEntry> lit;
  for (const SelectionEntry& entry : SelectedEntries()) {
    if (!IsStatementTerm(entry.term) || entry.code == kSelectFormula || !Parent(entry.term))
      lit.push_back(entry);
    else
      for (const Term statement : OutlineGroup(entry.term)) lit.push_back({statement});
  }
  return lit;
}

// Where the text of the comment being edited stands in the notebook.
std::optional<BoxPoint> EditedTextOrigin() {
  const std::optional<BoxRect> box = gEditedComment ? PlacedBox(gEditedComment) : std::nullopt;
  if (!box || !gExprSelectionList || !gExprSelectionList->box) return std::nullopt;
  const BoxPoint origin = CommentTextOrigin(gEditedComment);
  return BoxPoint{box->left + origin.x, box->top + origin.y};
}

std::optional<BoxRect> CommentCaretBox() {
  const std::optional<BoxPoint> origin = EditedTextOrigin();
  if (!origin) return std::nullopt;
  BoxRect caret = CaretRect(*gExprSelectionList);
  OffsetBoxRect(caret, origin->x, origin->y);
  return caret;
}

std::vector<BoxRect> CaretBoxes() {
  std::vector<BoxRect> boxes;
  const auto note = [&](const SelectionEntry& entry) {
    if (const std::optional<BoxRect> box = EntryBox(entry)) boxes.push_back(*box);
  };
  for (const SelectionEntry& entry : SelectedEntries())
    if (IsCaret(entry)) note(entry);
  if (gEditedComment) note({gEditedComment});
  return boxes;
}

// A formula must not move under the pointer, nor before the second press of a double click. The
// next blink catches up.
void ShowBracketsUnlessClicking() {
  const bool mayPressAgain =
      gPressedAt && oTickCount() - *gPressedAt < std::uint32_t(platform::DoubleClickMilliseconds());
  if (!platform::Input().leftDown && !mayPressAgain) ShowBracketsAroundSelection();
}

void LightUp() {
  ShowBracketsUnlessClicking();
  EnsureNotebookLayout(gCurrentNotebook);
  gCaretLit = true;
  for (const SelectionEntry& entry : LitEntries())
    if (const std::optional<BoxRect> box = EntryBox(entry))
      InvalidateNotebookBox(gCurrentNotebook, *box);
  InvalidateTermDisplay(gEditedComment);

  const std::vector<BoxRect> carets = CaretBoxes();
  for (const BoxRect& caret : carets) InvalidateNotebookBox(gCurrentNotebook, caret);
  if (carets.empty() || !gCurrentFileView) return;
  const platform::Point place = gCurrentFileView->toDevice(carets.back().left, carets.back().top);
  gViewCalls.setImeCompositionPosition(place.x, place.y);
}

// Such a statement is tinted afterwards, unless it plays an animation. All else is drawn on the
// highlight, which leaves the smoothed edges of its letters clean.
bool CoversItsGround(Term term) {
  return Is(term, Kind::Comment) || Is(term, Kind::Picture) || HandlersOf(term);
}

void NoteLit(const BoxRect& box) {
  if (std::ranges::find(gLitBoxes, box) == gLitBoxes.end()) gLitBoxes.push_back(box);
}

}  // namespace

bool SetSelectionHilite(bool on) {
  const bool wasOn = std::exchange(gHighlightOn, on);
  if (on == wasOn) return wasOn;
  for (const BoxRect& box : std::exchange(gLitBoxes, {}))
    InvalidateNotebookBox(gCurrentNotebook, box);
  // Scopes switch it back on while errors pass, so a term too deep to lay out must not raise here.
  try {
    if (on && gCurrentNotebook) LightUp();
  } catch (const oError&) {
    InvalidateNotebookViews(gCurrentNotebook);
  }
  return wasOn;
}

std::optional<BoxRect> PlacedBox(Term term) {
  BoxRect box = Node(term).box;
  for (Term outer = term; outer; outer = Parent(outer)) {
    if (!IsPlaced(outer)) return std::nullopt;
    if (outer != term) OffsetBoxRect(box, Node(outer).box.left, Node(outer).box.top);
  }
  return box;
}

BoxRect ComputeTermScreenRect(Term term) {
  return gTermRect = PlacedBox(term).value_or(BoxRect{-1, -1, 0, 0});
}

std::optional<BoxRect> EntryBox(const SelectionEntry& given) {
  if (!given.term) return std::nullopt;
  const DrawScope scope(ScreenLayoutPort(), NotebookOfTerm(given.term));
  if (given.term == gEditedComment) return CommentCaretBox();

  const SelectionEntry entry = Simplified(MeantEntry(given));
  const std::optional<BoxRect> box = PlacedBox(entry.term);
  if (!box) return std::nullopt;
  if (IsTextEntry(entry)) return BoxOfText(entry, *box);
  if (IsCaretCode(entry.code)) return CaretBeside(entry, *box);
  return BoxOfChildren(entry, *box);
}

bool HitTestSelections(BoxPoint point) {
  EnsureNotebookLayout(gCurrentNotebook);
  return std::ranges::any_of(SelectedEntries(), [&](const SelectionEntry& entry) {
    const std::optional<BoxRect> box = EntryBox(entry);
    return box && BoxRectContainsPoint(*box, point);
  });
}

void DrawHighlightGround(oNativePort& port) {
  if (!gHighlightOn) return;
  for (const SelectionEntry& entry : LitEntries()) {
    const std::optional<BoxRect> box = EntryBox(entry);
    if (box && !IsCaret(entry) && !CoversItsGround(entry.term))
      port.fillRect(*box, kSelectionColour);
  }
}

void DrawHighlight(oNativePort& port) {
  if (!gHighlightOn) return;
  for (const SelectionEntry& entry : LitEntries()) {
    const std::optional<BoxRect> box = EntryBox(entry);
    if (!box) continue;
    if (BoxRect seen; IntersectBoxRect(*box, gTermClipBox, seen)) NoteLit(*box);
    if (IsCaret(entry) && gCaretLit) port.invertBoxDc(*box);
    if (CoversItsGround(entry.term) && !IsPlaying(entry.term)) port.tintAsSelected(*box);
  }
  if (const std::optional<BoxPoint> origin = EditedTextOrigin()) {
    NoteLit(*PlacedBox(gEditedComment));
    NoteLit(*CommentCaretBox());
    DrawExprMarks(port, origin->x, origin->y, gCaretLit);
  }
}

void BlinkNotebookCaret(FileView& view) {
  if (!gHighlightOn || view.notebook != gCurrentNotebook) return;
  ShowBracketsUnlessClicking();
  gCaretLit = !gCaretLit;
  for (const BoxRect& caret : CaretBoxes()) InvalidateNotebookBox(gCurrentNotebook, caret);
}
