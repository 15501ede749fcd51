#include "portable/runtime/box_rect.h"

#include <algorithm>
#include <utility>

void SetBoxRect(BoxRect& box, int left, int top, int right, int bottom, int ascent, int descent) {
  box = {left,
         top,
         right,
         bottom,
         ascent > 0 ? ascent : box.ascent,
         descent > 0 ? descent : box.descent};
}

void OffsetBoxRect(BoxRect& box, int dx, int dy) {
  box.left += dx;
  box.right += dx;
  box.top += dy;
  box.bottom += dy;
}

void InsetBoxRect(BoxRect& box, int dx, int dy) {
  box = {box.left + dx,   box.top + dy,    box.right - dx,
         box.bottom - dy, box.ascent - dy, box.descent - dy};
}

void UnionBoxRect(BoxRect& out, const BoxRect& a, const BoxRect& b) {
  out = {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
         std::max(a.bottom, b.bottom)};
}

bool IntersectBoxRect(const BoxRect& a, const BoxRect& b, BoxRect& out) {
  SetBoxRect(out, std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
             std::min(a.bottom, b.bottom));
  return !out.empty();
}

bool BoxRectsMeet(const BoxRect& a, const BoxRect& b) {
  BoxRect shared;
  return IntersectBoxRect(a, b, shared);
}

bool BoxRectContainsPoint(const BoxRect& box, BoxPoint point) {
  return box.left <= point.x && point.x < box.right && box.top <= point.y && point.y < box.bottom;
}

void ClampPointToBoxRect(const BoxRect& box, BoxPoint& point) {
  point.x = std::min(box.right, std::max(box.left, point.x));
  point.y = std::min(box.bottom, std::max(box.top, point.y));
}

void MoveBoxRectToBaseline(BoxRect& box, int x, int y) {
  OffsetBoxRect(box, x - box.left, y - box.baseline());
}

void TrimBoxRectByBox(BoxRect& box, const BoxRect& reference, const BoxRect& obstacle) {
  if (obstacle.right < reference.left) box.left = std::max(box.left, obstacle.right);
  if (obstacle.left > reference.left) box.right = std::min(box.right, obstacle.left);
  if (obstacle.bottom < reference.top) box.top = std::max(box.top, obstacle.bottom);
  if (obstacle.top > reference.top) box.bottom = std::min(box.bottom, obstacle.top);
}

int NormalizeAngle(int a, int b) {
  const int sum = a + b;
  if (sum > kHalfTurn) return sum - 2 * kHalfTurn;
  if (sum <= -kHalfTurn) return sum + 2 * kHalfTurn;
  return sum;
}

void RotatePoint(int angle, int& x, int& y) {
  switch (angle) {
    case kQuarterTurn: x = std::exchange(y, -x); break;
    case -kQuarterTurn: y = std::exchange(x, -y); break;
    case kHalfTurn:
    case -kHalfTurn:
      x = -x;
      y = -y;
      break;
  }
}

void RotateBox(int angle, BoxRect& box) {
  RotatePoint(angle, box.left, box.top);
  RotatePoint(angle, box.right, box.bottom);
  if (box.right < box.left) std::swap(box.left, box.right);
  if (box.bottom < box.top) std::swap(box.top, box.bottom);
}
