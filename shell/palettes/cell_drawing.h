// Draws cells and whole grids on any port: the palette, a toolbar, a dialog, a printed page. `zoom`
// is the number of the port's units in one pixel of a cell's design.
#pragma once

#include "portable/ui/ports/port.h"
#include "shell/palettes/grid.h"

// Makes every face a picture under its id, framed as a button.
void RegisterPaletteImages();

// What the cell shows, on whatever ground is there.
void DrawCellFace(oGraphPort& port, const PaletteCell& cell, const BoxRect& box,
                  double zoom = PaletteZoom());
// On its white ground, with the hairline above it and at its left.
void DrawPaletteCell(oGraphPort& port, const PaletteCell& cell, const BoxRect& box,
                     double zoom = PaletteZoom());
// Fills `GridBox(grid, zoom)`, moved to the corner.
void DrawPaletteGrid(oGraphPort& port, const PaletteGrid& grid, BoxPoint corner = {},
                     double zoom = PaletteZoom());
