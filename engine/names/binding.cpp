#include "engine/names/binding.h"

#include <algorithm>
#include <iterator>
#include <string>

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
#include "engine/terms/term_text.h"
#include "portable/runtime/scoped.h"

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

// Whether any other name would do for the operator's variable.
bool CanRenameVariable(Term op) {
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
  const bool isInLimits = Is(op, Kind::Integral) && !Encloses(Child(op, 0), name);
  return hasOwn && !isInLimits && TermsEqual(BoundVariableOf(op), name);
}

void RenameVariable(Term op, Term name) {
  const OwnedTerm variable(CopyTerm(BoundVariableOf(op)));
  const auto renameIn = [&](Term parent, int place) {
    SetChild(parent, place, SubstituteSubterm(DetachChild(parent, place), variable, name));
  };
  for (int i = 0; i < ChildCount(op); ++i)
    if (HoldsVariable(op, i)) renameIn(op, i);
  if (IsOperatorFactor(op) && Is(Parent(op), Kind::Product))
    for (int i = IndexInParent(op) + 1; i < ChildCount(Parent(op)); ++i) renameIn(Parent(op), i);
}

// The first of x_1, x_2, ... that none of the terms speaks of.
OwnedTerm UnusedName(Term name, std::initializer_list<Term> terms) {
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

// The x of d/dx is not among them.
void CollectVariables(Term term, std::vector<Term>& names) {
  if (!FindVarRecord(term))
    for (Term child : Children(term).subspan(Is(term, Kind::Derivative)))
      CollectVariables(child, names);
  else if (TermClass(term) == NameClass::Variable)
    names.push_back(term);
}

std::vector<Term> VariablesIn(std::span<const Term> terms) {
  std::vector<Term> names;
  for (Term term : terms) CollectVariables(term, names);
  return names;
}

bool SpeakOf(Term x, std::span<const Term> terms) {
  return std::ranges::any_of(VariablesIn(terms), [&](Term name) {
    return TermsEqual(name, x) || IsDefinedThrough(name, x);
  });
}

// The x of d/dx is not written beside anything.
bool IsWrittenIn(Term x, Term term) {
  return TermsEqual(x, term) ||
         std::ranges::any_of(Children(term).subspan(Is(term, Kind::Derivative)),
                             [&](Term part) { return IsWrittenIn(x, part); });
}

// y = 4 - x, which comes from x + y = 4. But p = 40 - q/3, from q = 120 - 3 p, is a formula of q.
bool IsSolvedFromTie(Term definition) {
  if (!Is(definition, Kind::Conclusion) || FormulaBehind(definition) != definition) return false;
  const Term origin = FirstOrigin(definition);
  return !IsAssumptionOrConclusion(origin) || TiesNames(StatementBody(origin));
}

// Opens each definition once.
void CollectNamesBeside(Term x, Term operand, std::vector<OwnedTerm>& found,
                        std::vector<Term>& opened) {
  const bool isBeside = IsWrittenIn(x, operand);
  const auto look = [&](const auto& self, Term part) -> void {
    if (!FindVarRecord(part)) {
      for (Term child : Children(part).subspan(Is(part, Kind::Derivative))) self(self, child);
      return;
    }
    if (TermsEqual(part, x)) return;
    const Term definition = DefinitionInSight(part);
    // What this equation itself was solved for doesn't count while it is made again.
    if (!definition && part != operand && IsDefinedThrough(part, x))
      found.push_back(formula::Copy(part));
    if (!definition) return;
    const bool isSolved = IsSolvedFromTie(definition);
    const bool isOther = isBeside && IsCoordinate(part) && IsDefinedThrough(part, x);
    if (part != operand && (isSolved || isOther)) return found.push_back(formula::Copy(part));
    if (std::ranges::count(opened, definition) > 0) return;
    opened.push_back(definition);
    // In its own place a name would not stand for what was made of that formula.
    const Term written = ValueInSight(part);
    const OwnedTerm value = written ? formula::Copy(written) : OwnedTerm();
    if (value) CollectNamesBeside(x, value, found, opened);
  };
  look(look, operand);
}

// The T/P of V = T/P, where V has a typed number, too.
Term LawSolvedFor(Term name, Term x) {
  const Term definition = DefinitionInSight(name);
  if (!Is(definition, Kind::Assumption) || !IsFreeOfVariables(ValueInSight(name))) return nullptr;
  for (Term statement : BodyStatements(Parent(definition))) {
    const Term told = Is(statement, Kind::Conclusion) ? StatementBody(statement) : nullptr;
    if (Is(told, Kind::Equal) && TermsEqual(Child(told, 0), name) && !HasFailed(statement) &&
        OccursFree(x, Child(told, 1)) && RecordDependency(nullptr, statement))
      return Child(told, 1);
  }
  return nullptr;
}

Term FirstFactor(Term side) { return Is(side, Kind::Product) ? Child(side, 0) : side; }

bool IsDerivedOnBothSides(Term equation) {
  return std::ranges::all_of(Children(equation), IsDerivative, FirstFactor);
}

// Whether x runs along a curve, x y = k, so that both sides may be derived by it, or have been. But
// d/dx (x^2 + k x) = 0 is about single places.
bool IsCurve(Term equation, Term x) {
  return Is(equation, Kind::Equal) && TiesNames(equation) && SpeakOf(x, Children(equation)) &&
         (!formula::Contains(equation, IsDerivative) || IsDerivedOnBothSides(equation));
}

// y of dy/dx, and r of d/dt r^3: nobody writes that of constants.
void CollectDerivedNames(Term term, Term x, std::vector<Term>& names) {
  if (Is(term, Kind::Derivative) && TermsEqual(Child(term, 0), x) && !SpeakOf(x, OperandsOf(term)))
    std::ranges::copy(VariablesIn(OperandsOf(term)), std::back_inserter(names));
  for (Term child : Children(term)) CollectDerivedNames(child, x, names);
}

bool HasPlace(Term name) {
  const Term value = ValueInSight(name);
  return value && IsFreeOfVariables(value);
}

// The names of a formula that move with x even if they have a value: coordinates, and what is
// derived by itself. The others are parameters. `first` is what the formula goes back to.
std::vector<Term> MovingNames(Term formula, Term first, Term x) {
  const bool isCurve = IsCurve(first, x);
  // In d/dx (x y) = d/dx k, k is not derived by itself.
  const bool isWhole = isCurve && IsDerivedOnBothSides(formula);
  std::vector<Term> moving;
  for (const Term& side : Children(formula))
    for (Term part : isWhole ? OperandsOf(FirstFactor(side)) : std::span(&side, 1))
      CollectDerivedNames(part, x, moving);

  const auto letsOthersStand = [](Term op) { return Is(op, Kind::Derivative) && IsPartial(op); };
  if (!Is(formula, Kind::Equal) || formula::Contains(formula, letsOthersStand)) return moving;
  std::vector<Term> others = VariablesIn(Children(formula));
  std::erase_if(others, [&](Term name) { return TermsEqual(name, x); });
  std::ranges::copy_if(others, std::back_inserter(moving), IsCoordinate);
  // With v = 4, u v = 12 would hold for one u only, unless v moves all the same.
  if (isCurve && moving.empty() && (HasPlace(x) || std::ranges::all_of(others, HasPlace)))
    return others;
  return moving;
}

// r of d/dt r^3, or of dV/dt with V = r^3: nobody asks for the slope of a constant. But with y = 3,
// dy/dx is 0.
void CollectAskedNames(Term term, Term x, std::vector<Term>& names) {
  if (Is(term, Kind::Derivative) && TermsEqual(Child(term, 0), x) && !IsPartial(term)) {
    const Term name = DerivedName(term), value = name ? ValueInSight(name) : nullptr;
    const auto asked = name ? std::span(&value, value ? 1 : 0) : OperandsOf(term);
    if (!SpeakOf(x, asked)) std::ranges::copy(VariablesIn(asked), std::back_inserter(names));
  }
  for (Term child : Children(term)) CollectAskedNames(child, x, names);
}

// d/dr (r^2 + V/r) = 0 asks where r^2 + V/r is least, for any V. But of d/dx (x^2 + y^2) = 0, the y
// moves.
bool AsksForPlace(Term relation) {
  if (!IsRelationTerm(relation)) return false;
  const int side = IsNumericLiteral(Child(relation, 0)) ? 1 : 0;
  const Term derivative = FirstFactor(Child(relation, side));
  if (!IsNumericLiteral(Child(relation, 1 - side)) || !IsDerivative(derivative)) return false;
  const Term x = BoundVariableOf(derivative);
  return std::ranges::none_of(VariablesIn(Children(relation)), [&](Term name) {
    return IsCoordinate(name) && !TermsEqual(name, x) && !IsDefinedThrough(name, x);
  });
}

// The formula that the statement goes back to.
Term FirstFormula(Term statement = gComputingStatement) {
  const Term origin = FirstOrigin(statement);
  return IsAssumptionOrConclusion(origin) ? StatementBody(origin) : nullptr;
}

}  // namespace

