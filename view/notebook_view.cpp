/*
 * Paints a notebook and turns mouse and key input into selections, edits and commands. A press
 * goes from mouseDown to Press, which finds what lies under the point and passes it to the
 * function for that part. Drags run through FollowDrag, which redraws after each move and reports
 * whether the button was released or Esc ended the drag, so that callers can restore the state
 * after the press. The two Connect functions put this code into the call tables through which the
 * notebook and the engine reach the view.
 */
#include "view/notebook_view.h"

#include "boxes/editor/editor.h"
#include "engine/names/declarations.h"
#include "engine/names/name_use.h"
#include "engine/terms/error_term.h"
#include "engine/terms/host.h"
#include "engine/terms/special_names.h"
#include "notebook/cascade/cascade.h"
#include "notebook/comments.h"
#include "notebook/notebook_calls.h"
#include "notebook/paste.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "portable/runtime/poll.h"
#include "portable/ui/application.h"
#include "view/cells.h"
#include "view/direct_commands.h"
#include "view/executor.h"
#include "view/highlight.h"
#include "view/hit.h"
#include "view/layout/sentence.h"
#include "view/layout/statements.h"
#include "view/layout/term_layout.h"
#include "view/outline.h"
#include "view/print.h"
#include "view/refresh.h"
#include "view/typing/entries.h"
#include "view/typing/run.h"

