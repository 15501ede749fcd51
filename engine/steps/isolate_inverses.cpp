// The isolate steps that apply an inverse function: roots, powers, logarithms and the predefined
// functions.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/names/declarations.h"
#include "engine/steps/isolate_rules.h"
#include "engine/terms/options.h"

using namespace formula;

namespace {

std::optional<double> RealConstantOf(Term term) {
  const auto value = ConstantValueOf(term);
  return value && value->im == 0 && std::isfinite(value->re) ? std::optional(value->re)
                                                             : std::nullopt;
}

// An inverse answers also for values that the function never takes: sqrt(u) = -2 would give u = 4,
// and arctan(u) < 2 would give u < tan(2). Where there are numbers, the answer is tried out.
bool FailsTrial(const RelationSides& s, int index, Term answer) {
  constexpr double kRelativeError = 1e-4, kAbsoluteError = 1e-12;
  const auto wanted = ConstantValueOf(s.other);
  const auto value = wanted ? ConstantValueOf(answer) : std::nullopt;
  if (!value) return false;
  if (!s.isEquation() && (HasNaN(*value) || value->im != 0)) return true;

  const OwnedTerm trial(SetChild(CopyTerm(s.side), index, CopyTerm(answer)));
  const auto reached = ConstantValueOf(trial);
  const double error = reached ? ComplexMagnitude(*reached - *wanted) : 0;
  return std::isfinite(error) &&
         error > kRelativeError * ComplexMagnitude(*wanted) + kAbsoluteError;
}

// g(u) < c -> u < answer, reversed where g falls
IsolateCases Inverted(const RelationSides& s, int index, OwnedTerm answer, Slope slope) {
  if ((!s.isEquation() && slope == Slope::Unknown) || FailsTrial(s, index, answer)) return {};
  return OneCase(s.between(s.operand(index), std::move(answer), slope == Slope::Falling));
}

// ---- The range of a function

// sqrt(u) > c -> u >= 0 for a negative c
IsolateCases CasesOfEvenRoot(const RelationSides& s, IsolateCases cases) {
  const bool saysMore = !s.isLess() && (SignOfReal(Child(s.side, 0)) & Sign::Negative);
  IsolateCase above =
      saysMore ? IsolateCase{Binary(Kind::GreaterOrEqual, s.operand(0), Int(0))} : AsItStands(s);
  return CasesByRange(s, std::move(cases), std::move(above), /*reachesZero=*/true);
}

// The values of arctan have two bounds, for which no single relation stands.
IsolateCases CasesOfBounded(const RelationSides& s, IsolateCases cases) {
  if (cases.empty() || s.isEquation() || ConstantValueOf(s.other)) return cases;
  cases.push_back(AsItStands(s));
  cases.back().isOutOfRange = true;
  return cases;
}

// 2 pi k with a new integer k, or a variation of it.
OwnedTerm AnyNumberOfPeriods(int solutions) {
  Terms factors;
  if (!(solutions & SolutionBit::HalfPeriod)) factors.push_back(Int(2));
  factors.push_back(Named(Predefined::Pi));
  if (solutions & SolutionBit::ImaginaryPeriod) factors.push_back(Named(Predefined::ImaginaryUnit));
  factors.push_back(Own(NewArbitraryName(ArbitraryKind::Integer)));
  Term periods = Joined(Kind::Product, std::move(factors)).release();

  if (solutions & SolutionBit::InSecondOfTwo) return Own(MakeRowVector2(NewZeroTerm(), periods));
  if (solutions & SolutionBit::InSecondOfThree)
    return Own(MakeRowVector3(NewZeroTerm(), periods, NewZeroTerm()));
  if (solutions & SolutionBit::InThirdOfThree)
    return Own(MakeRowVector3(NewZeroTerm(), NewZeroTerm(), periods));
  return Own(periods);
}

// ---- The base of a power

bool IsEvenExponent(Term exponent) { return ParityOf(exponent) == Parity::EvenNumerator; }

// The factor of the k-th root of unity, for n up to 4.
OwnedTerm TimesRootOfUnity(OwnedTerm x, int k, int n) {
  if (k == 0) return x;
  if (2 * k == n) return -std::move(x);
  const bool below = 2 * k > n;
  OwnedTerm i = Named(Predefined::ImaginaryUnit);
  if (n == 4) return NegatedIf(below, std::move(i) * std::move(x));
  return (Int(-1) / Int(2) + NegatedIf(below, std::move(i) * Sqrt(Int(3)) / Int(2))) * std::move(x);
}

constexpr int kMostListedRoots = 4;

// How many roots of c count: up to the fourth degree all, and also beyond it where none is real.
// Else the two of an even exponent, unless the sign of the base tells these apart.
int RootCount(Term exponent, int signOfBase, Term c) {
  if (!gAutoCasing) return 1;
  const auto fraction = AsFraction(exponent);
  const int n = fraction && fraction->denominator == 1 ? std::abs(fraction->numerator) : 1;
  if (n > 2 && n <= kMostListedRoots) return n;
  const bool signTells = !(signOfBase & Sign::Zero) && signOfBase != Sign::NonReal &&
                         (~signOfBase & (Sign::Positive | Sign::Negative));
  if (signTells) return 1;
  const bool isEven = IsEvenExponent(exponent);
  const int withRealRoot = Sign::Positive | Sign::Zero | (isEven ? 0 : Sign::Negative);
  if (n > 2 && !(SignClass(c) & withRealRoot)) return n;
  return isEven ? 2 : 1;
}

// u^n = c -> u = c^(1/n), times each root of unity
IsolateCases IsolateBaseOfEquation(const RelationSides& s) {
  Term exponent = Child(s.side, 1);
  OwnedTerm root = Pow(Copy(s.other), Int(1) / Copy(exponent));
  if (FailsTrial(s, 0, root)) return {};
  const int sign = SignClass(Child(s.side, 0));
  const int count = RootCount(exponent, sign, s.other);
  if (count == 1) {
    const bool negative = (sign & (Sign::Positive | Sign::Negative)) == Sign::Negative;
    return OneCase(
        s.between(s.operand(0), NegatedIf(negative && IsEvenExponent(exponent), std::move(root))));
  }
  if (count > kMostListedRoots) {
    OwnedTerm angle = AnyNumberOfPeriods(SolutionBit::ImaginaryPeriod) / Int(count);
    return OneCase(
        s.between(s.operand(0), std::move(root) * Pow(Named(Predefined::E), std::move(angle))));
  }
  IsolateCases cases;
  for (int k = 0; k < count; ++k)
    cases.push_back({s.between(s.operand(0), TimesRootOfUnity(Copy(root), k, count))});
  return cases;
}

IsolateCases IsolateBaseOfEvenPower(const RelationSides& s) {
  OwnedTerm root = Pow(Copy(s.other), Simplified(Int(1) / s.operand(1)));
  if (FailsTrial(s, 0, root)) return {};
  // Simplify takes names for positive, which would turn sqrt(c^2) into c.
  const Rule tidied = ConstantValueOf(s.other) ? Simplified : Unchanged;
  OwnedTerm opposite = tidied(-Copy(root));
  IsolateCases cases;

  // u^2 < c -> -sqrt(c) < u and u < sqrt(c)
  if (s.isLess()) {
    OwnedTerm upper = s.between(s.operand(0), tidied(std::move(root)));
    cases.push_back(
        {s.between(std::move(opposite), s.operand(0)) * std::move(upper), {}, /*isFinal=*/true});
    return cases;
  }
  // u^2 > c -> u > sqrt(c) or u < -sqrt(c), or any u for a negative c
  cases.push_back({s.between(s.operand(0), std::move(root))});
  cases.push_back({s.between(s.operand(0), std::move(opposite), /*reversed=*/true)});
  return CasesByRange(s, std::move(cases), AsItStands(s), /*reachesZero=*/true);
}

// u^-n < c -> 1/u^n < c -> u^n > 1/c -> ...
IsolateCases IsolateBaseOfNegativePower(const RelationSides& s) {
  OwnedTerm n = Unwrapped(-s.operand(1));
  const bool isFirstPower = IsOneTerm(n);
  OwnedTerm power = isFirstPower ? s.operand(0) : Pow(s.operand(0), std::move(n));
  IsolateCases cases = IsolateStep(s.between(Int(1) / std::move(power), Copy(s.other)), 1);
  if (isFirstPower) return cases;
  if (cases.size() == 1 && !cases.front().isFinal) return IsolateStep(cases.front().relation, 0);
  for (IsolateCase& each : cases) {
    IsolateCases further = each.isFinal ? IsolateCases{} : IsolateStep(each.relation, 0);
    if (further.size() == 1) each.relation = std::move(further.front().relation);
    each.isFinal = further.size() != 1 || further.front().isFinal;
  }
  return cases;
}

IsolateCases IsolateBase(const RelationSides& s) {
  Term exponent = Child(s.side, 1);
  const int sign = SignClass(exponent);
  if (sign == Sign::Zero) return {};
  if (s.isEquation()) return IsolateBaseOfEquation(s);
  if (sign == Sign::Negative) return IsolateBaseOfNegativePower(s);
  if (sign != Sign::Positive) return {};
  const Parity parity = ParityOf(exponent);
  if (parity == Parity::EvenNumerator) return IsolateBaseOfEvenPower(s);
  // u^n < c -> u < c^(1/n)
  IsolateCases cases = Inverted(s, 0, Pow(Copy(s.other), Int(1) / Copy(exponent)), Slope::Rising);
  return parity == Parity::Odd ? std::move(cases) : CasesOfEvenRoot(s, std::move(cases));
}

// ---- Exponents and logarithms

bool IsDegenerateBase(Term base) {
  const auto b = RealConstantOf(base);
  return b == 0 || b == 1;
}

OwnedTerm LogarithmTo(Term base) {
  if (Is(base, Predefined::E)) return Named(Predefined::Ln);
  if (IsIntegerTerm(base) && TermToInteger(base) == 10) return Named(Predefined::Log);
  return Binary(Kind::Subscript, Named(Predefined::Log), Copy(base));
}

// b^u > c -> any u, unless c is positive
IsolateCases CasesOfExponential(const RelationSides& s, IsolateCases cases) {
  if (s.isLess()) return cases;
  return CasesByRange(s, std::move(cases), AsItStands(s), /*reachesZero=*/false);
}

// b^u = c -> u = log_b(c), for the i x of e^(i x) and the like also + 2 pi i k/ln(b)
IsolateCases IsolateExponent(const RelationSides& s) {
  Term base = Child(s.side, 0), exponent = Child(s.side, 1);
  if (IsDegenerateBase(base)) return {};
  OwnedTerm answer = Binary(Kind::Application, LogarithmTo(base), Copy(s.other));
  if (gAutoCasing && s.isEquation() && MayBeNonReal(exponent) && !IsMatrixValued(exponent))
    answer = std::move(answer) + Simplified(AnyNumberOfPeriods(SolutionBit::ImaginaryPeriod) /
                                            Call(Predefined::Ln, Copy(base)));
  return CasesOfExponential(s, Inverted(s, 1, std::move(answer), SlopeForBase(base)));
}

// log_b(u) = c -> u = b^c
IsolateCases IsolateLogarithmArgument(const RelationSides& s, Term base) {
  if (IsDegenerateBase(base)) return {};
  return Inverted(s, 1, Pow(Copy(base), Copy(s.other)), SlopeForBase(base));
}

// ---- Predefined functions

bool HasEveryRealValue(Predefined function) {
  using enum Predefined;
  constexpr Predefined kUnbounded[] = {Ln, Log, Sinh, Arcsinh, Arctanh};
  return std::ranges::count(kUnbounded, function) > 0;
}

// g^-1(c) stands in for an inverse whose name the user declines to introduce.
OwnedTerm InverseAtOther(const RelationSides& s, Predefined function) {
  if (Term call = ApplyInverseFunction(function, s.other)) return Own(call);
  return Binary(Kind::Application, Pow(s.operand(0), -1), Copy(s.other));
}

// arcsin(c), and pi - arcsin(c)
Terms SolutionsInOnePeriod(Term principal, int solutions) {
  Terms found;
  found.push_back(Copy(principal));
  if (solutions & SolutionBit::SecondBranch)
    found.push_back(solutions & SolutionBit::PiMinusValue ? Named(Predefined::Pi) - Copy(principal)
                                                          : -Copy(principal));
  return found;
}

// sin(u) = c -> u = arcsin(c) + 2 pi k or u = pi - arcsin(c) + 2 pi k
IsolateCases AllBranches(const RelationSides& s, Term principal, int solutions) {
  IsolateCases cases;
  for (OwnedTerm& branch : SolutionsInOnePeriod(principal, solutions)) {
    if (solutions & SolutionBit::Periodic)
      branch = std::move(branch) + AnyNumberOfPeriods(solutions);
    cases.push_back({s.between(s.operand(1), std::move(branch))});
  }
  return cases;
}

// cos(u) = c -> u = 2 pi - arccos(c)    where u is known to lie there
OwnedTerm InBranchOf(Term u, OwnedTerm principal, const RelationSides& s) {
  constexpr double kRelativeError = 1e-9;
  const auto [inverse, solutions] = InverseFunctionInfo(PredefinedNumberOfTerm(Child(s.side, 0)));
  const auto place = RealConstantOf(u);
  const bool isReal = solutions < SolutionBit::InSecondOfTwo &&
                      !(solutions & SolutionBit::ImaginaryPeriod) && solutions != 0;
  if (!place || !isReal) return principal;
  const int halfTurns = !(solutions & SolutionBit::Periodic)  ? 0
                        : solutions & SolutionBit::HalfPeriod ? 1
                                                              : 2;
  Terms branches = SolutionsInOnePeriod(principal, solutions);
  const Terms places = SolutionsInOnePeriod(Call(inverse, Copy(s.side)), solutions);
  for (std::size_t i = 0; i < branches.size(); ++i) {
    const auto value = RealConstantOf(places[i]);
    if (!value) break;
    const double turns = (*place - *value) / std::numbers::pi;
    const int count = halfTurns > 0 ? int(std::round(turns / halfTurns)) * halfTurns : 0;
    if (std::abs(turns - count) > kRelativeError * std::max(1.0, std::abs(*place))) continue;
    return count == 0 ? std::move(branches[i])
                      : std::move(branches[i]) + Int(count) * Named(Predefined::Pi);
  }
  return principal;
}

}  // namespace

