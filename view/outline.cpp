/*
 * Moves, indents and folds groups of statements. A drag calls HitTestGroupHandles, which finds the
 * statement to drop behind and the marker line; with drop set it goes on through MoveGroupsBehind
 * to MoveOutlineGroup, once for each head. Moves and indents start a new undo list and record each
 * statement before changing it. Levels are plain numbers on the statements, except for
 * kHiddenLevel, which is a mark and not a depth.
 */
#include "view/outline.h"

#include <algorithm>

#include "engine/names/names.h"
#include "engine/terms/build.h"
#include "notebook/comments.h"
#include "notebook/file_view.h"
#include "notebook/notebook_calls.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "portable/runtime/error.h"
#include "view/highlight.h"
#include "view/layout/metrics.h"
#include "view/layout/statements.h"
#include "view/refresh.h"

namespace {

// Callers check this before they change anything, so a locked statement cannot leave a group half
// changed.
void RequireUnlocked(std::span<const Term> statements) {
  for (const Term statement : statements)
    if (HasFlag(statement, TermFlag::Locked)) oRaiseError(Message::LockedStatement);
}

void ShiftLevel(Term statement, int by) {
  std::uint8_t& level = Node(statement).level;
  // The sum is an int, so 0 - 1 is clamped to 0 and does not wrap round to 255. A hidden statement
  // keeps its mark.
  if (level != kHiddenLevel) level = std::clamp(level + by, 0, kDeepestOutlineLevel);
}

// The selected statements that lie in no other one's group, in notebook order.
std::vector<Term> SelectedHeads() {
  std::vector<Term> statements = SelectedStatements();
  // Each statement is compared only with the last head found, which works only in notebook order.
  // A statement without a parent, the root, is never a head.
  std::ranges::sort(statements, ComesBeforeInNotebook);
  std::vector<Term> heads;
  for (const Term statement : statements)
    if (Parent(statement) && (heads.empty() || !IsInOutlineGroup(statement, heads.back())))
      heads.push_back(statement);
  return heads;
}

bool CanIndent(Term head, int step) {
  // A statement can get at most one level deeper than the one before it. Behind a statement at
  // level 1, a head at 1 may go to 2, but a head at 2 may not go to 3. The first body statement
  // cannot go right at all.
  const int level = Node(head).level;
  if (step < 0) return level > 0;
  const int before = IndexInParent(head) - 1;
  return before >= FirstBodyStatementIndex(Parent(head)) && level < kDeepestOutlineLevel &&
         level <= Node(Child(Parent(head), before)).level;
}

void SetTermCollapsed(SelectionEntry& entry, bool collapsed) {
  if (IsAtomTerm(entry.term)) return;
  SetFlag(entry.term, TermFlag::Collapsed, collapsed);
  Node(entry.term).level = 0;
  // The entry is changed in place, so a caret in the term becomes a selection of the whole term.
  entry.code = kSelectWhole;
  RelayoutTerm(entry.term);
}

// The whole statements of one container that make up the selection; else none.
std::vector<Term> DraggedStatements() {
  for (const SelectionEntry& entry : SelectedEntries())
    if (!IsStatementTerm(entry.term) || Parent(entry.term) != Parent(FirstSelectedTerm()))
      return {};
  return SelectedHeads();
}

// The last statement that shows whose middle lies above the point.
Term StatementAbove(Term container, int y) {
  Term above = nullptr;
  for (const Term statement : BodyStatements(container)) {
    const std::optional<BoxRect> box = PlacedBox(statement);
    // A box with top 100 and height 20 counts from y = 110 on. Above the middle of the first
    // statement the result is null.
    if (box && box->top + box->height() / 2 <= y) above = statement;
  }
  return above;
}

int BottomOfGroup(Term head) {
  int bottom = 0;
  for (const Term statement : OutlineGroup(head))
    if (const std::optional<BoxRect> box = PlacedBox(statement))
      bottom = std::max(bottom, box->bottom);
  return bottom;
}

void MoveGroupsBehind(std::span<const Term> heads, Term upper, bool oneDeeper) {
  const ScopedHiliteOff off;
  const Term container = Parent(upper);
  // Done once, before the loop, so the moves of all groups are recorded in the same list.
  ResetUndoList();
  // What comes between a formula and its results would take these for its own.
  bool afterGroup = !oneDeeper || HasFlag(upper, TermFlag::Collapsed);
  KeepStatementsShown([&] {
    for (const Term head : heads) {
      MoveOutlineGroup(container, IndexInParent(head), IndexInParent(upper), afterGroup, oneDeeper,
                       false);
      // The next group goes behind the one just moved and to its level. That keeps the heads in
      // order and makes only the first go one deeper than the target.
      upper = head;
      afterGroup = true;
      oneDeeper = false;
    }
  });
  RelayoutBody(container);
  ShowSelection();
}

}  // namespace

