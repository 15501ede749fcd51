// Dropping the first selected statement onto a graph, which gains a plot of it. Dragging does not
// offer graphs as targets so far.
#pragma once

#include <optional>

#include "engine/terms/term.h"

// The box of the graph whose picture lies at the point of the current notebook, for marking it as
// the target. With `drop` the statement is dropped there.
std::optional<BoxRect> DropOntoGraphEntry(BoxPoint point, bool drop);

// The point counts from the graph's corner, in points.
void DropStatementOnGraph(Term graph, BoxPoint point);
