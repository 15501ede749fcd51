// Expand's rules for products and powers.
#include <algorithm>
#include <cmath>

#include "engine/algebra/expand_rules.h"
#include "engine/algebra/like_terms.h"
#include "engine/algebra/matrix_ops.h"
#include "engine/algebra/rule_conditions.h"
#include "engine/algebra/sign_class.h"
#include "engine/calculus/derivative.h"
#include "engine/names/dependence.h"
#include "engine/names/term_class.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/questions.h"

using namespace formula;

namespace {

// The exponents from which on a power is no longer written out.
constexpr int kFactorPowerLimit = 50;
// Holds for negative powers of a matrix and for powers of non-commuting products. Positive powers
// of a matrix go by kSumPowerLimit.
constexpr int kMatrixPowerLimit = 100;
constexpr int kSumPowerLimit = 200;
// For bases without variables: 2^9999 is still tried, 2^10000 stays a power.
constexpr int kConstantPowerLimit = 10000;

// Nested powers of short sums multiply their size at every level and would fill the memory.
constexpr std::size_t kMaxExpandedNodes = 32 * kMaxChildren;

// From this estimated size on, the user is asked first; UserDeclinesExpansion has the measure.
constexpr int kBigExpandSize = 76;
BigExpandAnswer gExpandAnswer = BigExpandAnswer::No;

void AppendCopies(Terms& terms, Term term, int count) {
  for (int i = 0; i < count; ++i) terms.push_back(Copy(term));
}

// ---- Products

// (a + b) (c + d) -> a c + a d + b c + b d
OwnedTerm DistributeOver(OwnedTerm left, OwnedTerm right) {
  // Counted here because both operands are moved from just below.
  const std::size_t leftNodes = NodeCount(left);
  const std::size_t rightNodes = NodeCount(right);
  const Terms lefts = Operands(Kind::Sum, std::move(left));
  const Terms rights = Operands(Kind::Sum, std::move(right));
  // Each left summand is copied once per right summand and the other way round. With 5 nodes in 2
  // summands and 7 nodes in 3, that makes 6 products and 5 * 3 + 7 * 2 = 29 nodes.
  if (lefts.size() * rights.size() > kMaxChildren ||
      leftNodes * rights.size() + rightNodes * lefts.size() > kMaxExpandedNodes)
    oRaiseError(Message::TooManyTerms);
  Terms products;
  for (Term q : lefts) {
    for (Term p : rights) {
      oPollUserBreak();
      // The left factor stays on the left, as the summands need not commute.
      products.push_back(Copy(q) * Copy(p));
    }
  }
  return Simplified(NodeOf(Kind::Sum, std::move(products)));
}

// q stands directly before p, and p is all that has been multiplied so far to its right. The order
// of the tests matters: sums are distributed before matrices and operators are looked at.
OwnedTerm MultiplyExpand(OwnedTerm q, OwnedTerm p) {
  if (Is(q, Kind::Sum) || Is(p, Kind::Sum)) return DistributeOver(std::move(q), std::move(p));
  if (Is(q, Kind::Matrix) || Is(p, Kind::Matrix))
    return Own(MultiplyTermsWithMatrices(q.release(), p.release()));
  // An operator that still waits for its operand takes p as that operand.
  if (AwaitsOperand(q))
    return Own(DifferentiateApplication((std::move(q) * std::move(p)).release()));

  // (a D) p -> a D(p)
  if (Is(q, Kind::Product) && Is(LastChild(q), Kind::Derivative) && AwaitsOperand(LastChild(q))) {
    // Only the derivative at the end acts on p; the factors before it stay outside.
    Put(q, ChildCount(q) - 1, Stabilized(Own(Differentiate(LastChild(q), p.release()))));
    return q;
  }
  // The summation takes p as its body. If it cannot be written out, p is still there for the plain
  // product below.
  if (Is(q, Kind::Summation))
    if (OwnedTerm written = ExpandOverIndex(p, q)) return written;
  return std::move(q) * std::move(p);
}

// An operator that is left at the end acts on the constant 1.
OwnedTerm DropPendingOperators(OwnedTerm term) {
  // The derivative of 1 is 0, so a waiting operator vanishes.
  if (AwaitsOperand(term)) return Int(0);
  if (Is(term, Kind::Sum) || Is(term, Kind::Negation)) {
    // Summands are treated one by one: D + a, acting on 1, gives 0 + a.
    ChangeChildren(term, DropPendingOperators);
  } else if (Is(term, Kind::Product) || Is(term, Kind::Quotient)) {
    // Just one operand can be left waiting for something on its right: the last factor of a
    // product or the numerator of a quotient.
    const int slot = Is(term, Kind::Product) ? ChildCount(term) - 1 : 0;
    Put(term, slot, DropPendingOperators(Take(term, slot)));
  }
  return term;
}

// |u|^n -> u^n    n even, u real
OwnedTerm WithoutIdleBars(OwnedTerm term) {
  if (!Is(term, Kind::Power) || !Is(Child(term, 0), Kind::AbsoluteValue)) return term;
  const Term u = Child(Child(term, 0), 0), n = Child(term, 1);
  const bool isEven = IsSignedIntegerTerm(n) && !IsOdd(TermToInteger(n));
  // The bars matter when u is not real: |i|^2 is 1, but i^2 is -1.
  if (isEven && TermClass(u) <= NameClass::Variable && !MayBeNonReal(u))
    Put(term, 0, Take(Child(term, 0), 0));
  return term;
}

// a b^3 -> a b b b
Terms ExpandIntegerPowers(Terms factors) {
  Terms written;
  for (OwnedTerm& factor : factors) {
    factor = WithoutIdleBars(std::move(factor));
    const bool whole = Is(factor, Kind::Power) && IsIntegerTerm(Child(factor, 1));
    // A factor that is no integer power gets the limit as its n and so falls through to the last
    // branch, which keeps it whole. b^49 is written out, b^50 stays.
    const int n = whole ? TermToInteger(Child(factor, 1)) : kFactorPowerLimit;
    if (n == 0)
      written.push_back(Int(1));  // an operator before it keeps something to act on
    else if (n < kFactorPowerLimit)
      AppendCopies(written, Child(factor, 0), n);
    else
      written.push_back(std::move(factor));
  }
  return written;
}

OwnedTerm MultiplyFromTheRight(Terms factors) {
  if (factors.empty()) return Int(1);
  // Runs from the last factor to the first, so the last ones draw on the allowance of steps before
  // the others.
  for (auto factor = factors.rbegin(); factor != factors.rend(); ++factor)
    *factor = SimplifiedIfAuto(ExpandedAsChild(std::move(*factor)));
  // The factors are lent as plain pointers and remain owned here. When no sum comes back, they are
  // multiplied one after another below.
  if (gRepeatSimplify && factors.size() > 2)
    if (OwnedTerm sum = ProductOfPolynomials(std::vector<Term>(factors.begin(), factors.end())))
      return Simplified(std::move(sum));

  const auto takeLast = [&] {
    OwnedTerm factor = std::move(factors.back());
    factors.pop_back();
    return factor;
  };
  // Works from right to left because an operator acts on everything after it: a D f g becomes f g,
  // then D(f g), then a D(f g).
  OwnedTerm product = takeLast();
  while (!factors.empty()) {
    OwnedTerm factor = takeLast();
    product = SimplifiedIfAuto(MultiplyExpand(std::move(factor), std::move(product)));
  }
  return product;
}

// Opens nested products at any depth. The list points into the term and owns nothing, so it is out
// of date once the term is changed.
void CollectFactors(Term term, std::vector<Term>& factors) {
  if (!Is(term, Kind::Product)) return factors.push_back(term);
  for (Term factor : Children(term)) CollectFactors(factor, factors);
}

// The sums u and v of a/(u v^2), as u and v^2.
void CollectDivisors(Term term, std::vector<Term>& divisors) {
  term = WithoutSign(term);
  if (Is(term, Kind::Product))
    for (Term part : Children(term)) CollectDivisors(part, divisors);
  if (!Is(term, Kind::Quotient)) return;
  CollectFactors(Child(term, 1), divisors);
  // Of a/(2 x (x + 1)^2) only (x + 1)^2 is left. Entries from earlier calls have passed the same
  // test and stay.
  std::erase_if(divisors, [](Term u) { return !Is(BaseOfWholePower(u), Kind::Sum); });
}

// Compares bases and ignores exponents: (x + 1)^2 and (x + 1)^5 match.
bool HaveOneBase(Term u, Term v) { return TermsEqual(BaseOfWholePower(u), BaseOfWholePower(v)); }

// (a/w) u -> (a/(u v)) u,  (a/u) w -> (a/u) u v    w = u v
bool SplitByDivisor(Term product) {
  // Makes at most one split per call. The replacement invalidates the collected pointers, so both
  // lists are built anew each time.
  std::vector<Term> factors, divisors;
  CollectFactors(product, factors);
  for (Term factor : factors) {
    // A sum is searched summand by summand, so the divisor in (a/w + b) u is found as well.
    const auto summands = Is(factor, Kind::Sum) ? Children(factor) : std::span(&factor, 1);
    for (Term summand : summands) CollectDivisors(summand, divisors);
  }
  const auto isSplit = [](Term w, Term u) {
    // With w = x^2 - 1 and u = x + 1, the exact quotient is v = x - 1, and w is replaced in place
    // by (x + 1) (x - 1). A remainder means no split.
    OwnedTerm v = Is(u, Kind::Sum) ? ExactQuotient(w, u) : OwnedTerm();
    if (!v) return false;
    ReplaceTermInParent(w, (Copy(u) * std::move(v)).release());
    return true;
  };
  return std::ranges::any_of(divisors, [&](Term divisor) {
    // A divisor that already shares its base with a factor can cancel as it is and needs no split.
    // For the others, either side may be the one that divides the other.
    return std::ranges::none_of(factors, [=](Term u) { return HaveOneBase(u, divisor); }) &&
           std::ranges::any_of(factors, [&](Term factor) {
             return isSplit(divisor, factor) || isSplit(factor, divisor);
           });
  });
}

// (a/u) u v -> a v,  (a/u + b) u v -> a v + b u v
OwnedTerm WithoutOwnDenominators(OwnedTerm product) {
  // Cancelling moves factors past each other, which is allowed for commuting scalars only.
  if (TermClass(product) > NameClass::Variable) return product;
  // One split can make another possible, so the search is repeated; this bound ends it in any
  // case.
  constexpr int kMostSplits = 20;
  int splits = 0;
  while (splits < kMostSplits && SplitByDivisor(product)) ++splits;
  // Collected after the splitting, since a split replaces nodes and adds factors.
  std::vector<Term> factors;
  CollectFactors(product, factors);
  const auto cancels = [&](Term term) {
    std::vector<Term> divisors;
    CollectDivisors(term, divisors);
    return std::ranges::any_of(divisors, [&](Term u) {
      return std::ranges::any_of(factors, [=](Term v) { return HaveOneBase(u, v); });
    });
  };
  // Here a factor is itself a fraction with a matching divisor, and Simplify can cancel it without
  // multiplying out.
  if (std::ranges::any_of(factors, cancels)) return Simplified(std::move(product));
  const auto sum = std::ranges::find_if(factors, [&](Term factor) {
    return Is(factor, Kind::Sum) && std::ranges::any_of(Children(factor), cancels);
  });
  // No denominator meets its own factor, so the product goes on unchanged.
  if (sum == factors.end()) return product;

  Terms products;
  for (Term summand : Children(*sum)) {
    Terms row;
    // Compares pointers, not terms: just the chosen sum gives way to its summand, and an equal sum
    // elsewhere stays a factor. (1/(x + 1) + 2) (x + 1) gives the rows (1/(x + 1)) (x + 1) and 2
    // (x + 1), simplified to 1 and 2 (x + 1).
    for (Term factor : factors) row.push_back(Copy(factor == *sum ? summand : factor));
    products.push_back(Simplified(NodeOf(Kind::Product, std::move(row))));
  }
  return NodeOf(Kind::Sum, std::move(products));
}

// ---- Powers

// (-a b)^e -> (-1)^e a^e b^e; from an operator on, the factors stay together
OwnedTerm ExpandPowerOfProduct(OwnedTerm base, Term e) {
  Terms powers;
  if (Is(base, Kind::Negation)) {
    powers.push_back(Pow(Int(-1), Copy(e)));
    base = Take(base, 0);
  }
  const auto raise = [&](OwnedTerm x) { powers.push_back(Pow(std::move(x), Copy(e))); };
  // One factor is always left in the base, so the code below has something to raise.
  while (Is(base, Kind::Product) && ChildCount(base) > 1 &&
         TermClass(Child(base, 0)) <= NameClass::Variable)
    raise(Own(RemoveChild(base, 0)));
  base = Unwrapped(std::move(base));
  // What is still a product now is raised as one. It joins the list after the loop and is
  // therefore not expanded in this step.
  const bool endsInGroup = Is(base, Kind::Product);
  if (!endsInGroup) raise(std::move(base));

  for (OwnedTerm& power : powers) power = ExpandedAsChild(std::move(power));
  if (endsInGroup) raise(std::move(base));
  // (3 (x - 1))^2 has become 9 (x^2 - 2 x + 1), which is not the end.
  const auto isSum = [](Term power) { return Is(power, Kind::Sum); };
  // Merges the last two powers until no sum is left or a single term remains: 9 and x^2 - 2 x + 1
  // become 9 x^2 - 18 x + 9.
  while (powers.size() > 1 && std::ranges::any_of(powers, isSum)) {
    OwnedTerm last = std::move(powers.back());
    powers.pop_back();
    powers.back() = MultiplyExpand(std::move(powers.back()), std::move(last));
  }
  return Joined(Kind::Product, std::move(powers));
}

// (A B)^2 -> A B A B,  (A B)^-2 -> B^-1 A^-1 B^-1 A^-1,  (-A)^-n -> (-1)^n A^-n
OwnedTerm ExpandNonCommutingPower(OwnedTerm base, int n) {
  // Expects n other than 0; ExpandPowerOfFactors keeps the powers 0 and 1 away.
  Terms powers;
  if (n > 0) {
    AppendCopies(powers, base, n);
    return Joined(Kind::Product, std::move(powers));
  }
  const bool negated = Is(base, Kind::Negation);
  const Terms factors = Operands(Kind::Product, negated ? Take(base, 0) : std::move(base));
  for (int repetition = 0; repetition < -n; ++repetition)
    for (Term factor : factors) powers.push_back(Pow(Copy(factor), -1));
  // Inverting a product turns its order round. For (A B)^-2 the list reads A^-1 B^-1 A^-1 B^-1
  // before and B^-1 A^-1 B^-1 A^-1 after.
  std::ranges::reverse(powers);
  // The sign was taken off the base above and survives for odd n only.
  return NegatedIf(negated && IsOdd(n), Joined(Kind::Product, std::move(powers)));
}

// Null when the value leaves the range of the reals.
OwnedTerm PowerOfNumber(const Coefficient& base, int n) {
  // Multiplies n times, starting from 1, and gives up at the first product that does not fit: for
  // 2/3 and n = 3 it passes 2/3 and 4/9 and ends at 8/27.
  Coefficient power(Fraction{1, 1});
  for (int i = 0; i < n; ++i)
    if (!power.multiply(base)) return {};
  return power.term();
}

bool UserDeclinesExpansion(Term power, int n) {
  Term base = Child(power, 0);
  const std::int64_t width = ChildCount(base);
  // A sum counts with the square of its width. Three summands to the 8th give 9 * 8 = 72 and pass
  // unasked; to the 9th they give 81 and reach the limit of 76. A 3 by 3 matrix counts its 9
  // elements once. An atom has width 0 and is not asked about.
  const std::int64_t size = (Is(base, Kind::Sum) ? width * width : width) * n;
  return size >= kBigExpandSize &&
         AskBigExpand(power, gExpandAnswer, false) != BigExpandAnswer::Yes;
}

// b^n -> b b ... b, multiplied out; null when it is to stay a power
OwnedTerm ExpandRepeatedProduct(Term power, int n) {
  // Declining gives null, which leaves the power standing in the callers.
  if (UserDeclinesExpansion(power, n)) return {};
  Term base = Child(power, 0);
  if (const auto number = Coefficient::of(base)) return PowerOfNumber(*number, n);
  // If the direct formula yields nothing, the copies are multiplied out below.
  if (Is(base, Kind::Sum))
    if (OwnedTerm sum = MultinomialExpansion(base, n)) return Simplified(std::move(sum));
  Terms factors;
  AppendCopies(factors, base, n);
  OwnedTerm product = NodeOf(Kind::Product, std::move(factors));
  // An atom has nothing to multiply out, so simplifying is enough.
  return IsAtomTerm(base) ? SimplifiedIfAuto(std::move(product))
                          : ExpandProduct(std::move(product));
}

// Null when the power stays.
OwnedTerm ExpandWholePower(Term power, int n) {
  Term base = Child(power, 0);
  const bool isMatrix = Is(base, Kind::Matrix) && ChildCount(base) >= 2;
  const bool isSum = Is(base, Kind::Sum) && ChildCount(base) >= 2;

  // A^-n -> the inverse of A^n
  if (n < 0) {
    // Negative powers are handled for matrices alone; (a + b)^-2 stays as it is.
    if (!isMatrix || -n >= kMatrixPowerLimit) return {};
    if (const MatrixDims dims = GetMatrixDims(base); dims.rows != dims.columns)
      RaiseErrorAtTerm(Message::MatrixNotSquare, base);
    OwnedTerm product = ExpandRepeatedProduct(power, -n);
    // Anything but a matrix cannot be inverted here, and A^-n stays.
    return Is(product, Kind::Matrix) ? Own(MatrixInverse(product.release())) : OwnedTerm();
  }
  if (isSum || isMatrix) {
    // A^0 becomes the number 1, while (a + b)^0 fails the test n > 0 below and stays.
    if (n == 0 && isMatrix) return Int(1);
    return n > 0 && n < kSumPowerLimit ? ExpandRepeatedProduct(power, n) : OwnedTerm();
  }
  // Other bases are written out only when free of variables: 2^3 becomes 8, x^3 stays.
  if (n >= kConstantPowerLimit || !IsFreeOfVariables(base)) return {};
  return n == 0 ? Int(1) : ExpandRepeatedProduct(power, n);
}

OwnedTerm WithOperandsExpanded(OwnedTerm power) {
  // The exponent comes first and so has the first claim on the remaining steps.
  for (const int slot : {1, 0}) Put(power, slot, ExpandedAsChild(Take(power, slot)));
  return power;
}

OwnedTerm ExpandPowerOfFactors(OwnedTerm power) {
  // The exponent still belongs to `power`, which must outlive the calls below that use it after
  // the base is taken out.
  Term e = Child(power, 1);
  const NameClass baseClass = TermClass(Child(power, 0));
  if (baseClass <= NameClass::Variable) return ExpandPowerOfProduct(Take(power, 0), e);
  // The value 0 stands for every case without a usable exponent, and the next test then leaves the
  // factors together. An exponent of -1 passes: (A B)^-1 becomes B^-1 A^-1.
  const int n = baseClass == NameClass::Matrix && IsSignedIntegerTerm(e) ? TermToInteger(e) : 0;
  if (n == 0 || n == 1 || std::abs(n) >= kMatrixPowerLimit)
    return WithOperandsExpanded(std::move(power));
  return ExpandNonCommutingPower(Take(power, 0), n);
}

}  // namespace

