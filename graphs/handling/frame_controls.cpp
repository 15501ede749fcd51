/*
 * Works out where the controls of a graph's frame lie and, from that, which one is at a point and
 * what cursor and help belong to it. GraphControlBox is the common source for drawing, hitting and
 * describing, so a control is hit where it is drawn. It reads `gGraphView`, so SetGraphViewRect
 * must have run for the graph in question; DescribeGraphPartAt does this itself, for the length of
 * its call.
 */
#include "graphs/handling/frame_controls.h"

#include "graphs/graph_node.h"
#include "graphs/graph_strings.h"
#include "graphs/graph_view.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/ports/native_port.h"
#include "view/layout/metrics.h"

namespace {

using enum GraphControl;

// In each row the pitch is height + 2 * gap + line, as in 23 + 2 + 2 = 27, and the strip has room
// for four pitches: 4 * 27 = 108 of 109. A changed row has to keep both.
struct ButtonMetrics {
  int stripHeight, height, width, line, gap, pitch;
};
// By the size of the icons.
constexpr ButtonMetrics kButtonMetrics[] = {
    {57, 11, 7, 1, 1, 14},    {109, 23, 14, 2, 1, 27},     {218, 48, 30, 4, 1, 54},
    {436, 96, 60, 8, 2, 108}, {872, 192, 120, 16, 4, 216}, {1744, 384, 240, 32, 8, 432}};

bool GraphFrameTooShort() {
  return gGraphView.frame.height() - gLineUnit - gQuarterLineUnit <
         kButtonMetrics[gIconLevel].stripHeight;
}

BoxRect IconSquare(int left, int top) { return {left, top, left + gIconSize, top + gIconSize}; }

constexpr std::pair<GraphControl, GraphString> kHelp[] = {
    {Knife, GraphString::KnifeHelp},
    {Zoom, GraphString::ZoomHelp},
    {Resolution, GraphString::ResolutionHelp},
    {Details, GraphString::DetailsHelp},
    {Size, GraphString::SizeHandleHelp},
    {Orientation, GraphString::OrientationHelp},
    {Icon, GraphString::IconHelp}};

void DescribeInFrame(Term graph, BoxPoint point, PointDescription& description) {
  const GraphControl control = GraphControlAt(point);
  for (const auto& [described, help] : kHelp) {
    if (described != control) continue;
    description = {CursorKind::Arrow, int(help), GraphControlBox(control)};
  }
  // The ground of the strip has no row in `kHelp` and is not the picture either, so there the
  // description stays as the caller left it.
  if (control != Picture) return;

  // The columns at both sides hold controls, for which the description does not hold.
  BoxRect middle = gGraphView.frame;
  InsetBoxRect(middle, std::max(gIconSize, GraphControlBox(Strip).width()), 0);
  if (BoxRectContainsPoint(middle, point)) description.box = middle;
  description.cursor = CursorKind::MovingHand;
  if (!HasGraphBit(graph, GraphBit::KnifeMode)) return;
  const bool repeats = HasGraphBit(graph, GraphBit::KnifeRepeat);
  description.cursor = repeats ? CursorKind::KnifePlus : CursorKind::Knife;
  description.helpId = int(GraphString::KnifeModeHelp);
}

GraphString HelpBelowFrame(Term graph, int y) {
  // Below the frame follow the terms of the animation, then the ranges, then the list of plots.
  // While the details are closed, no ranges need to be considered.
  const bool isAboveRanges = !HasGraphBit(graph, GraphBit::ShowDetails) ||
                             y < Node(GraphRange(graph, GraphAxis::X)).box.top;
  if (HasGraphBit(graph, GraphBit::Animated) && isAboveRanges) return GraphString::AnimationHelp;
  const std::span<const Term> body = BodyStatements(graph);
  return !body.empty() && y >= Node(body.front()).box.top ? GraphString::PlotListHelp
                                                          : GraphString::BoundsHelp;
}

}  // namespace

BoxRect GraphControlBox(GraphControl control) {
  const BoxRect& frame = gGraphView.frame;
  switch (control) {
    case Picture: return frame;
    case Icon: return IconSquare(frame.left, frame.top);
    case Size: return IconSquare(frame.right - gIconSize, frame.bottom - gIconSize);
    case Orientation:
      return gGraphView.is3D ? IconSquare(frame.left, frame.bottom - gIconSize) : BoxRect{};
    default: break;
  }
  if (GraphFrameTooShort()) return {};
  const ButtonMetrics& m = kButtonMetrics[gIconLevel];
  if (control == Strip)
    return {frame.right - m.width - 3 * m.gap - m.line, frame.top, frame.right,
            frame.top + m.stripHeight};
  // This relies on the buttons being the first four values of the enum: Resolution, with value 2,
  // starts 1 + 2 * 27 = 55 below the frame's top at a pitch of 27.
  const int top = frame.top + m.gap + int(control) * m.pitch;
  return {frame.right - m.width - m.gap, top, frame.right - m.gap, top + m.height};
}

BoxRect ResolutionHalfBox(int direction) {
  const ButtonMetrics& m = kButtonMetrics[gIconLevel];
  // For a button 23 high the cut is 25 / 2 + 1 = 13, which leaves 10 for each half and a band of 3
  // in the middle that belongs to neither.
  const int cut = (m.height + m.line) / 2 + m.gap;
  BoxRect box = GraphControlBox(Resolution);
  (direction > 0 ? box.bottom : box.top) -= direction * cut;
  return box;
}

GraphControl GraphControlAt(BoxPoint point) {
  for (const GraphControl control :
       {Knife, Zoom, Resolution, Details, Size, Strip, Orientation, Icon})
    if (BoxRectContainsPoint(GraphControlBox(control), point)) return control;
  // Points outside the frame would get this answer too, so callers test the frame first.
  return Picture;
}

void InvertActiveGraphButtons(Term graph, oNativePort& view) {
  if (HasGraphBit(graph, GraphBit::KnifeMode)) view.invertBoxDc(GraphControlBox(Knife));
  if (HasGraphBit(graph, GraphBit::ShowDetails)) view.invertBoxDc(GraphControlBox(Details));
}

void DescribeGraphPartAt(Term graph, BoxPoint point, PointDescription& description) {
  // An empty rectangle puts the statement's corner at 0, 0, which makes the frame relative to the
  // statement, as `point` is.
  const ScopedSet origin(gTermRect, BoxRect{});
  const ScopedSet view(gGraphView);
  SetGraphViewRect(graph);
  if (BoxRectContainsPoint(gGraphView.frame, point))
    DescribeInFrame(graph, point, description);
  else if (point.y < gGraphView.frame.bottom)
    description.helpId = 0;
  else if (HasGraphBit(graph, GraphBit::Animated | GraphBit::ShowDetails))
    description.helpId = int(HelpBelowFrame(graph, point.y));
}
