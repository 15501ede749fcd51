// A statement that is being computed notes each statement that it uses, in order to follow it.
#pragma once

#include "engine/terms/term.h"
#include "portable/runtime/transient.h"

// The statement on which every definition and rule that is used now gets recorded; may be null.
inline Term& gComputingStatement = Transient<Term>(nullptr);
inline void SetComputingStatement(Term statement) { gComputingStatement = statement; }

// Makes the statement that holds the term a source of the dependent (null: the computing
// statement).
void RecordDependency(Term dependent, Term term);
