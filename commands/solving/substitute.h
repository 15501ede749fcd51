// Substitute: what matches one side of an equation is replaced by the other side.
#pragma once

#include <optional>
#include <vector>

#include "engine/terms/derivation.h"
#include "notebook/selection.h"

struct SubstituteEquation {
  Term equation;          // the body of its statement
  bool backward = false;  // the right side is looked for
};
using Substitution = std::vector<SubstituteEquation>;

struct SubstituteSelection {
  Substitution equations;
  std::vector<SelectionEntry> targets;
};
SubstituteSelection CollectSubstituteSelection();

// The first equation that may replace this term of the notebook.
std::optional<int> MatchSubstituteEquation(const Substitution& equations, Term term);
// The outermost terms in it that would be replaced.
std::vector<Term> FindMatchingSubterms(const Substitution& equations, Term term);

void DoSubstituteCommand();
// Inside a CommandScope. Selects the statements of the results; does nothing where none match.
void SubstituteInTargets(const Substitution& equations, std::vector<SelectionEntry> targets,
                         DerivationCode code);
void ReapplySubstitute(Term conclusion, StepWords words);

// Inside a CommandScope: a conclusion in which a copy of the part fills the placeholder.
void FillPlaceholder(Term placeholder, const SelectionEntry& part);
void ReapplyDropDerivation(Term conclusion, StepWords words);
