// The coordinates in which one graph at a time is sampled, drawn and pointed at: from the values of
// its ranges (the world) to -1...1 (a `PlotPoint`), and from there to the units of `gDrawPort`.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "engine/numeric/value_stack.h"
#include "engine/terms/term.h"
#include "graphs/plot_point.h"
#include "portable/runtime/box_rect.h"
#include "portable/runtime/poll.h"
#include "portable/ui/ports/port_color.h"

// One axis of the world. The span is negative when the range descends.
struct ViewAxis {
  double centre() const { return low + span / 2; }
  double high() const { return low + span; }
  double normalised(double world) const { return (world - centre()) * scale; }
  double world(double normalised) const { return normalised / scale + centre(); }

  double low = -1;
  double span = 2;
  double scale = 1;  // 2 / span, but for the true proportions of a 3-D graph
};

// Its rows are the screen's x, the screen's y (downward) and the depth.
using Rotation = std::array<std::array<double, 3>, 3>;

struct GraphView {
  Term graph = nullptr;
  bool is3D = false;
  BoxRect frame;
  BoxRect plotArea;  // the frame less the cropping margins
  BoxRect view;      // onto which -1...1 is mapped
  ViewAxis x, y, z;

  // 2-D: world units in a unit of the port, with the sign of the span.
  double xPerPixel = 1;
  double yPerPixel = 1;

  // 3-D
  Rotation rotation{};
  std::array<Fixed, 3> depthRow{};  // its last row
  int depthAxis = 0;    // that points most into the screen: 0 x, 2 y, 4 z, and 1 more if negative
  double distance = 0;  // of the eye; 0 for no perspective
  int zoom = 0;
  int screenScale = 0;

  Term badRange = nullptr;      // which had to be widened
  std::vector<BoxRect> labels;  // that the present drawing has written
};
inline GraphView gGraphView;

// No frame leaves a smaller plot area than this, in units of the port.
inline constexpr int kLeastPlotSide = 10;

// Only `graph`, `is3D`, `frame` and `plotArea`, for the graph at `gTermRect` of `gDrawPort`.
void SetGraphViewRect(Term graph);
// The rest, in the present name context. After a range was widened it raises, the view complete.
void SetGraphViewScales(Term graph);
// Both, with the graph as the name context meanwhile.
void SetUpGraphProjection(Term graph);
int DepthAxisOf(Term graph3D);

struct RangeBounds {
  double low = 0;
  double high = 0;
  bool widened = false;  // they were too close together
};
RangeBounds GetRangeBounds(Term range);

// For the loops of plots: raises when Esc was pressed.
inline bool ShouldContinuePlotting() {
  oPollUserBreak();
  return true;
}

// ---- From the world to a point

Vector3 EvaluateToWorld(Term expression);  // in a flat graph at height 0
void SetPointFromWorld(double x, double y, double z, PlotPoint& point);
// Leaves a computed point alone.
void EvaluatePlotPoint(Term expression, PlotPoint& point);

// ---- From a point to the port. Nothing comes of one that is undefined or behind the eye.

// Whole numbers are the middles of pixels: rounding gives the pixel in which the point lies.
struct ScreenPoint {
  double x = 0;
  double y = 0;
};
BoxPoint RoundToPixel(ScreenPoint point);

// A normalised point as the eye sees it: to the right, upward and into the screen. 2-D graphs are
// not turned.
struct EyePoint {
  double u = 0;
  double v = 0;
  double w = 0;
};
EyePoint ToEye(double x, double y, double z);
inline EyePoint ToEye(const PlotPoint& point) {
  return ToEye(FixedToDouble(point.x), FixedToDouble(point.y), FixedToDouble(point.z));
}
std::optional<ScreenPoint> ProjectEyePoint(const EyePoint& point);

std::optional<ScreenPoint> ProjectPoint(const PlotPoint& point);
// The same in whole units.
std::optional<BoxPoint> ProjectPointToScreen(const PlotPoint& point);
// These two have no limit of distance from the graph's box.
std::optional<ScreenPoint> ProjectDoubleToScreen(double x, double y, double z);
std::optional<ScreenPoint> ProjectWorldToScreen(double x, double y, double z);
std::optional<ScreenPoint> EvaluateToScreen(Term expression);

// In fixed-point units, the larger the farther; 0 in a 2-D graph and for what is undefined.
int PointDepth(const PlotPoint& point);
int EvaluatePointDepth(Term expression);

// ---- Light

// The values of a surface's button Optical.
enum class Lighting { Opaque = 3, Illuminated = 4, April = 5, July = 6 };
// For a cell whose diagonals run from corner 0 to 3 and from 1 to 2. Nothing in a 2-D graph.
void ShadeQuadColour(PortColor& colour, Lighting lighting, std::span<const EyePoint, 4> corners);
