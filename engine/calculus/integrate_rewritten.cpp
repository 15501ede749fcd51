// Other ways of writing an integral that no rule and no entry of the table fits as it stands.
#include <algorithm>
#include <vector>

#include "engine/algebra/collect.h"
#include "engine/algebra/factor.h"
#include "engine/algebra/formula.h"
#include "engine/algebra/like_terms.h"
#include "engine/algebra/rule_conditions.h"
#include "engine/algebra/sign_class.h"
#include "engine/calculus/integrate.h"
#include "engine/calculus/integrate_private.h"
#include "engine/names/dependence.h"
#include "engine/names/differential.h"
#include "engine/names/term_class.h"
#include "engine/terms/match.h"

using namespace formula;

namespace {

bool IsSumOfFractions(Term term) {
  return Is(term, Kind::Sum) && std::ranges::any_of(Children(term), [](Term summand) {
           return Is(WithoutSign(summand), Kind::Quotient);
         });
}

// sqrt(u^2 + 2 u v + v^2) -> u + v    u + v positive where u and v are. Null for other radicands.
OwnedTerm RootOfSquare(Term radicand) {
  if (!Is(radicand, Kind::Sum) || ChildCount(radicand) != 3) return {};
  const auto rootOf = [&](int i) {
    OwnedTerm square = Copy(Child(radicand, i));
    if (!Is(square, Kind::Quotient)) return Expanded(Sqrt(std::move(square)));
    ChangeChildren(square, Sqrt);
    return Expanded(std::move(square));
  };
  for (int middle = 0; middle < 3; ++middle) {
    Term twice = Child(radicand, middle);
    const OwnedTerm u = rootOf((middle + 1) % 3), v = rootOf((middle + 2) % 3);
    OwnedTerm root = Copy(u) + Copy(v);
    if ((IsFreeOfVariables(twice) || SignOfReal(root) == Sign::Positive) &&
        ExpandsToZero(Copy(twice) - Int(2) * Copy(u) * Copy(v)))
      return root;
  }
  return {};
}

// (a b)^n -> a^n b^n,  sqrt(a b) -> sqrt(a) sqrt(b),  1/(a + b/c) -> 1/((a c + b)/c)    wherever
// they stand; n whole, or a and b positive
OwnedTerm WithPlainParts(OwnedTerm f) {
  ChangeChildren(f, WithPlainParts);
  if (IsRootKind(f)) {
    Put(f, 0, Expanded(Take(f, 0)));
    Term radicand = Child(f, 0);
    if (Is(f, Kind::Root)) return f;
    if (OwnedTerm root = RootOfSquare(radicand)) return root;
    const bool splits = !Is(radicand, Kind::Sum) && CountsAsPositive(radicand);
    return splits ? RaisedByFactors(Take(f, 0), Rational({1, 2})) : std::move(f);
  }
  const bool splits =
      Is(f, Kind::Power) && (IsSignedIntegerTerm(Child(f, 1)) || CountsAsPositive(Child(f, 0)));
  if (splits && (Is(Child(f, 0), Kind::Product) || Is(Child(f, 0), Kind::Quotient)))
    return RaisedByFactors(Take(f, 0), Child(f, 1));
  if (Is(f, Kind::Quotient) && IsSumOfFractions(Child(f, 1)))
    ChangeChildren(f, [](OwnedTerm side) { return Own(CollectStep(side.release())); });
  return f;
}

// Leaves 1 in place of a logarithm among the factors; null when there is none.
OwnedTerm TakeLogarithm(Term f) {
  for (int i = 0; i < (Is(f, Kind::Quotient) ? 1 : ChildCount(f)); ++i) {
    Term part = Child(f, i);
    if (Is(part, Kind::Application) && Is(Child(part, 0), Predefined::Ln)) {
      OwnedTerm logarithm = Take(f, i);
      Put(f, i, Int(1));
      return logarithm;
    }
    if (Is(part, Kind::Product) || Is(part, Kind::Quotient))
      if (OwnedTerm logarithm = TakeLogarithm(part)) return logarithm;
  }
  return {};
}

// A sine, or else a cosine, of the angle.
struct Wave {
  bool isSine;
  OwnedTerm angle;
  bool negative = false;
};

bool IsWave(Term term) {
  return Is(term, Kind::Application) &&
         (Is(Child(term, 0), Predefined::Sin) || Is(Child(term, 0), Predefined::Cos));
}

// Appends the factor as so many waves, if it is a power of one; false for any other.
bool AppendWaves(std::vector<Wave>& waves, Term factor) {
  constexpr int kHighestPower = 6;
  const bool raised = Is(factor, Kind::Power) && Is(Child(factor, 1), Kind::Integer);
  const int n = raised ? IntegerValue(Child(factor, 1)) : 1;
  Term wave = raised ? Child(factor, 0) : factor;
  if (!IsWave(wave) || n < 1 || n > kHighestPower) return false;
  const bool isSine = Is(Child(wave, 0), Predefined::Sin);
  for (int i = 0; i < n; ++i) waves.push_back({isSine, Copy(Child(wave, 1))});
  return true;
}

// 2 sin a sin b -> cos(a - b) - cos(a + b),  2 cos a cos b -> cos(a - b) + cos(a + b),
// 2 sin a cos b -> sin(a - b) + sin(a + b),  2 cos a sin b -> -sin(a - b) + sin(a + b)
void AppendTwiceProduct(std::vector<Wave>& sum, const Wave& a, const Wave& b) {
  const bool isSine = a.isSine != b.isSine;
  sum.push_back({isSine, Copy(a.angle) - Copy(b.angle), a.negative != (!a.isSine && b.isSine)});
  sum.push_back({isSine, Copy(a.angle) + Copy(b.angle), a.negative != (a.isSine && b.isSine)});
}

// sin(-u) -> -sin(u),  cos(-u) -> cos(u)
OwnedTerm Written(Wave wave) {
  OwnedTerm angle = SimplifiedTwice(std::move(wave.angle));
  const auto isNegative = [](Term part) { return Is(part, Kind::Negation); };
  const bool turns = isNegative(angle) ||
                     (Is(angle, Kind::Sum) && std::ranges::all_of(Children(angle), isNegative));
  if (turns) angle = SimplifiedTwice(-std::move(angle));
  return NegatedIf(wave.negative != (turns && wave.isSine),
                   Call(wave.isSine ? Predefined::Sin : Predefined::Cos, std::move(angle)));
}

// Null unless all of it may be moved about freely.
OwnedTerm ScalarIntegrand(Term open) {
  OwnedTerm f = FactorsBeforeDifferential(Child(open, 0));
  const bool isScalar = f && TermClass(f) <= NameClass::Variable && !Contains(f, AwaitsOperand);
  return isScalar ? std::move(f) : OwnedTerm{};
}

// -u v/(w y) -> -1, u, v, 1/w, 1/y
void AppendFactors(Terms& factors, Term term) {
  if (Is(term, Kind::Product)) {
    for (Term factor : Children(term)) AppendFactors(factors, factor);
  } else if (Is(term, Kind::Negation)) {
    factors.push_back(-Int(1));
    AppendFactors(factors, Child(term, 0));
  } else if (Is(term, Kind::Quotient)) {
    AppendFactors(factors, Child(term, 0));
    Terms below;
    AppendFactors(below, Child(term, 1));
    for (OwnedTerm& divisor : below) factors.push_back(Int(1) / std::move(divisor));
  } else if (!IsOneTerm(term)) {
    factors.push_back(Copy(term));
  }
}

// The product of two or more waves, and of what else stands there, as a sum; null for any other
// term.
OwnedTerm WavesMultiplied(Term term) {
  std::vector<Wave> waves;
  Terms factors;
  AppendFactors(factors, term);
  std::erase_if(factors, [&](Term factor) { return AppendWaves(waves, factor); });
  constexpr std::size_t kMostWaves = 6;
  if (waves.size() < 2 || waves.size() > kMostWaves) return {};

  std::vector<Wave> sum;
  sum.push_back(std::move(waves[0]));
  for (std::size_t i = 1; i < waves.size(); ++i)
    for (const Wave& wave : std::exchange(sum, {})) AppendTwiceProduct(sum, wave, waves[i]);
  Terms summands;
  for (Wave& wave : sum) summands.push_back(Written(std::move(wave)));
  factors.push_back(Joined(Kind::Sum, std::move(summands)) / Int(static_cast<int>(sum.size())));
  return Expanded(Joined(Kind::Product, std::move(factors)));
}

OwnedTerm OpenIntegral(Term x, OwnedTerm f) { return Own(WrapUnevaluatedIntegral(x, f.release())); }

}  // namespace

