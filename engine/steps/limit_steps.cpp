// The macro steps that work on limits.
#include <cmath>

#include "engine/algebra/formula.h"
#include "engine/algebra/sign_class.h"
#include "engine/calculus/variables.h"
#include "engine/steps/macro_steps.h"
#include "engine/terms/error_term.h"

using namespace formula;

namespace {

Term VariableOf(Term limit) { return Child(limit, 0); }
Term ExpressionOf(Term limit) { return Child(limit, 2); }

bool IsLimitOfQuotient(Term term) {
  return Is(term, Kind::Limit) && Is(ExpressionOf(term), Kind::Quotient);
}

// Under an operator over the same variable the value has to wait: (d/dx f) at x = a.
OwnedTerm AtApproachedValue(Term f, Term limit) {
  Term x = VariableOf(limit), value = Child(limit, 1);
  if (!FindOperatorOver(x, f)) return Substituted(f, x, value);
  return Binary(Kind::EvaluateAt, Copy(f), Binary(Kind::Equal, Copy(x), Copy(value)));
}

enum class Size { Zero, Ordinary, Infinite, Undefined };

// Of the numerator (0) or the denominator (1), at the place approached.
Size SizeAtLimit(Term limit, int operand) {
  const OwnedTerm written =
      WithExactZeros(AtApproachedValue(Child(ExpressionOf(limit), operand), limit));
  // Simplify would cancel infinity against infinity.
  const auto number = ConstantValueOf(written);
  if (number && HasNaN(*number)) return Size::Undefined;
  if (number && (std::isinf(number->re) || std::isinf(number->im))) return Size::Infinite;

  const OwnedTerm value = Simplified(Expanded(Simplified(Copy(written))));
  if (IsZeroTerm(value) || number == Complex()) return Size::Zero;
  if (IsInfinityTerm(WithoutSign(value))) return Size::Infinite;
  return Contains(value, IsPlaceholderTerm) ? Size::Undefined : Size::Ordinary;
}

// The limit's own variable may be a Constant or have a value, so another stands in for it.
OwnedTerm Slope(OwnedTerm f, Term x) {
  const OwnedTerm standIn = VariableNamed("LHRVar");
  OwnedTerm derivative = Unary(Kind::Derivative, Copy(standIn)) * Substituted(f, x, standIn);
  return Substituted(Simplified(Expanded(Simplified(std::move(derivative)))), standIn, x);
}

}  // namespace

// lim f(x) -> f(a)
Term LimitSubstituteStep(Term part) {
  OwnedTerm limit(part);
  if (Is(limit, Kind::Limit)) return AtApproachedValue(ExpressionOf(limit), limit).release();
  ReportErrorAtTerm(Message::MacroNeedsLimit, limit);
  return limit.release();
}

// lim f/g -> lim f'/g'    for 0/0 and infinity/infinity
Term LHopitalStep(Term part) {
  OwnedTerm limit(part);
  if (!IsLimitOfQuotient(limit)) return limit.release();
  const Size size = SizeAtLimit(limit, 0);
  if ((size == Size::Zero || size == Size::Infinite) && SizeAtLimit(limit, 1) == size)
    ChangeChildren(ExpressionOf(limit),
                   [&](OwnedTerm f) { return Slope(std::move(f), VariableOf(limit)); });
  return limit.release();
}

bool IsLimitDeterminate(Term limit) {
  if (!IsLimitOfQuotient(limit)) return false;
  const Size above = SizeAtLimit(limit, 0), below = SizeAtLimit(limit, 1);
  if (below == Size::Infinite) return above == Size::Ordinary;
  return below == Size::Ordinary && above != Size::Undefined;
}

bool HasSingularDenominator(Term limit) {
  return IsLimitOfQuotient(limit) && SizeAtLimit(limit, 1) != Size::Ordinary;
}
