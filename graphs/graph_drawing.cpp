#include "graphs/graph_drawing.h"

#include <algorithm>

#include "engine/names/names.h"
#include "graphs/graph_node.h"
#include "graphs/graph_view.h"
#include "graphs/plot_kinds.h"
#include "notebook/file_view.h"
#include "notebook/notebook.h"
#include "platform/queue.h"
#include "portable/runtime/scoped.h"
#include "view/layout/metrics.h"

namespace {

// In milliseconds. A graph that is just about fast enough does not change its manner at every
// drawing.
constexpr std::uint32_t kFastDrawing = 1000;
constexpr std::uint32_t kSlowDrawing = 2000;

// A thin bar across the frame, in all views, while a slow 3-D graph is made. Its first seven
// eighths stand for the sampling, the rest for the sorting. A graph that was thought fast gets it
// as soon as it keeps the user waiting.
class ProgressBar {
 public:
  explicit ProgressBar(Term graph)
      : notebook_(graphExportRunning ? nullptr : NotebookOfTerm(graph)),
        due_(HasGraphBit(graph, GraphBit::DrawsFast) ? kFastDrawing : kInterval) {
    const BoxRect& frame = gGraphView.frame;
    const int top = frame.bottom - frame.height() / 4;
    bar_ = {frame.left + frame.width() / 8, top, frame.right - frame.width() / 8,
            top + gQuarterLineUnit};
  }

  void showSampling(int done, int total) {
    fillUpTo(bar_.width() * 7 / 8 * std::int64_t{std::min(done, total)} / std::max(total, 1));
  }
  void showSorted() { fillUpTo(bar_.width()); }

 private:
  static constexpr std::uint32_t kInterval = 50;

  void fillUpTo(int length) {
    constexpr PortColor kDone{64, 64, 64};
    constexpr PortColor kToDo{180, 180, 255};
    const std::uint32_t elapsed = oTickCount() - start_;
    if (!notebook_ || elapsed < due_) return;
    due_ = elapsed + kInterval;
    for (FileView* view : notebook_->views) {
      view->fillRect({bar_.left, bar_.top, bar_.left + length, bar_.bottom}, kDone);
      view->fillRect({bar_.left + length, bar_.top, bar_.right, bar_.bottom}, kToDo);
    }
    platform::Pump();
  }

  Notebook* const notebook_;
  std::uint32_t due_;  // the next showing, in milliseconds after the start
  const std::uint32_t start_ = oTickCount();
  BoxRect bar_;
};

int CountPlotItems(Term graph) {
  std::int64_t count = 0;
  ForEachPlot(graph, [&](Term plot) { count += KindOfPlot(plot).countItems(plot); });
  return static_cast<int>(std::min<std::int64_t>(count, std::numeric_limits<int>::max()));
}

void DrawGraph2D(Term graph) {
  gDrawPort->eraseRect(gGraphView.frame);
  for (const PlotLayer layer : {PlotLayer::Grid, PlotLayer::Axes, PlotLayer::Data}) {
    ForEachPlot(graph, [&](Term plot) {
      const PlotKind& kind = KindOfPlot(plot);
      if (kind.layer == layer && ShouldContinuePlotting()) kind.draw2D(plot);
    });
  }
}

void DrawPlotItems(const std::vector<PlotItem>& items) {
  const ScopedSet context(gNameContextTheory);
  for (const PlotItem& item : items) {
    oPollUserBreak();
    SetNameContext(Parent(item.plot));
    KindOfPlot(item.plot).drawItem(item.plot, item.code);
  }
}

void DrawGraph3D(Term graph) {
  ProgressBar progress(graph);
  const int expected = CountPlotItems(graph);
  progress.showSampling(0, expected);
  PlotItemList list([&](int count) { progress.showSampling(count, expected); });
  ForEachPlot(graph, [&](Term plot) {
    if (ShouldContinuePlotting()) KindOfPlot(plot).addItems(plot, list);
  });
  progress.showSampling(1, 1);
  const std::vector<PlotItem>& items = list.sorted();
  progress.showSorted();

  gDrawPort->eraseRect(gGraphView.frame);
  DrawPlotItems(items);
}

void NoteDrawingTime(Term graph, std::uint32_t milliseconds) {
  const std::uint32_t limit = HasGraphBit(graph, GraphBit::DrawsFast) ? kSlowDrawing : kFastDrawing;
  SetGraphBit(graph, GraphBit::DrawsFast, milliseconds < limit);
}

}  // namespace

const std::vector<PlotItem>& PlotItemList::sorted() {
  std::ranges::stable_sort(items_, std::greater(), &PlotItem::depth);
  return items_;
}

void DrawGraphContents(Term graph) {
  if (!VarTableOf(graph)) return;
  const std::uint32_t start = oTickCount();
  const auto blackOnWhite = [] { gDrawPort->setColors(&kPortBlack, &kPortWhite); };
  const ScopeExit restoreColours(blackOnWhite);
  blackOnWhite();
  gGraphView.labels.clear();
  gGraphView.is3D ? DrawGraph3D(graph) : DrawGraph2D(graph);
  NoteDrawingTime(graph, oTickCount() - start);
}

void InvalidatePlotSamples(Term container) {
  ForEachPlot(container, [](Term plot) { KindOfPlot(plot).invalidate(plot); });
}

void ResizePlotSamples(Term container, int direction) {
  ForEachPlot(container, [&](Term plot) { KindOfPlot(plot).resize(plot, direction); });
}
