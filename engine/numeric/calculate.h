// Calculate: a term with everything that has a numeric value replaced by it.
#pragma once

#include "engine/terms/term.h"

// Takes the term and returns its value; when it has none, the term with its parts calculated. The
// sides of an equation are calculated apart. An error frees a term that has no parent.
Term CalculateTerm(Term term);

// The step of the Calculate command: CalculateTerm, then Auto Simplify.
Term CalculateStep(Term term);
