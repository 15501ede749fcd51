// The last word on every step: what it makes of a formula is tried in numbers before it counts.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "engine/names/binding.h"
#include "engine/steps/comparison.h"
#include "engine/steps/selected_part.h"
#include "engine/terms/derivation.h"
#include "engine/terms/owned.h"
#include "portable/runtime/scoped.h"

// Whether infinity or "?" stands in the term.
bool HasNoValue(Term term);

// Whether the equation holds while the operator's variable x runs through its numbers: an identity,
// or in the calculus x^2 = u, where u moves with x. But x^2 = 4 holds at single places.
bool HoldsUnder(Term op, Term equation);

// While it lives, what has been concluded from a relation gives none of its names a value: while
// y = 0 is made of x y = 0, x = 0 may stand there alone.
class Unsolved {
 public:
  explicit Unsolved(Term relation);

 private:
  BoundNames names_;
};

// The names in the term whose values come from equations that were solved.
void CollectSolvedNames(Term term, std::vector<OwnedTerm>& names);
// While it lives, the unknowns of a relation have no value that another equation was solved for:
// with x = pi/6 from another exercise, sin(x) = 0.7 is about an x of its own.
class OwnUnknowns {
 public:
  // The part stands in the relation, or is all of it.
  explicit OwnUnknowns(Term part);

 private:
  BoundNames names_;
};

// Made before a step, and asked once its result is there. What cannot be judged, passes.
class StepProof {
 public:
  // The source is what the step is about to change; the place is where it stands in a statement.
  StepProof(DerivationCode code, Term source, SelectedPart place);

  // Raises `StepDisproved`, or `LimitNotReached`, when the result has lost what the step should
  // keep.
  void require(Term result) const;
  // For one of several cases that are still to be made, each under its conditions.
  void requireInCase(Term result, std::span<const Term> conditions) const;
  // Also of an inequality, no range may be lost.
  void requireThroughout(Term result, std::span<const Term> conditions) const;

 private:
  void require(Term result, Assumed assumed) const;

  DerivationCode code_;
  OwnedTerm source_;
  std::vector<OwnedTerm> boundAround_;
  bool isSolution_ = false;
  const ScopedSet<bool> rules_;
};

// What the step makes of a copy of the part at that place, which it takes over.
OwnedTerm ProvenResult(DerivationCode code, OwnedTerm part, SelectedPart place,
                       const std::function<Term(Term)>& step);

// Whether x = c, to which steps have led from the equation, solves it: squaring lets x = 2 into
// sqrt(x + 7) = x - 5. Where a name has no value, only a division by 0 tells.
Verdict JudgeSolution(Term solution, Term equation);

// Whether more than one name in the term has no value.
bool HasSeveralOpenNames(Term term);
// Whether the relation is false for some positive numbers of which `before` is true, as x - y > -1
// leads to (x - y)^2 > 1. What the notebook says of the names holds for them.
bool IsFalseForPositive(Term relation, Term before);
