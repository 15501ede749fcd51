// Curves: a single one, a family of them, or only points along one.
#include "engine/numeric/range.h"
#include "graphs/graph_node.h"
#include "graphs/graph_progress.h"
#include "graphs/plots/curve_sampling.h"
#include "graphs/plots/markers.h"
#include "graphs/plots/plots.h"
#include "notebook/plot_settings.h"
#include "portable/runtime/scoped.h"
#include "view/layout/metrics.h"

namespace {

enum { kAt = 1, kRange };
enum { kStyleButton };

CurveStyle StyleOf(Term curve) { return CurveStyle{PlotButtonValue(curve, kStyleButton)}; }
SmoothPen PenOf(Term curve) { return CurvePen(ColourOfPlot(curve), StyleOf(curve)); }
SampleBuffer SamplesOf(Term curve) { return SampleBuffer(SampleBufferOf(curve)); }
int Plenty(Term curve, int perLevel) { return perLevel * std::max(1, GetGraphResolution(curve)); }

SampleBuffer Sampled(Term curve) {
  SampleEquationAdaptively(SamplesOf(curve), Child(curve, kAt), Child(curve, kRange),
                           GetGraphResolution(curve));
  return SamplesOf(curve);
}

// The end of the family's range has no curve.
void DrawFamily(Term curve, Term along, Term across) {
  constexpr int kMembersPerLevel = 6;
  constexpr int kMemberResolution = 8;
  RangeSpec family;
  family.initFromTerm(across, Plenty(curve, kMembersPerLevel), StepMode::Intervals,
                      RangeEnds::AsGiven);
  for (; family.index < family.lastIndex; family.next()) {
    const ProgressPart member(family.index, family.index + 1, family.lastIndex);
    const ScopeExit forget([&] { InvalidateSamples(curve); });
    SampleEquationAdaptively(SamplesOf(curve), Child(curve, kAt), along, kMemberResolution);
    DrawSampledCurve(SamplesOf(curve), PenOf(curve));
  }
}

void DrawPointsOnly(Term curve) {
  constexpr int kPointsPerLevel = 80;
  constexpr double kSidePoints = 2;
  RangeSpec range;
  range.initFromTerm(Child(curve, kRange), Plenty(curve, kPointsPerLevel), StepMode::Intervals,
                     RangeEnds::AsGiven);
  do {
    ShowPlotProgress(range.index, range.lastIndex);
    PlotPoint point;
    EvaluatePlotPoint(Child(curve, kAt), point);
    if (const std::optional<FinePoint> place = PlaceOf(point))
      DrawMarker(*place, MarkerType::SolidSquare, PointsOnPort(kSidePoints), ColourOfPlot(curve));
  } while (range.next());
}

void DrawCurvePlot(Term curve) {
  const ScopedClip clip(*gDrawPort, DataArea());
  const Term range = Child(curve, kRange);
  if (StyleOf(curve) == CurveStyle::PointsOnly) return DrawPointsOnly(curve);
  if (Is(range, Kind::Product) && ChildCount(range) == 2)
    return DrawFamily(curve, Child(range, 0), Child(range, 1));
  DrawSampledCurve(Sampled(curve), PenOf(curve));
}

void DrawCurveItem(Term curve, int index) {
  DrawSampleSegment(SamplesOf(curve), index, PenOf(curve));
  CoverWithSegment(SamplesOf(curve), index);
}

}  // namespace

const PlotKind kCurvePlot{
    .draw2D = DrawCurvePlot,
    .countItems = CountSamples,
    .addItems = [](Term curve,
                   PlotItemList& items) { AddSegmentItems(curve, Sampled(curve), items); },
    .drawItem = DrawCurveItem,
    .invalidate = InvalidateSamples,
    .resize = FitPlotSampleBuffer,
};
