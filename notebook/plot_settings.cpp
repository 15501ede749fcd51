/*
 * Translates between the popup buttons of graphs and plots and the menu codes that their nodes
 * store, and builds new nodes with default settings. Graph buttons get their menu and default from
 * one switch, plot buttons from a table by kind, in which the row number is the button number.
 * Both setters check what they are given against the menu and store the default's code when it
 * does not fit. Creation reads the same tables, so a default is changed in one place.
 */
#include "notebook/plot_settings.h"

#include <algorithm>
#include <tuple>

#include "engine/terms/host.h"
#include "notebook/notebook_calls.h"
#include "portable/ui/menus.h"
#include "portable/ui/ports/port.h"

namespace {

constexpr int kWhite = 0xFFFFFF;
constexpr int kDarkGray = 0x555555;
constexpr int kBlack = 0x000000;
constexpr int kRed = 0xFF0000;
constexpr int kBlue = 0x0000FF;

// Reading, setting and creation all ask here for a graph button's menu and default. A button
// without a case of its own is taken for Perspective.
PlotField FieldOfGraphButton(GraphButton button) {
  constexpr int kSixFramesASecond = 10;
  constexpr int kMiddleOfSeven = 4;
  switch (button) {
    case GraphButton::Speed: return {PopupMenu::AnimationSpeed, kSixFramesASecond};
    case GraphButton::Mode: return {PopupMenu::UpTo, kAnimateInCycle};
    case GraphButton::Aspect: return {PopupMenu::AspectRatio, kStretchToFit};
    case GraphButton::Cropping: return {PopupMenu::Cropping, kMiddleOfSeven};
    default: return {PopupMenu::Perspective, kMiddleOfSeven};
  }
}

using enum PopupMenu;
// The defaults are the values of the items in resources/menus/graphs.txt.
constexpr PlotField kCurveButtons[] = {{LineStyle, 1}, {Color, kBlack}};
constexpr PlotField kAxisButtons[] = {{Sides, 1}, {Color, kDarkGray}};
constexpr PlotField kGridButtons[] = {{Color, kDarkGray}};
constexpr PlotField kContourButtons[] = {
    {ContourSpacing, 4}, {Color, kRed}, {LineStyle, 1}, {PlotResolution, 1}, {ContourLabels, 1}};
constexpr PlotField kFieldButtons[] = {
    {VectorArms, 1}, {VectorArrowhead, 1}, {VectorDensity, 3}, {VectorSize, 2}, {Color, kBlack}};
// IsRampCode knows the first Color row by its index 3, so a row added or moved before it has to
// change that constant, too.
constexpr PlotField kSurfaceButtons[] = {
    {Optical, 5}, {Mesh, 2}, {ColorMapping, 1}, {Color, kWhite}, {Color, kBlack}};
constexpr PlotField kScatterButtons[] = {{MarkerType, 4}, {Color, kBlue}};
constexpr PlotField kTagButtons[] = {{Alignment, 22}, {Stem, 0}, {Color, kBlack}};

// NewDefaultPlotNode writes one code per row without checking a bound, so the longest table, now
// five rows, has to fit in `buttonCodes`.
static_assert(std::max({std::size(kCurveButtons), std::size(kAxisButtons), std::size(kGridButtons),
                        std::size(kContourButtons), std::size(kFieldButtons),
                        std::size(kSurfaceButtons), std::size(kScatterButtons),
                        std::size(kTagButtons)}) <=
              std::tuple_size_v<decltype(PlotSettings::buttonCodes)>);

// In each entry stand the term slots, the colours and the buttons. The second number matches the
// Color rows of the table: 2 for a surface, 1 for the others.
constexpr auto kPlotFields = KindTable<PlotFields>({})
                                 .with(Kind::CurvePlot, {2, 1, kCurveButtons})
                                 .with(Kind::AxisPlot, {3, 1, kAxisButtons})
                                 .with(Kind::GridPlot, {4, 1, kGridButtons})
                                 .with(Kind::ContourPlot, {4, 1, kContourButtons})
                                 .with(Kind::VectorFieldPlot, {3, 1, kFieldButtons})
                                 .with(Kind::SurfacePlot, {4, 2, kSurfaceButtons})
                                 .with(Kind::ScatterPlot, {3, 1, kScatterButtons})
                                 .with(Kind::TagPlot, {2, 1, kTagButtons});

// The codes of a menu are consecutive, so the distance from the first is the position. In a menu
// of 6 entries 0 to 5 pass, -1 and 6 fail, and so does a separator. The range test must come
// before the array is read.
bool IsCodeOf(PopupMenu menu, int code) {
  const int position = code - oMenuCodeOfPosition(menu, 0);
  return position >= 0 && position < MenuValueCount(menu) &&
         MenuValuesOf(menu)[position] != kMenuSeparatorValue;
}

// The button of a surface's first colour chooses the ramp of a mapping, too.
bool IsRampCode(Term plot, int button, int code) {
  constexpr int kFirstColourButton = 3;
  return Is(plot, Kind::SurfacePlot) && button == kFirstColourButton &&
         (IsCodeOf(CustomMapping, code) || IsCodeOf(DirectMapping, code));
}

}  // namespace

