// The single steps of which the macros are made, and the questions that their scripts ask between
// steps. A step takes its part over and keeps no state: what it needs beyond the part, it adds to
// the pending path words.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/terms/derivation.h"
#include "engine/terms/owned.h"

// ---- Numbers and lists

// How many steps give all pairs of factors. Raises unless the term is a positive integer.
int FactorPairCount(Term number);
// 12 -> 12 1 -> 6 2 -> 4 3
Term FactorPairStep(Term part);

// Of an equation, these change the right side. They give a placeholder for what is no suitable row.
Term UnionListStep(Term part);
Term SortListStep(Term part);
// A new assumption "label = row of the values"; for anything but a table, a placeholder. The table
// stays the caller's.
Term TableToListStatement(Term table);

// ---- Equations

// Which side of an equation is the quadratic to complete, the right one if both are. Raises when
// none is.
int QuadraticSide(Term equation);
Term CompleteSquareStep(Term part);

// A copy of the variable of "polynomial = 0"; raises for anything else.
Term VariableOfZeroEquation(Term equation);
// True for 3 (x + 1) - 6, which is no product of polynomials as it stands.
bool MustBeMultipliedOut(Term side);
// Factor, also for the factors of what is a product already.
Term FactorSideStep(Term side);
// For what a factor of the side is solved: for the variable, or a letter of its own where it lacks
// that: 0 = m (x - 2) also where m is 0. Null for numbers, constants and names that have a value.
Term UnknownOfFactor(Term factor, Term variable);
// The indices, for PickFactorStep, of those factors of a side that have an unknown and are 0 where
// the side has a value, or the source from which it was made.
std::vector<int> FactorsToSolve(Term side, Term variable, Term source = nullptr);
// f g = 0 -> f = 0, by such an index. A side that is no product is its own only factor, and of a
// power the base counts.
Term PickFactorStep(Term part, int index, Term variable);

// F = 0 -> x_0 = SolveNewton(F, NewtonSeed, 20)
Term NewtonSolveStep(Term part);
// The NewtonSeed, with its subscript, to which the statement gives a value; else null.
Term SeedDefinedBy(Term statement);

// ---- Limits

// Both raise `LimitNotReached` rather than write down a wrong limit.
Term LimitSubstituteStep(Term part);
Term LHopitalStep(Term part);
// Whether a quotient may have its limit at the place itself; false for any other expression.
bool IsLimitDeterminate(Term limit);
// The limit itself, also with open names in it; null when the rules don't find it.
OwnedTerm LimitByRules(Term limit);

// ---- Naming relations for a graph

enum class GraphMacro { EquationSolutions, OneInequality, InequalitySystem };
// Takes the macro's n (and n + 1, where it needs two) from the notebook's counter.
int TakeGraphSubscript(GraphMacro macro);

Term GrabLeftSideStep(Term part, int n);   // y_n = left side
Term GrabRightSideStep(Term part, int n);  // y_(n+1) = right side
Term GrabExpStep(Term part, int n);        // GrabExp_n = part
Term GrabNextExpStep(Term part, int n);    // GrabExp_(n+1) = part

// ---- Recompute

// Runs the step of a code again, by the words after its path. Null, and the part still the
// caller's, for the codes of other steps. `shown` is the body that the conclusion had before, or
// null: old records lack their subscript.
Term ReapplyMacroStep(DerivationCode code, Term part, std::span<const std::int32_t> words,
                      Term shown);
