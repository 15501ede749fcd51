// The canonical order of summands and factors: it makes like terms meet and equal expressions
// look alike. The comparators are not a strict weak order, so never hand them to std::sort.
#pragma once

#include <cstdint>

#include "engine/terms/term.h"

// Where the first of two terms stands relative to the second.
enum class Order { Before = 1, After = 2, Equal = 3 };

// The order of summands: variables before constants, x^2 before x. Not called yet.
Order CompareSumTerms(Term a, Term b);
// The same for a caller that already knows that both terms are of one class.
Order CompareSumTermsOfOneClass(Term a, Term b);
// Compares two summands or factors through their powers and roots.
Order CompareSumTermParts(Term a, Term b);
Order CompareInSumOrder(Term a, Term b);

// The order of factors: constants before variables, x before x^2.
Order CompareProductFactors(Term a, Term b);
// The same for a caller that already knows that both terms are of one class.
Order CompareFactorsOfOneClass(Term a, Term b);
Order CompareInProductOrder(Term a, Term b);

// term^(n/d), written as the term itself or as a square root where that fits. Consumes the term.
Term MakeRationalPower(Term term, int32_t numerator, int32_t denominator);
// (n/d) term, the coefficient joining an existing product. Consumes the term.
Term MakeScaledTerm(Term term, int32_t numerator, int32_t denominator);
