// What becomes of an inequality when the same is done to both of its sides.
#pragma once

#include <optional>
#include <vector>

#include "engine/terms/term.h"

// The relation between f(a) and f(b) that follows from the given one between a and b; nothing when
// none is known to. A wildcard in `f` stands for the argument. Names whose sign nothing tells may
// count as positive, as they do under roots.
enum class OpenSigns { Unknown, Positive };
std::optional<Kind> RelationBetweenImages(Term relation, Term f,
                                          OpenSigns open = OpenSigns::Unknown);

// The inequalities by which that goes: what the notebook says of the names in a term, with or
// without what the computing statement is made from.
enum class Bounds { All, FromOthers };
void CollectBounds(Term term, std::vector<Term>& found, Bounds wanted = Bounds::All);

// Where both have values, a true inequality leads to a true one: it turns, or allows equality.
void SettleByValues(Term relation, Term before);
