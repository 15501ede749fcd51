// The names that operators bind: x in a derivative, an integral, a sum, a product, a limit or an
// evaluation by x. Within its reach such a name means nothing that is said of it elsewhere.
#pragma once

#include <forward_list>
#include <optional>
#include <span>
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

// d/dx, or a power of it
bool IsDerivative(Term op);
// What a derivative acts on: its own operand, or the factors behind it.
std::span<const Term> OperandsOf(Term derivative);
// Whether it lets the names beside its variable stand still.
bool IsPartial(Term derivative);
// y of dy/dx; null where more than a name stands behind the operator.
Term DerivedName(Term derivative);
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
  // What moves under the operator in the computing statement: with y = 4 at one place, dy/dx is not
  // 0.
  void addMovingNames(Term op);

 private:
  struct Entry {
    Entry(Term name, Withheld what);

    OwnedTerm variable;
    NameValueScope value;
    std::optional<SeparateMemory> memory;
  };
  std::forward_list<Entry> names_;  // the innermost is given back first
};
