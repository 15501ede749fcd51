// The rules of differentiation. A derivative is written as an operator, d/dx or the differential d,
// times what it acts on.
#pragma once

#include "engine/terms/term.h"

// Takes over the product D u and pushes the operator into the operand, without simplifying. What no
// rule covers comes back as D u, and so does d x, whatever value x has. Frees everything when it
// ends in an error.
Term DifferentiateApplication(Term application);

// The same for an operator, which stays the caller's, and an operand, which is taken over.
Term Differentiate(Term derivativeOperator, Term operand);
