// A coarse map of what the present 3-D drawing has put into its frame, by which the labels of the
// axes find free paper. In a 2-D graph nothing is noted.
#pragma once

#include <span>

#include "portable/ui/ports/port.h"

void ClearCover();
// The depth is that of `PointDepth`.
void CoverWithCell(std::span<const FinePoint> corners, int depth);
// A line takes room, but hides nothing. One of the grid leaves even the room.
enum class LineCover { Taken, Grid };
void CoverWithLine(FinePoint from, FinePoint to, LineCover cover = LineCover::Taken);

bool IsCovered(const BoxRect& box);
// Whether some of the box is covered or has a line of the grid in it.
bool IsMarked(const BoxRect& box);
// Whether a cell lies over some of the box, and in front of that depth.
bool IsHidden(const BoxRect& box, int depth);
