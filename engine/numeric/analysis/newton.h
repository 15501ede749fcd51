// Newton's method, as SolveNewton(f, start, steps).
#pragma once

#include "engine/terms/owned.h"

// From this many steps on, a solution is asked for; with fewer, one watches the method.
inline constexpr int kNewtonStepsToSolve = 20;

// Whether the term is a SolveNewton that asks for a solution.
bool AsksForSolution(Term term);

// What f(x) = 0 is solved for: the only name without a value, or else the likeliest. Null for a
// term without variables.
OwnedTerm NewtonUnknown(Term f);

// x of x_0 = ..., which names a solution for x; else null.
Term NameOfRoot(Term solution);
// The same where f speaks of that x.
Term SolvedUnknown(Term solution, Term f);
