// Undoing one operator of a relation's left side. Every step only reads its relation and answers
// with the cases that follow from it: none when the operator cannot be undone safely, and for an
// equation only the first one while Auto Casing is off.
#pragma once

#include <vector>

#include "engine/terms/owned.h"

struct IsolateCase {
  OwnedTerm relation;    // or a product of two relations, which both hold
  OwnedTerm condition;   // may be null; it counts only among several cases
  bool isFinal = false;  // no further step applies
  // The last case may be that the other side is no value of the undone function. Without a
  // condition for that, the step holds only if it is taken to be one.
  bool isOutOfRange = false;
};
using IsolateCases = std::vector<IsolateCase>;

// =, <, >, <= and >=
inline bool IsIsolatableRelation(Term term) {
  return term && IsRelationTerm(term) && !Is(term, Kind::NotEqual);
}
// < and > change places, as do <= and >=.
Kind ReversedRelationKind(Kind relation);
// a < b -> b > a, in place. Anything but a relation stays as it is.
void ExchangeRelationSides(Term relation);

// Whether the term is 0 whatever its names are worth: where a is 0 only for the time being, the
// formula for a x^2 is worth keeping.
bool IsZeroForGood(Term term);

// Leaves that child of the left side standing alone.
IsolateCases IsolateStep(Term relation, int index);

// The n for which e^(n x) is the power of e^x; 0 for what is no such power.
int ExponentOver(Term exponential, Term power);
// The factor and those after it in its product.
std::span<const Term> FactorsFrom(Term factor);
// The sides are sums of a x^2, b x and what has no such power of x. A d/dx that stands for x means
// all of dy/dx, which has no power.
IsolateCases IsolateQuadraticStep(Term relation, Term x);
// The left side is |u|.
IsolateCases IsolateAbsoluteStep(Term relation);

// What the term, or a part of it, is divided by, if x is in it.
std::vector<Term> DivisorsWith(Term x, Term term);
// Multiplies both sides of an equation by these, as far as they can be seen to be factors.
void MultiplyByDivisors(Term equation, Term x);
// Takes out the solutions for x at which the equation divides by 0. Where the values of other names
// decide which ones these are, none stays.
void WithdrawPoles(IsolateCases& cases, Term x, Term equation);
