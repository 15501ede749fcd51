// Simplify's rules for powers, roots and the values of constants. Private to the engine.
#pragma once

#include "engine/terms/owned.h"

OwnedTerm SimplifyPower(OwnedTerm power);
// Of ln to e, log to 10 and log_b to b.
bool IsLogarithmTo(Term base, Term f);
// Of a square root or an n-th root.
OwnedTerm SimplifyRoot(OwnedTerm root);

OwnedTerm SimplifyFactorial(OwnedTerm factorial);
OwnedTerm SimplifyAbsoluteValue(OwnedTerm term);
// The exact value of a function of constants, or else the application itself.
OwnedTerm RecognizeConstantValue(OwnedTerm application);
