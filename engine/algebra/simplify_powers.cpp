#include "engine/algebra/simplify_powers.h"

#include <algorithm>
#include <cfenv>
#include <cmath>

#include "engine/algebra/formula.h"
#include "engine/algebra/known_places.h"
#include "engine/algebra/like_terms.h"
#include "engine/algebra/rule_conditions.h"
#include "engine/algebra/sign_class.h"
#include "engine/names/dependence.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/numeric/analysis/recognize.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/functions/elementary.h"
#include "engine/numeric/rounding.h"
#include "engine/terms/decimal.h"
#include "engine/terms/match.h"
#include "engine/terms/memo.h"

using namespace formula;

namespace {

// ---- Constants

OwnedTerm PopValue() { return Own(TopValueToTerm()); }

// Null when the value has no exact form.
OwnedTerm PopExactValue() {
  const Complex z = PopComplex();
  // Recognition would drop a small part that is more than rounding: (1 + i/10^9)^2 is not 1.
  const double share = std::min(std::abs(z.re / z.im), std::abs(z.im / z.re));
  if (share > gNumericTolerance && share < kNegligiblePart) return {};
  return Own(RecognizeExactComplex(z));
}

// True when arithmetic leads to a name of the user's, so that evaluating constants must fail.
bool NeedsUserName(Term term) {
  if (Is(term, Kind::DeclaredName)) return Is(term, Predefined::None);
  return Remembered(term, &TermMemo::needsUserName, [&] {
    if (Is(term, Kind::Application))
      return InverseFunctionNumber(PredefinedNumberOfTerm(Child(term, 0))) != Predefined::None &&
             NeedsUserName(Child(term, 1));
    return kArithmeticKinds.contains(KindOf(term)) &&
           std::ranges::any_of(Children(term), NeedsUserName);
  });
}

bool IsIndefinite(Term term) { return IsPlaceholderTerm(term) || IsInfinityTerm(term); }

// A sum may have swallowed its small part: floor(1 - 1/10^20) is not 1.
bool HangsOnRounding(Term term, Term value) {
  constexpr double kHarmlessShare = 1e-9;
  if (!Contains(term, [](Term part) { return Is(part, Kind::Sum); })) return false;
  const auto z = FiniteValueOf(value);
  return z && RoundingNoiseOf(term) > kHarmlessShare * ComplexMagnitude(*z);
}

// The scalar value of a term whose names have no values. Null when the evaluator is out of its
// depth: 2^1100 is not infinite, nor its reciprocal 0, nor (-2)^pi undefined.
OwnedTerm ValueOfConstant(Term term, OwnedTerm (*pop)()) {
  if (NeedsUserName(term)) return {};
  constexpr int kOutOfRange = FE_OVERFLOW | FE_UNDERFLOW;
  const auto evaluate = [&] {
    const EvalScope scope(EvalMode::Constants);
    std::feclearexcept(kOutOfRange);
    EvaluateTerm(term);
    if (std::fetestexcept(kOutOfRange) || !IsTopScalar()) return OwnedTerm();
    return HasNaN(TopEntry().element(0)) && !Contains(term, IsIndefinite) ? OwnedTerm() : pop();
  };
  OwnedTerm value = Attempt(evaluate).value_or(OwnedTerm());
  return value && HangsOnRounding(term, value) ? OwnedTerm() : std::move(value);
}

Decimal WholePower(Decimal x, int n) {
  Decimal power(1);
  for (int left = std::abs(n); left > 0; left /= 2, x = x * x)
    if (IsOdd(left)) power = power * x;
  return n < 0 ? Decimal(1) / power : power;
}

// One step of Newton's method leads from nearly b^(p/q) to all its digits: 20.1^2 is 404.01.
double SharpenedPower(double y, double b, Fraction exponent) {
  constexpr double kMostRounding = 1e-8;
  // y -> y + y (b^p/y^q - 1)/q
  const auto [p, q] = exponent;
  const Decimal rounded(y);
  const Decimal error = WholePower(Decimal::of(b), p) / WholePower(rounded, q) + Decimal(-1);
  if (!(std::abs(error.value()) <= kMostRounding)) return y;
  return (rounded + rounded * error / Decimal(q)).value();
}

OwnedTerm EvaluateConstantPower(Term power) {
  if (TermClass(power) != NameClass::Constant) return {};
  Term base = Child(power, 0);
  const bool inDecimals = IsSignedRealTerm(base);
  OwnedTerm value = ValueOfConstant(power, inDecimals ? PopValue : PopExactValue);
  if (const auto e = AsFraction(Child(power, 1)); e && inDecimals && IsSignedRealTerm(value))
    return Real(SharpenedPower(TermToDouble(value), TermToDouble(base), *e));
  return Is(value, Kind::Power) ? OwnedTerm() : std::move(value);
}

// Where an elementary function is this flat, its value only looks exact: tanh(20) is not 1.
bool IsOnPlateau(Term application) {
  constexpr double kNudge = 1.0123457;
  constexpr double kFlat = 1e-11;
  const Predefined function = PredefinedNumberOfTerm(Child(application, 0));
  const auto z = function >= Predefined::Sin ? FiniteValueOf(Child(application, 1)) : std::nullopt;
  if (!z || *z == 0) return false;
  const Complex value = ComplexBuiltinByCode(function, *z);
  return ComplexMagnitude(ComplexBuiltinByCode(function, kNudge * *z) / value - 1) < kFlat;
}

// ---- Powers

// sqrt(x^4) is x^2 also where x is negative.
bool HidesNoSign(Term power, Term e) {
  const auto inner = AsFraction(Child(power, 1)), outer = AsFraction(e);
  const auto whole = inner && outer ? MultiplyFractions(*inner, *outer) : std::nullopt;
  return whole && inner->denominator == 1 && !IsOdd(inner->numerator) && whole->denominator == 1 &&
         !IsOdd(whole->numerator) && !Contains(power, IsImaginaryUnit) &&
         IsNegativeAtKnownPlace(Child(power, 0));
}

bool MayUnnest(Term power, Term e) {
  return (CountsAsPositive(Child(power, 0)) && !HidesSignOfDifference(power, AsFraction(e))) ||
         HidesNoSign(power, e);
}

// (u^v)^e -> u^(e v)    e whole or u positive, v and e commute. A d as the v would make 0 of what
// stands behind it.
void UnnestPowers(OwnedTerm& base, OwnedTerm& exponent) {
  bool isWhole = IsSignedIntegerTerm(exponent);
  while (Is(base, Kind::Power) && (isWhole || MayUnnest(base, exponent)) &&
         ExponentCommutes(exponent, Child(base, 1))) {
    isWhole = isWhole && IsSignedIntegerTerm(Child(base, 1));
    exponent = std::move(exponent) * Take(base, 1);
    base = Take(base, 0);
  }
}

OwnedTerm RootOfIndex(OwnedTerm radicand, OwnedTerm index) {
  return IsTwoTerm(index) ? Sqrt(std::move(radicand)) : Root(std::move(radicand), std::move(index));
}

using RootBuilder = OwnedTerm (*)(OwnedTerm radicand, OwnedTerm index);

// u^(p/q) -> u^h root(u^r, q)    p = h q + r; q odd or u positive
OwnedTerm WholePowerTimesRoot(OwnedTerm u, Fraction exponent, RootBuilder root) {
  const auto [p, q] = exponent;
  if (!IsOdd(q) && p != 1 && !CountsAsPositive(u)) return Pow(std::move(u), Rational(exponent));
  if (p < q) return root(Pow(std::move(u), p), Int(q));
  u = Simplified(std::move(u));
  OwnedTerm whole = Pow(Copy(u), p / q);
  return std::move(whole) * root(Pow(std::move(u), p % q), Int(q));
}

// root(u, n)^e -> u^(e/n)
OwnedTerm SimplifyPowerOfRoot(OwnedTerm root, OwnedTerm e) {
  Put(root, 0, Simplified(Take(root, 0)));
  e = SimplifiedTwice(std::move(e) / Take(root, 1));
  const auto fraction = Is(e, Kind::Quotient) ? AsFraction(e) : std::nullopt;
  return fraction ? WholePowerTimesRoot(Take(root, 0), *fraction, RootOfIndex)
                  : Pow(Take(root, 0), std::move(e));
}

bool GivesUpItsSign(Term w) {
  if (Is(w, Kind::Product)) return std::ranges::none_of(Children(w), IsImaginaryUnit);
  return IsPowerOrRoot(w) || IsNumberTerm(w) || Is(w, Kind::Quotient) || Is(w, Kind::DeclaredName);
}

// The rules below answer null when they do not apply, and then leave base and exponent alone.

OwnedTerm SimplifyNegatedBasePower(OwnedTerm& base, OwnedTerm& e) {
  if (!Is(base, Kind::Negation) || IsMinusOneTerm(base)) return {};
  const bool whole = IsSignedIntegerTerm(e);
  const bool odd = whole && IsOdd(TermToInteger(e));

  const auto fraction = AsFraction(e);
  const bool isOddRoot =
      fraction && IsOdd(fraction->denominator) && CountsAsPositive(Child(base, 0));

  // (-w)^e -> (-1)^e w^e    e whole, the root odd or w positive; e not large, or a tower of such
  // powers would double at every storey
  constexpr std::size_t kLargestRepeatedExponent = 100;
  if (!odd && GivesUpItsSign(Child(base, 0)) && (whole || isOddRoot || SplitsUnderRoot(base)) &&
      NodeCount(e) <= kLargestRepeatedExponent) {
    OwnedTerm sign = Pow(Int(-1), Copy(e));
    return std::move(sign) * Pow(Take(base, 0), std::move(e));
  }
  // (-w)^n -> w^n or -(w^n)    n even or odd
  return whole ? NegatedIf(odd, Pow(Take(base, 0), std::move(e))) : OwnedTerm();
}

// i^n -> 1, i, -1, -i in turn
OwnedTerm SimplifyImaginaryUnitPower(OwnedTerm& base, OwnedTerm& e) {
  if (!IsImaginaryUnit(base) || !IsSignedIntegerTerm(e)) return {};
  const int quarterTurns = TermToInteger(e) & 3;
  return NegatedIf(quarterTurns >= 2, IsOdd(quarterTurns) ? std::move(base) : Int(1));
}

OwnedTerm SimplifyNumericBasePower(OwnedTerm& base, OwnedTerm& e) {
  // 1^e -> 1
  if (IsOneTerm(base)) return Int(1);

  // 0^c -> 0 or infinity, infinity^c the other way round    c positive or negative
  if (!(IsZeroTerm(base) || IsInfinityTerm(base)) || !IsFreeOfVariables(e)) return {};
  const auto value = Attempt([&] { return EvaluateToComplex(e); });
  if (!value) return {};
  const double shrinking = IsInfinityTerm(base) ? -value->re : value->re;
  return shrinking > 0 ? Int(0) : Own(shrinking < 0 ? NewInfinityTerm() : NewPlaceholderTerm());
}

// b^1 -> b, b^0 -> 1
OwnedTerm SimplifyNumericExponent(OwnedTerm& base, OwnedTerm& e) {
  return IsOneTerm(e) ? std::move(base) : IsZeroTerm(e) ? Int(1) : OwnedTerm();
}

// x^m -> 0    x^n = 0 is a working statement and m >= n
OwnedTerm SimplifyVanishingPower(OwnedTerm& base, OwnedTerm& e) {
  if (!Is(e, Kind::Integer) || !IsVariableTerm(base) || !FindVarRecord(base)) return {};
  const int order = NameOrder(base);
  return order > 0 && IntegerValue(e) >= order ? Int(0) : OwnedTerm();
}

// b^-k -> 1/b^k    b a scalar of no lower class than k
OwnedTerm SimplifyNegativeExponent(OwnedTerm& base, OwnedTerm& e) {
  if (!Is(e, Kind::Negation)) return {};
  const NameClass baseClass = TermClass(base);
  if (baseClass > NameClass::Variable || baseClass < TermClass(e)) return {};
  return Int(1) / Pow(std::move(base), Take(e, 0));
}

// Of ln to e, log to 10 and log_b to b.
bool IsLogarithmTo(Term base, Term f) {
  if (Is(f, Kind::Subscript))
    return IsLogarithm(PredefinedNumberOfFunction(f)) && TermsEqual(Child(f, 1), base);
  return Is(f, Predefined::Ln)
             ? Is(base, Predefined::E)
             : Is(f, Predefined::Log) && IsIntegerTerm(base) && TermToInteger(base) == 10;
}

// b^log_b(u) -> u, b^(v log_b(u)) -> u^v, b^-(v log_b(u)) -> 1/u^v    log_b(u) cancels with b
template <class Cancels>
OwnedTerm PowerOfLogarithm(OwnedTerm& e, Cancels cancels) {
  if (Is(e, Kind::Negation)) {
    OwnedTerm negated = Take(e, 0);
    if (OwnedTerm power = PowerOfLogarithm(negated, cancels)) return Int(1) / std::move(power);
    Put(e, 0, std::move(negated));
    return {};
  }
  if (cancels(e)) return Take(e, 1);
  if (!Is(e, Kind::Product) || TermClass(e) > NameClass::Variable) return {};
  const auto found = std::ranges::find_if(Children(e), cancels);
  if (found == Children(e).end()) return {};
  OwnedTerm logarithm = Own(RemoveChild(e, static_cast<int>(found - Children(e).begin())));
  return Pow(Take(logarithm, 1), Unwrapped(std::move(e)));
}

// b^(log_b(u) + v) -> u b^v, where `raised` makes b^v
template <class Cancels, class Raise>
OwnedTerm WithoutLogarithms(OwnedTerm& e, Cancels cancels, Raise raised) {
  Terms factors, rest;
  for (OwnedTerm& summand : Operands(Kind::Sum, std::move(e))) {
    OwnedTerm power = PowerOfLogarithm(summand, cancels);
    power ? factors.push_back(std::move(power)) : rest.push_back(std::move(summand));
  }
  e = Joined(Kind::Sum, std::move(rest));
  if (factors.empty()) return {};
  if (!IsZeroTerm(e)) factors.push_back(raised(std::move(e)));
  return Joined(Kind::Product, std::move(factors));
}

OwnedTerm SimplifyPowerOfLogarithm(OwnedTerm& base, OwnedTerm& e) {
  const auto cancels = [&](Term term) {
    return Is(term, Kind::Application) && IsLogarithmTo(base, Child(term, 0));
  };
  return WithoutLogarithms(e, cancels, [&](OwnedTerm v) { return Pow(Copy(base), std::move(v)); });
}

// exp(u)^v -> exp(u v)
OwnedTerm SimplifyPowerOfExp(OwnedTerm& base, OwnedTerm& e) {
  const bool isCall = Is(base, Kind::Application) && Is(Child(base, 0), Predefined::Exp);
  if (!isCall || TermClass(base) > NameClass::Variable || TermClass(e) > NameClass::Variable)
    return {};
  return Call(Predefined::Exp, Simplified(Take(base, 1) * std::move(e)));
}

constexpr OwnedTerm (*kPowerRules[])(OwnedTerm&, OwnedTerm&) = {
    SimplifyNegatedBasePower, SimplifyImaginaryUnitPower, SimplifyNumericBasePower,
    SimplifyNumericExponent,  SimplifyVanishingPower,     SimplifyNegativeExponent,
    SimplifyPowerOfLogarithm, SimplifyPowerOfExp};

// ---- Logarithms

// exp(ln(u) + v) -> u exp(v)
OwnedTerm SimplifyExp(Term call) {
  const auto cancels = [](Term term) {
    return Is(term, Kind::Application) && Is(Child(term, 0), Predefined::Ln);
  };
  const auto raised = [&](OwnedTerm v) {
    return Binary(Kind::Application, Copy(Child(call, 0)), std::move(v));
  };
  OwnedTerm e = Take(call, 1);
  OwnedTerm power = WithoutLogarithms(e, cancels, raised);
  if (!power) Put(call, 1, std::move(e));
  return power;
}

OwnedTerm SimplifyLogarithm(Term call) {
  Term log = Child(call, 0), u = Child(call, 1);
  // log_b(1) -> 0, log_b(b) -> 1    b no number, whose logarithm has a value
  if (Is(log, Kind::Subscript) && NeedsUserName(Child(log, 1))) {
    if (IsOneTerm(u)) return Int(0);
    if (IsLogarithmTo(u, log)) return Int(1);
  }

  // log_b(b^v) -> v    v real
  if (!Is(u, Kind::Power)) return {};
  if (IsLogarithmTo(Child(u, 0), log)) {
    const bool isReal = !Contains(u, IsImaginaryUnit) && !DifferAtKnownPlace(call, Child(u, 1));
    return isReal ? Take(u, 1) : OwnedTerm();
  }
  // log(w^v) -> v log(w)    w positive, v real; but ln(x^2) has a value also where x is negative
  const auto n = AsFraction(Child(u, 1));
  if (n && !IsOdd(n->numerator) && SignClass(Child(u, 0)) != Sign::Positive) return {};
  if (!OpensUnderLogarithm(u)) return {};
  return Take(u, 1) * Binary(Kind::Application, Take(call, 0), Take(u, 0));
}

// ---- Roots

// u^(1/n) -> root(u, n)
OwnedTerm AsRoot(OwnedTerm term) {
  if (!Is(term, Kind::Power) || !Is(Child(term, 1), Kind::Quotient)) return term;
  return RootOfIndex(Take(term, 0), Simplified(Int(1) / Take(term, 1)));
}

// x^s as it is written where the person wrote a root; s is not negative.
OwnedTerm PowerInRootForm(OwnedTerm x, OwnedTerm s, RootBuilder root) {
  const auto fraction = Is(s, Kind::Quotient) ? AsFraction(s) : std::nullopt;
  if (fraction && fraction->numerator != 1)
    return WholePowerTimesRoot(std::move(x), *fraction, root);
  const bool isUnitFraction = Is(s, Kind::Quotient) && IsOneTerm(Child(s, 0));
  OwnedTerm power = Simplified(Pow(std::move(x), std::move(s)));
  return isUnitFraction ? AsRoot(std::move(power)) : std::move(power);
}

// The same for x^-s.
OwnedTerm ReciprocalInRootForm(OwnedTerm x, OwnedTerm s, RootBuilder root) {
  const auto fraction = Is(s, Kind::Quotient) ? AsFraction(s) : std::nullopt;
  if (fraction && fraction->numerator < fraction->denominator)
    return Int(1) / root(std::move(x), Rational(ReciprocalFraction(*fraction)));
  return Int(1) / PowerInRootForm(std::move(x), std::move(s), root);
}

}  // namespace

