// Finding the differential "d x" in an integrand.
#pragma once

#include "engine/terms/owned.h"
#include "engine/terms/term.h"

// Whether the term is a product whose last two factors are d and a variable.
bool EndsInDifferential(Term term);
// The factors before d x; null unless the term ends in a differential and has such factors.
OwnedTerm FactorsBeforeDifferential(Term term);

// x of the last product in the integrand that ends in d x, not looking into inner integrals; null
// when there is none.
Term FindDifferentialVariable(Term integrand);
inline bool IsIntegralWithoutLimits(Term term) {
  return Is(term, Kind::Integral) && ChildCount(term) == 1;
}
// Whether the term is just d x.
bool IsDifferentialProduct(Term term);

// The result of a step on a part, for its place: 0 in place of an integrand with d x is 0 d x, or
// the integral would have no variable.
OwnedTerm WithDifferentialOf(Term part, int selectionCode, OwnedTerm result);
