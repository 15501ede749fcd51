// Derivatives that the rules find by themselves, while all other names stand still.
#pragma once

#include <functional>

#include "engine/terms/owned.h"

// derive(f), while a constant stands in for each variable but x that no statement defines.
OwnedTerm WithOthersStill(OwnedTerm f, Term x, const std::function<OwnedTerm(OwnedTerm)>& derive);

// Whether f is written with x, and with other variables that are then parameters: in k x^2 k stands
// still, but v alone may well change with t. R is a parameter, too, where f is the integral of r^3
// up to R.
bool HasParameters(Term f, Term x);
// work(f), while these are constants.
OwnedTerm WithParametersStill(OwnedTerm f, Term x, const std::function<OwnedTerm(OwnedTerm)>& work);

// The same for the variable of an operator around f.
OwnedTerm WithBoundStill(OwnedTerm f, Term variable,
                         const std::function<OwnedTerm(OwnedTerm)>& derive);

// The same for those that a partial derivative by x lets stand although they have a definition.
OwnedTerm WithNamesBesideStill(OwnedTerm f, Term x,
                               const std::function<OwnedTerm(OwnedTerm)>& derive);

// Carries out each derivative in the term that the rules find. The others stay as they are.
OwnedTerm WithDerivativesFound(OwnedTerm term);