namespace {

std::optional<Hit> HitInView(FileView& view, BoxPoint point) {
  // A notebook that is being printed reports no hit at all. PressNothing and BeginNextAt test the
  // same root, so a press then starts no drag and looks up no line.
  if (view.notebook->root == gRootBeingPrinted) return std::nullopt;
  EnsureNotebookLayout(view.notebook);
  const DrawScope scope(ScreenLayoutPort(), view.notebook);
  return HitTestPress(view.notebook->root, point);
}

std::vector<SelectionEntry> DraggedOver(FileView& view, BoxPoint point, BoxPoint pressed) {
  const DrawScope scope(ScreenLayoutPort(), view.notebook);
  return HitTestDrag(view.notebook->root, point, pressed);
}

// Makes a point of the view relative to the term's box: (120, 50) in a box at left 100 and top 40
// becomes (20, 10).
BoxPoint PointIn(Term term, BoxPoint point) {
  const BoxRect box = ComputeTermScreenRect(term);
  return {point.x - box.left, point.y - box.top};
}

// Shows what each move has done while the button is down; false when Esc has ended the drag.
bool FollowDrag(FileView& view, const TrackCallback& onMove) {
  // Without a window there is nothing to track. The answer is the one for a released button, so
  // callers keep what the press did.
  if (!view.hasWindow()) return true;
  UpdateNotebookViews(view.notebook);
  return view.trackMouse([&](BoxPoint point) {
    onMove(point);
    UpdateNotebookViews(view.notebook);
  });
}

// With Shift the entry is added to the selection, or taken out of it.
void Select(const SelectionEntry& entry) {
  const ScopedHiliteOff off;
  // Shift has no effect while a comment is being edited: the selection is cleared as for a plain
  // click.
  if (!gShiftDown || gEditedComment) ClearSelection();
  ExtendSelection(entry.term, entry.code);
}

// What the pointer is dragged over takes the place of what the press has selected.
void DragSelection(FileView& view, std::vector<SelectionEntry> dragged, BoxPoint pressed) {
  // The list is replaced at each move, so this copy keeps what the press selected, for the case
  // that Esc ends the drag.
  const std::vector<SelectionEntry> first = dragged;
  const auto select = [&](std::vector<SelectionEntry> now) {
    if (now == dragged) return;
    const ScopedHiliteOff off;
    // Only entries of the previous step are removed. What Shift kept from before the press stays
    // selected.
    for (const SelectionEntry& old : dragged) RemoveFromSelection(old.term);
    dragged = std::move(now);
    for (const SelectionEntry& fresh : dragged)
      if (SelectedEntries().size() < kMaxSelections) AddToSelection(fresh.term, fresh.code);
  };
  const bool isReleased = FollowDrag(view, [&](BoxPoint point) {
    std::vector<SelectionEntry> now = DraggedOver(view, point, pressed);
    // Where the drag covers nothing, the last selection stays instead of vanishing.
    if (!now.empty()) select(std::move(now));
  });
  if (!isReleased) select(first);
}

void SelectAndDrag(FileView& view, const SelectionEntry& entry, BoxPoint pressed) {
  Select(entry);
  DragSelection(view, {entry}, pressed);
}

void PressButton(FileView& view, Term statement, BoxPoint point) {
  const DrawScope scope(ScreenLayoutPort(), view.notebook);
  const BoxRect box = ComputeTermScreenRect(statement);
  StatementSentence sentence(statement);
  MenuButton* button = sentence.buttonAt(PointIn(statement, point));
  // Tracking lasts until a choice is made. Without a change the function ends here, before an undo
  // step is started or the statement is touched.
  if (TrackMenuButton(*button, point, view, box.left, box.top) != MenuChoice::Changed) return;

  const ScopedHiliteOff off;
  const ScopedSet before(gSelectedForCommand, PathsOfSelection());
  // The undo step must start before store writes the choice, while the statement still has its old
  // content. TermChanged follows once the new content is in place.
  StartUndoForReplace(statement);
  sentence.store(*button);
  TermChanged(statement);
  if (IsGraphTerm(Parent(statement))) gNotebookCalls.updateGraph(Parent(statement), false);
}

// Press turns a single click on an icon into a drag, so the single-click branch here serves
// foreign parts. A double click first makes the statement the whole selection, so that the toggle
// folds or unfolds nothing else.
void PressIcon(Term statement, bool isDoubleClick) {
  if (!isDoubleClick) return Select({statement});
  ClearSelection();
  AddToSelection(statement);
  ToggleSelectionMarks();
}

void PressComment(FileView& view, Term comment, BoxPoint point, bool isDoubleClick) {
  // The origin is measured anew for each point, because the redraw after a move may have shifted
  // the text.
  const auto inText = [&](BoxPoint inView) {
    const DrawScope scope(ScreenLayoutPort(), view.notebook);
    const BoxPoint inside = PointIn(comment, inView);
    const BoxPoint origin = CommentTextOrigin(comment);
    return BoxPoint{inside.x - origin.x, inside.y - origin.y};
  };
  BeginCommentEdit(comment);
  const BoxPoint pressed = inText(point);
  // The ruler is offered the press first. If it takes it, the text gets neither the press nor the
  // moves that follow.
  const bool onRuler = ExprRulerMouse(pressed.x, pressed.y, true);
  if (!onRuler) {
    BeginCommentStep();
    ExprMouseDown(pressed.x, pressed.y, isDoubleClick, gShiftDown);
  }
  // Taken after the press, so Esc brings back the caret or the word that the click selected, not
  // the selection before it.
  const std::vector<ExprRangePath> selected = ExprSelectionPaths();
  const bool isReleased = FollowDrag(view, [&](BoxPoint moved) {
    // A button held still must not count as a drag, which could change what the press selected.
    if (moved == point) return;
    const auto [x, y] = inText(moved);
    if (onRuler)
      ExprRulerMouse(x, y, false);
    else
      ExprMouseDrag(x, y);
  });
  EndCommentSizing(isReleased);
  if (!isReleased) SelectExprPaths(selected);
}

// Of the v or the 0, all of v_0. But the 2 of log_2 is a number.
Term NameAround(Term leaf) {
  // For the 0 of v_0 the search starts at the subscript above it, for the v at the leaf itself;
  // both give v_0 with the letter v. For the 2 of log_2 the letter is log, which has a logarithm
  // among its meanings, so the 2 is returned alone.
  const bool isIndex = Is(Parent(leaf), Kind::Subscript) && IndexInParent(leaf) == 1;
  const Term whole = WithSubscripts(isIndex ? Parent(leaf) : leaf), letter = BaseName(whole);
  if (!HoldsText(leaf) || !IsAnyName(letter)) return leaf;
  const std::vector<Predefined> meanings = PredefinedNumbersOfText(NameText(letter));
  return std::ranges::any_of(meanings, IsLogarithm) ? leaf : whole;
}

// The first click has put a caret into the leaf, unless with Shift it took the leaf out.
void DoubleClickLeaf(Term leaf) {
  const auto entries = SelectedEntries();
  if (gShiftDown && std::ranges::find(entries, leaf, &SelectionEntry::term) == entries.end())
    return;
  const Term name = NameAround(leaf);
  // With Shift, Select keeps the old entries and would take out a name that is already selected.
  // Removing it first makes sure that it ends up selected.
  RemoveFromSelection(name);
  Select({name});
}

// Without Shift, a double click on a term that is no atom acts like a single click. With Shift a
// second toggle would undo the first.
void PressTerm(FileView& view, const SelectionEntry& entry, BoxPoint pressed, bool isDoubleClick) {
  if (isDoubleClick && IsAtomTerm(entry.term)) return DoubleClickLeaf(entry.term);
  if (isDoubleClick && gShiftDown) return;  // the first click has taken it in or out
  SelectAndDrag(view, entry, pressed);
}

// Below the last line, that is the notebook's end.
void BeginNextAt(FileView& view, BoxPoint point) {
  const Term root = view.notebook->root;
  // While the notebook is being printed the root's box is not consulted, and the null statement
  // stands for the notebook's end, as it does below the last line.
  const bool isBesideLine = root != gRootBeingPrinted && point.y < Node(root).box.bottom;
  BeginNextBehind(isBesideLine ? StatementReached(root, point.y) : nullptr);
}

void PressNothing(FileView& view, BoxPoint point) {
  ForgetCutPlace();
  // The first press on empty space only drops the selection or leaves the comment. Stale
  // conclusions are queued when there was nothing to drop, so it can take a second press.
  if (gEditedComment || FirstSelectedTerm())
    ClearSelection();
  else if (gCurrentPrefs->alwaysRecompute)
    QueueStaleConclusionsNow();
  BeginNextAt(view, point);
  // The drag starts from an empty list, so Esc takes out all that it has selected.
  if (view.notebook->root != gRootBeingPrinted) DragSelection(view, {}, point);
}

void Press(FileView& view, BoxPoint point, bool isDoubleClick) {
  EndTypingRun();
  const std::optional<Hit> hit = HitInView(view, point);
  if (!hit) return PressNothing(view, point);
  gPressedAt = oTickCount();

  const Term statement = EnclosingStatement(hit->entry.term);
  const StatementHandlers* handlers = HandlersOf(statement);
  // The statement's own handler goes first. If it returns true the press is done; otherwise the
  // part that was hit decides.
  if (handlers && handlers->press(statement, PointIn(statement, point), isDoubleClick)) return;
  if (hit->part == HitPart::Icon && !isDoubleClick) return SelectAndDrag(view, hit->entry, point);
  switch (hit->part) {
    case HitPart::Button: return PressButton(view, statement, point);
    case HitPart::Icon:
    case HitPart::Foreign: return PressIcon(statement, isDoubleClick);
    case HitPart::CommentText: return PressComment(view, statement, point, isDoubleClick);
    case HitPart::Beside: return SelectAndDrag(view, hit->entry, point);
    case HitPart::Term: return PressTerm(view, hit->entry, point, isDoubleClick);
  }
}

// The error that was saved with a conclusion invites a click, which brings back the real one.
void RetrySelectedSavedErrors() {
  // Must run after Press, since it looks at the selection that the click has just made.
  for (const SelectionEntry& entry : SelectedEntries()) {
    if (HasFailed(entry.term) && ConclusionError(entry.term) == Message::ErrorWhenSaved)
      MarkConclusionStale(entry.term);
  }
}

bool HasObjectSelected() {
  // A caret does not count as an object, and an empty selection gives false, so in both cases a
  // right click opens the Edit menu.
  return std::ranges::any_of(SelectedEntries(), [](const auto& entry) { return !IsCaret(entry); });
}

void ConnectToNotebooks() {
  NotebookCalls& calls = gNotebookCalls;
  calls.newView = [](Notebook& notebook, const WindowLayout& layout) {
    return new NotebookView(notebook, layout);
  };
  calls.drawTermCentered = [](oWidget& widget, Term term) {
    DrawTermCenteredInBox(widget, term, widget.bounds);
  };
  calls.entryBox = [](const SelectionEntry& entry) {
    EnsureNotebookLayout(gCurrentNotebook);
    return EntryBox(entry);
  };
  calls.useNotebookStyles = UseNotebookStyles;
  calls.setSelectionHilite = SetSelectionHilite;
  calls.relayoutNotebook = [](Notebook& notebook) { RelayoutNotebook(&notebook); };
  calls.relayoutTerm = RelayoutTerm;
  // The second argument is dropped: RelayoutBody takes nothing but the container.
  calls.relayoutBody = [](Term container, int) { RelayoutBody(container); };
  calls.invalidateNotebookViews = [](Notebook& notebook) { InvalidateNotebookViews(&notebook); };
}

void ConnectToEngine() {
  gEngineHost.deferLayout = RelayoutTermLater;
  gEngineHost.invalidateTermDisplay = InvalidateTermDisplay;
  gEngineHost.isNameCharacter = IsNameCharacter;
  gEngineHost.drawErrorTerm = [](oGraphPort& port, const BoxRect& box) {
    DrawTermCenteredInBox(port, gErrorTerm, box);
  };
}

}  // namespace

