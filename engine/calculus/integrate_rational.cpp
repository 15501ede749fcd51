// Integrals with polynomials. A quotient of two: division, then partial fractions. A polynomial
// times a wave or an exponential: by parts, until nothing is left of the polynomial.
#include <algorithm>
#include <array>
#include <optional>

#include "engine/algebra/factor.h"
#include "engine/algebra/formula.h"
#include "engine/algebra/polynomial.h"
#include "engine/calculus/integrate.h"
#include "engine/calculus/integrate_private.h"
#include "engine/names/dependence.h"
#include "engine/names/differential.h"

using namespace formula;

namespace {

OwnedTerm Written(const Polynomial& polynomial) { return Own(polynomial.descendingSum()); }

// q / (a x^2 + b x + c), by the sign of D = 4 a c - b^2; an unknown D counts as positive.
OwnedTerm IntegrateConstantOverQuadratic(Term x, OwnedTerm q, const Polynomial& m) {
  Term a = m.coefficient(2), b = m.coefficient(1), c = m.coefficient(0);
  OwnedTerm d = Int(4) * Copy(a) * Copy(c) - Pow(Copy(b), 2);
  const auto value = FiniteValueOf(d);

  // D = 0: -q / (a x + b/2)
  if (value ? value->re == 0 && value->im == 0 : ExpandsToZero(d))
    return -(std::move(q) / (Copy(a) * Copy(x) + Copy(b) / Int(2)));

  // D > 0: (2/s) q arctan((2 a x + b)/s), s = sqrt(D);  D < 0: -arctanh, s = sqrt(-D)
  const bool negative = value && value->re < 0;
  const OwnedTerm s = Simplified(Sqrt(NegatedIf(negative, std::move(d))));
  OwnedTerm angle = Call(negative ? Predefined::Arctanh : Predefined::Arctan,
                         (Int(2) * Copy(a) * Copy(x) + Copy(b)) / Copy(s));
  return NegatedIf(negative, Int(2) / Copy(s) * std::move(q) * std::move(angle));
}

// (p x + q) / m -> (p / 2a) ln(m) + the integral of (q - p b / 2a) / m
OwnedTerm IntegrateOverQuadratic(Term x, const Polynomial& n, const Polynomial& m) {
  OwnedTerm q = Copy(n.coefficient(0));
  if (n.degree() == 0) return IntegrateConstantOverQuadratic(x, std::move(q), m);
  const auto share = [&] { return Copy(n.coefficient(1)) / (Int(2) * Copy(m.coefficient(2))); };
  q = Simplified(std::move(q) - share() * Copy(m.coefficient(1)));
  OwnedTerm logarithm = share() * Call(Predefined::Ln, Written(m));
  return std::move(logarithm) + IntegrateConstantOverQuadratic(x, std::move(q), m);
}

OwnedTerm IntegrateByPartialFractions(Term x, const Polynomial& n, const Polynomial& m) {
  OwnedTerm numerator = Written(n);
  OwnedTerm denominator = Simplified(Own(FactorOverRealsTerm(m.descendingSum())));
  const bool negative = Is(denominator, Kind::Negation);
  if (negative) denominator = Take(denominator, 0);
  if (OwnedTerm fractions = Own(PartialFractions(numerator, denominator))) {
    ChangeChildren(fractions, [&](OwnedTerm f) { return Integrated(x, Simplified(std::move(f))); });
    return NegatedIf(negative, std::move(fractions));
  }
  // Factors that led nowhere are no better to read than what they came from.
  if (Contains(denominator, IsImaginaryUnit)) denominator = NegatedIf(negative, Written(m));
  OwnedTerm quotient = std::move(numerator) / std::move(denominator);
  return NegatedIf(negative, Own(WrapUnevaluatedIntegral(x, quotient.release())));
}

// n/m, where n has the lower degree
OwnedTerm IntegrateProperFraction(Term x, const Polynomial& n, const Polynomial& m) {
  if (m.degree() == 1) return Integrated(x, Written(n) / Written(m));
  return m.degree() == 2 ? IntegrateOverQuadratic(x, n, m) : IntegrateByPartialFractions(x, n, m);
}

bool HasConstantCoefficients(const Polynomial& polynomial, Term x) {
  for (int k = 0; k <= polynomial.degree(); ++k)
    if (!IsFreeOf(polynomial.coefficient(k), x)) return false;
  return true;
}

// Of the quotient n/m, as polynomials in x, which is made the main variable.
struct RationalFunction {
  Polynomial n;
  Polynomial m;
};

// Nothing unless both sides of the quotient are polynomials in x, and m is no constant.
std::optional<RationalFunction> AsRationalFunction(Term quotient, Term x) {
  if (!FindMainVariable(x)) return std::nullopt;
  RationalFunction f{Polynomial::of(CopyTerm(Child(quotient, 0))),
                     Polynomial::of(CopyTerm(Child(quotient, 1)))};
  f.m.trim();
  const bool isRational =
      f.m.degree() >= 1 && HasConstantCoefficients(f.n, x) && HasConstantCoefficients(f.m, x);
  return isRational ? std::optional(std::move(f)) : std::nullopt;
}

OwnedTerm IntegrateRationalFunction(Term x, Term quotient) {
  const MainVariableScope scope;
  const auto f = AsRationalFunction(quotient, x);
  if (!f) return {};
  const auto& [n, m] = *f;
  if (n.empty()) return Int(0);
  if (n.degree() < m.degree()) return IntegrateProperFraction(x, n, m);

  // n/m = whole + rest/m
  const auto [whole, rest] = PolynomialDivide(n, m);
  OwnedTerm result = Integrated(x, Written(whole));
  return rest.empty() ? std::move(result) : std::move(result) + IntegrateProperFraction(x, rest, m);
}

// sin(u), e^u, c^u and the like, with u linear: their antiderivatives are again such.
bool IsWaveOrExponential(Term f, Term x) {
  using enum Predefined;
  if (Is(f, Kind::Power)) return IsFreeOf(Child(f, 0), x) && IsLinearIn(Child(f, 1), x);
  return Is(f, Kind::Application) && IsLinearIn(Child(f, 1), x) &&
         std::ranges::count(std::array{Sin, Cos, Sinh, Cosh, Exp},
                            PredefinedNumberOfTerm(Child(f, 0))) > 0;
}

}  // namespace

