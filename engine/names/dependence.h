// How a term depends on a variable. Names count with the values that working statements give them.
#pragma once

#include "engine/terms/term.h"

// Whether the term is constant with respect to the variable; with null, to every variable.
bool IsFreeOf(Term term, Term variable);
inline bool IsFreeOfVariables(Term term) { return IsFreeOf(term, nullptr); }
// The same for a function, whose arguments do not count: with f(?a) = x ?a, even f(3) depends on x.
bool IsFunctionFreeOf(Term function, Term variable);

// Whether the term has the form a x + b, with a and b free of x.
bool IsLinearIn(Term term, Term variable);
