// Expand's rule for quotients: partial fractions, long division, or one quotient a summand.
#include <algorithm>

#include "engine/algebra/expand_rules.h"
#include "engine/algebra/formula.h"
#include "engine/algebra/matrix_ops.h"
#include "engine/algebra/polynomial.h"
#include "engine/names/term_class.h"
#include "engine/terms/options.h"
#include "portable/runtime/scoped.h"

using namespace formula;

namespace {

// n/(p q) -> a/p + b/q
OwnedTerm TryPartialFractions(Term numerator, Term denominator) {
  const bool isPowerOfSum = Is(denominator, Kind::Power) && Is(Child(denominator, 0), Kind::Sum);
  if (!Is(denominator, Kind::Product) && !isPowerOfSum) return {};
  const auto parts = Children(denominator);
  // A summation must stay with its summand.
  const auto isOperator = [](Term part) { return TermClass(part) > NameClass::Matrix; };
  if (std::ranges::any_of(parts, isOperator)) return {};
  const MainVariableScope scope;
  if (std::ranges::none_of(parts, FindMainVariable, BaseOfWholePower)) return {};
  if (!IsPolynomialInMainVariable(numerator) &&
      std::ranges::none_of(parts, IsPolynomialInMainVariable, BaseOfWholePower))
    return {};
  return Own(PartialFractions(numerator, denominator));
}

// n/d -> q + r/d. Null when nothing divides, but the numerator is then sorted by powers.
OwnedTerm TryLongDivision(OwnedTerm& numerator, Term denominator) {
  if (!Is(numerator, Kind::Sum) && !Is(numerator, Kind::Power)) return {};
  if (TermClass(denominator) > NameClass::Variable) return {};
  const MainVariableScope scope;
  if (!FindMainVariable(numerator) || !IsPolynomialInMainVariable(denominator)) return {};

  const bool autoSimplify = gRepeatSimplify;
  const ScopedSet alwaysSimplify(gRepeatSimplify, true);
  const Polynomial divisor = Polynomial::of(CopyTerm(denominator));
  if (divisor.degree() == 0) return {};
  const auto [quotient, remainder] = PolynomialDivide(Polynomial::of(CopyTerm(numerator)), divisor);
  OwnedTerm rest = Simplified(Own(remainder.descendingSum()));
  if (quotient.empty()) {
    numerator = Stabilized(std::move(rest));
    return {};
  }
  OwnedTerm whole = Simplified(Own(quotient.descendingSum()));
  if (!remainder.empty()) return Stabilized(std::move(whole) + std::move(rest) / Copy(denominator));
  return autoSimplify ? Simplified(ExpandedAsChild(std::move(whole))) : std::move(whole);
}

}  // namespace

OwnedTerm ExactQuotient(Term w, Term u) {
  const MainVariableScope scope;
  if (!FindMainVariable(u) || !IsPolynomialInMainVariable(u) || !IsPolynomialInMainVariable(w))
    return {};
  const ScopedSet alwaysSimplify(gRepeatSimplify, true);
  const Polynomial dividend = Polynomial::of(CopyTerm(w)), divisor = Polynomial::of(CopyTerm(u));
  if (divisor.degree() < 1 || dividend.degree() < divisor.degree()) return {};
  const auto [quotient, remainder] = PolynomialDivide(dividend, divisor);
  return remainder.empty() ? Simplified(Own(quotient.descendingSum())) : OwnedTerm();
}

Term BaseOfWholePower(Term term) {
  return Is(term, Kind::Power) && IsIntegerTerm(Child(term, 1)) ? Child(term, 0) : term;
}

OwnedTerm ExpandQuotient(OwnedTerm quotient) {
  if (OwnedTerm sum = TryPartialFractions(Child(quotient, 0), Child(quotient, 1))) return sum;
  OwnedTerm numerator = Simplified(ExpandedAsChild(Take(quotient, 0)));
  OwnedTerm denominator = Simplified(ExpandedAsChild(Take(quotient, 1)));
  if (OwnedTerm divided = TryLongDivision(numerator, denominator)) return divided;

  // (a + b)/d -> a/d + b/d
  if (Is(numerator, Kind::Sum)) {
    ChangeChildren(numerator, [&](OwnedTerm n) { return std::move(n) / Copy(denominator); });
    return numerator;
  }
  // A/d -> (1/d) A
  if (Is(numerator, Kind::Matrix))
    return Own(
        MultiplyTermsWithMatrices(MakeReciprocal(denominator.release()), numerator.release()));
  return std::move(numerator) / std::move(denominator);
}
