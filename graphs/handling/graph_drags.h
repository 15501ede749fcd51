// Resizing, scrolling and cutting. Each begins at a press, with `gGraphView` set up for the graph,
// and returns at the release.
#pragma once

#include <array>
#include <vector>

#include "engine/terms/term.h"

// These two save the graph for Undo when they change it.
void StartResizeDrag(BoxPoint pressed, Term graph);
void StartScrollDrag(BoxPoint pressed, Term graph);

// The new lower and upper bound of each axis; empty when nothing was cut out.
using GraphCut = std::vector<std::array<double, 2>>;
GraphCut StartKnifeDrag2D(BoxPoint pressed);
GraphCut StartKnifeDrag3D(BoxPoint pressed, Term graph);
