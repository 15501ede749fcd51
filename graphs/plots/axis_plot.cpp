// Axes: a curve with ticks.
#include "engine/algebra/formula.h"
#include "graphs/graph_node.h"
#include "graphs/plots/axis_labels.h"
#include "graphs/plots/curve_sampling.h"
#include "graphs/plots/plot_cover.h"
#include "graphs/plots/plots.h"
#include "view/layout/metrics.h"

using namespace formula;

namespace {

// The items below this are the pieces of the line.
constexpr int kFirstTickItem = 0x10000;

SampleBuffer SamplesOf(Term axis) { return SampleBuffer(SampleBufferOf(axis)); }

// The line of "log x = a...b" runs over x = 10^a...10^b.
SampleBuffer SampledLine(Term axis, const TickStepper& ticks) {
  const Term range = Child(axis, kAxisRange);
  OwnedTerm overValues;
  if (ticks.isLogarithmic()) {
    const auto power = [](double value) { return Pow(Int(10), Real(std::log10(value))); };
    overValues = Binary(Kind::Equal, Copy(SkipParentheses(Child(Child(range, 0), 1))),
                        Binary(Kind::Range, power(ticks.start()), power(ticks.end())));
  }
  SampleEquationAdaptively(SamplesOf(axis), Child(axis, kAxisAt),
                           overValues ? overValues.get() : range, GetGraphResolution(axis));
  return SamplesOf(axis);
}

void DrawTick(Term axis, TickStepper& ticks, int index) {
  ticks.setTickIndex(index);
  const std::optional<AxisPoint> point = AxisPointAt(axis, ticks);
  if (!point) return;
  const FinePoint reach = point->across * (TickReach() / Length(point->across));
  SmoothPen pen = RulePen(ColourOfPlot(axis));
  pen.width = gQuarterLineWeight;
  gDrawPort->strokeSmooth({{point->place + reach, point->place - reach}}, pen);
  CoverWithLine(point->place + reach, point->place - reach);
}

void DrawAxisPlot(Term axis) {
  TickStepper ticks(Child(axis, kAxisRange), 0);
  DrawSampledCurve(SampledLine(axis, ticks), RulePen(ColourOfPlot(axis)));
  for (int i = 0; i < ticks.count() && ShouldContinuePlotting(); ++i) DrawTick(axis, ticks, i);
}

void AddAxisItems(Term axis, PlotItemList& items) {
  TickStepper ticks(Child(axis, kAxisRange), 0);
  AddSegmentItems(axis, SampledLine(axis, ticks), items);
  for (int i = 0; i < ticks.count(); ++i) {
    ticks.setTickIndex(i);
    items.add(axis, kFirstTickItem + i, EvaluatePointDepth(Child(axis, kAxisAt)));
  }
}

void DrawAxisItem(Term axis, int code) {
  if (code < kFirstTickItem) {
    CoverWithSegment(SamplesOf(axis), code);
    return DrawSampleSegment(SamplesOf(axis), code, RulePen(ColourOfPlot(axis)));
  }
  TickStepper ticks(Child(axis, kAxisRange), 0);
  DrawTick(axis, ticks, code - kFirstTickItem);
}

}  // namespace

const PlotKind kAxisPlot{
    .layer = PlotLayer::Axes,
    .draw2D = DrawAxisPlot,
    .addItems = AddAxisItems,
    .drawItem = DrawAxisItem,
    .invalidate = InvalidateSamples,
    .resize = FitPlotSampleBuffer,
};
