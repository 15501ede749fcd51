// The Factor family. Every function consumes its argument, also when it ends in an error.
#pragma once

#include "engine/terms/owned.h"

// Integers into primes, polynomials into linear factors, like powers into one power.
Term FactorTerm(Term term);

// Also the sums in a product, quotient or power: (x^2 - 9)/(x^2 + 6 x + 9) becomes (x - 3)/(x + 3).
// The Factor command runs this step with Auto Simplify switched off.
Term FactorThroughout(Term term);

// As Factor, with whole coefficients: x - 1/2 becomes (1/2) (2 x - 1).
Term FactorNiceTerm(Term term);

// As Factor, with conjugate roots left together in real quadratics.
Term FactorOverRealsTerm(Term term);

// Factors what stands under roots and in the bases of powers: the first step of Reduce Root.
Term FactorInsideRoots(Term term);

// (-a b/c)^n -> (-1)^n a^n b^n/c^n    n whole, and all are scalars
OwnedTerm RaisedByFactors(OwnedTerm base, Term n);

// The prime factors of a signed integer.
Term FactorInteger(Term term);
// The prime factors of a whole real, or of both parts of a real that is a fraction.
Term FactorReal(Term term);
// Larger reals are left as they are.
inline constexpr double kLargestFactoredReal = 1e18;
