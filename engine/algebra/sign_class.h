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

// The value, finite or not, of a scalar that depends on no variable.
std::optional<Complex> ConstantValueOf(Term term);

// sin(pi) and the like, whose value is only nearly 0, written as 0.
OwnedTerm WithExactZeros(OwnedTerm term);
bool IsVanishingCircularFunction(Term term);
