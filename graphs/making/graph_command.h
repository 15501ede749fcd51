// The commands that make a graph of the selected equations and tables, or add to the nearest one.
#pragma once

#include <functional>

#include "engine/terms/owned.h"
#include "graphs/making/graph_type_info.h"

// The type counts only for a new graph. Returns the graph, or null when nothing was done.
Term GraphSelectedExpressions(GraphMode mode, GraphType type = GraphType::None);
// The same for a given graph, wherever the selection is.
Term AddSelectionToGraph(Term graph, GraphMode mode);
// A new graph of one variable as a curve over another, for which nothing is asked.
Term GraphVariableAgainst(Term dependent, Term independent, Term anchor);
// Runs `add`, which adds plots to the graph, as one step of Undo. If the graph had fitted bounds,
// it gets them again.
void AddPlots(Term graph, bool isFitted, const std::function<void()>& add);
// Two selected equations as two curves of one new graph. No menu item offers it so far.
void GraphSelectedPair();
// The whole part of a number, kept within the limits and within what 16 bits hold; the upper limit
// is looked at first. Nothing needs it so far.
int ClampToInt(double x, int low, int high);

// Indented under the anchor's statement; without an anchor, at the end of the notebook.
Term InsertGraphUnder(OwnedTerm graph, Term anchor);

// At start-up: registers the command codes and the pictures of the dialogs.
void InstallGraphMaking();
