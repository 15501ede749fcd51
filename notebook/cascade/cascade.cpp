#include "notebook/cascade/cascade.h"

#include <algorithm>
#include <unordered_set>

#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/names/own_of_graph.h"
#include "engine/numeric/tables/table.h"
#include "engine/terms/build.h"
#include "engine/terms/host.h"
#include "engine/terms/options.h"
#include "engine/terms/questions.h"
#include "engine/terms/sources.h"
#include "engine/terms/term_text.h"
#include "notebook/cascade/definitions.h"
#include "notebook/notebook_calls.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "portable/runtime/error.h"

int gCascadeSuspended = 0;

namespace {

void DropDerivation(Term conclusion) {
  if (Notebook* notebook = NotebookOfTerm(conclusion)) notebook->dequeue(conclusion);
  FreeDerivationSteps(conclusion);
  ClearDependencies(conclusion);
  ConclusionError(conclusion) = Message::None;
  SetStatementBit(conclusion, StatementBit::Stale, false);
}

// Hands the selected statements to a command.
template <class Command>
void RunCascadeCommand(Command command) {
  if (!gCurrentNotebook) return;
  const std::vector<Term> selected = SelectedStatements();
  if (selected.empty()) oRaiseError(Message::NothingSelected);
  const ScopedHiliteOff hiliteOff;
  command(selected);
}

}  // namespace

std::vector<Term> DependentsOf(Term statement) {
  const Notebook* notebook = NotebookOfTerm(statement);
  if (!notebook) return {};
  std::vector<Term> dependents = FollowersOf(statement);
  std::erase_if(dependents, [&](Term other) { return NotebookOfTerm(other) != notebook; });
  std::ranges::sort(dependents, ComesBeforeInNotebook);
  const auto repeated = std::ranges::unique(dependents);
  dependents.erase(repeated.begin(), repeated.end());
  return dependents;
}

std::unordered_set<Term> AllSourcesOf(Term statement) {
  std::unordered_set<Term> found;
  std::vector<Term> open{statement};
  while (!open.empty()) {
    const Term next = open.back();
    open.pop_back();
    if (!HasSourceList(next)) continue;
    for (Term source : Sources(next))
      if (found.insert(source).second) open.push_back(source);
  }
  return found;
}

void MakeConclusion(Term statement, Term source, std::span<const Term> extraSources) {
  if (Is(statement, Kind::Conclusion)) DropDerivation(statement);
  SetKind(statement, Kind::Conclusion);
  SetStatementBit(statement, StatementBit::Stale | StatementBit::GraphGenerated, false);
  if (source) AppendSource(statement, source);
  const bool asIs = Is(source, Kind::Table) ||
                    (IsAssumptionOrConclusion(source) &&
                     (IsRelationTerm(StatementBody(source)) ||
                      TermText(StatementBody(source)) == TermText(StatementBody(statement))));
  AppendDerivationStep(statement, {asIs ? DerivationCode::CopyAsIs : DerivationCode::CopyAsEquation,
                                   gRepeatSimplify, gAutoCasing});
  for (Term extra : extraSources) RecordDependency(statement, extra);
  if (std::ranges::any_of(Sources(statement), HasNoResult))
    ConclusionError(statement) = Message::SourceHasError;
}

void MarkRecipeAsEquationGraph(Term conclusion) {
  const std::span<DerivationStep> steps = DerivationSteps(conclusion);
  if (!steps.empty()) steps.front().code = DerivationCode::EquationGraph;
}

void ConclusionToAssumption(Term conclusion) {
  if (!Is(conclusion, Kind::Conclusion)) return;
  DropDerivation(conclusion);
  SetKind(conclusion, Kind::Assumption);
  if (Notebook* notebook = NotebookOfTerm(conclusion)) {
    notebook->setDirty(true);
    gNotebookCalls.relayoutTerm(conclusion);
    gEngineHost.invalidateTermDisplay(conclusion);
  }
}

void StopFollowing(Term conclusion) {
  const Term followed = TableBehind(conclusion);
  if (!followed) return ConclusionToAssumption(conclusion);
  const OwnedTerm table(CopyTerm(followed));
  SetWorkingBit(table, IsWorkingStatement(conclusion));
  DropDerivation(conclusion);
  ReplaceTermInParent(TableName(table), DetachChild(conclusion, 0));
  SwapTermBodies(conclusion, table);
  MarkNamesDirty();
  if (NotebookOfTerm(conclusion)) gNotebookCalls.relayoutTerm(conclusion);
}

bool NeedsFullResolution(Term statement) {
  if (IsTheoryTerm(statement)) return false;
  bool found = Is(statement, Kind::Declaration);
  WalkTermTree(statement, [&](Term term) {
    found |= Is(term, Kind::Name) || Is(term, Kind::Numeral) || Is(term, Kind::Parentheses);
  });
  return found;
}

