#include "graphs/graph_drawing.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "engine/names/names.h"
#include "engine/terms/error_term.h"
#include "engine/terms/memo.h"
#include "engine/terms/sources.h"
#include "graphs/graph_node.h"
#include "graphs/graph_progress.h"
#include "graphs/graph_view.h"
#include "graphs/plot_kinds.h"
#include "graphs/plots/axis_labels.h"
#include "graphs/plots/plot_cover.h"
#include "notebook/undo.h"
#include "portable/runtime/scoped.h"
#include "view/layout/metrics.h"

namespace {

// Axes and grid lines take no time worth showing.
double CountPlotItems(Term plot) {
  const PlotKind& kind = KindOfPlot(plot);
  return kind.layer == PlotLayer::Data ? 1.0 + kind.countItems(plot) : 0;
}

// A curve goes with the statement that was its formula: the y_2 of (x, y_2) has no value then.
bool HasLostItsFormula(Term plot, Message error) {
  constexpr int kAt = 1;
  return error == Message::NoValue && KindOfPlot(plot).layer == PlotLayer::Data &&
         Encloses(Child(plot, kAt), gErrorTerm);
}

// Leaves out what has lost its formula, unless nothing is left but a title.
void ForEachPlotWithFormula(Term graph, const std::function<void(Term)>& sample) {
  bool hasData = false;
  Term missing = nullptr;
  ForEachPlot(graph, [&](Term plot) {
    const Message error = oCatchError([&] { sample(plot); });
    if (HasLostItsFormula(plot, error)) {
      missing = gErrorTerm;
    } else {
      RaiseIfError(error);
      hasData |= KindOfPlot(plot).layer == PlotLayer::Data && !Is(plot, Kind::TagPlot);
    }
  });
  if (!missing) return;
  if (!hasData) RaiseErrorAtTerm(Message::NoValue, missing);
  ClearErrorTerm();
}

// Each gets its share of the progress bar.
void ForEachPlotInTurn(Term graph, const std::function<void(Term, const PlotKind&)>& visit,
                       std::optional<PlotLayer> layer = {}) {
  double done = 0, total = 0;
  ForEachPlot(graph, [&](Term plot) { total += CountPlotItems(plot); });
  ForEachPlotWithFormula(graph, [&](Term plot) {
    const PlotKind& kind = KindOfPlot(plot);
    if (kind.layer != layer.value_or(kind.layer) || !ShouldContinuePlotting()) return;
    const double before = std::exchange(done, done + CountPlotItems(plot));
    const ProgressPart part(before, done, total);
    visit(plot, kind);
  });
}

void DrawGraph2D(Term graph) {
  const auto draw = [](Term plot, const PlotKind& kind) { kind.draw2D(plot); };
  ForEachPlotInTurn(graph, draw, PlotLayer::Grid);
  ForEachPlotInTurn(graph, draw, PlotLayer::Axes);
  DrawAxisLabels(graph);
  ForEachPlotInTurn(graph, draw, PlotLayer::Data);
}

void DrawPlotItems(const std::vector<PlotItem>& items) {
  const ScopedSet context(gNameContextTheory);
  for (int done = 0; const PlotItem& item : items) {
    oPollUserBreak();
    ShowPlotProgress(done++, items.size());
    SetNameContext(Parent(item.plot));
    KindOfPlot(item.plot).drawItem(item.plot, item.code);
  }
}

void DrawGraph3D(Term graph) {
  constexpr double kSamplingShare = 7.0 / 8;
  PlotItemList list;
  {
    const ProgressPart sampling(0, kSamplingShare);
    ForEachPlotInTurn(graph, [&](Term plot, const PlotKind& kind) { kind.addItems(plot, list); });
  }
  const ProgressPart drawing(kSamplingShare, 1);
  DrawPlotItems(list.sorted());
  DrawAxisLabels(graph);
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
  const MemoSession session;
  const std::uint32_t start = oTickCount();
  const auto blackOnWhite = [] { gDrawPort->setColors(&kPortBlack, &kPortWhite); };
  const ScopeExit restoreColours(blackOnWhite);
  blackOnWhite();
  gDrawPort->eraseRect(gGraphView.frame);
  gGraphView.labels.clear();
  ClearCover();
  const ScopedProgressBar progress(graph);
  gGraphView.is3D ? DrawGraph3D(graph) : DrawGraph2D(graph);
  // How long a file or a page takes says nothing about the screen.
  if (!graphExportRunning) NoteDrawingTime(graph, oTickCount() - start);
}

void SampleSurfaces(Term graph) {
  // A later drawing finds the points there, and so would not learn what they follow.
  const ScopedSet computing(gComputingStatement, graph);
  const MemoSession session;
  PlotItemList undrawn;
  ForEachPlotWithFormula(graph, [&](Term plot) {
    if (Is(plot, Kind::SurfacePlot) || Is(plot, Kind::ContourPlot))
      KindOfPlot(plot).addItems(plot, undrawn);
  });
}

void InvalidatePlotSamples(Term container) {
  ForEachPlot(container, [](Term plot) { KindOfPlot(plot).invalidate(plot); });
}

void ResizePlotSamples(Term container, int direction) {
  ForEachPlot(container, [&](Term plot) {
    RecordUndoReplace(plot);
    KindOfPlot(plot).resize(plot, direction);
  });
}
