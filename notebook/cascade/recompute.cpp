// The idle work that brings stale conclusions up to date, also while their sources are typed.
#include <algorithm>

#include "boxes/editor/editor.h"
#include "engine/algebra/formula.h"
#include "engine/names/names.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/host.h"
#include "engine/terms/match.h"
#include "engine/terms/options.h"
#include "engine/terms/owned.h"
#include "engine/terms/questions.h"
#include "engine/terms/sources.h"
#include "engine/terms/term_text.h"
#include "notebook/cascade/cascade.h"
#include "notebook/cascade/definitions.h"
#include "notebook/cascade/graph_definitions.h"
#include "notebook/cascade/judging.h"
#include "notebook/comments.h"
#include "notebook/declaring.h"
#include "notebook/notebook_calls.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/transient.h"
#include "portable/ui/ports/pix_cache.h"

namespace {

// How often a conclusion in a circle is computed before the circle is ended.
constexpr int kRoundsOfCircle = 3;

struct Rewrite {
  Term statement;
  OwnedTerm before;  // null when it says the same
};
std::vector<Rewrite> gRewrites;

// A circle that makes its formulas grow is ended at this many nodes.
constexpr std::size_t kLargestInCircle = 1000;

bool HasLargeSource(Term conclusion) {
  return std::ranges::any_of(Sources(conclusion), [](Term source) {
    return IsAssumptionOrConclusion(source) && formula::NodeCount(source) > kLargestInCircle;
  });
}

Term CopyUninterrupted(Term term) {
  const ScopedSet uninterrupted(gPollingOff, true);
  return CopyTerm(term);
}

void TakeBackRewrites() {
  for (; !gRewrites.empty(); gRewrites.pop_back())
    if (const Term before = gRewrites.back().before.release())
      ReplaceTermInParent(StatementBody(gRewrites.back().statement), before);
}

bool IsTypingPlace(const SelectionEntry& entry) {
  if (IsPlaceholderTerm(entry.term) || IsCaretCode(entry.code)) return true;
  return !IsWholeCode(entry.code) && !Is(entry.term, Kind::Matrix) &&
         (IsAtomTerm(entry.term) || SelectionRangeStart(entry, 0) == SelectionRangeEnd(entry, 0));
}

std::vector<Term> StatementsBeingTyped() {
  std::vector<Term> typed;
  for (const SelectionEntry& entry : SelectedEntries()) {
    const Term statement = StatementOfSelection(entry);
    // Conclusions need no look: typing into one turns it into an assumption.
    const bool hasFormula = Is(statement, Kind::Assumption) || Is(statement, Kind::Rule) ||
                            Is(statement, Kind::Independence) || IsGraphTerm(statement) ||
                            IsPlotStatement(statement);
    if (hasFormula && IsTypingPlace(entry) && !std::ranges::count(typed, statement))
      typed.push_back(statement);
  }
  return typed;
}

std::vector<Term> StatementsLeftAsTyped() {
  std::vector<Term> statements = StatementsBeingTyped();
  for (Term assumption : AssumptionsInQuestion())
    if (!std::ranges::count(statements, assumption)) statements.push_back(assumption);
  return statements;
}

// Resolving names makes numbers of numerals and drops parentheses, which would change what the next
// key means, or what the next command asks. So copies stand in for such formulas.
class StandIns {
 public:
  StandIns() {
    for (Term statement : StatementsLeftAsTyped()) {
      const int first = FirstBodyChild(statement);
      for (int i = first; i < first + std::ssize(FormulasOf(statement)); ++i) {
        const Term formula = DetachChild(statement, i);
        typed_.push_back({statement, i, formula});
        SetChild(statement, i, CopyUninterrupted(formula));
      }
    }
  }
  StandIns(const StandIns&) = delete;
  bool includes(Term statement) const {
    return std::ranges::count(typed_, statement, &Formula::statement) > 0;
  }
  ~StandIns() {
    for (const auto& [statement, index, formula] : typed_) SetChild(statement, index, formula);
    for (const Formula& typed : typed_)
      oCatchError([&] { gNotebookCalls.relayoutTerm(typed.formula); });
    if (!typed_.empty()) MarkNamesDirty();
  }

