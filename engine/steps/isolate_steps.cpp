// The isolate steps of arithmetic; those of powers and functions are in isolate_inverses.cpp.
#include "engine/steps/isolate_steps.h"

#include <algorithm>
#include <array>

#include "engine/algebra/like_terms.h"
#include "engine/calculus/variables.h"
#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/numeric/calculate.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/rounding.h"
#include "engine/numeric/value_stack.h"
#include "engine/steps/isolate_rules.h"
#include "engine/terms/match.h"
#include "engine/terms/options.h"
#include "engine/terms/sources.h"

using namespace formula;

namespace {

using Step = IsolateCases (*)(const RelationSides& sides, int index);

IsolateCases IsolateNoStep(const RelationSides&, int) { return {}; }

OwnedTerm WithoutChild(Term row, int index) {
  OwnedTerm rest = Copy(row);
  RemoveChildRange(rest, index, index + 1);
  return Unwrapped(std::move(rest));
}

// u + r = c -> u = c - r
IsolateCases IsolateSumStep(const RelationSides& s, int index) {
  OwnedTerm moved = Unwrapped(-WithoutChild(s.side, index));
  return OneCase(s.between(s.operand(index), Copy(s.other) + std::move(moved)));
}

// -u < c -> u > -c
IsolateCases IsolateNegationStep(const RelationSides& s, int) {
  return OneCase(s.between(s.operand(0), -Copy(s.other), /*reversed=*/true));
}

// (u) = c -> u = c
IsolateCases IsolateParenthesesStep(const RelationSides& s, int) {
  return OneCase(s.between(s.operand(0), Copy(s.other)));
}

// [... u ...] = C -> u = C_(row, column)
IsolateCases IsolateMatrixStep(const RelationSides& s, int index) {
  const int columns = GetMatrixDims(s.side).columns;
  OwnedTerm place(
      MakeRowVector2(NewIntegerTerm(index / columns + 1), NewIntegerTerm(index % columns + 1)));
  return OneCase(
      s.between(s.operand(index), Binary(Kind::Subscript, Copy(s.other), std::move(place))));
}

// ---- Products and quotients

// Whether a matrix can be divided by, its determinant tells. But what has a sign is a number, even
// if it is called A.
OwnedTerm ComparedWithZero(Kind relation, Term term) {
  const bool asksForSign = relation == Kind::Less || relation == Kind::Greater;
  return Binary(
      relation,
      IsMatrixValued(term) && !asksForSign ? Unary(Kind::AbsoluteValue, Copy(term)) : Copy(term),
      Int(0));
}

// The cases of an inequality whose direction hangs on the sign of a factor. `solve` is told whether
// that is negative.
template <class Solve>
IsolateCases CasesBySign(const RelationSides& s, Term factor, Solve solve) {
  const int sign = SignClass(factor);
  if (sign == Sign::Zero || sign == Sign::NonReal) return {};
  if (sign == Sign::Positive || sign == Sign::Negative)
    return OneCase(solve(sign == Sign::Negative));
  IsolateCases cases;
  for (const bool negative : {s.isLess(), !s.isLess()})
    cases.push_back(
        {solve(negative), ComparedWithZero(negative ? Kind::Less : Kind::Greater, factor)});
  return cases;
}

// What stands after an operator or a function is its operand, not a factor beside it.
bool HasOperatorUpTo(Term side, int index) {
  return std::ranges::any_of(Children(side).first(index + 1), [](Term factor) {
    const bool isFraction = Is(factor, Kind::Derivative) && !AwaitsOperand(factor);
    return TermClass(factor) > NameClass::Matrix && !isFraction;
  });
}

// l u r = c -> u = l^-1 c r^-1,  i u = a i + b -> u = a - b i
OwnedTerm DividedByOtherFactors(const RelationSides& s, int index) {
  const auto divided = [&](OwnedTerm result) {
    OwnedTerm left(CopyChildRange(s.side, 0, index));
    OwnedTerm right(CopyChildRange(s.side, index + 1, ChildCount(s.side)));
    if (right) result = std::move(result) * InverseFactor(std::move(right));
    return left ? InverseFactor(std::move(left)) * std::move(result) : std::move(result);
  };
  OwnedTerm other = Copy(s.other);
  if (!Is(other, Kind::Sum) || std::ranges::none_of(Children(s.side), IsImaginaryUnit))
    return divided(std::move(other));
  ChangeChildren(other, divided);
  return other;
}

// Such as a vector, which has no inverse.
bool IsOblongMatrix(Term term) {
  if (!IsMatrixValued(term)) return false;
  const auto shape = Attempt([&] {
    const EvalScope scope;
    return GetTermShape(term);
  });
  return shape && shape->rows != shape->columns;
}

bool StandsBesideOblongMatrix(Term side, int index) {
  const int last = ChildCount(side) - 1;
  return (index == 1 && IsOblongMatrix(Child(side, 0))) ||
         (index == last - 1 && IsOblongMatrix(Child(side, last)));
}

// a u = c -> 0 = c where a = 0. A singular matrix need not be zero, so there nothing follows.
IsolateCase VanishingFactorCase(const RelationSides& s, Term coefficient) {
  return {s.between(IsMatrixValued(coefficient) ? Copy(s.side) : Int(0), Copy(s.other)),
          ComparedWithZero(Kind::Equal, coefficient), /*isFinal=*/true};
}

// Whether the inequality is known to hold with 0 for its side.
bool HoldsForZero(const RelationSides& s) {
  const int sign = SignClass(s.other);
  if (sign == Sign::Zero) return s.kind == Kind::LessOrEqual || s.kind == Kind::GreaterOrEqual;
  return sign == (s.isLess() ? Sign::Positive : Sign::Negative);
}

bool ShareAName(Term a, Term b) {
  if (FindVarRecord(a)) return Occurs(a, b);
  return std::ranges::any_of(Children(a), [&](Term part) { return ShareAName(part, b); });
}

bool HasEveryNameOf(Term part, Term term) {
  if (FindVarRecord(part)) return Occurs(part, term);
  return std::ranges::all_of(Children(part), [&](Term each) { return HasEveryNameOf(each, term); });
}

IsolateCases IsolateProductStep(const RelationSides& s, int index) {
  if (HasOperatorUpTo(s.side, index) || StandsBesideOblongMatrix(s.side, index)) return {};
  if (s.isEquation() && IsNumberButZero(Child(s.side, index)) && IsKnownZero(s.other)) return {};
  const OwnedTerm coefficient = WithoutChild(s.side, index);
  const auto divided = [&](bool negative) {
    return s.between(s.operand(index), DividedByOtherFactors(s, index), negative);
  };
  const int sign = SignClass(coefficient);
  if (!s.isEquation() && sign != Sign::Zero) {
    IsolateCases cases = CasesBySign(s, coefficient, divided);
    // x (x - 1) >= 0 also holds at x = 1.
    const bool needsZero =
        gAutoCasing || (HoldsForZero(s) && ShareAName(coefficient, Child(s.side, index)));
    if (cases.size() > 1 && (sign & Sign::Zero) && needsZero)
      cases.push_back(VanishingFactorCase(s, coefficient));
    return cases;
  }

  IsolateCases cases;
  if (sign != Sign::Zero)
    cases.push_back({divided(false), ComparedWithZero(Kind::NotEqual, coefficient)});
  if (cases.empty() || (gAutoCasing && (sign & Sign::Zero)))
    cases.push_back(VanishingFactorCase(s, coefficient));
  return cases;
}

// u/b < c -> u < c b, reversed where b < 0
// But the matrix U/B is B^-1 U.
IsolateCases IsolateNumerator(const RelationSides& s) {
  const bool areMatrices = IsMatrixValued(Child(s.side, 1)) &&
                           (IsMatrixValued(Child(s.side, 0)) || IsMatrixValued(s.other));
  const auto multiplied = [&](bool negative) {
    OwnedTerm product = areMatrices ? s.operand(1) * Copy(s.other) : Copy(s.other) * s.operand(1);
    return s.between(s.operand(0), std::move(product), negative);
  };
  return s.isEquation() ? OneCase(multiplied(false)) : CasesBySign(s, Child(s.side, 1), multiplied);
}

// a/u = c -> u = a/c, or infinity where c = 0
IsolateCases IsolateDenominatorOfEquation(const RelationSides& s) {
  const int sign = SignClass(s.other);
  IsolateCases cases;
  if (sign != Sign::Zero)
    cases.push_back({s.between(s.operand(1), DividedFromRight(s.operand(0), s.other)),
                     Binary(Kind::NotEqual, Copy(s.other), Int(0))});
  if (cases.empty() || (gAutoCasing && (sign & Sign::Zero)))
    cases.push_back({s.between(s.operand(1), Named(Predefined::Infinity)),
                     Binary(Kind::Equal, Copy(s.other), Int(0))});
  return cases;
}

// Positive or Negative where that is known of all its real values but 0; else Unknown.
int SignOfDenominator(Term u) {
  u = SkipParentheses(u);
  const auto exponent = Is(u, Kind::Power) ? AsFraction(Child(u, 1)) : std::nullopt;
  const bool isEven = exponent && IsOdd(exponent->numerator) != IsOdd(exponent->denominator);
  if (isEven || Is(u, Kind::SquareRoot) || Is(u, Kind::AbsoluteValue)) return Sign::Positive;
  if (Is(u, Kind::Power) && SignOfDenominator(Child(u, 0)) == Sign::Positive) return Sign::Positive;
  // What is solved for is not yet what the page says elsewhere.
  if (ConstantValueOf(u) && HasName(u)) return Sign::Unknown;
  const int sign = SignClass(u) & (Sign::Positive | Sign::Negative);
  return sign == Sign::Positive || sign == Sign::Negative ? sign : Sign::Unknown;
}

// a/u < 0 -> u < 0 for a positive a
IsolateCases SignOfDenominatorCases(const RelationSides& s) {
  Term above = Child(s.side, 0);
  IsolateCases cases = CasesBySign(s, above, [&](bool negative) {
    return ComparedWithZero(s.isLess() != negative ? Kind::Less : Kind::Greater, Child(s.side, 1));
  });
  const bool holdsForZero = s.kind == Kind::LessOrEqual || s.kind == Kind::GreaterOrEqual;
  if (cases.size() > 1 && (holdsForZero || gAutoCasing))
    cases.push_back(VanishingFactorCase(s, above));
  return cases;
}

// a/u < c -> u > a/c where u and c are of one sign, else u < a/c
OwnedTerm SolvedForDenominator(const RelationSides& s, bool alike) {
  return s.between(s.operand(1), DividedFromRight(s.operand(0), s.other), /*reversed=*/alike);
}

// a/u < c, where c may have any sign
IsolateCases CasesByOtherSide(const RelationSides& s) {
  Term u = Child(s.side, 1);
  // Of 1/x > x, nothing comes to stand alone.
  if (HasEveryNameOf(u, s.other)) return {};
  const int above = SignClass(Child(s.side, 0)), below = SignOfDenominator(u);
  const bool isKnown = below != Sign::Unknown;
  if (isKnown && above == below)
    return CasesByRange(s, OneCase(SolvedForDenominator(s, below == Sign::Positive)), AsItStands(s),
                        /*reachesZero=*/false);
  const OwnedTerm factor = Stabilized(isKnown ? Copy(s.other) : Copy(s.other) * Copy(u));
  IsolateCases cases = CasesBySign(s, factor, [&](bool negative) {
    return SolvedForDenominator(s, negative == (below == Sign::Negative));
  });
  // Which of them a square can meet is not known. But 2^x is solved for x.
  const bool isExponential = Is(u, Kind::Power) && !AsFraction(Child(u, 1));
  for (IsolateCase& each : cases) each.isFinal = isKnown && !isExponential;
  if (cases.size() > 1 && (gAutoCasing || ShareAName(s.other, u)))
    cases.push_back({s.between(Copy(s.side), Int(0)), ComparedWithZero(Kind::Equal, s.other),
                     /*isFinal=*/true});
  return cases;
}

IsolateCases IsolateDenominatorOfInequality(const RelationSides& s) {
  const int sign = SignClass(s.other) & (Sign::Positive | Sign::Zero | Sign::Negative);
  if (sign == Sign::Zero) return SignOfDenominatorCases(s);
  if (sign != Sign::Positive && sign != Sign::Negative) return CasesByOtherSide(s);

  Term u = Child(s.side, 1);
  const int above = SignClass(Child(s.side, 0)), below = SignOfDenominator(u);
  const bool isNegative = sign == Sign::Negative, isBoundedByPole = s.isLess() == isNegative;
  // 1/u^2 > 4 must still keep u^2 from 0.
  const bool meetsPole =
      isBoundedByPole && above == sign && below == Sign::Positive && (SignClass(u) & Sign::Zero);
  if (below != Sign::Unknown && !meetsPole)
    return OneCase(SolvedForDenominator(s, (below == Sign::Negative) == isNegative));
  if (above != Sign::Positive && above != Sign::Negative)
    return CasesBySign(
        s, u, [&](bool negative) { return SolvedForDenominator(s, negative == isNegative); });

  const bool isPositive = above == sign;  // a/c
  OwnedTerm bound = SolvedForDenominator(s, isPositive != isNegative);
  IsolateCases cases;
  if (!isBoundedByPole) {
    // 1/u < 2 -> u > 1/2 or u < 0
    cases.push_back({std::move(bound)});
    cases.push_back({ComparedWithZero(isPositive ? Kind::Less : Kind::Greater, u)});
    return cases;
  }
  // 1/u > 2 -> 0 < u and u < 1/2,  1/u < -2 -> -1/2 < u and u < 0
  if (!isPositive) ExchangeRelationSides(bound);
  cases.push_back({isPositive ? Binary(Kind::Less, Int(0), Copy(u)) * std::move(bound)
                              : std::move(bound) * ComparedWithZero(Kind::Less, u),
                   {},
                   /*isFinal=*/true});
  return cases;
}

IsolateCases IsolateQuotientStep(const RelationSides& s, int index) {
  if (!s.isEquation() && HasOperatorUpTo(s.side, index)) return {};
  if (SignClass(Child(s.side, 1 - index)) == Sign::Zero) return {};
  if (index == 0) return IsolateNumerator(s);
  return s.isEquation() ? IsolateDenominatorOfEquation(s) : IsolateDenominatorOfInequality(s);
}

// ---- Quadratics

// The r, b and a of a x^2 + b x + r = 0.
std::array<OwnedTerm, 3> CoefficientsOf(const RelationSides& s, Term x) {
  Terms coefficients[3];
  Terms summands = Operands(Kind::Sum, Copy(s.side));
  for (OwnedTerm& moved : Operands(Kind::Sum, Copy(s.other))) summands.push_back(-std::move(moved));
  for (OwnedTerm& summand : summands) {
    int degree = 0;
    for (int power = 2; power > 0 && degree == 0 && Occurs(x, summand); --power) {
      OwnedTerm divided = FullySimplified(Copy(summand) / Pow(Copy(x), power));
      if (Occurs(x, divided)) continue;
      summand = std::move(divided);
      degree = power;
    }
    coefficients[degree].push_back(std::move(summand));
  }
  const auto sum = [&](int degree) { return Joined(Kind::Sum, std::move(coefficients[degree])); };
  return {sum(0), sum(1), sum(2)};
}

// b x + r < 0 -> x < -r/b, reversed where b < 0, and r < 0 where b = 0
IsolateCases IsolateLinear(const RelationSides& s, Term x, Term b, Term rest) {
  if (IsZeroForGood(b)) return {};
  const auto solved = [&](bool negative) {
    return s.between(Copy(x), -Copy(rest) / Copy(b), negative);
  };
  IsolateCases cases = s.isEquation() ? OneCase(solved(false)) : CasesBySign(s, b, solved);
  if (cases.empty() || !gAutoCasing || !(SignClass(b) & Sign::Zero)) return cases;
  if (s.isEquation()) cases.front().condition = ComparedWithZero(Kind::NotEqual, b);
  const OwnedTerm whole = s.between(Copy(b) * Copy(x), Stabilized(-Copy(rest)));
  cases.push_back(VanishingFactorCase(RelationSides(whole), b));
  return cases;
}

// a dy/dx -> a; null for what does not end in dy/dx
OwnedTerm FactorOfDerivative(std::span<const Term> derivative, Term term) {
  if (Is(term, Kind::Negation) || Is(term, Kind::Quotient)) {
    OwnedTerm factor = FactorOfDerivative(derivative, Child(term, 0));
    if (!factor) return factor;
    OwnedTerm whole = Copy(term);
    Put(whole, 0, std::move(factor));
    return whole;
  }
  const int place = ChildCount(term) - static_cast<int>(derivative.size());
  if (!Is(term, Kind::Product) || place < 0 || (place > 0 && HasOperatorUpTo(term, place - 1)) ||
      !std::ranges::equal(Children(term).subspan(place), derivative, TermsEqual))
    return {};
  return place == 0 ? Int(1) : Own(CopyChildRange(term, 0, place));
}

// a dy/dx + b dy/dx + r = 0 -> dy/dx = -r/(a + b)
IsolateCases IsolateDerivative(const RelationSides& s, std::span<const Term> derivative) {
  Terms factors, rest;
  for (OwnedTerm& summand : Operands(Kind::Sum, Expanded(Copy(s.side) - Copy(s.other)))) {
    OwnedTerm factor = FactorOfDerivative(derivative, summand);
    factor ? factors.push_back(std::move(factor)) : rest.push_back(std::move(summand));
  }
  const OwnedTerm factor = FullySimplified(Joined(Kind::Sum, std::move(factors)));
  const OwnedTerm moved = Joined(Kind::Sum, std::move(rest));
  bool remains = false;  // as in x (dy/dx)^2
  for (const Term sum : {Term(factor), Term(moved)})
    WalkTermTree(sum, [&](Term part) { remains |= bool(FactorOfDerivative(derivative, part)); });
  if (remains) return {};
  const int first = IndexInParent(derivative.front());
  const OwnedTerm whole(
      CopyChildRange(Parent(derivative.front()), first, first + std::ssize(derivative)));
  return IsolateLinear(s, whole, factor, moved);
}

// A x + B x = c -> x = (A + B)^-1 c,  x A + x B = c -> x = c (A + B)^-1
IsolateCases IsolateBesideMatrices(const RelationSides& s, Term x) {
  if (!s.isEquation()) return {};
  OwnedTerm whole = Copy(s.side) - Copy(s.other);
  const auto wholeAt = [&](int n) { return Expanded(Substituted(whole, x, Int(n))); };
  const auto factorOfX = [&] { return FullySimplified(wholeAt(1) - wholeAt(0)); };
  OwnedTerm factor = factorOfX();
  if (Is(Is(factor, Kind::Sum) ? Child(factor, 0) : factor, Kind::Negation)) {
    whole = -std::move(whole);
    factor = factorOfX();
  }
  if (IsZeroForGood(factor) || IsOblongMatrix(factor)) return {};
  const OwnedTerm moved = -wholeAt(0);
  if (ExpandsToZero(Copy(factor) * Copy(x) - Copy(moved) - Copy(whole)))
    return OneCase(s.between(Copy(x), InverseFactor(Copy(factor)) * Copy(moved)));
  if (ExpandsToZero(Copy(x) * Copy(factor) - Copy(moved) - Copy(whole)))
    return OneCase(s.between(Copy(x), Copy(moved) * InverseFactor(Copy(factor))));
  return {};
}

bool IsExponential(Term term) {
  return Is(term, Kind::Power) ||
         (Is(term, Kind::Application) && Is(Child(term, 0), Predefined::Exp));
}

// (e^x)^n and e^(n x) -> t^n
OwnedTerm InPowersOf(Term t, Term exponential, OwnedTerm term) {
  if (const int n = ExponentOver(exponential, term)) return Pow(Copy(t), n);
  ChangeChildren(term, [&](OwnedTerm part) { return InPowersOf(t, exponential, std::move(part)); });
  return term;
}

// (e^x)^2 - 5 e^x + 6 = 0 -> t^2 - 5 t + 6 = 0, since nothing tells that e^x stands in e^(-x)
IsolateCases IsolateQuadraticOf(Term exponential, Term relation) {
  const OwnedTerm declaration(NewDeclarationStatement(NewNameTerm("t"), TermClass(exponential)));
  const OwnedTerm t(NewVariableReference(declaration));
  IsolateCases cases = IsolateQuadraticStep(InPowersOf(t, exponential, Copy(relation)), t);
  for (IsolateCase& each : cases) each.relation = Substituted(each.relation, t, exponential);
  return cases;
}

constexpr auto kIsolateKindTable = KindTable<Step>(IsolateNoStep)
                                       .with(Kind::Sum, IsolateSumStep)
                                       .with(Kind::Negation, IsolateNegationStep)
                                       .with(Kind::SquareRoot, IsolateSquareRootStep)
                                       .with(Kind::Root, IsolateRootStep)
                                       .with(Kind::Product, IsolateProductStep)
                                       .with(Kind::Quotient, IsolateQuotientStep)
                                       .with(Kind::Power, IsolatePowerStep)
                                       .with(Kind::Application, IsolateFunctionStep)
                                       .with(Kind::Parentheses, IsolateParenthesesStep)
                                       .with(Kind::Matrix, IsolateMatrixStep);

}  // namespace

