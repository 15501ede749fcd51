// Scatter plots: a marker for each whole value of their ranges.
#include "engine/numeric/evaluator.h"
#include "engine/numeric/range.h"
#include "graphs/graph_progress.h"
#include "graphs/plots/markers.h"
#include "graphs/plots/plot_cover.h"
#include "graphs/plots/plot_pens.h"
#include "graphs/plots/plots.h"
#include "graphs/plots/sample_buffer.h"
#include "notebook/plot_settings.h"

namespace {

enum { kAt = 1, kRanges, kSize };
enum { kMarkerButton };

// A size is kept in these parts of a point, so that the samples serve every port.
constexpr double kSizeUnitsInPoint = 16;

SampleBuffer SampleRangedPlot(Term plot) {
  SampleBuffer buffer(SampleBufferOf(plot));
  if (buffer.state() != SampleState::Unsampled) return buffer;
  RangeSpecList ranges(Child(plot, kRanges));
  // A buffer is never empty; a point that stays undefined draws nothing.
  buffer.reset(std::max(1, ranges.prepareGrid(1)));
  ranges.sample([&](int index) {
    ShowPlotProgress(index, buffer.count());
    PlotPoint& point = buffer.point(index);
    EvaluatePlotPoint(Child(plot, kAt), point);
    const double size = std::abs(EvaluateToReal(Child(plot, kSize))) * kSizeUnitsInPoint;
    point.setWord(std::isnan(size) ? 0 : std::uint16_t(std::min<double>(size, INT16_MAX)));
    return true;
  });
  buffer.state() = SampleState::General;
  return buffer;
}

void DrawPlotPoint(Term plot, int index) {
  const PlotPoint& point = SampleBuffer(SampleBufferOf(plot)).point(index);
  const std::optional<ScreenPoint> place = ProjectPoint(point);
  // A marker is drawn whole or not at all.
  if (!place || !(gGraphView.is3D || BoxRectContainsPoint(DataArea(), RoundToPixel(*place))))
    return;
  const FinePoint centre = *ToPort(place);
  const double size = PointsOnPort(point.word() / kSizeUnitsInPoint);
  DrawMarker(centre, MarkerType{PlotButtonValue(plot, kMarkerButton)}, size, ColourOfPlot(plot));
  CoverWithLine(centre - FinePoint{size / 2, size / 2}, centre + FinePoint{size / 2, size / 2});
}

void SampleAndDrawRangedPlot(Term plot) {
  const int count = SampleRangedPlot(plot).count();
  for (int i = 0; i < count && ShouldContinuePlotting(); ++i) DrawPlotPoint(plot, i);
}

void AddPointItems(Term plot, PlotItemList& items) {
  const SampleBuffer buffer = SampleRangedPlot(plot);
  for (int i = 0; i < buffer.count(); ++i) items.add(plot, i, PointDepth(buffer.point(i)));
}

}  // namespace

const PlotKind kScatterPlot{
    .draw2D = SampleAndDrawRangedPlot,
    .countItems = CountSamples,
    .addItems = AddPointItems,
    .drawItem = DrawPlotPoint,
    .invalidate = InvalidateSamples,
};
