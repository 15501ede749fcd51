// A conclusion in a theory of its own, for commands that work on the marked parts of a statement.
#pragma once

#include <vector>

#include "engine/steps/selected_part.h"
#include "engine/terms/owned.h"

// It stands at the end of the current root while it lives.
class ScratchTheory {
 public:
  explicit ScratchTheory(OwnedTerm body);
  ~ScratchTheory();
  ScratchTheory(const ScratchTheory&) = delete;

  Term theory() const { return theory_; }
  Term statement() const { return statement_; }
  const std::vector<SelectedPart>& parts() const { return parts_; }
  // A copy of the statement's body as it is now.
  OwnedTerm body() const;

 private:
  std::vector<SelectedPart> parts_;
  Term theory_;
  Term statement_;
};

// The assumptions that head the case theories around a term, the outermost first.
std::vector<Term> ConditionsAbove(Term term);
