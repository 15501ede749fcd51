/*
 * Turns world coordinates into places on the screen, and shades surfaces, for the one graph
 * described by gGraphView. SetUpGraphProjection fills that state in a fixed order: frame and plot
 * area, room for titles, then scales and rotation. A point is then normalised by its axes, turned
 * by ToEye, and scaled and centred by ProjectEyePoint. The projecting functions read the shared
 * state without checking it, so set-up must come first.
 */
#include "graphs/graph_view.h"

#include <algorithm>
#include <cmath>

#include "engine/names/names.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/range.h"
#include "engine/terms/error_term.h"
#include "engine/terms/numbers.h"
#include "graphs/graph_node.h"
#include "graphs/plot_kinds.h"
#include "notebook/plot_settings.h"
#include "portable/runtime/scoped.h"
#include "view/layout/metrics.h"

namespace {

// The order is top, left, bottom, right, unlike that of a BoxRect, which starts with left.
struct Margins {
  int top, left, bottom, right;
};

// By the values of the buttons, from 1. The margins are in points.
constexpr Margins kCroppingMargins[] = {{0, 0, 0, 0},     {3, 13, 9, 7},    {7, 27, 16, 13},
                                        {10, 40, 25, 20}, {24, 54, 37, 40}, {36, 66, 50, 60},
                                        {50, 80, 65, 80}};
// In 3D the cropping button chooses a zoom instead of margins, from the same place in the table:
// less margin in 2D goes with a larger picture in 3D.
constexpr int kCroppingZooms[] = {25, 20, 16, 13, 10, 8, 6};
// The last choice, 0, means no perspective.
constexpr int kEyeDistances[] = {2, 4, 8, 16, 32, 64, 0};

// Without perspective everything is as large as at this distance.
constexpr int kFlatDistance = 20;
// Points at this depth or less are not projected, which keeps the division by depth from blowing
// up.
constexpr double kNearestToEye = 0.25;

// The result is an index into the tables above, so the button's value must lie from 1 to 7.
int ChoiceOf(Term graph, GraphButton button) { return GraphButtonValue(graph, button) - 1; }

int Units(int points) { return points * gDrawPort->scale / kPointScale; }

// The corners of the cube reach out of the plot area, and further as it grows.
int Margin3D(int side) {
  constexpr int kUsualMargin = 20, kUsualSide = 208;
  // A side of 416 gives 40, a tenth of it roughly; one of 104 would give 10, but the usual margin
  // of 20 points, in port units, is the least.
  return std::max(Units(kUsualMargin), side * kUsualMargin / kUsualSide);
}

Margins MarginsInUnits(Term graph, const BoxRect& frame) {
  if (Is(graph, Kind::Graph3D)) {
    const int across = Margin3D(frame.width()), down = Margin3D(frame.height());
    return {down, across, down, across};
  }
  const Margins& points = kCroppingMargins[ChoiceOf(graph, GraphButton::Cropping)];
  return {Units(points.top), Units(points.left), Units(points.bottom), Units(points.right)};
}

// Where the frame is too small for them, the margins shrink alike.
void Crop(int& low, int& high, int lowMargin, int highMargin) {
  const int room = std::max(high - low - kLeastPlotSide, 0);
  if (const int both = lowMargin + highMargin; both > room) {
    // With room for 30 and margins of 27 and 13, the low one becomes 27 * 30 / 40 = 20 and the
    // high one takes the remaining 10, so rounding loses nothing. The 64-bit product cannot
    // overflow.
    lowMargin = static_cast<int>(std::int64_t{lowMargin} * room / both);
    highMargin = room - lowMargin;
  }
  low += lowMargin;
  // At least one unit remains, since the scales are divided by the width and height.
  high = std::max(high - highMargin, low + 1);
}

ViewAxis AxisOf(Term graph, GraphAxis axis) {
  const Term range = GraphRange(graph, axis);
  const RangeBounds bounds = GetRangeBounds(range);
  // Remembered rather than raised, so that SetGraphViewScales can finish the scales with the
  // widened bounds first.
  if (bounds.widened) gGraphView.badRange = range;
  const double span = bounds.high - bounds.low;
  if (!std::isfinite(span) || !std::isfinite(2 / span))
    RaiseErrorAtTerm(Message::ValueNotFinite, range);
  // The factor 2 / span makes the range two units long, as from -1 to 1. A range of 0...4 gives
  // 0.5; a reversed one has a negative span and scale.
  return {bounds.low, span, 2 / span};
}

void Narrow(int& low, int& high, double length) {
  constexpr double kRoundingNoise = 1e-9;
  // The small addition keeps a length of 49.9999999999 from being cut to 49. From 0 to 100, a
  // length of 50 gives 25 to 75.
  const int whole = std::max(static_cast<int>(length + kRoundingNoise), 1);
  low = (low + high - whole) / 2;
  high = low + whole;
}

void SetScales2D(GraphView& v) {
  v.z = {};
  v.xPerPixel = v.x.span / v.plotArea.width();
  v.yPerPixel = v.y.span / v.plotArea.height();
  if (!HasTrueProportions(v.graph)) return;
  // The coarser scale is used for both directions, so that both ranges still fit. Spans of 4 and 2
  // on 200 by 200 pixels give 0.02 and 0.01; with 0.02 for both, the view is narrowed to 200 by
  // 100. The signs are kept for reversed ranges.
  const double perPixel = std::max(std::abs(v.xPerPixel), std::abs(v.yPerPixel));
  v.xPerPixel = std::copysign(perPixel, v.x.span);
  v.yPerPixel = std::copysign(perPixel, v.y.span);
  Narrow(v.view.left, v.view.right, v.x.span / v.xPerPixel);
  Narrow(v.view.top, v.view.bottom, v.y.span / v.yPerPixel);
}

void SetScales3D(GraphView& v) {
  v.z = AxisOf(v.graph, GraphAxis::Z);
  if (HasTrueProportions(v.graph)) {
    // Divided before adding, so that huge spans do not overflow. Spans of 1, 2 and 3 have the mean
    // 2, hence the scale 1, and keep their proportions.
    const double meanSpan =
        std::abs(v.x.span) / 3 + std::abs(v.y.span) / 3 + std::abs(v.z.span) / 3;
    for (ViewAxis* axis : {&v.x, &v.y, &v.z}) axis->scale = std::copysign(2 / meanSpan, axis->span);
  }
  for (int i = 0; const float entry : ViewMatrixOf(v.graph)) v.rotation[i / 3][i % 3] = entry, ++i;
  std::ranges::transform(v.rotation.back(), v.depthRow.begin(), DoubleToFixed);
  v.depthAxis = DepthAxisOf(v.graph);

  const int distance = kEyeDistances[ChoiceOf(v.graph, GraphButton::Perspective)];
  const int zoom = kCroppingZooms[ChoiceOf(v.graph, GraphButton::Cropping)];
  // For a zoom of 10, distance 16 gives 20 * 10 / 20 = 10 and distance 64 gives 34. Divided by the
  // depth at the centre, these are about 0.63 and 0.53, close to the 10 / 20 = 0.5 without
  // perspective.
  v.distance = distance;
  // From afar the picture is enlarged so much that it stays about as large.
  v.zoom = distance == 0 ? zoom : (distance + 4) * zoom / kFlatDistance;
  v.screenScale = (v.view.width() + v.view.height()) / 4;
}

// How bright a cell is in a lamp's light, in 64ths.
int Brightness(int towardsLamp, bool facesAway) {
  // Turning the normal round changes the sign of both towardsLamp and nz, so either side of a cell
  // is lit alike. A full 256 gives 146 and then 49; no light gives 20.
  const int light = 4 * towardsLamp / 7;
  return std::max(((facesAway ? -light : light) + 100) / 5, 0);
}

// What the lamps leave in the dark, as an underside, still shows its shape and colour.
std::array<int, 3> WithDaylight(std::array<int, 3> factors) {
  constexpr int kDark = 48;
  const int mean = (factors[0] + factors[1] + factors[2]) / 3;
  // The three get the same addition, which keeps the differences that make the tint. Factors of 20
  // lie 28 below kDark and rise by 21 to 41.
  for (int& factor : factors) factor += 3 * std::max(kDark - mean, 0) / 4;
  return factors;
}

// For red, green and blue. The largest component of the normal is 256.
std::array<int, 3> LightFactors(Lighting lighting, int nx, int ny, int nz) {
  const auto lamp = [&](int x, int y) { return Brightness(x * nx + y * ny + nz, nz < 0); };
  if (lighting == Lighting::Illuminated) {
    const int white = std::max(lamp(1, -1), Brightness(0, false));
    return WithDaylight({white, white, white});
  }
  const bool isApril = lighting == Lighting::April;
  std::array factors = isApril ? std::array{lamp(-1, 1), lamp(-1, -1), lamp(1, -1)}
                               : std::array{lamp(-1, -1), lamp(1, -1), lamp(1, 1)};
  const int mean = (factors[0] + factors[1] + factors[2]) / 3;
  // Mixing with the mean softens the tint. From 60, 30 and 30, with the mean 40, April makes 45,
  // 37 and 37, the other lighting 50, 35 and 35.
  for (int& factor : factors) factor = isApril ? (3 * mean + factor) / 4 : (mean + factor) / 2;
  return WithDaylight(factors);
}

// At most half of the plot area goes to them.
void MakeRoomForTitles(GraphView& v) {
  if (v.is3D) return;
  int top = v.plotArea.top;
  ForEachPlot(v.graph, [&](Term plot) {
    top = std::max(top, v.frame.top + KindOfPlot(plot).heightAbovePlot(plot));
  });
  // The tallest title decides, but the plot area never starts below its former middle.
  v.plotArea.top = std::min(top, (v.plotArea.top + v.plotArea.bottom) / 2);
}

}  // namespace

