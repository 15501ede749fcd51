// What the files of the integration engine share.
#pragma once

#include "engine/terms/owned.h"

// Raises when the variable of integration is a constant.
void CheckDifferentialVariable(Term x);
// Adds a newly named constant while Auto Casing is on.
OwnedTerm WithArbitraryConstant(OwnedTerm antiderivative);
// The differential stays out of the reach of an operator in the integrand.
OwnedTerm SimplifiedIntegrand(OwnedTerm f);
OwnedTerm Integrated(Term x, OwnedTerm f);
// 1/u^n -> u^-n,  1/exp(u) -> exp(-u); null for other divisors. The table knows the roots of more
// than a linear u as they are.
OwnedTerm ReciprocalAsPower(Term x, Term b);
// n/m -> q + a/u + b/v + ..., with the factors u, v, ... of m. Null when one side of the quotient,
// which is only lent, is no polynomial in x.
OwnedTerm InPartialFractions(Term quotient, Term x);
// Other ways of writing an open integral, which is only lent; null when it has no such way. First,
// with its integrand in plainer parts: partial fractions, and powers and roots without products.
OwnedTerm WithPlainIntegrand(Term open);
// ln(u) g -> ln(u) G - the integral of G u'/u; null also when G is not found.
OwnedTerm LogarithmByParts(Term open);
// sin(u) cos(u) -> sin(2 u)/2, and so on
OwnedTerm WithWavesMultiplied(Term open);
// (c u)^n -> c^n times the integral of u^n, into which Simplify would put the constant back.
OwnedTerm WithConstantsOutside(Term open);
// The antiderivative of an open integral over a polynomial times sin(u), e^u or the like, with a
// linear u; null for any other integral, which is only lent.
OwnedTerm IntegrateTimesPolynomial(Term open);

// F | x=a, x=b, at the one or two limits of the integral, which is only lent.
OwnedTerm EvaluatedAtLimits(OwnedTerm antiderivative, Term integral, Term x);
// False when, strictly between numeric limits, the integrand has a pole, or the boundary term a
// pole or a jump once its integrals are carried out. The integral has both limits or none.
bool MayEvaluateAtLimits(Term boundaryTerm, Term integral, Term x);
// F(b) - F(a), simplified, for an antiderivative that was found by hand; null when that is not the
// value of the integral. What holds an open integral is not checked.
OwnedTerm ConfirmedDifference(Term antiderivative, Term integral, Term x);
// The integral itself comes back when the antiderivative would not give its value.
OwnedTerm IntegrateBetweenLimits(OwnedTerm integral, Term x);
// Whether a rewritten integrand has the values of the integral's own between its two limits.
bool MaySimplifyIntegrand(Term integral, Term simplified, Term x);
