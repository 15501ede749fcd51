// A statement that a tour comes back to in a later step.
#pragma once

#include "engine/terms/term.h"

// It may be gone by then, or another notebook may have become the current one.
class NotedStatement {
 public:
  // The statement that is or holds the term, which may be null.
  explicit NotedStatement(Term term);

  // All three are null unless the statement stands in the current notebook.
  Term whole() const;
  // Looked up anew, since resolving names may have replaced it. That of a rule is its left side.
  Term formula() const;
  // Of a graph.
  Term lastStatement() const;

 private:
  Term statement_;
};