Kind ReversedRelationKind(Kind relation) {
  switch (relation) {
    case Kind::Less: return Kind::Greater;
    case Kind::Greater: return Kind::Less;
    case Kind::LessOrEqual: return Kind::GreaterOrEqual;
    case Kind::GreaterOrEqual: return Kind::LessOrEqual;
    default: return relation;
  }
}

void ExchangeRelationSides(Term relation) {
  if (!IsRelationTerm(relation)) return;
  Term left = DetachChild(relation, 0);
  SetChild(relation, 0, DetachChild(relation, 1));
  SetChild(relation, 1, left);
  SetKind(relation, ReversedRelationKind(KindOf(relation)));
}

bool IsZeroForGood(Term term) {
  const OwnedTerm simple = FullySimplified(Copy(term));
  return !HasName(simple) && (SignClass(simple) == Sign::Zero || IsInexactZero(simple));
}

IsolateCases IsolateStep(Term relation, int index) {
  const RelationSides sides(relation);
  if (index >= ChildCount(sides.side)) return {};
  return kIsolateKindTable[KindOf(sides.side)](sides, index);
}

std::span<const Term> FactorsFrom(Term factor) {
  const auto from = Children(Parent(factor)).subspan(IndexInParent(factor));
  return Is(Parent(factor), Kind::Product) ? from : from.first(1);
}

