// How far a calculated value hangs on rounding, found by shaking all intermediate values.
#pragma once

#include "engine/terms/term.h"

// The largest change of the value, or of an element of a matrix; 0 for a term without a finite
// value.
double RoundingNoiseOf(Term term);
// Whether the term has a value, and that is 0 for all that its digits tell.
bool VanishesWithinRounding(Term term);
// Whether the term has decimals in it, and no name of the user's.
bool IsInexact(Term term);
inline bool IsInexactZero(Term term) { return IsInexact(term) && VanishesWithinRounding(term); }
