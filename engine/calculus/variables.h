// Small services around variables that several steps need.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "engine/terms/owned.h"

// The name of that text; if the name context sees none, it is declared there as a Variable.
OwnedTerm VariableNamed(std::string_view text);

// Raises the error that shows the A of A^2 = 2, which cannot be solved for a matrix.
void RequireScalarUnknown(Term relation);

// v_2 is a name of its own, unless v is a list or a table with such an element.
bool IsElement(Term name);

// Whether the term is the R of U_R, which R = 100 doesn't change. But the n of a_n counts.
bool IsLabel(Term term);

bool HasName(Term term);      // of the user's
bool HasFreeName(Term term);  // one that has no value
// Whether the part is written anywhere in the term. The x of x_0 is not, unless x is a list.
bool Occurs(Term part, Term term);
// Whether the name is written in the term, or behind a name there: w in y, with y = 7 x + w.
bool SpeaksOf(Term term, Term name);

// A and B of A cos(x) + B sin(x), which are declared matrices, may well be meant as numbers while
// they have no value, and are numbers with A = 2. None of A B without values, where the order
// counts.
std::vector<Term> MatricesMeantAsNumbers(Term term);

// Whether a bound of such an operator hangs on x: of sums, products or integrals from 1 to x.
bool RunsUpTo(Term x, Term term, KindSet operators);

// The first derivative, integral, sum, product, limit or evaluation by the variable; else null.
// No value can be written in its place there.
Term FindOperatorOver(Term variable, Term term);

// A copy of the term with copies of the replacement for every `old`, out of reach of the operators
// that stand around it: with k for x, the sum over k of k x becomes the sum over k_1 of k_1 k. The
// x of F_x stays.
OwnedTerm Substituted(Term term, Term old, Term replacement);

// With the definitions that speak of x in place of the names and functions that they define, so
// that a value can be put in for x: with y = x^2, x + y becomes x + x^2.
OwnedTerm WithDefinitionsOpened(OwnedTerm term, Term x);
// With those names opened that are defined by variables, where the term is about these: y_1 = y_2
// is x^2 = x + 2 then, and y_1 is x^2. But x^2 = 4 is about x, whatever x is elsewhere.
OwnedTerm WithCurvesOpened(OwnedTerm term);
// For a plot or a table: 20 log(H) is about the 'w of H, since nothing else in it can run. What is
// about one of the axes, each of one letter, stays so. Where only the variable is wanted, this may
// go through tables: of v^2 + x^2 with v(t) and x(t), it shows the t.
OwnedTerm WithVariableShown(OwnedTerm term, std::string_view axes = "x",
                            bool throughTables = false);
// Of names that all have a value, x or t runs. Null when neither does.
OwnedTerm UsualVariableOf(Term term);
// x or t where it stands in the term, or behind a name there, and has no value; else null.
OwnedTerm FreeUsualVariableOf(Term term);
// What was opened, unless it only leads from such an x or t to other values: with h = 2, cos(3 t)
// stays one over t even if t = h/5.
OwnedTerm WithUsualVariableKept(OwnedTerm opened, Term written);
// With f(?a) = ?a^2, f(2 x) becomes (2 x)^2.
OwnedTerm WithCallsOpened(OwnedTerm term);

// What a formula by cases says under the first condition that holds takes its place.
OwnedTerm WithRowsWhere(OwnedTerm f, const std::function<bool(Term condition)>& holds);

// Simplified until stable, whatever Auto Simplify says.
OwnedTerm FullySimplified(OwnedTerm term);
