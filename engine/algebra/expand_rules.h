// What the files of Expand's rules share. Private to the engine.
#pragma once

#include "engine/terms/owned.h"

// The term after an ExpandStep, while the running expansion still descends; else the term itself.
OwnedTerm ExpandedAsChild(OwnedTerm term);

// u of u^3, and any other term itself.
Term BaseOfWholePower(Term term);

// v of w = u v, where both are polynomials; null when u doesn't divide w.
OwnedTerm ExactQuotient(Term w, Term u);

OwnedTerm ExpandProduct(OwnedTerm product);
OwnedTerm ExpandPower(OwnedTerm power);
OwnedTerm ExpandQuotient(OwnedTerm quotient);

// The sum or product of the body over the index of a summation or iterated product; null when the
// bounds do not allow it. Both terms are only lent.
OwnedTerm ExpandOverIndex(Term body, Term iterator);

// sum^n written down at once by the multinomial theorem; null unless every summand is a number
// times whole powers of names and function calls. The sum is only lent.
OwnedTerm MultinomialExpansion(Term sum, int n);
// The product of such sums, multiplied out and collected; null unless every coefficient stays
// exact.
OwnedTerm ProductOfPolynomials(std::span<const Term> sums);
// A polynomial multiplied out, if that is shorter; any other term as it is.
OwnedTerm ShorterPolynomial(OwnedTerm term);
