// SolveNewton(f, start, steps): exactly that many steps of x -> x - f(x) / f'(x), in the first
// variable of f. There is no test of convergence.
#include "engine/calculus/derivative.h"
#include "engine/numeric/calculate.h"
#include "engine/numeric/handlers.h"
#include "engine/numeric/namevalues.h"
#include "engine/terms/build.h"
#include "engine/terms/declarations.h"
#include "engine/terms/owned.h"
#include "engine/terms/simplify.h"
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

}  // namespace

void EvalSolveNewton(Term application) {
  if (gNewtonActive) return PushReal(1);
  const ScopedSet active(gNewtonActive, true);
  const ScopedSet exact(gRoundingProbe, false);
  Term arguments = SkipParentheses(Child(application, 1));
  if (!Is(arguments, Kind::Matrix) || ChildCount(arguments) != 3)
    RaiseEvaluationError(Message::WrongArgumentCount);

  const OwnedTerm unknown(UnknownOf(Child(arguments, 0)));
  double x = EvaluateToReal(Child(arguments, 1));
  const int steps = EvaluateToInteger(Child(arguments, 2));

  NameValueScope value(unknown);
  value.withhold();
  const OwnedTerm function(CalculateTerm(CopyTerm(Child(arguments, 0))));
  const OwnedTerm byUnknown(NewUnaryTerm(Kind::Derivative, CopyTerm(unknown)));
  const OwnedTerm slope(SimplifyTermOnce(Differentiate(byUnknown, CopyTerm(function))));
  for (int i = 0; i < steps; ++i) {
    value.set(x);
    x -= EvaluateToReal(function) / EvaluateToReal(slope);
    oPollUserBreak();
  }
  PushReal(x);
}
