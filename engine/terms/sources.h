// A statement that is being computed notes each statement that it uses, in order to follow it.
#pragma once

#include <span>
#include <vector>

#include "engine/terms/payload.h"
#include "engine/terms/term.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/transient.h"

// The statement on which every definition and rule that is used now gets recorded; may be null.
inline Term& gComputingStatement = Transient<Term>(nullptr);
inline void SetComputingStatement(Term statement) { gComputingStatement = statement; }

// Who asks what a name stands for. That is the computing statement, also while it only tries or
// looks at something, which is no source of it.
inline Term& gAskingUntraced = Transient<Term>(nullptr);
inline Term AskingStatement() {
  return gComputingStatement ? gComputingStatement : gAskingUntraced;
}
class [[nodiscard]] Untraced {
 public:
  explicit Untraced(Term asking = AskingStatement()) : asking_(gAskingUntraced, asking) {}

 private:
  const ScopedSet<Term> asking_;
  const ScopedSet<Term> computing_{gComputingStatement, nullptr};
};

// While a conclusion is made again: the sources that it still uses, and its formula as it was.
inline std::vector<Term>*& gUsedSources = Transient<std::vector<Term>*>(nullptr);
inline Term& gFormulaBeforeReplay = Transient<Term>(nullptr);

// Makes the statement that holds the term a source of the dependent (null: the computing
// statement). False when that statement was itself made from the dependent, which must not use it.
bool RecordDependency(Term dependent, Term term);
// Whether the source is one of the statement's, of theirs, and so on.
bool IsMadeFrom(Term statement, Term source);
// The statement from which the conclusion's steps have come.
Term FirstOrigin(Term statement);
// Null for what is no conclusion, and for one that was diverted to a comment or a case theory.
inline Term OriginOfSteps(Term statement) {
  const bool isMade = Is(statement, Kind::Conclusion) && !Sources(statement).empty();
  const Term source = isMade ? Sources(statement).front() : nullptr;
  return source && FirstBodyChild(source) == 0 && ChildCount(source) > 0 ? source : nullptr;
}
// The first for which the test holds, from the statement back to its first origin; null for none.
template <class Test>
Term FindOrigin(Term statement, Test test) {
  // In a circle, which a file may hold, the second one is caught up with.
  Term behind = statement;
  for (int steps = 1; !test(statement); ++steps) {
    statement = OriginOfSteps(statement);
    if (!statement) return nullptr;
    if (statement == behind) return nullptr;
    if (steps % 2 == 0) behind = Sources(behind).front();
  }
  return statement;
}
// Whether it solves what the computing statement is being made again from. The solution of another
// equation, which only used that, does not.
bool SolvesReplayed(Term statement, Term computing);
// Both let the first source stay.
void ForgetSourcesExcept(Term dependent, std::span<const Term> kept);
void ForgetSource(Term dependent, Term source);
void ReplaceSource(Term dependent, Term source, Term replacement);
