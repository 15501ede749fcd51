// The knife: a rectangle of a 2-D graph, or a block of the cells of a surface.
#include <algorithm>
#include <limits>

#include "engine/terms/host.h"
#include "graphs/graph_display.h"
#include "graphs/graph_drawing.h"
#include "graphs/graph_view.h"
#include "graphs/handling/gesture.h"
#include "graphs/handling/graph_drags.h"
#include "graphs/plots/sample_buffer.h"
#include "notebook/file_view.h"
#include "notebook/notebook_calls.h"
#include "portable/runtime/scoped.h"
#include "view/layout/metrics.h"

namespace {

struct SurfaceCell {
  Term plot = nullptr;
  int row = 0;
  int column = 0;
  int depth = std::numeric_limits<int>::max();
};

// Fine grids are searched in cells of so many steps.
int CoarseStep(const SurfaceGrid& grid) { return std::max(1, (grid.rows() + grid.columns()) / 32); }

// A coarse cell makes do with a neighbour of a corner that cannot be seen.
std::optional<BoxPoint> ProjectCorner(const SurfaceGrid& grid, int row, int column) {
  const std::optional<BoxPoint> own = ProjectPointToScreen(grid.point(row, column));
  if (own || CoarseStep(grid) == 1) return own;
  for (int i = std::max(row - 1, 0); i <= std::min(row + 1, grid.rows() - 1); ++i)
    for (int j = std::max(column - 1, 0); j <= std::min(column + 1, grid.columns() - 1); ++j)
      if (const std::optional<BoxPoint> near = ProjectPointToScreen(grid.point(i, j))) return near;
  return std::nullopt;
}

bool IsInTriangle(BoxPoint p, BoxPoint a, BoxPoint b, BoxPoint c) {
  const auto cross = [&](BoxPoint u, BoxPoint v) {
    return double(p.x - u.x) * (p.y - v.y) - double(p.y - u.y) * (p.x - v.x);
  };
  // The edges belong to it; a triangle without area holds nothing.
  const auto [least, most] = std::minmax({cross(a, b), cross(b, c), cross(c, a)});
  return (least < 0) != (most > 0);
}

// The nearest cell of the plot under the point, if it is nearer than `best`.
SurfaceCell FindSurfaceCellAt(Term plot, BoxPoint point, SurfaceCell best = {}) {
  const SurfaceGrid grid(plot);
  const int step = CoarseStep(grid);
  for (int i = 0; i < grid.rows() - step; i += step) {
    for (int j = 0; j < grid.columns() - step; j += step) {
      const auto a = ProjectCorner(grid, i, j), b = ProjectCorner(grid, i, j + step);
      const auto d = ProjectCorner(grid, i + step, j), c = ProjectCorner(grid, i + step, j + step);
      if (!a || !b || !c || !d) continue;
      if (!IsInTriangle(point, *a, *c, *b) && !IsInTriangle(point, *a, *c, *d)) continue;
      const int depth =
          (PointDepth(grid.point(i, j)) + PointDepth(grid.point(i + step, j + step))) / 2;
      if (depth < best.depth) best = {plot, i, j, depth};
    }
  }
  return best;
}

// In a block, left and right are columns, top and bottom rows; all four are included.
void ToggleSurfaceCells(const SurfaceGrid& grid, const BoxRect& block) {
  FileView& view = *gCurrentFileView;
  const ScopedClip clip(view, gGraphView.frame);
  const auto edge = [&](int row, int column, int down, int across) {
    const auto from = ProjectPointToScreen(grid.point(row, column));
    const auto to = ProjectPointToScreen(grid.point(row + down, column + across));
    if (!from || !to) return;
    view.moveTo(from->x, from->y);
    view.lineTo(to->x, to->y);
  };
  view.beginXorLine(2 * gHalfLineWeight);
  for (int column = block.left; column < block.right; ++column)
    for (const int row : {block.top, block.bottom}) edge(row, column, 0, 1);
  for (int row = block.top; row < block.bottom; ++row)
    for (const int column : {block.left, block.right}) edge(row, column, 1, 0);
  view.endLine();
}

// A flat block gets some thickness.
std::array<double, 2> ExtentOf(const SurfaceGrid& grid, const BoxRect& block,
                               Fixed PlotPoint::*coordinate, const ViewAxis& axis) {
  Fixed least = std::numeric_limits<Fixed>::max();
  Fixed most = -least;
  for (int row = block.top; row <= block.bottom; ++row) {
    for (int column = block.left; column <= block.right; ++column) {
      const Fixed value = grid.point(row, column).*coordinate;
      if (value == kUndefinedFixed) continue;
      least = std::min(least, value);
      most = std::max(most, value);
    }
  }
  const double low = axis.world(FixedToDouble(least));
  if (least != most) return {low, axis.world(FixedToDouble(most))};
  return low == 0 ? std::array{-1.0, 1.0} : std::array{std::min(low, 0.0), std::max(low, 0.0)};
}

// Only one who keeps missing is told how the knife is used.
void NoteKnifePress(bool hasHit) {
  constexpr int kMissesPerBeep = 8;
  constexpr int kMissesBeforeAdvice = 31;
  static int misses = 0;
  misses = hasHit ? 0 : misses + 1;
  if (misses > 0 && misses % kMissesPerBeep == 0) gNotebookCalls.beep();
  if (misses == kMissesBeforeAdvice) gEngineHost.showError(Message::KnifeMissedSurface);
}

}  // namespace

