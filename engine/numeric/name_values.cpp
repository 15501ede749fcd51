/*
 * Lends variables temporary values by writing into their records, and takes them back. Setters and
 * scopes alike change record->temporary and step gChangesOfGrounds. A scope also saves the earlier
 * value on entry and restores it on exit, so scopes over one name must end in the reverse order of
 * their start.
 */
#include "engine/numeric/name_values.h"

#include "engine/numeric/handlers.h"
#include "engine/numeric/known_values.h"
#include "engine/terms/build.h"
#include "engine/terms/owned.h"

namespace {

void Lend(Term variable, ValueType type, Complex value) {
  VarRecord* record = Is(variable, Kind::DeclaredName) ? ListedRecordOf(variable) : nullptr;
  if (!record) record = &LookupVarRecord(variable);
  record->temporary = {static_cast<char>(type), value.re, value.im};
  ++gChangesOfGrounds;
}

}  // namespace

void SetNameRealValue(Term variable, double x) { Lend(variable, ValueType::Real, x); }

void SetNameValueFromStack(Term variable) {
  if (!IsTopScalar()) RaiseEvaluationError(Message::NotAScalar);
  // The type is read first, because PopComplex takes away the entry that holds it.
  const ValueType type = TopValueType();
  Lend(variable, type, PopComplex());
}

NameValueScope::NameValueScope(Term variable) : variable_(variable) {
  const TemporaryValue& place = LookupVarRecord(variable).temporary;
  before_ = place;
  wasRead_ = gGrounds && gGrounds->has(place);
}

NameValueScope::NameValueScope(Term variable, Complex value) : NameValueScope(variable) {
  Lend(variable, value.im == 0 ? ValueType::Real : ValueType::Complex, value);
}

NameValueScope::~NameValueScope() {
  VarRecord* record = FindVarRecord(variable_);
  if (!record) return;
  record->temporary = before_;
  ++gChangesOfGrounds;
  // A read noted only since the scope began is struck out again, so an evaluation around the scope
  // does not come to hang on the lent value. One noted before stays.
  if (gGrounds && !wasRead_) gGrounds->remove(record->temporary);
}

void NameValueScope::set(double x) { SetNameRealValue(variable_, x); }
void NameValueScope::setFromStack() { SetNameValueFromStack(variable_); }
void NameValueScope::withhold(Withheld what) {
  LookupVarRecord(variable_).temporary = {static_cast<char>(what)};
  ++gChangesOfGrounds;
}

bool CanEvaluateInRole(Term name, char role) {
  const auto attempt = [&] {
    switch (Role{role}) {
      case Role::Value: return EvaluateTerm(name);
      case Role::Increment: return PushNameIncrement(name);
      case Role::Function:
        return EvaluateTerm(OwnedTerm(MakeFunctionReference(CopyTerm(name), NewZeroTerm())));
      default: return;
    }
  };
  // Only a circular definition counts as failure; any other message still gives true.
  const bool works = TryEvaluation(EvalMode::Names, attempt) != Message::CircularDefinition;
  if (!works) ForgetKnownValues();
  return works;
}
