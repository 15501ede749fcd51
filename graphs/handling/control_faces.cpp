// The faces of a frame's controls. A button is drawn 14 wide and 23 high, all else 16 by 16.
#include "graphs/graph_node.h"
#include "graphs/graph_view.h"
#include "graphs/handling/frame_controls.h"
#include "portable/ui/ports/sketch.h"
#include "view/layout/metrics.h"

using namespace sketch;

namespace {

constexpr double kButtonWidth = 14;
constexpr double kSquareWidth = 16;

void KnifeFace(Sketch& s) {
  s.shape({{1.8, 19.5}, {6.2, 9.2}, {10, 11}, {7, 16.2}}, kAccent);
  s.line({{7.6, 9}, {10, 3.8}}, kAccent, 2.6);
}

// The rocket that flies away from the graph.
void ZoomFace(Sketch& s) {
  // The fins go first because the hull overlaps them: it covers 4.3 to 9.7 of their 1.5 to 12.5.
  s.fill({{4.5, 11}, {1.5, 15}, {1.5, 17.5}, {7, 14.5}, {12.5, 17.5}, {12.5, 15}, {9.5, 11}},
         kAccent);
  s.shape({{7, 2.5}, {8.8, 4.6}, {9.7, 7.5}, {9.7, 15.5}, {4.3, 15.5}, {4.3, 7.5}, {5.2, 4.6}},
          kAccent);
  s.dots({{7, 8.5}}, kAccent, 1.2);
  s.fill({{5.2, 17}, {8.8, 17}, {7, 21.5}}, kWorking);
}

// A smooth arch above, one of three chords below.
void ResolutionFace(Sketch& s) {
  s.line(Arc({7, 8.5}, 5, 5.5, 0, 180), kAccent);
  // Half of the height of 23: the face shows the two halves that ResolutionHalfBox tells apart.
  s.rule({{1, 11.5}, {13, 11.5}}, kHairline);
  s.line({{2, 20.5}, {4.5, 15.5}, {9.5, 15.5}, {12, 20.5}}, kAccent, kSlanted);
}

void DetailsFace(Sketch& s, bool open) {
  for (const double y : {4.5, 7.5, 10.5}) s.rule({{2.5, y}, {11.5, y}});
  // Heights grow downward, so the triangle points down while the details are closed and up while
  // they are open.
  const double base = open ? 19 : 14;
  s.fill({{2.5, base}, {11.5, base}, {7, open ? 14.0 : 19.0}}, kAccent);
}

void SizeFace(Sketch& s) {
  for (const double from : {3.5, 7.0, 10.5}) s.line({{from, 13}, {13, from}}, kInk, kSlanted);
}

// A cube with the initial of the bound that lies in front.
void OrientationFace(Sketch& s, int depthAxis) {
  // Indexed by `depthAxis`, which must lie in 0...5. At 0 the x axis points into the screen, so
  // its low bound is in front and the letter is W; at 1 it is E.
  constexpr std::u16string_view kFronts = u"WESNBT";
  s.shape({{1.5, 4.5}, {4.5, 1.5}, {14.5, 1.5}, {14.5, 11.5}, {11.5, 14.5}, {1.5, 14.5}}, kInk,
          kTint, kRule);
  // The outline of the whole cube comes first, then the front square over it, then the one inner
  // edge that is left, and the letter on top.
  s.box({1.5, 4.5}, {11.5, 14.5}, kInk, kPaper, 0);
  s.rule({{11.5, 4.5}, {14.5, 1.5}});
  s.set({{kFronts.substr(depthAxis, 1), Type::SansBold, 8.5, kAccent}}, 6.5, 12.6);
}

template <class Face>
void DrawFace(GraphControl control, double width, Face face) {
  // Only the width sets the scale: a button 7 wide draws its face at 7 / 14 = 0.5. A control that
  // the graph lacks has an empty box and is skipped.
  const BoxRect box = GraphControlBox(control);
  if (box.empty()) return;
  Sketch drawing(*gDrawPort, {box.left, box.top}, box.width() / width);
  face(drawing);
}

// White cells between hairlines; those of the buttons that are on are lit.
void DrawStrip(Term graph) {
  using enum GraphControl;
  const BoxRect strip = GraphControlBox(Strip);
  if (strip.empty()) return;
  const int rule = gHalfLineWeight;
  // The gap between buttons and strip, read back from the boxes. With gap 1, buttons 14 wide and a
  // frame ending at 100, the knife starts at 85 and the cells at 83.
  const int margin = GraphControlBox(Knife).top - strip.top;
  const int left = GraphControlBox(Knife).left - 2 * margin;
  int top = strip.top;
  for (const GraphControl button : {Knife, Zoom, Resolution, Details}) {
    // With buttons 23 high, a gap of 1 and a rule of 1, the knife's cell runs from 0 to 26 and its
    // hairline to 27; the next button starts at 28, again one gap further.
    const int bottom = GraphControlBox(button).bottom + margin + rule;
    const bool isOn = (button == Knife && HasGraphBit(graph, GraphBit::KnifeMode)) ||
                      (button == Details && HasGraphBit(graph, GraphBit::ShowDetails));
    gDrawPort->fillRect({left, top, strip.right, bottom}, isOn ? kSelectionColour : kPaper);
    gDrawPort->fillRect({left, bottom, strip.right, bottom + rule}, kHairline);
    top = bottom + rule;
  }
  gDrawPort->frameRect({left, strip.top, strip.right, top}, rule, kBorder);
}

}  // namespace

