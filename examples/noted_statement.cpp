/*
 * Remembers a statement by its address and searches the current notebook for it at every use. The
 * other two lookups go through whole, so a statement that has gone gives null everywhere.
 */
#include "examples/noted_statement.h"

#include "engine/terms/payload.h"
#include "notebook/notebook.h"
#include "notebook/tree.h"

NotedStatement::NotedStatement(Term term) : statement_(term ? EnclosingStatement(term) : nullptr) {}

Term NotedStatement::whole() const {
  Term found = nullptr;
  if (gCurrentNotebook)
    ForEachStatement(gCurrentNotebook->root, [&](Term statement) {
      // Only addresses are compared. The remembered one is never followed, as its statement may
      // have been deleted.
      if (statement == statement_) found = statement;
    });
  return found;
}

Term NotedStatement::formula() const {
  const Term statement = whole();
  return statement && !FormulasOf(statement).empty() ? FormulasOf(statement).front() : nullptr;
}

Term NotedStatement::lastStatement() const {
  const Term graph = whole();
  return IsGraphTerm(graph) && !BodyStatements(graph).empty() ? BodyStatements(graph).back()
                                                              : nullptr;
}
