// Names that a computation gives: none that stands in the notebook already, and the same ones when
// the result is computed again.
#pragma once

#include <span>

#include "engine/terms/term.h"

// The names that were generated for the formulas of `result` since the counter stood at
// `counterBefore` get the subscripts of those that only `earlier` has. The counter goes back unless
// a new name stays.
void ReuseArbitraryNames(std::span<const Term> result, std::span<const Term> earlier,
                         int counterBefore);

// The first n, from `first` on, for which name_n and the `count - 1` names after it stand nowhere
// in the notebook.
int UnusedSubscript(Term name, int first, int count = 1);
