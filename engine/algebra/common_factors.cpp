#include "engine/algebra/common_factors.h"

#include <algorithm>
#include <cmath>

#include "engine/algebra/factor.h"
#include "engine/algebra/formula.h"
#include "engine/algebra/like_terms.h"
#include "engine/algebra/order.h"
#include "engine/algebra/rule_conditions.h"
#include "engine/names/term_class.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"

using namespace formula;

namespace {

constexpr std::size_t kMaxListedFactors = 50;

// Changes the numbers that stand as summands, factors, elements or bases of powers.
void ChangeNumbers(Term term, bool (*isNumber)(Term), Rule change) {
  CheckRecursionDepth(term);
  const bool isOpen = IsNaryTerm(term) || Is(term, Kind::Negation) || Is(term, Kind::Quotient) ||
                      Is(term, Kind::Matrix);
  const int count = isOpen ? ChildCount(term) : Is(term, Kind::Power) ? 1 : 0;
  for (int i = 0; i < count; ++i) {
    if (isNumber(Child(term, i)))
      Put(term, i, change(Take(term, i)));
    else
      ChangeNumbers(Child(term, i), isNumber, change);
  }
}

bool IsWholeNumber(Term term) {
  return Is(term, Kind::Integer) ||
         (Is(term, Kind::Real) && RealValue(term) == std::floor(RealValue(term)));
}

double ValueOfPower(Term power) {
  return std::pow(TermToDouble(Child(power, 0)), TermToDouble(Child(power, 1)));
}

bool IsPrimePower(Term term) {
  return Is(term, Kind::Power) && Is(Child(term, 0), Kind::Integer) &&
         Is(Child(term, 1), Kind::Integer) && ValueOfPower(term) <= kLargestFactoredReal;
}

void FactorNumbersToPrimes(Term sum) {
  ChangeNumbers(sum, IsWholeNumber, [](OwnedTerm n) { return Own(FactorTerm(n.release())); });
}

// Simplify leaves 2^16 a power, which was 65536 before it was taken apart.
void MultiplyOutPrimePowers(Term sum) {
  ChangeNumbers(sum, IsPrimePower, [](OwnedTerm power) { return Real(ValueOfPower(power)); });
}

struct ListedFactor {
  OwnedTerm term;
  Fraction exponent;
};
using FactorList = std::vector<ListedFactor>;

double ValueOf(Fraction f) { return static_cast<double>(f.numerator) / f.denominator; }

// The factors of one summand, each with its exponent.
class SummandFactors {
 public:
  explicit SummandFactors(Term summand) { collect(summand, {1, 1}); }

  FactorList list;
  bool isZero = false;

 private:
  void collect(Term term, Fraction e) {
    CheckRecursionDepth(term);
    switch (KindOf(term)) {
      case Kind::Parentheses: return collect(Child(term, 0), e);
      case Kind::SquareRoot: return collectRaised(term, e, Fraction{1, 2});
      case Kind::Power: return collectRaised(term, e, AsFraction(Child(term, 1)));
      case Kind::Product:
        for (Term factor : Children(term)) {
          if (TermClass(factor) > NameClass::Variable) break;
          collect(factor, e);
        }
        return;
      case Kind::Negation:
        collect(Child(term, 0), e);
        if (IsOdd(e.numerator)) record(Int(-1), {1, 1});
        return;
      case Kind::Quotient:
        collect(Child(term, 1), {-e.numerator, e.denominator});
        return collect(Child(term, 0), e);
      default: return record(term, e);
    }
  }

  void collectRaised(Term power, Fraction outer, std::optional<Fraction> own) {
    const auto whole = own ? MultiplyFractions(outer, *own) : std::nullopt;
    // A root does not let the sign out: sqrt(-x) has no factor sqrt(x).
    const bool opens =
        whole && whole->numerator != INT32_MIN &&
        ((own->denominator == 1 && outer.denominator == 1) || CountsAsPositive(Child(power, 0)));
    if (opens && !HidesSignOfDifference(power, outer))
      collect(Child(power, 0), *whole);
    else
      record(power, outer);
  }