OwnedTerm ExpandProduct(OwnedTerm product) {
  // A summation in front takes all the other factors as its body.
  if (ChildCount(product) >= 2 && Is(Child(product, 0), Kind::Summation)) {
    OwnedTerm body = Joined(Kind::Product, TakeChildren(product, 1));
    if (OwnedTerm written = ExpandOverIndex(body, Child(product, 0))) return written;
    // The summation could not be written out, so the product is put together again and goes
    // through the ordinary rules.
    product = Take(product, 0) * std::move(body);
  }
  product = WithoutOwnDenominators(std::move(product));
  // Cancelling may have left a sum or a single term, which is expanded by the rule for its new
  // kind.
  if (!Is(product, Kind::Product)) return SimplifiedIfAuto(ExpandedAsChild(std::move(product)));
  const bool wasOperator = TermClass(product) == NameClass::Operator;
  product = MultiplyFromTheRight(ExpandIntegerPowers(TakeChildren(product)));
  // A product that was an operator from the start may remain one. If it has only now become one,
  // an operator at its end found nothing to act on.
  if (!wasOperator && TermClass(product) == NameClass::Operator)
    product = DropPendingOperators(std::move(product));
  return SimplifiedIfAuto(std::move(product));
}

OwnedTerm ExpandPower(OwnedTerm power) {
  power = WithoutIdleBars(std::move(power));
  Term base = Child(power, 0);
  Term e = Child(power, 1);
  // Integer exponents go on to the splitting rules directly; any other has to pass both tests,
  // because (u v)^e = u^e v^e does not hold for all u and v.
  if (!IsSignedIntegerTerm(e) && (!SplitsUnderRoot(base) || !ExponentCommutes(e, base)))
    return WithOperandsExpanded(std::move(power));
  // -1 is excepted because ExpandPowerOfProduct itself makes powers of -1 and expands them;
  // without this they would come back here again and again.
  if (Is(base, Kind::Product) || (Is(base, Kind::Negation) && !IsMinusOneTerm(base)))
    return ExpandPowerOfFactors(std::move(power));

  // (u/w)^e -> u^e / w^e    u and w commute
  if (Is(base, Kind::Quotient) && TermsCommute(Child(base, 0), Child(base, 1))) {
    ChangeChildren(base,
                   [&](OwnedTerm side) { return ExpandedAsChild(Pow(std::move(side), Copy(e))); });
    // ((x + 1)/2)^2 has become (x^2 + 2 x + 1)/4 by now; such a sum over a number goes on to the
    // rule for quotients, other results are returned as they are.
    const bool isSumOverNumber = Is(Child(base, 0), Kind::Sum) && IsPlainNumber(Child(base, 1));
    return isSumOverNumber ? ExpandedAsChild(Take(power, 0)) : Take(power, 0);
  }

  power = WithOperandsExpanded(std::move(power));
  // Read from the power again, since both operands were replaced and `base` and `e` no longer
  // hold.
  if (!IsSignedIntegerTerm(Child(power, 1))) return power;
  OwnedTerm written = ExpandWholePower(power, TermToInteger(Child(power, 1)));
  return written ? std::move(written) : std::move(power);
}
