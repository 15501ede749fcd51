#include "graphs/graphs.h"

#include "graphs/graph_display.h"
#include "notebook/notebook_calls.h"

void InstallGraphs() {
  gNotebookCalls.updateGraph = UpdateGraph;
  gNotebookCalls.updateGraphsIn = UpdateGraphsIn;
}
