// Gives every box its size and place for one port scale. Heights follow from the em alone, never
// from the ink of letters, so that lines stay even and a formula does not jump while it is typed.
#pragma once

#include "boxes/expr.h"

class oMeasurePort;

struct ExprDrawOptions {
  bool showInvisibles = false;
  bool doubleSize = false;
  bool rulerMode = false;
};

void SetExprDrawOptions(const ExprDrawOptions& options);
ExprDrawOptions GetExprDrawOptions();

// Null stands for the screen.
extern oMeasurePort* gExprMeasurePort;

// For gExprMeasurePort, unless the box is already laid out for its scale.
void LayoutExpr(eExpr& box);
void RelayoutExpr(eExpr& box, oMeasurePort& port);
// Turns the text into its document first. The width is in points, 0 for no wrapping; open
// attributes fall back to `style`, or to the default style. Only what has changed is done again.
void LayoutComment(ExprPtr& text, oMeasurePort& port, int width, const ExprStyle* style = nullptr);
// Catches up with edits, in the setting of the last layout.
void RefreshLayout(eExpr& root);

// The whole device units in a length of so many points.
int UnitsInPoints(int points, int scale);

inline constexpr int kDefaultTabSpacing = 36;  // points
