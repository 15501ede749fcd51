// Axes: a curve with ticks, their numbers, and the name of what they count.
#include "engine/numeric/evaluator.h"
#include "engine/terms/build.h"
#include "engine/terms/owned.h"
#include "graphs/graph_node.h"
#include "graphs/plots/curve_sampling.h"
#include "graphs/plots/labels.h"
#include "graphs/plots/plots.h"
#include "graphs/plots/ticks.h"
#include "notebook/plot_settings.h"
#include "portable/runtime/scoped.h"
#include "view/layout/metrics.h"
#include "view/layout/term_layout.h"

namespace {

enum { kAt = 1, kRange, kLabel };
enum { kSideButton };
constexpr int kOtherSide = 2;

// The items below these are the pieces of the line.
constexpr int kNameItem = 0x10000;
constexpr int kFirstTickItem = kNameItem + 1;

SampleBuffer SamplesOf(Term axis) { return SampleBuffer(SampleBufferOf(axis)); }

// The line of "log x = a...b" runs over x = 10^a...10^b.
SampleBuffer SampledLine(Term axis, const TickStepper& ticks) {
  const Term range = Child(axis, kRange);
  OwnedTerm overValues;
  if (ticks.isLogarithmic()) {
    const auto tenTo = [&](int end) {
      return MakePower(NewIntegerTerm(10), CopyTerm(Child(Child(range, 1), end)));
    };
    const Term variable = SkipParentheses(Child(Child(range, 0), 1));
    overValues.reset(MakeEquation(CopyTerm(variable), MakeRange(tenTo(0), tenTo(1))));
  }
  SampleEquationAdaptively(SamplesOf(axis), Child(axis, kAt), overValues ? overValues.get() : range,
                           GetGraphResolution(axis));
  return SamplesOf(axis);
}

struct AxisPoint {
  FinePoint place;
  FinePoint across;  // the greater of its parts is 1
};

// At the present value of the ticks; nothing when that lies off the line or outside the frame.
std::optional<AxisPoint> AxisPointAt(Term axis, TickStepper& ticks) {
  constexpr double kNudge = 1e-4;
  const double value = ticks.value();
  const double length = ticks.end() - ticks.start();
  const double nudge = kNudge * (ticks.isLogarithmic() ? std::copysign(value, length) : length);
  const double share = (value - ticks.start()) / length;
  if (!(share > -kNudge && share < 1 + kNudge)) return std::nullopt;

  ticks.setValue(value + nudge);
  const std::optional<FinePoint> ahead = ToPort(EvaluateToScreen(Child(axis, kAt)));
  ticks.setValue(value);
  const std::optional<ScreenPoint> here = EvaluateToScreen(Child(axis, kAt));
  if (!here || !ahead) return std::nullopt;
  BoxRect frame = gGraphView.frame;
  InsetBoxRect(frame, -1, -1);
  if (!BoxRectContainsPoint(frame, RoundToPixel(*here))) return std::nullopt;

  const FinePoint along = *ahead - *ToPort(here);
  const double greater = std::max(std::abs(along.x), std::abs(along.y));
  if (greater == 0) return std::nullopt;
  return AxisPoint{*ToPort(here), FinePoint{-along.y, along.x} * (1 / greater)};
}

FinePoint LabelSide(Term axis, const AxisPoint& point) {
  return point.across * (PlotButtonValue(axis, kSideButton) == kOtherSide ? -1 : 1);
}

double TickReach() { return PointsOnPort(3); }

void DrawTickLabel(Term axis, TickStepper& ticks, int index) {
  constexpr double kNoise = 1e-5;
  ticks.setTickIndex(index);
  const std::optional<AxisPoint> point = AxisPointAt(axis, ticks);
  if (!point) return;
  const FinePoint reach = point->across * (TickReach() / Length(point->across));
  SmoothPen pen = RulePen(ColourOfPlot(axis));
  pen.width = gQuarterLineWeight;
  gDrawPort->strokeSmooth({{point->place + reach, point->place - reach}}, pen);

  double value = EvaluateToReal(Child(axis, kLabel));
  if (!ticks.isLogarithmic() && std::abs(value) < kNoise * ticks.span()) value = 0;
  const FinePoint side = LabelSide(axis, *point);
  DrawNumberLabel(value, point->place + side * (2 * TickReach()), side * -1, ticks.digits(),
                  ColourOfPlot(axis));
}

// The name stands among the numbers, or beyond them when they leave no room.
void DrawAxisLabel(Term axis, TickStepper& ticks) {
  constexpr int kTries = 12;
  ticks.setBetweenFirstTicks();
  const std::optional<AxisPoint> point = AxisPointAt(axis, ticks);
  if (!point) return;
  const OwnedTerm name(CopyTerm(Child(axis, kLabel)));
  ClearTermLayouts(name);
  LayoutTerm(name, 0);
  BoxRect& own = Node(name).box;
  const FinePoint side = LabelSide(axis, *point);
  for (int i = 1; i <= kTries; ++i) {
    const BoxRect box =
        PlaceBoxAt(ToRect(own).size(), point->place + side * (i * 2 * TickReach()), side * -1);
    if (!ClaimLabelBox(box)) continue;
    OffsetBoxRect(own, box.left - own.left, box.top - own.top);
    const ScopedSet unclipped(gTermClipBox, gGraphView.frame);
    const ScopedSet colour(gDrawPort->foreground, ColourOfPlot(axis));
    gDrawPort->eraseRect(box);
    return DrawTerm(name);
  }
}

void DrawAxisPlot(Term axis) {
  TickStepper ticks(Child(axis, kRange), 0);
  DrawSampledCurve(SampledLine(axis, ticks), RulePen(ColourOfPlot(axis)));
  for (int i = 0; i < ticks.count() && ShouldContinuePlotting(); ++i) DrawTickLabel(axis, ticks, i);
  DrawAxisLabel(axis, ticks);
}

void AddAxisItems(Term axis, PlotItemList& items) {
  // A label is wider than a point, so the floor beside it must be drawn first.
  constexpr int kLabelLead = kFixedOne / 4;
  TickStepper ticks(Child(axis, kRange), 0);
  AddSegmentItems(axis, SampledLine(axis, ticks), items);
  const auto addLabel = [&](int code) {
    items.add(axis, code, EvaluatePointDepth(Child(axis, kAt)) - kLabelLead);
  };
  for (int i = 0; i < ticks.count(); ++i) {
    ticks.setTickIndex(i);
    addLabel(kFirstTickItem + i);
  }
  ticks.setBetweenFirstTicks();
  addLabel(kNameItem);
}

void DrawAxisItem(Term axis, int code) {
  if (code < kNameItem)
    return DrawSampleSegment(SamplesOf(axis), code, RulePen(ColourOfPlot(axis)));
  TickStepper ticks(Child(axis, kRange), 0);
  code == kNameItem ? DrawAxisLabel(axis, ticks)
                    : DrawTickLabel(axis, ticks, code - kFirstTickItem);
}

}  // namespace

const PlotKind kAxisPlot{
    .layer = PlotLayer::Axes,
    .draw2D = DrawAxisPlot,
    .countItems = CountSamples,
    .addItems = AddAxisItems,
    .drawItem = DrawAxisItem,
    .invalidate = InvalidateSamples,
    .resize = FitPlotSampleBuffer,
};