void InstallStatementView() {
  LoadEditorMetrics();
  RegisterStatementIcons();
  RegisterDirectCommands();
  ConnectToNotebooks();
  ConnectToEngine();
}

void PaintNotebook(Notebook& notebook, oNativePort& port, const BoxRect& box) {
  EnsureNotebookLayout(&notebook);
  const ScopedClip clip(port, box);
  port.eraseRect(box);
  // The return comes after the erasing, so a notebook that is being printed shows as an empty
  // area.
  if (notebook.root == gRootBeingPrinted) return;

  const DrawScope scope(port, &notebook);
  gTermClipBox = box;
  // The ground goes under the terms and the rest of the highlight over them, so DrawTerm has to
  // stay between the two calls.
  if (&notebook == gCurrentNotebook) DrawHighlightGround(port);
  DrawTerm(notebook.root);
  if (&notebook == gCurrentNotebook) DrawHighlight(port);
}

NotebookView::~NotebookView() { TypingRun::endBoth(); }

platform::Size NotebookView::contentExtent() {
  EnsureNotebookLayout(notebook);
  const BoxRect& box = Node(notebook->root).box;
  const int margin = ScreenLayoutPort().scale;
  return {box.right + margin, box.bottom + margin};
}

void NotebookView::drawContent(const BoxRect& area) {
  // The first view's width stands for all views of the notebook. When it changes, failed
  // statements are laid out again, but only later, not in the middle of this drawing.
  const int width = notebook->views.front()->bounds.width();
  if (std::exchange(notebook->paintedWidth, width) != width)
    ForEachStatement(notebook->root, [](Term statement) {
      if (HasFailed(statement)) RelayoutTermLater(statement);
    });
  PaintNotebook(*notebook, *this, area);
  // The list is emptied before the loop starts, so a draw that happens during runAnimation does
  // not start the same animations again.
  for (Term graph : std::exchange(notebook->runAtFirstDraw, {})) gViewCalls.runAnimation(graph);
}

