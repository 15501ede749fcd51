// The order in which a graph's plots are drawn. A 2-D graph is drawn in layers. The plots of a 3-D
// graph fall into small items, which are drawn from the farthest to the nearest.
#pragma once

#include <functional>
#include <vector>

#include "engine/terms/term.h"

// While set, `UpdateGraph` does nothing.
inline bool graphBeingDrawn = false;
// While set, no progress shows in the notebook's views.
inline bool graphExportRunning = false;

struct PlotItem {
  Term plot;
  int code;   // the plot's own number for the item
  int depth;  // of `PointDepth`
};

class PlotItemList {
 public:
  // The callback hears of the number of items now and then.
  explicit PlotItemList(std::function<void(int)> onProgress = {})
      : onProgress_(std::move(onProgress)) {}

  void add(Term plot, int code, int depth) {
    constexpr std::size_t kItemsPerReport = 128;
    items_.push_back({plot, code, depth});
    if (items_.size() % kItemsPerReport == 0 && onProgress_) onProgress_(std::ssize(items_));
  }
  // The farthest first; those of one depth stay in the order of adding.
  const std::vector<PlotItem>& sorted();

 private:
  std::vector<PlotItem> items_;
  std::function<void(int)> onProgress_;
};

// Samples the plots and draws them into `gDrawPort`, within the frame of the view that has been set
// up for the graph. Nothing when the graph has no name table yet.
void DrawGraphContents(Term graph);

// Every point will be evaluated again.
void InvalidatePlotSamples(Term container);
// After the resolution went up (1) or down (-1) by one.
void ResizePlotSamples(Term container, int direction);
