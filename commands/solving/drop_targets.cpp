/*
 * Finds what dropping the dragged selection at a point would do, and answers with rectangles to
 * draw and a closure that does it. FindDropTarget brings the layout up to date, then asks five hit
 * tests in a fixed order and takes the first answer. Hit tests only look; changes wait for the
 * closure. Between drag and drop, names may be resolved and terms replaced, so the closures for
 * substituting, placeholders, isolating and commuting read the selection again inside a
 * CommandScope. ReapplyDraggedCommute replays a recorded commute from its words.
 */
#include "commands/solving/drop_targets.h"

#include <algorithm>

#include "commands/driver.h"
#include "commands/solving/isolate.h"
#include "commands/solving/substitute.h"
#include "engine/names/names.h"
#include "engine/steps/commute.h"
#include "notebook/cascade/cascade.h"
#include "view/highlight.h"
#include "view/hit.h"
#include "view/layout/metrics.h"
#include "view/outline.h"
#include "view/refresh.h"
#include "view/typing/entries.h"

namespace {

using MaybeTarget = std::optional<DropTarget>;

constexpr int kBarThickness = 2;

// Empty for what is not shown.
BoxRect BoxOf(Term term) { return PlacedBox(term).value_or(BoxRect{}); }
bool Holds(Term term, BoxPoint point) { return BoxRectContainsPoint(BoxOf(term), point); }
int MiddleY(const BoxRect& box) { return (box.top + box.bottom) / 2; }

// From the assumption or conclusion under the point down to the innermost term there.
std::vector<Term> TermsUnder(BoxPoint point) {
  // A hit outside assumptions and conclusions gives an empty list, which the callers take as no
  // target.
  const std::optional<Hit> hit = HitTestTerm(gCurrentNotebook->root, point);
  if (!hit || !IsAssumptionOrConclusion(StatementOfSelection(hit->entry))) return {};
  std::vector<Term> terms{hit->entry.term};
  while (!IsStatementTerm(terms.back())) terms.push_back(Parent(terms.back()));
  // Collected from the inside out, then turned round: callers rely on the statement being at the
  // front and the innermost term at the back.
  std::ranges::reverse(terms);
  return terms;
}

// Resolving names replaces terms, but keeps the selection on what replaces them. So the target
// is selected last while the command begins.
void RunWithTarget(Term target, const std::function<void(Term)>& command) {
  // Must come before the CommandScope below, which may replace the target's term; the selection
  // then leads to its successor, and the pointer passed in is not used again.
  AddToSelection(target);
  const CommandScope scope;
  if (SelectedEntries().size() < 2) return;
  target = SelectedEntries().back().term;
  // The command reads the selection itself, so it must find only the dragged entries there and not
  // the target.
  RemoveFromSelection(target);
  command(target);
}

// ---- Substituting

DropTarget SubstituteAt(Term target, DropFeedback feedback, bool backward,
                        std::optional<int> onlyEquation) {
  // The equations are collected anew at the drop, since the hit test's terms may have been
  // replaced by then. Only the index and the direction are carried over from the hit test.
  const auto substitute = [=](Term resolved) {
    Substitution equations = CollectSubstituteSelection().equations;
    // Without an index this asks for at least one equation; with one, that the equation of that
    // index is still there.
    if (onlyEquation.value_or(0) >= std::ssize(equations)) return;
    if (onlyEquation) equations = {{equations[*onlyEquation].equation, backward}};
    SubstituteInTargets(equations, {{resolved}}, Dragged(DerivationCode::Substitute));
  };
  return {std::move(feedback), [=] { RunWithTarget(target, substitute); }};
}

// Tries every term forward, from the outermost inwards, before any term backward. So a forward
// match on an inner x wins over a backward match on the sum around it. The equations are taken by
// value because their direction is overwritten here.
MaybeTarget FindSubtermDropTarget(Substitution equations, std::span<const Term> under) {
  for (const bool backward : {false, true}) {
    for (SubstituteEquation& equation : equations) equation.backward = backward;
    for (const Term term : under)
      if (const std::optional<int> index = MatchSubstituteEquation(equations, term))
        return SubstituteAt(term, {.frames = {BoxOf(term)}, .tints = {BoxOf(term)}}, backward,
                            index);
  }
  return std::nullopt;
}

// Replaces all matches inside a term and frames the place as a whole. Matches without a placed box
// get no tint but are still substituted, as the drop works on the term and not on the tints.
MaybeTarget SubstituteAllIn(const Substitution& equations, Term term, Term framed) {
  constexpr std::size_t kMostTints = 256;
  const std::vector<Term> matches = FindMatchingSubterms(equations, term);
  if (matches.empty()) return std::nullopt;
  DropFeedback feedback{.frames = {BoxOf(framed)}};
  for (const Term match : matches) {
    const std::optional<BoxRect> box = PlacedBox(match);
    // The test comes before the push, so up to 257 tints arise: with 300 placed matches, 256 have
    // their own and the last one is the union of numbers 257 to 300.
    if (box && feedback.tints.size() <= kMostTints)
      feedback.tints.push_back(*box);
    else if (box)
      UnionBoxRect(feedback.tints.back(), feedback.tints.back(), *box);
  }
  // Without an index the equations keep the directions they were collected with, and the false is
  // not looked at.
  return SubstituteAt(term, std::move(feedback), false, std::nullopt);
}

MaybeTarget HitTestSubstituteDrop(BoxPoint point) {
  const auto [equations, targets] = CollectSubstituteSelection();
  const std::vector<Term> under = TermsUnder(point);
  // The dragged selection must consist of equations alone; a selection that already names its
  // targets is no drop of this kind.
  if (equations.empty() || !targets.empty() || under.empty()) return std::nullopt;
  const Term body = StatementBody(under.front());
  // Over the statement of a dragged equation there is no target, so an equation is not substituted
  // into itself.
  if (std::ranges::count(equations, body, &SubstituteEquation::equation)) return std::nullopt;

  // The statement term itself is skipped, so the body is the outermost candidate.
  if (MaybeTarget found = FindSubtermDropTarget(equations, std::span(under).subspan(1)))
    return found;
  // In an equation the side under the point comes first. The whole body is the fallback when the
  // point is on neither side or that side has no match.
  if (Is(body, Kind::Equal))
    for (const Term side : Children(body))
      if (Holds(side, point))
        if (MaybeTarget found = SubstituteAllIn(equations, side, side)) return found;
  return SubstituteAllIn(equations, body, body);
}

MaybeTarget HitTestPlaceholderDrop(BoxPoint point) {
  if (!gPlaceholderDropArmed || SelectedEntries().size() != 1) return std::nullopt;
  const SelectionEntry part = SelectedEntries().front();
  const std::vector<Term> under = TermsUnder(point);
  // The part must be a real piece of an assumption or conclusion, neither a caret, a whole
  // statement nor a placeholder, and it must not contain the placeholder that it would fill.
  if (under.empty() || !IsPlaceholderTerm(under.back()) || Encloses(part.term, under.back()) ||
      IsCaret(part) || IsStatementTerm(part.term) || IsPlaceholderTerm(part.term) ||
      !IsAssumptionOrConclusion(StatementOfSelection(part)))
    return std::nullopt;
  // By the time this runs, RunWithTarget has taken the placeholder out of the selection, so the
  // front entry is the dragged part.
  const auto fill = [](Term placeholder) {
    FillPlaceholder(placeholder, CopySelectionList().front());
  };
  return DropTarget{{.frames = {BoxOf(under.back())}},
                    [=, place = under.back()] { RunWithTarget(place, fill); }};
}

// ---- Isolating and moving over

DropTarget RearrangeAt(const BoxRect& zone, const BoxRect& dragged, IsolateRequest request) {
  // Centres the bar between both middles: with middles at 40 and 60 the top is (40 + 60 - 2) / 2 =
  // 49, and the bar covers 49 to 51.
  const int y = (MiddleY(zone) + MiddleY(dragged) - kBarThickness) / 2;
  // Spans the space between the boxes whichever is on the left: a zone from 20 to 40 and a part
  // from 100 to 120 give a bar from 40 to 100.
  const BoxRect way{std::min(zone.right, dragged.right), y, std::max(zone.left, dragged.left),
                    y + kBarThickness};
  request.dragged = true;
  return {{.frames = {zone}, .bars = {way}}, [=] { IsolateOrMoveOver(request); }};
}

// Beyond either end of the relation the term is isolated; on the other side it moves over.
MaybeTarget IsolateDragTarget(BoxPoint point) {
  const std::optional<IsolateSelection> selection = SelectionToIsolate();
  if (!selection) return std::nullopt;
  const auto [anchor, code] = selection->anchor;
  const Term relation = FindRelationAbove(anchor), statement = EnclosingStatement(anchor);
  const std::optional<BoxRect> dragged = EntryBox(SelectedEntries().front());
  if (!IsAssumptionOrConclusion(statement) || !dragged) return std::nullopt;

  const bool isSingle = selection->form == IsolateForm::Single;
  const bool onRight = Encloses(Child(relation, 1), anchor);
  // The part is already a whole side. Isolating it on the side where it stands would change
  // nothing, so the tests below refuse that end: in x = 3, x can be dropped behind the relation,
  // giving 3 = x, but not before it.
  const bool isAlone = isSingle && Parent(anchor) == relation && IsWholeCode(code);
  const BoxRect whole = BoxOf(statement);
  const int end = BoxOf(relation).right;
  // Both end zones are one spacing unit wide. This one begins at the left edge of the statement;
  // the one behind the relation leaves a unit free, which the zone for moving over can use.
  const BoxRect before{whole.left, whole.top, whole.left + gSpacingUnit, whole.bottom};
  const BoxRect after{end + gSpacingUnit, whole.top, end + 2 * gSpacingUnit, whole.bottom};
  const BoxRect across = BoxOf(Child(relation, !onRight));

  if (BoxRectContainsPoint(before, point) && (!isAlone || onRight))
    return RearrangeAt(before, *dragged, {.goal = IsolateGoal::Isolate});
  // A term that goes to the right side is often let go just behind it.
  const BoxRect behind{end, across.top, onRight ? end : after.left, across.bottom};
  // Moving over is for a single part only, the same condition that IsolateOrMoveOver checks. For a
  // part on the right, the strip behind the relation has no width.
  if ((BoxRectContainsPoint(across, point) || BoxRectContainsPoint(behind, point)) && isSingle)
    return RearrangeAt(across, *dragged, {.goal = IsolateGoal::MoveOver});
  if (BoxRectContainsPoint(after, point) && (!isAlone || !onRight))
    return RearrangeAt(after, *dragged, {.goal = IsolateGoal::Isolate, .toTheRight = true});
  return std::nullopt;
}

// ---- Commuting

struct Run {
  // The children of row from first up to, but not including, end are what moves.
  Term row;
  int first;
  int end;
};

// A summand moves with its sign, and all with its parentheses.
std::optional<Run> SelectedRun() {
  if (SelectedEntries().size() != 1 || IsCaret(SelectedEntries().front())) return std::nullopt;
  const SelectionEntry entry = Simplified(SelectedEntries().front());
  if (IsChildRange(entry)) return Run{entry.term, EntryRange(entry).first, EntryRange(entry).end};
  // In a + b - (c), a selected c grows to (c) and then to the negation, the third summand, so the
  // run is 2 to 3. A negation outside a sum is not climbed to.
  Term term = entry.term;
  while (Is(Parent(term), Kind::Parentheses)) term = Parent(term);
  if (Is(Parent(term), Kind::Negation) && Is(Parent(Parent(term)), Kind::Sum)) term = Parent(term);
  if (IsStatementTerm(term) || !IsCommutableTerm(Parent(term))) return std::nullopt;
  return Run{Parent(term), IndexInParent(term), IndexInParent(term) + 1};
}

// A destination is a gap counted before the move, from 0 to the number of children. The bound
// matters at the drop, when the row may have fewer children than during the hit test.
bool CanMove(const Run& run, int destination) {
  const ScopedSet context(gNameContextTheory, EnclosingTheory(run.row));
  return destination <= ChildCount(run.row) &&
         CanMoveChildRange(run.row, run.first, run.end, destination);
}

void CommuteByDrag(int destination) {
  const CommandScope scope;
  // Only the gap's index comes from the hit test; the run is found and checked again, now that the
  // scope has begun.
  const std::optional<Run> run = SelectedRun();
  if (!run || !CanMove(*run, destination)) return;
  ClearSelection();
  ComputeOnCopies({{run->row}}, {}, [&](std::span<const SelectionEntry> copied) {
    const Term row = copied.front().term, statement = EnclosingStatement(row);
    // The path and range must be recorded before the children move, since a replay looks them up
    // in the unmoved row. The destination follows as the next word.
    RecordSelectionPath(statement, row, RangeCode(run->first, run->end));
    AppendPathWord(destination);
    MoveChildRange(row, run->first, run->end, destination);
    AttachDerivationStep(Dragged(DerivationCode::Commute), statement);
    TermChanged(row);

    const int count = run->end - run->first;
    // Taking the run out shifts the later gaps down by its length: moving child 0 of three to gap
    // 3 puts it at 3 - 1 = 2, while moving child 2 to gap 0 leaves it at 0.
    const int first = destination > run->first ? destination - count : destination;
    if (count == 1)
      AddToSelection(Child(row, first));
    else
      AddRangeToSelection(row, first, first + count);
  });
}

// Reaches a little into its neighbours, so that there is room between factors too.
BoxRect GapBefore(Term row, int index) {
  constexpr int kOverlap = 3;
  BoxRect gap = BoxOf(row);
  // If one factor ends at 20 and the next begins at 32, the gap reaches from 17 to 35.
  const int left =
      index == 0 ? gap.left - gSpacingUnit : BoxOf(Child(row, index - 1)).right - kOverlap;
  // Behind the last child there is no next one to ask for its box, so this end is settled first.
  if (index == ChildCount(row)) return {left, gap.top, gap.right + gSpacingUnit, gap.bottom};
  // The box of a subtracted term begins with its sign, which belongs to the gap.
  const Term next = Child(row, index);
  const bool isSubtracted = index > 0 && Is(row, Kind::Sum) && Is(next, Kind::Negation);
  return {left, gap.top, BoxOf(isSubtracted ? Child(next, 0) : next).left + kOverlap, gap.bottom};
}

MaybeTarget HitTestCommuteDrop(BoxPoint point) {
  const std::optional<Run> run = SelectedRun();
  if (!run) return std::nullopt;
  for (int index = 0; index <= ChildCount(run->row); ++index) {
    const BoxRect gap = GapBefore(run->row, index);
    // Around a factor narrower than six units the gaps on both sides overlap; the lowest index
    // that permits the move wins.
    if (!BoxRectContainsPoint(gap, point) || !CanMove(*run, index)) continue;
    const int x =
        index == 0 ? BoxOf(run->row).left - kBarThickness : BoxOf(Child(run->row, index - 1)).right;
    return DropTarget{{.bars = {{x, gap.top, x + kBarThickness, gap.bottom}}},
                      [index] { CommuteByDrag(index); }};
  }
  return std::nullopt;
}

MaybeTarget HitTestStatementDrop(BoxPoint point) {
  const std::optional<BoxRect> line = HitTestGroupHandles(point, false);
  if (!line) return std::nullopt;
  // While dragging, the handles are asked with false and give the line to show; the drop repeats
  // the call at the same point with true.
  return DropTarget{{.bars = {*line}}, [point] { HitTestGroupHandles(point, true); }};
}

}  // namespace

std::optional<DropTarget> FindDropTarget(BoxPoint point) {
  // The hit tests compare the point with placed boxes, so the layout must be current before the
  // first of them runs.
  EnsureNotebookLayout(gCurrentNotebook);
  const DrawScope scope(ScreenLayoutPort(), gCurrentNotebook);
  // The order settles overlaps: a selected equation that matches under the point is substituted,
  // even where the point also lies in a zone for isolating or commuting.
  for (const auto test : {HitTestSubstituteDrop, HitTestPlaceholderDrop, IsolateDragTarget,
                          HitTestCommuteDrop, HitTestStatementDrop})
    if (MaybeTarget target = test(point)) return target;
  return std::nullopt;
}

void ReapplyDraggedCommute(Term conclusion, StepWords words) {
  SelectionEntry entry;
  // Reads in the order in which CommuteByDrag wrote: first the path with its range, then the
  // destination, which is left in words.
  words = FindRecordedSelection(conclusion, words, entry);
  ReapplyCommuteDrag({entry.term, entry.code}, words);
}
