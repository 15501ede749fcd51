// Newton's method, as SolveNewton(f, start, steps).
#pragma once

#include "engine/terms/term.h"

// From this many steps on, a solution is asked for; with fewer, one watches the method.
inline constexpr int kNewtonStepsToSolve = 20;

// Whether the term is a SolveNewton that asks for a solution.
bool AsksForSolution(Term term);
