/*
 * Forwards the shared plot entries to a plot's buffer or grid; counting creates one when the plot
 * has none.
 */
#include "graphs/plots/plots.h"

#include "graphs/plots/sample_buffer.h"

int CountSamples(Term plot) { return SampleBuffer(SampleBufferOf(plot)).count(); }
void InvalidateSamples(Term plot) { InvalidateSampleBuffer(SampleBufferOf(plot)); }

void FitPlotSampleBuffer(Term plot, int direction) {
  FitSampleBufferToGraph(SampleBufferOf(plot), direction);
}

int CountGridPoints(Term plot) { return static_cast<int>(SurfaceGrid(plot).points().size()); }
