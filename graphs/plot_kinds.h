// What a graph asks of each kind of plot. Sampling and drawing find `gGraphView` set up, the plot's
// container as the name context, and the port in `gDrawPort`. A plot that was read from a file may
// have no sample buffer yet.
#pragma once

#include "engine/terms/term.h"
#include "graphs/graph_drawing.h"

// Of a 2-D graph, from the bottom up.
enum class PlotLayer { Grid, Axes, Data };

struct PlotKind {
  PlotLayer layer = PlotLayer::Data;
  // Samples and draws in a 2-D graph.
  void (*draw2D)(Term plot) = [](Term) {};
  // How high a 2-D graph's margin must be above the plot, in units of the port.
  int (*heightAbovePlot)(Term plot) = [](Term) { return 0; };

  // About how many items a plot of data will have, for the progress bar. Evaluates nothing.
  int (*countItems)(Term plot) = [](Term) { return 0; };
  // Samples in a 3-D graph.
  void (*addItems)(Term plot, PlotItemList& items) = [](Term, PlotItemList&) {};
  void (*drawItem)(Term plot, int code) = [](Term, int) {};

  // These two run without a view or a name context, and raise nothing but for want of memory.
  void (*invalidate)(Term plot) = [](Term) {};
  // The graph has its new resolution already.
  void (*resize)(Term plot, int direction) = [](Term, int) {};
};

const PlotKind& KindOfPlot(Term plot);
