// The road of every Compute command: the statements of the selection are copied as conclusions, a
// step runs on each selected part, and the copies that it did not change go again.
#pragma once

#include <span>
#include <vector>

#include "engine/terms/derivation.h"
#include "notebook/selection.h"
#include "portable/runtime/transient.h"

// Takes a copy of the selected part over and returns what replaces it.
using StepFunction = Term (*)(Term);

// While set, nothing is copied and the statements themselves change. A command takes it from Alt.
inline bool& gInPlaceCompute = Transient(false);

void ApplyToSelection(StepFunction step, DerivationCode code);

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

// Both move the entries that lie in a discarded copy back onto its source.
void DiscardUnchangedCopies(StatementCopies& copies, std::span<SelectionEntry> entries);
void DiscardStatementCopies(StatementCopies& copies, std::span<SelectionEntry> entries);