Vector3 EvaluateToWorld(Term expression) {
  if (gGraphView.is3D) return EvaluateToPoint3(expression);
  const auto [x, y] = EvaluateToPoint2(expression);
  return {x, y, 0};
}

// Sets the frame and the plot area without evaluating the ranges, so layout can use it while the
// bounds are still unfinished. It depends on gTermRect and on the scale of gDrawPort.
void SetGraphViewRect(Term graph) {
  GraphView& v = gGraphView;
  const BoxRect& stored = GraphFrame(graph);
  v.graph = graph;
  v.is3D = Is(graph, Kind::Graph3D);
  v.frame = {Units(stored.left), Units(stored.top), Units(stored.right), Units(stored.bottom)};
  OffsetBoxRect(v.frame, gTermRect.left, gTermRect.top);

  const Margins margins = MarginsInUnits(graph, v.frame);
  v.plotArea = v.frame;
  Crop(v.plotArea.left, v.plotArea.right, margins.left, margins.right);
  Crop(v.plotArea.top, v.plotArea.bottom, margins.top, margins.bottom);
  v.view = v.plotArea;
}

void SetGraphViewScales(Term graph) {
  GraphView& v = gGraphView;
  // Starts from the plot area again, as true proportions may have narrowed the view and titles may
  // have lowered the top.
  v.view = v.plotArea;
  v.badRange = nullptr;
  v.x = AxisOf(graph, GraphAxis::X);
  v.y = AxisOf(graph, GraphAxis::Y);
  v.is3D ? SetScales3D(v) : SetScales2D(v);
  if (v.badRange) RaiseErrorAtTerm(Message::BoundsTooClose, v.badRange);
}

