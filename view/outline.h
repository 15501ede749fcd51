// Moving, indenting, folding and unfolding the outline groups of the current notebook.
#pragma once

#include <optional>

#include "engine/terms/term.h"

// Moves the group at `start` behind the statement at `position`, or behind that one's group, and
// to that statement's level. The caller lays the container out again.
void MoveOutlineGroup(Term container, int start, int position, bool afterGroup, bool oneDeeper,
                      bool hidden);

// Moves the groups of the selected statements one level right (1) or left (-1).
void IndentSelection(int step);
void SetSelectionCollapsed(bool collapsed);
// Exposes or collapses the selected statements, whichever changes the first.
void ToggleSelectionMarks();
void ExposeOrCollapseAll(bool collapse);

// Whether the selected statements can be dropped at the point, and then the line that shows where.
// With `drop` they are moved there.
std::optional<BoxRect> HitTestGroupHandles(BoxPoint point, bool drop);
