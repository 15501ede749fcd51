#include "view/refresh.h"

#include <algorithm>

#include "engine/terms/payload.h"
#include "notebook/cascade/cascade.h"
#include "notebook/comments.h"
#include "notebook/file_view.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "portable/ui/application.h"
#include "portable/ui/ports/pix_cache.h"
#include "portable/ui/window.h"
#include "view/highlight.h"
#include "view/layout/metrics.h"
#include "view/layout/statements.h"
#include "view/layout/term_layout.h"
#include "view/print.h"

namespace {

void ClearLayout(Term term) {
  SetFlag(term, TermFlag::LayoutValid, false);
  if (IsPictureCachedKind(term)) ClearPixCacheEntry(term);
}

// Lays the statement out alone. True when that leaves all around it as it was: the usual case
// while typing, which so costs the same in a notebook of any length.
bool RelayoutInPlace(Notebook& notebook, Term statement, Term changed) {
  const Term container = Parent(statement);
  if (!container || IsTheoryTerm(statement) || IsGraphTerm(container)) return false;
  const std::optional<BoxRect> before = PlacedBox(statement);
  if (!before) return false;

  const BoxRect old = Node(statement).box;
  const auto marks = Node(statement).sizeLevel;
  for (Term term = changed; term != container; term = Parent(term)) ClearLayout(term);
  const DrawScope scope(ScreenLayoutPort(), &notebook);
  LayoutStatement(statement);
  const BoxRect& box = Node(statement).box;
  const int right = std::max(old.right, box.right);
  if (Node(statement).sizeLevel != marks || box.bottom != old.bottom ||
      (box.right != old.right && right >= Node(container).box.width()))
    return false;

  BoxRect renewed = *before;
  renewed.right += right - old.right;
  InvalidateNotebookBox(&notebook, renewed);
  return true;
}

// Declared names show the text and the class of their declaration.
void ClearLayoutsOfReferences(Term declaration) {
  if (!Is(declaration, Kind::Declaration) || !Parent(declaration)) return;
  ClearTermLayouts(DeclaredNameOf(declaration));
  WalkTermTree(Parent(declaration), [&](Term term) {
    if (Is(term, Kind::DeclaredName) && DeclarationOf(term) == declaration)
      ClearTermLayoutUpward(term);
  });
}

// Whoever names a whole statement may have changed anything in it, and its place too.
bool ClearWholeStatement(Term term) {
  if (term != EnclosingStatement(term) || term == gEditedComment) return false;
  if (!Is(term, Kind::MainTheory)) ClearTermLayouts(term);
  return true;
}

}  // namespace

Notebook* NotebookShowing(Term term) {
  Notebook* notebook = term ? NotebookOfTerm(term) : nullptr;
  return notebook && Encloses(notebook->root, term) ? notebook : nullptr;
}

void ClearTermLayoutUpward(Term term) {
  for (; term; term = Parent(term)) ClearLayout(term);
}

void RelayoutTerm(Term term) {
  if (!term) return;
  Notebook* notebook = NotebookShowing(term);
  const Term statement = EnclosingStatement(term);
  ClearLayoutsOfReferences(statement);
  const bool anythingChanged = ClearWholeStatement(term);
  if (notebook && !anythingChanged && RelayoutInPlace(*notebook, statement, term)) return;
  ClearTermLayoutUpward(term);
  EnsureNotebookLayout(notebook);
}

void RelayoutTermLater(Term term) {
  Notebook* notebook = NotebookShowing(term);
  if (notebook && HasFlag(notebook->root, TermFlag::LayoutValid)) InvalidateNotebookViews(notebook);
  ClearLayoutsOfReferences(term);
  ClearWholeStatement(term);
  ClearTermLayoutUpward(term);
}

void RelayoutAndRedrawTerm(Term term) {
  RelayoutTerm(term);
  InvalidateTermDisplay(term);
}

void RelayoutBody(Term container) {
  ClearTermLayoutUpward(container);
  EnsureNotebookLayout(NotebookShowing(container));
}

void InvalidateTermDisplay(Term term) {
  Notebook* notebook = NotebookShowing(term);
  const std::optional<BoxRect> box = notebook ? PlacedBox(term) : std::nullopt;
  if (!box) return;
  const DrawScope scope(ScreenLayoutPort(), notebook);
  if (IsStatementTerm(term) && !IsStatementLayoutCurrent(term))
    RelayoutBody(term);
  else
    InvalidateNotebookBox(notebook, *box);
}

void TermChanged(Term term) {
  NoteStatementEdited(term);
  RelayoutTerm(term);
}

void TermChangedNoRedraw(Term term) {
  NoteStatementEdited(term);
  ClearLayoutsOfReferences(EnclosingStatement(term));
  ClearTermLayoutUpward(term);
}

void RelayoutNotebook(Notebook* notebook) {
  if (!notebook) return;
  ClearTermLayouts(notebook->root);
  EnsureNotebookLayout(notebook);
}

void EnsureNotebookLayout(Notebook* notebook) {
  if (!notebook || notebook->root == gRootBeingPrinted) return;
  if (HasFlag(notebook->root, TermFlag::LayoutValid)) return;
  const BoxRect before = Node(notebook->root).box;
  {
    const DrawScope scope(ScreenLayoutPort(), notebook);
    LayoutStatement(notebook->root);
  }
  SetFlag(notebook->root, TermFlag::Hidden, false);
  if (Node(notebook->root).box != before)
    for (FileView* view : notebook->views) view->fitContent();
  InvalidateNotebookViews(notebook);
}

void InvalidateNotebookViews(Notebook* notebook) {
  if (!notebook) return;
  for (FileView* view : notebook->views)
    if (view->hasWindow()) view->invalidateBox();
}

void InvalidateNotebookBox(Notebook* notebook, const BoxRect& box) {
  if (!notebook) return;
  const BoxRect reach = WithInkMargin(box);
  for (FileView* view : notebook->views)
    if (view->hasWindow()) view->invalidateBox(&reach);
}

void RefreshNotebookViews(Notebook* notebook) {
  InvalidateNotebookViews(notebook);
  UpdateNotebookViews(notebook);
}

void UpdateNotebookViews(Notebook* notebook) {
  if (!notebook || gPainting) return;
  for (FileView* view : notebook->views)
    if (view->hasWindow()) view->window()->updateNow();
}
