// A conclusion keeps the statements it was made from and the steps that made it. When a source
// changes, the conclusion goes stale and idle work makes it again.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <unordered_set>
#include <vector>

#include "engine/terms/derivation.h"
#include "engine/terms/owned.h"
#include "engine/terms/term.h"
#include "notebook/selection.h"
#include "portable/runtime/message.h"
#include "portable/runtime/transient.h"

// While above zero, edits are not passed on to dependents.
extern int gCascadeSuspended;

// Marked from the start when one of the sources has failed.
void MakeConclusion(Term statement, Term source, std::span<const Term> extraSources = {});
void MarkRecipeAsEquationGraph(Term conclusion);
void ConclusionToAssumption(Term conclusion);
// The same for one whose source stays behind or goes. What a graph has followed as a table becomes
// that table.
void StopFollowing(Term conclusion);

// The conclusions and graphs that were made from the statement, in notebook order.
std::vector<Term> DependentsOf(Term statement);
// Its sources, theirs, and so on.
std::unordered_set<Term> AllSourcesOf(Term statement);
// A conclusion becomes an assumption, a graph loses the source; recorded for undo.
void BreakLink(Term dependent, Term source);

// Whether it holds what is still as typed: undeclared names, numerals or parentheses.
bool NeedsFullResolution(Term statement);
// After every change to a term of the notebook.
void NoteStatementEdited(Term term);
// Dependents below the container go stale, or with `breakLinks` stop depending on the statement.
void NotifyDependents(Term container, Term changed, bool breakLinks = false);
// Only marks it as not up to date.
void ShowStale(Term conclusion);
// Queues the conclusion only when the notebook recomputes by itself.
void GoStale(Term conclusion);
// Queues it in every case.
void MarkConclusionStale(Term conclusion);
// It goes stale, or a graph is drawn anew.
void NoteFollower(Term dependent);
// For a statement that comes back into a notebook: a stale conclusion is queued as before.
void KeepStaleness(Term statement);

// Commands of the Compute menu.
void QueueStaleConclusionsNow();
void BreakCascadeAbove();
void BreakCascadeBelow();
void DivertCascade();

// Recomputes one queued conclusion of the current notebook, and more while the time lasts; false
// when there is none to do now.
bool StepRecompute(int milliseconds = 0);
void RecomputeConclusion(Term conclusion);  // not called yet
// Other background work on the current notebook, with its names resolved and nothing asked.
void RunAsideFromTyping(const std::function<void()>& work);
void ReapplyConclusionSteps(Term conclusion);
// What is wrong with a check that fails, or with x = c where that is no solution; else None.
Message RefutationOf(Term conclusion, std::span<const Term> sources);
// For a replayed step that also made another statement: its formula, which goes again should the
// replay fail.
void RewriteInReplay(Term statement, OwnedTerm body);

// Finds again what a step was applied to; returns the words after the path.
StepWords FindRecordedSelection(Term conclusion, StepWords words, SelectionEntry& found);
// The same for a step that was applied to a name, which may stand elsewhere now: in 2 x or 5 + x.
StepWords FindRecordedName(Term conclusion, StepWords words, Term name, SelectionEntry& found);
// Whether a relation was found where there was one, and no relation where there was none.
bool HasSidesAsBefore(Term found, StepWords words);
// The only place of the name in the term; null when there is none, or another one.
Term OnlyPlaceOf(Term name, Term term);
void SkipRecordedSelection(StepWords& words);
Term SourceStatementAt(Term conclusion, int index);
// Runs the step of a code on a part, which it takes over.
Term RunDerivationStep(DerivationCode code, Term part, StepWords words, Term conclusion);
// The record of an Apply begins with one of these and its paths; then come the keys, then a zero.
inline constexpr std::int32_t kApplyOnOneTerm = 0x8001;
inline constexpr std::int32_t kApplyOnTwoSelections = 0x8002;
// Whether a replayed Apply may run this command: recorded codes come from files.
bool IsReplayableApplyCode(int command);
