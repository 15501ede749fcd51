// Calculate: a term with everything that has a numeric value replaced by it.
#pragma once

#include "engine/numeric/known_values.h"
#include "engine/terms/term.h"
#include "portable/runtime/scoped.h"

// Takes the term and returns its value; when it has none, the term with its parts calculated. The
// sides of an equation are calculated apart. An error frees a term that has no parent.
Term CalculateTerm(Term term);

// Whether the term is a whole statement "name = ..." that answers what the name is: a conclusion,
// or the name's own definition. With the name's value on its left it would only say 3 = 3. An
// assumption about a name that is defined as something else is a check, and needs both values.
bool TellsWhatNameIs(Term term);

// The step of the Calculate command: CalculateTerm, then Auto Simplify.
Term CalculateStep(Term term);

// While it lives, v = d/dt t^3 is evaluated as 3 t^2, for all names that the term reads. A
// difference quotient would show as noise in the graph of a constant.
class SlopesByRules {
 public:
  explicit SlopesByRules(Term term);

 private:
  BetterForms forms_;
  ScopedSet<const BetterForms*> scope_{gBetterForms, &forms_};
};