OwnedTerm InPartialFractions(Term quotient, Term x) {
  const MainVariableScope scope;
  OwnedTerm expanded = Copy(quotient);
  ChangeChildren(expanded, Expanded);
  const auto f = AsRationalFunction(expanded, x);
  if (!f) return {};
  const auto [whole, rest] = PolynomialDivide(f->n, f->m);
  OwnedTerm factors = Simplified(Own(FactorOverRealsTerm(CopyTerm(Child(quotient, 1)))));
  // The table knows 1/(x^2 - 2) better than its two halves.
  if (Contains(factors, IsRootKind)) factors = Written(f->m);
  OwnedTerm fractions = Expanded(Written(whole) + Written(rest) / std::move(factors));
  // Nobody wants to read fractions in long decimals.
  const auto isReal = [](Term part) { return Is(part, Kind::Real); };
  return Contains(fractions, isReal) && !Contains(quotient, isReal) ? OwnedTerm{}
                                                                    : std::move(fractions);
}

// p g -> p G - p' H + p'' I - ...    G, H, I: g integrated once, twice, three times
OwnedTerm IntegrateTimesPolynomial(Term open) {
  constexpr int kHighestDegree = 20;
  OwnedTerm integrand = FactorsBeforeDifferential(Child(open, 0));
  if (!integrand) return {};
  Term x = LastChild(Child(open, 0));
  // p/e^u -> p e^-u
  if (Is(integrand, Kind::Quotient))
    if (OwnedTerm power = ReciprocalAsPower(x, Child(integrand, 1)))
      integrand = Take(integrand, 0) * std::move(power);
  Terms factors = Operands(Kind::Product, std::move(integrand));
  const auto found =
      std::ranges::find_if(factors, [x](Term f) { return IsWaveOrExponential(f, x); });
  if (found == factors.end()) return {};
  OwnedTerm g = std::move(*found);
  factors.erase(found);

  const MainVariableScope scope;
  if (!FindMainVariable(x)) return {};
  Polynomial p = Polynomial::of(Joined(Kind::Product, std::move(factors)).release());
  if (p.degree() < 1 || p.degree() > kHighestDegree || !HasConstantCoefficients(p, x)) return {};
  Terms summands;
  for (; !p.empty(); p = p.derivative()) {
    g = Simplified(Integrated(x, std::move(g)));
    if (Contains(g, [](Term part) { return Is(part, Kind::Integral); })) return {};
    summands.push_back(NegatedIf(IsOdd(static_cast<int>(summands.size())), Written(p) * Copy(g)));
  }
  return WithArbitraryConstant(Joined(Kind::Sum, std::move(summands)));
}

Term IntegrateRationalIntegral(Term term) {
  OwnedTerm integral(term);
  Term integrand = Child(integral, 0);
  if (ChildCount(integral) != 1 || !EndsInDifferential(integrand) || ChildCount(integrand) != 3 ||
      !Is(Child(integrand, 0), Kind::Quotient))
    return integral.release();
  Term x = LastChild(integrand);
  CheckDifferentialVariable(x);
  OwnedTerm result = IntegrateRationalFunction(x, Child(integrand, 0));
  return result ? WithArbitraryConstant(std::move(result)).release() : integral.release();
}
