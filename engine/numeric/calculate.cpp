#include "engine/numeric/calculate.h"

#include <algorithm>
#include <cfenv>
#include <unordered_set>

#include "engine/algebra/formula.h"
#include "engine/algebra/sign_class.h"
#include "engine/algebra/simplify.h"
#include "engine/calculus/slope.h"
#include "engine/names/binding.h"
#include "engine/names/declarations.h"
#include "engine/names/own_of_graph.h"
#include "engine/numeric/analysis/newton.h"
#include "engine/numeric/analysis/recognize.h"
#include "engine/numeric/handlers.h"
#include "engine/numeric/known_values.h"
#include "engine/numeric/rounding.h"
#include "engine/numeric/wide_values.h"
#include "engine/steps/macro_steps.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/memo.h"
#include "engine/terms/owned.h"
#include "engine/terms/payload.h"
#include "engine/terms/sources.h"
#include "engine/terms/special_names.h"
#include "portable/runtime/scoped.h"

namespace {

// These say that the whole has no value; its parts may have.
constexpr Message kRetryErrors[] = {
    Message::ArgumentWithoutMark, Message::PredefinedMisused, Message::UndefinedFunction,
    Message::NotAScalar,          Message::NotA2Vector,       Message::NotA3Vector,
    Message::TooAbstract,         Message::NotReal,           Message::NoValue};

// The parts that hold a name at which an evaluation has failed. Trying each of them again would
// cost the square of the depth.
std::unordered_set<Term> gValuelessParts;

// The value as a new term; null when there is none.
Term ValueOf(Term term);
// The same, but when there is none, the parts are calculated in place.
Term ValueOrCalculateParts(Term term);

void CalculateChild(Term term, int index) {
  if (Term value = ValueOrCalculateParts(Child(term, index))) SetChild(term, index, value);
}

template <int First>
void CalculateChildrenFrom(Term term) {
  for (int i = First; i < ChildCount(term); ++i) CalculateChild(term, i);
}

void CalculateBody(Term op, int body) {
  BoundNames names;
  names.enter(op);
  CalculateChild(op, body);
}

// a (sum over k of k) -> a 6
bool CalculateSumFrom(Term product, int place) {
  if (place == 0 || !Is(Child(product, place), Kind::Summation)) return false;
  const OwnedTerm sum(CopyChildRange(product, place, ChildCount(product)));
  const ScopedSet valueless(gValuelessParts, {});
  Term value = ValueOf(sum);
  if (!value) return false;
  RemoveChildRange(product, place, ChildCount(product));
  InsertTermChild(product, place, value);
  return true;
}

void CalculateFactors(Term product) {
  BoundNames names;
  for (int i = 0; i < ChildCount(product); ++i) {
    if (CalculateSumFrom(product, i)) return;
    // d x is not d 5.
    if (i > 0 && IsDifferentialOperator(Child(product, i - 1))) continue;
    CalculateChild(product, i);
    if (Term factor = Child(product, i); IsOperatorFactor(factor)) names.enter(factor);
  }
}

// e^x is not 2.718^x.
void CalculateInPower(Term power) {
  if (!Is(Child(power, 0), Predefined::E)) CalculateChild(power, 0);
  CalculateChild(power, 1);
}

void CalculateInDerivative(Term derivative) {
  if (ChildCount(derivative) > 1) CalculateBody(derivative, 1);
}

void CalculateInIteratedProduct(Term product) {
  CalculateBody(product, 0);
  CalculateChildrenFrom<2>(product);
}

void CalculateInLimit(Term limit) {
  OwnedTerm place(CopyTerm(Child(limit, 1)));
  CalculateChild(limit, 1);
  // Near pi, 1/(x - pi) is not 1/(x - 3.14).
  if (IsRoundedNumber(Child(limit, 1)))
    SetChild(limit, 1, place.release());
  else
    CalculateBody(limit, 2);
}

void CalculateInEvaluateAt(Term term) {
  CalculateBody(term, 0);
  for (Term place : Children(term).subspan(1))
    if (Is(place, Kind::Equal)) CalculateChild(place, 1);
}

// x_0 is not 3_0, nor is v_max (3, 4)_max, nor the U_a of an armature U_3.
void CalculateInSubscript(Term subscripted) {
  if (!IsVariableTerm(Child(subscripted, 0))) CalculateChild(subscripted, 0);
  for (int i = 1; i < ChildCount(subscripted); ++i)
    if (!Is(Child(subscripted, i), Kind::DeclaredName)) CalculateChild(subscripted, i);
}

constexpr auto kCalculatePartsTable =
    KindTable<void (*)(Term)>(CalculateChildrenFrom<0>)
        .with({Kind::Application, Kind::Integral, Kind::Summation}, CalculateChildrenFrom<1>)
        .with(Kind::Product, CalculateFactors)
        .with(Kind::Power, CalculateInPower)
        .with(Kind::Subscript, CalculateInSubscript)
        .with(Kind::Derivative, CalculateInDerivative)
        .with(Kind::IteratedProduct, CalculateInIteratedProduct)
        .with(Kind::Limit, CalculateInLimit)
        .with(Kind::EvaluateAt, CalculateInEvaluateAt);

void NoteValuelessParts(Term whole, Term name) {
  if (!Encloses(whole, name)) return;
  for (Term part = name; part != whole; part = Parent(part)) gValuelessParts.insert(part);
}

// f(?x) = ?x + 1 is not ? = ?.
void NoteWildcards(Term whole) {
  WalkTermTree(whole, [&](Term term) {
    if (!Is(term, Kind::Wildcard)) return;
    gValuelessParts.insert(whole);
    NoteValuelessParts(whole, term);
  });
}

// False when rounding has left no digit of it.
bool PushShownValue(Term term) {
  const auto evaluate = [&] { PushOperand(WithinRange(term, EvaluateOperand(term))); };
  if (gSureDigits) return gSureDigits->push(evaluate);
  evaluate();
  return true;
}

Term ValueOf(Term term) {
  if (gValuelessParts.contains(term)) return nullptr;
  const EvalScope scope;
  OwnedTerm simple;  // may round less; an error in it is looked at below
  try {
    if (!PushShownValue(term)) {
      simple = formula::Stabilized(formula::Copy(term));
      if (!TermsEqual(simple, term)) {
        PopRawValue();
        PushShownValue(simple);
      }
    }
    return TopValueToTerm();
  } catch (const oError& error) {
    if (std::ranges::count(kRetryErrors, error.id) == 0) throw;
    if (error.id == Message::NoValue) NoteValuelessParts(term, gErrorTerm);
    ClearErrorTerm();
    return nullptr;
  }
}

Term ValueOrCalculateParts(Term term) {
  CheckRecursionDepth(term);
  if (!Is(term, Kind::Equal)) {
    if (Term value = ValueOf(term)) return value;
  }
  if (Is(term, Kind::Limit))
    if (OwnedTerm found = LimitByRules(term)) return CalculateTerm(found.release());
  kCalculatePartsTable[KindOf(term)](term);
  return nullptr;
}

// Whether an infinite value would be no surprise. Limits and integrals run into overflow on their
// way.
bool MayBeInfinite(Term term) {
  return IsInfinityTerm(term) || Is(term, Kind::Limit) || Is(term, Kind::Integral);
}

bool IsSummation(Term term) { return Is(term, Kind::Summation); }
bool IsIntegral(Term term) { return Is(term, Kind::Integral); }

OwnedTerm CalculatedToBeShown(OwnedTerm term) {
  SureDigits digits;
  const ScopedSet shown(gSureDigits, &digits);
  return OwnedTerm(CalculateTerm(term.release()));
}

// Whether a name in the term has a value to put in.
bool HoldsValuedName(Term term) {
  return FindVarRecord(term) ? formula::FiniteValueOf(term).has_value()
                             : std::ranges::any_of(Children(term), HoldsValuedName);
}

// F | x=0, x=2 has a value once the integral in F is found. From 0 to t, a x has the value t^2
// where a is 2, but x^2 stays t^3/3.
OwnedTerm CalculatedOnceIntegrated(OwnedTerm term) {
  // The solution of another exercise makes no number of a function of x.
  BoundNames variable;
  if (const Term x = VariableOfOpenIntegral(term); FindVarRecord(x)) variable.withhold(x);
  OwnedTerm found = formula::Stabilized(formula::Copy(term));
  const bool takesValues = !formula::Contains(found, IsIntegral) && HoldsValuedName(found);
  found = CalculatedToBeShown(std::move(found));
  return takesValues || !FindVariableInTerm(found, {.alsoClass = NameClass::Constant})
             ? std::move(found)
             : std::move(term);
}

// In a copy, which stands nowhere, such a name would mean what the graph has for its own.
bool IsForPageOnly(Term part) {
  return FindVarRecord(part) && TheoryOfLookup(part) != gNameContextTheory;
}

// With v = d/dt t^3, v is to be evaluated as 3 t^2. All definitions that the term reads are listed.
void FindSlopesBehind(Term term, BetterForms& forms) {
  if (!FindVarRecord(term)) {
    for (Term child : Children(term)) FindSlopesBehind(child, forms);
    return;
  }
  const Term definition = ValueInSight(term);
  if (!definition || forms.contains(definition)) return;
  OwnedTerm& form = forms[definition];
  if (formula::Contains(definition, IsDerivativeOperator) &&
      !formula::Contains(definition, IsForPageOnly)) {
    const auto find = [&] { return WithDerivativesFound(formula::Copy(definition)); };
    form = formula::Attempt(find).value_or(OwnedTerm());
    if (TermsEqual(form, definition)) form.reset();
  }
  FindSlopesBehind(definition, forms);
}

// By more than a difference quotient does.
bool DifferInValue(Term a, Term b) {
  constexpr double kShare = 1e-4;
  const auto x = formula::FiniteValueOf(a), y = formula::FiniteValueOf(b);
  return x && y && ComplexMagnitude(*x - *y) > kShare * ComplexMagnitude(*x);
}

}  // namespace

