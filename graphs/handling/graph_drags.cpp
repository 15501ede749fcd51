/*
 * Carries out the drags that give a graph a new size or move the bounds of its axes. Resizing
 * shows an outline with its measures and stores the size at the release. Scrolling gives a fast
 * graph new bounds at each movement, while for others the cached picture slides along and the
 * bounds are stored at the end. Both work from a copy of `gGraphView` taken at the press.
 */
#include "graphs/handling/graph_drags.h"

#include <algorithm>

#include "engine/algebra/formula.h"
#include "graphs/graph_display.h"
#include "graphs/graph_strings.h"
#include "graphs/graph_view.h"
#include "graphs/handling/gesture.h"
#include "notebook/file_view.h"
#include "notebook/notebook_calls.h"
#include "notebook/undo.h"
#include "portable/runtime/streams.h"
#include "portable/ui/ports/pix_cache.h"
#include "view/layout/metrics.h"
#include "view/refresh.h"

using namespace formula;

namespace {

int AsPoints(int units) { return units * kPointScale / gDrawPort->scale; }

std::string SizeLabel(int units) {
  const int points = AsPoints(units);
  // Adding half of the divisor rounds to the nearest: 100 points give 139, split into 1 and 39.
  // Below, 13/37 is close to the 25.4/72 millimetres in a point, and 100 points give 35.
  const int hundredthsOfInch = (100 * points + 36) / 72;
  const int millimetres = (13 * points + 18) / 37;
  return oFormat(oLoadResString(GraphString::SizeLabel), points, hundredthsOfInch / 100,
                 hundredthsOfInch % 100, millimetres);
}

void ToggleSizePreview(const BoxRect& frame, const BoxRect& area) {
  FileView& view = *gCurrentFileView;
  view.xorFrameBox(frame, gHalfLineWeight);
  // Where both lower right corners coincide, a second box would invert the shared edges back and
  // so erase them.
  if (area.right != frame.right || area.bottom != frame.bottom)
    view.xorFrameBox(area, gHalfLineWeight);
  const std::string height = SizeLabel(frame.height());
  view.drawXorString(SizeLabel(frame.width()), gTextFontId, frame.right + 2 * gLineWeight,
                     frame.bottom - gTextSize);
  view.drawXorString(height, gTextFontId,
                     frame.right - view.stringWidth(height, gTextFontId) - gLineUnit,
                     frame.bottom + gQuarterLineUnit);
}

// The bounds are rounded when they are stored, so each step starts again from those of the press.
class ScrollDrag {
 public:
  ScrollDrag(BoxPoint pressed, Term graph) : graph_(graph), pressed_(pressed), last_(pressed) {
    // The order matters, as `ranges_` is looked up by `int(axis)`.
    for (const GraphAxis axis : {GraphAxis::X, GraphAxis::Y})
      ranges_.push_back(Copy(GraphRange(graph, axis)));
  }

  void run() {
    const bool isLive = HasGraphBit(graph_, GraphBit::DrawsFast);
    gCurrentFileView->trackMouse([&](BoxPoint point) {
      if (!follow(point)) return;
      if (!isLive) return slidePicture();
      shiftBounds(true);
      ShowChangedGraph(graph_);
    });
    if (!isDragging()) return ClickGraph(graph_);
    if (!isLive && last_ != pressed_) shiftBounds(false);
    if (isSaved_) end();
    InvalidateTermDisplay(graph_);
  }

 private:
  // Who holds the button for a while means to drag, however little.
  bool isDragging() const {
    constexpr std::uint32_t kLongestClick = 250;
    return hasMoved_ || oTickCount() - pressTime_ > kLongestClick;
  }

  bool follow(BoxPoint point) {
    // Once true it stays true, so coming back near the start still counts as dragging. Until then
    // `last_` stays at the press, and the first movement includes the whole way from there.
    hasMoved_ = isDragging() || HasLeft(pressed_, point);
    return hasMoved_ && std::exchange(last_, point) != point;
  }

