// Values whose parts leave the range of a double although they do not, such as that of 200!/198!.
#pragma once

#include "engine/numeric/operand.h"

// True of infinities and of what has no value.
inline bool IsOutOfRange(Operand value) {
  return value.isStacked() ? IsTopScalar() && HasNaN(TopEntry().element(0))
                           : !std::isfinite(value.number);
}
// The value of the term, or the one found so far where this is no help: its parts are not real, or
// the whole is out of range, too.
Operand ValueThroughWideParts(Term term, Operand found);
inline Operand WithinRange(Term term, Operand found) {
  return IsOutOfRange(found) ? ValueThroughWideParts(term, found) : found;
}
