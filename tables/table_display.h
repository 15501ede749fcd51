// How a table looks in the notebook: a sentence with a chart and, when it is open, its buttons, the
// fields of its domain and a row for each value. Boxes and points are relative to the statement.
#pragma once

#include "engine/terms/term.h"
#include "portable/ui/cursor.h"

BoxRect MeasureTableStatement(Term table);
// The one at `gTermRect`.
void DrawTableStatement(Term table);
BoxRect TableCellBox(Term table, int cell);

// A press; false leaves it to the view.
bool HitTestTableStatement(Term table, BoxPoint point);
void DescribeTablePart(Term table, BoxPoint point, PointDescription& description);