void NoteStatementEdited(Term term) {
  const Term statement = EnclosingStatement(term);
  Notebook* notebook = statement ? NotebookOfTerm(statement) : nullptr;
  if (!notebook) return;
  if (!gReplayingDerivation) notebook->setDirty(true);
  MarkNamesDirty();
  UnbindNamesOutOfSight(statement);
  if (NeedsFullResolution(statement)) MarkDeclarationsChanged();
  if (Is(statement, Kind::Declaration)) {
    if (statement != notebook->halfTyped) notebook->nameBeforeTyping = LastDeclaredText(statement);
    RememberDeclaredText(statement, notebook->nameBeforeTyping);
  }
  if (Is(statement, Kind::Rule)) notebook->ruleCache.valid = false;
  for (Term outer = statement; outer; outer = Parent(outer)) {
    if (!IsGraphTerm(outer)) continue;
    gNotebookCalls.syncAnimationSettings(outer, term);
    gNotebookCalls.updateGraph(outer, false);
  }
  if (gCascadeSuspended > 0) return;
  notebook->recomputedInWave.clear();
  NotifyDependents(notebook->root, statement);
  if (IsGraphTerm(statement)) NoteGraphBounds(statement);
  NoteEditedDefinition(term);
}

void BreakLink(Term dependent, Term source) {
  if (!HasSourceList(dependent)) return;
  RecordUndoReplace(dependent);
  if (Is(dependent, Kind::Conclusion)) return StopFollowing(dependent);
  RemoveSource(dependent, source);
  gNotebookCalls.updateGraph(dependent, false);
}

void NotifyDependents(Term container, Term changed, bool breakLinks) {
  for (Term dependent : DependentsOf(changed)) {
    if (!Encloses(container, dependent)) continue;
    if (breakLinks)
      BreakLink(dependent, changed);
    else
      NoteFollower(dependent);
  }
}

void ShowStale(Term conclusion) {
  SetMadeElsewhere(conclusion, false);
  if (IsStale(conclusion)) return;
  SetStatementBit(conclusion, StatementBit::Stale);
  if (NotebookOfTerm(conclusion)) gEngineHost.invalidateTermDisplay(conclusion);
}

void GoStale(Term conclusion) {
  const Notebook* notebook = NotebookOfTerm(conclusion);
  if (notebook && notebook->prefs.alwaysRecompute && notebook->prefs.rippleChangesImmediately)
    MarkConclusionStale(conclusion);
  else
    ShowStale(conclusion);
}

void MarkConclusionStale(Term conclusion) {
  if (!Is(conclusion, Kind::Conclusion)) return;
  ShowStale(conclusion);
  if (Notebook* notebook = NotebookOfTerm(conclusion))
    notebook->pendingRecompute.insert(conclusion);
}

void NoteFollower(Term dependent) {
  if (Is(dependent, Kind::Conclusion))
    GoStale(dependent);
  else
    gNotebookCalls.updateGraph(dependent, false);
}

void KeepStaleness(Term statement) {
  if (IsStale(statement)) GoStale(statement);
}

void QueueStaleConclusionsNow() {
  if (!gCurrentNotebook) return;
  gCurrentNotebook->recomputedInWave.clear();
  ForEachStatement(gCurrentNotebookRoot, [](Term statement) {
    if (IsStale(statement) ||
        (Is(statement, Kind::Conclusion) && ConclusionError(statement) == Message::ErrorWhenSaved))
      MarkConclusionStale(statement);
  });
}

void BreakCascadeAbove() {
  RunCascadeCommand([](const std::vector<Term>& selected) {
    ResetUndoList();
    for (Term statement : selected)
      if (Is(statement, Kind::Conclusion)) BreakLink(statement, nullptr);
  });
}

void BreakCascadeBelow() {
  RunCascadeCommand([](const std::vector<Term>& selected) {
    ResetUndoList();
    for (Term statement : selected) NotifyDependents(gCurrentNotebookRoot, statement, true);
  });
}

void DivertCascade() {
  RunCascadeCommand([](const std::vector<Term>& selected) {
    if (selected.size() != 2) oRaiseError(Message::DivertNeedsTwo);
    const Term from = selected[0], to = selected[1];
    const std::unordered_set<Term> upstream = AllSourcesOf(to);
    ResetUndoList();
    for (Term dependent : DependentsOf(from)) {
      if (dependent == to || upstream.contains(dependent)) continue;
      RecordUndoReplace(dependent);
      ReplaceSource(dependent, from, to);
      NoteFollower(dependent);
      SetNotebookDirty();
    }
  });
}
