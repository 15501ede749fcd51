#include "graphs/making/plot_styles.h"

#include <algorithm>

#include "notebook/plot_settings.h"
#include "portable/ui/menus.h"

namespace {

// The values of menu items.
enum LineStyle { Normal = 1, Heavy, Dotted, Dashed };
enum Marker { Crosses = 2, Xs, Triangles, Squares, Diamonds };
enum Optical { Opaque = 3, Illuminated, April, July };
enum Mapping { Gradient = 2, Custom = 3, Complex = 5 };
constexpr int kOtherSide = 2;
constexpr int kBottomSide = 32;
constexpr int kAtZeroOnly = 1;
constexpr int kNoMesh = 1;
constexpr int kOregon = 3;
constexpr int kTrueSize = 5;

constexpr int kLineStyles[] = {Normal, Heavy, Dotted, Dashed};
constexpr int kMarkers[] = {Triangles, Squares, Diamonds, Crosses, Xs};
constexpr int kLightings[] = {April, July, Illuminated};
// Black, red, blue, green, orange, purple, brown, cyan, camel, yellow.
constexpr int kCurveColours[] = {0x000000, 0xFF0000, 0x0000FF, 0x00FF00, 0xFF8000,
                                 0x9900FF, 0x804000, 0x00FFFF, 0xFFAA55, 0xFFFF00};
// Red, green, purple, yellow, blue, orange, cyan.
constexpr int kContourColours[] = {0xFF0000, 0x00FF00, 0x9900FF, 0xFFFF00,
                                   0x0000FF, 0xFF8000, 0x00FFFF};

int InTurn(std::span<const int> choices, int turn) { return choices[turn % choices.size()]; }

int ButtonWithMenu(Term plot, PopupMenu menu) {
  const std::span<const PlotField> buttons = FieldsOfPlot(KindOf(plot)).buttons;
  return static_cast<int>(std::ranges::find(buttons, menu, &PlotField::menu) - buttons.begin());
}

void PaintFlat(Term surface, Mapping mapping) {
  ChooseForPlot(surface, PopupMenu::Optical, Opaque);
  ChooseForPlot(surface, PopupMenu::ColorMapping, mapping);
}

}  // namespace

void ChooseForPlot(Term plot, PopupMenu menu, int value) {
  SetPlotButtonCode(plot, ButtonWithMenu(plot, menu), oMenuCodeOfValue(menu, value));
}

void SetColourOfPlot(Term plot, int colour, int which) {
  const int named = oMenuCodeOfValue(PopupMenu::Color, colour);
  SetPlotButtonCode(plot, ButtonWithMenu(plot, PopupMenu::Color) + which,
                    named ? named : oMenuCodeOfValue(PopupMenu::Color, kMenuOtherValue));
  SettingsOfPlot(plot).colours[which] = colour;
}

void StyleAddedPlot(Term plot, int earlierPlots) {
  if (Is(plot, Kind::SurfacePlot))
    return ChooseForPlot(plot, PopupMenu::Optical, InTurn(kLightings, earlierPlots));
  if (Is(plot, Kind::ScatterPlot))
    return ChooseForPlot(plot, PopupMenu::MarkerType, InTurn(kMarkers, earlierPlots));
  if (Is(plot, Kind::ContourPlot))
    return SetColourOfPlot(plot, InTurn(kContourColours, earlierPlots));
  if (Is(plot, Kind::CurvePlot))
    ChooseForPlot(plot, PopupMenu::LineStyle, InTurn(kLineStyles, earlierPlots));
  SetColourOfPlot(plot, InTurn(kCurveColours, earlierPlots));
}

void StyleDroppedSurface(Term surface, int earlierSurfaces) {
  constexpr int kDroppedLightings[] = {April, Illuminated, July};
  ChooseForPlot(surface, PopupMenu::Optical, InTurn(kDroppedLightings, earlierSurfaces));
  SetColourOfPlot(surface, InTurn(kCurveColours, earlierSurfaces));
}

void PutLabelsOnOtherSide(Term axis) { ChooseForPlot(axis, PopupMenu::Sides, kOtherSide); }

void PutTextAbovePoint(Term tag) { ChooseForPlot(tag, PopupMenu::Alignment, kBottomSide); }

void DrawAtTrueSize(Term field) { ChooseForPlot(field, PopupMenu::VectorSize, kTrueSize); }

void ShowZeroContourOnly(Term contours) {
  ChooseForPlot(contours, PopupMenu::ContourSpacing, kAtZeroOnly);
}

bool ShowsZeroContourOnly(Term contours) {
  return PlotButtonValue(contours, ButtonWithMenu(contours, PopupMenu::ContourSpacing)) ==
         kAtZeroOnly;
}

void MakeGreyDensity(Term surface) {
  PaintFlat(surface, Gradient);
  ChooseForPlot(surface, PopupMenu::Mesh, kNoMesh);
  SetColourOfPlot(surface, PortColorToRGB(kPortBlack), 0);
  SetColourOfPlot(surface, PortColorToRGB(kPortWhite), 1);
}

// The button of the first colour then chooses the ramp.
void ColourByHeight(Term surface) {
  PaintFlat(surface, Custom);
  SetPlotButtonCode(surface, ButtonWithMenu(surface, PopupMenu::Color),
                    oMenuCodeOfValue(PopupMenu::CustomMapping, kOregon));
}

void ColourByComplexValue(Term surface) { PaintFlat(surface, Complex); }
