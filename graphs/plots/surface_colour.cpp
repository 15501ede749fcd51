/*
 * Computes the colours of surface points. SurfaceColouring reads the plot's settings once, then
 * colourSurfacePoint evaluates the colour expression for each point and passes the result to a
 * blend, a ramp, a complex colour or a colour model. Shares run from 0 to 1 and are clamped on the
 * way to bytes. The expression is evaluated without the point as an argument, so whatever it
 * depends on must be set before the call.
 */
#include "graphs/plots/surface_colour.h"

#include <algorithm>
#include <numbers>

#include "engine/numeric/evaluator.h"
#include "graphs/plots/plot_pens.h"
#include "notebook/plot_settings.h"

namespace {

constexpr int kColourTerm = 4;
enum { kMappingButton = 2, kChoiceButton };
enum Mapping { kSolid = 1, kGradient, kCustom, kComplex = 5, kDirect };
enum Model { kRgb = 1, kCmy, kHls, kHsv, kYiq };

constexpr int kFull = 255;
constexpr PortColor kRamps[][5] = {
    {{0, 0, 0}, {64, 64, 0}, {255, 0, 0}, {255, 255, 0}, {255, 255, 255}},    // Arizona
    {{0, 0, 0}, {0, 0, 255}, {128, 0, 128}, {255, 0, 0}, {255, 255, 255}},    // Louisiana
    {{0, 0, 0}, {0, 0, 255}, {0, 255, 0}, {255, 255, 0}, {255, 255, 255}},    // Oregon
    {{0, 0, 0}, {0, 192, 0}, {240, 240, 0}, {255, 16, 16}, {255, 255, 255}},  // New York
    {{0, 0, 0}, {192, 0, 96}, {255, 0, 0}, {255, 128, 0}, {255, 255, 255}},   // Wyoming
    {{0, 0, 0}, {128, 64, 0}, {96, 96, 96}, {48, 0, 208}, {255, 255, 255}},   // Virginia
    {{64, 0, 128}, {0, 0, 255}, {0, 255, 0}, {255, 255, 0}, {255, 0, 0}},     // Kansas
};
// Red stands at both ends, so that the last sextant also has a colour to blend towards.
constexpr PortColor kHues[] = {{255, 0, 0}, {255, 255, 0}, {0, 255, 0}, {0, 255, 255},
                               {0, 0, 255}, {255, 0, 255}, {255, 0, 0}};

// A NaN fails both comparisons and comes out as 1, so StepOf can cast the result.
double Clamp01(double x) { return x < 0 ? 0 : x <= 1 ? x : 1; }
// One of so many equal steps from 0 to 1.
int StepOf(double share, int steps) { return static_cast<int>(Clamp01(share) * (steps - 0.01)); }
std::uint8_t Byte(double share) { return static_cast<std::uint8_t>(StepOf(share, kFull + 1)); }
PortColor Grey(double share) { return {Byte(share), Byte(share), Byte(share)}; }

// Weight 0 gives the first colour and the full weight the second. Fractions are dropped: 64 of 256
// between 0 and 255 gives 63.
PortColor Mixed(const PortColor& from, const PortColor& to, int weight, int whole) {
  const auto mix = [&](int a, int b) {
    return static_cast<std::uint8_t>((a * (whole - weight) + b * weight) / whole);
  };
  return {mix(from.red, to.red), mix(from.green, to.green), mix(from.blue, to.blue)};
}

}  // namespace

PortColor BlendColour(double share, const PortColor& from, const PortColor& to) {
  return Mixed(from, to, Byte(share), kFull);
}

std::optional<PortColor> RampColour(double share, int ramp) {
  constexpr int kSteps = 256;  // between two colours
  if (ramp < 1 || ramp > std::ssize(kRamps)) return std::nullopt;
  // Steps run from 0 to 1023, so the stretch is at most 3 and from[1] stays within the five
  // colours.
  const int step = StepOf(share, 4 * kSteps);
  const PortColor* from = &kRamps[ramp - 1][step / kSteps];
  const int weight = step % kSteps;
  // The upper half of the weights moves up by one, so that 255 becomes 256 and the end colour is
  // reached exactly. A share of 1 gives the ramp's last colour.
  return Mixed(from[0], from[1], weight + (weight >= kSteps / 2), kSteps);
}

