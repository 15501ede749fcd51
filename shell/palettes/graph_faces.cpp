// Faint axes, and the plot in the accent.
#include <cmath>
#include <numbers>

#include "boxes/command_codes.h"
#include "shell/palettes/face_art.h"

namespace {

using namespace sketch;
using std::cos;
using std::sin;
using std::numbers::pi;

// Serves for inner lines and for parts that lie behind, which leaves the accent to the outline.
constexpr PortColor kMesh{139, 168, 213};

void Axes(Sketch& s) { s.rule({{5.5, 5.5}, {5.5, 19.5}, {19.5, 19.5}}, kFaint); }

void Cross(Sketch& s) {
  s.rule({{4.5, kMid}, {20.5, kMid}}, kFaint);
  s.rule({{kMid, 4.5}, {kMid, 20.5}}, kFaint);
}

void AxesOfSpace(Sketch& s) {
  s.rule({{9.5, 4.5}, {9.5, 15.5}, {20.5, 15.5}}, kFaint);
  s.line({{9.5, 15.5}, {4.5, 20.5}}, kFaint, kCurve);
}

// What goes into a graph that exists has a plus sign.
template <void (*kPlot)(Sketch&)>
void Added(Sketch& s) {
  // The plot has to come first, because the paper disc then clears a hole of radius 3.9 in it. The
  // two bars of five pixels cross in the middle of that hole.
  kPlot(s);
  s.dots({{19.5, 5.5}}, kPaper, 3.9);
  s.bar(17, 5, 5, 1);
  s.bar(19, 3, 1, 5);
}

void Curve(Sketch& s) {
  Axes(s);
  // One full sine wave from x = 7.5 to 19.5. y grows downwards, so subtracting the sine makes the
  // curve rise first, to 7.4 at t = 1/4, and then sink to 16.6 at t = 3/4.
  s.line(Plot(0, 1,
              [](double t) {
                return Spot{7.5 + 12 * t, 12 - 4.6 * sin(2 * pi * t)};
              }),
         kAccent);
}

void Scatter(Sketch& s) {
  Axes(s);
  s.dots({{8.5, 16.5}, {10.5, 11.5}, {14.5, 14.5}, {14.5, 7.5}, {18.5, 10.5}});
}

void Field(Sketch& s) {
  Axes(s);
  s.arrow({{8, 13}, {14.5, 5.5}});
  s.arrow({{11.5, 17}, {20, 11}});
}

void Parametric(Sketch& s) {
  // x depends on t squared only, so t and -t lie one above the other. The curve crosses itself
  // where t * t = 1.15, at about (14.5, 11.6), and ends near x = 19.2.
  const auto loop = [](double t) {
    return Spot{8.3 + 5.4 * t * t, 11.6 + 7 * t * (t * t - 1.15) / (1 + .45 * t * t)};
  };
  Axes(s);
  s.line(Plot(-1.42, 1.42, loop), kAccent);
}

void Implicit(Sketch& s) {
  constexpr double kTilt = 38 * pi / 180;
  // The minus before u * sin(kTilt) makes the long axis climb to the right, as y grows downwards:
  // t = 0 gives about (18.3, 7.9).
  const auto ellipse = [](double t) {
    const double u = 7.4 * cos(t), v = 4 * sin(t);
    return Spot{kMid + u * cos(kTilt) + v * sin(kTilt), kMid - u * sin(kTilt) + v * cos(kTilt)};
  };
  Cross(s);
  s.line(Plot(0, 2 * pi, ellipse), kAccent);
}

void Polar(Sketch& s) {
  // The radius 7.6 * sin(2t) is negative for half of the turn, which puts those petals on the
  // opposite side. All four petals therefore need the whole range up to 2 * pi.
  const auto rose = [](double t) {
    return Spot{kMid + 7.6 * sin(2 * t) * cos(t), kMid + 7.6 * sin(2 * t) * sin(t)};
  };
  s.oval({kMid, kMid}, 8, 8, kFaint);
  s.line(Plot(0, 2 * pi, rose), kAccent, kSlanted);
}

void PolarScatter(Sketch& s) {
  s.oval({kMid, kMid}, 8, 8, kFaint);
  Cross(s);
  s.dots({{15.5, 10.5}, {9.5, 7.5}, {7.5, 15.5}, {17.5, 17.5}});
}

void Contour(Sketch& s) {
  for (const int level : {0, 1}) {
    const auto ring = [level](double t) {
      // Level 0 has a mean radius of 7.4 and level 1 one of 4. The sine of 3t gives each ring
      // three gentle bulges, of 8 and 6 percent, so that it does not look like a circle.
      const double r = (7.4 - 3.4 * level) * (1 + (.08 - .02 * level) * sin(3 * t + .6));
      return Spot{kMid + .6 * level + r * cos(t), 12.8 - .5 * level + .94 * r * sin(t)};
    };
    s.line(Plot(0, 2 * pi, ring), kAccent);
  }
  s.dots({{13.4, 12.2}}, kAccent, 1.1);
}

void Tag(Sketch& s) {
  Axes(s);
  s.set({In(kAccent, Upright(u"T", 14))}, 12, 17);
}

void Surface(Sketch& s) {
  // Maps u and v, each from -1 to 1, onto a slanted sheet; the sine term bends it along u.
  const auto at = [](double u, double v) {
    return Spot{kMid + 5.8 * u + 2.4 * v, kMid - 4.4 * v + .6 * u + 1.9 * sin(2.7 * u)};
  };
  const auto along = [&](double v, double way) {
    return Plot(-way, way, [&](double u) { return at(u, v); });
  };
  // The second edge runs backwards, so that the two join into one ring. With both in the same
  // direction the outline would cross itself.
  const Spots rim = along(-1, 1) + along(1, -1);
  // Fill, mesh, outline: in this order the accent covers the ends of the mesh lines.
  s.fill(rim, kTint);
  for (const double u : {-.34, .34}) s.rule({at(u, -1), at(u, 1)}, kMesh);
  s.rule(along(0, 1), kMesh);
  s.shape(rim, kAccent, kNone, kCurve);
}

void Cylinder(Sketch& s) {
  const Spots side = Spots{{6.5, 7.5}} + Arc({kMid, 17.5}, 6, 2.4, 180, 360) + Spots{{18.5, 7.5}};
  s.fill(side, kTint);
  s.line(side, kAccent);
  // Comes last and is filled with paper, so that it covers the tint and shows the lid as a
  // separate face.
  s.oval({kMid, 7.5}, 6, 2.4, kAccent, kPaper);
}

void Sphere(Sketch& s) {
  s.dots({{kMid, kMid}}, kTint, 7.5);
  s.oval({kMid, kMid}, 3.2, 7.5, kMesh);
  s.rule(Arc({kMid, kMid}, 7.5, 2.6, 180, 360), kMesh);
  s.oval({kMid, kMid}, 7.5, 7.5, kAccent);
}

void SpaceCurve(Sketch& s) {
  const auto coil = [](double t) {
    return Spot{kMid - 6.3 * cos(t * pi), 18.6 - 2.6 * t + 2.3 * sin(t * pi)};
  };
  // Odd half turns have a negative sine, lie higher and count as behind. They are drawn first, so
  // that the accent of the front turns covers the joints.
  for (const int behind : {1, 3}) s.line(Plot(behind, behind + 1, coil), kMesh, kCurve);
  for (const int inFront : {0, 2, 4}) s.line(Plot(inFront, inFront + 1, coil), kAccent);
}

void SpaceScatter(Sketch& s) {
  AxesOfSpace(s);
  s.dots({{5.5, 11.5}, {13.5, 7.5}, {14.5, 12.5}, {18.5, 9.5}, {13.5, 19.5}});
}

void SpaceField(Sketch& s) {
  AxesOfSpace(s);
  s.arrow({{9.5, 15.5}, {15.5, 4.5}});
  s.arrow({{9.5, 15.5}, {20.5, 9.5}});
}

void TickedAxes(Sketch& s) {
  s.rule({{6.5, 5.5}, {6.5, 18.5}, {19.5, 18.5}}, kAccent);
  // Ticks stand every four pixels from the corner, at rows 14, 10 and 6 and at columns 10, 14 and
  // 18.
  for (const int step : {4, 8, 12}) {
    s.bar(4, 18 - step, 2, 1, kAccent);
    s.bar(6 + step, 19, 1, 2, kAccent);
  }
}

void GridLines(Sketch& s) {
  // Each line runs two pixels past the outermost lines that it crosses.
  for (const int step : {0, 4, 8}) {
    s.rule({{7.5 + step, 7.5}, {7.5 + step, 19.5}}, kAccent);
    s.rule({{5.5, 9.5 + step}, {17.5, 9.5 + step}}, kAccent);
  }
}

void Play(Sketch& s) {
  Axes(s);
  s.shape({{10.5, 6.5}, {18.5, 11.5}, {10.5, 16.5}}, kAccent, kTint, kCurve);
}

// The same plot function serves a new graph as it is and an existing one through Added. The plot
// is a template argument, so that the result is still a plain function pointer.
constexpr Face kFaces[] = {
    {Command::GraphCurve, Curve},
    {Command::GraphScatter, Scatter},
    {Command::GraphVectorField, Field},
    {Command::GraphParametric, Parametric},
    {Command::GraphImplicit, Implicit},
    {Command::GraphPolar, Polar},
    {Command::GraphScatterPolar, PolarScatter},
    {Command::GraphContour, Contour},
    {Command::GraphSurface, Surface},
    {Command::GraphCylindrical, Cylinder},
    {Command::GraphSpherical, Sphere},
    {Command::GraphSpaceCurve, SpaceCurve},
    {Command::GraphScatter3D, SpaceScatter},
    {Command::GraphVectorField3D, SpaceField},
    {Command::StartAnimating, Play},
    {Command::AddTitle, Added<Tag>},
    {Command::AddAxes, Added<TickedAxes>},
    {Command::AddGrid, Added<GridLines>},
    {Command::AddCurve, Added<Curve>},
    {Command::AddSurface, Added<Surface>},
    {Command::AddContour, Added<Contour>},
    {Command::AddImplicit, Added<Implicit>},
    {Command::AddScatter, Added<Scatter>},
    {Command::AddVectorField, Added<Field>},
};

}  // namespace

std::span<const Face> GraphFaces() { return kFaces; }
