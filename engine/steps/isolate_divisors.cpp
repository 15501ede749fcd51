// The unknown of an equation may stand in denominators: u/(u + r) = c is c (u + r) = u first.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/algebra/common_factors.h"
#include "engine/calculus/variables.h"
#include "engine/numeric/rounding.h"
#include "engine/steps/isolate_rules.h"
#include "engine/steps/trial_values.h"

using namespace formula;

namespace {

constexpr int kHighestPower = 2;

struct Ratio {
  Terms above;
  Terms below;
};

// 2 - 2 x -> 2, -1 and x - 1, so that what other divisors share with it is found
void AppendDivisor(Terms& divisors, OwnedTerm divisor) {
  if (!Is(divisor, Kind::Sum)) return divisors.push_back(std::move(divisor));
  auto [common, rest] = ExtractCommonFactors(FullySimplified(std::move(divisor)).release());
  Append(divisors, Operands(Kind::Product, std::move(common)));
  if (Is(rest, Kind::Sum) && Is(Child(rest, 0), Kind::Negation)) {
    divisors.push_back(-Int(1));
    rest = FullySimplified(-std::move(rest));
  }
  divisors.push_back(std::move(rest));
}

Ratio Inverse(Ratio ratio) {
  Ratio inverse{std::move(ratio.below), {}};
  for (OwnedTerm& factor : ratio.above) AppendDivisor(inverse.below, std::move(factor));
  return inverse;
}

// a/x and b/(x y) -> a y and b, over x y. Answers with these common factors.
Terms BringToOneDenominator(std::vector<Ratio>& ratios) {
  Terms common;
  for (const Ratio& ratio : ratios) Append(common, Remaining(ratio.below, common));
  for (Ratio& ratio : ratios) Append(ratio.above, Remaining(common, ratio.below));
  return common;
}

// 0 for what is no such power.
int WholeExponentOf(Term term) {
  if (!Is(term, Kind::Power) || !IsSignedIntegerTerm(Child(term, 1))) return 0;
  return AsFraction(Child(term, 1))->numerator;
}

// A part without x stays whole, as does what cannot be seen as a fraction.
Ratio RatioOf(Term term, Term x) {
  Ratio ratio;
  const auto multiplyBy = [&](Ratio factor) {
    Append(ratio.above, std::move(factor.above));
    Append(ratio.below, std::move(factor.below));
  };
  const auto isOperator = [](Term factor) { return TermClass(factor) > NameClass::Matrix; };
  const int exponent = WholeExponentOf(term);

  if (!Occurs(x, term)) {
    ratio.above.push_back(Copy(term));
  } else if (Is(term, Kind::Parentheses)) {
    return RatioOf(Child(term, 0), x);
  } else if (Is(term, Kind::Negation)) {
    ratio.above.push_back(-Int(1));
    multiplyBy(RatioOf(Child(term, 0), x));
  } else if (Is(term, Kind::Product) && std::ranges::none_of(Children(term), isOperator)) {
    for (Term factor : Children(term)) multiplyBy(RatioOf(factor, x));
  } else if (Is(term, Kind::Quotient) && !IsMatrixValued(Child(term, 1))) {
    multiplyBy(RatioOf(Child(term, 0), x));
    multiplyBy(Inverse(RatioOf(Child(term, 1), x)));
  } else if (exponent != 0 && std::abs(exponent) <= kHighestPower && !IsMatrixValued(term)) {
    for (int n = std::abs(exponent); n > 0; --n) {
      Ratio base = RatioOf(Child(term, 0), x);
      multiplyBy(exponent < 0 ? Inverse(std::move(base)) : std::move(base));
    }
  } else if (Is(term, Kind::Sum)) {
    std::vector<Ratio> parts;
    for (Term summand : Children(term)) parts.push_back(RatioOf(summand, x));
    ratio.below = BringToOneDenominator(parts);
    Terms summands;
    for (Ratio& part : parts) summands.push_back(Joined(Kind::Product, std::move(part.above)));
    ratio.above.push_back(Joined(Kind::Sum, std::move(summands)));
  } else {
    ratio.above.push_back(Copy(term));
  }
  return ratio;
}

}  // namespace

std::vector<Term> DivisorsWith(Term x, Term side) {
  std::vector<Term> divisors;
  WalkTermTree(side, [&](Term part) {
    if (Is(part, Kind::Quotient)) divisors.push_back(Child(part, 1));
    if (Is(part, Kind::Power) && IsNegationOf(Child(part, 1), Kind::Integer))
      divisors.push_back(Child(part, 0));
  });
  std::erase_if(divisors, [&](Term divisor) { return !Occurs(x, divisor); });
  return divisors;
}

void MultiplyByDivisors(Term equation, Term x) {
  if (!Is(equation, Kind::Equal) || DivisorsWith(x, equation).empty()) return;
  std::vector<Ratio> sides;
  for (Term side : Children(equation)) sides.push_back(RatioOf(side, x));
  BringToOneDenominator(sides);
  for (const int side : {0, 1})
    Put(equation, side, Joined(Kind::Product, std::move(sides[side].above)));
}

void WithdrawPoles(IsolateCases& cases, Term x, Term equation) {
  const std::vector<Term> divisors = DivisorsWith(x, equation);
  bool isCertain = true;
  // 0 = r, where x has no factor, names no solution.
  const auto isWithoutX = [](const IsolateCase& each) { return each.isFinal; };
  Terms places;
  for (const IsolateCase& each : cases)
    if (!isWithoutX(each)) places.push_back(Copy(Child(each.relation, 1)));
  // Beside x = -10^14, rounding leaves it open whether 0.1 is a pole or only close to one.
  const auto isSmall = [&](Term place) {
    constexpr double kShare = 1e-4;
    return std::ranges::any_of(places, [&](const OwnedTerm& other) {
      const auto share = FiniteValueOf(Copy(place) / Copy(other));
      return share && ComplexMagnitude(*share) < kShare;
    });
  };
  std::erase_if(cases, [&](const IsolateCase& each) {
    return !isWithoutX(each) && std::ranges::any_of(divisors, [&](Term divisor) {
      const OwnedTerm value = Substituted(divisor, x, Child(each.relation, 1));
      const TrialValues names(value, Trial::First);
      const bool isPole = FiniteValueOf(value) == Complex() ||
                          (VanishesWithinRounding(value) && !isSmall(Child(each.relation, 1)));
      isCertain &= !isPole || !names.areNeeded();
      return isPole;
    });
  });
  if (!isCertain || std::ranges::all_of(cases, isWithoutX)) cases.clear();
}
