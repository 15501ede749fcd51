// A palette is a grid of units, each with a command code. Neighbours with the same code make one
// button; most buttons are one column wide and three rows high, and so square.
#pragma once

#include <optional>
#include <vector>

#include "portable/runtime/box_rect.h"

struct PaletteCell {
  int code = 0;
  int image = 0;  // 0 when the code alone says how it looks
};

struct GridUnit {
  int row = 0;
  int column = 0;

  bool operator==(const GridUnit&) const = default;
};

struct PaletteGrid {
  int rows = 0;
  int columns = 0;
  // Of a sub-palette: the unit that comes to lie on the cell that opens it.
  std::optional<GridUnit> anchor;
  std::vector<PaletteCell> cells;  // row by row

  bool contains(GridUnit unit) const {
    return unit.row >= 0 && unit.row < rows && unit.column >= 0 && unit.column < columns;
  }
  PaletteCell& at(GridUnit unit) { return cells[unit.row * columns + unit.column]; }
  const PaletteCell& at(GridUnit unit) const { return cells[unit.row * columns + unit.column]; }
};

PaletteGrid NewPaletteGrid(int rows, int columns);
// Units beyond the new size are dropped, new ones are empty.
PaletteGrid CopyPaletteGrid(const PaletteGrid& source, int rows, int columns);
void AssignGridImages(PaletteGrid& grid);

// The units of one button.
struct GridSpan {
  GridUnit first;
  int rows = 0;
  int columns = 0;

  bool operator==(const GridSpan&) const = default;
};
GridSpan CellSpan(const PaletteGrid& grid, GridUnit unit);
// All of them, by their top left units in the order of reading.
std::vector<GridSpan> ButtonsOf(const PaletteGrid& grid);

// Faces are designed for these measures, in pixels.
inline constexpr int kCellSide = 24;
inline constexpr int kRowsOfCell = 3;
inline constexpr int kRowHeight = kCellSide / kRowsOfCell;

// 0 to 3, each larger than the last; read when the palette opens.
inline int gPaletteSize = 0;
double PaletteZoom();

// A box's top row and left column of pixels are the hairline between buttons.
BoxRect SpanBox(const GridSpan& span, double zoom = PaletteZoom());
BoxRect CellBox(const PaletteGrid& grid, GridUnit unit, double zoom = PaletteZoom());
// With the line that closes it at the right and below.
BoxRect GridBox(const PaletteGrid& grid, double zoom = PaletteZoom());

struct CellHit {
  BoxRect box;   // of the button, or of the half of a keypad key
  int code = 0;  // 0 where nothing can be pressed: a label, an empty unit, the anchor
};
// Nothing outside the grid, whose top left corner is at `corner`.
std::optional<CellHit> HitTestCell(BoxPoint point, const PaletteGrid& grid, BoxPoint corner = {});
