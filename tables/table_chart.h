// The small chart of a table's values.
#pragma once

#include "engine/terms/term.h"
#include "portable/ui/ports/port.h"

// It grows with the logarithm of the number of values.
int TableChartWidth(int count, int portScale);
// The table's smallest and largest value must be up to date.
void DrawTableChart(Term table, oGraphPort& port, const BoxRect& box);
