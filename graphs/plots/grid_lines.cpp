// Grid lines: a curve for each round value of a second variable.
#include <utility>

#include "engine/numeric/evaluator.h"
#include "engine/terms/error_term.h"
#include "graphs/graph_node.h"
#include "graphs/plots/curve_sampling.h"
#include "graphs/plots/plots.h"
#include "graphs/plots/ticks.h"
#include "view/layout/metrics.h"

namespace {

enum { kAt = 1, kAlong, kAcross, kSpacing };
constexpr int kMostLines = 500;

// The code of an item: whether its line is a major one, the line, and the piece of the line.
constexpr int kMajorItem = 1 << 30;
constexpr int kLineShift = 16;

SmoothPen GridPen(Term plot, bool major) {
  SmoothPen pen = RulePen(ColourOfPlot(plot));
  // Lines under a condition hatch a region: they are what the graph is about.
  if (Is(Child(plot, kAt), Kind::Conditional)) return pen;
  pen.width = PointsOnPort(major ? 0.4 : 0.25);
  // A screen pales a line that is thinner than its pixels; on paper only the colour can.
  const bool isOnPaper = gLineWeight > 1 || gDrawPort->postScript;
  if (!major) pen.color = Paler(pen.color);
  if (isOnPaper) pen.color = Paler(pen.color);
  return pen;
}

template <class Visit>
void ForEachSampledLine(Term plot, Visit visit) {
  TickStepper family(Child(plot, kAcross), EvaluateToReal(Child(plot, kSpacing)));
  if (family.count() > kMostLines) RaiseErrorAtTerm(Message::TooManyGridLines, plot);
  EnsureGridLineSlots(plot, family.count());
  for (Handle& unused : GridLines(plot).subspan(family.count()))
    FreeHandle(std::exchange(unused, nullptr));
  for (int i = 0; i < family.count() && ShouldContinuePlotting(); ++i) {
    family.setTickIndex(i);
    const SampleBuffer line(GridLines(plot)[i]);
    SampleEquationAdaptively(line, Child(plot, kAt), Child(plot, kAlong), GetGraphResolution(plot));
    visit(line, i, family.isMajor());
  }
}

void DrawGridLinesPlot(Term plot) {
  ForEachSampledLine(plot, [&](SampleBuffer line, int, bool major) {
    DrawSampledCurve(line, GridPen(plot, major));
  });
}

void AddGridItems(Term plot, PlotItemList& items) {
  ForEachSampledLine(plot, [&](SampleBuffer line, int index, bool major) {
    AddSegmentItems(plot, line, items, (major ? kMajorItem : 0) | index << kLineShift);
  });
}

void DrawGridItem(Term plot, int code) {
  const SampleBuffer line(GridLines(plot)[(code & ~kMajorItem) >> kLineShift]);
  const int piece = code % (1 << kLineShift);
  CoverWithSegment(line, piece, LineCover::Grid);
  DrawSampleSegment(line, piece, GridPen(plot, code & kMajorItem));
}

void ResetGridLineBuffers(Term plot) {
  for (Handle line : GridLines(plot)) InvalidateSampleBuffer(line);
}

void FitGridLineBuffers(Term plot, int direction) {
  for (Handle line : GridLines(plot)) FitSampleBufferToGraph(line, direction);
}

}  // namespace

const PlotKind kGridLines{
    .layer = PlotLayer::Grid,
    .draw2D = DrawGridLinesPlot,
    .addItems = AddGridItems,
    .drawItem = DrawGridItem,
    .invalidate = ResetGridLineBuffers,
    .resize = FitGridLineBuffers,
};
