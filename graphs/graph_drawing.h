// The order in which a graph's plots are drawn. A 2-D graph is drawn in layers. The plots of a 3-D
// graph fall into small items, which are drawn from the farthest to the nearest.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "engine/terms/term.h"

// While set, `UpdateGraph` does nothing.
inline bool graphBeingDrawn = false;
// While set, no progress shows in the notebook's views.
inline bool graphExportRunning = false;

// In milliseconds. A graph that is just about fast enough does not change its manner at every
// drawing.
inline constexpr std::uint32_t kFastDrawing = 1000;
inline constexpr std::uint32_t kSlowDrawing = 2000;

struct PlotItem {
  Term plot;
  int code;                   // the plot's own number for the item
  std::pair<int, int> depth;  // of `PointDepth`: of the item, and of its nearest point
};

class PlotItemList {
 public:
  // Cells that share their farthest corner, as on a peak, need their nearest point as well.
  void add(Term plot, int code, int depth, int nearest = 0) {
    items_.push_back({plot, code, {depth, nearest}});
  }
  // The farthest first; those of one depth stay in the order of adding.
  const std::vector<PlotItem>& sorted();

 private:
  std::vector<PlotItem> items_;
};

// Samples the plots and draws them into `gDrawPort`, within the frame of the view that has been set
// up for the graph. Nothing when the graph has no name table yet.
void DrawGraphContents(Term graph);

// Gives the surfaces and contours those points that they lack since they were last drawn. The view
// has been set up for the graph.
void SampleSurfaces(Term graph);

// Every point will be evaluated again.
void InvalidatePlotSamples(Term container);
// After the resolution went up (1) or down (-1) by one.
void ResizePlotSamples(Term container, int direction);
