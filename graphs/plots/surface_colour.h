// The colours of a surface's cells, before any light falls on them.
#pragma once

#include <optional>

#include "engine/terms/term.h"
#include "graphs/plot_point.h"
#include "portable/ui/ports/port_color.h"

// Shares outside 0...1 count as the nearer end.
PortColor BlendColour(double share, const PortColor& from, const PortColor& to);
// Ramps and models are the values of their buttons; an unknown one gives nothing.
std::optional<PortColor> RampColour(double share, int ramp);
std::optional<PortColor> DirectColour(int model, double p, double q, double r);
PortColor HueColour(double angle);
// Black at zero, the pure hue of the phase at magnitude one, and white far out.
PortColor ComplexColour(double re, double im);

class SurfaceColouring {
 public:
  explicit SurfaceColouring(Term surface);

  // For the present values of the surface's parameters.
  void colourSurfacePoint(PlotPoint& point) const;

 private:
  // Nothing for a value that is not finite.
  std::optional<PortColor> colourFrom(const PortColor& before) const;

  Term expression_;
  int mapping_;
  int choice_;  // the ramp or the model
  PortColor first_, second_;
  double low_ = 0, span_ = 1;
};