 private:
  struct Formula {
    Term statement;
    int index;
    Term formula;
  };
  std::vector<Formula> typed_;
};

// Work aside from typing lays out what is left as typed, but changes no mathematics. So the graphs
// around it keep their pictures: two of them that each dropped the other's would be drawn for ever.
class KeptPictures {
 public:
  KeptPictures() {
    for (Term outer : StatementsLeftAsTyped())
      for (; outer; outer = Parent(outer))
        if (auto picture = IsGraphTerm(outer) ? PixCacheTake(outer) : nullptr)
          pictures_.emplace_back(outer, std::move(picture));
  }
  KeptPictures(const KeptPictures&) = delete;
  ~KeptPictures() {
    for (auto& [graph, picture] : pictures_) PixCacheStore(graph, std::move(picture));
  }

 private:
  std::vector<std::pair<Term, std::unique_ptr<oPixMap>>> pictures_;
};

// Sets aside all that a person is doing, and asks and shows nothing. Several conclusions share one
// session, so that the notebook's names are resolved once for all of them.
class RecomputeSession {
 public:
  RecomputeSession() {
    // The resolution still sees the selection, and keeps it on the terms that it replaces.
    resolveFailure_ = oCatchError(ResolvePendingNames);
    selection_ = std::exchange(notebook_.selection, {});
  }
  RecomputeSession(const RecomputeSession&) = delete;
  ~RecomputeSession() {
    notebook_.selection = selection_;
    // The next command still has to ask for undeclared names and to check the declarations.
    if (declarationsChanged_) MarkDeclarationsChanged();
  }

  // Answers whether the conclusion differs from before. As idle work it makes way for any key, and
  // begins anew after that.
  bool recompute(Term conclusion, bool isIdleWork = false) {
    const Term copy = CopyUninterrupted(StatementBody(conclusion));
    OwnedTerm old(DetachChild(conclusion, 0));
    SetChild(conclusion, 0, copy);
    const Message oldError = std::exchange(ConclusionError(conclusion), Message::None);
    std::vector<Term> used;
    Message refutation = Message::None;
    const Message error = [&] {
      const ScopedSet responsive(gInputEndsWork, isIdleWork);
      return replay(conclusion, used, refutation);
    }();
    const bool isMade = error == Message::None;
    if (isMade)
      ForgetSourcesExcept(conclusion, used);
    else
      TakeBackRewrites();
    for (const auto& [statement, before] : std::exchange(gRewrites, {}))
      if (before) showRewritten(statement, before);
    const Term made = StatementBody(conclusion);
    // The same i may belong to another declaration now.
    const bool bodyChanged = isMade && (TermText(made) != TermText(old) || !TermsEqual(made, old));
    if (bodyChanged) {
      UnbindNamesOutOfSight(conclusion);
      moveSelectionOff(old, conclusion);
      if (IsGraphTerm(Parent(conclusion))) {
        notebook_.selection = selection_;  // may lie in a name that changes
        NoteNameInGraph(conclusion, old);
        selection_ = std::exchange(notebook_.selection, {});
      }
      NoteRemadeDefinition(conclusion, old);
      notebook_.setDirty(true);
    } else {
      SetChild(conclusion, 0, old.release());
    }
    ConclusionError(conclusion) = oldError;
    if (error != Message::UserBreak)
      return settle(conclusion, isMade ? refutation : error) || bodyChanged;

    SetStatementBit(conclusion, StatementBit::Stale);
    wasHeldUp_ = isIdleWork && gUserBreakSeen;
    if (wasHeldUp_) return false;
    notebook_.pendingRecompute.clear();
    gNotebookCalls.relayoutTerm(conclusion);
    oRaiseError(error);
  }

  bool wasHeldUp() const { return wasHeldUp_; }

  // Stores the outcome; answers whether the error differs from the one stored.
  bool settle(Term conclusion, Message error) {
    const bool differs = std::exchange(ConclusionError(conclusion), error) != error;
    notebook_.pendingRecompute.erase(conclusion);
    SetStatementBit(conclusion, StatementBit::Stale, false);
    // Not yet: many may follow.
    gEngineHost.deferLayout(conclusion);
    return differs;
  }