OwnedTerm ApplyLogarithmLaws(Term call) {
  if (Is(Child(call, 0), Predefined::Exp)) return SimplifyExp(call);
  return IsLogarithm(PredefinedNumberOfFunction(Child(call, 0))) ? SimplifyLogarithm(call)
                                                                 : OwnedTerm();
}

OwnedTerm SimplifyPower(OwnedTerm power) {
  MakeExponentWhole(power);
  if (OwnedTerm value = EvaluateConstantPower(power)) return value;
  OwnedTerm base = Take(power, 0);
  OwnedTerm e = Take(power, 1);
  if (Is(base, Kind::Root) && IsAtomTerm(e) && IsAtomTerm(Child(base, 1)) &&
      !IsTwoTerm(Child(base, 1)))
    return SimplifyPowerOfRoot(std::move(base), std::move(e));

  UnnestPowers(base, e);
  e = Simplified(std::move(e));
  base = Simplified(std::move(base));

  // sqrt(u)^e -> u^(e/2)
  if (Is(base, Kind::SquareRoot)) return Pow(Take(base, 0), Simplified(std::move(e) / Int(2)));
  for (const auto rule : kPowerRules)
    if (OwnedTerm result = rule(base, e)) return result;

  Put(power, 0, std::move(base));
  Put(power, 1, std::move(e));
  return power;
}