void MoveOutlineGroup(Term container, int start, int position, bool afterGroup, bool oneDeeper,
                      bool hidden) {
  const std::vector<Term> group = OutlineGroup(Child(container, start));
  // A group cannot move behind one of its own statements, so nothing happens.
  if (position >= start && position < start + std::ssize(group)) return;
  if (hidden) RequireUnlocked(group);

  const Term anchor = Child(container, position);
  const int level = std::min(Node(anchor).level + oneDeeper, kDeepestOutlineLevel);
  // The whole group shifts by the same amount. With the anchor at level 1 and oneDeeper set, a
  // head at 0 goes to 2, and a member at 1 goes to 3 if that is not too deep.
  const int shift = level - Node(group.front()).level;
  Term before = anchor;
  // The moving group may lie inside the anchor's group. Its statements are passed over, since they
  // are about to be removed and cannot mark the place.
  if (afterGroup)
    for (const Term statement : OutlineGroup(anchor))
      if (std::ranges::find(group, statement) == group.end()) before = statement;
  for (const Term statement : group) {
    RecordUndoMove(statement);
    RemoveChild(container, IndexInParent(statement));
    ShiftLevel(statement, shift);
    // Set directly, because ShiftLevel leaves a head at kHiddenLevel as it is.
    if (statement == group.front()) Node(statement).level = level;
    if (hidden) Node(statement).level = kHiddenLevel;
    // The index is looked up after the removal, which may have moved the place up by one.
    InsertTermChild(container, IndexInParent(before) + 1, statement);
    before = statement;
  }

  // The order of statements decides which definition and which rule comes first.
  MarkNamesDirty();
  if (Notebook* notebook = NotebookOfTerm(container)) {
    notebook->ruleCache.valid = false;
    notebook->setDirty(true);
  }
  ClearTermLayoutUpward(container);
}

void IndentSelection(int step) {
  const ScopedHiliteOff off;
  const std::vector<Term> heads = SelectedHeads();
  RequireUnlocked(heads);
  // If no head can move, the undo list is left as it was.
  if (std::ranges::none_of(heads, [&](Term head) { return CanIndent(head, step); })) return;

  // Moving one group left makes the next one a part of it, so all are found first.
  std::vector<std::vector<Term>> groups;
  for (const Term head : heads) groups.push_back(OutlineGroup(head));
  ResetUndoList();
  KeepStatementsShown([&] {
    for (const std::vector<Term>& group : groups) {
      // Asked again for each group, because shifting an earlier one may have changed the level of
      // the statement before this one.
      if (!CanIndent(group.front(), step)) continue;
      for (const Term statement : group) {
        RecordUndoMove(statement);
        ShiftLevel(statement, step);
      }
      RelayoutBody(Parent(group.front()));
    }
  });
  SetNotebookDirty();
  ShowSelection();
}

void SetSelectionCollapsed(bool collapsed) {
  const ScopedHiliteOff off;
  for (SelectionEntry& entry : SelectedEntries()) {
    if (!IsStatementTerm(entry.term)) {
      SetTermCollapsed(entry, collapsed);
    } else if (Parent(entry.term)) {
      SetGroupCollapsed(entry.term, collapsed);
      RelayoutBody(Parent(entry.term));
    }
  }
}

void ToggleSelectionMarks() {
  if (const Term first = FirstSelectedTerm())
    SetSelectionCollapsed(!HasFlag(first, TermFlag::Collapsed));
}

void ExposeOrCollapseAll(bool collapse) {
  if (!gCurrentNotebook) return;
  const ScopedHiliteOff off;
  const ScopedCommentPause pause;
  ForEachStatement(gCurrentNotebook->root, [&](Term statement) {
    if (Parent(statement)) SetGroupCollapsed(statement, collapse);
  });
  // A selected statement that is now folded away leaves the selection, so that no later command
  // acts on something out of sight.
  for (const Term statement : SelectedStatements())
    if (!IsStatementShown(statement)) RemoveFromSelection(statement);
  RelayoutNotebook(gCurrentNotebook);
}

std::optional<BoxRect> HitTestGroupHandles(BoxPoint point, bool drop) {
  const std::vector<Term> heads = DraggedStatements();
  if (heads.empty()) return std::nullopt;
  EnsureNotebookLayout(gCurrentNotebook);
  const Term upper = StatementAbove(Parent(heads.front()), point.y);
  if (!upper ||
      std::ranges::any_of(heads, [&](Term head) { return IsInOutlineGroup(upper, head); }))
    return std::nullopt;

  const DrawScope scope(ScreenLayoutPort(), gCurrentNotebook);
  // StatementAbove returns only statements that have a box, so this one exists.
  const BoxRect box = *PlacedBox(upper);
  const BoxRect container = *PlacedBox(Parent(upper));
  // Statements stay in their theory: what holds in a case may be false outside.
  const bool isCase = Is(upper, Kind::CaseTheory);
  // The pointer may be below the container by up to the height of the target. Behind a case it
  // must also be below the case's bottom edge.
  if (point.y > container.bottom + box.height() || (isCase && point.y <= box.bottom))
    return std::nullopt;
  const bool oneDeeper = !isCase && point.x >= box.left + gIconSize;
  const int right =
      std::max(container.right, gCurrentFileView ? gCurrentFileView->bounds.right : 0);
  const int bottom = oneDeeper ? box.bottom : BottomOfGroup(upper);
  const BoxRect line{box.left + (oneDeeper ? IndentStep() : 0), bottom + gLineWeight, right,
                     bottom + 3 * gLineWeight};
  // The line was computed from the boxes before the move, which lays the container out again.
  if (drop) MoveGroupsBehind(heads, upper, oneDeeper);
  return line;
}
