#include "view/hit.h"

#include <algorithm>
#include <cstdlib>

#include "engine/numeric/range.h"
#include "engine/terms/payload.h"
#include "notebook/tree.h"
#include "view/highlight.h"
#include "view/layout/leaf_runs.h"
#include "view/layout/metrics.h"
#include "view/layout/notation.h"
#include "view/layout/sentence.h"
#include "view/layout/statements.h"
#include "view/layout/term_layout.h"
#include "view/typing/entries.h"
#include "view/typing/lines.h"
#include "view/typing/select.h"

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
  for (auto child = children.rbegin(); child != children.rend(); ++child)
    if (std::optional<Hit> hit = HitTestTerm(*child, point)) return hit;
  return std::nullopt;
}

Hit HitLeaf(Term leaf, BoxPoint point) {
  SelectionEntry entry{leaf};
  if (HoldsText(leaf)) entry = CaretIn(leaf, CaretPositionAt(leaf, point.x));
  if (Is(leaf, Kind::Wildcard))
    entry.code = 2 * point.x < Node(leaf).box.width() ? kCaretBefore : kCaretAfter;
  return {entry, HitPart::Term, {CursorKind::IBeam, Help::Leaf, OwnBox(leaf)}};
}

Hit HitCaret(const SelectionEntry& caret, HitPart part, BoxPoint point) {
  return {caret, part, {CursorKind::IBeam, Help::Leaf, BoxOfPoint(point)}};
}

// How far the blank beside an operand reaches into the gap to the next; the sign lies between.
int BlankBetween(Term left, Term right) {
  const int gap = Node(right).box.left - Node(left).box.right;
  const Term term = Parent(left);
  const bool hasSign = Is(term, Kind::Sum)       ? !Is(right, Kind::Negation)
                       : Is(term, Kind::Product) ? FactorGap(left, right) == Gap::Dot
                                                 : true;
  return hasSign ? std::max(1, gap / 4) : (gap + 1) / 2;
}

// In a line only the sign itself stands for its operation. What lies beside, above or below an
// operand belongs to that.
std::optional<Hit> HitAroundOperand(Term term, BoxPoint point) {
  Term left = nullptr;
  for (const Term operand : Children(term)) {
    const BoxRect& box = Node(operand).box;
    if (point.x >= box.right) {
      left = operand;
    } else if (point.x >= box.left) {
      return HitTestTerm(operand, {point.x, std::clamp(point.y, box.top, box.bottom - 1)});
    } else if (!left) {
      return std::nullopt;
    } else {
      const int blank = BlankBetween(left, operand);
      if (point.x < Node(left).box.right + blank)
        return HitCaret(LastStop(left), HitPart::Term, point);
      if (point.x >= box.left - blank) return HitCaret(FirstStop(operand), HitPart::Term, point);
      return std::nullopt;
    }
  }
  return std::nullopt;
}

// The blank beside the shorter part of a fraction belongs to that part, and the bar to the
// fraction.
std::optional<Hit> HitBesidePart(Term fraction, BoxPoint point) {
  for (const Term part : Children(fraction)) {
    const BoxRect& box = Node(part).box;
    if (point.y >= box.top && point.y < box.bottom)
      return HitCaret(point.x < box.left ? FirstStop(part) : LastStop(part), HitPart::Term, point);
  }
  return std::nullopt;
}

