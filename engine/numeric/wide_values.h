// Values whose parts leave the range of a double although they do not, such as that of 200!/198!.
#pragma once

#include <cfenv>
#include <cmath>

#include "engine/numeric/operand.h"

// True of infinities, of what has no value, and of a 0 that may have underflowed.
inline bool IsOutOfRange(Operand value) {
  if (value.isStacked()) return IsTopScalar() && HasNaN(TopEntry().element(0));
  return !value.isInteger() && !std::isnormal(value.number) &&
         (value.number != 0 || std::fetestexcept(FE_UNDERFLOW) != 0);
}
// The value of the term, or the one found so far where this is no help: its parts are not real, or
// the whole is out of range, too.
Operand ValueThroughWideParts(Term term, Operand found);
inline Operand WithinRange(Term term, Operand found) {
  return IsOutOfRange(found) ? ValueThroughWideParts(term, found) : found;
}

inline constexpr int kOutOfRange = FE_OVERFLOW | FE_UNDERFLOW;
// Of a term whose evaluation has raised one of these flags: its true value where that can be told,
// and then the flags tell of that alone, not of its parts.
double ValueInWideRange(Term term, double found);
// The binary logarithm of its magnitude, also where that is no double any more; NaN where it can't
// be told.
double LogarithmInWideRange(Term term);