// A stored code that is not of this button's menu reads as the default; the node itself is left as
// it is.
int GraphButtonValue(Term graph, GraphButton button) {
  const auto [menu, defaultValue] = FieldOfGraphButton(button);
  const int code = GraphButtonCode(graph, button);
  return IsCodeOf(menu, code) ? MenuValueOfCode(menu, code) : defaultValue;
}

void SetGraphButtonValue(Term graph, GraphButton button, int value) {
  const auto [menu, defaultValue] = FieldOfGraphButton(button);
  // A value without an item gives 0, which therefore counts as "not offered" and never as a code
  // to store.
  const int code = oMenuCodeOfValue(menu, value);
  GraphButtonCode(graph, button) = code ? code : oMenuCodeOfValue(menu, defaultValue);
}

void SetDefaultGraphView(Term graph3D) {
  // The rows are unit vectors at right angles to each other (0.907² + 0.420² is about 1), so the
  // matrix turns the graph without stretching it.
  ViewMatrixOf(graph3D) = {0.9073061f,  0.4204796f,   0,            //
                           0.0428826f,  -0.09253023f, -0.9947823f,  //
                           -0.4182852f, 0.9025714f,   -0.1019805f};
}

Term NewDefaultGraphNode(Kind kind) {
  using enum GraphButton;
  const Term graph = NewGraphNode(kind);
  const auto reset = [&](GraphButton button) {
    SetGraphButtonValue(graph, button, FieldOfGraphButton(button).defaultValue);
  };
  // These four are set for either kind of graph. Perspective and the view matrix follow below, for
  // a graph that is not Graph2D.
  for (const GraphButton button : {Speed, Mode, Aspect, GraphButton::Cropping}) reset(button);
  StateOfGraph(graph) = {GraphBit::RedrawRequested, kDefaultGraphResolution};

  const int corner = ScreenMeasurePort().unitsPerPoint;
  const int line = ScreenMeasurePort().scale;
  if (kind == Kind::Graph2D) {
    GraphFrame(graph) = {corner, corner, 22 * line, 10 * line};
  } else {
    GraphFrame(graph) = {corner, corner, 13 * line, 13 * line};
    reset(GraphButton::Perspective);
    SetDefaultGraphView(graph);
  }
  return graph;
}

// Black is the valid colour 0, so Cancel needs the empty optional to be told from it.
std::optional<int> MixColour(int present) {
  PortColor colour;
  SetPortColorRGB(colour, present);
  const std::optional<platform::Rgb> mixed = gNotebookCalls.chooseColour(colour.rgb());
  return mixed ? std::optional(PortColorToRGB(PortColor::of(*mixed))) : std::nullopt;
}

const PlotFields& FieldsOfPlot(Kind kind) { return kPlotFields[kind]; }

Term NewDefaultPlotNode(Kind kind) {
  const PlotFields& fields = FieldsOfPlot(kind);
  const Term plot = NewStatementNode(kind, fields.terms);
  PlotSettings& settings = SettingsOfPlot(plot);
  int button = 0;
  int colour = 0;
  for (const auto [menu, value] : fields.buttons) {
    settings.buttonCodes[button++] = oMenuCodeOfValue(menu, value);
    // Colours have a count of their own: buttons 3 and 4 of a surface fill colours 0 and 1.
    if (menu == Color) settings.colours[colour++] = value;
  }
  return plot;
}

// Takes the menu from the code's upper bits and not from the table, because a surface's first
// colour button may hold a code of a ramp menu. The code 0x1203, for example, is looked up in menu
// 0x12.
int PlotButtonValue(Term plot, int button) {
  const int code = SettingsOfPlot(plot).buttonCodes[button];
  return MenuValueOfCode(static_cast<PopupMenu>(code >> 8), code);
}

void SetPlotButtonCode(Term plot, int button, int code) {
  const auto [menu, defaultValue] = FieldsOfPlot(KindOf(plot)).buttons[button];
  // The table names only Color for a surface's first colour button, so the ramp menus need their
  // own test; without it a chosen ramp would turn into the default white.
  const bool fits = IsCodeOf(menu, code) || IsRampCode(plot, button, code);
  SettingsOfPlot(plot).buttonCodes[button] = fits ? code : oMenuCodeOfValue(menu, defaultValue);
  gEngineHost.deferLayout(plot);  // what the button shows may be wider
}
