// The commands that move the caret or change what is selected.
#include <algorithm>

#include "boxes/command_codes.h"
#include "boxes/editor/edit_session.h"
#include "boxes/layout/arrangement.h"
#include "boxes/layout/draw.h"
#include "portable/ui/application.h"

namespace {

constexpr int kBackward = -1, kForward = 1;

// Where the caret comes in when it enters a row in this direction.
ExprPlace Entrance(eExpr& row, int direction) {
  return {&row, direction == kForward ? 0 : StopCount(row)};
}

// The first slot from `index` on, in this direction, that can be seen.
eExpr* ShownSlot(const eExpr& box, int index, int direction) {
  while (box.child(index) && !TakesRoom(box.child(index))) index += direction;
  return box.child(index);
}

ExprPlace OneStopOn(ExprPlace place, int direction) {
  eExpr& row = *place.row;
  if (const eExpr* box = BoxAtStop(row, place.position - (direction == kBackward))) {
    eExpr* slot = ShownSlot(*box, direction == kForward ? 0 : box->childCount() - 1, direction);
    return slot ? Entrance(*slot, direction) : ExprPlace{&row, place.position + direction};
  }
  const eExpr& holder = *row.parent;
  if (eExpr* next = ShownSlot(holder, holder.indexOf(row) + direction, direction))
    return Entrance(*next, direction);
  if (row.isDxString()) return place;
  return direction == kForward ? EndOf(RangeOfBox(holder)) : StartOf(RangeOfBox(holder));
}

// With Shift, the end of the selection that moves.
ExprPlace Edge(const EditSession& session, int direction) {
  if (gShiftDown) return session.focus();
  return direction == kForward ? session.end() : session.start();
}

void GoTo(EditSession& session, ExprPlace place) {
  if (gShiftDown)
    session.extendTo(place);
  else
    session.setCaret(place);
}

// A box that is selected whole has stops inside, at which nothing would change.
void ExtendAcross(EditSession& session, int direction) {
  const std::vector<ExprRange> before(session.ranges().begin(), session.ranges().end());
  ExprPlace from;
  do {
    from = session.focus();
    session.extendTo(OneStopOn(from, direction));
  } while (session.focus() != from && std::ranges::equal(session.ranges(), before));
}

template <int kDirection>
void MoveAcross(EditSession& session) {
  if (gShiftDown) return ExtendAcross(session, kDirection);
  const ExprPlace edge = Edge(session, kDirection);
  session.setCaret(session.hasCaret() ? OneStopOn(edge, kDirection) : edge);
}

// A hit at the very edge of a template would land beside it, not in its other slots.
int KeptInside(const eExpr& row, int x) {
  if (row.isDxString()) return x;
  const eExpr& holder = *row.parent;
  const int left = OriginInRoot(holder).x, edge = holder.size / 8 + 1;
  return std::max(std::min(x, left + holder.width() - edge), left + edge);
}

template <int kDirection>
void MoveUpOrDown(EditSession& session) {
  const ExprPlace from = Edge(session, kDirection);
  const BoxRect caret = CaretRect(CaretAt(*from.row, from.position));
  const int step = kDirection * std::max(session.document->size / 2, 1);
  const int x = KeptInside(*from.row, caret.left);
  ExprPlace to = from;
  for (int y = kDirection == kForward ? caret.bottom : caret.top;
       to == from && y > 0 && y < session.document->height();) {
    y += step;
    to = StartOf(HitTestExpr(*session.document, x, y));
  }
  GoTo(session, to);
}

template <int kDirection>
void MoveToLineEnd(EditSession& session) {
  const auto [row, position] = Edge(session, kDirection);
  const ExprRange line = LineAround(CaretAt(*row, position));
  GoTo(session, kDirection == kForward ? EndOf(line) : StartOf(line));
}

void MoveToEmptySlot(EditSession& session) {
  const eExpr& row = *session.end().row;
  const eExpr& holder = *row.parent;
  for (int i = holder.indexOf(row) + 1; i < holder.childCount(); ++i)
    if (holder.child(i)->childCount() == 0) return session.setCaret({holder.child(i), 0});
  session.setCaret(EndOf(RangeOfBox(holder)));
}

void SelectAll(EditSession& session) {
  const eExpr& document = *session.document;
  session.select(Entrance(*document.child(0), kForward),
                 Entrance(*document.child(document.childCount() - 1), kBackward));
}

void SelectIn(EditSession& session) {
  if (session.hasCaret()) return session.select(WordAround(session.start()));
  const eExpr* box = session.selectedBox();
  if (box && box->childCount() > 0) session.select(WholeRow(*box->child(0)));
}

void SelectOut(EditSession& session) {
  const ExprRange range = session.ranges().front();
  const ExprRange whole = WholeRow(*range.box);
  if (range != whole && !range.joined) return session.select(whole);
  if (range.box->isDxString()) return SelectAll(session);
  session.select(RangeOfBox(*range.box->parent));
}

struct Move {
  int code;
  void (*run)(EditSession&);
};

constexpr Move kMoves[] = {{Command::CaretLeft, MoveAcross<kBackward>},
                           {Command::CaretRight, MoveAcross<kForward>},
                           {Command::CaretUp, MoveUpOrDown<kBackward>},
                           {Command::CaretDown, MoveUpOrDown<kForward>},
                           {Command::CaretHome, MoveToLineEnd<kBackward>},
                           {Command::CaretEnd, MoveToLineEnd<kForward>},
                           {Command::SelectFirst, MoveToLineEnd<kBackward>},
                           {Command::SelectLast, MoveToLineEnd<kForward>},
                           {Command::SelectNext, MoveToEmptySlot},
                           {Command::SelectIn, SelectIn},
                           {Command::SelectOut, SelectOut},
                           {Command::SelectProposition, SelectAll},
                           {Command::SelectExpression, SelectAll}};

}  // namespace

ExprRange WordAround(ExprPlace place) {
  eExpr& row = *place.row;
  const auto isText = [&](int index) { return BoxAs<eText>(row.child(index)) != nullptr; };
  int first = LocateStop(row, place.position).child;
  if (!isText(first) && isText(first - 1)) --first;
  if (!row.child(first)) return CaretAt(row, place.position);

  int end = first + 1;
  if (isText(first)) {
    while (isText(first - 1)) --first;
    while (isText(end)) ++end;
  }
  return {&row, StopsBefore(row, first), StopsBefore(row, end)};
}

bool RunMoveCode(EditSession& session, int code) {
  const Move* move = std::ranges::find(kMoves, code, &Move::code);
  if (move == std::end(kMoves)) return false;
  session.move([&] { move->run(session); });
  return true;
}