 private:
  Message replay(Term conclusion, std::vector<Term>& used, Message& refutation) {
    const ScopedSet recorded(gUsedSources, &used);
    Message error = resolveFailure_;
    if (error == Message::None) {
      error = oCatchError([&] {
        ResolvePendingNames();
        ReapplyConclusionSteps(conclusion);
        // The condition of its case, which a person may be changing, or have changed.
        for (auto& [condition, before] : gRewrites) {
          const bool isSame = TermText(StatementBody(condition)) == TermText(before);
          const bool isRetyped =
              HasStatementBit(condition, StatementBit::Retyped) || standIns_.includes(condition);
          SetStatementBit(condition, StatementBit::Retyped, isRetyped && !isSame);
          if (isSame)
            ReplaceTermInParent(StatementBody(condition), before.release());
          else if (isRetyped)
            oRaiseError(Message::CaseGone);
          RecordDependency(conclusion, condition);
        }
        // The graph of a formula that is typed anew waits for its name.
        if (IsOwnCurve(conclusion) && !NameToDefine(conclusion))
          oRaiseError(Message::NoLongerAnEquation);
        // Such a name has no value, and makes p = ? of p = 5.
        if (HasPlaceholder(conclusion) && std::ranges::any_of(used, HasUndeclaredName))
          oRaiseError(Message::UndeclaredName);
        refutation = RefutationOf(conclusion, used);
      });
    }
    notebook_.selection = {};
    ClearPathWords();
    ClearErrorTerm();
    ClearErrorDetail();
    return error;
  }

  void showRewritten(Term statement, Term before) {
    moveSelectionOff(before, statement);
    gNotebookCalls.relayoutTerm(statement);
    gEngineHost.invalidateTermDisplay(statement);
    notebook_.setDirty(true);
    MarkNamesDirty();
    NotifyDependents(notebook_.root, statement);
  }

  // One part that was selected in the old body is from now on what stands there in the new one;
  // several are the new body.
  void moveSelectionOff(Term old, Term conclusion) {
    const auto inOld = [&](const SelectionEntry& entry) {
      return entry.term && Encloses(old, entry.term);
    };
    const auto first = std::ranges::find_if(selection_, inOld);
    if (first == selection_.end()) return;
    if (std::find_if(first + 1, selection_.end(), inOld) == selection_.end()) {
      const Term part = MapTermToCopy(old, first->term, StatementBody(conclusion));
      *first = {part, TermsEqual(part, first->term) ? first->code : kSelectWhole};
      return;
    }
    *first = {StatementBody(conclusion)};
    std::fill(std::remove_if(first, selection_.end(), inOld), selection_.end(), SelectionEntry{});
  }

  Notebook& notebook_ = *gCurrentNotebook;
  const bool declarationsChanged_ = gDeclarationsChanged;
  const ScopedHiliteOff hiliteOff_;
  const TransientsSetAside transients_;
  const ScopedSet<Term> comment_{gEditedComment, nullptr};
  const ScopedSet<ExprEditor*> editor_{gExprEditor, nullptr};
  const ScopedSet<Term> context_{gNameContextTheory};
  const ScopedSet<bool> replaying_{gReplayingDerivation, true};
  const ScopedSet<bool> recording_{gUndoRecording, false};
  const ScopedSet<int> suspended_{gCascadeSuspended, gCascadeSuspended + 1};
  const ScopedSet<bool> declaring_{gAutoDeclare, false};
  const ScopedSet<bool> checking_{gDeclarationCheckOn, false};
  // A step may resolve the whole notebook again, which must find what is set aside here, too.
  const ScopedSet<Upcall<void(Term, Term)>> replaced_{
      gEngineHost.termReplaced,
      [this, moveSelection = gEngineHost.termReplaced](Term old, Term replacement) {
        moveSelection(old, replacement);
        std::swap(notebook_.selection, selection_);
        moveSelection(old, replacement);
        std::swap(notebook_.selection, selection_);
      }};
  const ScopedSet<Upcall<void(Message)>> errors_{gEngineHost.showError, [](Message) {}};
  const ScopedSet<Upcall<void(Message)>> notes_{gEngineHost.showInformation, [](Message) {}};
  const StandIns standIns_;
  Message resolveFailure_ = Message::None;
  bool wasHeldUp_ = false;
  SelectionList selection_{};
};

// Hands out the queued conclusions one by one: the first in the notebook whose sources are up to
// date; in a circle, simply the first. One with an unfinished source waits, so that nothing
// flickers while a formula is typed.
class RecomputeQueue {
 public:
  explicit RecomputeQueue(const Notebook& notebook)
      : pending_(notebook.pendingRecompute), unfinished_(StatementsBeingTyped()) {
    std::erase_if(unfinished_, [](Term statement) {
      return !HasPlaceholder(statement) && !HasUndeclaredName(statement);
    });
  }

