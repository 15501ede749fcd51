/*
 * Works out which operator a name belongs to and what follows for its meaning. BinderOf and
 * BindsIn say, by kind, where an operator's variable stands and in which children it holds.
 * OperatorsOver climbs from a term towards its statement and collects the operators that reach it,
 * and the tests for free and bound names rest on that list. MakeRoomFor uses it to rename
 * variables that would capture a name in an incoming term. BoundNames withholds the stored value
 * of an operator's variable, and of names that move with it.
 */
#include "engine/names/binding.h"

#include <algorithm>

#include "engine/algebra/formula.h"
#include "engine/calculus/variables.h"
#include "engine/names/dependence.h"
#include "engine/names/differential.h"
#include "engine/names/motion.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/payload.h"
#include "engine/terms/sources.h"

namespace {

Term BinderOf(Term term) {
  switch (KindOf(term)) {
    case Kind::Summation:
    case Kind::Limit:
    case Kind::Derivative: return ChildOrNull(term, 0);
    case Kind::Power: return IsOperatorFactor(term) ? BinderOf(Child(term, 0)) : nullptr;
    case Kind::IteratedProduct:
    case Kind::EvaluateAt: return ChildOrNull(term, 1);
    case Kind::Integral: return FindDifferentialVariable(Child(term, 0));
    default: return nullptr;
  }
}

// Whether the operator's variable is its own in that child.
bool BindsIn(Term op, int child) {
  // A summation reaches more than its child 0: the factors to its right in a product belong to it
  // too, and OperatorsOver adds those.
  switch (KindOf(op)) {
    case Kind::Limit: return child != 1;
    case Kind::IteratedProduct: return child <= 1;
    case Kind::Summation:
    case Kind::EvaluateAt: return child == 0;
    case Kind::Integral:
    case Kind::Derivative: return true;
    default: return false;
  }
}

// Whether any other name would do for the operator's variable.
bool CanRenameVariable(Term op) {
  // An integral without limits is left out, as its result is a function of the variable and
  // another name would change it.
  return Is(op, Kind::Summation) || Is(op, Kind::IteratedProduct) || Is(op, Kind::Limit) ||
         (Is(op, Kind::Integral) && ChildCount(op) > 1);
}

// The limits of an integral over x may hold another x.
bool HoldsVariable(Term op, int child) {
  return BindsIn(op, child) && !(Is(op, Kind::Integral) && child > 0);
}

// Whether the name, in the operator's reach, means nothing outside it.
bool IsOwnVariable(Term op, Term name) {
  const bool hasOwn = CanRenameVariable(op) || Is(op, Kind::EvaluateAt);
  // The limits of an integral count as outside: in the integral of x from 0 to x, the upper x is
  // not the integral's own.
  const bool isInLimits = Is(op, Kind::Integral) && !Encloses(Child(op, 0), name);
  return hasOwn && !isInLimits && TermsEqual(BoundVariableOf(op), name);
}

void RenameVariable(Term op, Term name) {
  // The copy is needed because the loop below replaces the very term that BoundVariableOf points
  // to, while later children must still be compared with the old name.
  const OwnedTerm variable(CopyTerm(BoundVariableOf(op)));
  const auto renameIn = [&](Term parent, int place) {
    SetChild(parent, place, SubstituteSubterm(DetachChild(parent, place), variable, name));
  };
  for (int i = 0; i < ChildCount(op); ++i)
    if (HoldsVariable(op, i)) renameIn(op, i);
  // The operand of such a factor stands to its right in the product; left alone, it would keep the
  // old name and no longer belong to the operator.
  if (IsOperatorFactor(op) && Is(Parent(op), Kind::Product))
    for (int i = IndexInParent(op) + 1; i < ChildCount(Parent(op)); ++i) renameIn(Parent(op), i);
}

// The first of x_1, x_2, ... that none of the terms speaks of.
OwnedTerm UnusedName(Term name, std::initializer_list<Term> terms) {
  // Starting from x_2 the search tries x_1, x_2, x_3 and so on, not subscripts of x_2.
  const Term base = Is(name, Kind::Subscript) ? Child(name, 0) : name;
  for (int n = 1;; ++n) {
    OwnedTerm next(NewBinaryTerm(Kind::Subscript, CopyTerm(base), NewIntegerTerm(n)));
    if (std::ranges::none_of(terms, [&](Term term) { return Occurs(next, term); })) return next;
  }
}

// Where a message about the operator's variable is shown, and which.
void RaiseNoVariable(Term op, Term variable) {
  switch (KindOf(op)) {
    case Kind::Power:
    case Kind::Derivative: RaiseErrorAtTerm(Message::BadDerivativeVariable, op);
    case Kind::Summation:
    case Kind::IteratedProduct: RaiseErrorAtTerm(Message::BadIndexVariable, op);
    case Kind::Integral: RaiseErrorAtTerm(Message::ConstantDifferential, variable);
    default: return;
  }
}

}  // namespace

