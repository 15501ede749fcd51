#include "commands/driver.h"

#include <algorithm>
#include <ranges>

#include "commands/solving/apply_mode.h"
#include "engine/calculus/integrate.h"
#include "engine/names/names.h"
#include "engine/steps/proof.h"
#include "engine/terms/build.h"
#include "engine/terms/match.h"
#include "engine/terms/owned.h"
#include "engine/terms/questions.h"
#include "engine/terms/sources.h"
#include "engine/terms/term_text.h"
#include "notebook/cascade/cascade.h"
#include "notebook/declaring.h"
#include "notebook/notebook_calls.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "view/executor.h"
#include "view/refresh.h"
#include "view/typing/entries.h"

namespace {

// What stands for the source's body in the copy.
Term WorkingBody(const StatementCopy& copy) {
  Term body = StatementBody(copy.conclusion);
  return copy.asIs ? body : Child(body, 1);
}

void RequireComputableStatement(const SelectionEntry& entry) {
  Term statement = StatementOfSelection(entry);
  if (Is(statement, Kind::Table) || Is(statement, Kind::Declaration))
    oRaiseError(Message::CannotComputeHere);
}

// Before anything changes, so that a refusal leaves selection and undo list as they are.
void RequireComputableSelection() {
  const std::span<SelectionEntry> entries = SelectedEntries();
  if (entries.empty()) oRaiseError(Message::NothingSelected);
  if (entries.size() == 1 && IsPlaceholderTerm(entries[0].term))
    oRaiseError(Message::OnlyPlaceholderSelected);
  std::ranges::for_each(entries, RequireComputableStatement);
  if (std::ranges::any_of(entries, IsCaret)) oRaiseError(Message::OnlyCaretSelected);
}

// Below its source, unless it also depends on a statement of a case, outside which it may be false.
void PlaceCopy(Term conclusion, Term source, std::span<const Term> extraSources) {
  Term theory = Parent(source);
  for (Term extra : extraSources)
    if (Term other = EnclosingTheory(extra); Is(other, Kind::CaseTheory) && Encloses(theory, other))
      theory = other;
  if (theory != Parent(source)) return InsertStatementIntoContainer(conclusion, theory);

  if (HasFlag(source, TermFlag::Collapsed)) {
    SetGroupCollapsed(source, false);
    RelayoutNotebook(gCurrentNotebook);
  }
  InsertAtSelectionPlaceIndented(conclusion, source);
}

StatementCopy CopyAsConclusion(Term source, std::span<const Term> extraSources, bool keepAsIs) {
  const bool asIs = keepAsIs || IsRelationTerm(StatementBody(source));
  RequireRoomToNest(nullptr, StatementBody(source));
  Term conclusion = CopyTerm(source);
  SetWorkingBit(conclusion, false);
  SetFlag(conclusion, TermFlag::Collapsed | TermFlag::Locked, false);
  if (!asIs) {
    Term body = DetachChild(conclusion, 0);
    SetChild(conclusion, 0, MakeEquation(body, CopyTerm(body)));
  }
  MakeConclusion(conclusion, source, extraSources);

  const std::span<DerivationStep> steps = DerivationSteps(source);
  const auto marked = std::ranges::find_if(steps, &DerivationStep::flag);
  if (marked != steps.end()) DerivationSteps(conclusion).front().flag = marked->flag;

  PlaceCopy(conclusion, source, extraSources);
  RecordUndoInsert(conclusion);
  return {source, conclusion, asIs};
}

void MoveEntryOntoCopy(SelectionEntry& entry, const StatementCopy& copy) {
  if (entry.term == copy.source)
    entry.term = copy.asIs ? copy.conclusion : WorkingBody(copy);
  else
    entry.term = MapTermToCopy(StatementBody(copy.source), entry.term, WorkingBody(copy));
}

void MoveEntryOntoSource(SelectionEntry& entry, const StatementCopy& copy) {
  if (!Encloses(WorkingBody(copy), entry.term)) {
    entry = {copy.source};
    return;
  }
  Term image = MapTermToCopy(WorkingBody(copy), entry.term, StatementBody(copy.source));
  const bool alike =
      KindOf(image) == KindOf(entry.term) && ChildCount(image) == ChildCount(entry.term);
  entry = {image, alike ? entry.code : kSelectWhole};
}

template <class Test>
void DiscardCopiesIf(StatementCopies& copies, std::span<SelectionEntry> entries, Test doomed) {
  const auto firstGone = std::stable_partition(copies.begin(), copies.end(), std::not_fn(doomed));
  for (const StatementCopy& copy : std::span(firstGone, copies.end())) {
    for (SelectionEntry& entry : entries)
      if (StatementOfSelection(entry) == copy.conclusion) MoveEntryOntoSource(entry, copy);
    WithdrawUndo(copy.conclusion);
    FreeTerm(LiftStatement(copy.conclusion));
  }
  copies.erase(firstGone, copies.end());
}

// Outlives the terms of a statement that is changed in place and put back.
class EntryPath {
 public:
  explicit EntryPath(const SelectionEntry& entry)
      : statement_(StatementOfSelection(entry)), code_(entry.code) {
    for (Term term = entry.term; term != statement_; term = Parent(term))
      path_.push_back(IndexInParent(term));
  }