bool IsCoordinate(Term name) {
  const std::string text = TermText(name);
  return text == "x" || text == "y" || text == "z";
}

bool IsInEquationOfNames(Term term) {
  const Term first = FirstFormula(), formula = IsRelationTerm(term) ? term : first;
  return formula && TiesNames(formula) && !AsksForPlace(first ? first : formula);
}

bool IsMomentaryUnder(Term op, Term name, Term value, Term statement) {
  const auto mayMove = [](Term part) {
    const bool isVariable = FindVarRecord(part) && TermClass(part) == NameClass::Variable;
    return (isVariable || IsUndeclaredName(part)) && !IsBoundInPlace(part);
  };
  if (!IsDerivative(op) || !FindVarRecord(name) || !IsAssumptionOrConclusion(statement) ||
      formula::Contains(value, mayMove))
    return false;
  const Term x = BoundVariableOf(op);
  const Term formula = StatementBody(statement), first = FirstFormula(statement);
  std::vector<Term> moving;
  if (IsRelationTerm(first) && (TiesNames(first) || TiesNames(formula)))
    moving = MovingNames(formula, first, x);
  else
    CollectDerivedNames(formula, x, moving);
  return std::ranges::any_of(moving, [&](Term other) { return TermsEqual(other, name); }) ||
         IsDefinedThrough(name, x);
}

