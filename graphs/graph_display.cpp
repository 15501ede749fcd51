#include "graphs/graph_display.h"

#include "graphs/graph_drawing.h"
#include "graphs/graph_node.h"
#include "notebook/notebook_calls.h"
#include "notebook/tree.h"
#include "portable/ui/ports/pix_cache.h"

void UpdateGraph(Term graph, bool force) {
  if (graphBeingDrawn) return;
  RebuildGraphDisplay(graph, force);
  ClearDependencies(graph);
  InvalidatePlotSamples(graph);
}

void UpdateGraphsIn(Term container) {
  ForEachStatement(container, [](Term statement) {
    if (IsGraphTerm(statement)) UpdateGraph(statement);
  });
}

void RebuildGraphDisplay(Term graph, bool force) {
  ClearPixCacheEntry(graph);
  SetGraphBit(graph, GraphBit::RedrawRequested, force);
  gNotebookCalls.invalidateTermDisplay(graph);
}
