// The ticks of axes, and the numbers and names that are written beside them.
#pragma once

#include <optional>

#include "graphs/plots/ticks.h"
#include "portable/ui/ports/port.h"

// The children of an axis.
enum { kAxisAt = 1, kAxisRange, kAxisLabel };

struct AxisPoint {
  FinePoint place;
  FinePoint across;  // the greater of its parts is 1
};

// At the present value of the ticks; nothing when that lies off the line or outside the frame.
std::optional<AxisPoint> AxisPointAt(Term axis, TickStepper& ticks);
// How far a tick reaches to each side of its axis.
double TickReach();

// Whether the frame of the 2-D graph in view leaves every number beside its axis.
bool HaveAxisNumbersRoom(Term graph);
// Of all the graph's axes. In a 3-D graph they come last, and keep clear of what has been drawn.
void DrawAxisLabels(Term graph);
