// Curves along one parameter: sampled more densely where they bend, and drawn whole or in pieces.
#pragma once

#include "graphs/graph_drawing.h"
#include "graphs/plots/plot_cover.h"
#include "graphs/plots/plot_pens.h"
#include "graphs/plots/sample_buffer.h"

// While set, curves keep their first points and are not refined.
inline bool gIllustratorExport = false;

// The range is "variable = a...b". Points that the buffer has are not evaluated again.
void SampleEquationAdaptively(SampleBuffer buffer, Term expression, Term range, int resolution);

// The line is broken where the curve is undefined, and across a pole.
void DrawSampledCurve(SampleBuffer buffer, const SmoothPen& pen);

// For 3-D graphs. The item from point i to the next has the code firstCode + i.
void AddSegmentItems(Term plot, SampleBuffer buffer, PlotItemList& items, int firstCode = 0);
void DrawSampleSegment(SampleBuffer buffer, int index, SmoothPen pen);
// Keeps labels off that piece.
void CoverWithSegment(SampleBuffer buffer, int index, LineCover cover = LineCover::Taken);
