// Rewriting the bounds of a graph. Nothing here redraws it or records anything for Undo.
#pragma once

#include "engine/terms/owned.h"

// The bounds are simplified, and their numbers rounded to a step that suits their distance. The
// names in them are those that the graph sees. Both mark the notebook changed.
void SetGraphBounds(Term graph, OwnedTerm xLow, OwnedTerm xHigh, OwnedTerm yLow, OwnedTerm yHigh);
void SetGraphBounds3D(Term graph, OwnedTerm xLow, OwnedTerm xHigh, OwnedTerm yLow, OwnedTerm yHigh,
                      OwnedTerm zLow, OwnedTerm zHigh);

// Moves both numbers outward, until rounding them as bounds leaves them as they are.
void WidenToRoundBounds(double& low, double& high);

// Makes the bounds enclose what matters of the first curve, surface, contour, scatter plot or
// single arrow, and of the others as far as the first stays legible. An error is shown, and leaves
// the bounds as they were.
void FitGraphBoundsToData(Term graph);
// Whether the graph has just these bounds, and not some that the user has chosen.
bool HasFittedBounds(Term graph);
// The shades of a density plot stand for 0...1. If its values lie elsewhere, their range is written
// beside them.
void FitShadesToData(Term density);
