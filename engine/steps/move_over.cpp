#include "engine/steps/move_over.h"

#include <algorithm>

#include "engine/calculus/singular_points.h"
#include "engine/calculus/variables.h"
#include "engine/steps/isolate_rules.h"

using namespace formula;

namespace {

constexpr int kMostRegroupRounds = 5;

// ---- Regrouping

bool IsProductOrQuotient(Term term) { return Is(term, Kind::Product) || Is(term, Kind::Quotient); }

// Only scalars may change their places and their brackets.
bool HasOnlyScalars(Term term) {
  return std::ranges::all_of(Children(term),
                             [](Term child) { return TermClass(child) <= NameClass::Variable; });
}

bool CanRegroup(Term target) {
  Term inner = Parent(target);
  if (!IsProductOrQuotient(inner)) return false;
  Term outer = Parent(inner);
  return (IsProductOrQuotient(outer) || Is(outer, Kind::Negation)) && HasOnlyScalars(inner) &&
         HasOnlyScalars(outer);
}

// a/b -> a (1/b)
Term QuotientToProduct(Term target) {
  Term quotient = Parent(target);
  const int index = IndexInParent(target);
  Put(quotient, 1, Int(1) / Take(quotient, 1));
  SetKind(quotient, Kind::Product);
  return Child(quotient, index);
}

// a (b t) c -> a b t c
void SpliceIntoParent(Term product) {
  Term outer = Parent(product);
  int place = IndexInParent(product);
  const OwnedTerm emptied(RemoveChild(outer, place));
  for (OwnedTerm& factor : TakeChildren(product)) InsertTermChild(outer, place++, factor.release());
}

// -(b t) -> b t (-1),  (b t)/c -> b t (1/c)
void AbsorbParent(Term product) {
  Term outer = Parent(product);
  AppendChild(product, (Is(outer, Kind::Negation) ? Int(-1) : Int(1) / Take(outer, 1)).release());
  ReplaceTermInParent(outer, DetachFromParent(product));
}

// a/(b t) -> (1/t) (a/(b 1))
Term DenominatorFactorToProduct(Term target) {
  Term quotient = Parent(Parent(target));
  Term reciprocal = MakeQuotient(NewOneTerm(), SwapIntoParent(target, NewOneTerm()));
  Term product = MakeProduct(reciprocal, nullptr);
  SetChild(product, 1, SwapIntoParent(quotient, product));
  return reciprocal;
}

Term RegroupOnce(Term target) {
  if (Is(Parent(target), Kind::Quotient)) target = QuotientToProduct(target);
  Term product = Parent(target);
  if (Is(Parent(product), Kind::Product))
    SpliceIntoParent(product);
  else if (IndexInParent(product) == 0)
    AbsorbParent(product);
  else
    return DenominatorFactorToProduct(target);
  return target;
}

// The operator that holds the target is a side of an equation, or an operand of one.
bool IsNearTopOfEquation(Term target) {
  Term above = Parent(Parent(target));
  return Is(above, Kind::Equal) || Is(Parent(above), Kind::Equal);
}

// ---- Moving

// t/b = c -> (1/b) t = c -> 1/b = c/t
// Where c is not 0, nor is t.
IsolateCases MoveNumerator(const RelationSides& s) {
  const bool mayBeZero = !s.isEquation() || !IsNeverZero(s.other);
  const ScopedSet casing(gAutoCasing, gAutoCasing && mayBeZero);
  IsolateCases cases =
      IsolateStep(s.between((Int(1) / s.operand(1)) * s.operand(0), Copy(s.other)), 0);
  if (s.isEquation() && !cases.empty() && !IsZeroTerm(Child(cases.front().relation, 0)))
    Put(cases.front().relation, 1, DividedFromRight(Copy(s.other), Child(s.side, 0)));
  return cases;
}

// Whether the target alone decides how the side compares with 0.
bool DecidesSign(const RelationSides& s, int index) {
  if (!IsProductOrQuotient(s.side) || IsNumberButZero(Child(s.side, index))) return false;
  if (Is(s.side, Kind::Quotient))
    return index == 0 && (s.isEquation() || IsNeverZero(Child(s.side, 1)));
  OwnedTerm rest = Copy(s.side);
  RemoveChildRange(rest, index, index + 1);
  return IsNeverZero(Unwrapped(std::move(rest)));
}

// t/b = 0 -> 0 = t
IsolateCases MoveAcrossToZero(Term relation, int index) {
  IsolateCases cases = IsolateStep(relation, index);
  for (IsolateCase& each : cases) ExchangeRelationSides(each.relation);
  return cases;
}

// x^2 = 2 x -> x = 2 loses x = 0, but x y = 3 x -> y = 3 says nothing of x. In s = v t, s is 0 with
// t only because the equation itself says so.
bool DropsSolution(const RelationSides& s, int index) {
  if (!s.isEquation() || !IsProductOrQuotient(s.side)) return false;
  Term divisor = Child(s.side, index);
  OwnedTerm rest = Copy(s.side);
  Put(rest, index, Int(1));
  const OwnedTerm left = Simplified(std::move(rest));
  const OwnedTerm right = Simplified(Copy(s.other) / Copy(divisor));
  bool drops = false;
  WalkTermTree(divisor, [&](Term x) {
    if (drops || !FindVarRecord(x) || !(Occurs(x, left) || Occurs(x, right))) return;
    if (!Occurs(x, s.other) && !IsKnownZero(s.other)) return;
    drops = std::ranges::any_of(ZerosOf(divisor, x),
                                [&](double place) { return IsZeroAt(place, s.other, x); });
  });
  return drops;
}

// A matrix leaves a product only at one of its ends, and nothing leaves from behind an operator.
bool CanLeaveProduct(Term product, int index) {
  const bool atAnEnd = index == 0 || index == ChildCount(product) - 1;
  const NameClass highest = atAnEnd ? NameClass::Matrix : NameClass::Variable;
  return std::ranges::all_of(Children(product).first(index + 1),
                             [&](Term factor) { return TermClass(factor) <= highest; });
}

// a + t + b = c -> (a + b) + t = c -> a + b = c - t
IsolateCases MoveOverNaryOperand(const RelationSides& s, int index) {
  const Kind kind = KindOf(s.side);
  if (kind == Kind::Product && !CanLeaveProduct(s.side, index)) return {};
  OwnedTerm rest = Copy(s.side);
  OwnedTerm target(RemoveChild(rest, index));
  rest = Unwrapped(std::move(rest));

  const bool staysFirst = index == 0 && IsMatrixValued(target);
  OwnedTerm pair = staysFirst ? Binary(kind, std::move(target), std::move(rest))
                              : Binary(kind, std::move(rest), std::move(target));
  return IsolateStep(s.between(std::move(pair), Copy(s.other)), staysFirst ? 1 : 0);
}

}  // namespace

Term WidenMoveOverTarget(Term target) {
  while (IsUnaryTerm(Parent(target)) || Is(Parent(target), Kind::Application) ||
         Is(Parent(target), Kind::Subscript))
    target = Parent(target);
  return target;
}

Term RegroupFactorChain(Term target) {
  for (int round = 0; round < kMostRegroupRounds && CanRegroup(target); ++round) {
    target = RegroupOnce(target);
    if (IsNearTopOfEquation(target)) break;
  }
  return target;
}

IsolateCases MoveWholeSide(Term relation) {
  const RelationSides s(relation);
  return OneCase(s.between(Int(0), Copy(s.other) - Copy(s.side)));
}

IsolateCases MoveOverStep(Term relation, int index) {
  const RelationSides s(relation);
  if (DecidesSign(s, index) && IsKnownZero(s.other)) return MoveAcrossToZero(relation, index);
  const ScopedSet casing(gAutoCasing, gAutoCasing || DropsSolution(s, index));
  if (Is(s.side, Kind::Quotient) && index == 0) return MoveNumerator(s);
  if (IsNaryTerm(s.side)) return MoveOverNaryOperand(s, index);
  return IsolateStep(relation, IsBinaryTerm(s.side) ? 1 - index : index);
}
