/*
 * Decides whether a rewrite rule for roots, logarithms, powers, bars or substitution may be
 * applied to a term. The conditions on roots and logarithms rest on one recursive count of
 * negative or complex factors, which turns to the sign class of a part where the operator settles
 * nothing. Two more searches, for factors of open sign and for differences, refuse cases that the
 * count alone would let through. The conditions on binding walk the term, and the value to be put
 * into it, name by name.
 */
#include "engine/algebra/rule_conditions.h"

#include <algorithm>

#include "engine/algebra/formula.h"
#include "engine/algebra/known_places.h"
#include "engine/algebra/sign_class.h"
#include "engine/calculus/integrate.h"
#include "engine/names/binding.h"
#include "engine/names/dependence.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/terms/match.h"

using namespace formula;

namespace {

bool IsEvenPower(Term term) {
  return Is(term, Kind::Power) && IsSignedIntegerTerm(Child(term, 1)) &&
         !IsOdd(TermToInteger(Child(term, 1)));
}

// Declared ahead because it and IsSumOfNegatives call each other, each time on smaller parts.
int TurningFactors(Term term);

bool IsSumOfNegatives(Term term) {
  return Is(term, Kind::Sum) &&
         std::ranges::all_of(Children(term), [](Term part) { return IsOdd(TurningFactors(part)); });
}

// How many factors are negative or complex. One below a fraction bar turns the other way, so it
// counts double.
int TurningFactors(Term term) {
  switch (KindOf(term)) {
    case Kind::Parentheses: return TurningFactors(Child(term, 0));
    case Kind::Negation: return 1 + TurningFactors(Child(term, 0));
    // 1/(-x) counts 0 + 2 * 1 = 2, which SplitsUnderRoot refuses: sqrt(1/(-1)) is i, but
    // 1/sqrt(-1) is -i.
    case Kind::Quotient: return TurningFactors(Child(term, 0)) + 2 * TurningFactors(Child(term, 1));
    case Kind::Product: {
      int count = 0;
      for (Term factor : Children(term)) count += TurningFactors(factor);
      return count;
    }
    case Kind::Power:
      // A power counts as its base does, doubled for an exponent written with a minus. Even
      // powers, and bases that count 0, go on to be judged by their sign class.
      if (const int count = IsEvenPower(term) ? 0 : TurningFactors(Child(term, 0)))
        return Is(Child(term, 1), Kind::Negation) ? 2 * count : count;
      [[fallthrough]];
    default: {
      if (IsNumberTerm(term) || TermClass(term) > NameClass::Variable) return 0;
      const int sign = SignClass(term);
      if (!(sign & Sign::Positive)) return sign != Sign::Zero;
      // -a - b counts 1 here, although nothing is known of a and b.
      return IsNegativeAtKnownPlace(term) || (sign != Sign::Positive && IsSumOfNegatives(term));
    }
  }
}

// Whether a factor may as well be negative as positive.
bool HasOpenSign(Term term) {
  if (Is(term, Kind::Product) || Is(term, Kind::Quotient) || Is(term, Kind::Negation) ||
      Is(term, Kind::Parentheses))
    return std::ranges::any_of(Children(term), HasOpenSign);
  if (IsEvenPower(term) || Is(term, Kind::AbsoluteValue)) return false;
  constexpr int kEither = Sign::Positive | Sign::Negative;
  return (SignClass(term) & kEither) == kEither;
}

// a - b may be negative while a and b are not.
bool HasDifference(Term term) {
  if (Is(term, Kind::Product) || Is(term, Kind::Quotient) || Is(term, Kind::Negation) ||
      Is(term, Kind::Parentheses))
    return std::ranges::any_of(Children(term), HasDifference);
  const auto isNegative = [](Term part) { return IsOdd(TurningFactors(part)); };
  // In a - b the part -b counts 1, which is odd.
  return Is(term, Kind::Sum) && SignClass(term) != Sign::Positive &&
         std::ranges::any_of(Children(term), isNegative);
}

}  // namespace

bool CountsAsPositive(Term term) { return TurningFactors(term) == 0; }

bool HidesSignOfDifference(Term power, std::optional<Fraction> e) {
  const auto n = Is(power, Kind::Power) ? AsFraction(Child(power, 1)) : std::nullopt;
  // For (a - b)^2 and e = 1/2, n = 2 is even and the product 1 is odd, so the sign lost by
  // squaring matters. With e = 1 the product stays even.
  const auto product = n && e ? MultiplyFractions(*n, *e) : std::nullopt;
  return product && !IsOdd(n->numerator) && IsOdd(product->numerator) &&
         HasDifference(Child(power, 0));
}

bool SplitsUnderRoot(Term term) {
  const int turning = TurningFactors(term);
  // -x counts 1, but its factor x has an open sign, so sqrt(-x) stays whole.
  return turning == 0 || (turning == 1 && !HasOpenSign(term));
}

bool OpensUnderLogarithm(Term power) {
  const auto n = AsFraction(Child(power, 1));
  // With the reciprocal the product is 1, so an even numerator over a difference is refused.
  return TermClass(power) <= NameClass::Variable && CountsAsPositive(Child(power, 0)) &&
         !(n && HidesSignOfDifference(power, ReciprocalFraction(*n))) &&
         !MayBeNonReal(Child(power, 1));
}

bool ExponentCommutes(Term exponent, Term other) {
  // The costlier expansion of A B - B A runs only when TermsCommute has not settled it.
  return TermClass(exponent) != NameClass::Matrix || TermsCommute(exponent, other) ||
         ExpandsToZero(Copy(exponent) * Copy(other) - Copy(other) * Copy(exponent));
}

bool SplitsBetweenBars(Term term) {
  const auto isMatrix = [](Term part) { return TermClass(part) == NameClass::Matrix; };
  const auto isWritten = [](Term part) { return Is(part, Kind::Matrix); };
  if (!isMatrix(term)) return true;
  return Is(term, Kind::Product) && std::ranges::all_of(Children(term), isMatrix) &&
         !Contains(term, isWritten);
}

bool BindsVariable(Term term, Term variable) {
  if (Term bound = BoundVariableOf(term); bound && TermsEqual(bound, variable)) return true;
  return std::ranges::any_of(Children(term), [&](Term c) { return BindsVariable(c, variable); });
}

bool BindsNameOf(Term term, Term value) {
  // Putting x + 1 into an integral over x is caught at the part x.
  if (FindVarRecord(value) && BindsVariable(term, value)) return true;
  return std::ranges::any_of(Children(value), [&](Term part) { return BindsNameOf(term, part); });
}
