#include "engine/algebra/roots.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/algebra/factor.h"
#include "engine/algebra/formula.h"
#include "engine/numeric/analysis/recognize.h"
#include "engine/numeric/calculate.h"
#include "engine/numeric/rounding.h"
#include "engine/terms/decimal.h"

using namespace formula;

namespace {

template <class... Roots>
RootTerms ListOf(Roots... roots) {
  RootTerms list;
  (list.push_back(std::move(roots)), ...);
  return list;
}

OwnedTerm ExpandedAndSimplified(OwnedTerm term) { return Simplified(Expanded(std::move(term))); }

// Multiplied out where that makes it shorter: Simplify alone does not see that (2 y)^2 - 4 y^2 is
// 0.
OwnedTerm Shortened(OwnedTerm term) {
  term = SimplifiedTwice(std::move(term));
  OwnedTerm expanded = SimplifiedTwice(Expanded(Copy(term)));
  return NodeCount(expanded) < NodeCount(term) ? std::move(expanded) : std::move(term);
}

bool IsPowerOfDegree(Term term, int n) {
  return Is(term, Kind::Power) && IsSignedIntegerTerm(Child(term, 1)) &&
         TermToInteger(Child(term, 1)) % n == 0;
}

bool HasFactorOfDegree(Term term, int n) {
  return (Is(term, Kind::Product) || Is(term, Kind::Quotient)) &&
         std::ranges::any_of(Children(term), [n](Term factor) {
           return IsPowerOfDegree(factor, n) || HasFactorOfDegree(factor, n);
         });
}

// (u^(n k) v)^(1/n) -> u^k v^(1/n)      for a negative u, too, since any of the n roots will do
OwnedTerm AnyRoot(OwnedTerm term, int n) {
  if (IsPowerOfDegree(term, n)) return Pow(Take(term, 0), TermToInteger(Child(term, 1)) / n);
  if (HasFactorOfDegree(term, n)) {
    ChangeChildren(term, [n](OwnedTerm factor) { return AnyRoot(std::move(factor), n); });
    return term;
  }
  return n == 2 ? Sqrt(std::move(term)) : Own(MakeCubeRoot(term.release()));
}

// a - b of 4 (a - b), else null
Term DifferenceIn(Term term) {
  const auto isNegative = [](Term part) { return Is(part, Kind::Negation); };
  if (Is(term, Kind::Sum)) return std::ranges::any_of(Children(term), isNegative) ? term : nullptr;
  if (Is(term, Kind::Product) || Is(term, Kind::Quotient))
    for (Term factor : Children(term))
      if (Term difference = DifferenceIn(factor)) return difference;
  return nullptr;
}

// sqrt(-c) -> i sqrt(c), which for a negative c is the other of the two roots. But -4 (a - b) is
// 4 (b - a).
OwnedTerm EitherSquareRoot(OwnedTerm term) {
  if (!Is(term, Kind::Negation)) return AnyRoot(std::move(term), 2);
  if (Term difference = DifferenceIn(Child(term, 0))) {
    ReplaceTermInParent(difference, Expanded(-Copy(difference)).release());
    return AnyRoot(Take(term, 0), 2);
  }
  return Named(Predefined::ImaginaryUnit) * AnyRoot(Take(term, 0), 2);
}

bool HasSumAsFactor(Term term) {
  const bool isOpen =
      Is(term, Kind::Product) || Is(term, Kind::Quotient) || Is(term, Kind::Negation);
  return Is(term, Kind::Sum) || (isOpen && std::ranges::any_of(Children(term), HasSumAsFactor));
}

// 4 y^2 + 8 y + 4 -> 4 (y + 1)^2, but not y^2 - 4 -> (y + 2) (y - 2)
OwnedTerm WithSquareInSight(OwnedTerm term) {
  const MainVariableScope scope;
  if (!Is(term, Kind::Sum) || !FindMainVariable(term)) return term;
  if (Polynomial::of(CopyTerm(term)).degree() != 2) return term;
  OwnedTerm factored(FactorTerm(CopyTerm(term)));
  return HasSumAsFactor(factored) ? std::move(term) : std::move(factored);
}

// Cardano's formula and its use for quartics, in exact or in decimal arithmetic.
class RootFormulas {
 public:
  explicit RootFormulas(const Polynomial& polynomial) {
    for (int k = 0; k < polynomial.degree(); ++k)
      inexact_ = inexact_ || IsInexactNumber(polynomial.coefficient(k));
  }

