// What the drawing of all plots shares: places on the port, colours and the weights of lines.
#pragma once

#include <optional>

#include "graphs/graph_view.h"
#include "portable/ui/ports/port.h"

inline std::optional<FinePoint> ToPort(const std::optional<ScreenPoint>& place) {
  if (!place) return std::nullopt;
  return FinePoint{place->x + 0.5, place->y + 0.5};
}
inline std::optional<FinePoint> PlaceOf(const PlotPoint& point) {
  return ToPort(ProjectPoint(point));
}

// In units of the port, not rounded.
double PointsOnPort(double points);

// Only a surface has a second colour.
PortColor ColourOfPlot(Term plot, int which = 0);

// Half way to white.
PortColor Paler(const PortColor& colour);

// What the plots of a 2-D graph may draw on: its bounds, and as much more as rounding them may have
// cut off. The labels of the axes lie beyond.
BoxRect DataArea();

// The values of the button Linestyle.
enum class CurveStyle { Normal = 1, Heavy, Dotted, Dashed, ExtraHeavy = 8, PointsOnly };
SmoothPen CurvePen(const PortColor& colour, CurveStyle style = CurveStyle::Normal);
// For axes and their ticks.
SmoothPen RulePen(const PortColor& colour);
