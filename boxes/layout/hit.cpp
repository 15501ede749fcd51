// From points to places in a tree, and back.
#include <algorithm>
#include <cstdint>
#include <limits>
#include <utility>

#include "boxes/layout/arrangement.h"
#include "boxes/layout/characters.h"
#include "boxes/layout/draw.h"
#include "boxes/layout/layout.h"

namespace {

using Line = eDxString::Line;

// An ordinary row is one line.
std::vector<Line> LinesOf(const eExpr& row) {
  if (const auto* paragraph = BoxAs<eDxString>(&row)) return paragraph->lines;
  return {{.end = row.childCount(), .bottom = row.height()}};
}

// Where two lines meet, the place belongs to the later one.
Line LineOfPosition(const eExpr& row, int position) {
  const std::vector<Line> lines = LinesOf(row);
  const int child = LocateStop(row, position).child;
  return *std::ranges::find_if(lines.begin(), lines.end() - 1,
                               [&](const Line& line) { return child < line.end; });
}

// A wrapped line ends before its last blank: the place after it is the next line's start.
ExprRange RangeOfLine(eExpr& row, const Line& line) {
  return {&row, StopsBefore(row, line.first),
          StopsBefore(row, line.end) - (line.end < row.childCount())};
}

int XInLine(const eExpr& row, const Line& line, int position) {
  const auto [index, offset] = LocateStop(row, position);
  if (index >= line.end) {
    const eExpr* last = row.child(line.end - 1);
    return last ? last->at.x + last->width() : line.left;
  }
  const eExpr& box = *row.child(index);
  return box.at.x + (offset > 0 ? WidthOfCharacters(static_cast<const eText&>(box), offset) : 0);
}

BoxRect InRoot(const eExpr& row, BoxRect area) {
  const BoxPoint origin = OriginInRoot(row);
  OffsetBoxRect(area, origin.x, origin.y);
  return area;
}

void RefreshTree(eExpr& box) {
  eExpr* root = &box;
  while (root->parent) root = root->parent;
  RefreshLayout(*root);
}

std::int64_t Outside(int value, int from, int end) {
  return std::max({from - value, value - end + 1, 0});
}

eExpr* NearestSlot(const eExpr& box, BoxPoint p) {
  eExpr* nearest = nullptr;
  std::pair least{true, std::numeric_limits<std::int64_t>::max()};
  for (int i = 0; i < box.childCount(); ++i) {
    eExpr* slot = box.child(i);
    const auto dx = slot->isDxString() ? 0 : Outside(p.x, slot->at.x, slot->at.x + slot->width());
    const auto dy = Outside(p.y, slot->at.y, slot->at.y + slot->height());
    const std::pair distance{!TakesRoom(slot), dx * dx + dy * dy};
    if (distance > least) continue;
    least = distance;
    nearest = slot;
  }
  return nearest;
}

BoxPoint Within(const eExpr& child, BoxPoint p) { return {p.x - child.at.x, p.y - child.at.y}; }

ExprRange HitRow(eExpr& row, BoxPoint p);

ExprRange HitTemplate(const eExpr& box, BoxPoint p) {
  eExpr* slot = NearestSlot(box, p);
  return slot ? HitRow(*slot, Within(*slot, p)) : ExprRange{};
}

ExprRange HitRow(eExpr& row, BoxPoint p) {
  const Line line = std::ranges::min(
      LinesOf(row), {}, [&](const Line& each) { return Outside(p.y, each.top, each.bottom); });
  const ExprRange whole = RangeOfLine(row, line);
  for (int i = line.first, position = whole.from; i < line.end; ++i) {
    const eExpr& box = *row.child(i);
    const BoxPoint q = Within(box, p);
    if (q.x >= box.width() && box.boxClass != BoxClass::Document) {
      position += StopsOfBox(box);
      continue;
    }
    const int edge = box.size / 8;
    const bool inside =
        box.boxClass == BoxClass::Document || (q.x > edge && q.x < box.width() - edge);
    if (inside && box.childCount() > 0) return HitTemplate(box, q);
    const auto* word = BoxAs<eText>(&box);
    position += word ? CharactersLeftOf(*word, q.x) : 2 * q.x >= box.width();
    return CaretAt(row, std::min(position, whole.to));
  }
  return CaretAt(row, whole.to);
}

eExpr* DeepestBox(eExpr& box, BoxPoint p) {
  if (!BoxRectContainsPoint(box.box, p)) return nullptr;
  for (int i = 0; i < box.childCount(); ++i)
    if (eExpr* found = DeepestBox(*box.child(i), Within(*box.child(i), p))) return found;
  return &box;
}

}  // namespace

ExprRange HitTestExpr(eExpr& root, int x, int y) {
  RefreshLayout(root);
  return root.isString() ? HitRow(root, {x, y}) : HitTemplate(root, {x, y});
}

eExpr* BoxAtPoint(eExpr& root, int x, int y) {
  RefreshLayout(root);
  return DeepestBox(root, {x, y});
}

BoxPoint OriginInRoot(const eExpr& box) {
  BoxPoint origin;
  for (const eExpr* each = &box; each->parent; each = each->parent)
    origin = {origin.x + each->at.x, origin.y + each->at.y};
  return origin;
}

BoxRect CaretRect(const ExprRange& range) {
  eExpr& row = *range.box;
  RefreshTree(row);
  const Line line = LineOfPosition(row, range.from);
  int x = XInLine(row, line, range.from);
  // Blanks hang over the margin; the caret stops there.
  const eExpr* before = BoxAtStop(row, range.from - 1);
  if (row.isDxString() && row.setting.wrap > 0 && BoxAs<ePseudo>(before))
    x = std::min(x, row.width() - 1);
  return InRoot(row, {x, line.top, x + 1, line.bottom});
}

std::vector<BoxRect> RangeRects(const ExprRange& range) {
  eExpr& row = *range.box;
  RefreshTree(row);
  std::vector<BoxRect> rects;
  const int leading = row.size / 8;
  int start = 0;
  for (const Line& line : LinesOf(row)) {
    int end = start;
    for (int i = line.first; i < line.end; ++i) end += StopsOfBox(*row.child(i));
    const int from = std::max(range.from, std::exchange(start, end)), to = std::min(range.to, end);
    const bool takesBreak = range.joined && line.end == row.childCount();
    if (from >= to && !takesBreak) continue;
    const bool goesOn = range.joined || range.to > end;
    int right = XInLine(row, line, to) + (takesBreak ? row.size / 4 : 0);
    if (row.setting.wrap > 0 && goesOn) right = std::min(right, row.width());
    rects.push_back(InRoot(
        row, {XInLine(row, line, from), line.top, right, line.bottom + (goesOn ? leading : 0)}));
  }
  return rects;
}

ExprRange LineAround(const ExprRange& caret) {
  RefreshTree(*caret.box);
  return RangeOfLine(*caret.box, LineOfPosition(*caret.box, caret.from));
}
