// Tags: the text of the comment under them, at a point of the graph and perhaps with a stem.
#include <algorithm>

#include "boxes/document.h"
#include "boxes/layout/draw.h"
#include "boxes/layout/layout.h"
#include "engine/terms/error_term.h"
#include "engine/terms/special_names.h"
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

// Null when none stands under the tag.
Term FindTagComment(Term tag) {
  const Term next = ChildOrNull(Parent(tag), IndexInParent(tag) + 1);
  const bool isUnder = Is(next, Kind::Comment) && (Node(next).level == Node(tag).level + 1 ||
                                                   Node(next).level == kHiddenLevel);
  return isUnder ? next : nullptr;
}

// A title stands on the upper edge of a 2-D graph's plot.
bool IsTitle(Term tag) {
  constexpr int kTextAbovePoint = 3;
  const Term point = Child(tag, kAt);
  return !gGraphView.is3D && PlotButtonValue(tag, kAlignmentButton) / 10 == kTextAbovePoint &&
         Is(point, Kind::Matrix) && Is(LastChild(point), Predefined::Top);
}

// The columns at both sides hold the frame's controls.
BoxRect RoomBetweenControls() {
  BoxRect room = gGraphView.frame;
  InsetBoxRect(room, gIconSize, 0);
  return room;
}

// The comment's own layout stays as it is. A short text is only as wide as its line; the lines of a
// long title are centred.
ExprPtr SetTagText(Term tag, Term comment) {
  const CommentRecord& record = *CommentRecordOf(comment);
  const int room = RoomBetweenControls().width() * kPointScale / gDrawPort->scale;
  const int width = std::clamp(record.width, 1, std::max(room, 1));
  ExprPtr text = record.text->clone();
  LayoutComment(text, *gDrawPort, 0);
  if (text->width() <= PointsAsUnits(width)) return text;
  eMatrix& document = MakeDocument(text);
  for (int row = 0; IsTitle(tag) && row < document.rows(); ++row)
    SetParagraphSettings(*document.cell(row, 0), {.align = ParagraphSettings::Align::Centre});
  LayoutComment(text, *gDrawPort, width);
  return text;
}

int HeightOfTitle(Term tag) {
  const Term comment = FindTagComment(tag);
  return comment && IsTitle(tag) ? SetTagText(tag, comment)->height() + gLineWeight : 0;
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
  const Term comment = FindTagComment(tag);
  if (!comment) RaiseErrorAtTerm(Message::TagNeedsComment, tag);
  const std::optional<ScreenPoint> place = ProjectPoint(SamplesOf(tag).point(0));
  BoxRect frame = gGraphView.frame;
  InsetBoxRect(frame, -1, -1);
  if (!place || !BoxRectContainsPoint(frame, RoundToPixel(*place))) return;

  const ExprPtr text = SetTagText(tag, comment);
  // The tens count the rows and the units the columns, from 1 to 3.
  const int alignment = PlotButtonValue(tag, kAlignmentButton);
  const BoxRect box = PlaceBoxAt({text->width(), text->height()}, *ToPort(place),
                                 {alignment % 10 - 2.0, alignment / 10 - 2.0},
                                 IsTitle(tag) ? RoomBetweenControls() : gGraphView.frame);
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

const PlotKind kTagPlot{
    .layer = PlotLayer::Axes,
    .draw2D = DrawTag,
    .heightAbovePlot = HeightOfTitle,
    .addItems = AddTagItems,
    .drawItem = DrawTagItem,
};