// Only operators within the term count, not those above it. The parts of the name are tested as
// well, so x_n is not free under a sum over n, though no operator has x_n as its variable.
bool IsFreeIn(Term term, Term name) {
  const auto isOwnOf = [&](Term op) { return Encloses(term, op) && IsOwnVariable(op, name); };
  const auto isFree = [&](Term part) { return IsFreeIn(term, part); };
  return std::ranges::none_of(OperatorsOver(name), isOwnOf) &&
         std::ranges::all_of(Children(name), isFree);
}

// One free occurrence is enough, so the search goes on past bound ones.
bool OccursFree(Term name, Term term) {
  const auto isIn = [&](const auto& self, Term part) -> bool {
    return (TermsEqual(name, part) && IsFreeIn(term, part)) ||
           std::ranges::any_of(Children(part), [&](Term child) { return self(self, child); });
  };
  return isIn(isIn, term);
}

void MakeRoomFor(Term incoming, Term place, Term pattern) {
  Term whole = place;
  while (Parent(whole)) whole = Parent(whole);
  for (Term op : OperatorsOver(place)) {
    const Term variable = BoundVariableOf(op);
    // Renames only where the incoming term would be captured. If n + 1 replaces y in a sum over n
    // of n * y, the sum first runs over n_1, say, and the incoming n keeps its outer meaning. The
    // new name is checked against the whole tree, so that it meets no other name there.
    if (CanRenameVariable(op) && FindVarRecord(variable) && !Occurs(place, variable) &&
        Occurs(variable, incoming) && !Occurs(variable, pattern))
      RenameVariable(op, UnusedName(variable, {whole, incoming}));
  }
}

bool IsDerivative(Term op) {
  return Is(op, Kind::Derivative) || (Is(op, Kind::Power) && Is(Child(op, 0), Kind::Derivative));
}

// A derivative holds its operand itself, as child 1 onwards, or a bare d/dx applies to the factors
// on its right; in a * d/dx * y that is y and not a.
std::span<const Term> OperandsOf(Term derivative) {
  const bool isAlone = !Is(Parent(derivative), Kind::Product);
  if (isAlone || (Is(derivative, Kind::Derivative) && ChildCount(derivative) > 1))
    return Children(derivative).subspan(1);
  return Children(Parent(derivative)).subspan(IndexInParent(derivative) + 1);
}

bool IsPartial(Term derivative) {
  const DerivativeStyle style = StyleOfDerivative(derivative);
  return style == DerivativeStyle::Partial || style == DerivativeStyle::POverPx;
}

// Gives a name only for a single operand that has a record and differs from the variable, so dx/dx
// gives null.
Term DerivedName(Term derivative) {
  const auto operands = OperandsOf(derivative);
  const Term y = operands.size() == 1 ? operands.front() : nullptr;
  return FindVarRecord(y) && !TermsEqual(y, Child(derivative, 0)) ? y : nullptr;
}

Term BoundVariableOf(Term term) {
  // A lower limit such as n = 1 holds the variable on its left side.
  Term binder = BinderOf(term);
  return Is(binder, Kind::Equal) ? Child(binder, 0) : binder;
}

Term VariableOfOpenIntegral(Term term) {
  if (IsIntegralWithoutLimits(term)) return BoundVariableOf(term);
  for (Term child : Children(term))
    if (Term variable = VariableOfOpenIntegral(child)) return variable;
  return nullptr;
}

