#include "engine/names/binding.h"

#include <algorithm>

#include "engine/algebra/formula.h"
#include "engine/calculus/variables.h"
#include "engine/names/dependence.h"
#include "engine/names/differential.h"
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

bool IsDerivative(Term op) {
  return Is(op, Kind::Derivative) || (Is(op, Kind::Power) && Is(Child(op, 0), Kind::Derivative));
}

// Whether the operator's variable is its own in that child.
bool BindsIn(Term op, int child) {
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

// An equation ties the names in it to each other, unless it only tells what a name is worth.
bool TiesNames(Term relation) {
  if (!IsRelationTerm(relation)) return false;
  const Term left = Child(relation, 0);
  return !Is(relation, Kind::Equal) || !(IsVariableTerm(left) || Is(left, Kind::Application)) ||
         Occurs(left, Child(relation, 1));
}

// What the operator acts on: its own operand, or the factors behind it.
std::span<const Term> OperandsOf(Term derivative) {
  if (ChildCount(derivative) > 1 || !Is(Parent(derivative), Kind::Product))
    return Children(derivative).subspan(1);
  return Children(Parent(derivative)).subspan(IndexInParent(derivative) + 1);
}

void CollectNames(Term term, std::vector<Term>& names) {
  if (FindVarRecord(term)) return names.push_back(term);
  for (Term child : Children(term)) CollectNames(child, names);
}

bool HasPlace(Term x) {
  const Term value = ValueInSight(x);
  return value && IsFreeOfVariables(value);
}

// With y = 4, x y = 12 is no curve, and could not be derived on both sides, unless y moves all the
// same.
bool WouldFixVariable(Term equation, Term x) {
  std::vector<Term> names;
  CollectNames(equation, names);
  return !formula::Contains(equation, IsDerivative) && std::ranges::all_of(names, [&](Term name) {
    return TermClass(name) != NameClass::Variable || TermsEqual(name, x) || HasPlace(name);
  });
}

// The names that move with x: y in dy/dx, and all in d/dt x^3, where nothing else could. At a place
// on a curve, x = 3 and y = 4, those beside x do, too.
void CollectDerivedNames(Term term, Term x, bool isAtPlace, std::vector<Term>& names) {
  if (!term) return;
  if (Is(term, Kind::Derivative) && TermsEqual(Child(term, 0), x)) {
    std::vector<Term> inside;
    for (Term operand : OperandsOf(term)) CollectNames(operand, inside);
    const auto isTied = [&](Term y) { return TermsEqual(y, x) || IsDefinedThrough(y, x); };
    if ((isAtPlace && !IsPartial(term)) || std::ranges::none_of(inside, isTied))
      names.insert(names.end(), inside.begin(), inside.end());
  }
  for (Term child : Children(term)) CollectDerivedNames(child, x, isAtPlace, names);
}

// The formula that the computing statement goes back to.
Term FirstFormula() {
  const Term origin = FirstOrigin(gComputingStatement);
  return IsAssumptionOrConclusion(origin) ? StatementBody(origin) : nullptr;
}

}  // namespace

bool IsInEquationOfNames(Term term) {
  if (IsRelationTerm(term)) return TiesNames(term);
  const Term formula = FirstFormula();
  return formula && TiesNames(formula);
}

bool IsPartial(Term derivative) {
  const DerivativeStyle style = StyleOfDerivative(derivative);
  return style == DerivativeStyle::Partial || style == DerivativeStyle::POverPx;
}

Term DerivedName(Term derivative) {
  const auto operands = OperandsOf(derivative);
  const Term y = operands.size() == 1 ? operands.front() : nullptr;
  return FindVarRecord(y) && !TermsEqual(y, Child(derivative, 0)) ? y : nullptr;
}

Term BoundVariableOf(Term term) {
  Term binder = BinderOf(term);
  return Is(binder, Kind::Equal) ? Child(binder, 0) : binder;
}

Term VariableOfOpenIntegral(Term term) {
  if (Is(term, Kind::Integral) && ChildCount(term) == 1) return BoundVariableOf(term);
  for (Term child : Children(term))
    if (Term variable = VariableOfOpenIntegral(child)) return variable;
  return nullptr;
}

bool IsSetToConstant(Term variable) {
  const VarRecord* record = FindVarRecord(variable);
  const bool mayBe = !record || record->temporary || record->value.statement ||
                     TermClass(variable) == NameClass::Constant;
  return mayBe && IsFreeOfVariables(variable);
}

bool IsOperatorFactor(Term factor) {
  if (Is(factor, Kind::Power)) factor = Child(factor, 0);
  return Is(factor, Kind::Summation) || Is(factor, Kind::Derivative);
}

std::vector<Term> OperatorsOver(Term term, std::vector<Term> found) {
  for (Term parent; (parent = Parent(term)) && !IsStatementTerm(parent); term = parent) {
    const int index = IndexInParent(term);
    if (BindsIn(parent, index)) found.push_back(parent);
    if (Is(parent, Kind::Equal) && index == 0 && Is(Parent(parent), Kind::EvaluateAt))
      found.push_back(Parent(parent));
    if (!Is(parent, Kind::Product)) continue;
    for (Term factor : Children(parent).first(index))
      if (IsOperatorFactor(factor)) found.push_back(factor);
  }
  return found;
}

bool IsBoundInPlace(Term name) {
  return std::ranges::any_of(OperatorsOver(name),
                             [&](Term op) { return TermsEqual(BoundVariableOf(op), name); });
}

BoundNames::Entry::Entry(Term name, Withheld what) : variable(CopyTerm(name)), value(variable) {
  if (LookupVarRecord(variable).temporary || DefinitionInSight(variable)) memory.emplace();
  value.withhold(what);
}

void BoundNames::enter(Term op) {
  Term variable = BoundVariableOf(op);
  const bool isFunction = Is(op, Kind::Integral) && ChildCount(op) == 1;
  if (variable && isFunction && IsSetToConstant(variable)) RaiseNoVariable(op, variable);
  add(op);
  // What is declared a constant is one here, even if it is defined as x^2.
  if (variable && TermClass(variable) == NameClass::Constant) RaiseNoVariable(op, variable);
}

void BoundNames::add(Term op) {
  const Term variable = BoundVariableOf(op);
  if (!FindVarRecord(variable)) return;
  if (IsDerivative(op)) addDerivedNames(variable);
  withhold(variable, Withheld::ValueAndTies);
}

void BoundNames::addDerivedNames(Term x) {
  if (!IsAssumptionOrConclusion(gComputingStatement)) return;
  const Term formula = StatementBody(gComputingStatement);
  const bool isCurve = IsInEquationOfNames(x);
  // V = x^3 only tells what V is, but dV/dt = d/dt x^3 ties its names.
  const Term first = FirstFormula();
  if (!isCurve && !(first && IsRelationTerm(first) && TiesNames(formula))) return;
  const bool isAtPlace = isCurve && (HasPlace(x) || (first && WouldFixVariable(first, x)));
  std::vector<Term> names;
  CollectDerivedNames(formula, x, isAtPlace, names);
  CollectDerivedNames(gFormulaBeforeReplay, x, isAtPlace, names);
  for (Term y : names)
    if (TermClass(y) == NameClass::Variable && DefinitionInSight(y) && !IsDefinedThrough(y, x))
      withhold(y);
}
