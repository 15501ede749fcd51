// The one rectangle of the program, which carries a baseline, and quarter turns of it.
#pragma once

struct BoxPoint {
  int x = 0;
  int y = 0;

  bool operator==(const BoxPoint&) const = default;
};

// Right and bottom are exclusive; the baseline lies at top + ascent.
struct BoxRect {
  int left = 0;
  int top = 0;
  int right = 0;
  int bottom = 0;
  int ascent = 0;
  int descent = 0;

  int width() const { return right - left; }
  int height() const { return bottom - top; }
  int baseline() const { return top + ascent; }
  bool empty() const { return right <= left || bottom <= top; }
  bool operator==(const BoxRect&) const = default;
};

// An ascent or descent that is not positive leaves the stored one.
void SetBoxRect(BoxRect& box, int left, int top, int right, int bottom, int ascent = 0,
                int descent = 0);
void OffsetBoxRect(BoxRect& box, int dx, int dy);
// The baseline stays where it is.
void InsetBoxRect(BoxRect& box, int dx, int dy);
// Empty boxes count like any other; the result has no baseline.
void UnionBoxRect(BoxRect& out, const BoxRect& a, const BoxRect& b);
// Whether anything is left. `out` keeps its ascent and descent and may be `a` or `b`.
bool IntersectBoxRect(const BoxRect& a, const BoxRect& b, BoxRect& out);
bool BoxRectsMeet(const BoxRect& a, const BoxRect& b);
bool BoxRectContainsPoint(const BoxRect& box, BoxPoint point);
// The clamp reaches the right and bottom edges.
void ClampPointToBoxRect(const BoxRect& box, BoxPoint& point);  // not called yet
void MoveBoxRectToBaseline(BoxRect& box, int x, int y);
// Cuts off the side of the box on which the obstacle lies, seen from the reference's top left.
// Not called yet.
void TrimBoxRectByBox(BoxRect& box, const BoxRect& reference, const BoxRect& obstacle);

// Angles are hundredths of a degree, counter-clockwise on the screen.
inline constexpr int kQuarterTurn = 9000;
inline constexpr int kHalfTurn = 2 * kQuarterTurn;

// The sum, brought above minus a half turn and up to a half turn.
int NormalizeAngle(int a, int b);
// An angle that is no normalised quarter or half turn changes nothing.
void RotatePoint(int angle, int& x, int& y);
void RotateBox(int angle, BoxRect& box);