int ExponentOver(Term exponential, Term power) {
  if (!IsExponential(power) || KindOf(power) != KindOf(exponential) ||
      !TermsEqual(Child(power, 0), Child(exponential, 0)))
    return 0;
  const OwnedTerm n = FullySimplified(Copy(Child(power, 1)) / Copy(Child(exponential, 1)));
  return IsSignedIntegerTerm(n) ? TermToInteger(n) : 0;
}

// a x^2 + b x + r = 0 -> x = (-b +- sqrt(b^2 - 4 a r)) / (2 a)
// An inequality holds between these two places, or outside them.
IsolateCases IsolateQuadraticStep(Term relation, Term x) {
  const RelationSides s(relation);
  if (AwaitsOperand(x)) return IsolateDerivative(s, FactorsFrom(x));
  if (IsMatrixValued(s.side)) return IsolateBesideMatrices(s, x);
  if (IsExponential(x)) return IsolateQuadraticOf(x, relation);
  if (IsMatrixValued(s.other) && Occurs(x, s.other))
    if (IsolateCases cases = IsolateBesideMatrices(s, x); !cases.empty()) return cases;
  const auto [rest, b, a] = CoefficientsOf(s, x);
  if (Occurs(x, FullySimplified(Copy(rest)))) return IsolateBesideMatrices(s, x);
  if (IsZeroForGood(a)) return IsolateLinear(s, x, b, rest);
  const auto discriminant = [&](Rule tidied) {
    return Pow(tidied(Copy(b)), 2) - Int(4) * tidied(Copy(a)) * Copy(rest);
  };
  const OwnedTerm root =
      IsInexactZero(discriminant(FullySimplified)) ? Int(0) : Sqrt(discriminant(Unchanged));

  const auto place = [&](bool minus) {
    constexpr double kHalfTheDigits = 1e-8;
    const Untraced look;  // for any values, both forms are right
    OwnedTerm above = -Copy(b) + NegatedIf(minus, Copy(root));
    OwnedTerm below = Copy(b) + NegatedIf(minus, Copy(root));
    const auto share = FiniteValueOf(Copy(above) / Copy(below));
    if (!share || ComplexMagnitude(*share) >= kHalfTheDigits)
      return std::move(above) / (Int(2) * Copy(a));
    // Numbers cancel above, but not in x = -2 r/(b +- sqrt(b^2 - 4 a r)).
    OwnedTerm small = Int(-2) * Copy(rest) / std::move(below);
    return IsInexact(small) && !HasName(small) ? Own(CalculateTerm(small.release()))
                                               : std::move(small);
  };

  IsolateCases cases;
  // 0 may be no solution of what was multiplied by x, and which sign has sqrt(b^2)?
  if (s.isEquation() && HasName(b) && IsZeroForGood(rest)) {
    cases.push_back({s.between(Copy(x), -Copy(b) / Copy(a))});
    cases.push_back({s.between(Copy(x), Int(0))});
    return cases;
  }
  if (s.isEquation()) {
    for (bool minus : {false, true}) cases.push_back({s.between(Copy(x), place(minus))});
    return cases;
  }
  const int bend = SignClass(FullySimplified(Copy(a)));
  if ((bend != Sign::Positive && bend != Sign::Negative) ||
      SignClass(discriminant(FullySimplified)) != Sign::Positive)
    return {};
  const bool opensUp = bend == Sign::Positive, isInside = s.isLess() == opensUp;
  OwnedTerm atLower = s.between(Copy(x), place(opensUp), /*reversed=*/s.isLess() == isInside);
  OwnedTerm atUpper = s.between(Copy(x), place(!opensUp), /*reversed=*/s.isLess() != isInside);
  if (isInside) {
    ExchangeRelationSides(atLower);
    cases.push_back({std::move(atLower) * std::move(atUpper), {}, /*isFinal=*/true});
  } else {
    cases.push_back({std::move(atUpper)});
    cases.push_back({std::move(atLower)});
  }
  return cases;
}

