// The numeric value of a term. What is mathematically undefined has the value NaN; errors are
// raised only for malformed terms, names without a value and exhausted resources, and leave the
// innermost term that was being evaluated as the error term.
#pragma once

#include "engine/numeric/value_stack.h"
#include "engine/terms/term.h"

// Pushes the value of the term as part of the evaluation under way (see EvalScope).
void EvaluateTerm(Term term);

// Complete evaluations, in which names have their defined values.
double EvaluateToReal(Term term);
Complex EvaluateToComplex(Term term);
int32_t EvaluateToInteger(Term term);
int32_t EvaluateToFirstIndex(Term term);
int32_t EvaluateToLastIndex(Term term);
Vector2 EvaluateToPoint2(Term term);
Vector3 EvaluateToPoint3(Term term);

// 1 x 1 for a scalar, -1 x -1 when it cannot be told.
struct TermShape {
  int rows = -1;
  int columns = -1;
  friend bool operator==(TermShape, TermShape) = default;
};
TermShape GetTermShape(Term term);

// The variable at which evaluation stops for want of a value; failing that, the first variable that
// evaluation meets; failing that, null.
Term FindValuelessVariable(Term term);

// Equality as the relation = sees it: all but the last digit agree, and 0 equals only 0.
bool RealsNearlyEqual(double a, double b);
