// Computing a result again must not rename its arbitrary constants.
#pragma once

#include "engine/terms/term.h"

// The names that were generated for `result` since the counter stood at `counterBefore` get the
// subscripts of those that only `earlier` has. The counter goes back unless a new name stays.
void ReuseArbitraryNames(Term result, Term earlier, int counterBefore);
