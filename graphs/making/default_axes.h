// The usual axes and grid lines of each system of coordinates. They go among the building blocks of
// the graph, which must be the name context.
#pragma once

#include "graphs/making/graph_roles.h"

void AddDefaultAxes(Term graph, const GraphRoles& roles);
void AddDefaultGridLines(Term graph, const GraphRoles& roles);
