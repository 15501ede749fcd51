// Turning a 3-D graph with the mouse. One that is let go in motion spins on.
#pragma once

#include <optional>

#include "graphs/graph_view.h"

// For a step of the pointer. Unless it is free, an upright z axis stays upright.
void RotateView(GraphView& view, BoxPoint from, BoxPoint to, bool isFree);

// From the press, with `gGraphView` set up for the graph, to the release.
void StartRotationDrag(BoxPoint pressed, Term graph);

// Null when none spins.
Term SpinningGraph();
void StopSpin();
// Turns the graph on, if it is time.
void SpinStep();
std::optional<int> MillisecondsToSpinStep();
