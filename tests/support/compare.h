// Whether two terms are the same: as trees, or in value.
#pragma once

#include <string>

#include "engine/terms/term.h"

// Node by node: the integer 4 is not the real 4.0, reals agree to 1e-9, names by their text.
bool SameTree(Term a, Term b);

// The following give the names that have no value several fixed positive values, and pass over the
// points at which a side is not finite. They return what is wrong, or nothing.
std::string DifferenceInValue(Term actual, Term expected);
// Compares the numeric derivative of the antiderivative by the variable with the integrand.
std::string DifferenceInDerivative(Term antiderivative, Term integrand, Term variable);
