// The macro steps that work on limits.
#include <algorithm>
#include <cmath>

#include "engine/algebra/formula.h"
#include "engine/algebra/known_places.h"
#include "engine/algebra/rule_conditions.h"
#include "engine/algebra/sign_class.h"
#include "engine/calculus/variables.h"
#include "engine/names/declarations.h"
#include "engine/names/dependence.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/numeric/evaluator.h"
#include "engine/steps/macro_steps.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/term_text.h"

using namespace formula;

namespace {

Term VariableOf(Term limit) { return Child(limit, 0); }
Term ExpressionOf(Term limit) { return Child(limit, 2); }

bool IsLimitOfQuotient(Term term) {
  return Is(term, Kind::Limit) && Is(ExpressionOf(term), Kind::Quotient);
}

// Under an operator over the same variable, or over a name in the value, the value has to wait:
// (d/dx f) at x = a.
OwnedTerm AtApproachedValue(Term f, Term limit) {
  Term x = VariableOf(limit), value = Child(limit, 1);
  if (!FindOperatorOver(x, f) && !BindsNameOf(f, value)) return Substituted(f, x, value);
  return Binary(Kind::EvaluateAt, Copy(f), Binary(Kind::Equal, Copy(x), Copy(value)));
}

// (1 + 1/x)^x comes to 1 at infinity, and 1/x to plus infinity at 0 even from below.
bool MissesLimit(Term substituted, Term limit) {
  constexpr double kLargestError = 1e-3;
  const auto value = ConstantValueOf(substituted);
  const auto sought = value ? Attempt([&] { return EvaluateToComplex(limit); }) : std::nullopt;
  if (!sought || HasNaN(*value) || HasNaN(*sought) || *value == *sought) return false;
  const double size = std::min(ComplexMagnitude(*value), ComplexMagnitude(*sought));
  return !std::isfinite(size) || ComplexMagnitude(*value - *sought) > kLargestError * (1 + size);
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

// x^2 - x has no value at infinity, but it grows beyond all bounds on the way.
Size SizeNearLimit(Term limit, int operand) {
  const Size size = SizeAtLimit(limit, operand);
  if (size != Size::Undefined) return size;
  const OwnedTerm own(SetChild(CopyTerm(limit), 2, CopyTerm(Child(ExpressionOf(limit), operand))));
  const auto value = Attempt([&] { return EvaluateToComplex(own); });
  if (value == Complex()) return Size::Zero;
  return value && std::isinf(value->re) ? Size::Infinite : size;
}

// The variables that stand still while x moves: all that no statement defines.
void CollectStillVariables(Term term, Term x, Terms& found) {
  if (!FindVarRecord(term)) {
    for (Term child : Children(term)) CollectStillVariables(child, x, found);
  } else if (TermClass(term) == NameClass::Variable && !TermsEqual(term, x) &&
             !LookupNameValue(term, /*guess=*/false).statement) {
    found.push_back(Copy(term));
  }
}

// The limit's own variable may be a Constant or have a value, so another stands in for it, and a
// constant stands in for each of the others.
OwnedTerm Slope(OwnedTerm f, Term x) {
  Terms still, declarations;
  CollectStillVariables(f, x, still);
  std::erase_if(still, [&](Term name) { return FindOperatorOver(name, f); });
  for (Term name : still) {
    declarations.push_back(
        Own(NewDeclarationStatement(NewNameTerm(TermText(name)), NameClass::Constant)));
    f = Substituted(f, name, Own(NewVariableReference(declarations.back())));
  }
  const OwnedTerm standIn = VariableNamed("LHRVar");
  SharePlaces(x, standIn);
  f = Unary(Kind::Derivative, Copy(standIn)) * Substituted(f, x, standIn);
  f = Substituted(Simplified(Expanded(Simplified(std::move(f)))), standIn, x);
  for (std::size_t i = 0; i < still.size(); ++i)
    f = Substituted(f, Own(NewVariableReference(declarations[i])), still[i]);
  return f;
}

}  // namespace

// lim f(x) -> f(a)
Term LimitSubstituteStep(Term part) {
  OwnedTerm limit(part);
  if (!Is(limit, Kind::Limit)) {
    ReportErrorAtTerm(Message::MacroNeedsLimit, limit);
    return limit.release();
  }
  OwnedTerm substituted = AtApproachedValue(ExpressionOf(limit), limit);
  return MissesLimit(substituted, limit) ? limit.release() : substituted.release();
}

// lim f/g -> lim f'/g'    for 0/0 and infinity/infinity
Term LHopitalStep(Term part) {
  OwnedTerm limit(part);
  if (!IsLimitOfQuotient(limit)) return limit.release();
  const KnownPlaces places(limit);
  const Size size = SizeNearLimit(limit, 0);
  if ((size == Size::Zero || size == Size::Infinite) && SizeNearLimit(limit, 1) == size)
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
