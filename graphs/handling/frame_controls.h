// The controls in a graph's frame: where they are, how they look, and what the pointer says there.
// All of it is about the frame of `gGraphView`.
#pragma once

#include "engine/terms/term.h"
#include "portable/ui/cursor.h"

class oGraphPort;
class oNativePort;

// The first four are the buttons, from the top. Where two overlap, the earlier one is hit.
enum class GraphControl {
  Knife,
  Zoom,
  Resolution,
  Details,
  Size,
  Strip,  // the ground of the buttons
  Orientation,
  Icon,
  Picture,
};

// Empty for a control that the graph lacks: a low frame has no room for buttons.
BoxRect GraphControlBox(GraphControl control);
// The upper half of that button for 1, the lower for -1.
BoxRect ResolutionHalfBox(int direction);
// For a point within the frame.
GraphControl GraphControlAt(BoxPoint point);

// Into `gDrawPort`; all but the statement's icon.
void DrawGraphButtons(Term graph);
// The face of the knife, the rocket or the details button as a picture of its own.
void DrawGraphTool(GraphControl tool, oGraphPort& port);
// Into `gDrawPort`: the sign that a frame of an animation is under way.
void DrawHourglass(const BoxRect& box);
// Marks the buttons that are on, for faces that do not show it themselves. Ours do, so
// it is not called yet.
void InvertActiveGraphButtons(Term graph, oNativePort& view);

// The point and the answer's box are relative to the statement.
void DescribeGraphPartAt(Term graph, BoxPoint point, PointDescription& description);
