/*
 * The steps that gestures on a graph have in common: placing its frame or projection, following
 * the mouse with feedback, turning the outcome into new bounds and keeping Undo in step. Placing
 * leaves its result in `gGraphView`, which describes one graph at a time, so it has to be done
 * again before another graph is measured. A drag is enclosed by BeginGraphDrag and EndGraphDrag.
 */
#include "graphs/handling/gesture.h"

#include <cstdlib>

#include "engine/algebra/formula.h"
#include "engine/names/names.h"
#include "engine/numeric/evaluator.h"
#include "graphs/graph_display.h"
#include "graphs/graph_view.h"
#include "graphs/handling/graph_animation.h"
#include "graphs/making/graph_bounds.h"
#include "notebook/file_view.h"
#include "notebook/name_questions.h"
#include "notebook/notebook_calls.h"
#include "notebook/undo.h"
#include "portable/runtime/scoped.h"
#include "view/executor.h"
#include "view/highlight.h"
#include "view/refresh.h"

using namespace formula;

BoxRect PlaceGraphFrame(Term graph) {
  // The order matters: the layout has to be up to date before the term's rectangle is computed,
  // and the frame is derived from that rectangle.
  EnsureNotebookLayout(NotebookOfTerm(graph));
  ComputeTermScreenRect(graph);
  SetGraphViewRect(graph);
  return gGraphView.frame;
}

void PlaceGraphProjection(Term graph) {
  PlaceGraphFrame(graph);
  EnsureVarTable(graph);
  SetUpGraphProjection(graph);
}

bool HasLeft(BoxPoint from, BoxPoint to) {
  constexpr int kTrembling = 6;
  // Moves of 3 across and 3 down still count as trembling, 4 and 3 do not.
  return std::abs(to.x - from.x) + std::abs(to.y - from.y) > kTrembling;
}

void TrackWithFeedback(const std::function<void()>& toggle,
                       const std::function<void(BoxPoint)>& move) {
  UpdateNotebookViews(gCurrentNotebook);
  const auto follow = [&](BoxPoint point) {
    // `toggle` has to undo itself: the first call removes the old feedback before `move` changes
    // what it is drawn from, the second shows the new.
    toggle();
    move(point);
    toggle();
  };
  toggle();
  gCurrentFileView->trackMouse(follow, [&](BoxPoint) { toggle(); });
  toggle();
}

void ReplaceGraphBounds(Term graph, const std::function<OwnedTerm(GraphAxis, int end)>& bound) {
  // All bounds are collected, low before high for each axis, before any is replaced, so `bound`
  // can still read the old ones.
  Terms b;
  for (int axis = 0; axis < AxisCount(graph); ++axis)
    for (const int end : {0, 1}) b.push_back(bound(GraphAxis(axis), end));
  if (AxisCount(graph) == 2)
    return SetGraphBounds(graph, std::move(b[0]), std::move(b[1]), std::move(b[2]),
                          std::move(b[3]));
  SetGraphBounds3D(graph, std::move(b[0]), std::move(b[1]), std::move(b[2]), std::move(b[3]),
                   std::move(b[4]), std::move(b[5]));
}

OwnedTerm OffsetBoundTerm(Term graph, Term bound, double value) {
  const ScopedSet context(gNameContextTheory, graph);
  // The bound keeps its symbolic form: pi moved to 4 becomes pi + 0.858...
  return Copy(bound) + Real(value - EvaluateToReal(bound));
}

void BeginGraphDrag(Term graph) {
  BeginTentativeUndoList();
  RecordUndoReplace(graph);
}

void EndGraphDrag(Term graph, bool isTakenBack) {
  if (isTakenBack) WithdrawUndo(graph);
  SettleTentativeUndoList();
}

void ShowChangedGraph(Term graph) {
  const bool isWanted =
      gCurrentPrefs->alwaysRedraw || HasGraphBit(graph, GraphBit::RedrawRequested);
  if (isWanted && HasGraphBit(graph, GraphBit::DrawsFast) && !HasGraphPicture(graph))
    RedrawGraph(graph);
  UpdateNotebookViews(gCurrentNotebook);
}

void ClickGraph(Term graph) {
  {
    // The braces end the pause of the highlight and the questions about names before the graph is
    // animated or updated.
    const ScopedHiliteOff hiliteOff;
    const NameQuestions questions({graph});
    ResolvePendingNames();
    EndTypingRun();
    // Delete and what is typed next must not go to a formula that may be out of sight.
    SelectOnly(graph);
  }
  if (HasGraphBit(graph, GraphBit::Animated)) return RunAnimation(graph);
  UpdateGraph(graph, true);
  ShowChangedGraph(graph);
}
