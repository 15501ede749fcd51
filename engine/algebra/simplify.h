// Simplify, the engine's general clean-up. Every function that takes a term and returns one
// consumes its argument, also when it ends in an error; the argument must have no parent.
#pragma once

#include "engine/terms/term.h"

// One pass of the built-in rules and then of the notebook's own Simplify rules.
Term SimplifyTerm(Term term);
inline Term SimplifyTermOnce(Term term) { return SimplifyTerm(term); }
inline Term SimplifyTermTwice(Term term) { return SimplifyTerm(SimplifyTerm(term)); }

// Up to ten passes, until nothing changes; no pass at all while Auto Simplify is off.
Term SimplifyUntilStable(Term term);

// The step of the Simplify command: until stable, or one pass while Auto Simplify is off.
Term SimplifyForCommand(Term term);

// Flattens a product or quotient and rebuilds it without sorting or merging its factors.
Term CollectLikeFactors(Term term);  // not called yet

// Whether a quotient has a square root or i in its denominator.
bool HasRootsBelow(Term term);
// The step of Rationalize Denominator: extends a quotient by the conjugate of its denominator. One
// without roots there is brought to lowest terms.
Term RationalizeDenominator(Term term);

// True for a summation operator and for a product that has one among its factors.
bool ContainsSummation(Term term);

// x of "f at x = a" or "f from x = a to x = b"; null when the left sides are not one variable.
// Raises when they are no equations. The term stays the caller's.
Term EvaluateAtVariable(Term evaluateAt);
