/*
 * Integrates by parts or by substitution on copies of the selected formula, and replays both from
 * recorded words. The commands widen a selected function name to its application, then share
 * RewriteIntegral, which records the paths, takes the step under a proof and attaches the
 * derivation. The replays read the paths back and call the same step functions on the conclusion.
 */
#include "commands/solving/integration.h"

#include <algorithm>

#include "commands/driver.h"
#include "engine/steps/by_parts.h"
#include "engine/steps/proof.h"
#include "engine/terms/sources.h"
#include "notebook/cascade/cascade.h"
#include "portable/runtime/error.h"
#include "view/refresh.h"
#include "view/typing/entries.h"

namespace {

using Parts = std::span<const SelectedPart>;

// A double click on the ln of ln(x) selects that name alone; what is meant is ln(x).
SelectionEntry WithItsArgument(const SelectionEntry& entry) {
  Term function = entry.term;
  // Climbs from the name through exponents and indices: in sin^2(x) from sin to sin^2, the
  // function of the application. The test for index 0 keeps a selected exponent or argument as it
  // is.
  while ((Is(Parent(function), Kind::Power) || Is(Parent(function), Kind::Subscript)) &&
         IndexInParent(function) == 0)
    function = Parent(function);
  const bool isApplied = Is(Parent(function), Kind::Application) && IndexInParent(function) == 0;
  return isApplied && !IsCaret(entry) ? SelectionEntry{Parent(function)} : entry;
}

std::vector<SelectionEntry> SelectedFactors() {
  std::vector<SelectionEntry> entries = CopySelectionList();
  std::ranges::transform(entries, entries.begin(), WithItsArgument);
  return entries;
}

// Substitution has one u, so only the first part counts.
Term SubstituteFirst(Parts parts) { return IntegrateByUSubStep(parts.front()); }

void RewriteIntegral(const std::vector<SelectionEntry>& entries, Term (*step)(Parts),
                     DerivationCode code) {
  ComputeOnCopies(entries, {}, [&](std::span<const SelectionEntry> copied) {
    const Term statement = StatementOfSelection(copied.front());
    const ScopedSet computing(gComputingStatement, statement);
    const std::vector<SelectedPart> parts = PartsOfEntries(copied);
    // The paths must be taken before the step rewrites the formula they lead through. The number
    // of parts varies, so an end word closes the list.
    for (const auto [term, range] : parts) RecordSelectionPath(statement, term, range);
    AppendPathWord(kEndOfSelections);
    // A graph's statement has several.
    const Term formula = WholeFormula(parts.front().term);
    // The step may replace the formula's term, so its index is kept, and the proof is given
    // whatever stands at that place afterwards.
    const int place = IndexInParent(formula);
    const StepProof proof(code, formula, {formula});
    const Term result = step(parts);
    proof.require(Child(statement, place));
    AttachDerivationStep(code, statement);
    TermChanged(result);
    AddToSelection(result);
  });
}

std::vector<SelectedPart> RecordedParts(Term conclusion, StepWords words) {
  // Each call uses up one path and returns the words behind it, where the next path begins.
  return FindRecordedParts(words, [&](StepWords path, SelectedPart& part) {
    SelectionEntry entry;
    path = FindRecordedSelection(conclusion, path, entry);
    part = {entry.term, entry.code};
    return path;
  });
}

}  // namespace

void DoIntegrateByPartsCommand() {
  const CommandScope scope;
  const std::vector<SelectionEntry> factors = SelectedFactors();
  // The result is not used. An error raised here comes before RewriteIntegral has made a copy.
  FindSelectedIntegral(PartsOfEntries(factors));
  RewriteIntegral(factors, IntegrateByPartsStep, DerivationCode::IntegrateByParts);
}

void DoIntegrateByUSubCommand() {
  const CommandScope scope;
  // Also guards the front() below, which needs a selected entry.
  if (!FirstSelectedTerm() || IsStatementTerm(FirstSelectedTerm()))
    oRaiseError(Message::BadSubstitutionSelection);
  RewriteIntegral({SelectedFactors().front()}, SubstituteFirst,
                  DerivationCode::IntegrateBySubstitution);
}

void ReapplyIntegrateByParts(Term conclusion, StepWords words) {
  IntegrateByPartsStep(RecordedParts(conclusion, words));
}

void ReapplyIntegrateByUSub(Term conclusion, StepWords words) {
  SubstituteFirst(RecordedParts(conclusion, words));
}
