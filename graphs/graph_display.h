// A graph's picture in the notebook. Painting only copies the picture from the cache; when there is
// none, the graph waits in its notebook's queue and is drawn in idle time.
#pragma once

#include "engine/terms/term.h"

// After every change to what a graph shows: its picture, its samples and its sources go. With
// `force` it is drawn again even in a notebook that redraws only on request.
void UpdateGraph(Term graph, bool force = false);
void UpdateGraphsIn(Term container);
// Only the picture goes.
void RebuildGraphDisplay(Term graph, bool force = false);
