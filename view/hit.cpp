#include "view/hit.h"

#include <algorithm>
#include <ranges>

#include "engine/terms/payload.h"
#include "view/layout/leaf_runs.h"
#include "view/layout/metrics.h"
#include "view/layout/sentence.h"
#include "view/layout/statements.h"
#include "view/layout/term_layout.h"
#include "view/typing/entries.h"

namespace {

namespace Help {
enum : int { Leaf = 356, Operation = 357, Button = 359, Icon = 381, Graph2D = 402, Graph3D = 403 };
}

// From here on points and boxes are relative to the term itself.
BoxRect OwnBox(Term term) { return {0, 0, Node(term).box.width(), Node(term).box.height()}; }

// The pointer's description holds for all of its box, so a part with other parts inside gets none.
BoxRect BoxOfPoint(BoxPoint point) { return {point.x, point.y, point.x + 1, point.y + 1}; }

// The later child wins, since an exponent may stand inside the box of its subscripted base.
std::optional<Hit> HitChild(std::span<const Term> children, BoxPoint point) {
  for (const Term child : children | std::views::reverse)
    if (std::optional<Hit> hit = HitTestTerm(child, point)) return hit;
  return std::nullopt;
}

Hit HitLeaf(Term leaf, BoxPoint point) {
  SelectionEntry entry{leaf};
  if (HoldsText(leaf)) entry = CaretIn(leaf, CaretPositionAt(leaf, point.x));
  if (Is(leaf, Kind::Wildcard))
    entry.code = 2 * point.x < Node(leaf).box.width() ? kCaretBefore : kCaretAfter;
  return {entry, HitPart::Term, {CursorKind::IBeam, Help::Leaf, OwnBox(leaf)}};
}

Hit HitOperation(Term term, BoxPoint point) {
  if (std::optional<Hit> hit = HitChild(Children(term), point)) return *hit;
  SelectionEntry entry{term};
  if (IsNaryTerm(term) && ChildCount(term) > 0 && !HasFlag(term, TermFlag::Collapsed)) {
    const Term first = Child(term, 0);
    const Term last = LastChild(term);
    if (first && point.x < Node(first).box.left) entry.code = kCaretBefore;
    if (last && point.x >= Node(last).box.right) entry.code = kCaretAfter;
  }
  return {entry, HitPart::Term, {CursorKind::Arrow, Help::Operation, BoxOfPoint(point)}};
}

Hit HitForeign(Term statement, BoxPoint point) {
  Hit hit{{statement}, HitPart::Foreign, {CursorKind::Arrow, 0, BoxOfPoint(point)}};
  if (Is(statement, Kind::Graph2D)) hit.description.helpId = Help::Graph2D;
  if (Is(statement, Kind::Graph3D)) hit.description.helpId = Help::Graph3D;
  HandlersOf(statement)->describe(statement, point, hit.description);
  return hit;
}

BoxRect IconBox(Term statement) {
  if (Is(statement, Kind::MainTheory)) return {};
  if (Is(statement, Kind::PageBreak)) return OwnBox(statement);
  const int top = Node(statement).box.ascent - gIconSize / 2;
  return {0, top, gIconSize, top + gIconSize};
}

std::optional<Hit> HitStatement(Term statement, BoxPoint point) {
  if (HasSentence(statement)) {
    StatementSentence sentence(statement);
    if (const MenuButton* button = sentence.buttonAt(point))
      return Hit{{statement}, HitPart::Button, {CursorKind::Arrow, Help::Button, button->box}};
  }
  if (const BoxRect icon = IconBox(statement); BoxRectContainsPoint(icon, point))
    return Hit{{statement}, HitPart::Icon, {CursorKind::Arrow, Help::Icon, icon}};

  const bool isBodyOnly = IsTheoryTerm(statement) && !IsGraphTerm(statement);
  const std::span<const Term> children =
      isBodyOnly ? StatementsBetween(statement, point.y, point.y) : Children(statement);
  if (std::optional<Hit> hit = HitChild(children, point)) return hit;

  if (HandlersOf(statement)) return HitForeign(statement, point);
  if (Is(statement, Kind::Comment) && point.x >= gIconSize) {
    BoxRect text = OwnBox(statement);
    text.left = gIconSize;
    return Hit{{statement}, HitPart::CommentText, {CursorKind::IBeam, Help::Leaf, text}};
  }
  return std::nullopt;
}

// The index of the child of `outer` that holds the term.
int BranchOf(Term outer, Term term) {
  while (Parent(term) != outer) term = Parent(term);
  return IndexInParent(term);
}

SelectionEntry Join(const SelectionEntry& a, const SelectionEntry& b) {
  if (a == b) return a;
  if (a.term == b.term && HoldsText(a.term))
    return {a.term, RangeCode(EntryRange(a).first, EntryRange(b).first)};
  Term outer = a.term;
  while (!Encloses(outer, b.term)) outer = Parent(outer);
  if (outer == a.term || outer == b.term) return {outer};

  const auto [first, last] = std::minmax({BranchOf(outer, a.term), BranchOf(outer, b.term)});
  if (IsNaryTerm(outer)) return Simplified({outer, RangeCode(first, last + 1)});
  if (!Is(outer, Kind::Matrix)) return {outer};
  const int columns = GetMatrixDims(outer).columns;
  const auto [left, right] = std::minmax({first % columns, last % columns});
  const MatrixBlock block{left, first / columns, right + 1, last / columns + 1};
  return Simplified({outer, MatrixBlockCode(outer, block)});
}

}  // namespace

std::optional<Hit> HitTestTerm(Term term, BoxPoint point) {
  if (!IsPlaced(term) || !BoxRectContainsPoint(Node(term).box, point)) return std::nullopt;
  const BoxRect box = Node(term).box;
  const BoxPoint inside{point.x - box.left, point.y - box.top};
  std::optional<Hit> hit = IsStatementTerm(term) ? HitStatement(term, inside)
                           : IsAtomTerm(term)    ? HitLeaf(term, inside)
                                                 : HitOperation(term, inside);
  if (hit) OffsetBoxRect(hit->description.box, box.left, box.top);
  return hit;
}

std::optional<Hit> HitTestTerm(Term term, BoxPoint point, BoxPoint pressed) {
  std::optional<Hit> hit = HitTestTerm(term, point);
  const std::optional<Hit> start = HitTestTerm(term, pressed);
  if (!hit || !start) return hit;
  if (EnclosingStatement(hit->entry.term) != EnclosingStatement(start->entry.term))
    return std::nullopt;
  hit->entry = Join(hit->entry, start->entry);
  return hit;
}
