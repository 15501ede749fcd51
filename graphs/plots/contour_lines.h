// Where the lines of whole levels run through a grid of heights.
#pragma once

#include <cstdint>
#include <vector>

#include "graphs/plots/sample_buffer.h"
#include "portable/ui/ports/port.h"

// A point's height counts levels, and is kept where an arrow has its tip. NaN is a missing one.
float HeightOf(const PlotPoint& point);
void SetHeight(PlotPoint& point, double height);

// Where the heights leap from a point to its neighbour, no line runs between the two. At a step all
// lines between the two heights do, at that share of the way.
enum class Neighbour { Right, Below };
void SetLeap(PlotPoint& point, Neighbour towards);
void SetStep(PlotPoint& point, Neighbour towards, double share);
bool HasLeap(const PlotPoint& point, Neighbour towards);

struct ContourEnd {
  FinePoint place;
  std::uint64_t key;  // the same in both cells that share the edge
};
struct ContourPiece {
  int level;
  ContourEnd from, to;
};

// Appends the pieces of the cell whose first corner has that index. With one corner missing the
// cell is a triangle.
void TraceContourCell(const SurfaceGrid& grid, int cell, std::vector<ContourPiece>& pieces);

// Joins pieces into lines, rounded off but for their true corners.
std::vector<std::vector<FinePoint>> JoinContourPieces(const std::vector<ContourPiece>& pieces);
