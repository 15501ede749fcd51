// SolveNewton(f, start, steps): exactly that many steps of x -> x - f(x) / f'(x), in the first
// variable of f. There is no test of convergence.
#include "engine/algebra/simplify.h"
#include "engine/calculus/derivative.h"
#include "engine/names/declarations.h"
#include "engine/numeric/calculate.h"
#include "engine/numeric/handlers.h"
#include "engine/numeric/name_values.h"
#include "engine/terms/build.h"
#include "engine/terms/match.h"
#include "engine/terms/owned.h"
#include "portable/runtime/scoped.h"

namespace {

bool gNewtonActive = false;

Term UnknownOf(Term expression) {
  if (Term variable = FindVariableInTerm(expression)) return CopyTerm(variable);
  const OwnedTerm rest(CalculateTerm(CopyTerm(expression)));
  Term valueless = FindValuelessVariable(rest);
  if (!valueless) RaiseEvaluationError(Message::UndefinedFunction);
  return CopyTerm(valueless);
}

// The unknown may be of class Constant, so a variable stands in for it meanwhile.
Term SlopeOf(Term function, Term unknown) {
  const OwnedTerm declaration(
      NewDeclarationStatement(NewNameTerm("NewtonVar"), NameClass::Variable));
  const OwnedTerm derivative(NewUnaryTerm(Kind::Derivative, NewVariableReference(declaration)));
  Term standIn = Child(derivative, 0);
  Term slope = Differentiate(derivative, SubstituteSubterm(CopyTerm(function), unknown, standIn));
  // The unknown is put back before returning, so the slope no longer refers to the declaration,
  // which dies with this function. standIn belongs to derivative, which must live until then.
  return SimplifyTermOnce(SubstituteSubterm(slope, standIn, unknown));
}

}  // namespace

void EvalSolveNewton(Term application) {
  // A SolveNewton reached while another is running yields 1, its arguments left unevaluated.
  if (gNewtonActive) return PushReal(1);
  const ScopedSet active(gNewtonActive, true);
  const ScopedSet exact(gRoundingProbe, false);
  Term arguments = SkipParentheses(Child(application, 1));
  if (!Is(arguments, Kind::Matrix) || ChildCount(arguments) != 3)
    RaiseEvaluationError(Message::WrongArgumentCount);

  const OwnedTerm unknown(UnknownOf(Child(arguments, 0)));
  // Start and step count are evaluated before the unknown is withheld, so a start such as x itself
  // can still use the value x has now.
  double x = EvaluateToReal(Child(arguments, 1));
  const int steps = EvaluateToInteger(Child(arguments, 2));

  NameValueScope value(unknown);
  // Without this, CalculateTerm could replace an unknown that has a value by that number, leaving
  // a constant with slope 0.
  value.withhold();
  const OwnedTerm function(CalculateTerm(CopyTerm(Child(arguments, 0))));
  const OwnedTerm slope(SlopeOf(function, unknown));
  // For x^2 - 2 from 1 the steps give 1.5, then 1.41667. A count of 0 or less returns the start.
  for (int i = 0; i < steps; ++i) {
    value.set(x);
    x -= EvaluateToReal(function) / EvaluateToReal(slope);
    oPollUserBreak();
  }
  PushReal(x);
}
