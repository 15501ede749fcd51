// Curves along one parameter: sampled more densely where they bend, and drawn whole or in pieces.
#pragma once

#include "engine/numeric/range.h"
#include "graphs/graph_drawing.h"
#include "graphs/plots/plot_cover.h"
#include "graphs/plots/plot_pens.h"
#include "graphs/plots/sample_buffer.h"

// While set, curves keep their first points and are not refined.
inline bool gIllustratorExport = false;

// A curve walks 10^a...10^b by equal factors when that spans several decades.
enum class Spacing { Even, AsDrawn };

// Puts the variable of a range "variable = a...b" at any share of the way.
class Sweep {
 public:
  explicit Sweep(Term range, Spacing spacing = Spacing::Even);
  void moveTo(double share);
  void setValue(double value) { range_.setValue(value); }
  Term variable() const { return range_.variable; }
  bool isLogarithmic() const { return logarithmic_; }

 private:
  RangeSpec range_;
  bool logarithmic_;
};

// The range is "variable = a...b". Points that the buffer has are not evaluated again.
void SampleEquationAdaptively(SampleBuffer buffer, Term expression, Term range, int resolution);

// The line is broken where the curve is undefined, and across a pole.
void DrawSampledCurve(SampleBuffer buffer, const SmoothPen& pen);

// For 3-D graphs. The item from point i to the next has the code firstCode + i.
void AddSegmentItems(Term plot, SampleBuffer buffer, PlotItemList& items, int firstCode = 0);
void DrawSampleSegment(SampleBuffer buffer, int index, SmoothPen pen);
// Keeps labels off that piece.
void CoverWithSegment(SampleBuffer buffer, int index, LineCover cover = LineCover::Taken);
