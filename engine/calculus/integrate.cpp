// The rules of integration, one for each kind of integrand. What they leave open is looked up in
// the table of integrals. Throughout, x is only lent, and null until the differential is found.
#include "engine/calculus/integrate.h"

#include <algorithm>

#include "engine/algebra/expand.h"
#include "engine/algebra/formula.h"
#include "engine/calculus/integral_rules.h"
#include "engine/calculus/integrate_private.h"
#include "engine/calculus/singular_points.h"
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
#include "engine/terms/memo.h"
#include "engine/terms/options.h"
#include "engine/terms/questions.h"
#include "engine/terms/sources.h"
#include "portable/runtime/scoped.h"

using namespace formula;

namespace {

// An open integral will bring its own constant, so none is added beside it.
bool& gIntegralLeftUnevaluated = Transient(false);
// What may be done to an integrand that no rule fits: it may be written in another way, and then
// still be multiplied out.
enum class Rewriting { None, Expanding, All };
Rewriting& gRewriting = Transient(Rewriting::All);
// A computation says only once that a differential is missing.
PerComputation<bool> gReportedNoDifferential;

OwnedTerm Unevaluated(Term x, OwnedTerm f) { return Own(WrapUnevaluatedIntegral(x, f.release())); }
OwnedTerm Over(OwnedTerm a, OwnedTerm b) { return Own(DivideUnlessOne(a.release(), b.release())); }
OwnedTerm Ln(OwnedTerm u) { return Call(Predefined::Ln, std::move(u)); }

bool IsOperator(Term factor) {
  return Is(factor, Kind::Summation) || TermClass(factor) == NameClass::Operator;
}

// a of u = a x + b; null when u has another form, or a is zero.
OwnedTerm SlopeOf(Term u, Term x) {
  return Own(IsLinearIn(u, x) ? DerivativeOrNull(u, x) : nullptr);
}

bool HasValue(Term constant, double value) {
  const auto found = FiniteValueOf(constant);
  return found && found->re == value && found->im == 0;
}

OwnedTerm WithoutDifferential(OwnedTerm f) {
  if (!std::exchange(*gReportedNoDifferential, true)) ReportErrorAtTerm(Message::NoDifferential, f);
  return Unevaluated(nullptr, std::move(f));
}

template <OwnedTerm (*rule)(Term, OwnedTerm)>
OwnedTerm NeedingDifferential(Term x, OwnedTerm f) {
  return x ? rule(x, std::move(f)) : WithoutDifferential(std::move(f));
}

// ---- Constants, names and sums

// c -> c x
OwnedTerm IntegrateConstant(Term x, OwnedTerm c) {
  if (x) return std::move(c) * Copy(x);
  return IsZeroTerm(c) ? WithArbitraryConstant(std::move(c)) : WithoutDifferential(std::move(c));
}

// u -> (1/2) u^2 / u'    u linear
OwnedTerm IntegrateName(Term x, OwnedTerm u) {
  OwnedTerm slope = SlopeOf(u, x);
  if (!slope) return Unevaluated(x, std::move(u));
  return Over(Rational({1, 2}) * Pow(std::move(u), 2), std::move(slope));
}

// f + g -> F + G,  -f -> -F
OwnedTerm IntegrateSum(Term x, OwnedTerm f) {
  ChangeChildren(f, [&](OwnedTerm summand) { return Integrated(x, std::move(summand)); });
  return f;
}

OwnedTerm IntegrateParentheses(Term x, OwnedTerm f) { return Integrated(x, Take(f, 0)); }
OwnedTerm IntegratePlaceholder(Term, OwnedTerm placeholder) { return placeholder; }

// du/dx -> u
OwnedTerm IntegrateDerivativeOperator(Term x, OwnedTerm f) {
  const bool cancels = ChildCount(f) == 2 && TermsEqual(Child(f, 0), x);
  return cancels ? Take(f, 1) : Unevaluated(x, std::move(f));
}

OwnedTerm IntegrateRelation(Term x, OwnedTerm f) {
  if (!std::exchange(gToldOfOpenIntegral, true)) ReportErrorAtTerm(Message::CannotIntegrate, f);
  return Unevaluated(x, std::move(f));
}

// ln(2x) and ln(x) differ by a constant only, so the plainer one will do.
OwnedTerm LnWithoutConstantFactors(Term x, OwnedTerm u) {
  Terms factors = Operands(Kind::Product, std::move(u));
  std::erase_if(factors, [x](const OwnedTerm& factor) { return IsFreeOf(factor, x); });
  return Ln(Joined(Kind::Product, std::move(factors)));
}

// ---- Powers, roots and functions of a linear u

OwnedTerm IntegratePower(Term x, OwnedTerm f) {
  Term base = Child(f, 0);
  Term exponent = Child(f, 1);

  // u^-1 -> ln(u) / u',  u^n -> u^(n + 1) / (n + 1) / u'
  if (OwnedTerm slope = IsFreeOf(exponent, x) ? SlopeOf(base, x) : OwnedTerm{}) {
    if (HasValue(exponent, -1))
      return Over(LnWithoutConstantFactors(x, Take(f, 0)), std::move(slope));
    const auto raised = [&] { return Copy(exponent) + Int(1); };
    return Over(Pow(Take(f, 0), raised()) / raised(), std::move(slope));
  }

  // 1^u -> x,  c^u -> c^u / ln(c) / u'
  if (OwnedTerm slope = IsFreeOf(base, x) ? SlopeOf(exponent, x) : OwnedTerm{}) {
    if (HasValue(base, 1)) return Copy(x);
    OwnedTerm logarithm = Ln(Copy(base));
    return Over(std::move(f) / std::move(logarithm), std::move(slope));
  }
  return Unevaluated(x, std::move(f));
}

// sqrt(u) -> (2/3) u^(3/2) / u'
OwnedTerm IntegrateSquareRoot(Term x, OwnedTerm f) {
  OwnedTerm slope = SlopeOf(Child(f, 0), x);
  if (!slope) return Unevaluated(x, std::move(f));
  return Over(Rational({2, 3}) * Pow(Take(f, 0), Rational({3, 2})), std::move(slope));
}

// root(u, -1) -> ln(u) / u',  root(u, n) -> u root(u, n) / (1/n + 1) / u'
OwnedTerm IntegrateRoot(Term x, OwnedTerm f) {
  Term index = Child(f, 1);
  OwnedTerm slope = IsPlainNumber(index) ? SlopeOf(Child(f, 0), x) : OwnedTerm{};
  if (!slope) return Unevaluated(x, std::move(f));
  if (IsMinusOneTerm(index)) return Over(LnWithoutConstantFactors(x, Take(f, 0)), std::move(slope));
  return Over(Copy(Child(f, 0)) * Copy(f) / (Int(1) / Copy(index) + Int(1)), std::move(slope));
}

// G(u) for g(u), when g is a predefined function or a logarithm to a base; else null.
OwnedTerm AntiderivativeOfCall(Term x, Term call) {
  Term g = Child(call, 0);
  const Predefined function = PredefinedNumberOfFunction(g);
  if (!Is(g, Kind::Subscript)) return Own(PredefinedAntiderivative(function, Child(call, 1)));
  return Own(IsLogarithm(function) ? IntegrateSubscriptedLog(x, CopyTerm(call)) : nullptr);
}

// g(u) -> G(u) / u'
OwnedTerm IntegrateFunctionCall(Term x, OwnedTerm call) {
  Put(call, 1, Simplified(Take(call, 1)));
  OwnedTerm slope = SlopeOf(Child(call, 1), x);
  OwnedTerm outer = slope ? AntiderivativeOfCall(x, call) : OwnedTerm{};
  return outer ? Over(std::move(outer), std::move(slope)) : Unevaluated(x, std::move(call));
}

// ---- Products

// The factors of a product, by where they stand once the integral is taken.
struct SplitFactors {
  Terms before;
  Terms inside;
  Terms after;
};

bool IsSummationWithFreeBounds(Term factor, Term x) {
  return Is(factor, Kind::Summation) &&
         std::ranges::all_of(Children(factor).subspan(1),
                             [&](Term bound) { return IsFreeOf(bound, x); });
}

// A constant leaves the integral on a side to which it may move. An operator takes along all that
// it acts on, unless it is a summation and so changes places with the integral.
SplitFactors SplitFactorsByDependence(Term x, OwnedTerm product) {
  SplitFactors split;
  bool isOperand = false;
  for (OwnedTerm& factor : Operands(Kind::Product, std::move(product))) {
    const auto commutes = [&](Term other) { return TermsCommute(factor, other); };
    const bool isSummation = IsSummationWithFreeBounds(factor, x);
    isOperand = isOperand || (!isSummation && IsOperator(factor));
    if (isOperand || !(isSummation || IsFreeOf(factor, x))) {
      if (!std::ranges::all_of(split.after, commutes))
        Append(split.inside, std::exchange(split.after, {}));
      split.inside.push_back(std::move(factor));
    } else if (std::ranges::all_of(split.inside, commutes) &&
               std::ranges::all_of(split.after, commutes)) {
      split.before.push_back(std::move(factor));
    } else {
      (isSummation ? split.inside : split.after).push_back(std::move(factor));
      isOperand = isSummation;
    }
  }
  return split;
}

bool IsBareDerivativeBy(Term factor, Term x) {
  return Is(factor, Kind::Derivative) && TermsEqual(Child(factor, 0), x) &&
         (ChildCount(factor) == 1 || IsPlaceholderTerm(Child(factor, 1)));
}

OwnedTerm IntegrateFactors(Term x, Terms factors) {
  if (factors.empty()) return Copy(x);
  if (factors.size() == 1) return Integrated(x, std::move(factors[0]));
  if (!IsBareDerivativeBy(factors[0], x))
    return Unevaluated(x, NodeOf(Kind::Product, std::move(factors)));

  // d/dx u -> u
  factors.erase(factors.begin());
  return Joined(Kind::Product, std::move(factors));
}

// c f M -> c F M
OwnedTerm IntegrateProductFactors(Term x, OwnedTerm product) {
  auto [factors, inside, after] = SplitFactorsByDependence(x, std::move(product));
  factors.push_back(IntegrateFactors(x, std::move(inside)));
  Append(factors, std::move(after));
  return Joined(Kind::Product, std::move(factors));
}

// Takes d x off the end of the product and returns x; null when it does not end so.
OwnedTerm TakeDifferential(Term product) {
  const int count = ChildCount(product);
  if (count > 0 && IsDifferentialProduct(LastChild(product)))
    return Own(KeepOnlyChild(RemoveChild(product, count - 1), 1));
  if (!EndsInDifferential(product)) return {};
  OwnedTerm x(RemoveChild(product, count - 1));
  RemoveChildRange(product, count - 2, count - 1);
  return x;
}

// c d u -> c u,  c (f d x + g d x) -> c (F + G)
OwnedTerm IntegrateProductWithoutVariable(OwnedTerm product) {
  Terms factors = TakeChildren(product);
  const auto first = std::ranges::find_if(
      factors, [](Term f) { return IsDifferentialOperator(f) || !IsFreeOfVariables(f); });
  Terms rest(std::make_move_iterator(first), std::make_move_iterator(factors.end()));
  factors.erase(first, factors.end());
  if (rest.size() > 1 && IsDifferentialOperator(rest[0])) {
    rest.erase(rest.begin());
    Append(factors, std::move(rest));
    return WithArbitraryConstant(Joined(Kind::Product, std::move(factors)));
  }
  const auto integrate = rest.size() == 1 ? Integrated : Unevaluated;
  factors.push_back(integrate(nullptr, Joined(Kind::Product, std::move(rest))));
  return Joined(Kind::Product, std::move(factors));
}

OwnedTerm IntegrateProduct(Term x, OwnedTerm product) {
  if (x) return IntegrateProductFactors(x, std::move(product));
  const OwnedTerm variable = TakeDifferential(product);
  if (!variable) return IntegrateProductWithoutVariable(std::move(product));
  CheckDifferentialVariable(variable);
  gIntegralLeftUnevaluated = false;
  OwnedTerm result = IntegrateProductFactors(variable, std::move(product));
  return gIntegralLeftUnevaluated ? std::move(result) : WithArbitraryConstant(std::move(result));
}

// ---- Quotients

// s of a = s b', when it is a constant; else null.
OwnedTerm RatioToDerivative(Term x, Term a, Term b) {
  OwnedTerm derivative(DerivativeOrNull(b, x));
  if (!derivative || TermClass(derivative) > NameClass::Variable) return {};
  OwnedTerm s = Simplified(SimplifiedTwice(Copy(a) / std::move(derivative)));
  return IsFreeOf(s, x) ? std::move(s) : OwnedTerm{};
}

// (c f) / (k g) -> (c/k) times the integral of f/g
OwnedTerm PullConstantsOutOfQuotient(Term x, OwnedTerm f) {
  if (TermClass(f) > NameClass::Variable) return Unevaluated(x, std::move(f));
  OwnedTerm constant = Int(1) / Int(1);
  for (int side = 0; side < 2; ++side) {
    SplitFactors split = SplitFactorsByDependence(x, Take(f, side));
    Put(constant, side, Joined(Kind::Product, std::move(split.before)));
    Put(f, side, Joined(Kind::Product, std::move(split.inside)));
  }
  constant = Over(Take(constant, 0), Take(constant, 1));
  OwnedTerm integral = Unevaluated(x, std::move(f));
  return IsOneTerm(constant) ? std::move(integral) : std::move(constant) * std::move(integral);
}

OwnedTerm IntegrateQuotient(Term x, OwnedTerm f) {
  Term a = Child(f, 0);
  Term b = Child(f, 1);

  // f/c -> F/c
  if (IsFreeOf(b, x)) return Integrated(x, Take(f, 0)) / Take(f, 1);
  if (!x) return Unevaluated(x, std::move(f));

  // c/u^n -> the integral of c u^-n
  if (OwnedTerm power = IsFreeOf(a, x) ? ReciprocalAsPower(x, b) : OwnedTerm{})
    return Integrated(x, IsOneTerm(a) ? std::move(power) : Take(f, 0) * std::move(power));

  // s b'/b -> s ln(b)
  if (OwnedTerm s = RatioToDerivative(x, a, b))
    return std::move(s) * LnWithoutConstantFactors(x, Take(f, 1));
  return PullConstantsOutOfQuotient(x, std::move(f));
}

constexpr auto kIntegrateKindTable =
    KindTable<OwnedTerm (*)(Term, OwnedTerm)>(Unevaluated)
        .with({Kind::Sum, Kind::Negation}, IntegrateSum)
        .with(Kind::Product, IntegrateProduct)
        .with(Kind::Quotient, IntegrateQuotient)
        .with(Kind::Power, NeedingDifferential<IntegratePower>)
        .with(Kind::SquareRoot, NeedingDifferential<IntegrateSquareRoot>)
        .with(Kind::Root, NeedingDifferential<IntegrateRoot>)
        .with(Kind::Application, NeedingDifferential<IntegrateFunctionCall>)
        .with({Kind::DeclaredName, Kind::Subscript}, NeedingDifferential<IntegrateName>)
        .with(Kind::Derivative, NeedingDifferential<IntegrateDerivativeOperator>)
        .with(Kind::Parentheses, IntegrateParentheses)
        .with(Kind::Placeholder, IntegratePlaceholder)
        .with(kRelationKinds, IntegrateRelation)
        .with(Kind::AbsoluteValue, IntegrateRelation);

// The integral of (f, g) d x -> (that of f d x, that of g d x). Null for a scalar.
OwnedTerm IntegratedByElements(Term integral, Term x) {
  OwnedTerm f = Copy(Child(integral, 0));
  if (!EndsInDifferential(f) || TermClass(f) != NameClass::Matrix) return {};
  RemoveChildRange(f, ChildCount(f) - 2, ChildCount(f));
  f = Expanded(Unwrapped(std::move(f)));
  if (!Is(f, Kind::Matrix)) return {};
  ChangeChildren(f, [&](OwnedTerm element) {
    OwnedTerm own = Copy(integral);
    Put(own, 0, Unary(Kind::Product, std::move(element)));
    AppendChild(Child(own, 0), PredefinedNameTerm(Predefined::Differential));
    AppendChild(Child(own, 0), CopyTerm(x));
    return Own(IntegrateIntegral(own.release()));
  });
  return f;
}

// What `integrate` finds while its own integrals may still be rewritten so far. Null where one is
// left.
template <class Work>
OwnedTerm FoundWith(Rewriting allowed, Work integrate) {
  const ScopedSet rewriting(gRewriting, allowed);
  const SeparateMemory anew;  // an integral that stayed open with less allowed is not settled
  const ScopedSet unasked(gMayAsk, false), untold(gToldOfOpenIntegral, true);
  const ScopedSet noConstant(gAutoCasing, false), repeat(gRepeatSimplify, true);
  auto found = Attempt(integrate);
  const auto isOpen = [](Term part) { return Is(part, Kind::Integral) || IsPlaceholderTerm(part); };
  return found && *found && !Contains(*found, isOpen) ? std::move(*found) : OwnedTerm{};
}

// (x^2 + 1)^2 d x -> (x^4 + 2 x^2 + 1) d x, and so on. Null when no way of writing it helps.
OwnedTerm IntegratedOnceRewritten(Term open) {
  OwnedTerm found;
  if (gRewriting != Rewriting::None &&
      Contains(open, [](Term part) { return Is(part, Kind::Sum); }))
    found = FoundWith(Rewriting::None, [&] { return Expanded(Copy(open)); });
  const auto tryOnce = [&](Rewriting allowed, OwnedTerm (*rewrite)(Term)) {
    if (found) return;
    found = FoundWith(allowed, [&] {
      OwnedTerm rewritten = rewrite(open);
      return rewritten ? Stabilized(std::move(rewritten)) : OwnedTerm{};
    });
  };
  if (gRewriting == Rewriting::All)
    for (const auto rewrite : {WithPlainIntegrand, LogarithmByParts, WithWavesMultiplied})
      tryOnce(Rewriting::Expanding, rewrite);
  // What is left inside may still be rewritten as before.
  tryOnce(gRewriting, WithConstantsOutside);
  return found;
}

OwnedTerm IntegratedAsWritten(OwnedTerm integral, Term x) {
  const bool hasLimits = ChildCount(integral) > 1;
  if (x && ChildCount(integral) == 3) return IntegrateBetweenLimits(std::move(integral), x);
  if (gRepeatSimplify) Put(integral, 0, SimplifiedIntegrand(Take(integral, 0)));
  // 0 d x is 0
  if (hasLimits && IsZeroTerm(Child(integral, 0))) return Int(0);
  if (hasLimits && !x) return integral;

  OwnedTerm f = Take(integral, 0);
  if (!x && !Contains(f, IsDifferentialOperator) && !IsZeroTerm(f) && !IsPlaceholderTerm(f))
    return WithoutDifferential(std::move(f));
  OwnedTerm result = Integrated(nullptr, std::move(f));
  if (x && Is(result, Kind::Integral))
    if (OwnedTerm found = IntegratedOnceRewritten(result))
      result = WithArbitraryConstant(std::move(found));
  return hasLimits ? EvaluatedAtLimits(std::move(result), integral, x) : std::move(result);
}

// f of f d x, and f + g of f d x + g d x, as Expand leaves it. Null without such a form.
OwnedTerm FactorsOfDifferential(Term term, Term x) {
  if (!Is(term, Kind::Sum) && !Is(term, Kind::Negation)) {
    if (!EndsInDifferential(term) || !TermsEqual(LastChild(term), x)) return {};
    return IsDifferentialProduct(term) ? Int(1) : FactorsBeforeDifferential(term);
  }
  Terms parts;
  for (Term part : Children(term)) {
    parts.push_back(FactorsOfDifferential(part, x));
    if (!parts.back()) return {};
  }
  return NodeOf(KindOf(term), std::move(parts));
}

// x y d x -> (1/2) x^2 y    y a variable. Null where there are no such parameters, or no answer.
OwnedTerm IntegratedWithParameters(Term integral, Term x) {
  const OwnedTerm f = FactorsOfDifferential(Child(integral, 0), x);
  if (f && TermClass(x) == NameClass::Matrix && Occurs(x, f))  // A^2 d A
    RaiseErrorAtTerm(Message::ConstantDifferential, x);
  if (!f || !HasParameters(f, x) || HoldsMovingName(integral, f)) return {};
  OwnedTerm found = WithParametersStill(
      Copy(integral), x, [&](OwnedTerm held) { return IntegratedAsWritten(std::move(held), x); });
  return Is(found, Kind::Integral) ? OwnedTerm() : std::move(found);
}

}  // namespace