  // Without a term when there is no such part any more.
  SelectionEntry entry() const {
    Term term = statement_;
    for (const int index : path_ | std::views::reverse) {
      if (index >= ChildCount(term)) return {};
      term = Child(term, index);
    }
    return {term, code_};
  }

 private:
  Term statement_;
  int code_;
  std::vector<int> path_;
};

// The v of v_0 stands for the whole name, of which the 0 may be selected too.
void SelectWholeNames(std::vector<SelectionEntry>& entries) {
  std::vector<Term> names;
  for (SelectionEntry& entry : entries) {
    if (IsCaret(entry)) continue;
    const ScopedSet context(gNameContextTheory, EnclosingTheory(entry.term));
    for (; IsPartOfName(entry.term, entry.term); names.push_back(entry.term))
      entry = {Parent(entry.term)};
  }
  std::erase_if(entries, [&](const SelectionEntry& entry) {
    return std::ranges::any_of(
        names, [&](Term name) { return name != entry.term && Encloses(name, entry.term); });
  });
}

void MarkIfRefuted(Term statement) {
  if (!Is(statement, Kind::Conclusion)) return;
  const Message refutation = RefutationOf(statement, Sources(statement));
  if (refutation == Message::None) return;
  ConclusionError(statement) = refutation;
  TermChanged(statement);
}

// Leaves the result selected in the entry.
void ComputeSelectedItem(const std::function<Term(Term)>& step, SelectionEntry& entry,
                         DerivationCode code) {
  if (IsAssumptionOrConclusion(entry.term)) entry = {StatementBody(entry.term)};
  if (IsStatementTerm(entry.term)) return;

  Term statement = StatementOfSelection(entry);
  const ScopedSet computing(gComputingStatement, statement);
  const ScopedSet context(gNameContextTheory, EnclosingTheory(entry.term));
  const ScopedSet answers(gDialogAnswers, kNoDialogAnswers);
  const ScopedSet words(gPathWords, {});

  OwnedTerm part(CopySelectedPart(entry, true));
  if (!part) oRaiseError(Message::OnlyCaretSelected);
  RecordSelectionPath(statement, entry.term, entry.code);
  OwnedTerm result = ProvenResult(code, std::move(part), {entry.term, entry.code}, step);
  entry = ReplaceByResult(entry, std::move(result));
  AttachDerivationStep(code, statement);
  MarkIfRefuted(statement);
  TermChanged(statement);
}

}  // namespace

StatementCopies PrepareSelectedStatements(std::span<SelectionEntry> entries,
                                          std::span<const Term> extraSources, bool keepAsIs) {
  std::ranges::for_each(entries, RequireComputableStatement);
  EndTypingRun();
  BeginTentativeUndoList();
  gToldOfOpenIntegral = false;
  StatementCopies copies;
  for (SelectionEntry& entry : entries) {
    Term statement = StatementOfSelection(entry);
    if (gInPlaceCompute || !IsAssumptionOrConclusion(statement)) {
      RecordUndoReplace(statement);
      continue;
    }
    auto copy = std::ranges::find(copies, statement, &StatementCopy::source);
    if (copy == copies.end())
      copy = copies.insert(copy, CopyAsConclusion(statement, extraSources, keepAsIs));
    MoveEntryOntoCopy(entry, *copy);
  }
  return copies;
}

