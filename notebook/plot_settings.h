// The popup buttons of graphs and plots: their menus, and what a new statement has in them.
#pragma once

#include <optional>
#include <span>

#include "engine/terms/payload.h"
#include "portable/ui/menu_ids.h"

// ---- Graphs

inline constexpr int kDefaultGraphResolution = 5;
// Among the `GraphBit`s while the animation plays, so that it plays again after reopening.
inline constexpr std::uint8_t kAnimationRunningBit = 0x40;
inline bool IsPlaying(Term statement) {
  return IsGraphTerm(statement) && StateOfGraph(statement).bits & kAnimationRunningBit;
}
// The values of the buttons Mode and Aspect.
inline constexpr int kAnimateOneWay = 0;
inline constexpr int kAnimateInCycle = 1;
inline constexpr int kStretchToFit = 1;
inline constexpr int kTrueProportions = 2;

int GraphButtonValue(Term graph, GraphButton button);
// A value that the menu does not offer becomes the default.
void SetGraphButtonValue(Term graph, GraphButton button, int value);
void SetDefaultGraphView(Term graph3D);
// With the frame and the attributes of a new graph, and empty slots for its terms.
Term NewDefaultGraphNode(Kind kind);

// Has the user mix a colour, beginning with the present one; nothing for Cancel. Both are 0xRRGGBB.
std::optional<int> MixColour(int present);

// ---- Plots

struct PlotField {
  PopupMenu menu;
  int defaultValue;
};
struct PlotFields {
  int terms = 0;
  int colours = 0;
  std::span<const PlotField> buttons;
};
const PlotFields& FieldsOfPlot(Kind kind);

// With the default settings, no sample buffer and empty slots for its terms.
Term NewDefaultPlotNode(Kind kind);

// The value of a plot's button, counted as in `PlotSettings`.
int PlotButtonValue(Term plot, int button);
// A code that is of none of the button's menus becomes the default.
void SetPlotButtonCode(Term plot, int button, int code);