void CheckDifferentialVariable(Term x) {
  if (IsSetToConstant(x)) RaiseErrorAtTerm(Message::ConstantDifferential, x);
}

OwnedTerm WithArbitraryConstant(OwnedTerm antiderivative) {
  if (!gAutoCasing) return antiderivative;
  return std::move(antiderivative) + Own(NewArbitraryName(ArbitraryKind::Real));
}

OwnedTerm SimplifiedIntegrand(OwnedTerm f) {
  if (!EndsInDifferential(f) || ChildCount(f) == 2) return SimplifiedTwice(std::move(f));
  const int count = ChildCount(f) - 2;
  OwnedTerm body = SimplifiedTwice(Own(CopyChildRange(f, 0, count)));
  RemoveChildRange(f, 0, count);
  Terms factors = Operands(Kind::Product, std::move(body));
  Append(factors, TakeChildren(f));
  return NodeOf(Kind::Product, std::move(factors));
}

OwnedTerm ReciprocalAsPower(Term x, Term b) {
  const auto part = [&](int index) { return Copy(Child(b, index)); };
  if (Is(b, Kind::Power)) return Pow(part(0), -part(1));
  if (Is(b, Kind::Application) && Is(Child(b, 0), Predefined::Exp))
    return Binary(Kind::Application, part(0), -part(1));
  if (!IsRootKind(b) || !IsLinearIn(Child(b, 0), x)) return {};
  return Pow(part(0), -(Int(1) / (Is(b, Kind::Root) ? part(1) : Int(2))));
}

