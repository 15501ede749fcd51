#include "engine/terms/sources.h"

#include "engine/terms/payload.h"

void RecordDependency(Term dependent, Term term) {
  if (!dependent) dependent = gComputingStatement;
  if (!HasSourceList(dependent)) return;
  Term source = EnclosingStatement(term);
  if (source && !Encloses(source, dependent) && !HasSource(dependent, source))
    AppendSource(dependent, source);
}
