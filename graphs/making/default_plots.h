// The statements with which a graph begins, and those that the commands for adding give it. They
// are written with the names of the graph's bounds, so that they follow when these change.
#pragma once

#include "graphs/making/graph_roles.h"

// The graph stands in the current notebook. A new one also gets its ranges.
void BuildDefaultPlots(Term graph, GraphMode mode, const GraphRoles& roles);

// Raises unless a matrix of points or a table is selected.
void RequireScatterData(const SelectedData& selected);