Slope SlopeForBase(Term base) {
  const double b = RealConstantOf(base).value_or(0);
  return b > 1 ? Slope::Rising : b > 0 && b < 1 ? Slope::Falling : Slope::Unknown;
}

Slope SlopeOf(Predefined function) {
  using enum Predefined;
  constexpr Predefined kRising[] = {Exp,    Ln,     Log,     Sinh,    Tanh,
                                    Arcsin, Arctan, Arcsinh, Arccosh, Arctanh};
  constexpr Predefined kFalling[] = {Arccos, Arccot, Arcsech};
  if (std::ranges::count(kRising, function) > 0) return Slope::Rising;
  return std::ranges::count(kFalling, function) > 0 ? Slope::Falling : Slope::Unknown;
}

IsolateCases CasesByRange(const RelationSides& s, IsolateCases cases, IsolateCase above,
                          bool reachesZero) {
  if (cases.empty() || s.isEquation() || ConstantValueOf(s.other)) return cases;
  if (!(SignOfReal(s.other) & Sign::Negative)) return cases;
  const auto compared = [&](Kind relation) {
    return Binary(relation, Stabilized(Copy(s.other)), Int(0));
  };
  for (IsolateCase& each : cases)
    each.condition = compared(reachesZero ? Kind::GreaterOrEqual : Kind::Greater);
  above.condition = compared(reachesZero ? Kind::Less : Kind::LessOrEqual);
  above.isOutOfRange = true;
  cases.push_back(std::move(above));
  return cases;
}