// The context lets names in the ranges and plots be looked up from within the graph. Titles must
// come before the scales, which are computed from the plot area they leave.
void SetUpGraphProjection(Term graph) {
  const ScopedSet context(gNameContextTheory, graph);
  SetGraphViewRect(graph);
  MakeRoomForTitles(gGraphView);
  SetGraphViewScales(graph);
}

// Returns twice the axis that lies most along the depth, plus 1 if it points the negative way. A
// last row of 0.2, -0.9, 0.3 gives axis 1 and so 3.
int DepthAxisOf(Term graph3D) {
  const auto depth = std::span(ViewMatrixOf(graph3D)).last<3>();
  const float a = std::abs(depth[0]), b = std::abs(depth[1]), c = std::abs(depth[2]);
  const int axis = b < a ? (c < a ? 0 : 2) : (b < c ? 2 : 1);
  return 2 * axis + (depth[axis] < 0);
}

RangeBounds GetRangeBounds(Term range) {
  const double low = EvaluateToReal(BoundOfRange(range, 0));
  const double high = EvaluateToReal(BoundOfRange(range, 1));
  if (!std::isfinite(low) || !std::isfinite(high)) RaiseErrorAtTerm(Message::ValueNotFinite, range);

  const double least = std::abs(low) * gNumericTolerance + std::abs(high) * gNumericTolerance;
  if (low != high && std::abs(high - low) >= least) return {low, high};
  // Equal bounds get an extra 1 on either side: 3...3 becomes roughly 2...4. Bounds that merely
  // lie too close are moved apart by the tolerance, and 0...0 still gets a margin.
  const double margin = (least == 0 ? gNumericTolerance : least) + (low == high ? 1 : 0);
  return {low - margin, high + margin, true};
}

