// Moving the selection through the formulas of the current notebook. Entries are taken in their
// simplest form (entries.h).
#pragma once

#include <vector>

#include "view/typing/edit.h"

// A sign leaves these by itself, as one doesn't see where they end.
inline constexpr KindSet kUnseenEnds{Kind::Power, Kind::Subscript, Kind::Quotient};

// The places where the caret can rest in a formula.
SelectionEntry FirstStop(Term formula);
SelectionEntry LastStop(Term formula);
// For a caret before the x of "5x", the 5; else null. To the eye, after the 5 is the same place.
Term NumberJustBefore(const SelectionEntry& caret);
// To the left (-1) or right (1), also into a neighbouring statement.
SelectionEntry NextStop(const SelectionEntry& entry, int direction);
// The end of the formula just above the statement, or the comment that stands there; else empty.
SelectionEntry EndOfLineAbove(Term statement);

bool IsArrow(int code);
bool IsSelectionCommand(int code);
// What takes the entry's place. Only Select Next changes the formula.
std::vector<SelectionEntry> RunSelectionCommand(Edit& edit, const SelectionEntry& entry, int code);
