/*
 * Lays out, draws and handles presses on graphs and tags as notebook statements. Sentence objects
 * are built afresh for measuring, drawing and pressing, so the three agree as long as the
 * statement's settings and the port's scale do. Their boxes are relative to the statement, and
 * drawing and pressing add its place on the port or screen. InstallGraphStatements puts the
 * functions into gViewCalls, through which the view reaches them.
 */
#include "graphs/graph_statement.h"

#include <algorithm>
#include <deque>

#include "graphs/graph_display.h"
#include "graphs/graph_node.h"
#include "graphs/graph_strings.h"
#include "graphs/graph_view.h"
#include "graphs/handling/animation_settings.h"
#include "graphs/handling/frame_controls.h"
#include "graphs/handling/graph_press.h"
#include "notebook/cascade/cascade.h"
#include "notebook/file_view.h"
#include "notebook/notebook_calls.h"
#include "notebook/plot_settings.h"
#include "notebook/undo.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/ports/sketch.h"
#include "view/highlight.h"
#include "view/layout/metrics.h"
#include "view/layout/sentence.h"
#include "view/layout/statements.h"
#include "view/refresh.h"

namespace {

// Sentences below one another. Their buttons are made from the statement's settings, each of which
// has a number, so nothing about them is kept between uses.
class Sentences {
 public:
  Sentences(Term statement, int top) : statement_(statement), box_{0, top, 0, top} {}
  Sentences(const Sentences&) = delete;

  // The setting is kept beside its button so that press can tell the store function what was
  // changed. The pointer goes into a sentence item and stays good as long as this object lives.
  MenuButton* button(int setting, int code) {
    MenuButton& made = buttons_.emplace_back(setting, MenuButton{}).second;
    // The part of the code above its low 8 bits chooses the menu: 0x0503 belongs to menu 5.
    InitMenuButtonByCode(made, static_cast<PopupMenu>(code >> 8), code);
    return &made;
  }
  void add(GraphString text, int width, std::vector<SentenceItem> items) {
    const int gap = lines_.empty() ? 0 : gQuarterLineUnit;
    const BoxRect line = LayoutSentence(box_.bottom + gap, int(text), width, {}, items);
    // The first sentence gives the ascent of the whole box; later ones just widen and lengthen it.
    if (lines_.empty()) box_.ascent = line.ascent;
    box_.right = std::max(box_.right, line.right);
    box_.bottom = line.bottom;
    lines_.emplace_back(text, std::move(items));
  }

  const BoxRect& box() const { return box_; }
  void draw() const {
    for (const auto& [text, items] : lines_) DrawSentenceItems(statement_, int(text), {}, items);
  }

  // Lets the user choose from the button at the point; false when there is none.
  bool press(BoxPoint point, void (*store)(Term, int setting, const MenuButton&)) {
    const auto found = std::ranges::find_if(
        buttons_, [&](const auto& entry) { return BoxRectContainsPoint(entry.second.box, point); });
    if (found == buttons_.end()) return false;
    // The button boxes are relative to the statement, while tracking needs the point and the
    // offset of the statement in the view.
    const BoxRect place = ComputeTermScreenRect(statement_);
    auto& [setting, pressed] = *found;
    if (TrackMenuButton(pressed, {point.x + place.left, point.y + place.top}, *gCurrentFileView,
                        place.left, place.top) == MenuChoice::Changed) {
      const ScopedHiliteOff hiliteOff;
      // Undo has to start before the store function overwrites the setting.
      StartUndoForReplace(statement_);
      store(statement_, setting, pressed);
      TermChanged(statement_);
    }
    // The press is used up even if the user left the choice as it was.
    return true;
  }

