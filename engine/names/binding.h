// The names that operators bind: x in a derivative, an integral, a sum, a product, a limit or an
// evaluation by x. Within its reach such a name means nothing that is said of it elsewhere.
#pragma once

#include <forward_list>
#include <optional>
#include <vector>

#include "engine/numeric/name_values.h"
#include "engine/terms/memo.h"
#include "engine/terms/owned.h"
#include "engine/terms/term.h"

// The variable of the operator; null for any other term.
Term BoundVariableOf(Term term);

// The variable of the first integral without limits; null when there is none.
Term VariableOfOpenIntegral(Term term);

// Whether the name is a constant that no integral without limits can be a function of: a declared
// one, or one by a working statement. What nothing has used yet makes none, nor does what an
// equation was solved for.
bool IsSetToConstant(Term variable);

// Whether the factor acts on those after it: a sum, or a derivative or its power.
bool IsOperatorFactor(Term factor);
// A product without such, so that each factor stands for itself.
bool IsPlainProduct(Term term);

// The operators in whose reach the term stands, added to those around its whole tree.
std::vector<Term> OperatorsOver(Term term, std::vector<Term> found = {});
// Whether one of them binds the name.
bool IsBoundInPlace(Term name);

// Whether the name, which stands in the term, is more than the index of a sum there, or the like.
// The a_k of a sum over k is not.
bool IsFreeIn(Term term, Term name);
// Whether the name is written in the term, and free there.
bool OccursFree(Term name, Term term);

// Gives the operators over the place other variables where theirs are names of what is about to
// stand there: sum over k of k ?x, into which k goes, becomes the sum over k_1 of k_1 ?x. Those
// that the pattern speaks of are meant, and so is x of d/dx or of an integral without limits.
void MakeRoomFor(Term incoming, Term place, Term pattern);

// x, y or z
bool IsCoordinate(Term name);

// Whether it lets the names beside its variable stand still.
bool IsPartial(Term derivative);
// The names that stand still beside x in what a partial derivative by x acts on, whatever the page
// says of both: y, solved for in x + y = 4, or with y = 2 x + 1. But z = x u moves with u = x^2.
std::vector<OwnedTerm> NamesBeside(Term x, Term operand);
// Those by which something in the term is partially derived. They stand for each other.
void CollectPartialVariables(Term term, std::vector<OwnedTerm>& names);
// What a partial derivative of f by x asks for where f is not written with x: with P V = T, solved
// for V, and V = 3, the T/P in place of V. Null where no name is told by a number beside such a
// law.
OwnedTerm FormulaOver(Term x, Term f);
// Whether the name only has a number that an equation with x gave for one x, as V = 5 was made of
// 3 V = 15 and that of P V = T, or that x hangs on the name. Its derivative by x is unknown then,
// not 0.
bool IsFoundForOne(Term x, Term name);
// y of dy/dx; null where more than a name stands behind the operator.
Term DerivedName(Term derivative);
// Whether the term is an equation that ties its names to each other, or a part of one in the
// computing statement: in d/dx (x^2 + y^2) = 0, y moves with x. In v = d/dt (k t^2) and in
// d/dx (x^2 + k x) = 0, k is a parameter.
bool IsInEquationOfNames(Term term);

// Whether the value is a number that the name has only at one moment of the statement's formula,
// and the operator a derivative by what it moves with: with h = 3, dh/dt is not 0.
bool IsMomentaryUnder(Term op, Term name, Term value, Term statement);

// Whether the computation is in the reach of an integral, a sum or a product over the name.
bool RunsByItself(Term name);

// Raises when a declared constant stands in the place of the operator's variable, even if it is
// defined as x^2.
void RequireVariableOf(Term op);

// Calls visit(op) for the term, if it is an operator, or for the operators among its factors.
template <class Visit>
void ForEachOperatorOf(Term term, Visit visit) {
  if (!Is(term, Kind::Product)) {
    if (BoundVariableOf(term)) visit(term);
    return;
  }
  for (Term factor : Children(term))
    if (IsOperatorFactor(factor)) visit(factor);
}

// While it lives, the names that it was given have no value, whatever defines them.
class BoundNames {
 public:
  // For work on the operator itself. Raises when a constant stands in its variable's place. An
  // integral without limits is a function of its variable, of which a value makes a constant, too.
  void enter(Term op);
  // For work on a part in the operator's reach.
  void add(Term op);
  void withhold(Term name, Withheld what = Withheld::Value) { names_.emplace_front(name, what); }
  // The names that move with x in the computing equation: with y = 4 at one place, dy/dx is not 0.
  void addDerivedNames(Term x);

 private:
  struct Entry {
    Entry(Term name, Withheld what);

    OwnedTerm variable;
    NameValueScope value;
    std::optional<SeparateMemory> memory;
  };
  std::forward_list<Entry> names_;  // the innermost is given back first
};
