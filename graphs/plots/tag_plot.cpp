// Tags: the text of the comment under them, at a point of the graph and perhaps with a stem.
#include "boxes/layout/draw.h"
#include "boxes/layout/layout.h"
#include "engine/terms/error_term.h"
#include "graphs/graph_node.h"
#include "graphs/plots/curve_sampling.h"
#include "graphs/plots/labels.h"
#include "graphs/plots/plots.h"
#include "notebook/comments.h"
#include "notebook/plot_settings.h"
#include "view/layout/metrics.h"

namespace {

enum { kAt = 1, kTarget };
enum { kAlignmentButton, kStemButton };
// The other items are the pieces of the stem, from 1 on.
constexpr int kTextItem = 0;

SampleBuffer SamplesOf(Term tag) { return SampleBuffer(SampleBufferOf(tag)); }
SmoothPen StemPen(Term tag) { return {ColourOfPlot(tag), double(gQuarterLineWeight)}; }

Term GetTagComment(Term tag) {
  const Term next = ChildOrNull(Parent(tag), IndexInParent(tag) + 1);
  const bool isUnder = Is(next, Kind::Comment) && (Node(next).level == Node(tag).level + 1 ||
                                                   Node(next).level == kHiddenLevel);
  if (!isUnder) RaiseErrorAtTerm(Message::TagNeedsComment, tag);
  return next;
}

// The stem is cut into pieces, to pass before and behind other things.
SampleBuffer ComputeTagPoints(Term tag) {
  SampleBuffer buffer = SamplesOf(tag);
  buffer.reset(PlotButtonValue(tag, kStemButton) ? 1 << GetGraphResolution(tag) : 1);
  const int pieces = buffer.count() - 1;
  PlotPoint& start = buffer.point(0);
  PlotPoint end;
  EvaluatePlotPoint(Child(tag, kAt), start);
  if (pieces > 0) EvaluatePlotPoint(Child(tag, kTarget), end);
  if (!start.isDefined() || !end.isDefined()) return buffer;
  for (int i = 1; i <= pieces; ++i) {
    const auto between = [&](int from, int to) {
      return static_cast<Fixed>((to * i + from * (pieces - i)) / pieces);
    };
    buffer.point(i) = {.flags = PointBit::Computed,
                       .x = between(start.x, end.x),
                       .y = between(start.y, end.y),
                       .z = between(start.z, end.z)};
  }
  return buffer;
}

void DrawTagText(Term tag) {
  const Term comment = GetTagComment(tag);
  const std::optional<ScreenPoint> place = ProjectPoint(SamplesOf(tag).point(0));
  BoxRect frame = gGraphView.frame;
  InsetBoxRect(frame, -1, -1);
  if (!place || !BoxRectContainsPoint(frame, RoundToPixel(*place))) return;

  const ExprPtr text = SetTagText(comment);
  // The tens count the rows and the units the columns, from 1 to 3.
  const int alignment = PlotButtonValue(tag, kAlignmentButton);
  const BoxRect box = PlaceBoxAt({text->width(), text->height()}, *ToPort(place),
                                 {alignment % 10 - 2.0, alignment / 10 - 2.0});
  gGraphView.labels.push_back(box);
  // The stem begins in the middle of the text.
  if (PlotButtonValue(tag, kStemButton)) gDrawPort->eraseRect(box);
  DrawExprAt(*text, *gDrawPort, false, box.left, box.top);
  gDrawPort->setColors(&kPortBlack, &kPortWhite);
}

void DrawTag(Term tag) {
  DrawSampledCurve(ComputeTagPoints(tag), StemPen(tag));
  DrawTagText(tag);
}

void AddTagItems(Term tag, PlotItemList& items) {
  const SampleBuffer buffer = ComputeTagPoints(tag);
  AddSegmentItems(tag, buffer, items, kTextItem + 1);
  items.add(tag, kTextItem, PointDepth(buffer.point(0)));
}

void DrawTagItem(Term tag, int code) {
  code == kTextItem ? DrawTagText(tag) : DrawSampleSegment(SamplesOf(tag), code - 1, StemPen(tag));
}

}  // namespace

// The comment's own layout stays as it is. A short text is only as wide as its line.
ExprPtr SetTagText(Term comment) {
  const CommentRecord& record = *CommentRecordOf(comment);
  ExprPtr text = record.text->clone();
  LayoutComment(text, *gDrawPort, 0);
  if (text->width() > PointsAsUnits(record.width)) LayoutComment(text, *gDrawPort, record.width);
  return text;
}

const PlotKind kTagPlot{
    .layer = PlotLayer::Axes,
    .draw2D = DrawTag,
    .addItems = AddTagItems,
    .drawItem = DrawTagItem,
};
