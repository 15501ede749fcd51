// Splitting a polynomial into linear factors. Private to the engine.
#pragma once

#include "engine/algebra/polynomial.h"

// The product of the leading coefficient and the monic factors.
OwnedTerm FactorPolynomial(Polynomial polynomial);
