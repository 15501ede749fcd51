#include "graphs/handling/graph_rotation.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "graphs/graph_display.h"
#include "graphs/handling/gesture.h"
#include "notebook/file_view.h"
#include "portable/runtime/modifiers.h"
#include "portable/runtime/scoped.h"
#include "view/layout/metrics.h"
#include "view/refresh.h"

namespace {

enum Row { Across, Down, Depth };
enum Column { X, Y, Z };

constexpr std::uint32_t kSpinMilliseconds = 30;
// A hand that has not moved for so long is at rest.
constexpr std::uint32_t kRestMilliseconds = 100;

// A graph's view, and the last step by which it was turned.
struct Turning {
  GraphView view;
  BoxPoint from, to;
  bool isFree = false;
  std::uint32_t time = 0;
};
std::optional<Turning> gSpin;

bool IsUpright(const Rotation& rotation) { return std::abs(rotation[Across][Z]) < 0.01; }

void Turn(double& a, double& b, double angle) {
  const double cosine = std::cos(angle), sine = std::sin(angle);
  b = cosine * b + sine * std::exchange(a, cosine * a - sine * b);
}

// From the side the table follows the length of a drag; from above, its sweep round the middle.
double TurntableAngle(const GraphView& view, BoxPoint from, BoxPoint to) {
  constexpr int kSharpness = 15;
  const BoxRect& area = view.plotArea;
  const auto bearing = [&](BoxPoint p) {
    return std::atan2(p.y - (area.top + area.bottom) / 2, p.x - (area.left + area.right) / 2);
  };
  const double sweep =
      std::clamp(std::remainder(bearing(to) - bearing(from), 2 * std::numbers::pi), -1.0, 1.0);
  return double(to.x - from.x) / area.width() * view.rotation[Down][Z] -
         std::pow(view.rotation[Depth][Z], kSharpness) * sweep;
}

// The box thickens when the turn or the tilt is a multiple of 15 degrees.
int WireWidth(const Rotation& rotation) {
  if (!IsUpright(rotation)) return 1;
  const auto factor = [](double rise, double run) {
    const double steps = std::atan2(rise, run) * 12 / std::numbers::pi;
    return std::abs(steps - std::round(steps)) < 0.033 ? 2 : 1;
  };
  return factor(rotation[Across][X], rotation[Across][Y]) *
         factor(rotation[Down][Z], rotation[Depth][Z]);
}

// The nine edges that do not touch the farthest corner. Each bit of a corner's number is an axis.
void ToggleWireBox(const GraphView& v) {
  const ScopedSet projection(gGraphView, v);
  const auto project = [&](int corner) {
    const auto end = [&](const ViewAxis& axis, int bit) {
      return corner & bit ? axis.low : axis.high();
    };
    return ProjectWorldToScreen(end(v.x, 1), end(v.y, 2), end(v.z, 4));
  };
  const auto& depth = v.rotation[Depth];
  const int farthest = (depth[X] < 0) + 2 * (depth[Y] < 0) + 4 * (depth[Z] < 0);
  constexpr std::pair<int, int> kEdges[] = {{7, 6}, {6, 4}, {4, 5}, {5, 7}, {7, 3},
                                            {3, 1}, {1, 5}, {3, 2}, {2, 6}};
  FileView& view = *gCurrentFileView;
  view.beginXorLine(WireWidth(v.rotation));
  for (const auto& [a, b] : kEdges) {
    const auto from = project(farthest ^ a), to = project(farthest ^ b);
    if (!from || !to) continue;
    view.moveTo(RoundToPixel(*from).x, RoundToPixel(*from).y);
    view.lineTo(RoundToPixel(*to).x, RoundToPixel(*to).y);
  }
  view.endLine();
}

ViewMatrix AsStored(const Rotation& rotation) {
  ViewMatrix matrix;
  for (int i = 0; float& entry : matrix) entry = static_cast<float>(rotation[i / 3][i % 3]), ++i;
  return matrix;
}

// The samples stay.
void StoreRotation(const GraphView& view) {
  ViewMatrixOf(view.graph) = AsStored(view.rotation);
  RebuildGraphDisplay(view.graph, true);
}

void RotateAndRedraw(Turning& turning) {
  RotateView(turning.view, turning.from, turning.to, turning.isFree);
  StoreRotation(turning.view);
  RedrawGraph(turning.view.graph);
  UpdateNotebookViews(NotebookOfTerm(turning.view.graph));
}

}  // namespace

