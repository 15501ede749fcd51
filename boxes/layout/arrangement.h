// The tools of the layout functions.
#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "boxes/expr.h"

class oMeasurePort;

// Brackets can double a height at every level, so a hostile tree could overflow any integer.
constexpr int Bounded(int length) { return std::clamp(length, -(1 << 22), 1 << 22); }

// `up` is the way from the top to the baseline.
void SetMeasures(eExpr& box, int width, int up, int height);
// How far the last letter of a row leans out of it.
int TrailingCorrection(const eExpr& row);
// An empty optional slot has a place for the caret, but takes no room.
bool TakesRoom(const eExpr* slot);

// Collects the parts of a box, then makes the box just large enough for them. Until then y counts
// down from the box's baseline, and x from anywhere.
class Arrangement {
 public:
  explicit Arrangement(eExpr& box) : box_(box) {}

  int axis() const { return -(box_.size / 4); }
  int right() const { return extent_ ? extent_->right : 0; }

  // A null part is passed over.
  void onBaseline(eExpr* part, int x, int baseline = 0);
  void withTop(eExpr* part, int x, int top);
  void withBottom(eExpr* part, int x, int bottom);
  // Answers the shape's right edge.
  int addShape(Shape shape, int x, int top, int height);
  void addShape(Shape shape, const BoxRect& place);
  void cover(const BoxRect& area);

  void finish();

 private:
  eExpr& box_;
  std::optional<BoxRect> extent_;
};

// Lays out a box and all in it, unless that is done for this setting.
void LayOutBox(eExpr& box, const LayoutSetting& setting, const oMeasurePort& port);
// For the box's own setting.
void LayOutRow(eExpr& row, const oMeasurePort& port);
void LayOutParagraph(eDxString& paragraph, const oMeasurePort& port);
void LayOutTemplate(eExpr& box, const oMeasurePort& port);
