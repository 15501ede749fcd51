// Expand and MiniExpand: multiplying out, dividing, writing out sums and matrix operations.
// Every function consumes its argument, also when it ends in an error.
#pragma once

#include "engine/terms/term.h"

// The step of the Expand command: all levels, then Simplify until stable.
Term ExpandTerm(Term term);

// The step of the MiniExpand command: the outermost level only.
Term MiniExpandTerm(Term term);

// One node, within the running expansion's mode and allowance of steps; nothing is tidied after.
Term ExpandStep(Term term);
