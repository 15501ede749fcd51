// What the files of isolate steps share. Private to them.
#pragma once

#include "engine/algebra/formula.h"
#include "engine/algebra/sign_class.h"
#include "engine/calculus/variables.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/steps/isolate_steps.h"

// A relation taken apart. The terms are only lent.
struct RelationSides {
  explicit RelationSides(Term relation)
      : side(Child(relation, 0)), other(Child(relation, 1)), kind(KindOf(relation)) {}

  bool isEquation() const { return kind == Kind::Equal; }
  bool isLess() const { return kind == Kind::Less || kind == Kind::LessOrEqual; }
  OwnedTerm operand(int index) const { return formula::Copy(Child(side, index)); }
  // The same relation, or the reversed one, between other terms.
  OwnedTerm between(OwnedTerm left, OwnedTerm right, bool reversed = false) const {
    return formula::Binary(reversed ? ReversedRelationKind(kind) : kind, std::move(left),
                           std::move(right));
  }

  Term side;
  Term other;
  Kind kind;
};

inline IsolateCases OneCase(OwnedTerm relation) {
  IsolateCases cases;
  cases.push_back({std::move(relation)});
  return cases;
}

// Of r t = 0, where r is never 0, only t = 0 can be told; of 2 t = 0, nothing about the 2.
inline bool IsKnownZero(Term term) {
  return SignClass(formula::Simplified(formula::Copy(term))) == Sign::Zero;
}
inline bool IsNeverZero(Term term) { return !(SignClass(term) & Sign::Zero); }
inline bool IsNumberButZero(Term term) { return !HasName(term) && IsNeverZero(term); }

inline bool IsMatrixValued(Term term) { return TermClass(term) == NameClass::Matrix; }

inline OwnedTerm InverseFactor(OwnedTerm factor) {
  using namespace formula;
  return TermClass(factor) > NameClass::Variable ? Pow(std::move(factor), -1)
                                                 : Int(1) / std::move(factor);
}

// a/c, or a c^-1 for matrices, since A/C is C^-1 A
inline OwnedTerm DividedFromRight(OwnedTerm a, Term c) {
  using namespace formula;
  return IsMatrixValued(a) && IsMatrixValued(c) ? std::move(a) * InverseFactor(Copy(c))
                                                : std::move(a) / Copy(c);
}

inline IsolateCase AsItStands(const RelationSides& sides) {
  return {
      sides.between(formula::Copy(sides.side), formula::Copy(sides.other)), {}, /*isFinal=*/true};
}
// The inverse of a function without negative values says nothing of a negative c, where
// g(u) > c -> `above`, and g(u) < c never holds. A c with a value has been tried out.
IsolateCases CasesByRange(const RelationSides& sides, IsolateCases cases, IsolateCase above,
                          bool reachesZero);

enum class Slope { Rising, Falling, Unknown };
// Of b^u, and of the logarithm to the base b.
Slope SlopeForBase(Term base);
// Where it is real.
Slope SlopeOf(Predefined function);

IsolateCases IsolateSquareRootStep(const RelationSides& sides, int index);
IsolateCases IsolateRootStep(const RelationSides& sides, int index);
IsolateCases IsolatePowerStep(const RelationSides& sides, int index);
IsolateCases IsolateFunctionStep(const RelationSides& sides, int index);
