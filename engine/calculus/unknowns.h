// Which letter an equation is solved for when nobody has said which.
#pragma once

#include <span>
#include <vector>

#include "engine/algebra/formula.h"

// The names that are unknown in f = 0, the likeliest first. A product is given by its factors. The
// statement is the equation's, or else the one that is being computed.
formula::Terms UnknownsOf(std::span<const Term> factors, Term statement = nullptr);

// Not for the x of k - x^3 - x = 0, but for k.
bool HasShortSolution(Term x, Term factor);

// The names that are free in the term, or in the whole of which it is a part, each once.
void CollectNames(Term term, std::vector<Term>& found, Term whole = nullptr);