  // x^3 + a x^2 + b x + c
  RootTerms cubic(Term a, Term b, Term c) const {
    const OwnedTerm q = reduced((Int(3) * Copy(b) - Pow(Copy(a), 2)) / Int(9));
    const OwnedTerm r =
        reduced((Copy(b) * Copy(a) - Int(3) * Copy(c)) / Int(6) - Pow(Copy(a), 3) / Int(27));
    const OwnedTerm shift = tidy(-(Copy(a) / Int(3)));
    const auto [s, t] = cubeRootPair(q, r);
    // w^k S + w^-k T - a/3    w a third root of 1
    const auto root = [&, &s = s, &t = t](int k) {
      return maybeCalculate(turned(Copy(s), k) + turned(Copy(t), 2 * k) + Copy(shift));
    };
    return ListOf(root(0), root(1), root(2));
  }

  // x^4 + a x^3 + b x^2 + c x + d, which x = y - a/4 turns into y^4 + p y^2 + q y + r
  RootTerms quartic(Term a, Term b, Term c, Term d) const {
    const OwnedTerm p = reduced(Copy(b) - Rational({3, 8}) * Pow(Copy(a), 2));
    const OwnedTerm q = reduced(Pow(Copy(a), 3) / Int(8) - Copy(a) * Copy(b) / Int(2) + Copy(c));
    const OwnedTerm r =
        reduced((Int(16) * Copy(b) - Int(3) * Pow(Copy(a), 2)) * Pow(Copy(a), 2) / Int(256) +
                Copy(d) - Copy(a) * Copy(c) / Int(4));
    const auto [u, sum, difference] = resolventRoots(p, q, r);
    const auto root = [&](OwnedTerm twiceY) {
      OwnedTerm x = maybeCalculate(std::move(twiceY) / Int(2) - Copy(a) / Int(4));
      return ExpandedAndSimplified(ExpandedAndSimplified(std::move(x)));
    };
    return ListOf(root(Copy(u) + Copy(sum)), root(Copy(u) - Copy(sum)),
                  root(-Copy(u) + Copy(difference)), root(-Copy(u) - Copy(difference)));
  }

 private:
  OwnedTerm maybeCalculate(OwnedTerm term) const {
    return inexact_ ? Own(CalculateTerm(term.release())) : std::move(term);
  }
  OwnedTerm tidy(OwnedTerm term) const { return SimplifiedTwice(maybeCalculate(std::move(term))); }

  OwnedTerm reduced(OwnedTerm term) const { return Shortened(maybeCalculate(std::move(term))); }

  // w^k x    w = -1/2 + (sqrt(3)/2) i
  OwnedTerm turned(OwnedTerm x, int k) const {
    if (k % 3 == 0) return x;
    OwnedTerm imaginary = Sqrt(Int(3)) / Int(2) * Named(Predefined::ImaginaryUnit);
    return std::move(x) * tidy(-Rational({1, 2}) + NegatedIf(k % 3 == 2, std::move(imaginary)));
  }

  // S and T with S^3 + T^3 = 2 R and S T = -Q
  std::pair<OwnedTerm, OwnedTerm> cubeRootPair(Term q, Term r) const {
    const auto cubeRoot = [&](OwnedTerm x) { return tidy(tidy(AnyRoot(tidy(std::move(x)), 3))); };
    if (ExpandsToZero(q)) return {reduced(cubeRoot(Int(2) * Copy(r))), Int(0)};
    const OwnedTerm root = tidy(Sqrt(tidy(Pow(Copy(q), 3) + Pow(Copy(r), 2))));
    OwnedTerm s = cubeRoot(Copy(r) + Copy(root));
    OwnedTerm t = cubeRoot(Copy(r) - Copy(root));

    for (int k = 0; k < 3; ++k) {
      OwnedTerm partner = turned(Copy(t), k);
      const auto ratio = FiniteValueOf(Copy(s) * Copy(partner) / -Copy(q));
      if (ratio && ComplexMagnitude(*ratio - 1) < kPairTolerance)
        return {std::move(s), std::move(partner)};
    }
    // Without values, or when the smaller root has lost its digits, it follows from the larger.
    if (const auto ratio = FiniteValueOf(Copy(s) / Copy(t)); ratio && ComplexMagnitude(*ratio) < 1)
      s = std::move(t);
    t = maybeCalculate(-Copy(q) / Copy(s));
    return {std::move(s), std::move(t)};
  }

