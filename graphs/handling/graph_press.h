// A press in a graph's frame: its buttons, and the way to the drags.
#pragma once

#include "engine/terms/term.h"

// The point is the notebook's. False outside the frame and on the statement's icon.
bool GraphMouseDown(Term graph, BoxPoint point, bool isDoubleClick);
