/*
 * Shows in the notebook's views how far a long drawing has got. ScopedProgressBar starts the clock
 * in gProgress, ProgressPart narrows the share of the bar that is being filled, and
 * ShowPlotProgress redraws once the time is due. Without a ScopedProgressBar the notebook is null
 * and reports have no effect.
 */
#include "graphs/graph_progress.h"

#include <algorithm>

#include "graphs/graph_drawing.h"
#include "graphs/graph_node.h"
#include "graphs/graph_view.h"
#include "graphs/handling/graph_animation.h"
#include "notebook/file_view.h"
#include "notebook/notebook.h"
#include "platform/windows/queue.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/ports/pixmap.h"
#include "view/layout/metrics.h"

namespace {

// In milliseconds.
constexpr std::uint32_t kInterval = 100;

struct Progress {
  Notebook* notebook = nullptr;  // null while nothing is to be shown
  std::uint32_t start = 0;
  std::uint32_t due = 0;  // the next showing, after the start
  // The present part, in shares of the bar.
  double partStart = 0;
  double partLength = 1;
};
Progress gProgress;

void DrawProgress(FileView& view, double share) {
  constexpr PortColor kDone{64, 64, 64};
  constexpr PortColor kToDo{180, 180, 255};
  const BoxRect& frame = gGraphView.frame;
  BoxRect inside = frame;
  InsetBoxRect(inside, gLineWeight, gLineWeight);
  const ScopedClip clip(view, inside);
  if (const auto* picture = dynamic_cast<const oPixMap*>(gDrawPort))
    view.drawPixMapAt(frame.left, frame.top, *picture);
  {
    // The note is drawn through gDrawPort, which must point to the view meanwhile and go back to
    // the picture afterwards.
    const ScopedSet<oGraphPort*> port(gDrawPort, &view);
    DrawFrameProgressNote();
  }

  const int top = frame.bottom - frame.height() / 4;
  BoxRect bar{frame.left + frame.width() / 8, top, frame.right - frame.width() / 8,
              top + gQuarterLineUnit};
  view.fillRect(bar, kToDo);
  bar.right = bar.left + static_cast<int>(bar.width() * std::clamp(share, 0.0, 1.0));
  view.fillRect(bar, kDone);
}

}  // namespace

// A graph that was thought fast keeps its last picture for longer.
ScopedProgressBar::ScopedProgressBar(Term graph) {
  gProgress = {.notebook = graphExportRunning ? nullptr : NotebookOfTerm(graph),
               .start = oTickCount(),
               .due = HasGraphBit(graph, GraphBit::DrawsFast) ? kFastDrawing : kInterval};
}

ScopedProgressBar::~ScopedProgressBar() { gProgress = {}; }

ProgressPart::ProgressPart(double from, double to, double total)
    : outerStart_(gProgress.partStart), outerLength_(gProgress.partLength) {
  // Parts nest by scaling within the outer one. On a fresh bar, a part from 1 to 2 of 4 starts at
  // 0.25 and is 0.25 long, so 5 of 10 done within it shows as 0.375.
  const double unit = total > 0 ? outerLength_ / total : 0;
  gProgress.partStart += from * unit;
  gProgress.partLength = (to - from) * unit;
}

ProgressPart::~ProgressPart() {
  gProgress.partStart = outerStart_;
  gProgress.partLength = outerLength_;
}

void ShowPlotProgress(double done, double total) {
  Progress& p = gProgress;
  if (!p.notebook || oTickCount() - p.start < p.due) return;
  for (FileView* view : p.notebook->views)
    DrawProgress(*view, p.partStart + p.partLength * done / std::max(total, 1.0));
  platform::Pump();
  // Counted from the end of the showing, so that slow views still leave 100 ms of work between two
  // showings.
  p.due = oTickCount() - p.start + kInterval;
}