void RotateView(GraphView& view, BoxPoint from, BoxPoint to, bool isFree) {
  Rotation& r = view.rotation;
  if (!isFree && IsUpright(r)) {
    const double angle = TurntableAngle(view, from, to);
    for (auto& row : r) Turn(row[X], row[Y], angle);
  } else {
    const double angle = double(to.x - from.x) / view.plotArea.width();
    for (const int column : {X, Y, Z}) Turn(r[Across][column], r[Depth][column], angle);
  }
  const double tilt = double(to.y - from.y) / view.plotArea.height();
  for (const int column : {X, Y, Z}) Turn(r[Down][column], r[Depth][column], tilt);
}

void StartRotationDrag(BoxPoint pressed, Term graph) {
  Turning turning{gGraphView, pressed, pressed};
  const ViewMatrix before = ViewMatrixOf(graph);
  bool hasMoved = false;
  const auto follow = [&](BoxPoint point) {
    if (point == turning.to || (!hasMoved && !HasLeft(pressed, point))) return false;
    if (!std::exchange(hasMoved, true)) BeginGraphDrag(graph);
    turning.from = std::exchange(turning.to, point);
    turning.isFree = gOptionCommandDown;
    return true;
  };

  const bool isLive = HasGraphBit(graph, GraphBit::DrawsFast);
  if (isLive) {
    gCurrentFileView->trackMouse([&](BoxPoint point) {
      if (!follow(point)) return;
      RotateAndRedraw(turning);
      turning.time = oTickCount();
    });
  } else {
    TrackWithFeedback([&] { ToggleWireBox(turning.view); },
                      [&](BoxPoint point) {
                        if (follow(point))
                          RotateView(turning.view, turning.from, turning.to, turning.isFree);
                      });
  }
  if (!hasMoved) return ClickGraph(graph);
  const bool isTakenBack = turning.to == pressed;
  if (isTakenBack) {
    ViewMatrixOf(graph) = before;
    RebuildGraphDisplay(graph, true);
    ShowChangedGraph(graph);
  }
  EndGraphDrag(graph, isTakenBack);
  if (isTakenBack) return;
  SetNotebookDirty();
  if (!isLive) return StoreRotation(turning.view);
  const int step =
      std::abs(turning.to.x - turning.from.x) + std::abs(turning.to.y - turning.from.y);
  if (step >= gLineWeight && oTickCount() - turning.time < kRestMilliseconds) gSpin = turning;
}

Term SpinningGraph() { return gSpin ? gSpin->view.graph : nullptr; }

void StopSpin() { gSpin.reset(); }

void SpinStep() {
  if (MillisecondsToSpinStep() != 0) return;
  // Undo has turned it back.
  if (ViewMatrixOf(gSpin->view.graph) != AsStored(gSpin->view.rotation)) return StopSpin();
  // An error in the drawing stops the spin.
  Turning turning = *gSpin;
  turning.time = oTickCount();
  RotateAndRedraw(turning);
  if (gSpin) gSpin = turning;
  if (!HasGraphBit(turning.view.graph, GraphBit::DrawsFast)) StopSpin();
}

std::optional<int> MillisecondsToSpinStep() {
  if (!gSpin) return std::nullopt;
  return kSpinMilliseconds - std::min(oTickCount() - gSpin->time, kSpinMilliseconds);
}