// root(u^v, n) -> u^(v/n), of which only the fractional part stays under a root
OwnedTerm SimplifyRoot(OwnedTerm root) {
  const bool square = Is(root, Kind::SquareRoot);
  OwnedTerm x = Take(root, 0);
  OwnedTerm s = square ? Rational({1, 2}) : Simplified(Int(1) / Take(root, 1));
  UnnestPowers(x, s);
  s = Simplified(std::move(s));
  x = Unwrapped(Simplified(std::move(x)));
  if (OwnedTerm result = SimplifyPowerOfExp(x, s)) return result;

  const RootBuilder builder = square ? RootOfIndex : Root;
  if (Is(s, Kind::Negation)) return ReciprocalInRootForm(std::move(x), Take(s, 0), builder);
  return PowerInRootForm(std::move(x), std::move(s), builder);
}

// n! -> its value    n an integer, and the value small enough to keep all its digits
OwnedTerm SimplifyFactorial(OwnedTerm factorial) {
  if (IsSignedIntegerTerm(Child(factorial, 0))) {
    OwnedTerm value = ValueOfConstant(factorial, PopValue);
    const bool isRounded = Is(value, Kind::Real) && RealValue(value) >= kFirstInexactWhole;
    if (value && !isRounded) return value;
  }
  ChangeChildren(factorial, Simplified);
  return factorial;
}

OwnedTerm SimplifyAbsoluteValue(OwnedTerm term) {
  ChangeChildren(term, Simplified);

  // |-x| -> |x|
  if (Is(Child(term, 0), Kind::Negation) && SplitsBetweenBars(Child(term, 0)))
    Put(term, 0, Take(Child(term, 0), 0));

  // |c| -> its exact value
  if (!IsFreeOfVariables(Child(term, 0))) return term;
  if (OwnedTerm value = ValueOfConstant(term, PopExactValue)) return value;
  return IsNumberTerm(Child(term, 0)) ? Take(term, 0) : std::move(term);
}

OwnedTerm RecognizeConstantValue(OwnedTerm application) {
  if (NeedsUserName(application)) return application;
  // sin(pi) -> 0, which its rounded value does not show
  if (IsVanishingCircularFunction(application)) return Int(0);
  OwnedTerm value = ValueOfConstant(application, PopExactValue);
  return value && !IsOnPlateau(application) ? std::move(value) : std::move(application);
}