void DiscardUnchangedCopies(StatementCopies& copies, std::span<SelectionEntry> entries) {
  // Also the clean-up after Esc, which a second Esc must not cut short.
  const ScopedSet uninterrupted(gPollingOff, true);
  DiscardCopiesIf(copies, entries, [](const StatementCopy& copy) {
    return TermsEqualNumerically(StatementBody(copy.source), WorkingBody(copy));
  });
  SettleTentativeUndoList();
}

void ApplyToSelection(const std::function<Term(Term)>& step, DerivationCode code) {
  if (!gCurrentNotebook) return;
  const ScopedSet inPlace(gInPlaceCompute, gOptionDown);
  const bool wasApplying = SuspendApplyMode();
  RequireComputableSelection();
  {
    const ScopedHiliteOff pause;
    ResolvePendingNames();
    std::vector<SelectionEntry> entries = CopySelectionList();
    // In x = 7/4, x has no value for the one on the right.
    const Term relation = code == DerivationCode::Calculate ? RelationOfSides(entries) : nullptr;
    if (relation) entries = {{relation}};
    StatementCopies copies;
    // Results that came before an error stay.
    const Message error = oCatchError([&] {
      copies = PrepareSelectedStatements(entries);
      SelectWholeNames(entries);
      for (SelectionEntry& entry : entries) ComputeSelectedItem(step, entry, code);
    });
    DiscardUnchangedCopies(copies, entries);
    if (relation && IsRelationTerm(entries.front().term)) {
      const Term result = entries.front().term;
      entries = {{Child(result, 0)}, {Child(result, 1)}};
    }
    for (const SelectionEntry& entry : entries) AddToSelection(entry.term, entry.code);
    RaiseIfError(error);
  }
  if (wasApplying) ResumeApplyMode();
  ShowResults();
}

void ResolveNamesUnasked() {
  const ScopedHiliteOff pause;
  const ScopedSet declaring(gAutoDeclare, false);
  const ScopedSet checking(gDeclarationCheckOn, false);
  const bool wasChanged = gDeclarationsChanged;
  ResolvePendingNames();
  if (wasChanged) MarkDeclarationsChanged();
}

CommandScope::CommandScope() : inPlace_(gInPlaceCompute, gOptionDown) {
  EndApplyMode();
  ResolvePendingNames();
  std::vector<SelectionEntry> entries(SelectedEntries().begin(), SelectedEntries().end());
  SelectWholeNames(entries);
  if (std::ranges::equal(entries, SelectedEntries())) return;
  ClearSelection();
  for (const SelectionEntry& entry : entries) AddToSelection(entry.term, entry.code);
}

void ComputeOnCopies(const std::vector<SelectionEntry>& entries, const CopyOptions& options,
                     const std::function<void(std::span<const SelectionEntry>)>& compute) {
  const ScopedSet answers(gDialogAnswers, kNoDialogAnswers);
  const ScopedSet words(gPathWords, {});
  std::vector<EntryPath> paths;
  for (const SelectionEntry& entry : entries) paths.emplace_back(entry);

  std::vector<SelectionEntry> copied = entries;
  StatementCopies copies;
  const std::uint64_t earlierList = UndoListNumber();
  const Message error = oCatchError([&] {
    copies = PrepareSelectedStatements(copied, options.extraSources, options.keepAsIs);
    compute(copied);
    std::ranges::for_each(SelectedStatements(), MarkIfRefuted);
  });
  if (error == Message::None) return ShowResults();

  {
    const ScopedSet uninterrupted(gPollingOff, true);
    DiscardCopiesIf(copies, {}, [](const StatementCopy&) { return true; });
    if (UndoListNumber() != earlierList) TakeBackTentativeChanges();
    SettleTentativeUndoList();
  }
  ClearSelection();
  for (const EntryPath& path : paths)
    if (const SelectionEntry entry = path.entry(); entry.term)
      AddToSelection(entry.term, entry.code);
  oRaiseError(error);
}

std::vector<SelectedPart> PartsOfEntries(std::span<const SelectionEntry> entries) {
  std::vector<SelectedPart> parts;
  for (const SelectionEntry& entry : entries)
    parts.push_back({entry.term, IsTextEntry(entry) ? kSelectWhole : entry.code});
  return parts;
}