// sqrt(u) = c -> u = c^2
IsolateCases IsolateSquareRootStep(const RelationSides& s, int) {
  return CasesOfEvenRoot(s, Inverted(s, 0, Pow(Copy(s.other), 2), Slope::Rising));
}

// root(u, n) = c -> u = c^n
IsolateCases IsolateRootStep(const RelationSides& s, int) {
  Term degree = Child(s.side, 1);
  const bool rises = SignClass(degree) == Sign::Positive;
  IsolateCases cases =
      Inverted(s, 0, Pow(Copy(s.other), Copy(degree)), rises ? Slope::Rising : Slope::Unknown);
  return ParityOf(degree) == Parity::Odd ? std::move(cases) : CasesOfEvenRoot(s, std::move(cases));
}

IsolateCases IsolatePowerStep(const RelationSides& s, int index) {
  return index == 0 ? IsolateBase(s) : IsolateExponent(s);
}

// g(u) = c -> u = g^-1(c)
IsolateCases IsolateFunctionStep(const RelationSides& s, int index) {
  if (index == 0) return {};
  Term name = Child(s.side, 0);
  if (Is(name, Kind::Subscript) && IsLogarithm(PredefinedNumberOfFunction(name)))
    return IsolateLogarithmArgument(s, Child(name, 1));

  const Predefined function = PredefinedNumberOfTerm(name);
  const InverseInfo info = InverseFunctionInfo(function);
  if (info.inverse == Predefined::None && function != Predefined::Log) return {};
  // Before the user is asked for the name of an inverse that would be of no use.
  if (!s.isEquation() && SlopeOf(function) == Slope::Unknown) return {};
  IsolateCases cases = Inverted(s, 1, InverseAtOther(s, function), SlopeOf(function));
  if (!s.isEquation() && function == Predefined::Exp)
    return CasesOfExponential(s, std::move(cases));
  if (!s.isEquation() && !HasEveryRealValue(function)) return CasesOfBounded(s, std::move(cases));
  if (cases.empty() || !s.isEquation()) return cases;
  Term solution = Child(cases.front().relation, 1);
  if (!gAutoCasing)
    return OneCase(s.between(s.operand(1), InBranchOf(Child(s.side, 1), Copy(solution), s)));
  return AllBranches(s, solution, info.solutions);
}