PortColor HueColour(double angle) {
  const double turns = angle / (2 * std::numbers::pi);
  // Whole turns drop out, also for negative angles: minus a quarter turn becomes 0.75, then 4.5
  // sixths, half way from blue to magenta.
  const double sixths = 6 * Clamp01(turns - std::floor(turns));
  // A tiny negative angle can round up to a full turn, which would give sextant 6.
  const int sextant = std::min(static_cast<int>(sixths), 5);
  return BlendColour(sixths - sextant, kHues[sextant], kHues[sextant + 1]);
}

PortColor ComplexColour(double re, double im) {
  const PortColor hue = ComplexPhaseColour(re, im, false);
  const double size = std::hypot(re, im);
  // Zero is black, size 1 the pure hue, and larger sizes fade towards white; size 2 is about half
  // way.
  return size < 1 ? BlendColour(size, kPortBlack, hue) : BlendColour(1 / size, kPortWhite, hue);
}

std::optional<PortColor> DirectColour(int model, double p, double q, double r) {
  switch (model) {
    case kRgb: return PortColor{Byte(p), Byte(q), Byte(r)};
    case kCmy: return PortColor{Byte(1 - p), Byte(1 - q), Byte(1 - r)};
    // The hue is an angle in radians. At q = 0.5 and r = 1 the blend is the pure hue; at q = 0 or
    // 1 only black or white is left.
    case kHls: return BlendColour(std::min(q, 1 - q) * r * 2, Grey(q), HueColour(p));
    case kHsv: return BlendColour(r * q, Grey(r), HueColour(p));
    // These sums can leave the range from 0 to 1; Byte clamps them.
    case kYiq:
      return PortColor{Byte(p + 0.95 * q + 0.62 * r), Byte(p - 0.28 * q - 0.64 * r),
                       Byte(p - 1.1 * q + 1.72 * r)};
    default: return std::nullopt;
  }
}

SurfaceColouring::SurfaceColouring(Term surface)
    : expression_(Child(surface, kColourTerm)),
      mapping_(PlotButtonValue(surface, kMappingButton)),
      choice_(PlotButtonValue(surface, kChoiceButton)),
      first_(ColourOfPlot(surface, 0)),
      second_(ColourOfPlot(surface, 1)) {
  // An equation with a range on its right supplies the limits: 10 to 30 gives low 10 and span 20,
  // so the value 15 has the share 0.25. Otherwise the whole term is the expression.
  if (!Is(expression_, Kind::Equal) || !Is(Child(expression_, 1), Kind::Range)) return;
  low_ = EvaluateToReal(Child(Child(expression_, 1), 0));
  span_ = EvaluateToReal(Child(Child(expression_, 1), 1)) - low_;
  // Comes last, because the limits are read through the equation.
  expression_ = Child(expression_, 0);
}

// No colour means that the value is undefined; an unknown mapping, ramp or model gives back the
// colour from before.
std::optional<PortColor> SurfaceColouring::colourFrom(const PortColor& before) const {
  const auto share = [&](double value) { return (value - low_) / span_; };
  switch (mapping_) {
    case kSolid: return first_;
    case kGradient:
    case kCustom: {
      const double v = share(EvaluateToReal(expression_));
      // Tested after the division, so that a span of zero is caught as well.
      if (!std::isfinite(v)) return std::nullopt;
      return mapping_ == kGradient ? BlendColour(v, first_, second_)
                                   : RampColour(v, choice_).value_or(before);
    }
    case kComplex: {
      const auto [re, im] = EvaluateToComplex(expression_);
      if (!std::isfinite(re) || !std::isfinite(im)) return std::nullopt;
      // The range's limits are not applied to complex values.
      return ComplexColour(re, im);
    }
    case kDirect: {
      Vector3 parts = EvaluateToPoint3(expression_);
      for (double& part : parts)
        if (!std::isfinite(part = share(part))) return std::nullopt;
      return DirectColour(choice_, parts[0], parts[1], parts[2]).value_or(before);
    }
    default: return before;
  }
}

void SurfaceColouring::colourSurfacePoint(PlotPoint& point) const {
  const std::optional<PortColor> colour = colourFrom({point.red, point.green, point.blue});
  // An undefined colour counts as computed too. The old mark is cleared first, and the point's
  // colour bytes stay as they were when no colour results.
  point.flags = (point.flags | PointBit::ColourComputed) & ~PointBit::ColourUndefined;
  if (colour)
    std::tie(point.red, point.green, point.blue) =
        std::tie(colour->red, colour->green, colour->blue);
  else
    point.flags |= PointBit::ColourUndefined;
}
