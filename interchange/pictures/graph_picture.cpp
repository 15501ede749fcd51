#include "interchange/pictures/graph_picture.h"

#include "engine/terms/payload.h"
#include "graphs/export/graph_export.h"
#include "graphs/graph_strings.h"
#include "notebook/file_view.h"
#include "portable/ui/file_kinds.h"
#include "portable/ui/ports/pixmap.h"
#include "view/layout/metrics.h"

namespace {

BoxRect FrameOnScreen(Term graph) {
  oGraphPort measure;
  const DrawScope scope(measure, NotebookOfTerm(graph));
  return FrameForExport(graph);
}

void DrawGraphOn(oGraphPort& port, Term graph) {
  const DrawScope scope(port, NotebookOfTerm(graph));
  DrawGraphForExport(graph);
}

}  // namespace

OwnedPicture RenderGraphToPicture(Term graph) {
  if (!graph) graph = GraphToExport();
  const BoxRect frame = FrameOnScreen(graph);
  oPictPort port(frame, 0, 0, gDisplayMetrics.physDpi);
  if (NotebookOfTerm(graph)->prefs.graphPicturesAsBitmaps) {
    oPixMap pixels(frame, gDisplayMetrics.physScale, PixelKind::Screen);
    DrawGraphOn(pixels, graph);
    port.drawPixMapAt(frame.left, frame.top, pixels);
  } else {
    DrawGraphOn(port, graph);
  }
  auto picture = std::make_unique<WinUfo>();
  picture->setPicture(port.closePicture());
  return picture;
}

void ExportGraphMetafile() {
  const Term graph = GraphToExport();
  const std::optional<std::string> path = oAskSaveFileName(
      oLoadResString(GraphString::SaveMetafile), oLoadResString(GraphString::MetafileName));
  if (path) SaveWinUfoAsEnhMetafile(*path, *RenderGraphToPicture(graph));
}