OwnedTerm Integrated(Term x, OwnedTerm f) { return Own(Integrate(x, f.release())); }

Term DerivativeOrNull(Term u, Term x) {
  OwnedTerm derivative = SimplifiedTwice(Unary(Kind::Derivative, Copy(x)) * Copy(u));
  const bool isZero = IsNumericLiteral(derivative)
                          ? IsZeroTerm(derivative)
                          : IsFreeOf(derivative, x) && SampledTerm(derivative, {x})(0) == 0.0;
  return isZero ? nullptr : derivative.release();
}

Term DivideUnlessOne(Term a, Term b) {
  if (!IsOneTerm(b)) return MakeQuotient(a, b);
  FreeTerm(b);
  return a;
}

Term WrapUnevaluatedIntegral(Term x, Term integrand) {
  OwnedTerm f = Simplified(Own(integrand));
  gIntegralLeftUnevaluated = true;
  if (x) {
    // An operator among the factors must not come to act on the differential.
    if (!Is(f, Kind::Product) || std::ranges::any_of(Children(f), IsOperator))
      f = Unary(Kind::Product, std::move(f));
    AppendChild(f, PredefinedNameTerm(Predefined::Differential));
    AppendChild(f, CopyTerm(x));
  }
  return NewUnaryTerm(Kind::Integral, f.release());
}

