// What the files of the integration engine share.
#pragma once

#include "engine/terms/owned.h"

// Whether the term is a product whose last two factors are d and a variable.
bool EndsInDifferential(Term term);
// Raises when the variable of integration is a constant.
void CheckDifferentialVariable(Term x);
// Adds a newly named constant while Auto Casing is on.
OwnedTerm WithArbitraryConstant(OwnedTerm antiderivative);
