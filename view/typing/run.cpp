#include "view/typing/run.h"

#include <algorithm>

#include "engine/terms/questions.h"
#include "notebook/undo.h"
#include "view/typing/entries.h"

namespace {

using Formula = TypingRun::Snapshot::Formula;

// Beyond so many terms in all snapshots, the oldest keys are forgotten.
constexpr std::size_t kMostTermsKept = 200'000;

// Never destroyed: terms cannot be freed while the program ends.
TypingRun& gTypedRun = *new TypingRun;
TypingRun& gReplayedRun = *new TypingRun;

Term LiveFormula(const Formula& formula) { return Child(formula.statement, formula.slot); }

// A statement is not copied, and stays itself.
Term InLiveFormula(const TypingRun::Snapshot& snapshot, Term copied) {
  for (const Formula& formula : snapshot.formulas) {
    if (Encloses(formula.copy, copied))
      return MapTermToCopy(formula.copy, copied, LiveFormula(formula));
  }
  return copied;
}

// Also when typed brackets have gone from around it.
bool IsStillAt(const SelectionEntry& entry, const SelectedPath& place) {
  return entry.code == place.entry.code && StatementOfSelection(entry) == place.statement &&
         TermAtPath(place) == entry.term;
}

// Only Undo can give a conclusion its steps back.
bool HasMadeAssumption(const TypingRun::Snapshot& key) {
  return key.undoList == UndoListNumber() && CanUndo() &&
         std::ranges::any_of(key.formulas, [](const Formula& formula) {
           return formula.wasConclusion && Is(formula.statement, Kind::Assumption);
         });
}

}  // namespace

TypingRun& TypingRun::current() { return gReplayingDerivation ? gReplayedRun : gTypedRun; }

void TypingRun::endBoth() {
  gTypedRun.end();
  gReplayedRun.end();
}

void TypingRun::resumeAt(const Entries& entries) {
  if (!std::ranges::equal(entries, endOfRun_, IsStillAt)) {
    end();
  } else if (undoList_ != UndoListNumber()) {
    forgetKeys();
    followsCommand |= std::exchange(isUndoStepOpen, false);
  }
  // Others may have been freed.
  std::erase_if(openFences, [&](Term fence) {
    return std::ranges::none_of(
        entries, [fence](const SelectionEntry& entry) { return Encloses(fence, entry.term); });
  });
  if (keys_.empty()) beginAt(entries);
}

void TypingRun::beginAt(const Entries& entries) {
  beganAtCaret = std::ranges::all_of(entries, IsCaret);
  beganBehindOperand = std::ranges::any_of(entries, IsCaretAfter);
}

void TypingRun::pause() {
  endOfRun_ = PathsOfSelection();
  undoList_ = UndoListNumber();
}

TypingRun::Snapshot TypingRun::snapshot(const Entries& entries, int code) const {
  Snapshot now{.code = code, .entries = entries, .endsInBlank = endsInBlank};
  for (SelectionEntry& entry : now.entries) {
    const bool isStatement = IsStatementTerm(entry.term);
    const Term top = isStatement ? FormulaOfStatement(entry.term) : WholeFormula(entry.term);
    if (!top) continue;
    auto formula = std::ranges::find(now.formulas, top, LiveFormula);
    if (formula == now.formulas.end()) {
      formula =
          now.formulas.insert(formula, {Parent(top), IndexInParent(top), OwnedTerm(CopyTerm(top)),
                                        Is(Parent(top), Kind::Conclusion)});
      WalkTermTree(top, [&](Term term) {
        ++now.termCount;
        if (IsOpenFence(term)) now.openFences.push_back(MapTermToCopy(top, term, formula->copy));
      });
    }
    if (!isStatement) entry.term = MapTermToCopy(top, entry.term, formula->copy);
  }
  return now;
}

void TypingRun::remember(Snapshot before, bool changedFormula) {
  before.keyChangedFormula = changedFormula;
  before.undoList = UndoListNumber();
  termCount_ += before.termCount;
  keys_.push_back(std::move(before));
  for (; termCount_ > kMostTermsKept && keys_.size() > 1; keys_.pop_front())
    termCount_ -= keys_.front().termCount;
}

void TypingRun::forgetKeys() {
  keys_.clear();
  termCount_ = 0;
  endingPoints = 0;
}

bool TypingRun::isLastKeyInUndoStep() const {
  return !keys_.empty() && lastKey().keyChangedFormula && lastKey().undoList == UndoListNumber();
}

std::optional<SelectionEntry> TypingRun::replacementAround(Term term) const {
  constexpr KindSet kBindMoreThanSum{Kind::Product, Kind::Negation, Kind::CrossProduct,
                                     Kind::DotProduct};
  const Term around = Parent(term);
  if (keys_.empty() || !kBindMoreThanSum.contains(KindOf(around))) return {};
  const Snapshot& before = keys_.front();
  for (const SelectionEntry& entry : before.entries) {
    SelectionEntry replaced = Simplified(entry);
    if (IsCaret(replaced) || IsTextEntry(replaced) || !Parent(replaced.term)) continue;
    const bool isGap = IsPlaceholderTerm(replaced.term);
    if (const int index = IndexInParent(replaced.term); !IsChildRange(replaced))
      replaced = {Parent(replaced.term), RangeCode(index, index + 1)};
    const int behind = ChildCount(replaced.term) - EndOfRangeCode(replaced.code);
    const int first = FirstOfRangeCode(replaced.code), end = ChildCount(around) - behind;
    const bool isInside = first <= IndexInParent(term) && IndexInParent(term) < end;
    // In a gap at its end, the line goes on.
    if (isInside && !(isGap && behind == 0) && InLiveFormula(before, replaced.term) == around)
      return SelectionEntry{around, RangeCode(first, end)};
  }
  return {};
}

TypingRun::Entries TypingRun::resumeFrom(const Snapshot& before) {
  endsInBlank = before.endsInBlank;
  endingPoints = 0;
  refusesDigits = false;
  openFences.clear();
  for (const Term fence : before.openFences) openFences.push_back(InLiveFormula(before, fence));
  Entries entries = before.entries;
  for (SelectionEntry& entry : entries) entry.term = InLiveFormula(before, entry.term);
  return entries;
}

TypingRun::Entries TypingRun::restore(Edit& edit, const Snapshot& before, bool hasChanged) {
  if (hasChanged) {
    for (const Formula& formula : before.formulas)
      edit.replace(LiveFormula(formula), CopyTerm(formula.copy));
  }
  return resumeFrom(before);
}

TypingRun::Entries TypingRun::takeBackLastKey(Edit& edit) {
  const bool undoes = HasMadeAssumption(lastKey());
  if (undoes) {
    UndoLastChange();
    ClearSelection();
    isUndoStepOpen = false;
  }
  const Entries entries = undoes ? resumeFrom(lastKey()) : restoreLastKey(edit);
  termCount_ -= lastKey().termCount;
  keys_.pop_back();
  return entries;
}

bool IsOpenFence(Term term) {
  return std::ranges::count(TypingRun::current().openFences, term) > 0;
}