Hit HitOperation(Term term, BoxPoint point) {
  if (std::optional<Hit> hit = HitChild(Children(term), point)) return *hit;
  if (Is(term, Kind::Quotient))
    if (std::optional<Hit> hit = HitBesidePart(term, point)) return *hit;
  if (IsLineOperation(term))
    if (std::optional<Hit> hit = HitAroundOperand(term, point)) return *hit;
  SelectionEntry entry{term};
  if (IsNaryTerm(term) && ChildCount(term) > 0 && !HasFlag(term, TermFlag::Collapsed)) {
    const Term first = Child(term, 0);
    const Term last = LastChild(term);
    if (first && point.x < Node(first).box.left) entry.code = kCaretBefore;
    if (last && point.x >= Node(last).box.right) entry.code = kCaretAfter;
    // Behind the 3 of x + 3, the number goes on.
    if (IsLineOperation(term) && IsCaretCode(entry.code))
      return HitCaret(entry.code == kCaretBefore ? FirstStop(term) : LastStop(term), HitPart::Term,
                      point);
  }
  // In a graph's details, the sign of t = -3...3 stands for the range, as it does in those of axes.
  const Term statement = EnclosingStatement(term);
  const bool isDetail = IsGraphTerm(statement) || (statement && IsGraphTerm(Parent(statement)));
  if (isDetail && IsRangeEquation(term)) entry = {Child(term, 1)};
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

// The blank around a formula among the words of a sentence.
std::optional<Hit> HitBesideInSentence(std::span<const Term> children, BoxPoint point) {
  const int reach = gTextSize / 3;
  for (const Term formula : children) {
    if (!IsPlaced(formula) || IsStatementTerm(formula)) continue;
    const BoxRect& box = Node(formula).box;
    if (point.y < box.top || point.y >= box.bottom || point.x < box.left - reach ||
        point.x >= box.right + reach)
      continue;
    return HitCaret(point.x < box.left ? FirstStop(formula) : LastStop(formula), HitPart::Beside,
                    point);
  }
  return std::nullopt;
}

// In a graph's details the words, too, belong to a formula: the nearest of their line.
Term NearestInLine(std::span<const Term> children, BoxPoint point) {
  Term nearest = nullptr;
  int least = 0;
  for (const Term formula : children) {
    if (!IsPlaced(formula) || IsStatementTerm(formula)) continue;
    const BoxRect& box = Node(formula).box;
    const int distance = std::max(box.left - point.x, point.x - box.right);
    if (point.y < box.top || point.y >= box.bottom || (nearest && distance >= least)) continue;
    nearest = formula;
    least = distance;
  }
  return nearest;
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
  if (std::optional<Hit> hit = HitBesideInSentence(children, point)) return hit;

  const bool isDetail = IsGraphTerm(statement) || IsGraphTerm(Parent(statement));
  const Term nearest = isDetail ? NearestInLine(children, point) : nullptr;
  if (HandlersOf(statement)) {
    const Hit hit = HitForeign(statement, point);
    if (!nearest) return hit;
    return Hit{{nearest}, HitPart::Term, hit.description};
  }
  if (nearest)
    return Hit{{nearest}, HitPart::Term, {CursorKind::Arrow, Help::Operation, BoxOfPoint(point)}};
  if (Is(statement, Kind::Picture))
    return Hit{{statement}, HitPart::Icon, {CursorKind::Arrow, Help::Icon, OwnBox(statement)}};
  if (Is(statement, Kind::Comment) && point.x >= gIconSize) {
    BoxRect text = OwnBox(statement);
    text.left = gIconSize;
    return Hit{{statement}, HitPart::CommentText, {CursorKind::IBeam, Help::Leaf, text}};
  }
  return std::nullopt;
}

// ---- From here on points are the notebook's.

// The innermost statement at that height, which a graph is also for its details; or null.
Term StatementAtHeight(Term container, int y) {
  const int inside = y - Node(container).box.top;
  for (const Term statement : StatementsBetween(container, inside, inside)) {
    const BoxRect& box = Node(statement).box;
    if (!IsPlaced(statement) || inside < box.top || inside >= box.bottom) continue;
    const Term inner =
        Is(statement, Kind::CaseTheory) ? StatementAtHeight(statement, inside) : nullptr;
    return inner ? inner : statement;
  }
  return nullptr;
}

std::optional<Hit> HitBeside(Term root, BoxPoint point) {
  const Term statement = StatementAtHeight(root, point.y);
  const Term formula =
      statement && IsAssumptionOrConclusion(statement) ? StatementBody(statement) : nullptr;
  const std::optional<BoxRect> box = formula ? PlacedBox(formula) : std::nullopt;
  if (!box || (point.x >= box->left && point.x < box->right)) return std::nullopt;
  return HitCaret(point.x < box->left ? FirstStop(formula) : LastStop(formula), HitPart::Beside,
                  point);
}

// A sign stands for its whole operation only in a click. A drag takes the operand that it passes.
SelectionEntry EndOfDrag(const Hit& hit, BoxPoint point, bool isLeftEnd) {
  const Term term = hit.entry.term;
  if (hit.part != HitPart::Term || !IsLineOperation(term) || Is(term, Kind::Negation))
    return hit.entry;
  const int x = point.x - PlacedBox(term)->left;
  const std::span<const Term> operands = Children(term);
  if (isLeftEnd) {
    const auto next = std::ranges::find_if(operands, [x](Term t) { return Node(t).box.right > x; });
    return next != operands.end() ? FirstStop(*next) : hit.entry;
  }
  const auto next = std::ranges::find_if(operands, [x](Term t) { return Node(t).box.left >= x; });
  return next != operands.begin() ? LastStop(*(next - 1)) : hit.entry;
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

// A drag over all that stands between brackets or bars touches them easily. They count only when
// the other end is outside, or when both ends are well on them.
SelectionEntry InsideOfFence(const SelectionEntry& end, const SelectionEntry& other, int x,
                             bool isLeftEnd) {
  const Term fence = end.term;
  const bool isApplication = Is(fence, Kind::Application);
  const bool isFence =
      isApplication || Is(fence, Kind::Parentheses) || Is(fence, Kind::AbsoluteValue);
  if (!isFence || !IsWholeCode(end.code)) return end;
  const Term inside = LastChild(fence);
  const BoxRect outer = *PlacedBox(fence), inner = *PlacedBox(inside);
  const bool isNearInside =
      isLeftEnd ? inner.left - x <= x - outer.left : x - inner.right <= outer.right - x;
  // From one bracket of an application to the other, its function is left out.
  const bool staysInside =
      Encloses(inside, other.term) || (other == end && (isApplication || isNearInside));
  if (!staysInside) return end;
  return isLeftEnd ? FirstStop(inside) : LastStop(inside);
}

SelectionEntry JoinEnds(const Hit& left, BoxPoint leftPoint, const Hit& right,
                        BoxPoint rightPoint) {
  const SelectionEntry from = EndOfDrag(left, leftPoint, true);
  const SelectionEntry to = EndOfDrag(right, rightPoint, false);
  // Both ends are still on one sign, or the hand has only trembled.
  if (left.entry == right.entry &&
      (rightPoint.x - leftPoint.x < gTextSize / 4 || ComesBeforeInNotebook(to.term, from.term)))
    return left.entry;
  return Join(InsideOfFence(from, to, leftPoint.x, true),
              InsideOfFence(to, from, rightPoint.x, false));
}

// The heads of the groups that reach from one statement to the other.
std::vector<SelectionEntry> StatementsFromTo(Term a, Term b) {
  if (const Term outer = OuterOfNestedTerms(a, b)) return {{outer}};
  Term container = Parent(a);
  while (!Encloses(container, b)) container = Parent(container);
  const auto [first, last] = std::minmax({BranchOf(container, a), BranchOf(container, b)});
  std::vector<SelectionEntry> heads;
  for (int i = first; i <= last; i = OutlineGroupEnd(container, i))
    heads.push_back({Child(container, i)});
  return heads;
}

// The heads of all that shows between two heights.
std::vector<SelectionEntry> StatementsAcross(Term root, int oneY, int otherY) {
  const int origin = Node(root).box.top;
  const auto [top, bottom] = std::minmax({oneY - origin, otherY - origin});
  std::vector<Term> passed;
  for (const Term statement : StatementsBetween(root, top, bottom))
    if (IsPlaced(statement) && Node(statement).box.bottom > top) passed.push_back(statement);
  if (passed.empty()) return {};
  return StatementsFromTo(passed.front(), passed.back());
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

std::optional<Hit> HitTestPress(Term root, BoxPoint point) {
  const std::optional<Hit> hit = HitTestTerm(root, point);
  return hit ? hit : HitBeside(root, point);
}

Term StatementReached(Term container, int y) {
  const int inside = y - Node(container).box.top;
  const std::span<const Term> above = StatementsBetween(container, inside, inside);
  if (above.empty() || !IsPlaced(above.front())) return nullptr;
  const Term statement = above.front();
  const bool isInCase = Is(statement, Kind::CaseTheory) && inside < Node(statement).box.bottom;
  const Term inner = isInCase ? StatementReached(statement, inside) : nullptr;
  return inner ? inner : statement;
}

std::vector<SelectionEntry> HitTestDrag(Term root, BoxPoint point, BoxPoint pressed) {
  const std::optional<Hit> start = HitTestPress(root, pressed);
  const std::optional<Hit> hit = HitTestPress(root, point);
  if (!start) {
    const bool trembles = std::abs(point.y - pressed.y) < gTextSize / 2;
    return trembles ? std::vector<SelectionEntry>() : StatementsAcross(root, pressed.y, point.y);
  }
  const Term origin = EnclosingStatement(start->entry.term);
  const Term reached = hit ? EnclosingStatement(hit->entry.term) : StatementReached(root, point.y);
  if (!reached || (reached == origin && !hit)) return {};
  if (reached != origin) return StatementsFromTo(origin, reached);
  if (IsStatementTerm(start->entry.term)) return {start->entry};

  // A drag to the left passes the icon on its way to the margin.
  Hit end = *hit;
  if (IsStatementTerm(end.entry.term)) {
    if (end.part != HitPart::Icon) return {};
    end = {FirstStop(WholeFormula(start->entry.term)), HitPart::Beside};
  }
  const SelectionEntry joined = point.x < pressed.x ? JoinEnds(end, point, *start, pressed)
                                                    : JoinEnds(*start, pressed, end, point);
  // From one range of a graph to the next.
  if (IsGraphTerm(joined.term)) return {{WholeFormula(start->entry.term)}};
  return {joined};
}
