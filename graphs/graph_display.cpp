#include "graphs/graph_display.h"

#include "engine/names/names.h"
#include "engine/numeric/calculate.h"
#include "engine/terms/error_term.h"
#include "engine/terms/options.h"
#include "engine/terms/sources.h"
#include "graphs/graph_drawing.h"
#include "graphs/graph_node.h"
#include "graphs/graph_strings.h"
#include "graphs/graph_view.h"
#include "graphs/handling/animation_settings.h"
#include "graphs/handling/frame_controls.h"
#include "graphs/handling/graph_animation.h"
#include "notebook/cascade/cascade.h"
#include "notebook/file_view.h"
#include "notebook/notebook_calls.h"
#include "notebook/tree.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/ports/pix_cache.h"
#include "portable/ui/ports/sketch.h"
#include "view/highlight.h"
#include "view/layout/icons.h"
#include "view/layout/metrics.h"
#include "view/layout/statements.h"
#include "view/print.h"
#include "view/refresh.h"

namespace {

constexpr PortColor kAlertColour{207, 0, 32};

// A fast graph shows its last picture until the next is ready, so that it does not flicker while
// its formula is typed.
PixKey KeyOfLastPicture(Term graph) {
  constexpr int kLast = 1;
  return {graph, kLast};
}

BoxRect Inset(const BoxRect& box, int dx, int dy) {
  return {box.left + dx, box.top + dy, box.right - dx, box.bottom - dy};
}

bool DrawCachedPicture(const PixKey& key) {
  const oPixMap* picture = PixCacheLookup(key);
  const BoxRect& frame = gGraphView.frame;
  if (!picture || picture->width != frame.width() || picture->height != frame.height())
    return false;
  gDrawPort->drawPixMapAt(frame.left, frame.top, *picture);
  return true;
}

void DrawRedrawPrompt(Term graph) {
  const ScopedSet ink(gDrawPort->foreground, sketch::kBorder);
  DrawHatchOverRect(*gDrawPort, gGraphView.frame);
  const bool animated = HasGraphBit(graph, GraphBit::Animated);
  DrawGraphCaption(
      oLoadResString(animated ? GraphString::ClickToAnimate : GraphString::ClickToRedraw),
      CaptionPlace::Centre);
}

void InviteToAnimate(Term graph) {
  if (HasGraphBit(graph, GraphBit::Animated))
    DrawGraphCaption(oLoadResString(GraphString::ClickToAnimate), CaptionPlace::Bottom);
}

void QueueGraphRedraw(Term graph, Notebook& notebook) {
  if (!notebook.pendingGraphs.contains(graph)) notebook.pendingGraphs.push(graph);
  if (!HasGraphBit(graph, GraphBit::DrawsFast) || !DrawCachedPicture(KeyOfLastPicture(graph)))
    DrawGraphCaption(oLoadResString(GraphString::StandBy), CaptionPlace::Centre);
}

void DrawGraphAlert(Message id) {
  const int side = std::min(gLineUnit + gHalfLineUnit, gGraphView.frame.width() / 12);
  const BoxRect box = Inset(gGraphView.frame, side, gHalfLineUnit);
  BoxRect inner = Inset(box, gHalfLineUnit, gHalfLineUnit);
  if (inner.width() <= gTextSize || inner.height() <= gTextSize) return;
  gDrawPort->eraseRect(gGraphView.frame);
  gDrawPort->frameRect(box, 2 * gLineWeight, kAlertColour);
  const char* message = oLoadMessageText(id);
  {
    const ScopedSet ink(gDrawPort->foreground, kAlertColour);
    DrawWrappedText(*gDrawPort,
                    std::string(oLoadResString(GraphString::Alert)) + (message ? message : ""),
                    StyleFont(NotebookStyle::Caption), inner);
  }
  inner.top = inner.bottom - inner.height() / 4;
  if (gErrorDisplayHook) gErrorDisplayHook(*gDrawPort, inner);
}

bool IsTooLargeForPicture(const BoxRect& frame) {
  return !TryNewScreenPixMap({0, 0, std::max(frame.width(), frame.height()), 1});
}

void DrawPlots(Term graph) {
  const ScopedSet computing(gComputingStatement, graph);
  EnsureVarTable(graph);
  SetUpGraphProjection(graph);
  if (HasGraphBit(graph, GraphBit::Animated)) RequireAnimationRange(graph);
  const ScopedClip clip(*gDrawPort, Inset(gGraphView.frame, gLineWeight, gLineWeight));
  SetNameContext(graph);
  const SlopesByRules slopes(graph);
  DrawGraphContents(graph);
}

std::unique_ptr<oPixMap> RenderGraph(Term graph, Notebook& notebook) {
  const BoxRect place = ComputeTermScreenRect(graph);
  const DrawScope measuring(ScreenLayoutPort(), &notebook);
  SetGraphViewRect(graph);
  const BoxRect frame = gGraphView.frame;
  auto picture = TryNewScreenPixMap(frame);
  if (!picture) return nullptr;

  const DrawScope drawing(*picture, &notebook);
  const ScopedClip clip(*picture, frame);
  gTermRect = place;
  gTermClipBox = frame;
  picture->eraseRect(frame);
  DrawGraph(graph);
  return picture;
}

void ForEachGraph(Term container, void (*visit)(Term graph)) {
  if (IsGraphTerm(container)) return visit(container);
  ForEachStatement(container, [&](Term statement) {
    if (IsGraphTerm(statement)) visit(statement);
  });
}

}  // namespace