Term Integrate(Term x, Term integrand) {
  OwnedTerm f(integrand);
  CheckRecursionDepth(f);
  NormalizeNameOrNumeral(f);
  const auto rule = IsFreeOf(f, x) ? IntegrateConstant : kIntegrateKindTable[KindOf(f)];
  OwnedTerm result = rule(x, std::move(f));
  if (!Is(result, Kind::Integral)) return result.release();
  OwnedTerm answer = LookUpIntegralRule(result);
  // Rather the whole answer than one that leads to the next lower power.
  if (!answer || Contains(answer, IsDifferentialOperator))
    if (OwnedTerm whole = IntegrateTimesPolynomial(result)) return whole.release();
  return answer ? answer.release() : result.release();
}

Term IntegrateIntegral(Term term) {
  OwnedTerm integral(term);
  const OwnedTerm x = Copy(FindDifferentialVariable(Child(integral, 0)));
  if (x) CheckDifferentialVariable(x);
  if (x) Put(integral, 0, WithCallsOpened(WithDefinitionsOpened(Take(integral, 0), x)));
  if (OwnedTerm elements = x ? IntegratedByElements(integral, x) : OwnedTerm())
    return elements.release();
  if (OwnedTerm found = x ? IntegratedWithParameters(integral, x) : OwnedTerm())
    return found.release();
  return IntegratedAsWritten(std::move(integral), x).release();
}