void SetPointFromWorld(double x, double y, double z, PlotPoint& point) {
  const GraphView& v = gGraphView;
  point.x = ClampFixedCoord(DoubleToFixed(v.x.normalised(x)));
  point.y = ClampFixedCoord(DoubleToFixed(v.y.normalised(y)));
  point.z = v.is3D ? ClampFixedCoord(DoubleToFixed(v.z.normalised(z))) : 0;
  point.flags = (point.flags | PointBit::Computed) & ~PointBit::Undefined;
  // The old mark is cleared first, so that isDefined judges the new coordinates.
  if (!point.isDefined()) point.flags |= PointBit::Undefined;
}

void EvaluatePlotPoint(Term expression, PlotPoint& point) {
  // Undefined points count as computed too, so they are not tried again until the bit is cleared.
  if (point.has(PointBit::Computed)) return;
  const auto [x, y, z] = EvaluateToWorld(expression);
  SetPointFromWorld(x, y, z, point);
  // Polled after the result is stored, so a break leaves a finished point behind.
  oPollUserBreak();
}

BoxPoint RoundToPixel(ScreenPoint point) {
  constexpr double kFarthest = 1 << 28;
  const auto round = [&](double x) {
    // Clamped before the cast, which could not hold larger values. Halves go up: 2.5 becomes 3 and
    // -2.5 becomes -2.
    return static_cast<int>(std::floor(std::clamp(x, -kFarthest, kFarthest) + 0.5));
  };
  return {round(point.x), round(point.y)};
}

EyePoint ToEye(double x, double y, double z) {
  if (!gGraphView.is3D) return {x, y, 0};
  const auto along = [&](const std::array<double, 3>& row) {
    return row[0] * x + row[1] * y + row[2] * z;
  };
  const Rotation& rotation = gGraphView.rotation;
  // The second row points down the screen, whereas v grows upwards; ProjectEyePoint subtracts it
  // from the centre.
  return {along(rotation[0]), -along(rotation[1]), along(rotation[2])};
}

std::optional<ScreenPoint> ProjectEyePoint(const EyePoint& point) {
  const GraphView& v = gGraphView;
  // In 2D, u and v of 1 reach the right and top edges of the view. In 3D both directions share one
  // scale, so the cube is not distorted.
  double xScale = v.view.width() / 2.0;
  double yScale = v.view.height() / 2.0;
  if (v.is3D) {
    const double depth = v.distance == 0 ? kFlatDistance : point.w + v.distance;
    if (depth <= kNearestToEye) return std::nullopt;
    xScale = yScale = double(v.screenScale) * v.zoom / depth;
  }
  const ScreenPoint place{(v.view.left + v.view.right) / 2.0 + point.u * xScale,
                          (v.view.top + v.view.bottom) / 2.0 - point.v * yScale};
  if (!std::isfinite(place.x) || !std::isfinite(place.y)) return std::nullopt;
  return place;
}