  // Null when there is none to do now.
  Term next() {
    // Meanwhile one may have gone, or have got a source that is queued.
    while (!ready_.empty() && (!pending_.contains(ready_.back()) || waits(ready_.back())))
      ready_.pop_back();
    if (ready_.empty()) listReady();
    if (ready_.empty()) return nullptr;
    const Term next = ready_.back();
    ready_.pop_back();
    return next;
  }

 private:
  bool waits(Term conclusion) const {
    return std::ranges::any_of(Sources(conclusion),
                               [&](Term source) { return pending_.contains(source); });
  }

  void listReady() {
    std::vector<Term> waiting;
    bool someAreTyped = false;
    for (Term conclusion : pending_) {
      const std::span<const Term> sources = Sources(conclusion);
      if (std::ranges::find_first_of(sources, unfinished_) != sources.end())
        someAreTyped = true;
      else
        (waits(conclusion) ? waiting : ready_).push_back(conclusion);
    }
    if (ready_.empty() && !someAreTyped && !waiting.empty())
      ready_.push_back(*std::ranges::min_element(waiting, ComesBeforeInNotebook));
    std::ranges::sort(ready_, [](Term a, Term b) { return ComesBeforeInNotebook(b, a); });
  }

  const std::unordered_set<Term>& pending_;
  std::vector<Term> unfinished_;
  std::vector<Term> ready_;  // the next one last
};

void PassOn(Term conclusion) {
  if (IsWorkingStatement(conclusion)) MarkNamesDirty();
  gCurrentNotebook->judgedValues.mayDiffer = true;  // one that has failed defines nothing
  NotifyDependents(gCurrentNotebookRoot, conclusion);
}

}  // namespace

bool StepRecompute(int milliseconds) {
  if (!gCurrentNotebook) return false;
  Notebook& notebook = *gCurrentNotebook;
  const Term typed = notebook.halfTyped;
  NoteHalfTyped(notebook);
  if (Is(typed, Kind::Declaration) && typed != notebook.halfTyped) RefuseTakenName(typed);
  if (notebook.pendingRecompute.empty()) {
    if (StepJudging(milliseconds)) return true;
    notebook.recomputedInWave.clear();
  }
  RecomputeQueue queue(notebook);
  Term next = queue.next();
  // By now it is known what the results read.
  if (!next) return std::exchange(notebook.mayAwaitNames, false) && DeclareAwaitedNames();

  RecomputeSession session;
  const std::uint32_t start = oTickCount();
  do {
    // A conclusion far down from an edit may rightly come up many times; only a circle is ended.
    const bool circular =
        (++notebook.recomputedInWave[next] > kRoundsOfCircle || HasLargeSource(next)) &&
        AllSourcesOf(next).contains(next);
    if (circular ? session.settle(next, Message::CircularDefinition)
                 : session.recompute(next, milliseconds > 0))
      PassOn(next);
    else
      JudgeAllMadeFrom(next);
  } while (!session.wasHeldUp() && int(oTickCount() - start) < milliseconds &&
           (next = queue.next()));
  return true;
}

void RewriteInReplay(Term statement, OwnedTerm body) {
  OwnedTerm before(SwapIntoParent(StatementBody(statement), body.release()));
  // The steps may run again without some value.
  if (!std::ranges::count(gRewrites, statement, &Rewrite::statement))
    gRewrites.push_back({statement, std::move(before)});
}

void RecomputeConclusion(Term conclusion) {
  if (RecomputeSession().recompute(conclusion)) PassOn(conclusion);
}

void RunAsideFromTyping(const std::function<void()>& work) {
  const KeptPictures pictures;
  const RecomputeSession session;
  work();
}