bool TellsWhatNameIs(Term term) {
  Term statement = gComputingStatement;
  if (!Is(term, Kind::Equal) || !FindVarRecord(Child(term, 0)) ||
      !IsAssumptionOrConclusion(statement))
    return false;
  // The term may have been rewritten: cos^2(1) is cos(1)^2.
  const Term equation = StatementBody(statement);
  if (!Is(equation, Kind::Equal) || !TermsEqual(Child(equation, 0), Child(term, 0))) return false;
  const bool isCopy = Is(statement, Kind::Conclusion) && !Sources(statement).empty();
  Term written = isCopy ? Sources(statement).front() : statement;
  if (!Is(written, Kind::Assumption) || !TermsEqual(StatementBody(written), equation)) return true;
  const Term definition = UseDefinition(Child(term, 0), nullptr);
  return definition == written ||
         (IsAssumptionOrConclusion(definition) && TermsEqual(StatementBody(definition), equation));
}

Term CalculateTerm(Term term) {
  const MemoSession session;
  OwnedTerm owned(term);
  const ScopedSet valueless(gValuelessParts, {});
  NoteWildcards(term);
  Term value = ValueOrCalculateParts(term);
  return value ? value : owned.release();
}

SlopesByRules::SlopesByRules(Term term) { FindSlopesBehind(term, forms_); }

