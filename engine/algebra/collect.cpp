#include "engine/algebra/collect.h"

#include <algorithm>

#include "engine/algebra/common_factors.h"
#include "engine/algebra/formula.h"
#include "engine/algebra/polynomial.h"
#include "engine/algebra/rule_conditions.h"
#include "engine/calculus/integrate.h"
#include "engine/names/differential.h"
#include "engine/names/term_class.h"
#include "engine/terms/match.h"

using namespace formula;

namespace {

constexpr int kMaxEndFactors = 5;
constexpr int kMaxWrittenPower = 19;

enum class End { Left, Right };

bool IsOperator(Term factor) { return TermClass(factor) > NameClass::Matrix; }

// The factor at a distance from one end of a summand; null when there is none, or when it would
// have to leave an operator that acts on it.
Term EndFactorOfTerm(Term summand, End end, int distance) {
  summand = WithoutSign(summand);
  if (!Is(summand, Kind::Product)) return distance == 0 ? summand : nullptr;
  if (distance >= ChildCount(summand)) return nullptr;
  if (end == End::Left) return Child(summand, distance);
  const int index = ChildCount(summand) - 1 - distance;
  return std::ranges::any_of(Children(summand).first(index), IsOperator) ? nullptr
                                                                         : Child(summand, index);
}

// The dy/dx of x dy/dx; none without an operator.
std::span<const Term> OperationAtEnd(Term summand) {
  summand = WithoutSign(summand);
  if (!Is(summand, Kind::Product)) return {};
  const auto factors = Children(summand);
  return factors.subspan(std::ranges::find_if(factors, IsOperator) - factors.begin());
}

// a dy/dx + b dy/dx -> a + b, and dy/dx
Terms TakeCommonOperation(Term sum) {
  Terms common;
  for (Term factor : OperationAtEnd(Child(sum, 0))) common.push_back(Copy(factor));
  const auto endsInIt = [&](Term summand) {
    return std::ranges::equal(OperationAtEnd(summand), common, TermsEqual);
  };
  if (common.empty() || !std::ranges::all_of(Children(sum), endsInIt)) return {};
  for (Term summand : Children(sum)) {
    const Term product = WithoutSign(summand);
    const int count = ChildCount(product) - static_cast<int>(common.size());
    RemoveChildRange(product, count, ChildCount(product));
    if (count == 0) AppendChild(product, NewOneTerm());
  }
  return common;
}

// The factors with which all summands begin or end, in their order; a 1 is left for each.
Terms TakeCommonEndFactors(Term sum, End end) {
  Terms common;
  for (int distance = 0; distance < kMaxEndFactors; ++distance) {
    Term first = EndFactorOfTerm(Child(sum, 0), end, distance);
    const auto sharesIt = [&](Term summand) {
      Term factor = EndFactorOfTerm(summand, end, distance);
      return factor && TermsEqual(factor, first);
    };
    if (!first || !std::ranges::all_of(Children(sum), sharesIt)) break;
    common.insert(end == End::Left ? common.end() : common.begin(), Copy(first));
    for (Term summand : Children(sum))
      ReplaceTermInParent(EndFactorOfTerm(summand, end, distance), NewOneTerm());
  }
  return common;
}

// c A x B + c A x^2 B -> c x A (x + 1) B
OwnedTerm CollectSum(OwnedTerm sum) {
  if (ChildCount(sum) == 0) return sum;
  const MainVariableScope scope;
  FindMainVariable(sum);
  auto [common, rest] = ExtractCommonFactors(sum.release());
  Terms factors = TakeCommonEndFactors(rest, End::Left);
  Terms trailing = TakeCommonOperation(rest);
  if (trailing.empty()) trailing = TakeCommonEndFactors(rest, End::Right);
  factors.push_back(Own(Polynomial::of(rest.release()).descendingSum()));
  Append(factors, std::move(trailing));

  OwnedTerm collected = Joined(Kind::Product, std::move(factors));
  if (ChildCount(common) > 0) collected = Unwrapped(std::move(common)) * std::move(collected);
  return Simplified(std::move(collected));
}

// 12 x y x -> 2^2 3 x^2 y
OwnedTerm CollectProduct(OwnedTerm product) {
  const auto [common, rest] = ExtractCommonFactors(NewUnaryTerm(Kind::Sum, product.release()));
  Terms factors = TakeChildren(common);
  if (!IsOneTerm(Child(rest, 0))) Append(factors, Operands(Kind::Product, Take(rest, 0)));
  return Joined(Kind::Product, std::move(factors));
}

OwnedTerm ExpandSmallPower(OwnedTerm power) {
  Term base = Child(power, 0);
  Term e = Child(power, 1);

  // b^3 -> b b b,  b^-2 -> b^-1 b^-1
  if (IsIntegerTerm(WithoutSign(e))) {
    const int n = TermToInteger(e);
    if (std::abs(n) > kMaxWrittenPower) return power;
    Terms factors(std::abs(n));
    for (OwnedTerm& factor : factors) factor = Pow(Copy(base), n < 0 ? -1 : 1);
    return Joined(Kind::Product, std::move(factors));
  }
  if (TermClass(e) > NameClass::Variable || !CountsAsPositive(base)) return power;

  // b^(x + y) -> b^x b^y
  if (Is(e, Kind::Sum)) {
    Terms factors = TakeChildren(e);
    for (OwnedTerm& factor : factors) factor = Pow(Copy(base), std::move(factor));
    return Joined(Kind::Product, std::move(factors));
  }
  // b^(x y) -> (b^x)^y    x real
  if (!Is(e, Kind::Product) || ChildCount(e) == 0) return power;
  const auto isComplex = [](Term factor) { return Contains(factor, IsImaginaryUnit); };
  if (std::ranges::any_of(Children(e).first(ChildCount(e) - 1), isComplex)) return power;
  OwnedTerm nested = Take(power, 0);
  for (OwnedTerm& factor : TakeChildren(e)) nested = Pow(std::move(nested), std::move(factor));
  return nested;
}

// (integral of f dx) | x=a, x=b -> the integral of f dx from a to b
OwnedTerm EvaluateAtToIntegral(OwnedTerm term) {
  Term variable = EvaluateAtVariable(term);
  Term integral = Child(term, 0);
  if (!variable || !Is(integral, Kind::Integral) || ChildCount(integral) != 1) return term;
  Term integrationVariable = FindDifferentialVariable(Child(integral, 0));
  if (!integrationVariable || !TermsEqual(integrationVariable, variable)) return term;
  for (Term equation : Children(term).subspan(1)) AppendChild(integral, DetachChild(equation, 1));
  return Take(term, 0);
}

constexpr auto kRewriteKindTable = KindTable<Rule>(Unchanged)
                                       .with({Kind::Sum, Kind::Negation, Kind::Matrix}, CollectSum)
                                       .with({Kind::Product, Kind::Quotient}, CollectProduct)
                                       .with(Kind::Power, ExpandSmallPower)
                                       .with(Kind::EvaluateAt, EvaluateAtToIntegral);

}  // namespace

Term CollectStep(Term term) {
  OwnedTerm owned(term);
  if (ApplyRules(owned, RuleSet::ExpandQuietly)) return owned.release();
  return kRewriteKindTable[KindOf(term)](std::move(owned)).release();
}
