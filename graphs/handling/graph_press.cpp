#include "graphs/handling/graph_press.h"

#include "engine/algebra/formula.h"
#include "engine/names/names.h"
#include "graphs/graph_display.h"
#include "graphs/graph_drawing.h"
#include "graphs/graph_view.h"
#include "graphs/handling/frame_controls.h"
#include "graphs/handling/gesture.h"
#include "graphs/handling/graph_drags.h"
#include "graphs/handling/graph_rotation.h"
#include "graphs/making/graph_bounds.h"
#include "notebook/comments.h"
#include "notebook/file_view.h"
#include "notebook/name_questions.h"
#include "notebook/notebook_calls.h"
#include "notebook/plot_settings.h"
#include "notebook/undo.h"
#include "portable/runtime/streams.h"
#include "portable/ui/application.h"
#include "portable/ui/ports/pix_cache.h"
#include "portable/ui/ports/sketch.h"
#include "portable/ui/services.h"
#include "view/cells.h"
#include "view/layout/metrics.h"
#include "view/refresh.h"

using namespace formula;

namespace {

constexpr int kFinestResolution = 10;
constexpr std::uint8_t kKnifeBits = GraphBit::KnifeMode | GraphBit::KnifeRepeat;

bool IsReleasedOn(const BoxRect& box) { return TrackButtonBox(*gCurrentFileView, box); }

void ResolveNamesFor(Term graph) {
  const ScopedHiliteOff hiliteOff;
  const NameQuestions questions({graph});
  ResolvePendingNames();
}

// One Undo takes back all the cuts of a knife that stays out.
void KnifeButtonAction(Term graph, bool isDoubleClick) {
  const bool wasOut = HasGraphBit(graph, GraphBit::KnifeMode);
  SetGraphBit(graph, kKnifeBits, false);
  if (isDoubleClick) {
    StartUndoForReplace(graph);
    SetGraphBit(graph, kKnifeBits);
  } else {
    SetGraphBit(graph, GraphBit::KnifeMode, !wasOut);
  }
  InvalidateTermDisplay(graph);
}

// Boxes that shrink onto the plot area, or grow to it from its middle half.
void ShowZooming(const BoxRect& area, bool zoomsIn) {
  constexpr int kLastBox = 5;
  constexpr int kMillisecondsApart = 30;
  for (const bool isErasing : {false, true}) {
    for (int left = kLastBox; left >= 0; --left) {
      const int inward = zoomsIn ? left : -left;
      BoxRect box = area;
      InsetBoxRect(box, area.width() / 4 * inward / kLastBox,
                   area.height() / 4 * inward / kLastBox);
      gCurrentFileView->xorFrameBox(box, gHalfLineWeight);
      if (!isErasing) oWaitMilliseconds(kMillisecondsApart);
    }
  }
}

// Bounds that touch would stay together at any zoom.
void PartTouchingBounds(Term graph) {
  const Message error = oCatchError([&] { PlaceGraphProjection(graph); });
  if (error == Message::None) return;
  if (error != Message::BoundsTooClose) oRaiseError(error);
  ClearErrorTerm();
  const ViewAxis widened[] = {gGraphView.x, gGraphView.y, gGraphView.z};
  ReplaceGraphBounds(graph, [&](GraphAxis axis, int end) {
    return Real(end == 0 ? widened[int(axis)].low : widened[int(axis)].high());
  });
}

void ZoomButtonAction(Term graph, bool zoomsIn) {
  ResolveNamesFor(graph);
  StartUndoForReplace(graph);
  PartTouchingBounds(graph);
  PlaceGraphFrame(graph);
  ShowZooming(gGraphView.plotArea, zoomsIn);
  // a -> a + (a - b)/2 outward, a - (a - b)/4 inward
  ReplaceGraphBounds(graph, [&](GraphAxis axis, int end) {
    const Term own = GraphBound(graph, axis, end);
    const Term other = GraphBound(graph, axis, 1 - end);
    return Copy(own) + NegatedIf(zoomsIn, (Copy(own) - Copy(other)) / Int(zoomsIn ? 4 : 2));
  });
  UpdateGraph(graph);
}

// Beside the button, until the next paint.
void ShowResolutionChange(int from, int to) {
  FileView& view = *gCurrentFileView;
  const std::string text = oFormat("   %d  -> %d", 1 << from, 1 << to);
  const BoxRect button = GraphControlBox(GraphControl::Resolution);
  const int right = button.left - gHalfLineUnit;
  const int top = button.top + gQuarterLineUnit;
  const BoxRect box{right - view.stringWidth(text, gTextFontId) - 4 * gLineWeight, top, right,
                    top + gTextSize + gQuarterLineUnit};
  view.eraseRect(box);
  view.drawStringColored(text, gTextFontId, box.left, box.bottom - gQuarterLineUnit, sketch::kText);
  view.invalidateBox(&box);
}

void PressResolution(Term graph, BoxPoint point) {
  const BoxRect button = GraphControlBox(GraphControl::Resolution);
  const int direction = 2 * point.y < button.top + button.bottom ? 1 : -1;
  const int old = StateOfGraph(graph).resolution;
  const int next = old + direction;
  // A file may hold a finer one than the button gives.
  const bool isPossible = next >= 0 && (next <= kFinestResolution || direction < 0);
  if (isPossible) ShowResolutionChange(old, next);
  if (!IsReleasedOn(ResolutionHalfBox(direction)) || !isPossible) return;
  StartUndoForReplace(graph);
  StateOfGraph(graph).resolution = next;
  ResizePlotSamples(graph, direction);
  RebuildGraphDisplay(graph);
  SetNotebookDirty();
}

void DetailsButtonAction(Term graph) {
  const ScopedHiliteOff hiliteOff;
  const bool opens = !HasGraphBit(graph, GraphBit::ShowDetails);
  // A new layout would drop the picture.
  std::unique_ptr<oPixMap> picture = PixCacheTake(graph);
  if (!opens) {
    if (gEditedComment && Encloses(graph, gEditedComment)) EndCommentEdit();
    for (const Term child : Children(graph)) RemoveFromSelection(child);
  }
  SetGraphBit(graph, GraphBit::ShowDetails, opens);
  RelayoutTerm(graph);
  if (picture) PixCacheStore(graph, std::move(picture));
  SetNotebookDirty();
  ShowTermAndRepaint(graph);
}

void OrientationIconAction(Term graph) {
  ResolveNamesFor(graph);
  StartUndoForReplace(graph);
  FitGraphBoundsToData(graph);
  SetDefaultGraphView(graph);
  UpdateGraph(graph);
  SetNotebookDirty();
}

void PressPicture(Term graph, BoxPoint point) {
  // Without sound bounds there is nothing to drag; the picture tells what is wrong with them.
  if (oCatchError([&] { PlaceGraphProjection(graph); }) != Message::None) {
    ClearErrorTerm();
    return ClickGraph(graph);
  }
  const bool is3D = gGraphView.is3D;
  if (!HasGraphBit(graph, GraphBit::KnifeMode))
    return is3D ? StartRotationDrag(point, graph) : StartScrollDrag(point, graph);

  const GraphCut cut = is3D ? StartKnifeDrag3D(point, graph) : StartKnifeDrag2D(point);
  const bool repeats = HasGraphBit(graph, GraphBit::KnifeRepeat);
  SetGraphBit(graph, GraphBit::KnifeMode, repeats);
  InvalidateTermDisplay(graph);
  if (cut.empty()) return;
  if (!repeats) StartUndoForReplace(graph);
  ReplaceGraphBounds(graph, [&](GraphAxis axis, int end) {
    return OffsetBoundTerm(graph, GraphBound(graph, axis, end), cut[int(axis)][end]);
  });
  UpdateGraph(graph);
}

}  // namespace

bool GraphMouseDown(Term graph, BoxPoint point, bool isDoubleClick) {
  using enum GraphControl;
  UpdateNotebookViews(gCurrentNotebook);
  if (!BoxRectContainsPoint(PlaceGraphFrame(graph), point)) return false;
  const GraphControl control = GraphControlAt(point);
  const auto isChosen = [&] { return IsReleasedOn(GraphControlBox(control)); };
  switch (control) {
    case Icon: return false;
    case Strip: return true;
    case Knife:
      if (isChosen()) KnifeButtonAction(graph, isDoubleClick);
      return true;
    case Details:
      if (isChosen()) DetailsButtonAction(graph);
      return true;
    case Zoom:
      if (isChosen()) ZoomButtonAction(graph, gControlDown);
      break;
    case Orientation:
      if (isChosen()) OrientationIconAction(graph);
      break;
    case Resolution: PressResolution(graph, point); break;
    case Size: StartResizeDrag(point, graph); break;
    case Picture: PressPicture(graph, point); break;
  }
  ShowChangedGraph(graph);
  return true;
}
