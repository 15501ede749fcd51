// The growing shapes of mathematics. Boxes and the notebook's own formulas are both drawn with
// them, also at text size, so that a bracket looks the same at every height.
#pragma once

#include "portable/runtime/box_rect.h"

class oGraphPort;
struct PortColor;

enum class Shape {
  ParenLeft,
  ParenRight,
  SquareLeft,
  SquareRight,
  BraceLeft,
  BraceRight,
  Bar,
  DoubleBar,
  FloorLeft,
  FloorRight,
  CeilingLeft,
  CeilingRight,
  DoubleSquareLeft,
  DoubleSquareRight,
  Radical,      // a FractionBar goes on from its top right corner
  FractionBar,  // any width, RuleThickness high
  Slash,
  Integral,
  Ring,  // over the box of all the signs of a closed integral
  Sum,
  Product
};

// `textSize` is always the em of the surrounding text in device units.
int RuleThickness(int textSize);
int ShapeWidth(Shape shape, int height, int textSize);
// The box must have the shape's width.
void DrawShape(oGraphPort& port, Shape shape, const BoxRect& box, int textSize,
               const PortColor& colour);
