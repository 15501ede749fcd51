// The side conditions that several rewrite rules share.
#pragma once

#include <optional>

#include "engine/terms/numbers.h"
#include "engine/terms/term.h"

// The rules for roots and logarithms take every name, and every sum that holds one, as positive.
// What has a sign or a value is judged by that, as is a sum of negatives and a variable at its
// known places: sqrt((1 - pi)^2) is not 1 - pi.
bool CountsAsPositive(Term term);
// Whether (u^n)^e tells less than u^(n e), since u is a difference of names: sqrt((a - b)^2) is b -
// a where b is larger.
bool HidesSignOfDifference(Term power, std::optional<Fraction> e);
// Whether a root or logarithm of a product, quotient or negation may be taken factor by factor:
// sqrt(-2 x^2) is sqrt(-1) sqrt(2) sqrt(x^2), but sqrt((-2) (-3)) is not sqrt(-2) sqrt(-3), and
// sqrt(-x), which is written for a negative x, is not sqrt(-1) sqrt(x).
bool SplitsUnderRoot(Term term);
// Whether log(u^v) is v log(u): ln((a - b)^2) has a real value also where b is larger, and
// ln(e^(i x)) may be another angle than i x.
bool OpensUnderLogarithm(Term power);
// Whether an exponent changes places with a base or another exponent, as the laws of powers
// suppose: e^A e^B is e^(A + B) only for matrices with A B = B A.
bool ExponentCommutes(Term exponent, Term other);

// Whether |a b| is |a| |b|, |a/b| is |a|/|b| and |-a| is |a|. Of a matrix, the bars mean a
// determinant or a length, where what becomes of a scalar depends on the size.
bool SplitsBetweenBars(Term term);

// Whether a sum, product, limit, integral, derivative or evaluation in the term runs over the
// variable, which then cannot simply be replaced by a value.
bool BindsVariable(Term term, Term variable);
// The same for any name in the value, which would be captured if the value were put into the term.
bool BindsNameOf(Term term, Term value);
