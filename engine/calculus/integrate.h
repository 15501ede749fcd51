// Symbolic integration. The functions that return a term take their argument over.
#pragma once

#include "engine/terms/term.h"
#include "portable/runtime/transient.h"

// Whether a message has said that an integral cannot be taken. Each command begins with false, so
// that it says so once, however many passes meet the integral.
inline bool& gToldOfOpenIntegral = Transient(false);

// Simplify's rule for an integral: its antiderivative, evaluated at the limits if it has any. What
// cannot be integrated comes back as an integral.
Term IntegrateIntegral(Term integral);
// Expand's rule: integrates (p/q) d x by partial fractions; any other integral is left as it is.
Term IntegrateRationalIntegral(Term integral);

// f(b) - f(a) as limits, when f is not simply defined at an end; else null. All stay the caller's.
Term DifferenceAtOpenEnds(Term f, Term x, Term a, Term b);

// The antiderivative by x, which stays the caller's. With null, the integrand holds its
// differential.
Term Integrate(Term x, Term integrand);
// The integral of the simplified integrand by x, left open; x as above.
Term WrapUnevaluatedIntegral(Term x, Term integrand);

// du/dx, or null when that is zero, also by the values of its names. Both stay the caller's.
Term DerivativeOrNull(Term u, Term x);
// a/b, or a when b is 1.
Term DivideUnlessOne(Term a, Term b);