GraphCut StartKnifeDrag2D(BoxPoint pressed) {
  const GraphView v = gGraphView;
  BoxRect box;
  TrackWithFeedback(
      [&] {
        if (!box.empty()) gCurrentFileView->xorFrameBox(box, gHalfLineWeight);
      },
      [&](BoxPoint point) {
        box = {std::min(pressed.x, point.x), std::min(pressed.y, point.y),
               std::max(pressed.x, point.x), std::max(pressed.y, point.y)};
      });
  if (box.empty() || std::max(box.width(), box.height()) <= 4 * gHalfLineWeight) return {};
  const auto x = [&](int at) { return v.x.low + (at - v.view.left) * v.xPerPixel; };
  const auto y = [&](int at) { return v.y.high() + (v.view.top - at) * v.yPerPixel; };
  return {{x(box.left), x(box.right)}, {y(box.bottom), y(box.top)}};
}

GraphCut StartKnifeDrag3D(BoxPoint pressed, Term graph) {
  // An animation that shows a frame of its store has the picture, but not the points.
  if (HasGraphPicture(graph)) SampleSurfaces(graph);
  SurfaceCell anchor;
  ForEachPlot(graph, [&](Term plot) {
    if (Is(plot, Kind::SurfacePlot) || Is(plot, Kind::ContourPlot))
      anchor = FindSurfaceCellAt(plot, pressed, anchor);
  });
  NoteKnifePress(anchor.plot);
  if (!anchor.plot) return {};

  // Scrolling paints, and so changes the view to that of other graphs.
  const GraphView v = gGraphView;
  const SurfaceGrid grid(anchor.plot);
  const int step = CoarseStep(grid);
  BoxRect block{anchor.column, anchor.row, anchor.column + step, anchor.row + step};
  TrackWithFeedback(
      [&] {
        gGraphView = v;
        ToggleSurfaceCells(grid, block);
      },
      [&](BoxPoint point) {
        const SurfaceCell cell = FindSurfaceCellAt(anchor.plot, point);
        if (!cell.plot) return;
        block = {std::min(anchor.column, cell.column), std::min(anchor.row, cell.row),
                 std::max(anchor.column, cell.column) + step,
                 std::max(anchor.row, cell.row) + step};
      });
  if (block.width() <= step && block.height() <= step) return {};
  return {ExtentOf(grid, block, &PlotPoint::x, v.x), ExtentOf(grid, block, &PlotPoint::y, v.y),
          ExtentOf(grid, block, &PlotPoint::z, v.z)};
}
