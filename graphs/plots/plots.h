// The kinds of plots. Each is defined in the file of its name.
#pragma once

#include "graphs/plot_kinds.h"

extern const PlotKind kAxisPlot;
extern const PlotKind kContourPlot;
extern const PlotKind kCurvePlot;
extern const PlotKind kGridLines;
extern const PlotKind kScatterPlot;
extern const PlotKind kSurfacePlot;
extern const PlotKind kTagPlot;
extern const PlotKind kVectorField;

// Entries that the kinds with one sample buffer share.
int CountSamples(Term plot);
void InvalidateSamples(Term plot);
void FitPlotSampleBuffer(Term plot, int direction);
// The same for those with a grid.
int CountGridPoints(Term plot);
