// Turns decimal values back into exact terms. Each function returns a new term, or null when no
// exact form agrees with the value.
#pragma once

#include "engine/numeric/complex.h"
#include "engine/terms/term.h"

// A fraction with parts up to 65535, or a + sqrt(b) with fractions a and b. NaN gives the
// placeholder and an infinity its name.
Term RecognizeFraction(double x);

// That, times pi or e, or its square root; `extended` adds multiples of pi^2, powers of e and cube
// roots.
Term RecognizeExactValue(double x, bool extended = false);
// A part below this share of the other is dropped.
inline constexpr double kNegligiblePart = 1e-8;
Term RecognizeExactComplex(Complex z);

// The integer for a denominator of 1, else the quotient.
Term FractionTerm(int numerator, int denominator);

// Whether the term is a real or complex number that is written with a decimal.
bool IsInexactNumber(Term term);
// Likewise, but with so many digits that more may have been cut off, as those of pi; 1.5 is 3/2.
bool IsRoundedNumber(Term term);

// The step of the UnCalculate command: takes the term and returns it with every decimal number that
// has an exact form replaced by that.
Term UnCalculateTerm(Term term);
