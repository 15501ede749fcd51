// What the notebook's views show while a graph keeps the user waiting: the picture as far as it has
// got, and a thin bar across it.
#pragma once

#include "engine/terms/term.h"

// For the drawing of the graph in `gGraphView`. An export or a printout shows nothing.
class [[nodiscard]] ScopedProgressBar {
 public:
  explicit ScopedProgressBar(Term graph);
  ScopedProgressBar(const ScopedProgressBar&) = delete;
  ~ScopedProgressBar();
};

// Makes a part of the present work the whole that is reported on meanwhile.
class [[nodiscard]] ProgressPart {
 public:
  ProgressPart(double from, double to, double total = 1);
  ProgressPart(const ProgressPart&) = delete;
  ~ProgressPart();

 private:
  double outerStart_, outerLength_;
};

// Cheap enough for every point.
void ShowPlotProgress(double done, double total);
