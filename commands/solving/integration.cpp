#include "commands/solving/integration.h"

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

Term SubstituteFirst(Parts parts) { return IntegrateByUSubStep(parts.front()); }

void RewriteIntegral(const std::vector<SelectionEntry>& entries, Term (*step)(Parts),
                     DerivationCode code) {
  ComputeOnCopies(entries, {}, [&](std::span<const SelectionEntry> copied) {
    const Term statement = StatementOfSelection(copied.front());
    const ScopedSet computing(gComputingStatement, statement);
    const std::vector<SelectedPart> parts = PartsOfEntries(copied);
    for (const auto [term, range] : parts) RecordSelectionPath(statement, term, range);
    AppendPathWord(kEndOfSelections);
    // A plot has several formulas.
    const int place = IndexInParent(WholeFormula(parts.front().term));
    const StepProof proof(code, Child(statement, place), {Child(statement, place)});
    const Term result = step(parts);
    proof.require(Child(statement, place));
    AttachDerivationStep(code, statement);
    TermChanged(result);
    AddToSelection(result);
  });
}

std::vector<SelectedPart> RecordedParts(Term conclusion, StepWords words) {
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
  FindSelectedIntegral(PartsOfEntries(SelectedEntries()));
  RewriteIntegral(CopySelectionList(), IntegrateByPartsStep, DerivationCode::IntegrateByParts);
}

void DoIntegrateByUSubCommand() {
  const CommandScope scope;
  if (!FirstSelectedTerm() || IsStatementTerm(FirstSelectedTerm()))
    oRaiseError(Message::BadSubstitutionSelection);
  RewriteIntegral({CopySelectionList().front()}, SubstituteFirst,
                  DerivationCode::IntegrateBySubstitution);
}

void ReapplyIntegrateByParts(Term conclusion, StepWords words) {
  IntegrateByPartsStep(RecordedParts(conclusion, words));
}

void ReapplyIntegrateByUSub(Term conclusion, StepWords words) {
  SubstituteFirst(RecordedParts(conclusion, words));
}
