/*
 * Gives each kind of engine case a function that takes over one term and returns an Outcome: a
 * term, a complex number or text. Functions that turn a term into a term enter the table through
 * Step, while those that work on marked parts first put the input into a ScratchTheory and read
 * its body afterwards. Plain wraps another operation and turns gRepeatSimplify off around it.
 * FindOperation looks a name up in the table and hands back the bare function pointer.
 */
#include "operations.h"

#include "engine/algebra/collect.h"
#include "engine/algebra/expand.h"
#include "engine/algebra/factor.h"
#include "engine/algebra/simplify.h"
#include "engine/numeric/calculate.h"
#include "engine/numeric/evaluator.h"
#include "engine/steps/by_parts.h"
#include "engine/steps/commute.h"
#include "engine/steps/isolate_core.h"
#include "engine/steps/macro_steps.h"
#include "engine/steps/proof.h"
#include "engine/steps/taylor.h"
#include "engine/terms/build.h"
#include "engine/terms/numbers.h"
#include "engine/terms/options.h"
#include "engine/terms/term_text.h"
#include "portable/runtime/error.h"
#include "portable/runtime/scoped.h"
#include "tests/support/notation.h"
#include "tests/support/scratch_theory.h"

namespace {

// Ownership leaves the OwnedTerm before the step runs and the result is owned anew. A step used
// here therefore has to take over its argument and return a term that belongs to the caller.
template <Term (*step)(Term)>
Outcome Step(OwnedTerm input) {
  return OwnedTerm(step(input.release()));
}

// As the command does it.
Outcome LHopital(OwnedTerm limit) {
  // Built while limit still holds its term, because the release in the next line takes that term
  // away.
  const StepProof proof(DerivationCode::LimitViaLHopital, limit, {limit});
  OwnedTerm slopes(LHopitalStep(limit.release()));
  proof.require(slopes);
  return slopes;
}

// Releases the term it has read, so the caller has to build it into a larger term.
Term Named(std::string_view name) { return ReadCaseTerm(name).release(); }

Term FactorAsCommand(Term term) {
  const ScopedSet once(gRepeatSimplify, false);
  return FactorThroughout(term);
}

// Multiplies the term by a derivative operator in x and leaves the differentiating to the
// simplifier.
Term DerivativeByX(Term term) {
  return SimplifyUntilStable(MakeProduct(NewUnaryTerm(Kind::Derivative, Named("x")), term));
}

// The integrand is written out as the product of the term, the name d and the name x, and
// simplifying carries the integration out.
Term IntegralByX(Term term) {
  return SimplifyUntilStable(
      NewUnaryTerm(Kind::Integral, MakeProduct3(term, Named("d"), Named("x"))));
}

Outcome NumericValue(OwnedTerm input) {
  const auto [re, im] = EvaluateToComplex(input);
  return std::complex<double>(re, im);
}

Outcome LinearText(OwnedTerm input) { return TermText(input); }

// ---- Commands that work on marked parts

template <Operation operation>
Outcome Plain(OwnedTerm input) {
  // Stays set for the whole operation, since the return expression is evaluated before this local
  // is destroyed. ISOC and ISOS differ only in this wrapper.
  const ScopedSet once(gRepeatSimplify, false);
  return operation(std::move(input));
}

// Fixes gAutoCasing as a template argument, so that one function body serves the rows for both
// settings.
enum class Casing { Off, On };

// A single case is returned as the term left in the scratch theory. Any other number gives text:
// cases A and B, with B under a condition C, read "A or C: B", and no case at all gives an empty
// text.
template <IsolateGoal goal, Casing casing>
Outcome Rearranged(OwnedTerm input) {
  const ScopedSet autoCasing(gAutoCasing, casing == Casing::On);
  const ScratchTheory scratch(std::move(input));
  const auto selection = AnalyseIsolateSelection(scratch.parts());
  if (!selection) return "nothing";
  TheoryServices theories;
  IsolateRun run(*selection, goal);
  const std::vector<IsolatedCase> cases = run.run(theories);
  // An error kept by the run is raised before the cases are looked at, so that a failed run does
  // not pass for a result.
  RaiseIfError(run.pendingError());
  if (cases.size() == 1) return scratch.body();

  std::string text;
  for (const IsolatedCase& each : cases) {
    if (!text.empty()) text += " or ";
    for (Term condition : ConditionsAbove(each.relation)) text += CaseText(condition) + ": ";
    text += CaseText(each.relation);
  }
  return text;
}

Outcome ByParts(OwnedTerm input) {
  const ScratchTheory scratch(std::move(input));
  IntegrateByPartsStep(scratch.parts());
  return scratch.body();
}

Outcome SimplifiedWithCasing(OwnedTerm input) {
  const ScopedSet autoCasing(gAutoCasing, true);
  return Step<SimplifyUntilStable>(std::move(input));
}

Outcome BySubstitution(OwnedTerm input) {
  const ScratchTheory scratch(std::move(input));
  // Works on the first marked part alone.
  IntegrateByUSubStep(scratch.parts().at(0));
  return scratch.body();
}

// The input is a row of the function of x, the point and the highest order.
Outcome TaylorSeries(OwnedTerm input) {
  const OwnedTerm x = ReadCaseTerm("x");
  // Point and order are read before child 0 is taken out of the row. An order of 3 is passed on as
  // 4.
  const TaylorParameters parameters{x, Child(input, 1), TermToInteger(Child(input, 2)) + 1};
  const ScopedSet words(gPathWords);
  return OwnedTerm(TaylorStep(DetachChild(input, 0), parameters));
}

// A new operation is one more row.
constexpr std::pair<std::string_view, Operation> kOperations[] = {
    {"S1", Step<SimplifyTermOnce>},
    {"S", Step<SimplifyUntilStable>},
    {"SC", SimplifiedWithCasing},
    {"X", Step<ExpandTerm>},
    {"MX", Step<MiniExpandTerm>},
    {"C", Step<CollectStep>},
    {"F", Step<FactorAsCommand>},
    {"FN", Step<FactorNiceTerm>},
    {"FR", Step<FactorOverRealsTerm>},
    {"V", Step<CalculateStep>},
    {"D", Step<DerivativeByX>},
    {"I", Step<IntegralByX>},
    {"N", NumericValue},
    {"P", LinearText},
    {"ISO", Plain<Rearranged<IsolateGoal::Isolate, Casing::Off>>},
    {"ISOC", Plain<Rearranged<IsolateGoal::Isolate, Casing::On>>},
    {"ISOS", Rearranged<IsolateGoal::Isolate, Casing::On>},
    {"MO", Plain<Rearranged<IsolateGoal::MoveOver, Casing::Off>>},
    {"MOC", Plain<Rearranged<IsolateGoal::MoveOver, Casing::On>>},
    {"COM", Step<CommuteStep>},
    {"T", TaylorSeries},
    {"T0", Plain<TaylorSeries>},
    {"BP", ByParts},
    {"US", BySubstitution},
    {"PAIR", Step<FactorPairStep>},
    {"UNION", Step<UnionListStep>},
    {"SORT", Step<SortListStep>},
    {"CS", Step<CompleteSquareStep>},
    {"NEWTON", Step<NewtonSolveStep>},
    {"LS", Step<LimitSubstituteStep>},
    {"LH", LHopital},
};

}  // namespace

Operation FindOperation(std::string_view name) {
  // Names must match whole and in case, so "S" does not stop at "SC" and the order of the rows
  // does not matter while the names differ.
  for (const auto& [known, operation] : kOperations)
    if (known == name) return operation;
  return nullptr;
}
