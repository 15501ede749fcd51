// What the plots of a graph say about its type and its variables, for adding one more.
#pragma once

#include <optional>

#include "engine/terms/term.h"
#include "graphs/making/graph_type_info.h"

// The terms belong to the plots, and are null where none was found.
struct PlotSurvey {
  Term point = nullptr;  // without its conversion from polar coordinates
  Term firstRange = nullptr;
  Term secondRange = nullptr;
  std::optional<CoordinateSystem> curvedSystem;
  bool logX = false;
  bool logY = false;
};

GraphType InferGraphTypeForMode(Term graph, GraphMode mode, PlotSurvey& survey);

struct GraphAddition {
  GraphMode mode;
  GraphType type;  // None when the plots do not tell
};
// What would most likely be added to the graph.
GraphAddition InferGraphTypeAnyMode(Term graph);

int CountPlots(Term graph, Kind kind);