void DrawGraphButtons(Term graph) {
  using enum GraphControl;
  const bool isOpen = HasGraphBit(graph, GraphBit::ShowDetails);
  // The strip must come before the faces, since its cells are filled and would cover them.
  DrawStrip(graph);
  DrawFace(Knife, kButtonWidth, KnifeFace);
  DrawFace(Zoom, kButtonWidth, ZoomFace);
  DrawFace(Resolution, kButtonWidth, ResolutionFace);
  DrawFace(Details, kButtonWidth, [&](Sketch& s) { DetailsFace(s, isOpen); });
  DrawFace(Size, kSquareWidth, SizeFace);
  // DepthAxisOf is called inside the face, which runs only when the box is not empty, and so only
  // for a 3-D graph.
  DrawFace(Orientation, kSquareWidth, [&](Sketch& s) { OrientationFace(s, DepthAxisOf(graph)); });
}

void DrawHourglass(const BoxRect& box) {
  constexpr PortColor kGrey{64, 64, 64};
  gDrawPort->fillRect(box, kPaper);
  Sketch s(*gDrawPort, {box.left, box.top}, box.width() / kSquareWidth);
  for (const double plate : {1.5, 14.5}) s.line({{3, plate}, {13, plate}}, kGrey, 1.5);
  s.line({{4.5, 2}, {4.5, 4.5}, {7.3, 8}, {4.5, 11.5}, {4.5, 14}}, kGrey, kSlanted);
  s.line({{11.5, 2}, {11.5, 4.5}, {8.7, 8}, {11.5, 11.5}, {11.5, 14}}, kGrey, kSlanted);
  s.fill({{5.8, 5}, {10.2, 5}, {8, 7.8}}, kGrey);
  s.fill({{5.2, 14}, {5.2, 12.8}, {8, 10.8}, {10.8, 12.8}, {10.8, 14}}, kGrey);
}

void DrawGraphTool(GraphControl tool, oGraphPort& port) {
  // Any other tool draws nothing. The details button is shown closed, as there is no graph to ask.
  Sketch s(port, {1, 1});
  if (tool == GraphControl::Knife) KnifeFace(s);
  if (tool == GraphControl::Zoom) ZoomFace(s);
  if (tool == GraphControl::Details) DetailsFace(s, false);
}
