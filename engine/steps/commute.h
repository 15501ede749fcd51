// Reordering the terms of a sum, a product or a dot product.
#pragma once

#include <cstdint>
#include <span>

#include "engine/steps/selected_part.h"

inline bool IsCommutableTerm(Term term) { return IsNaryTerm(term) || Is(term, Kind::DotProduct); }

// The children first to end - 1 are to stand before the one that is now at the destination.
bool CanMoveChildRange(Term term, int first, int end, int destination);
void MoveChildRange(Term term, int first, int end, int destination);

// The step of the Commute command: the children in reverse order. Consumes the term.
Term CommuteStep(Term term);

// Moves a dragged range again, in place. The first of the recorded words is its destination.
void ReapplyCommuteDrag(SelectedPart part, std::span<const std::int32_t> words);
