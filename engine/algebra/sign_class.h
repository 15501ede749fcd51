// What is known of the sign of a term, from its value or from the bounds of a name.
#pragma once

#include <optional>

#include "engine/numeric/complex.h"
#include "engine/terms/owned.h"

// What a term may be. Only a term with a value has exactly one bit.
struct Sign {
  enum : int { Positive = 1, Zero = 2, Negative = 4, NonReal = 8, Unknown = 63 };
};

int SignClass(Term term);
// The same of a term that is taken to be real, as the sides of an inequality are: e^x is positive.
int SignOfReal(Term term);
// Whether i stands in the term, or behind a name or function in it. Names without a value are real.
bool MayBeNonReal(Term term);
// Positive and Negative change places.
int OppositeSign(int sign);

// Of an exponent in lowest terms. Unknown where it has no real value.
enum class Parity { Unknown, EvenDenominator, Odd, EvenNumerator };
Parity ParityOf(Term exponent);

// The value, finite or not, of a scalar that depends on no variable.
std::optional<Complex> ConstantValueOf(Term term);

// sin(pi) and the like, whose value is only nearly 0, written as 0.
OwnedTerm WithExactZeros(OwnedTerm term);
bool IsVanishingCircularFunction(Term term);
