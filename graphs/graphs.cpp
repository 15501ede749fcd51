/*
 * Connects graphs to the rest of the program at start-up: the notebook reaches them through the
 * function pointers of `gNotebookCalls`, and the redraw command through the table of commands.
 */
#include "graphs/graphs.h"

#include "boxes/command_codes.h"
#include "graphs/graph_display.h"
#include "graphs/graph_statement.h"
#include "graphs/handling/graph_animation.h"
#include "graphs/making/graph_command.h"
#include "notebook/notebook_calls.h"
#include "notebook/selection.h"
#include "view/command_actions.h"

namespace {

// The selected graphs, or without any all that have no picture.
void RedrawGraphs() {
  std::vector<Term> graphs = SelectedStatements();
  std::erase_if(graphs, [](Term statement) { return !IsGraphTerm(statement); });
  for (const Term graph : graphs) UpdateGraph(graph, true);
  // The filter has run by now, so a selection that holds only other statements also ends up here,
  // not just an empty one.
  if (graphs.empty()) RefreshAllGraphs();
}

}  // namespace

void InstallGraphs() {
  InstallGraphMaking();
  gNotebookCalls.updateGraph = UpdateGraph;
  gNotebookCalls.updateGraphsIn = UpdateGraphsIn;
  gNotebookCalls.redrawGraph = RedrawGraph;
  gNotebookCalls.releaseGraphCaches = ReleaseGraphCaches;
  RegisterCommands(WorksOn::Notebook, {{Command::RedrawNow, RedrawGraphs}});
  InstallGraphStatements();
  InstallGraphAnimation();
}