Term CalculateStep(Term term) {
  OwnedTerm owned(term);
  const bool solves = formula::Contains(term, AsksForSolution);
  const bool mayBeInfinite = formula::Contains(term, MayBeInfinite);
  std::feclearexcept(FE_OVERFLOW);
  const auto calculate = [&](Term part) {
    const OwnedTerm written(part);
    OwnedTerm found = WithDerivativesFound(formula::Copy(written));
    BetterForms forms;
    FindSlopesBehind(found, forms);
    const bool isOther = !TermsEqual(found, written) ||
                         std::ranges::any_of(forms, [](const auto& form) { return !!form.second; });
    {
      const SeparateMemory memory;
      const ScopedSet slopes(gBetterForms, &forms);
      found = CalculatedToBeShown(WithExactZeros(std::move(found)));
      // The sum of a k has a value once a stands before it.
      if (formula::Contains(found, IsSummation))
        found = CalculatedToBeShown(formula::Stabilized(std::move(found)));
      if (formula::Contains(found, IsIntegral)) found = CalculatedOnceIntegrated(std::move(found));
    }
    // Where 1/x has its pole, it has no slope either. Beyond 1, the rule for arcsin(x) is true of
    // the other branch.
    const bool isAtPole = formula::Contains(found, IsInfinityTerm);
    if (!isOther || !(isAtPole || formula::Contains(found, IsImaginaryUnit)))
      return found.release();
    OwnedTerm direct = CalculatedToBeShown(formula::Copy(written));
    return isAtPole || DifferInValue(found, direct) ? direct.release() : found.release();
  };
  if (TellsWhatNameIs(term))
    SetChild(term, 1, calculate(DetachChild(term, 1)));
  else
    owned.reset(calculate(owned.release()));
  if (solves && formula::Contains(owned, IsPlaceholderTerm))
    RaiseErrorAtTerm(Message::NewtonFindsNothing, nullptr);
  // With x = 3, x^2 - a is no 9 - a while it is solved for x.
  if (formula::Contains(owned, AsksForSolution)) RaiseErrorAtTerm(Message::NoValue, nullptr);
  // 200! is not infinite.
  if (!mayBeInfinite && std::fetestexcept(FE_OVERFLOW) && formula::Contains(owned, IsInfinityTerm))
    RaiseErrorAtTerm(Message::NumberOutOfRange, nullptr);
  return SimplifyUntilStable(owned.release());
}
