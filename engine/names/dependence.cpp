#include "engine/names/dependence.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <vector>

#include "engine/algebra/formula.h"
#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/numeric/name_values.h"
#include "engine/terms/error_term.h"
#include "engine/terms/host.h"
#include "engine/terms/match.h"
#include "engine/terms/memo.h"
#include "engine/terms/numbers.h"
#include "engine/terms/payload.h"
#include "engine/terms/sources.h"
#include "engine/terms/special_names.h"
#include "portable/runtime/scoped.h"

namespace {

using Test = bool (*)(Term term, Term x);
// No value: the name's record does not settle the question.
using Verdict = std::optional<bool>;

bool Always(Term, Term) { return true; }
bool Never(Term, Term) { return false; }

// No mathematics should have such a kind, so the user is shown what has it.
bool AskForKind(Term term, Term x) {
  const char kind = static_cast<char>(KindOf(term));
  gEngineHost.chooseResultOfTwo(term, x, {&kind, 1});
  return false;
}

template <Test test>
bool AllChildren(Term term, Term x) {
  return std::ranges::all_of(Children(term), [&](Term child) { return test(child, x); });
}

// Asks the question of a name's value, and only once of those that this one leads to. A definition
// that leads back to itself settles nothing.
template <Test test>
Verdict TestValue(const NameValue& definition, Term x) {
  static std::vector<Term> openValues;
  static std::unordered_map<Term, bool> answers;
  if (definition.isTable()) return false;
  if (!definition.value || std::ranges::count(openValues, definition.value) > 0) return {};
  if (openValues.empty()) answers.clear();
  if (const auto known = answers.find(definition.value); known != answers.end())
    return known->second;
  openValues.push_back(definition.value);
  const ScopeExit close([] { openValues.pop_back(); });
  return answers[definition.value] = test(definition.value, x);
}

// A question about dependence makes no statement working, but counts those that a lookup would. It
// does not fail with a definition either: without one, the name stands for itself.
NameValue DefinitionOf(Term variable) {
  const VarRecord& record = LookupVarRecord(variable);
  if (record.temporary) return LookupNameValue(variable, /*guess=*/false);
  const Term statement = DefinitionInSight(variable);
  if (!statement || !RecordDependency(nullptr, statement)) return {};
  if (Is(statement, Kind::Table)) return {.statement = statement};
  return {.value = ValueInSight(variable), .statement = statement};
}

// ---- Free of x

// What is declared a constant may still be defined as x^2. F/m leaves it constant.
bool IsConstantFor(Term name, Term x) {
  return TermClass(name) == NameClass::Constant && (!IsNameByIndex(name) || NamesFunction(name)) &&
         (!x || !FindVarRecord(name) || !IsDefinedThrough(name, x));
}

bool HoldsIteration(Term term) {
  constexpr KindSet kIterations{Kind::Summation, Kind::IteratedProduct, Kind::Integral,
                                Kind::Limit};
  return kIterations.contains(KindOf(term)) || std::ranges::any_of(Children(term), HoldsIteration);
}

// K, the sum over k of s_k, is a number, though k runs in it.
bool IsNumberByIteration(Term variable, Term value, Term x) {
  return value && HoldsIteration(value) && !(x && IsDefinedThrough(variable, x)) &&
         formula::FiniteValueOf(value);
}

Verdict IsVariableFree(Term variable, Term x) {
  // A graph may run over what is declared a constant.
  if (x && TermsEqual(variable, x)) return false;
  if (IsConstantFor(variable, x)) return true;
  if (!FindVarRecord(variable)) return {};
  if (NameIncrementIsZero(variable)) return true;
  const NameValue definition = DefinitionOf(variable);
  if (definition.temporary || (x && AreIndependent(variable, x))) return true;
  if (IsNumberByIteration(variable, definition.value, x)) return true;
  return TestValue<IsFreeOf>(definition, x);
}

bool FreeDeclaredName(Term name, Term x) { return IsVariableFree(name, x).value_or(false); }

bool FreeName(Term name, Term x) {
  if (BindNameToDeclaration(name) == Kind::DeclaredName) return FreeDeclaredName(name, x);
  MarkNamesDirty();
  return true;
}

// Unless x is a matrix, x_0 is a name of its own.
bool IsIndexedName(Term subscripted) {
  if (!IsVariableTerm(subscripted) || IsNameByIndex(subscripted))
    return IsVariableTerm(subscripted);
  Term base = Child(subscripted, 0);
  return FindVarRecord(base) && TermClass(base) < NameClass::Matrix &&
         TermClass(DefinitionOf(base).value) < NameClass::Matrix;
}

// What an index is worth does not count, unless an iteration runs through it.
bool FreeIndex(Term index, Term x) {
  if (Is(index, Kind::Matrix)) return AllChildren<FreeIndex>(index, x);
  const VarRecord* record = FindVarRecord(index);
  if (!record || record->temporary) return IsFreeOf(index, x);
  NameValueScope label(index);
  label.withhold();
  return IsFreeOf(index, x);
}

// An indexed name is judged as if the one without the index had no value.
bool FreeSubscript(Term term, Term x) {
  if (!IsVariableTerm(term)) return AllChildren<IsFreeOf>(term, x);
  if (const Verdict verdict = IsVariableFree(term, x)) return *verdict;
  if (!IsIndexedName(term)) return AllChildren<IsFreeOf>(term, x);
  if (!FreeIndex(Child(term, 1), x)) return false;
  if (IsNameByIndex(term)) return NamesFunction(term);
  NameValueScope alone(Child(term, 0));
  alone.withhold();
  return IsFreeOf(Child(term, 0), x);
}

bool HasFreeBody(Term body, Term x) {
  if (Is(body, Kind::Wildcard)) return true;
  if (FindVarRecord(body)) return IsFreeOf(body, x);
  return AllChildren<HasFreeBody>(body, x);
}

bool FreeApplication(Term term, Term x) {
  Term function = Child(term, 0);
  if (IsFreeOf(Child(term, 1), x)) return IsFunctionFreeOf(function, x);
  return Is(function, Predefined::RowsOf) || Is(function, Predefined::ElementsOf) ||
         Is(function, Predefined::ColumnsOf);
}

bool FreeWildcard(Term wildcard, Term) { return TermClass(wildcard) == NameClass::Constant; }

// The bare operator is free; one that carries its operand is as free as that.
bool FreeDerivative(Term term, Term x) {
  return ChildCount(term) < 2 || IsPlaceholderTerm(Child(term, 1)) || IsFreeOf(Child(term, 1), x);
}

constexpr auto kDependsKindTable =
    KindTable<Test>(AskForKind)
        .with({Kind::Placeholder, Kind::Summation, Kind::Limit}, Never)
        .with(kArithmeticKinds | KindSet{Kind::Range, Kind::List, Kind::Matrix, Kind::Conditional,
                                         Kind::Adjoint, Kind::CrossProduct, Kind::DotProduct,
                                         Kind::IteratedProduct, Kind::Integral, Kind::EvaluateAt},
              AllChildren<IsFreeOf>)
        .with(kRelationKinds, AllChildren<IsFreeOf>)
        .with(kNumberKinds, Always)
        .with(Kind::Derivative, FreeDerivative)
        .with(Kind::Wildcard, FreeWildcard)
        .with(Kind::DeclaredName, FreeDeclaredName)
        .with(Kind::Name, FreeName)
        .with(Kind::Subscript, FreeSubscript)
        .with(Kind::Application, FreeApplication);

// ---- Linear in x

// At most one factor depends on x, and that one is linear.
bool LinearProduct(Term term, Term x) {
  bool found = false;
  for (Term factor : Children(term)) {
    if (IsFreeOf(factor, x)) continue;
    if (found || !IsLinearIn(factor, x)) return false;
    found = true;
  }
  return true;
}

// u/c and u_c
bool LinearOverConstant(Term term, Term x) {
  return IsLinearIn(Child(term, 0), x) && IsFreeOf(Child(term, 1), x);
}

// u^0, c^c and u^1
bool LinearPower(Term term, Term x) {
  Term base = Child(term, 0), exponent = Child(term, 1);
  return IsFreeOf(exponent, x) && (IsZeroTerm(exponent) || IsFreeOf(base, x) ||
                                   (IsOneTerm(exponent) && IsLinearIn(base, x)));
}

bool OperandIsFree(Term term, Term x) { return IsFreeOf(Child(term, 0), x); }
bool LinearLimit(Term limit, Term x) { return IsLinearIn(Child(limit, 2), x); }

Verdict IsVariableLinear(Term variable, Term x) {
  if (TermsEqual(variable, x) || IsFreeOf(variable, x)) return true;
  return FindVarRecord(variable) ? TestValue<IsLinearIn>(DefinitionOf(variable), x) : Verdict{};
}

bool LinearName(Term name, Term x) {
  if (BindNameToDeclaration(name) == Kind::Name) RaiseErrorAtTerm(Message::UndeclaredName, name);
  return IsVariableLinear(name, x).value_or(false);
}

bool LinearSubscript(Term term, Term x) {
  const Verdict verdict = IsVariableTerm(term) ? IsVariableLinear(term, x) : Verdict{};
  return verdict ? *verdict : !IsIndexedName(term) && LinearOverConstant(term, x);
}

constexpr auto kLinearKindTable =
    KindTable<Test>(AskForKind)
        .with({Kind::Placeholder, Kind::Wildcard, Kind::AbsoluteValue, Kind::Conditional,
               Kind::Derivative, Kind::Integral, Kind::Summation, Kind::IteratedProduct},
              Never)
        .with(kRelationKinds, Never)
        .with({Kind::Sum, Kind::Negation, Kind::Parentheses, Kind::Range, Kind::List, Kind::Matrix,
               Kind::Adjoint},
              AllChildren<IsLinearIn>)
        .with({Kind::Product, Kind::CrossProduct, Kind::DotProduct}, LinearProduct)
        .with(Kind::Quotient, LinearOverConstant)
        .with(Kind::Power, LinearPower)
        .with({Kind::Factorial, Kind::SquareRoot, Kind::EvaluateAt}, OperandIsFree)
        .with(Kind::Root, AllChildren<IsFreeOf>)
        .with(Kind::Limit, LinearLimit)
        .with(kNumberKinds, Always)
        .with({Kind::DeclaredName, Kind::Name}, LinearName)
        .with(Kind::Subscript, LinearSubscript)
        .with(Kind::Application, FreeApplication);

}  // namespace

bool IsFreeOf(Term term, Term variable) {
  if (!term || oStackExhausted()) return false;
  const auto test = [&] { return kDependsKindTable[KindOf(term)](term, variable); };
  return variable ? test() : Remembered(term, &TermMemo::freeOfVariables, test);
}

bool IsLinearIn(Term term, Term variable) {
  return term && !oStackExhausted() && kLinearKindTable[KindOf(term)](term, variable);
}

bool IsFunctionFreeOf(Term function, Term variable) {
  if (Is(function, Kind::Subscript) && !IsFreeOf(Child(function, 1), variable)) return false;
  if (!FindVarRecord(function)) return true;
  const NameValue definition = DefinitionOf(function);
  return definition.isTable() || TestValue<HasFreeBody>(definition, variable).value_or(true);
}