void UpdateGraph(Term graph, bool force) {
  if (graphBeingDrawn) return;
  RebuildGraphDisplay(graph, force);
  ClearDependencies(graph);
  InvalidatePlotSamples(graph);
}

void UpdateGraphsIn(Term container) {
  ForEachGraph(container, [](Term graph) { UpdateGraph(graph); });
}

void RebuildGraphDisplay(Term graph, bool force) {
  if (auto last = PixCacheTake(graph)) PixCacheStore(KeyOfLastPicture(graph), std::move(last));
  DiscardAnimationFrames(graph);
  SetGraphBit(graph, GraphBit::RedrawRequested, force);
  InvalidateTermDisplay(graph);
}

void ReleaseGraphCaches(Term container) {
  if (IsGraphTerm(container)) ForgetGraphMotion(container);
  ForEachGraph(container, [](Term graph) {
    DiscardAnimationFrames(graph);
    ClearPixCacheEntry(graph);
    ClearPixCacheEntry(KeyOfLastPicture(graph));
  });
}

void RefreshAllGraphs() {
  if (!gCurrentNotebook) return;
  ForEachGraph(gCurrentNotebook->root, [](Term graph) {
    if (!HasGraphPicture(graph)) RebuildGraphDisplay(graph, true);
  });
}

bool HasGraphPicture(Term graph) { return PixCacheLookup(graph) || HasAnimationFrame(graph); }

std::unique_ptr<oPixMap> NewGraphPicture(Term graph) {
  Notebook* notebook = NotebookOfTerm(graph);
  if (!notebook || notebook->views.empty()) return nullptr;
  notebook->pendingGraphs.remove(graph);
  std::unique_ptr<oPixMap> picture;
  const auto render = [&] {
    EnsureNotebookLayout(notebook);
    if (PlacedBox(graph)) picture = RenderGraph(graph, *notebook);
  };
  if (notebook == gCurrentNotebook) {
    RunAsideFromTyping(render);
  } else {
    const ScopedSet root(gCurrentNotebookRoot, notebook->root);
    render();
  }
  if (!notebook->pendingGraphs.contains(graph)) return picture;
  // The window still shows how far the drawing had come.
  InvalidateTermDisplay(graph);
  return nullptr;
}

void RedrawGraph(Term graph) {
  std::unique_ptr<oPixMap> picture = NewGraphPicture(graph);
  if (!picture) return;
  ClearPixCacheEntry(KeyOfLastPicture(graph));
  PixCacheStore(graph, std::move(picture));
  InvalidateTermDisplay(graph);
}