bool IsFreeIn(Term term, Term name) {
  const auto isOwnOf = [&](Term op) { return Encloses(term, op) && IsOwnVariable(op, name); };
  const auto isFree = [&](Term part) { return IsFreeIn(term, part); };
  return std::ranges::none_of(OperatorsOver(name), isOwnOf) &&
         std::ranges::all_of(Children(name), isFree);
}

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
    if (CanRenameVariable(op) && FindVarRecord(variable) && !Occurs(place, variable) &&
        Occurs(variable, incoming) && !Occurs(variable, pattern))
      RenameVariable(op, UnusedName(variable, {whole, incoming}));
  }
}

bool IsPartial(Term derivative) {
  const DerivativeStyle style = StyleOfDerivative(derivative);
  return style == DerivativeStyle::Partial || style == DerivativeStyle::POverPx;
}

void CollectPartialVariables(Term term, std::vector<OwnedTerm>& names) {
  if (Is(term, Kind::Derivative) && IsPartial(term) && FindVarRecord(Child(term, 0)))
    names.push_back(formula::Copy(Child(term, 0)));
  for (Term child : Children(term)) CollectPartialVariables(child, names);
}

std::vector<OwnedTerm> NamesBeside(Term x, Term operand) {
  std::vector<OwnedTerm> names;
  std::vector<Term> opened;
  CollectNamesBeside(x, operand, names, opened);
  return names;
}

OwnedTerm FormulaOver(Term x, Term f) {
  if (IsWrittenIn(x, f)) return {};
  if (FindVarRecord(f)) {
    const Term formula = LawSolvedFor(f, x);
    return formula ? formula::Copy(formula) : OwnedTerm();
  }
  OwnedTerm changed;
  for (int i = 0; i < ChildCount(f); ++i)
    if (OwnedTerm part = FormulaOver(x, Child(f, i))) {
      if (!changed) changed = formula::Copy(f);
      formula::Put(changed, i, std::move(part));
    }
  return changed;
}

bool IsFoundForOne(Term x, Term name) {
  const Term definition = FindVarRecord(name) ? DefinitionInSight(name) : nullptr;
  if (VarRecord* record = FindVarRecord(x); record && definition && !TermsEqual(x, name)) {
    const ScopedSet shown(record->temporary, TemporaryValue());
    if (Is(DefinitionInSight(x), Kind::Assumption) && IsDefinedThrough(x, name)) return true;
  }
  const Term equation = Is(definition, Kind::Conclusion) ? FirstOrigin(definition) : nullptr;
  return IsAssumptionOrConclusion(equation) && Is(StatementBody(equation), Kind::Equal) &&
         IsFreeOfVariables(ValueInSight(name)) && !OccursFree(x, ValueInSight(name)) &&
         FormulaBehind(definition) == definition && OccursFree(x, StatementBody(equation));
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
  const Term definition = record ? record->value.statement : nullptr;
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
  const bool isFunction = Is(op, Kind::Integral) && ChildCount(op) == 1;
  if (variable && isFunction && IsSetToConstant(variable)) RaiseNoVariable(op, variable);
  add(op);
  RequireVariableOf(op);
}

void BoundNames::add(Term op) {
  const Term variable = BoundVariableOf(op);
  if (!FindVarRecord(variable)) return;
  if (IsDerivative(op)) addDerivedNames(variable);
  constexpr KindSet kRunning{Kind::Integral, Kind::Summation, Kind::IteratedProduct};
  // d/dx in an integral over x does not change what x is there.
  const bool runs = kRunning.contains(KindOf(op)) || RunsByItself(variable);
  withhold(variable, runs ? Withheld::ValueAndAllTies : Withheld::ValueAndTies);
}

void BoundNames::addDerivedNames(Term x) {
  if (!IsAssumptionOrConclusion(gComputingStatement)) return;
  const Term formula = StatementBody(gComputingStatement), first = FirstFormula();
  std::vector<Term> moving;
  if (first && !IsRelationTerm(first)) CollectAskedNames(first, x, moving);
  // V = x^3 only tells what V is, but dV/dt = d/dt x^3 ties its names.
  else if (first && (TiesNames(first) || TiesNames(formula)))
    moving = MovingNames(formula, first, x);
  for (Term y : moving)
    if (DefinitionInSight(y) && !IsDefinedThrough(y, x)) withhold(y);
}
