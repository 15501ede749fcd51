#include "graphs/graphs.h"

#include "graphs/graph_display.h"
#include "graphs/graph_statement.h"
#include "graphs/handling/graph_animation.h"
#include "graphs/making/graph_command.h"
#include "notebook/notebook_calls.h"
#include "view/view_calls.h"

void InstallGraphs() {
  InstallGraphMaking();
  gNotebookCalls.updateGraph = UpdateGraph;
  gNotebookCalls.updateGraphsIn = UpdateGraphsIn;
  gNotebookCalls.redrawGraph = RedrawGraph;
  gNotebookCalls.releaseGraphCaches = ReleaseGraphCaches;
  gViewCalls.refreshAllGraphs = RefreshAllGraphs;
  InstallGraphStatements();
  InstallGraphAnimation();
}