OwnedTerm WithPlainIntegrand(Term open) {
  const OwnedTerm f = ScalarIntegrand(open);
  if (!f) return {};
  Term x = LastChild(Child(open, 0));
  OwnedTerm plain = SimplifiedTwice(WithPlainParts(Copy(f)));
  if (Is(plain, Kind::Quotient))
    if (OwnedTerm fractions = InPartialFractions(plain, x)) plain = std::move(fractions);
  return TermsEqual(f, plain) ? OwnedTerm{} : OpenIntegral(x, std::move(plain));
}

OwnedTerm LogarithmByParts(Term open) {
  OwnedTerm g = ScalarIntegrand(open);
  if (!g) return {};
  Term x = LastChild(Child(open, 0));
  g = Unary(Kind::Product, std::move(g));
  OwnedTerm logarithm = TakeLogarithm(g);
  if (!logarithm) return {};
  g = Stabilized(OpenIntegral(x, std::move(g)));
  if (Contains(g, [](Term part) { return Is(part, Kind::Integral); })) return {};
  OwnedTerm slope = SimplifiedTwice(Unary(Kind::Derivative, Copy(x)) * Copy(logarithm));
  OwnedTerm left = OpenIntegral(x, Copy(g) * std::move(slope));
  return std::move(logarithm) * std::move(g) - std::move(left);
}

OwnedTerm WithWavesMultiplied(Term open) {
  OwnedTerm f = ScalarIntegrand(open);
  if (!f) return {};
  f = SimplifiedTwice(WithPlainParts(std::move(f)));
  OwnedTerm sum = WavesMultiplied(f);
  // (sin a + sin b)^2 -> sin(a)^2 + 2 sin a sin b + sin(b)^2, and then so for each summand
  if (!sum && Contains(f, IsWave)) {
    sum = Expanded(std::move(f));
    if (!Is(sum, Kind::Sum)) return {};
    ChangeChildren(sum, [](OwnedTerm summand) {
      OwnedTerm waves = WavesMultiplied(summand);
      return waves ? std::move(waves) : std::move(summand);
    });
  }
  return sum ? OpenIntegral(LastChild(Child(open, 0)), std::move(sum)) : OwnedTerm{};
}

OwnedTerm WithConstantsOutside(Term open) {
  OwnedTerm f = ScalarIntegrand(open);
  if (!f) return {};
  Term x = LastChild(Child(open, 0));
  Terms factors, constants, inside;
  AppendFactors(factors, WithPlainParts(std::move(f)));
  for (OwnedTerm& factor : factors)
    (IsFreeOf(factor, x) ? constants : inside).push_back(std::move(factor));
  if (constants.empty()) return {};
  constants.push_back(OpenIntegral(x, Joined(Kind::Product, std::move(inside))));
  return Joined(Kind::Product, std::move(constants));
}
