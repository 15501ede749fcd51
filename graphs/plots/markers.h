// The marks that stand for single points.
#pragma once

#include "portable/ui/ports/port.h"

// The values of the button Marker Type.
enum class MarkerType {
  Octagon = 1,
  Plus,
  Cross,
  Triangle,
  Square,
  Diamond,
  Spot = 17,
  SolidSquare = 21
};

// The size is in units of the port. Less than two give a dot, less than one nothing.
void DrawMarker(FinePoint centre, MarkerType type, double size, const PortColor& colour);
