// Temporary values of names, on which every iteration rests: give a variable a value, evaluate the
// same term again, take the value away.
#pragma once

#include <optional>

#include "engine/names/names.h"
#include "engine/numeric/value_stack.h"
#include "engine/terms/term.h"

// The record of a declared name, where it stands at its usual place in the table; else null.
inline VarRecord* ListedRecordOf(Term name) {
  const VarTable* table = gNameContextTheory ? VarTableOf(gNameContextTheory) : nullptr;
  const std::size_t index = RecordIndexOf(DeclarationOf(name));
  if (!table || index >= table->records.size()) return nullptr;
  VarRecord* record = table->records[index].get();
  return record->declaration == DeclarationOf(name) ? record : nullptr;
}

// These raise when the term is not a user-defined variable.
void SetNameRealValue(Term variable, double x);
void SetNameValueFromStack(Term variable);  // pops a scalar

// What is withheld is the type of a temporary value, too. What an operator binds also hangs on
// nothing: x moves by itself in d/dx d/dy, whatever defines it by y. What an integral or a sum runs
// through does not even move with another such name, though both are variables.
enum class Withheld : char {
  Value = '?',
  ValueAndBounds = '!',
  ValueAndTies = ':',
  ValueAndAllTies = '*'
};
constexpr std::optional<Withheld> WithheldBy(const TemporaryValue& value) {
  using enum Withheld;
  for (const Withheld what : {Value, ValueAndBounds, ValueAndTies, ValueAndAllTies})
    if (value.type == static_cast<char>(what)) return what;
  return {};
}

// Lends a variable temporary values; at the end it has again what it had before, so iterations over
// the same name nest. The term must outlive the scope.
class NameValueScope {
 public:
  explicit NameValueScope(Term variable);
  NameValueScope(Term variable, Complex value);
  ~NameValueScope();
  NameValueScope(const NameValueScope&) = delete;
  NameValueScope& operator=(const NameValueScope&) = delete;

  void set(double x);
  void setFromStack();
  // The variable counts as having no value, whatever defines it.
  void withhold(Withheld what = Withheld::Value);

 private:
  Term variable_;
  TemporaryValue before_;
  bool wasRead_;
};

// False when evaluating the name in a role ('=' its value, 'd' its increment, 'f' as a function)
// runs into a circular definition.
bool CanEvaluateInRole(Term name, char role);
