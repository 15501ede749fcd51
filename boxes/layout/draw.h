// Drawing a tree of boxes, and finding places in it.
#pragma once

#include <vector>

#include "boxes/expr.h"
#include "boxes/stops.h"

class oGraphPort;

// Set around a drawing: no aids for editing are shown.
extern bool gDrawingForExport;
// Set around a drawing: empty slots are filled squares.
extern bool gPaletteDrawing;

// With the top left corner at (x, y). The background is the caller's to fill. When the clip is a
// page, its lines are drawn whole, the dots of an Ü as well, and nothing of the others.
void DrawExprAt(eExpr& box, oGraphPort& port, bool showInvisibles, int x, int y,
                bool isPage = false);

// The brackets, bars and signs that belong to the box itself.
void DrawShapesOf(const eExpr& box, oGraphPort& port, BoxPoint origin, const PortColor& colour);

// Coordinates are the root's in all of the following.

// The caret nearest to the point; its box is null when the root holds no row.
ExprRange HitTestExpr(eExpr& root, int x, int y);
// The deepest box at the point, or null.
eExpr* BoxAtPoint(eExpr& root, int x, int y);
BoxPoint OriginInRoot(const eExpr& box);
// One unit wide at the range's start, as high as its line.
BoxRect CaretRect(const ExprRange& range);
// What a selected range covers, line by line.
std::vector<BoxRect> RangeRects(const ExprRange& range);
// The places at both ends of the line on which a caret stands.
ExprRange LineAround(const ExprRange& caret);
