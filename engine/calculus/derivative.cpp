#include "engine/calculus/derivative.h"

#include "engine/calculus/dependence.h"
#include "engine/terms/build.h"
#include "engine/terms/declarations.h"
#include "engine/terms/host.h"
#include "engine/terms/match.h"
#include "engine/terms/names.h"
#include "engine/terms/owned.h"
#include "engine/terms/simplify.h"
#include "engine/terms/special_names.h"
#include "engine/terms/term_class.h"

namespace {

// A rule borrows the operator d and owns the operand u. Whatever may raise is computed into an
// OwnedTerm before the result is put together.
using Rule = Term (*)(Term d, OwnedTerm u);

OwnedTerm DerivativeOfCopy(Term d, Term u) { return OwnedTerm(Differentiate(d, CopyTerm(u))); }
OwnedTerm LnOfCopy(Term u) { return OwnedTerm(MakePredefinedCall(Predefined::Ln, CopyTerm(u))); }
Term Half() { return MakeReciprocal(NewTwoTerm()); }
Term PlusInteger(Term u, int n) { return MakeSum(CopyTerm(u), NewIntegerTerm(n)); }

// The sum of the parts that there are.
Term SumOfParts(OwnedTerm a, OwnedTerm b) {
  if (a && b) return MakeSum(a.release(), b.release());
  return a ? a.release() : b ? b.release() : NewZeroTerm();
}

// x of d/dx; null for the differential.
Term VariableOf(Term d) { return Is(d, Kind::Derivative) ? Child(d, 0) : nullptr; }

Term Deferred(Term d, OwnedTerm u) { return MakeProduct(CopyTerm(d), u.release()); }
Term Zero(Term, OwnedTerm) { return NewZeroTerm(); }
Term Unchanged(Term, OwnedTerm u) { return u.release(); }

// D(a + b) -> D a + D b        D(-a) -> -(D a)
Term DifferentiateChildren(Term d, OwnedTerm u) {
  MapChildren(u, [&](Term child) { return Differentiate(d, child); });
  return u.release();
}

Term DifferentiateParentheses(Term d, OwnedTerm u) {
  return MakeProduct(CopyTerm(d), DetachChild(u, 0));
}

// D(a b L f) -> (D a) b L f + a (D b) L f + a b D(L f)    D does not pass the operator L
Term DifferentiateProduct(Term d, OwnedTerm u) {
  OwnedTerm sum(NewNaryTerm(Kind::Sum, 0));
  for (int i = 0; i < ChildCount(u); ++i) {
    Term factor = Child(u, i);
    if (TermClass(factor) < NameClass::Operator || ContainsSummation(factor)) {
      OwnedTerm derivative = DerivativeOfCopy(d, factor);
      AppendChild(sum, SetChild(CopyTerm(u), i, derivative.release()));
      continue;
    }
    Term rest = Deferred(d, OwnedTerm(SimplifyTermOnce(CopyChildRange(u, i, ChildCount(u)))));
    RemoveChildRange(u, i, ChildCount(u));
    AppendChild(u, rest);
    AppendChild(sum, UnwrapTrivialTerm(u.release()));
    break;
  }
  return UnwrapTrivialTerm(sum.release());
}

// D(p/q) -> (-(p D q) + q D p) / q^2
Term DifferentiateQuotient(Term d, OwnedTerm u) {
  Term p = Child(u, 0), q = Child(u, 1);
  OwnedTerm dp = DerivativeOfCopy(d, p), dq = DerivativeOfCopy(d, q);
  return SimplifyTermOnce(MakeQuotient(MakeSum(MakeNegation(MakeProduct(CopyTerm(p), dq.release())),
                                               MakeProduct(CopyTerm(q), dp.release())),
                                       MakeSquare(CopyTerm(q))));
}

// What the base contributes to D(q^p); null when there is no rule for it.
OwnedTerm BasePartOfPower(Term d, Term q, Term p) {
  // D(q^p) -> p q^(p-1) D q    q a scalar
  if (TermClass(q) <= NameClass::Variable) {
    OwnedTerm dq = DerivativeOfCopy(d, q);
    return OwnedTerm(
        MakeProduct3(CopyTerm(p), MakePower(CopyTerm(q), PlusInteger(p, -1)), dq.release()));
  }
  // D(D^p) -> D^(p+1)
  if (TermsEqual(q, d)) return OwnedTerm(MakePower(CopyTerm(q), PlusInteger(p, 1)));
  if (!Is(p, Kind::Integer)) return {};
  if (IntegerValue(p) == 0) return OwnedTerm(NewZeroTerm());

  // D(q^n) -> (D q) r + q D r    r = q^(n-1)
  const OwnedTerm r(SimplifyTermOnce(MakePower(CopyTerm(q), NewIntegerTerm(IntegerValue(p) - 1))));
  return OwnedTerm(MakeSum(MakeProduct(MakeProduct(CopyTerm(d), CopyTerm(q)), CopyTerm(r)),
                           MakeProduct3(CopyTerm(q), CopyTerm(d), CopyTerm(r))));
}

// D(q^p) -> q^p ln q D p    q held still
OwnedTerm ExponentPartOfPower(Term d, Term power) {
  Term q = Child(power, 0);
  OwnedTerm dp = DerivativeOfCopy(d, Child(power, 1));
  if (Is(q, Predefined::E)) return OwnedTerm(MakeProduct(CopyTerm(power), dp.release()));
  OwnedTerm ln = LnOfCopy(q);
  return OwnedTerm(MakeProduct3(CopyTerm(power), ln.release(), dp.release()));
}

Term DifferentiatePower(Term d, OwnedTerm u) {
  Term q = Child(u, 0), p = Child(u, 1);
  OwnedTerm basePart, exponentPart;
  if (!IsFreeOfVariables(q) || TermsEqual(q, d)) {
    basePart = BasePartOfPower(d, q, p);
    if (!basePart) return Deferred(d, std::move(u));
  }
  if (!IsFreeOfVariables(p)) exponentPart = ExponentPartOfPower(d, u);
  return SumOfParts(std::move(basePart), std::move(exponentPart));
}

// D sqrt(a) -> (1/2) (D a / sqrt(a))
Term DifferentiateSquareRoot(Term d, OwnedTerm u) {
  OwnedTerm da = DerivativeOfCopy(d, Child(u, 0));
  return MakeProduct(Half(), MakeQuotient(da.release(), u.release()));
}

// D root(a, n) -> D(a^(1/n))
Term DifferentiateRoot(Term d, OwnedTerm u) {
  return Differentiate(d, MakePower(DetachChild(u, 0), MakeReciprocal(DetachChild(u, 1))));
}

// D log_b(a) -> D a / (a ln b) - log_b(a) D b / (b ln b)
Term DifferentiateLogWithBase(Term d, OwnedTerm u) {
  Term b = Child(Child(u, 0), 1), a = Child(u, 1);
  const auto timesLnB = [&](Term factor) {
    OwnedTerm ln = LnOfCopy(b);
    return MakeProduct(CopyTerm(factor), ln.release());
  };
  OwnedTerm argumentPart, basePart;
  if (!IsFreeOfVariables(a)) {
    OwnedTerm da = DerivativeOfCopy(d, a), divisor(timesLnB(a));
    argumentPart.reset(MakeQuotient(da.release(), divisor.release()));
  }
  if (!IsFreeOfVariables(b)) {
    OwnedTerm db = DerivativeOfCopy(d, b), divisor(timesLnB(b));
    basePart.reset(
        MakeNegation(MakeQuotient(MakeProduct(CopyTerm(u), db.release()), divisor.release())));
  }
  return SumOfParts(std::move(argumentPart), std::move(basePart));
}

// D Z_k(a) -> (1/2) (Z_(k-1)(a) -+ Z_(k+1)(a)) D a    minus for J and Y; K negates the whole
Term DifferentiateBessel(Term d, OwnedTerm u, Predefined function) {
  const auto ofOrder = [&](int step) {
    Term neighbour = CopyTerm(u);
    SetChild(Child(neighbour, 0), 1, PlusInteger(Child(Child(u, 0), 1), step));
    return neighbour;
  };
  OwnedTerm da = DerivativeOfCopy(d, Child(u, 1));
  const bool modified = function == Predefined::BesselI || function == Predefined::BesselK;
  Term neighbours = (modified ? MakeSum : MakeDifference)(ofOrder(-1), ofOrder(1));
  Term result = MakeProduct3(Half(), neighbours, da.release());
  return function == Predefined::BesselK ? MakeNegation(result) : result;
}

Term DifferentiateFunctionCall(Term d, OwnedTerm u) {
  Term function = Child(u, 0);
  const bool subscripted = Is(function, Kind::Subscript);
  NormalizeNameOrNumeral(subscripted ? Child(function, 0) : function);
  const Predefined number = PredefinedNumberOfFunction(function);
  if (!subscripted && number != Predefined::None && !Is(Child(u, 1), Kind::Matrix))
    return DifferentiatePredefinedCall(CopyTerm(d), u.release(), number);
  if (subscripted && IsLogarithm(number)) return DifferentiateLogWithBase(d, std::move(u));
  if (subscripted && number >= Predefined::BesselJ && number <= Predefined::BesselK &&
      IsFreeOf(Child(function, 1), VariableOf(d)))
    return DifferentiateBessel(d, std::move(u), number);
  return Deferred(d, std::move(u));
}

// dx/dx -> 1    dy/dx -> 0 for y independent of x    D c -> 0
Term DifferentiateVariable(Term d, OwnedTerm u) {
  if (Term x = VariableOf(d)) {
    const bool named = IsVariableTerm(x) || Is(x, Kind::Wildcard);
    if (!named || TermClass(x) != NameClass::Variable)
      RaiseErrorAtTerm(Message::BadDerivativeVariable, d);
    if (TermsEqual(u, x)) return NewOneTerm();
    if (AreIndependent(u, x)) return NewZeroTerm();
  }
  return IsFreeOfVariables(u) ? NewZeroTerm() : Deferred(d, std::move(u));
}

Term DifferentiateName(Term d, OwnedTerm u) {
  return (IsVariableTerm(u) ? DifferentiateVariable : Deferred)(d, std::move(u));
}

// D(a_k) -> (D a)_k    k free of the variable
Term DifferentiateSubscript(Term d, OwnedTerm u) {
  if (IsVariableTerm(u)) return DifferentiateVariable(d, std::move(u));
  if (!IsFreeOf(Child(u, 1), VariableOf(d))) return Deferred(d, std::move(u));
  SetChild(u, 0, Differentiate(d, DetachChild(u, 0)));
  return u.release();
}

// D|a| -> D a where a > 0, -(D a) where a < 0
Term DifferentiateAbsoluteValue(Term d, OwnedTerm u) {
  const OwnedTerm da = DerivativeOfCopy(d, Child(u, 0));
  const auto where = [&](Kind relation) {
    return NewBinaryTerm(relation, CopyTerm(Child(u, 0)), NewZeroTerm());
  };
  return SimplifyTermOnce(MakeConditional2(CopyTerm(da), where(Kind::Greater),
                                           MakeNegation(CopyTerm(da)), where(Kind::Less)));
}

// d Integral(f d x) -> f d x
Term DifferentiateIntegral(Term d, OwnedTerm u) {
  if (Is(d, Kind::Derivative) || ChildCount(u) > 2) return Deferred(d, std::move(u));
  return DetachChild(u, 0);
}

// D Product(f) -> Product(f) Summation (D f / f)
Term DifferentiateIndexedProduct(Term d, OwnedTerm u) {
  OwnedTerm df = DerivativeOfCopy(d, Child(u, 0));
  Term summation = NewNaryTerm(Kind::Summation, 0);
  for (Term child : Children(u).subspan(1)) AppendChild(summation, CopyTerm(child));
  Term quotient = MakeQuotient(df.release(), CopyTerm(Child(u, 0)));
  return MakeProduct3(u.release(), summation, quotient);
}

Term DifferentiateRelation(Term d, OwnedTerm u) {
  ReportErrorAtTerm(Message::CannotDifferentiate, u);
  return Deferred(d, std::move(u));
}

constexpr auto kDerivativeKindTable = KindTable<Rule>(Deferred)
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
                                          .with(Kind::Placeholder, Unchanged)
                                          .with(kRelationKinds, DifferentiateRelation);

}  // namespace

Term Differentiate(Term derivativeOperator, Term operand) {
  OwnedTerm u(operand);
  CheckRecursionDepth(operand);
  return kDerivativeKindTable[KindOf(operand)](derivativeOperator, std::move(u));
}

Term DifferentiateApplication(Term application) {
  const OwnedTerm product(application);
  return Differentiate(Child(product, 0), DetachChild(product, 1));
}
