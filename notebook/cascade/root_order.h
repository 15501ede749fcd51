// The factors of a polynomial come in an order of their own: x = 3 and -2, but -1.79 and 2.79. Who
// goes on with the larger solution must not get the other one when a coefficient is changed.
#pragma once

#include "engine/terms/term.h"

// After a conclusion was made again: puts its linear factors in the order, by their roots, that
// those of the formula before had, if a solution that was found through them is used.
void KeepOrderOfRoots(Term conclusion, Term before);
