// What the presses and drags in a graph have in common. Their points are the notebook's, and they
// run in the current view with the metrics of the screen.
#pragma once

#include <functional>

#include "engine/numeric/range.h"
#include "engine/terms/owned.h"
#include "graphs/graph_node.h"

// Sets `gGraphView` to the graph's frame on the screen, and answers that frame.
BoxRect PlaceGraphFrame(Term graph);
// The same with the whole projection; raises for bad bounds.
void PlaceGraphProjection(Term graph);

// Whether the pointer has left a place by more than the trembling of a hand.
bool HasLeft(BoxPoint from, BoxPoint to);

// Follows the mouse with feedback that a second `toggle` takes away; `move` changes it meanwhile.
// None is left on the screen afterwards.
void TrackWithFeedback(const std::function<void()>& toggle,
                       const std::function<void(BoxPoint)>& move);

// The end is 0 for the lower bound and 1 for the upper.
inline Term GraphBound(Term graph, GraphAxis axis, int end) {
  return BoundOfRange(GraphRange(graph, axis), end);
}
// Asks for all new bounds before it stores any.
void ReplaceGraphBounds(Term graph, const std::function<OwnedTerm(GraphAxis, int end)>& bound);
// A sum with that value, in which the bound keeps its form: pi + 0.25.
OwnedTerm OffsetBoundTerm(Term graph, Term bound, double value);

// A drag that changes the graph as it goes is one step of Undo, from its first movement. Esc takes
// it back to where it began: once the caller has put the graph back, the earlier step is there
// again.
void BeginGraphDrag(Term graph);
void EndGraphDrag(Term graph, bool isTakenBack);

// After a change: a fast graph that lacks its picture gets it now, others wait their turn.
void ShowChangedGraph(Term graph);
// A press and release in one place selects the graph, and plays an animation or draws it again.
void ClickGraph(Term graph);