  // u1, u2 + u3 and u2 - u3, where u1 u2 u3 = -q and the squares of the u are the roots of
  // z^3 + 2 p z^2 + (p^2 - 4 r) z - q^2
  std::array<OwnedTerm, 3> resolventRoots(Term p, Term q, Term r) const {
    const auto squareRoot = [&](OwnedTerm z) { return tidy(tidy(Sqrt(tidy(std::move(z))))); };
    // y^2 = (-p +- sqrt(p^2 - 4 r))/2    q = 0
    if (ExpandsToZero(q)) {
      const auto eitherRoot = [&](OwnedTerm z) {
        return reduced(EitherSquareRoot(reduced(std::move(z))));
      };
      const OwnedTerm root = eitherRoot(Pow(Copy(p), 2) - Int(4) * Copy(r));
      return {Int(0), Int(2) * eitherRoot((-Copy(p) + Copy(root)) / Int(2)),
              Int(2) * eitherRoot((-Copy(p) - Copy(root)) / Int(2))};
    }
    RootTerms z = cubic(tidy(Int(2) * Copy(p)), tidy(Pow(Copy(p), 2) - Int(4) * Copy(r)),
                        tidy(-Pow(Copy(q), 2)));
    std::array<OwnedTerm, 3> u;
    for (int k = 0; k < 3; ++k) u[k] = squareRoot(Expanded(Copy(z[k])));

    if (const auto sign = FiniteValueOf(Copy(u[0]) * Copy(u[1]) * Copy(u[2]) / -Copy(q)))
      return {NegatedIf(sign->re < 0, Copy(u[0])), Copy(u[1]) + Copy(u[2]),
              Copy(u[1]) - Copy(u[2])};

    // Without values the signs cannot be tried: (u2 +- u3)^2 = -z1 - 2 p -+ 2 q/u1
    const OwnedTerm common = -Copy(z[0]) - Int(2) * Copy(p);
    const OwnedTerm cross = Int(2) * Copy(q) / Copy(u[0]);
    return {Copy(u[0]), squareRoot(Copy(common) - Copy(cross)),
            squareRoot(Copy(common) + Copy(cross))};
  }

  static constexpr double kPairTolerance = 1e-9;
  bool inexact_ = false;
};

std::optional<Decimal> DecimalValueOf(Term number) {
  if (const auto fraction = AsFraction(number)) return Decimal::of(*fraction);
  return IsPlainNumber(number) ? std::optional(Decimal::of(TermToDouble(number))) : std::nullopt;
}

// Whether the root leaves more of the polynomial than rounding would. Without values it does not.
bool Misses(const Polynomial& polynomial, Term root) {
  constexpr double kRoundingShare = 1e-9;
  const auto x = FiniteValueOf(root);
  Complex value;
  double scale = 0;
  for (int k = polynomial.degree(); k >= 0; --k) {
    const auto c = FiniteValueOf(polynomial.coefficient(k));
    if (!x || !c) return false;
    value = value * *x + *c;
    scale = scale * ComplexMagnitude(*x) + ComplexMagnitude(*c);
  }
  return ComplexMagnitude(value) > kRoundingShare * scale;
}

// Where the roots differ widely in size, the formulas cancel the digits of the small ones.
RootTerms Checked(const Polynomial& polynomial, RootTerms roots) {
  const auto misses = [&](Term root) { return Misses(polynomial, root); };
  return std::ranges::any_of(roots, misses) ? NumericRoots(polynomial) : std::move(roots);
}

}  // namespace

