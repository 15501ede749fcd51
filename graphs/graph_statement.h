// Graphs and tags as statements of the notebook: the frame, and under it the sentences of the
// animation and of the ranges, and the plots.
#pragma once

#include "engine/terms/term.h"

BoxRect MeasureGraph(Term graph);
// The one at `gTermRect`.
void DrawGraphStatement(Term graph);
// The point is relative to the statement. False leaves the press to the view.
bool PressGraph(Term graph, BoxPoint point, bool isDoubleClick);

// Fills the view's handlers of graphs and tags.
void InstallGraphStatements();
