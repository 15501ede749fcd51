/*
 * Walks through terms and gives temporary numbers to the names without a value, following
 * definitions down to the names they rest on. Each number comes from the trial's own range, is
 * fitted to the bounds known for the name, and is held by a scope in this object. A name that
 * already has a temporary value is passed over, so lendToBounds has to come before lendTo if names
 * in bounds are to get whole numbers. Afterwards adaptTo may scale the lent numbers until given
 * relations hold.
 */
#include "engine/steps/trial_values.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "engine/algebra/formula.h"
#include "engine/calculus/singular_points.h"
#include "engine/calculus/variables.h"
#include "engine/names/binding.h"
#include "engine/names/declarations.h"
#include "engine/names/term_class.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/known_values.h"
#include "portable/runtime/scoped.h"

using namespace formula;

namespace {

// The constants k_1, k_2, ... of a solution that repeats itself.
bool IsArbitraryInteger(Term name) {
  return Is(name, Kind::Subscript) && Is(Child(name, 0), Kind::DeclaredName) &&
         NameText(Child(name, 0)) == gEngineOptions->integerName;
}

// A relation that cannot be evaluated counts as one that does not hold.
bool Holds(Term relation) {
  const auto truth = Attempt([&] { return EvaluateToReal(relation); });
  return truth && *truth == 1;
}

OwnedTerm SingleName(Term base, int index) {
  return Own(MakeSubscript(CopyTerm(base), NewIntegerTerm(index)));
}

}  // namespace

bool RunsThroughNames(Term term) {
  if (!Is(term, Kind::Subscript) || IsElement(term)) return false;
  if (FindVarRecord(term) && ValueInSight(term)) return false;
  return std::ranges::any_of(OperatorsOver(term), [&](Term op) {
    return kCountingOperators.contains(KindOf(op)) && Occurs(BoundVariableOf(op), Child(term, 1));
  });
}

bool HasSingleValues(Term base) {
  const VarRecord* record = FindVarRecord(base);
  return record && std::ranges::any_of(record->subscripts, [&](const auto& entry) {
           const SubscriptKey& index = entry.first;
           return !index.declaration && ValueInSight(SingleName(base, index.number));
         });
}

void TrialValues::lendTo(Term term) {
  // Where x_2 = 5 is known, x_k cannot have one number for all k, so x_0, x_1 and so on get their
  // own. Without such a value x_k is treated like other names.
  if (RunsThroughNames(term) && HasSingleValues(Child(term, 0))) {
    lendToSingles(Child(term, 0));
    return lendTo(Child(term, 1));
  }
  if (!FindVarRecord(term) || IsElement(term)) {
    if (IsUndeclaredName(term)) lendToUndeclared(term);
    for (Term child : Children(term)) lendTo(child);
    return;
  }
  const NameValue definition = LookupNameValue(term, /*guess=*/false);
  if (definition.temporary || definition.isTable()) return;
  if (definition.value) {
    // Each definition is entered once, which also ends the descent when a name is defined by way
    // of itself.
    if (definitions_.insert(definition.value).second) lendTo(definition.value);
  } else if (TermClass(term) <= NameClass::Variable) {
    lendAnyway(term);
  }
}

void TrialValues::lendToBounds(Term term) {
  const int first = Is(term, Kind::Summation) ? 1 : Is(term, Kind::IteratedProduct) ? 2 : 0;
  // Set anew at every node, so that the summand of a sum does not inherit the whole numbers of its
  // bounds.
  const ScopedSet whole(inBounds_, first > 0);
  for (int i = first; first > 0 && i < ChildCount(term); ++i) lendTo(Child(term, i));
  for (Term child : Children(term)) lendToBounds(child);
}

void TrialValues::lendAnyway(Term name) {
  const double value = nextValueWithin(LookupNameBounds(name));
  // The unscaled number is kept beside the scope, since adaptTo multiplies it afresh for each
  // factor.
  Lent& lent = lent_.emplace_front(name);
  lent.value = inBounds_                  ? std::ceil(value) + 2
               : IsArbitraryInteger(name) ? std::ceil(value)
                                          : value;
  lent.scope.set(lent.value);
}

// To those that the page does not tell, for the first places of a sum.
void TrialValues::lendToSingles(Term base) {
  constexpr int kPlaces = 10;
  // Lent keeps only the bare term, so singles_ owns these names; declared before lent_, it is
  // destroyed after it.
  for (int i = 0; i < kPlaces; ++i) lendTo(singles_.emplace_front(SingleName(base, i)));
}

void TrialValues::lendToUndeclared(Term name) {
  TemporaryValue& place = PlaceOfUndeclared(name);
  if (place) return;
  const double value = nextValueWithin({});
  undeclared_.emplace_front(place, TemporaryValue{static_cast<char>(ValueType::Real),
                                                  inBounds_ ? std::ceil(value) + 2 : value});
  ++gChangesOfGrounds;
}

bool TrialValues::adaptTo(std::span<const Term> relations) {
  // A lent 0.8 is tried as 0.8, -0.8, 0, 16 and -16. With three names that makes at most 125
  // combinations, the last name changing fastest.
  constexpr double kFactors[] = {1, -1, 0, 20, -20};
  constexpr std::size_t kMostNames = 3;
  if (std::ranges::all_of(relations, Holds)) return true;

  std::vector<Lent*> names;
  for (Lent& lent : lent_)
    if (names.size() < kMostNames &&
        std::ranges::any_of(relations, [&](Term relation) { return Occurs(lent.name, relation); }))
      names.push_back(&lent);
  const auto tryFrom = [&](auto next, std::size_t first) -> bool {
    if (first == names.size()) return std::ranges::all_of(relations, Holds);
    // The search stops at the first combination that fits and leaves its numbers in place; after a
    // failure the last ones tried remain.
    return std::ranges::any_of(kFactors, [&](double factor) {
      names[first]->scope.set(factor * names[first]->value);
      return next(next, first + 1);
    });
  };
  return tryFrom(tryFrom, 0);
}

double TrialValues::nextValueWithin(const NameBounds& bounds) {
  // Steps by the golden ratio keep the shares apart: 0.618, 0.236, 0.854. Trial::First makes
  // 0.809, 0.618, 0.927 of them, Trial::Second 1.854, 2.427, 1.618, which is the opposite ranking.
  share_ = std::fmod(share_ + std::numbers::phi, 1);
  const auto valueOf = [](Term bound) { return bound ? FiniteValueOf(bound) : std::nullopt; };
  const double value = nextUnboundValue() * (inBounds_ ? 1 : factor_);
  return NumberBetween(valueOf(bounds.lower), valueOf(bounds.upper), value);
}

double TrialValues::nextUnboundValue() {
  ++count_;
  switch (trial_) {
    case Trial::First: return (1 + share_) / 2;
    case Trial::Second: return 3 / (1 + share_);
    case Trial::Small: return (2 - share_) / 20;
    // The product is taken before the remainder: 9, 13, 6 and so on, between 5 and 15, repeating
    // only after 11 names.
    case Trial::Whole: return 5 + 4 * count_ % 11;
    case Trial::Large: return 40 + 23 * count_ % 61;
  }
  return 0;
}
