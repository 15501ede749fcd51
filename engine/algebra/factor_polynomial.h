// Splitting a polynomial into linear factors. Private to the engine.
#pragma once

#include "engine/terms/owned.h"

// The product of the leading coefficient and the monic factors of a sum in the main variable.
OwnedTerm FactorPolynomial(OwnedTerm sum);
