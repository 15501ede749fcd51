// The outlines of the integral signs and bracket corners that native ports fill, in device units.
#pragma once

#include <vector>

#include "platform/types.h"

// The first point, then two control points and an end for each cubic segment.
using BezierPath = std::vector<platform::Point>;

BezierPath IntegralSignPath(const platform::Rect& box, int strokeWidth, bool straight);
// The ring across `count` signs, of which the first stands in the box.
BezierPath IntegralOverlayPath(const platform::Rect& box, int spacing, int count, int flags,
                               int strokeWidth);
BezierPath BraceCornerPath(const platform::Rect& box, int strokeWidth, int corner, bool horizontal);
