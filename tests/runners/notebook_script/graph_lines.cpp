/*
 * Lets a script press, inspect and photograph places in a graph on the screen. Each entry point
 * first calls ShowGraph, because both the mouse and the pixel checks need the graph scrolled into
 * view and painted. PlaceInWindow then turns a word, either a control name or a pair of numbers,
 * into a device point. It relies on gGraphView and the control boxes, which describe the graph
 * placed last.
 */
#include "graph_lines.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <stdexcept>

#include "graphs/graph_view.h"
#include "graphs/handling/frame_controls.h"
#include "graphs/handling/gesture.h"
#include "notebook/file_view.h"
#include "portable/ui/ports/pixmap.h"
#include "view/layout/metrics.h"
#include "view/refresh.h"

namespace {

// Scrolled into view, and painted.
Term ShowGraph(int number) {
  const Term graph = ShownStatementAt(number);
  if (!IsGraphTerm(graph)) throw std::runtime_error("the statement is no graph");
  const DrawScope scope(ScreenLayoutPort(), gCurrentNotebook);
  // Scrolling comes before the update, so that the window is painted with the graph already in its
  // final place.
  gCurrentFileView->scrollIntoView(PlaceGraphFrame(graph));
  UpdateNotebookViews(gCurrentNotebook);
  return graph;
}

// The boxes belong to the graph placed last, so PlaceGraphFrame has to run first. An empty box
// means that this graph does not offer the control, and it fails like an unknown name.
BoxRect ControlNamed(const std::string& name) {
  using enum GraphControl;
  const std::map<std::string, BoxRect> controls = {{"knife", GraphControlBox(Knife)},
                                                   {"zoom", GraphControlBox(Zoom)},
                                                   {"finer", ResolutionHalfBox(1)},
                                                   {"coarser", ResolutionHalfBox(-1)},
                                                   {"details", GraphControlBox(Details)},
                                                   {"size", GraphControlBox(Size)},
                                                   {"orientation", GraphControlBox(Orientation)}};
  if (!controls.contains(name) || controls.at(name).empty())
    throw std::runtime_error("the graph has no place \"" + name + '"');
  return controls.at(name);
}

platform::Point PlaceInWindow(Term graph, const std::string& place) {
  const DrawScope scope(ScreenLayoutPort(), gCurrentNotebook);
  PlaceGraphFrame(graph);
  BoxRect box = gGraphView.plotArea;
  // Zeros stand for the middle of the box, which is where a named control is hit.
  double x = 0, y = 0;
  if (std::sscanf(place.c_str(), "%lf,%lf", &x, &y) != 2) {
    box = ControlNamed(place);
  } else if (!gGraphView.is3D) {
    // In a flat graph the numbers are graph coordinates, scaled here to the view. In a 3D graph
    // they are taken directly as fractions of the plot area, from -1 to 1.
    PlaceGraphProjection(graph);
    box = gGraphView.view;
    x = gGraphView.x.normalised(x);
    y = gGraphView.y.normalised(y);
  }
  // -1 is the left or bottom edge and 1 the right or top. With left = 100 and width = 200, x = 0.5
  // gives 100 + 1.5 * 100 = 250. The y term is turned round because window coordinates grow
  // downwards.
  const BoxPoint point = RoundToPixel({box.left + (1 + x) * box.width() / 2,  //
                                       box.top + (1 - y) * box.height() / 2});
  return gCurrentFileView->toDevice(point.x, point.y);
}

// Searches the square of 7 by 7 pixels around the place. One colour part below 160 is enough, so
// pure red counts as ink although its red part is 255.
bool HasInkNear(platform::Point place) {
  constexpr int kReach = 3;
  constexpr int kDark = 160;
  const platform::Bitmap& pixels = gCurrentFileView->nativeWindow()->pixels();
  for (int y = place.y - kReach; y <= place.y + kReach; ++y)
    for (int x = place.x - kReach; x <= place.x + kReach; ++x)
      for (const auto part : {platform::RedOf, platform::GreenOf, platform::BlueOf})
        if (part(pixels.pixel({x, y})) < kDark) return true;
  return false;
}

}  // namespace

void PressInGraph(Program& program, int number, std::span<const std::string> places,
                  platform::Modifiers held, bool twice) {
  const Term graph = ShowGraph(number);
  std::vector<platform::Point> path;
  // All places are worked out before the mouse moves, since the gesture itself may change the view
  // they are measured in.
  for (const std::string& place : places) path.push_back(PlaceInWindow(graph, place));
  platform::Window& window = *gCurrentFileView->nativeWindow();
  program.driver.drag(window, path, held);
  if (twice) {
    // The double click follows the drag at its last place, so places must not be empty;
    // Script::press sees to that.
    program.driver.mouse(window, platform::EventKind::LeftDouble, path.back(), held);
    program.driver.mouse(window, platform::EventKind::LeftUp, path.back(), held);
  }
  program.driver.runUntilIdle();
}

void ExpectInk(int number, std::span<const std::string> places) {
  const Term graph = ShowGraph(number);
  for (const std::string& word : places) {
    const bool isBlank = word.starts_with('!');
    // The flag counts as 1 and cuts off the mark: "!0,0" becomes "0,0" and must be blank, while
    // "0,0" must have ink.
    const std::string place = word.substr(isBlank);
    if (HasInkNear(PlaceInWindow(graph, place)) == isBlank)
      throw std::runtime_error((isBlank ? "there is ink at " : "there is no ink at ") + place);
  }
}

void SaveGraphPicture(int number, const std::string& path) {
  const Term graph = ShowGraph(number);
  const DrawScope scope(ScreenLayoutPort(), gCurrentNotebook);
  // The frame gives both the size of the pixmap and the corner from which the window is copied.
  const BoxRect frame = PlaceGraphFrame(graph);
  const auto picture = NewPixMap(frame, gDrawPort->scale, PixelKind::Screen);
  gCurrentFileView->copyPort(frame.left, frame.top, *picture);
  if (!picture->bitmap().savePng(path))
    throw std::runtime_error("the picture could not be written");
}
