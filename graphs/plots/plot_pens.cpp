/*
 * Turns plot settings and sizes in points into colours, pens and areas for the present port.
 * Widths follow gDrawPort and the global line weights at the time of the call, so a pen should be
 * made for the port it draws on.
 */
#include "graphs/plots/plot_pens.h"

#include "engine/terms/payload.h"
#include "view/layout/metrics.h"

double PointsOnPort(double points) { return points * gDrawPort->scale / kPointScale; }

// The index goes straight into the stored colours, so it must be one that the settings have.
PortColor ColourOfPlot(Term plot, int which) {
  PortColor colour;
  SetPortColorRGB(colour, static_cast<int>(SettingsOfPlot(plot).colours[which]));
  return colour;
}

PortColor Paler(const PortColor& colour) {
  // The added one rounds up: 0 becomes 128, and 255 stays 255.
  const auto paler = [](int part) { return static_cast<std::uint8_t>((part + UINT8_MAX + 1) / 2); };
  return {paler(colour.red), paler(colour.green), paler(colour.blue)};
}

BoxRect DataArea() {
  constexpr double kSlackPoints = 3.5;
  const int slack = static_cast<int>(std::lround(PointsOnPort(kSlackPoints)));
  BoxRect area = gGraphView.view;
  // A negative inset widens the area.
  InsetBoxRect(area, -slack, -slack);
  return area;
}

SmoothPen CurvePen(const PortColor& colour, CurveStyle style) {
  // Where a unit is as coarse as a screen's pixel, a line needs more width to look as black.
  const double normal = PointsOnPort(gLineWeight == 1 ? 1 : 0.75);
  switch (style) {
    case CurveStyle::Heavy:
    case CurveStyle::PointsOnly: return {colour, 2 * normal};
    case CurveStyle::ExtraHeavy: return {colour, 4 * normal};
    case CurveStyle::Dotted: return {colour, normal, Dash::Dotted};
    case CurveStyle::Dashed: return {colour, normal, Dash::Dashed};
    default: return {colour, normal};
  }
}

SmoothPen RulePen(const PortColor& colour) {
  // Only flat graphs ask for crisp rules.
  return {.color = colour, .width = double(gHalfLineWeight), .crisp = !gGraphView.is3D};
}
