// Selections as the algebra sees them, and the ways from a term down to its parts.
#pragma once

#include <span>
#include <vector>

#include "engine/terms/selection_code.h"
#include "engine/terms/term.h"

struct SelectedPart {
  Term term = nullptr;
  int code = kSelectWhole;
};

// Child numbers, the outermost first.
using TermPath = std::vector<int>;

// The part must lie in the root.
TermPath PathTo(Term root, Term part);
Term PartAt(Term root, const TermPath& path);

// The run of summands or factors, the single element of a matrix, or else the term itself; nothing
// for a caret. Raises for a range that does not fit, or that parts an operator from its operands.
std::vector<Term> SelectedTerms(SelectedPart part);
// Makes such a run one child of its sum or product, and returns that.
Term GroupTerms(std::span<const Term> run);
