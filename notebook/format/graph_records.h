// The settings of graphs and plots as the numbers of their records.
#pragma once

#include <span>
#include <vector>

#include "engine/terms/owned.h"

std::vector<double> GraphAttributes(Term graph);
std::vector<double> PlotAttributes(Term plot);

// With empty slots for their terms. A wrong number of attributes raises; a setting outside its
// range is put into it, or becomes the default.
OwnedTerm GraphOfAttributes(Kind kind, std::span<const double> attributes);
OwnedTerm PlotOfAttributes(Kind kind, std::span<const double> attributes);
