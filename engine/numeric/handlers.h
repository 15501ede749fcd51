// The parts of the evaluator, as they see each other. Each Eval function pushes one value, unless
// it returns that as an operand.
#pragma once

#include <functional>
#include <random>

#include "engine/numeric/evaluator.h"
#include "engine/numeric/operand.h"
#include "engine/terms/error_term.h"
#include "portable/runtime/transient.h"

Operand EvaluateOperand(Term term);
// The value of the factors from the given one on.
Operand EvaluateProductFrom(Term product, int first);

// ---- Names (definitions.cpp)

void EvalName(Term name);
void EvalWildcard(Term wildcard);
void EvalSubscript(Term subscripted);
Operand EvalFunctionApplication(Term application);
// The entry bound to the wildcard's letter, if any.
StackValue LocalSlotEntry(Term wildcard);
// Of ?a to ?z.
StackValue ValueOfArgument(char letter);
// Shows what defines the called function, whose letters have the call's arguments meanwhile. False
// where that alone doesn't tell the value: f(0) = 1, f(?n) = ?n f(?n - 1).
bool LookIntoCall(Term application, const std::function<void(Term body)>& look);
// Within functions, whose arguments may be off by rounding, or have been shaken before.
void EvaluateWithArgumentsAnew(const std::function<void()>& evaluate);
// What a chain of names defined as each other ends in: no variable, or one without a definition.
Term FollowDefinitions(Term term);

// ---- Iteration (iteration.cpp)

void EvalIteratedProduct(Term product);
void EvalEvaluateAt(Term term);
// When the factor, which is not the last, is an operator: pushes what it makes of the rest.
bool ApplyOperatorFactor(Term product, int place);
// The derivative operator at that place, applied to the factors after it.
void NumericDerivativeFactor(Term product, int place);
// A range or an operator with nothing to act on has no value; a derivative may hold its operand.
void EvalOperatorAlone(Term term);

// While set, d x has a value even where no statement gives it one.
inline bool gAllowDefaultIncrement = false;
// While set, a derivative or sum may run over a name that is declared as a constant.
inline bool& gConstantsMayMove = Transient(false);
// While set, names without a value count as undefined scalars.
inline bool gShapeProbe = false;

// ---- Integrals, limits and roots

// Of a vector or matrix, each element is found by itself: push(i) for each, or push(kScalar). Which
// it is, the term tells where its variable has that value.
inline constexpr int kScalar = -1;
void PushElements(Term term, Term variable, double place, const std::function<void(int)>& push);
// NaN where the top value has no such element.
Complex PopElement(int element);

void IntegrateNumerically(Term integral);
void EvalLimit(Term limit);
void EvalSolveNewton(Term application);

// How many integrals are under way: the deeper one is, the rougher.
inline int gIntegrationLevel = 0;

// What the integrals since the last look may be wrong by, and the area that this belongs to.
struct IntegralError {
  double error = 0;
  double area = 0;

  IntegralError operator+(IntegralError other) const {
    return {error + other.error, area + other.area};
  }
};
inline IntegralError& gIntegralError = Transient(IntegralError());
// What the last limit may be wrong by.
inline double& gLimitError = Transient(0.0);

// Unless 0, every intermediate value is shaken in its last bits, to see how far rounding carries.
// Several shakes of the same term have different numbers.
inline int gRoundingProbe = 0;
inline constexpr double kShakeInRoundings = 16;
inline std::minstd_rand gShaker;
void ShakeTopValue();

// Runs an evaluation of its own and answers the error that ended it, if any; the error term is
// handed to `onError` and then forgotten. The user's break passes.
template <class Work, class OnError>
Message TryEvaluation(EvalMode mode, Work work, OnError onError) {
  const EvalScope scope(mode);
  try {
    work();
    return Message::None;
  } catch (const oError& error) {
    if (error.id == Message::UserBreak) throw;
    onError(error.id, gErrorTerm);
    ClearErrorTerm();
    return error.id;
  }
}

template <class Work>
Message TryEvaluation(EvalMode mode, Work work) {
  return TryEvaluation(mode, work, [](Message, Term) {});
}
