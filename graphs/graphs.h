// Graphs: statements that show their plots as a live picture.
#pragma once

// At start-up: fills the rows for graphs in the calls of the notebook and the view.
void InstallGraphs();
