// Which line of the page counts for a name, and why: the rule stands in meaning.cpp. Nothing here
// changes anything. Who goes on to use the value makes the line working and notes it as a source.
#pragma once

#include <vector>

#include "engine/terms/term.h"

enum class Reason {
  NothingSaid,
  // The line counts, since it was typed or solved for the name.
  Typed,
  Solved,
  // It doesn't, and no other one does.
  SeveralSolutions,
  OwnExercise,
  Failed,
  SwitchedOff,
  Circle
};

struct Meaning {
  Term line = nullptr;
  Reason reason = Reason::NothingSaid;

  bool counts() const { return reason == Reason::Typed || reason == Reason::Solved; }
  Term definition() const { return counts() ? line : nullptr; }
};

// For the line that asks; for the one that holds the name when that is null.
Meaning MeaningOf(Term name, Term asking);

// The names in a formula that are no variables of operators there, each once.
void AddNamesIn(Term formula, std::vector<Term>& names);
// Those that a definition needs a value of.
void AddNamesReadBy(Term definition, std::vector<Term>& names);
std::vector<Term> NamesReadBy(Term definition);
// Whether it reads the name, also by way of what `definitionOf` finds for others.
bool LeadsTo(Term definition, Term name, Term (*definitionOf)(Term));
// The statement that has the red dot for the name.
Term WorkingDefinition(Term name);
// x = ...
bool IsEquationFor(Term name, Term statement);
// The x of d/dx y, of which the line is being computed.
std::vector<Term> VariablesOfOperators(Term asking);
