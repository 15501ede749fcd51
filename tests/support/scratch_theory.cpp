/*
 * Puts a term as a conclusion into a new theory under the current root, and takes the theory out
 * again on destruction.
 */
#include "tests/support/scratch_theory.h"

#include "engine/names/declarations.h"
#include "engine/terms/build.h"
#include "engine/terms/options.h"
#include "tests/support/notation.h"

// parts_ is declared first, so it is filled while body still holds the term that release() then
// gives away.
ScratchTheory::ScratchTheory(OwnedTerm body)
    : parts_(TakeMarkedParts(body)),
      theory_(NewCaseTheoryNode()),
      statement_(SetChild(NewStatementNode(Kind::Conclusion), 0, body.release())) {
  AppendChild(theory_, statement_);
  AppendChild(gCurrentNotebookRoot, theory_);
}

ScratchTheory::~ScratchTheory() { FreeTerm(RemoveChild(Parent(theory_), IndexInParent(theory_))); }

OwnedTerm ScratchTheory::body() const { return OwnedTerm(CopyTerm(StatementBody(statement_))); }

std::vector<Term> ConditionsAbove(Term term) {
  std::vector<Term> conditions;
  // Climbing meets the innermost theory first, hence the insertion at the front.
  for (; term; term = Parent(term)) {
    Term first = Is(term, Kind::CaseTheory) ? BodyStatements(term).front() : nullptr;
    if (Is(first, Kind::Assumption)) conditions.insert(conditions.begin(), StatementBody(first));
  }
  return conditions;
}