bool IsSetToConstant(Term variable) {
  const VarRecord* record = FindVarRecord(variable);
  const Term definition = record ? record->value.statement : nullptr;
  // A definition that is itself a conclusion does not qualify a name by itself. Passing here is
  // not enough either: the name must also prove free of variables.
  const bool mayBe = !record || record->temporary ||
                     (definition && !Is(definition, Kind::Conclusion)) ||
                     TermClass(variable) == NameClass::Constant;
  return mayBe && IsFreeOfVariables(variable);
}

bool IsOperatorFactor(Term factor) {
  if (Is(factor, Kind::Power)) factor = Child(factor, 0);
  return Is(factor, Kind::Summation) || Is(factor, Kind::Derivative);
}

bool IsPlainProduct(Term term) {
  return Is(term, Kind::Product) && std::ranges::none_of(Children(term), IsOperatorFactor);
}

std::vector<Term> OperatorsOver(Term term, std::vector<Term> found) {
  for (Term parent; (parent = Parent(term)) && !IsStatementTerm(parent); term = parent) {
    const int index = IndexInParent(term);
    if (BindsIn(parent, index)) found.push_back(parent);
    // In an evaluation at x = 3 the x left of the equals sign is the operator's own, although
    // BindsIn admits child 0 alone. The right side stays out of reach.
    if (Is(parent, Kind::Equal) && index == 0 && Is(Parent(parent), Kind::EvaluateAt))
      found.push_back(Parent(parent));
    if (!Is(parent, Kind::Product)) continue;
    // Only factors to the left are operators over this one: in a * d/dx * b the derivative reaches
    // b but not a.
    for (Term factor : Children(parent).first(index))
      if (IsOperatorFactor(factor)) found.push_back(factor);
  }
  return found;
}

bool IsBoundInPlace(Term name) {
  return std::ranges::any_of(OperatorsOver(name),
                             [&](Term op) { return TermsEqual(BoundVariableOf(op), name); });
}

void RequireVariableOf(Term op) {
  Term variable = BoundVariableOf(op);
  if (variable && TermClass(variable) == NameClass::Constant) RaiseNoVariable(op, variable);
}

bool RunsByItself(Term name) {
  const VarRecord* record = FindVarRecord(name);
  return record && WithheldBy(record->temporary) == Withheld::ValueAndAllTies;
}

BoundNames::Entry::Entry(Term name, Withheld what) : variable(CopyTerm(name)), value(variable) {
  if (LookupVarRecord(variable).temporary || DefinitionInSight(variable)) memory.emplace();
  value.withhold(what);
}

void BoundNames::enter(Term op) {
  Term variable = BoundVariableOf(op);
  const bool isFunction = IsIntegralWithoutLimits(op);
  // Only an integral without limits is refused here. With limits the variable is a name of the
  // integral's own, so a value set for that name outside does no harm.
  if (variable && isFunction && IsSetToConstant(variable)) RaiseNoVariable(op, variable);
  add(op);
  RequireVariableOf(op);
}

void BoundNames::add(Term op) {
  const Term variable = BoundVariableOf(op);
  // This also ends the work for a variable without a record, which has no stored value to
  // withhold.
  if (!FindVarRecord(variable)) return;
  addMovingNames(op);
  constexpr KindSet kRunning{Kind::Integral, Kind::Summation, Kind::IteratedProduct};
  // d/dx in an integral over x does not change what x is there.
  const bool runs = kRunning.contains(KindOf(op)) || RunsByItself(variable);
  withhold(variable, runs ? Withheld::ValueAndAllTies : Withheld::ValueAndTies);
}

void BoundNames::addMovingNames(Term op) {
  const Term x = BoundVariableOf(op);
  // A name defined through x keeps its definition, since that follows x by itself: y = x^2 stays,
  // while a moving y that is set to 5 is withheld.
  for (Term y : MovingNames(op, gComputingStatement))
    if (DefinitionInSight(y) && !IsDefinedThrough(y, x)) withhold(y);
}