void DrawGraphPicture(Term graph) {
  SetGraphViewRect(graph);
  if (!BoxRectsMeet(gGraphView.frame, gTermClipBox)) return;
  Notebook* notebook = NotebookOfTerm(graph);
  if (gRootBeingPrinted) {
    const ScopedSet quiet(graphExportRunning, true);
    if (DrawGraph(graph) == Message::UserBreak) oRaiseError(Message::UserBreak);
  } else if (notebook && Encloses(notebook->root, graph)) {
    const bool hasPicture = DrawAnimationFrame(graph) || DrawCachedPicture(graph);
    if (IsAnimationRunning(graph)) return;
    const NotebookPrefs& prefs = notebook->prefs;
    if (hasPicture)
      InviteToAnimate(graph);
    else if (IsTooLargeForPicture(gGraphView.frame))
      DrawGraphAlert(Message::OutOfMemory);
    else if ((prefs.alwaysRedraw && prefs.rippleChangesImmediately) ||
             HasGraphBit(graph, GraphBit::RedrawRequested) ||
             notebook->pendingGraphs.contains(graph))
      QueueGraphRedraw(graph, *notebook);
    else
      DrawRedrawPrompt(graph);
  }
  DrawGraphFrameControls(graph);
}

Message DrawGraph(Term graph) {
  SetGraphBit(graph, GraphBit::RedrawRequested, false);
  const ScopedSet drawing(graphBeingDrawn, true);
  const ScopedSet place(gTermRect);
  const ScopedSet context(gNameContextTheory);
  Notebook* notebook = NotebookOfTerm(graph);
  const bool isIdleWork = notebook && notebook->isDrawingIdly;
  const Message error = oCatchError([&] {
    const ScopedSet responsive(gInputEndsWork, isIdleWork);
    DrawPlots(graph);
  });
  if (error == Message::None) return error;
  if (error == Message::UserBreak && isIdleWork && gUserBreakSeen) {
    MarkNamesDirty();
    notebook->pendingGraphs.pushUnderAll(graph);
    return error;
  }

  gTermRect = place.saved();
  SetGraphViewRect(graph);
  DrawGraphAlert(error);
  ClearErrorTerm();
  ClearErrorDetail();
  MarkNamesDirty();
  if (notebook) gNotebookCalls.stopAnimationOf(*notebook);
  gGraphAlertListener(error);
  return error;
}

void DrawGraphFrameControls(Term graph) {
  SetGraphViewRect(graph);
  const BoxRect& frame = gGraphView.frame;
  if (AreIconsShown(true) && !gRootBeingPrinted) DrawGraphButtons(graph);
  gDrawPort->frameRect(frame, gHalfLineWeight, sketch::kBorder);
  DrawModeIcon(IconOfStatement(graph),
               {frame.left, frame.top, frame.left + gIconSize, frame.top + gIconSize}, true);
}

void DrawGraphCaption(std::string_view text, CaptionPlace place) {
  const BoxRect& frame = gGraphView.frame;
  const FontId font = StyleFont(NotebookStyle::Caption);
  const int width = gDrawPort->stringWidth(text, font) + 2 * gQuarterLineUnit;
  const int height = gLevel1TextSize + gQuarterLineUnit;
  const bool centred = place == CaptionPlace::Centre;
  const int left =
      centred ? (frame.left + frame.right - width) / 2 : gGraphView.view.left + gQuarterLineUnit;
  const int bottom =
      centred ? (frame.top + frame.bottom + height) / 2 : gGraphView.view.bottom - gQuarterLineUnit;
  const ScopedClip clip(*gDrawPort, frame);
  gDrawPort->eraseRect({left, bottom - height, left + width, bottom});
  gDrawPort->drawStringColored(text, font, left + gQuarterLineUnit, bottom - height / 4,
                               sketch::kInk);
}