// |a + i b|^2 -> a^2 + b^2, |u v|^2 -> |u|^2 |v|^2, |u/v|^2 -> |u|^2/|v|^2    all names being real
OwnedTerm SquareOfModulus(OwnedTerm u) {
  if (Is(u, Kind::Product) || Is(u, Kind::Quotient)) {
    ChangeChildren(u, SquareOfModulus);
    return u;
  }
  const OwnedTerm i = Named(Predefined::ImaginaryUnit), opposite = -Copy(i);
  OwnedTerm conjugate = Own(SubstituteSubterm(CopyTerm(u), i, opposite));
  return Expanded(std::move(u) * std::move(conjugate));
}

// |u| = c -> sqrt(|u|^2) = c -> |u|^2 = c^2
IsolateCases IsolateModulusStep(const RelationSides& s) {
  const OwnedTerm u = FullySimplified(WithCallsOpened(s.operand(0)));
  if (Contains(u, [](Term part) { return Is(part, Kind::Derivative); })) return {};
  OwnedTerm square = FullySimplified(SquareOfModulus(Copy(u)));
  if (MayBeNonReal(square)) return {};
  const OwnedTerm rooted = s.between(Sqrt(std::move(square)), Copy(s.other));
  return IsolateSquareRootStep(RelationSides(rooted), 0);
}

// |u| = c -> u = c or -u = c. Below a bound, each of the two holds only for its own sign of u.
IsolateCases IsolateAbsoluteStep(Term relation) {
  const RelationSides s(relation);
  if (!Is(s.side, Kind::AbsoluteValue) || IsMatrixValued(Child(s.side, 0))) return {};
  if (s.isEquation() && SignClass(s.other) == Sign::Negative) return {};
  if (MayBeNonReal(Child(s.side, 0))) return IsolateModulusStep(s);
  IsolateCases cases;
  for (bool minus : {false, true}) {
    cases.push_back({s.between(NegatedIf(minus, s.operand(0)), Copy(s.other))});
    if (s.isLess())
      cases.back().condition =
          Binary(minus ? Kind::Less : Kind::GreaterOrEqual, s.operand(0), Int(0));
  }
  return cases;
}