void SharpenDecimalRoots(const Polynomial& polynomial, RootTerms& roots) {
  constexpr double kMostRounding = 1e-6;
  std::vector<Decimal> coefficients;
  bool inDecimals = false;
  for (int k = polynomial.degree(); k >= 0; --k) {
    const auto c = DecimalValueOf(polynomial.coefficient(k));
    if (!c) return;
    coefficients.push_back(*c);
    inDecimals = inDecimals || IsSignedRealTerm(polynomial.coefficient(k));
  }
  const bool isMixed = inDecimals && std::ranges::any_of(roots, IsSignedRealTerm, &OwnedTerm::get);
  for (OwnedTerm& root : roots) {
    // 39/2 -> 19.5    beside 19.3
    if (const auto fraction = AsFraction(root); fraction && isMixed)
      root = Real(Decimal::of(*fraction).value());
    if (!IsSignedRealTerm(root)) continue;
    const Decimal x(TermToDouble(root));
    Decimal value(0), slope(0);
    double scale = 0;  // of what the slope adds up
    for (const Decimal c : coefficients) {
      slope = slope * x + value;
      scale = scale * std::abs(x.value()) + std::abs(value.value());
      value = value * x + c;
    }
    // A repeated root has no slope.
    if (!(std::abs(slope.value()) > kMostRounding * scale)) continue;
    const Decimal step = value / slope;
    if (std::abs(step.value()) <= kMostRounding * std::abs(x.value()))
      root = Real((x + -step).value());
  }
}

// x = (-b +- sqrt(b^2 - 4 a c))/(2 a)
RootTerms QuadraticRoots(const Polynomial& polynomial) {
  const auto c = [&](int degree) { return Copy(polynomial.coefficient(degree)); };
  OwnedTerm discriminant = Pow(c(1), 2) - Int(4) * (c(2) * c(0));
  if (IsInexactZero(discriminant))
    discriminant = Int(0);
  else if (IsInexact(discriminant))
    discriminant = Own(CalculateTerm(Simplified(std::move(discriminant)).release()));
  discriminant = WithSquareInSight(Shortened(std::move(discriminant)));
  const OwnedTerm d = SimplifiedTwice(Expanded(EitherSquareRoot(std::move(discriminant))));
  RootTerms roots = ListOf(ExpandedAndSimplified((-c(1) + Copy(d)) / (Int(2) * c(2))),
                           ExpandedAndSimplified((-c(1) - Copy(d)) / (Int(2) * c(2))));

  // x1 = c/(a x2)    in decimals, where the formula cancels the digits of a much smaller root
  constexpr double kMuchSmaller = 1e-3;
  if (!std::ranges::all_of(roots, IsPlainNumber, &OwnedTerm::get)) return roots;
  const auto size = [&](int k) { return std::abs(TermToDouble(roots[k])); };
  const int small = size(0) < size(1) ? 0 : 1;
  if (size(small) < kMuchSmaller * size(1 - small))
    roots[small] = ExpandedAndSimplified(c(0) / (c(2) * Copy(roots[1 - small])));
  return roots;
}

RootTerms CubicRoots(const Polynomial& p) {
  return Checked(p, RootFormulas(p).cubic(p.coefficient(2), p.coefficient(1), p.coefficient(0)));
}

RootTerms QuarticRoots(const Polynomial& p) {
  return Checked(p, RootFormulas(p).quartic(p.coefficient(3), p.coefficient(2), p.coefficient(1),
                                            p.coefficient(0)));
}

RootTerms NumericRoots(const Polynomial& polynomial) {
  std::vector<std::complex<double>> coefficients;
  for (int k = 0; k <= polynomial.degree(); ++k) {
    const auto value = FiniteValueOf(polynomial.coefficient(k));
    if (!value) return {};
    coefficients.emplace_back(value->re, value->im);
  }
  RootTerms terms;
  for (const auto root : PolynomialRoots(coefficients).value_or(decltype(coefficients){})) {
    oPollUserBreak();
    terms.push_back(ExactOrDecimal({root.real(), root.imag()}));
  }
  return terms;
}
