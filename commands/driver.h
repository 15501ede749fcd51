// The road of every Compute command: the statements of the selection are copied as conclusions, a
// step runs on each selected part, and the copies that it did not change go again.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "engine/steps/selected_part.h"
#include "engine/terms/derivation.h"
#include "engine/terms/questions.h"
#include "notebook/name_questions.h"
#include "notebook/notebook_calls.h"
#include "notebook/selection.h"
#include "notebook/undo.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/transient.h"

// Takes a copy of the selected part over and returns what replaces it.
using StepFunction = Term (*)(Term);

// While set, nothing is copied and the statements themselves change. A command takes it from Alt.
inline bool& gInPlaceCompute = Transient(false);

void ApplyToSelection(const std::function<Term(Term)>& step, DerivationCode code);

// For whoever only looks at the formulas: comparing them would turn typed digits into numbers
// behind the layout's back. Nothing is asked; undeclared names wait for the next command.
void ResolveNamesUnasked();

// How a command begins that walks the selection itself: Apply mode ends, Alt is read, the highlight
// goes off and names are resolved, which may replace the selected terms. The v of v_0 gives way to
// the whole name.
class [[nodiscard]] CommandScope {
 public:
  CommandScope();

 private:
  const ScopedHiliteOff pause_;
  const ScopedSet<bool> inPlace_;
  const NameQuestions questions_{SelectedStatements()};
};

// The same for a command of several steps, which are one for Undo and ask nothing twice.
class [[nodiscard]] MacroScope {
  const CommandScope command_;
  const UndoStep step_;
  GivenReplies replies_;
  const ScopedSet<GivenReplies*> keptReplies_{gGivenReplies,
                                              gGivenReplies ? gGivenReplies : &replies_};
};

struct CopyOptions {
  std::vector<Term> extraSources;
  bool keepAsIs = false;
};

// With nothing selected: hands `compute` the entries as they lie in the copies, to change them,
// record its steps and select the result. When it raises, the copies go and the selection is back.
void ComputeOnCopies(const std::vector<SelectionEntry>& entries, const CopyOptions& options,
                     const std::function<void(std::span<const SelectionEntry>)>& compute);

// For the algebra, a caret in a name or number stands for all of it.
std::vector<SelectedPart> PartsOfEntries(std::span<const SelectionEntry> entries);

struct StatementCopy {
  Term source;
  Term conclusion;
  bool asIs;  // else its body is "body = body", and the right side is the one to compute
};
using StatementCopies = std::vector<StatementCopy>;

// Begins the command's undo list, makes the copies and moves the entries onto them. The copies
// also depend on the statements of the extra sources.
StatementCopies PrepareSelectedStatements(std::span<SelectionEntry> entries,
                                          std::span<const Term> extraSources = {},
                                          bool keepAsIs = false);

// Moves the entries that lie in a discarded copy back onto its source.
void DiscardUnchangedCopies(StatementCopies& copies, std::span<SelectionEntry> entries);