std::optional<ScreenPoint> ProjectPoint(const PlotPoint& point) {
  if (!point.isDefined()) return std::nullopt;
  return ProjectEyePoint(ToEye(point));
}

std::optional<BoxPoint> ProjectPointToScreen(const PlotPoint& point) {
  const std::optional<ScreenPoint> place = ProjectPoint(point);
  return place ? std::optional(RoundToPixel(*place)) : std::nullopt;
}

std::optional<ScreenPoint> ProjectDoubleToScreen(double x, double y, double z) {
  return ProjectEyePoint(ToEye(x, y, z));
}

// Takes coordinates in the units of the ranges, while ProjectDoubleToScreen expects them already
// normalised.
std::optional<ScreenPoint> ProjectWorldToScreen(double x, double y, double z) {
  const GraphView& v = gGraphView;
  return ProjectDoubleToScreen(v.x.normalised(x), v.y.normalised(y), v.z.normalised(z));
}

std::optional<ScreenPoint> EvaluateToScreen(Term expression) {
  const auto [x, y, z] = EvaluateToWorld(expression);
  return ProjectWorldToScreen(x, y, z);
}

int PointDepth(const PlotPoint& point) {
  if (!gGraphView.is3D || !point.isDefined()) return 0;
  const auto [x, y, z] = gGraphView.depthRow;
  // The fixed-point counterpart of w in ToEye, from the same row of the matrix: larger means
  // farther from the eye.
  return FixedMul(x, point.x) + FixedMul(y, point.y) + FixedMul(z, point.z);
}

int EvaluatePointDepth(Term expression) {
  constexpr double kFarthest = 1e5;
  const GraphView& v = gGraphView;
  const auto [x, y, z] = EvaluateToWorld(expression);
  const double depth = ToEye(v.x.normalised(x), v.y.normalised(y), v.z.normalised(z)).w;
  // Has to come before the cast, which is undefined for a value that is not a number.
  if (std::isnan(depth)) return 0;
  return static_cast<int>(std::clamp(depth, -kFarthest, kFarthest) * kFixedOne);
}

void ShadeQuadColour(PortColor& colour, Lighting lighting, std::span<const EyePoint, 4> corners) {
  // The comparison relies on the order of Lighting: values before Illuminated leave the colour as
  // it is.
  if (!gGraphView.is3D || lighting < Lighting::Illuminated) return;
  const auto diagonal = [&](int from, int to) {
    return EyePoint{corners[from].u - corners[to].u, corners[from].v - corners[to].v,
                    corners[from].w - corners[to].w};
  };
  // Corners 0 and 3 must be opposite, as must 1 and 2. The cross product of the diagonals gives a
  // normal even when two neighbouring corners coincide.
  const EyePoint a = diagonal(0, 3);
  const EyePoint b = diagonal(1, 2);
  const double nx = a.v * b.w - a.w * b.v;
  const double ny = a.w * b.u - a.u * b.w;
  const double nz = a.u * b.v - a.v * b.u;
  // Half the least area that fixed-point corners can enclose.
  constexpr double kNoArea = 0.5 / kFixedOne / kFixedOne;
  const double largest = std::max({std::abs(nx), std::abs(ny), std::abs(nz)});
  // Written as a negation so that a normal that is not a number also leaves the colour unlit.
  if (!(largest > kNoArea)) return;

  const auto part = [&](double n) { return static_cast<int>(n / largest * 256); };
  const auto [red, green, blue] = LightFactors(lighting, part(nx), part(ny), part(nz));
  // A factor of 64 keeps the value. With 80, 200 becomes 250, and 240 would become 300 but stops
  // at 255.
  const auto lit = [](int value, int factor) { return std::min(value * factor / 64, 255); };
  colour.red = lit(colour.red, red);
  colour.green = lit(colour.green, green);
  colour.blue = lit(colour.blue, blue);
}
