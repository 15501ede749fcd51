// Taylor polynomials. The functions that return a term take their first argument over.
#pragma once

#include <cstdint>
#include <span>

#include "engine/terms/term.h"
#include "portable/runtime/message.h"

inline constexpr int kMostTaylorTerms = 100;

// The terms stay the caller's.
struct TaylorParameters {
  Term variable = nullptr;
  Term point = nullptr;  // 0 or a name of the user's
  int terms = 4;         // the highest order plus one
};

// Raises for a relation. To be called before the user is asked for the parameters.
void CheckTaylorSelection(Term term);
// Why the user must be asked again, or nothing.
Message CheckTaylorParameters(const TaylorParameters& parameters);

// Not simplified. At a derivative that cannot be worked out it says so and ends the series.
Term TaylorExpand(Term term, const TaylorParameters& parameters);  // not called yet

// The step of the command: expands, adds the parameters to the pending path words and their
// declarations to the sources of the computing statement, and simplifies.
Term TaylorStep(Term term, const TaylorParameters& parameters);
// Expands again by the words after the path.
Term ReapplyTaylor(Term term, std::span<const std::int32_t> words, Term conclusion);