  void record(Term factor, Fraction e) {
    isZero |= IsZeroTerm(factor) && e.numerator > 0;
    if (IsOneTerm(factor) || TermClass(factor) > NameClass::Variable) return;
    for (ListedFactor& listed : list) {
      const auto sum =
          TermsEqual(listed.term, factor) ? AddFractions(listed.exponent, e) : std::nullopt;
      if (!sum || sum->numerator == INT32_MIN) continue;
      listed.exponent = *sum;
      return;
    }
    if (list.size() < kMaxListedFactors) list.push_back({Copy(factor), e});
  }
};

// Every factor keeps its least exponent, which is 0 in a summand that lacks it.
void MergeTermFactors(FactorList& common, FactorList summand) {
  for (ListedFactor& listed : common) {
    const auto match = std::ranges::find_if(summand, [&](const ListedFactor& factor) {
      return TermsEqual(factor.term, listed.term) || SumsEqualTermwise(factor.term, listed.term);
    });
    const Fraction here = match == summand.end() ? Fraction{} : match->exponent;
    listed.exponent = std::ranges::min(listed.exponent, here, {}, ValueOf);
    if (match != summand.end()) summand.erase(match);
  }
  for (ListedFactor& factor : summand)
    if (factor.exponent.numerator < 0 && common.size() < kMaxListedFactors)
      common.push_back(std::move(factor));
  // Square roots are never taken out.
  for (ListedFactor& listed : common)
    if (listed.exponent == Fraction{1, 2}) listed.exponent = {};
}

bool CannotBeDividedOut(const ListedFactor& factor) {
  if (factor.exponent.numerator == 0) return true;
  const OwnedTerm divisor = SimplifiedTwice(Copy(factor.term));
  return IsZeroTerm(divisor) || LooksLikeZero(divisor) || Contains(divisor, IsInfinityTerm) ||
         Contains(divisor, IsPlaceholderTerm);
}

FactorList FactorsOfAllSummands(Term sum) {
  std::optional<FactorList> common;
  for (Term summand : Children(sum)) {
    SummandFactors factors(summand);
    if (factors.isZero) continue;
    if (common)
      MergeTermFactors(*common, std::move(factors.list));
    else
      common = std::move(factors.list);
  }
  if (!common) return {};
  std::erase_if(*common, CannotBeDividedOut);
  return std::move(*common);
}

// The product of the factors whose exponent has the sign, raised to its magnitude.
OwnedTerm ProductOfSide(const FactorList& factors, int sign) {
  Terms powers;
  for (const auto& [term, e] : factors)
    if (sign * e.numerator > 0)
      powers.push_back(Own(MakeRationalPower(CopyTerm(term), sign * e.numerator, e.denominator)));
  return NodeOf(Kind::Product, std::move(powers));
}

}  // namespace

// t1 + t2 + ... -> (P/Q) (t1 Q/P + t2 Q/P + ...)
CommonFactors ExtractCommonFactors(Term sum) {
  OwnedTerm remaining(sum);
  FactorNumbersToPrimes(sum);
  const FactorList factors = FactorsOfAllSummands(sum);
  OwnedTerm p = ProductOfSide(factors, 1);
  const OwnedTerm q = ProductOfSide(factors, -1);

  if (ChildCount(p) > 0 || ChildCount(q) > 0) {
    ChangeChildren(sum, [&](OwnedTerm t) {
      if (ChildCount(q) > 0) t = Copy(q) * std::move(t);
      if (ChildCount(p) > 0) t = std::move(t) / Copy(p);
      return SimplifiedTwice(std::move(t));
    });
  }
  MultiplyOutPrimePowers(sum);
  for (Term factor : Children(q)) AppendChild(p, MakeReciprocal(CopyTerm(factor)));
  return {std::move(p), std::move(remaining)};
}
