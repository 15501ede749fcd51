#include "engine/calculus/derivative.h"

#include <algorithm>

#include "engine/algebra/expand_rules.h"
#include "engine/algebra/formula.h"
#include "engine/algebra/sign_class.h"
#include "engine/calculus/slope.h"
#include "engine/calculus/variables.h"
#include "engine/names/binding.h"
#include "engine/names/declarations.h"
#include "engine/names/dependence.h"
#include "engine/names/differential.h"
#include "engine/names/motion.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"

namespace {

using namespace formula;

// A rule borrows the operator d and owns the operand u.
using DerivativeRule = OwnedTerm (*)(Term d, OwnedTerm u);

OwnedTerm D(Term d, Term lent) { return Own(Differentiate(d, CopyTerm(lent))); }
OwnedTerm Ln(Term lent) { return Own(MakePredefinedCall(Predefined::Ln, CopyTerm(lent))); }
OwnedTerm Half() { return Rational({1, 2}); }

OwnedTerm Times(OwnedTerm a, OwnedTerm b, OwnedTerm c) {
  return Own(MakeProduct3(a.release(), b.release(), c.release()));
}

// The sum of the parts that there are.
OwnedTerm SumOfParts(OwnedTerm a, OwnedTerm b) {
  if (a && b) return std::move(a) + std::move(b);
  return a ? std::move(a) : b ? std::move(b) : Int(0);
}

// Only d x = 0 makes that vanish.
bool IsDifferentialOfVariable(Term product) {
  Term x = LastChild(product);
  return IsDifferentialProduct(product) && TermClass(x) == NameClass::Variable &&
         FindVarRecord(x) && !NameIncrementIsZero(x);
}

// x of d/dx; null for the differential.
Term VariableOf(Term d) { return Is(d, Kind::Derivative) ? Child(d, 0) : nullptr; }

// A declared constant moves with x, too, where it is defined as x^2.
bool StandsStill(Term u, Term d) {
  Term x = VariableOf(d);
  return IsFreeOfVariables(u) && (!x || IsFreeOf(u, x));
}

OwnedTerm Deferred(Term d, OwnedTerm u) { return Copy(d) * std::move(u); }
OwnedTerm Zero(Term, OwnedTerm) { return Int(0); }
OwnedTerm Itself(Term, OwnedTerm u) { return u; }
OwnedTerm DifferentiateParentheses(Term d, OwnedTerm u) { return Deferred(d, Take(u, 0)); }

// D(a + b) -> D a + D b        D(-a) -> -(D a)
OwnedTerm DifferentiateChildren(Term d, OwnedTerm u) {
  MapChildren(u, [&](Term child) { return Differentiate(d, child); });
  return u;
}

// D f, in the reach of an operator whose variable stands still
OwnedTerm DUnder(Term op, Term d, OwnedTerm f) {
  return WithBoundStill(std::move(f), BoundVariableOf(op),
                        [&](OwnedTerm held) { return Own(Differentiate(d, held.release())); });
}

// D(a b L f) -> (D a) b L f + a (D b) L f + a b D(L f)    D does not pass the operator L
// D(a S f) -> (D a) S f + a S D f                         but it does pass a sum
OwnedTerm DifferentiateProduct(Term d, OwnedTerm u) {
  Terms summands;
  for (int i = 0; i < ChildCount(u); ++i) {
    Term factor = Child(u, i);
    if (Is(factor, Kind::Summation)) {
      OwnedTerm f = Joined(Kind::Product, TakeChildren(u, i + 1));
      RemoveChildRange(u, i + 1, ChildCount(u));
      AppendChild(u, DUnder(factor, d, std::move(f)).release());
      summands.push_back(std::move(u));
      break;
    }
    if (TermClass(factor) < NameClass::Operator || ContainsSummation(factor)) {
      Put(summands.emplace_back(Copy(u)), i, D(d, factor));
      continue;
    }
    OwnedTerm rest = Simplified(Own(CopyChildRange(u, i, ChildCount(u))));
    RemoveChildRange(u, i + 1, ChildCount(u));
    Put(u, i, Deferred(d, std::move(rest)));
    summands.push_back(Unwrapped(std::move(u)));
    break;
  }
  return Joined(Kind::Sum, std::move(summands));
}

struct WholePower {
  Term base;
  std::int32_t exponent;
};

// A denominator a^m b^n as its powers.
std::vector<WholePower> PowersIn(Term q) {
  std::vector<WholePower> powers;
  for (Term factor : Is(q, Kind::Product) ? Children(q) : std::span<const Term>(&q, 1)) {
    const bool isPower = Is(factor, Kind::Power) && Is(Child(factor, 1), Kind::Integer);
    powers.push_back(isPower ? WholePower{Child(factor, 0), IntegerValue(Child(factor, 1))}
                             : WholePower{factor, 1});
  }
  return powers;
}

// D(p/(a^m b^n)) -> (-(p (m b D a + n a D b)) + a b D p) / (a^(m+1) b^(n+1))
OwnedTerm DifferentiateOverPowers(Term d, Term p, std::span<const WholePower> powers) {
  Terms slopes, bases, below;
  for (const WholePower& power : powers) {
    Terms factors;
    factors.push_back(Int(power.exponent));
    for (const WholePower& other : powers)
      factors.push_back(&other == &power ? D(d, other.base) : Copy(other.base));
    slopes.push_back(Joined(Kind::Product, std::move(factors)));
    bases.push_back(Copy(power.base));
    below.push_back(Pow(Copy(power.base), power.exponent + 1));
  }
  OwnedTerm above = Simplified(-(Copy(p) * Joined(Kind::Sum, std::move(slopes))) +
                               Joined(Kind::Product, std::move(bases)) * D(d, p));
  return Simplified(ShorterPolynomial(std::move(above)) / Joined(Kind::Product, std::move(below)));
}

// D(p/q) -> (-(p D q) + q D p) / q^2
OwnedTerm DifferentiateQuotient(Term d, OwnedTerm u) {
  Term p = Child(u, 0), q = Child(u, 1);
  // The square of a power would be squared again by the next derivative, and so on.
  const std::vector<WholePower> powers = PowersIn(q);
  const auto isHigher = [](const WholePower& power) { return power.exponent > 1; };
  if (std::ranges::any_of(powers, isHigher)) return DifferentiateOverPowers(d, p, powers);
  return Simplified((-(Copy(p) * D(d, q)) + Copy(q) * D(d, p)) / Pow(Copy(q), 2));
}

// What the base contributes to D(q^p); null when there is no rule for it.
OwnedTerm BasePartOfPower(Term d, Term q, Term p) {
  // D(q^p) -> p q^(p-1) D q    q a scalar
  if (TermClass(q) <= NameClass::Variable)
    return Times(Copy(p), Pow(Copy(q), Copy(p) - Int(1)), D(d, q));
  // D(D^p) -> D^(p+1)
  if (TermsEqual(q, d)) return Pow(Copy(q), Copy(p) + Int(1));
  if (!Is(p, Kind::Integer)) return {};
  if (IntegerValue(p) == 0) return Int(0);

  // D(q^n) -> (D q) r + q D r    r = q^(n-1)
  const OwnedTerm r = Simplified(Pow(Copy(q), IntegerValue(p) - 1));
  return Deferred(d, Copy(q)) * Copy(r) + Times(Copy(q), Copy(d), Copy(r));
}

OwnedTerm DifferentiatePower(Term d, OwnedTerm u) {
  Term q = Child(u, 0), p = Child(u, 1);
  OwnedTerm basePart, exponentPart;
  if (!StandsStill(q, d) || TermsEqual(q, d)) {
    basePart = BasePartOfPower(d, q, p);
    if (!basePart) return Deferred(d, std::move(u));
  }
  // D(q^p) -> q^p ln q D p    q held still
  if (!StandsStill(p, d))
    exponentPart = Is(q, Predefined::E) ? Copy(u) * D(d, p) : Times(Copy(u), Ln(q), D(d, p));
  return SumOfParts(std::move(basePart), std::move(exponentPart));
}

// D sqrt(a) -> (1/2) (D a / sqrt(a))
OwnedTerm DifferentiateSquareRoot(Term d, OwnedTerm u) {
  return Half() * (D(d, Child(u, 0)) / Copy(u));
}

// D root(a, n) -> D(a^(1/n))
OwnedTerm DifferentiateRoot(Term d, OwnedTerm u) {
  return DifferentiatePower(d, Pow(Take(u, 0), Int(1) / Take(u, 1)));
}

// D log_b(a) -> D a / (a ln b) - log_b(a) D b / (b ln b)
OwnedTerm DifferentiateLogWithBase(Term d, Term u) {
  Term b = Child(Child(u, 0), 1), a = Child(u, 1);
  OwnedTerm argumentPart, basePart;
  if (!StandsStill(a, d)) argumentPart = D(d, a) / (Copy(a) * Ln(b));
  if (!StandsStill(b, d)) basePart = -(Copy(u) * D(d, b) / (Copy(b) * Ln(b)));
  return SumOfParts(std::move(argumentPart), std::move(basePart));
}

// D Z_k(a) -> (1/2) (Z_(k-1)(a) -+ Z_(k+1)(a)) D a    minus for J and Y; K negates the whole
OwnedTerm DifferentiateBessel(Term d, Term u, Predefined function) {
  const auto ofOrder = [&](int step) {
    OwnedTerm neighbour = Copy(u);
    Put(Child(neighbour, 0), 1, Copy(Child(Child(u, 0), 1)) + Int(step));
    return neighbour;
  };
  const bool ordinary = function == Predefined::BesselJ || function == Predefined::BesselY;
  return NegatedIf(function == Predefined::BesselK,
                   Times(Half(), ofOrder(-1) + NegatedIf(ordinary, ofOrder(1)), D(d, Child(u, 1))));
}

OwnedTerm DifferentiateFunctionCall(Term d, OwnedTerm u) {
  Term function = Child(u, 0);
  const bool subscripted = Is(function, Kind::Subscript);
  NormalizeNameOrNumeral(subscripted ? Child(function, 0) : function);
  const Predefined number = PredefinedNumberOfFunction(function);
  if (!subscripted && number != Predefined::None && !Is(Child(u, 1), Kind::Matrix))
    return Own(DifferentiatePredefinedCall(CopyTerm(d), u.release(), number));
  if (subscripted && IsLogarithm(number)) return DifferentiateLogWithBase(d, u);
  if (subscripted && number >= Predefined::BesselJ && number <= Predefined::BesselK &&
      IsFreeOf(Child(function, 1), VariableOf(d)))
    return DifferentiateBessel(d, u, number);

  // D f(a) -> D(a^2 + 1)    f(?x) = ?x^2 + 1, unless that leads back to f
  const auto isOwnCall = [](Term term) {
    return Is(term, Kind::Application) && FindVarRecord(Child(term, 0)) &&
           ValueInSight(Child(term, 0));
  };
  if (OwnedTerm opened = isOwnCall(u) ? WithCallsOpened(Copy(u)) : OwnedTerm();
      opened && !Contains(opened, isOwnCall))
    return D(d, opened);
  return Deferred(d, std::move(u));
}

// dx/dx -> 1        dy/dx -> 0, y independent of x        D c -> 0
OwnedTerm DifferentiateVariable(Term d, OwnedTerm u) {
  if (Term x = VariableOf(d)) {
    const bool named = IsVariableTerm(x) || Is(x, Kind::Wildcard);
    if (!named || TermClass(x) != NameClass::Variable)
      RaiseErrorAtTerm(Message::BadDerivativeVariable, d);
    if (TermsEqual(u, x)) return Int(1);
    if (IsFoundForOne(x, u)) return Deferred(d, std::move(u));
    if (AreIndependent(u, x)) return Int(0);
  }
  return StandsStill(u, d) ? Int(0) : Deferred(d, std::move(u));
}

OwnedTerm DifferentiateName(Term d, OwnedTerm u) {
  return IsVariableTerm(u) ? DifferentiateVariable(d, std::move(u)) : Deferred(d, std::move(u));
}

// D(a_k) -> (D a)_k    a a list, k free of the variable
OwnedTerm DifferentiateSubscript(Term d, OwnedTerm u) {
  if (IsVariableTerm(u)) return DifferentiateVariable(d, std::move(u));
  if (StandsStill(u, d)) return Int(0);
  if (TermClass(Child(u, 0)) < NameClass::Matrix || !IsFreeOf(Child(u, 1), VariableOf(d)))
    return Deferred(d, std::move(u));
  Put(u, 0, D(d, Child(u, 0)));
  return u;
}

// D|a| -> D a where a > 0, -(D a) where a < 0    a a real scalar
OwnedTerm DifferentiateAbsoluteValue(Term d, OwnedTerm u) {
  if (TermClass(Child(u, 0)) == NameClass::Matrix || MayBeNonReal(Child(u, 0)))
    return Deferred(d, std::move(u));
  const OwnedTerm da = Simplified(D(d, Child(u, 0)));
  if (IsZeroTerm(da)) return Int(0);
  const auto where = [&](Kind relation) {
    return Binary(relation, Copy(Child(u, 0)), Int(0)).release();
  };
  // With bars within bars, D a stands in front, or it would double at every level.
  if (Contains(da, [](Term part) { return Is(part, Kind::Conditional); }))
    return Copy(da) * Own(MakeConditional2(NewOneTerm(), where(Kind::Greater), NewMinusOneTerm(),
                                           where(Kind::Less)));
  return Simplified(Own(MakeConditional2(CopyTerm(da), where(Kind::Greater),
                                         MakeNegation(CopyTerm(da)), where(Kind::Less))));
}

// D of the integral of f d t from a to b -> f(b) D b - f(a) D a + the integral of (D f) d t
OwnedTerm DifferentiateBetweenLimits(Term d, OwnedTerm integral) {
  Term x = VariableOf(d), t = FindDifferentialVariable(Child(integral, 0));
  OwnedTerm f = FactorsBeforeDifferential(Child(integral, 0));
  if (!f || !FindVarRecord(x) || TermClass(f) > NameClass::Variable)
    return Deferred(d, std::move(integral));
  f = WithCallsOpened(WithDefinitionsOpened(Unwrapped(std::move(f)), t));
  if (FindOperatorOver(t, f)) return Deferred(d, std::move(integral));

  const auto atLimit = [&](int i) {
    Term limit = Child(integral, i);
    if (Is(limit, Kind::Equal)) limit = Child(limit, 1);
    return StandsStill(limit, d) ? Int(0) : Substituted(f, t, limit) * D(d, limit);
  };
  OwnedTerm result = atLimit(2) - atLimit(1);
  f = WithDefinitionsOpened(std::move(f), x);
  if (TermsEqual(t, x) || !Occurs(x, f)) return result;
  // Up to infinity, that of sin(x t)/t would not converge any more.
  if (Contains(integral, IsInfinityTerm)) return Deferred(d, std::move(integral));
  f = WithOthersStill(std::move(f), x,
                      [&](OwnedTerm held) { return FullySimplified(Copy(d) * std::move(held)); });
  Put(integral, 0, Times(std::move(f), Named(Predefined::Differential), Copy(t)));
  return std::move(result) + std::move(integral);
}

// d Integral(f d x) -> f d x
OwnedTerm DifferentiateIntegral(Term d, OwnedTerm u) {
  if (Is(d, Kind::Derivative) && ChildCount(u) == 3)
    return DifferentiateBetweenLimits(d, std::move(u));
  return Is(d, Kind::Derivative) || ChildCount(u) > 2 ? Deferred(d, std::move(u)) : Take(u, 0);
}

// D Product(f) -> Product(f) Summation (D f / f)
OwnedTerm DifferentiateIndexedProduct(Term d, OwnedTerm u) {
  Term f = Child(u, 0);
  return Times(Copy(u), NodeOf(Kind::Summation, TakeChildren(Copy(u), 1)),
               DUnder(u, d, Copy(f)) / Copy(f));
}

OwnedTerm RefuseRelation(Term, OwnedTerm u) { RaiseErrorAtTerm(Message::CannotDifferentiate, u); }

constexpr auto kDerivativeKindTable = KindTable<DerivativeRule>(Deferred)
                                          .with({Kind::Sum, Kind::Negation}, DifferentiateChildren)
                                          .with(Kind::Parentheses, DifferentiateParentheses)
                                          .with(Kind::Product, DifferentiateProduct)
                                          .with(Kind::Quotient, DifferentiateQuotient)
                                          .with(Kind::Power, DifferentiatePower)
                                          .with(Kind::SquareRoot, DifferentiateSquareRoot)
                                          .with(Kind::Root, DifferentiateRoot)
                                          .with(Kind::Application, DifferentiateFunctionCall)
                                          .with({Kind::DeclaredName, Kind::Name}, DifferentiateName)
                                          .with(Kind::Wildcard, DifferentiateVariable)
                                          .with(Kind::Subscript, DifferentiateSubscript)
                                          .with(Kind::AbsoluteValue, DifferentiateAbsoluteValue)
                                          .with(Kind::Integral, DifferentiateIntegral)
                                          .with(Kind::IteratedProduct, DifferentiateIndexedProduct)
                                          .with(kNumberKinds, Zero)
                                          .with(Kind::Summation, Zero)
                                          .with(Kind::Placeholder, Itself)
                                          .with(kRelationKinds, RefuseRelation);

}  // namespace

Term Differentiate(Term derivativeOperator, Term operand) {
  OwnedTerm u(operand);
  CheckRecursionDepth(operand);
  return kDerivativeKindTable[KindOf(operand)](derivativeOperator, std::move(u)).release();
}

Term DifferentiateApplication(Term application) {
  OwnedTerm product(application);
  if (IsDifferentialOfVariable(product)) return product.release();
  const Term op = Child(product, 0);
  const auto derive = [=](OwnedTerm f) { return Own(Differentiate(op, f.release())); };
  OwnedTerm operand(DetachChild(product, 1));
  const bool letsStand = Is(op, Kind::Derivative) && IsPartial(op) && FindVarRecord(Child(op, 0));
  return (letsStand ? WithNamesBesideStill(std::move(operand), Child(op, 0), derive)
                    : derive(std::move(operand)))
      .release();
}
