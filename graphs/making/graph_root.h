// Finding, numerically, the root that the user has zoomed in on.
#pragma once

#include <optional>

#include "engine/terms/term.h"

// The zero of the nearest graph's curve, of several the selected one, or the common zero of its two
// contour plots, as a new case theory after the graph.
void FindGraphRootCommand();

struct FoundRoot {
  double at;
  double value;
};
// Between a and c, beginning at b. An equation counts as the difference of its sides.
std::optional<FoundRoot> SecantSolve(double a, double b, double c, Term variable, Term expression);
// Without a range: tries places further and further from 0 for a change of sign.
std::optional<FoundRoot> SearchForRoot(Term variable, Term expression);  // not called yet