void NotebookView::showHighlight(bool) { DrawPageBreakLines(*this); }

void NotebookView::periodicUpdate() { BlinkNotebookCaret(*this); }

PointDescription NotebookView::describePoint(BoxPoint point) {
  oScrollPane::describePoint(point);
  if (const std::optional<Hit> hit = HitInView(*this, point)) return hit->description;
  // With no hit the description covers a single pixel, so it holds for this point alone: (10, 20)
  // gives the box 10, 20, 11, 21.
  return {.box = {point.x, point.y, point.x + 1, point.y + 1}};
}

void NotebookView::mouseDown(BoxPoint point, bool isDoubleClick) {
  // The animation is asked first, even if the notebook is not the current one, and a click that
  // stops it does nothing else.
  if (gViewCalls.stopAnimationForClick(point) || notebook != gCurrentNotebook) return;
  // Ctrl+Alt has its own meaning in a graph, selected or not.
  const bool isForGraph = gOptionDown && FirstSelectedTerm() && IsGraphTerm(FirstSelectedTerm());
  // Such a press drags only what is already selected. It returns before endApplyMode, so apply
  // mode is not ended here.
  if (gCommandDown && !isForGraph && HitTestSelections(point))
    return gViewCalls.beginTermDrag(*this, point, isDoubleClick);
  gNotebookCalls.endApplyMode();
  Press(*this, point, isDoubleClick);
  RetrySelectedSavedErrors();
}

void NotebookView::rightMouseDown(BoxPoint point) {
  if (gViewCalls.stopAnimationForClick(point) || notebook != gCurrentNotebook) return;
  gNotebookCalls.endApplyMode();
  EndTypingRun();
  const std::optional<Hit> hit = HitInView(*this, point);
  const bool selects = hit && (hit->part == HitPart::Term || hit->part == HitPart::Icon);
  // A right click inside the selection keeps all of it, so the menu acts on every selected entry.
  // The comment being edited keeps its caret in the same way.
  if (selects && hit->entry.term != gEditedComment && !HitTestSelections(point)) Select(hit->entry);
  if (!selects) BeginNextAt(*this, point);
  UpdateNotebookViews(notebook);
  gViewCalls.showContextMenu(HasObjectSelected() ? ContextMenu::Compute : ContextMenu::Edit);
}

bool NotebookView::keyChar(int keyCode) {
  if (gViewCalls.feedTestModeKey(keyCode)) return true;
  // Test mode sees each key before the commands do, and a key that it takes never reaches them.
  const int command = KeystrokeCommandOf(keyCode);
  if (command != Command::None) ExecuteCommand(command);
  return command != Command::None;
}

bool NotebookView::doubleByteChar(int character) {
  // Such characters are accepted only in a comment that is being edited; elsewhere false tells the
  // caller that nothing was typed.
  if (!gEditedComment) return false;
  const ScopedHiliteOff off;
  TypeDoubleByteChar(character);
  return true;
}
