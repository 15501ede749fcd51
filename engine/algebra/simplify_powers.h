// Simplify's rules for powers, roots and the values of constants. Private to the engine.
#pragma once

#include "engine/terms/owned.h"

OwnedTerm SimplifyPower(OwnedTerm power);
// Makes v ln(u) of ln(u^v), and u exp(v) of exp(ln(u) + v). Null when no law applies, and the call
// is then as it was.
OwnedTerm ApplyLogarithmLaws(Term call);
// Of a square root or an n-th root.
OwnedTerm SimplifyRoot(OwnedTerm root);

OwnedTerm SimplifyFactorial(OwnedTerm factorial);
OwnedTerm SimplifyAbsoluteValue(OwnedTerm term);
// The exact value of a function of constants, or else the application itself.
OwnedTerm RecognizeConstantValue(OwnedTerm application);
