/*
 * Gathers the parts and shapes of a box in provisional coordinates, then moves them so that the
 * box begins at 0, 0. Placements that take room widen one shared extent, which finish turns into
 * offsets and measures. Parts must be laid out before they are placed, and finish comes last,
 * once.
 */
#include "boxes/layout/arrangement.h"

// Needs box.size: with size 24, up 18 and height 24 give ascent 12 and descent 12.
void SetMeasures(eExpr& box, int width, int up, int height) {
  const int ascent = Bounded(up) - box.size / 4;
  box.box = {0, 0, Bounded(width), Bounded(height), ascent, Bounded(height) - ascent};
}

int TrailingCorrection(const eExpr& row) {
  const auto* last = BoxAs<eChar>(row.child(row.childCount() - 1));
  return last ? last->italicCorrection : 0;
}

bool TakesRoom(const eExpr* slot) {
  return slot && (slot->childCount() > 0 || !IsOptionalSlot(*slot));
}

void Arrangement::onBaseline(eExpr* part, int x, int baseline) {
  if (part) withTop(part, x, baseline - part->up());
}

void Arrangement::withBottom(eExpr* part, int x, int bottom) {
  if (part) withTop(part, x, bottom - part->height());
}

void Arrangement::withTop(eExpr* part, int x, int top) {
  if (!part) return;
  part->at = {x, top};
  if (TakesRoom(part)) cover({x, top, x + part->width(), top + part->height()});
}

int Arrangement::addShape(Shape shape, int x, int top, int height) {
  const int right = x + ShapeWidth(shape, height, box_.size);
  addShape(shape, {x, top, right, top + height});
  return right;
}

void Arrangement::addShape(Shape shape, const BoxRect& place) {
  box_.shapes.push_back({shape, place});
  cover(place);
}

void Arrangement::cover(const BoxRect& area) {
  if (extent_)
    UnionBoxRect(*extent_, *extent_, area);
  else
    extent_ = area;
}

// The baseline, y 0 until now, lands at -top: an extent from -18 to 6 gives up 18 and height 24.
void Arrangement::finish() {
  const BoxRect all = extent_.value_or(BoxRect{});
  for (int i = 0; i < box_.childCount(); ++i) {
    box_.child(i)->at.x -= all.left;
    box_.child(i)->at.y -= all.top;
  }
  for (PlacedShape& shape : box_.shapes) OffsetBoxRect(shape.box, -all.left, -all.top);
  SetMeasures(box_, all.width(), -all.top, all.height());
}