 private:
  Term statement_;
  BoxRect box_;
  // A deque, because the sentence items point to these buttons: adding to a vector could move the
  // earlier ones.
  std::deque<std::pair<int, MenuButton>> buttons_;
  std::vector<std::pair<GraphString, std::vector<SentenceItem>>> lines_;
};

// ---- Graphs

bool ShowsDetails(Term graph) { return HasGraphBit(graph, GraphBit::ShowDetails); }

// With an empty gTermRect at the origin, SetGraphViewRect yields the frame relative to the
// statement. Both globals are restored, so a drawing in progress keeps its own view.
BoxRect FrameInStatement(Term graph) {
  const ScopedSet origin(gTermRect, BoxRect{});
  const ScopedSet view(gGraphView);
  SetGraphViewRect(graph);
  return gGraphView.frame;
}

class GraphSentences : public Sentences {
 public:
  explicit GraphSentences(Term graph)
      : Sentences(graph, FrameInStatement(graph).bottom + gHalfLineUnit) {
    using enum GraphButton;
    using enum GraphString;
    const int width = FrameInStatement(graph).width();
    const auto of = [&](GraphButton which) {
      return button(int(which), GraphButtonCode(graph, which));
    };
    // An animated graph has this sentence even when its details are hidden; the sentences of the
    // ranges need ShowDetails.
    if (HasGraphBit(graph, GraphBit::Animated)) {
      add(AnimationSentence, ShowsDetails(graph) ? 0 : width,
          {AnimationTerm(graph, AnimationSetting::Range),
           AnimationTerm(graph, AnimationSetting::Step),
           AnimationTerm(graph, AnimationSetting::Count), of(Mode), of(Speed)});
    }
    if (!ShowsDetails(graph)) return;
    const bool is3D = AxisCount(graph) == 3;
    add(is3D ? WestEastSentence : LeftRightSentence, 0,
        {GraphRange(graph, GraphAxis::X), of(Aspect)});
    add(is3D ? SouthNorthSentence : BottomTopSentence, 0,
        {GraphRange(graph, GraphAxis::Y), of(Cropping)});
    if (is3D) add(HeightSentence, 0, {GraphRange(graph, GraphAxis::Z), of(Perspective)});
  }
};

void StoreGraphButton(Term graph, int setting, const MenuButton& button) {
  // The setting is the GraphButton value that the constructor passed to button, so the two casts
  // must stay a pair.
  GraphButtonCode(graph, static_cast<GraphButton>(setting)) = button.code;
  if (setting == int(GraphButton::Mode)) SyncAnimationSettings(graph, nullptr);
}

// ---- Tags

class TagSentences : public Sentences {
 public:
  explicit TagSentences(Term tag) : Sentences(tag, 0) {
    // The values 0, 1 and 2 serve as indices into buttonCodes, so their order is fixed by the
    // stored settings.
    enum Setting { Alignment, Stem, Colour };
    const auto of = [&](Setting which) {
      return button(which, SettingsOfPlot(tag).buttonCodes[which]);
    };
    add(GraphString::TagSentence, 0,
        {IconOfStatement(tag), of(Alignment), Child(tag, 1), of(Stem)});
    // Hidden first, so that it stays hidden when the stem is off and no sentence takes it in.
    SetFlag(Child(tag, 2), TermFlag::Hidden);
    if (PlotButtonValue(tag, Stem)) add(GraphString::StemSentence, 0, {Child(tag, 2), of(Colour)});
  }
};

}  // namespace

BoxRect MeasureGraph(Term graph) {
  // Children start out hidden, whatever an earlier layout showed, before the sentences and the
  // body are laid out below.
  for (const Term child : Children(graph))
    if (child) SetFlag(child, TermFlag::Hidden);
  const BoxRect frame = FrameInStatement(graph);
  BoxRect extent{0, 0, frame.right + gLineWeight, frame.bottom + gLineWeight, gIconSize / 2};
  // Boxes must be included from top to bottom: the right edge is a maximum, but the bottom is
  // simply replaced by that of the latest box.
  const auto include = [&](const BoxRect& box) {
    extent.right = std::max(extent.right, box.right + gHalfLineUnit);
    extent.bottom = box.bottom + gHalfLineUnit;
  };
  if (const GraphSentences sentences(graph); !sentences.box().empty()) include(sentences.box());
  // The body starts below extent.bottom, so the sentences have to be included before it.
  if (ShowsDetails(graph))
    include(LayoutStatementBody(graph, {gHalfLineUnit, extent.bottom + gHalfLineUnit}));
  return extent;
}

void DrawGraphStatement(Term graph) {
  const BoxRect place = gTermRect;
  DrawGraphPicture(graph);
  const GraphSentences sentences(graph);
  if (sentences.box().empty()) return;
  const BoxRect frame = FrameInStatement(graph);
  // Begins half a line weight above the frame's lower edge, so that the two borders join without a
  // gap.
  const BoxRect details{place.left + frame.left, place.top + frame.bottom - gHalfLineWeight,
                        place.right - gLineWeight, place.bottom - gLineWeight};
  gDrawPort->frameRect(details, gHalfLineWeight, sketch::kBorder);
  sentences.draw();
  if (!ShowsDetails(graph)) return;
  const int rule = place.top + sentences.box().bottom + gHalfLineUnit;
  gDrawPort->fillRect({details.left, rule, details.right, rule + gHalfLineWeight}, sketch::kBorder);
  DrawStatementBody(graph);
}

bool PressGraph(Term graph, BoxPoint point, bool isDoubleClick) {
  // Needed before the sentences are built, because the frame is scaled by gDrawPort, and the
  // buttons must lie where they do on the screen.
  const DrawScope scope(ScreenLayoutPort(), gCurrentNotebook);
  // Buttons come first; a press elsewhere goes to the picture, in screen coordinates.
  if (GraphSentences(graph).press(point, StoreGraphButton)) return true;
  const BoxRect place = ComputeTermScreenRect(graph);
  return GraphMouseDown(graph, {point.x + place.left, point.y + place.top}, isDoubleClick);
}

void InstallGraphStatements() {
  StatementHandlers& graphs = gViewCalls.graphs;
  graphs.measure = MeasureGraph;
  graphs.draw = [](Term graph) {
    DrawGraphStatement(graph);
    return true;
  };
  graphs.press = PressGraph;
  graphs.describe = DescribeGraphPartAt;

  StatementHandlers& tags = gViewCalls.tags;
  tags.measure = [](Term tag) { return TagSentences(tag).box(); };
  tags.draw = [](Term tag) {
    TagSentences(tag).draw();
    return true;
  };
  tags.press = [](Term tag, BoxPoint point, bool) {
    const DrawScope scope(ScreenLayoutPort(), gCurrentNotebook);
    return TagSentences(tag).press(point, StorePlotButton);
  };
}
