// Taking the factors that all summands share out of a sum.
#pragma once

#include "engine/terms/owned.h"
#include "engine/terms/term.h"

// sum = common * remaining
struct CommonFactors {
  OwnedTerm common;     // a product; without factors when nothing is shared
  OwnedTerm remaining;  // the sum itself, its summands divided
};

// Consumes the sum.
CommonFactors ExtractCommonFactors(Term sum);