  void slidePicture() const {
    const oPixMap* picture = PixCacheLookup(graph_);
    if (!picture) return;
    FileView& view = *gCurrentFileView;
    BoxRect inside = view_.view;
    InsetBoxRect(inside, 1, 1);
    const int dx = last_.x - pressed_.x;
    const int dy = last_.y - pressed_.y;
    // This clip keeps the slid picture inside the plot; the second, moved along with the picture,
    // keeps out what surrounds the plot in it.
    const ScopedClip window(view, inside);
    view.eraseRect(inside);
    OffsetBoxRect(inside, dx, dy);
    const ScopedClip slid(view, inside);
    view.drawPixMapAt(view_.frame.left + dx, view_.frame.top + dy, *picture);
  }

  void shiftBounds(bool force) {
    if (!std::exchange(isSaved_, true)) BeginGraphDrag(graph_);
    // Bounds move against the pointer, so the content follows it: 20 pixels to the right at 0.05
    // per pixel turn 0 to 10 into -1 to 9. The y of the screen grows downwards, hence the opposite
    // sign.
    const double shifts[] = {(pressed_.x - last_.x) * view_.xPerPixel,
                             (last_.y - pressed_.y) * view_.yPerPixel};
    ReplaceGraphBounds(graph_, [&](GraphAxis axis, int end) {
      return Copy(BoundOfRange(ranges_[int(axis)], end)) + Real(shifts[int(axis)]);
    });
    UpdateGraph(graph_, force);
  }

  void end() {
    const bool isTakenBack = last_ == pressed_;
    if (isTakenBack) {
      // Shifting has rounded them.
      for (const GraphAxis axis : {GraphAxis::X, GraphAxis::Y}) {
        RemoveFromSelection(GraphRange(graph_, axis));
        // Hands the kept range over to the graph, so `ranges_` cannot be used for another shift
        // afterwards.
        ReplaceTermInParent(GraphRange(graph_, axis), ranges_[int(axis)].release());
        RelayoutTerm(GraphRange(graph_, axis));
      }
      UpdateGraph(graph_, true);
      ShowChangedGraph(graph_);
    }
    EndGraphDrag(graph_, isTakenBack);
  }

  const Term graph_;
  const GraphView view_ = gGraphView;
  const BoxPoint pressed_;
  const std::uint32_t pressTime_ = oTickCount();
  Terms ranges_;
  BoxPoint last_;
  bool hasMoved_ = false;
  bool isSaved_ = false;
};

}  // namespace

void StartResizeDrag(BoxPoint pressed, Term graph) {
  const GraphView start = gGraphView;
  const BoxRect place = gTermRect;
  BoxRect frame = start.frame;
  BoxRect area = start.plotArea;
  TrackWithFeedback(
      [&] { ToggleSizePreview(frame, area); },
      [&](BoxPoint point) {
        // Frame and plot area change by the same amount, so the margins stay, and the limit is
        // that of the plot's side.
        const int dx = std::max(point.x - pressed.x, kLeastPlotSide - start.plotArea.width());
        const int dy = std::max(point.y - pressed.y, kLeastPlotSide - start.plotArea.height());
        frame.right = start.frame.right + dx;
        frame.bottom = start.frame.bottom + dy;
        area.right = start.plotArea.right + dx;
        area.bottom = start.plotArea.bottom + dy;
      });
  if (frame == start.frame) return;

  const ScopedHiliteOff hiliteOff;
  StartUndoForReplace(graph);
  GraphFrame(graph) = {1, 1, AsPoints(std::max(frame.right, frame.left + gLineUnit) - place.left),
                       AsPoints(std::max(frame.bottom, frame.top + gLineUnit) - place.top)};
  RelayoutTerm(graph);
  RebuildGraphDisplay(graph, true);
  SetNotebookDirty();
}

void StartScrollDrag(BoxPoint pressed, Term graph) { ScrollDrag(pressed, graph).run(); }
