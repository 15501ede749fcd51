/*
 * Keeps the tree of statements in order: finds places in it, inserts, moves, folds and deletes
 * statements, and encloses them in case theories. A theory's body is a flat list in which levels
 * make the outline: a statement's group is itself and the deeper ones that follow directly.
 * PlaceStatement and LiftStatement put a statement in and take it out, and bring layout, names and
 * caches up to date. Deleting first cuts the links from what depends on the statement, while it
 * still stands in the tree. Commands work out the place from the selection before they clear it,
 * then reset the undo list and record their changes. gNextBehind keeps the place for the next
 * statement when nothing is selected.
 */
#include "notebook/tree.h"

#include <algorithm>
#include <unordered_set>

#include "engine/calculus/variables.h"
#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/steps/macro_steps.h"
#include "engine/terms/build.h"
#include "engine/terms/options.h"
#include "engine/terms/sources.h"
#include "notebook/cascade/cascade.h"
#include "notebook/cascade/definitions.h"
#include "notebook/cascade/graph_definitions.h"
#include "notebook/cascade/unknowns.h"
#include "notebook/comments.h"
#include "notebook/notebook_calls.h"
#include "notebook/strings.h"
#include "notebook/undo.h"
#include "portable/runtime/error.h"
#include "portable/ui/application.h"

namespace {

int LevelOf(Term statement) { return Node(statement).level; }

// The nearest earlier statement whose group holds this one; null when there is none.
Term HeadAbove(Term statement) {
  const Term container = Parent(statement);
  if (!container || LevelOf(statement) == 0) return nullptr;
  // The first lower level on the way back is the head. After levels 0, 1, 2, a statement of level
  // 1 passes the 2 and the 1 and finds the 0.
  for (int i = IndexInParent(statement) - 1; i >= FirstBodyStatementIndex(container); --i)
    if (LevelOf(Child(container, i)) < LevelOf(statement)) return Child(container, i);
  return nullptr;
}

// The statement's level, or the one it gets when it is brought out of hiding.
int ShownLevelOf(Term statement) {
  if (LevelOf(statement) != kHiddenLevel) return LevelOf(statement);
  const Term head = HeadAbove(statement);
  return head ? std::min(LevelOf(head) + 1, kDeepestOutlineLevel) : 0;
}

// Whether the step has written that source into the formula, and not only looked up a value there.
bool HasWrittenIn(const DerivationStep& step, int source) {
  using enum DerivationCode;
  // A transformation or a Newton step counts as using every source. Of the other steps, only
  // substituting and taking name the sources that they write in.
  const DerivationCode code = Undragged(step.code);
  if (code == Transform || code == SolveByNewton) return true;
  if (code != Substitute && code != Take) return false;
  StepWords words = step.words;
  // When the recorded words can't be read, the source counts as written in. CanBeMadeWithout then
  // says no, and the link is broken instead of the conclusion being made again.
  if (oCatchError([&] { SkipRecordedSelection(words); }) != Message::None) return true;
  // Of each equation its place and flags; or one place, then another path.
  const std::size_t end = code == Take ? std::min<std::size_t>(words.size(), 1) : words.size();
  // The words 3, 0, 5, 1 of a substitution name the sources 3 and 5. The 1 is a flag word, so it
  // must not be taken for source 1.
  for (std::size_t i = 0; i < end; i += 2)
    if (words[i] == source) return true;
  return false;
}

// One of the cases into which a step has split its result: what it concludes has no head inside.
bool IsCaseOfResult(Term statement) {
  return Is(statement, Kind::CaseTheory) &&
         std::ranges::any_of(BodyStatements(statement), [](Term inner) {
           return (Is(inner, Kind::Conclusion) && !HeadAbove(inner)) || IsCaseOfResult(inner);
         });
}

// The statement under which a result, or a graph or table that was made from one, stands; else
// null.
Term OriginOf(Term statement) {
  // A conclusion or a case without a head belongs to the case theory that it stands in, and to
  // nothing when that is no case theory. The other kinds need a head, and a comment as head is
  // only a heading above them.
  const Term head = HeadAbove(statement);
  const bool isCase = IsCaseOfResult(statement);
  if (Is(statement, Kind::Conclusion) || (isCase && !head))
    return head || !Is(Parent(statement), Kind::CaseTheory) ? head : Parent(statement);
  const bool isMade = IsGraphTerm(statement) || Is(statement, Kind::Table) || isCase ||
                      SeedDefinedBy(statement) != nullptr;
  return isMade && !Is(head, Kind::Comment) ? head : nullptr;
}

// Brings it out of hiding and opens the groups that hold it.
void Unfold(Term statement) {
  // Climbs through all theories around the statement, since a fold in an outer body hides it too.
  // The level is set first, because HeadAbove reads it.
  for (Term inner = statement; Parent(inner); inner = Parent(inner)) {
    Node(inner).level = ShownLevelOf(inner);
    for (Term head = HeadAbove(inner); head; head = HeadAbove(head))
      SetFlag(head, TermFlag::Collapsed, false);
  }
}

// What no folded group hides, in notebook order.
void CollectShown(Term container, std::vector<Term>& shown) {
  // A folded statement lowers the limit to its own level until one at that level or above follows.
  // With levels 0, 1, 2, 0 and the first folded, only the first and the last are collected.
  int deepest = kDeepestOutlineLevel;
  for (const Term statement : BodyStatements(container)) {
    if (LevelOf(statement) > deepest) continue;
    deepest = HasFlag(statement, TermFlag::Collapsed) ? LevelOf(statement) : kDeepestOutlineLevel;
    shown.push_back(statement);
    // Folding a theory hides the group that follows it, not its own body, so the body is always
    // entered.
    if (IsTheoryTerm(statement)) CollectShown(statement, shown);
  }
}

int DepthOf(Term term) {
  int depth = 0;
  while ((term = Parent(term))) ++depth;
  return depth;
}

// What a notebook has derived from its tree is out of date when the statement comes or goes.
void NoteTreeChanged(Notebook& notebook, Term statement) {
  // Goes through everything inside the statement, because a case theory brings or takes its own
  // declarations and rules. It works on a lifted statement as well, since it only looks inside it.
  MarkNamesDirty();
  ForEachStatement(statement, [&](Term inner) {
    if (Is(inner, Kind::Declaration) || IsTheoryTerm(inner) || NeedsFullResolution(inner))
      MarkDeclarationsChanged();
    if (Is(inner, Kind::Rule)) notebook.ruleCache.valid = false;
  });
  notebook.setDirty(true);
}

// Whether there was one.
bool UnbindNamesIf(Term tree, const std::function<bool(Term name)>& test) {
  bool found = false;
  WalkTermTree(tree, [&](Term term) {
    if (!Is(term, Kind::DeclaredName) || !test(term)) return;
    UnbindVariableReference(term);
    found = true;
  });
  return found;
}

// Whether the conclusion still speaks of the name, and so has not used what the definition says of
// it.
bool LeavesOpen(Term conclusion, Term definition) {
  // With a = 3 enclosed, a conclusion b = 6 that has used it goes along, while b = 2a still names
  // a and stays outside. A conclusion made directly from the definition is never left open.
  const Term source = Sources(conclusion).front();
  if (source == definition || !Is(definition, Kind::Assumption) || !NameToDefine(definition))
    return false;
  return Occurs(DefinedName(definition), ToldIn(StatementBody(conclusion), source));
}

// The selected statements with their groups and the conclusions that follow from them.
std::vector<Term> StatementsToEnclose(const std::vector<Term>& selected, Term container) {
  std::unordered_set<Term> collected;
  std::vector<Term> statements;
  const auto collect = [&](Term statement) {
    if (collected.insert(statement).second) statements.push_back(statement);
  };
  for (Term head : selected) std::ranges::for_each(OutlineGroup(head), collect);
  // The list grows while it is read, so conclusions of conclusions are found too. The set keeps a
  // statement from being entered twice, which also ends the loop.
  for (std::size_t i = 0; i < statements.size(); ++i) {
    for (Term dependent : DependentsOf(statements[i]))
      if (Is(dependent, Kind::Conclusion) && Parent(dependent) == container &&
          !LeavesOpen(dependent, statements[i]))
        collect(dependent);
  }
  // Dependents were added at the end, so the notebook order must be restored before the statements
  // are moved one after another.
  std::ranges::sort(statements, {}, IndexInParent);
  return statements;
}

// Where the next statement goes when nothing is selected, as set by BeginNextBehind and
// BeginNextAt.
struct {
  std::uint64_t command = 0;  // the last one when the statement was chosen
  Term statement = nullptr;   // only compared
  bool isOnTop = false;       // in it: a case theory whose first line has gone
} gNextBehind;

// Null when another command has run since, or the statement is gone.
Term NextBehind() {
  // The stored statement may have been freed, so it is looked for in the tree by its address and
  // returned only when found there.
  Term found = nullptr;
  if (gCurrentNotebookRoot && gNextBehind.command == LastCommandNumber())
    ForEachStatement(gCurrentNotebookRoot, [&](Term statement) {
      if (statement == gNextBehind.statement) found = statement;
    });
  return found;
}

void InsertEmptyCaseTheory() {
  const Term placeholder = NewPlaceholderTerm();
  const Term theory = NewCaseTheoryNode();
  AppendChild(theory, NewAssumption(placeholder));
  InsertNewStatement(theory);
  // InsertNewStatement has cleared the selection, so the placeholder is selected after it, ready
  // to be typed over.
  AddToSelection(placeholder);
}

void EncloseInCaseTheory(const std::vector<Term>& selected) {
  const Term last = selected.back();
  const Term container = Parent(last);
  // All selected statements must have the same parent, and the root has none. This and the nesting
  // check below raise before anything has changed.
  if (!container || std::ranges::count(selected, container, Parent) != std::ssize(selected))
    oRaiseError(Message::NotInSameTheory);
  const std::vector<Term> statements = StatementsToEnclose(selected, container);
  for (Term statement : statements) RequireNestingRoom(container, statement, 1);
  // The lowest level becomes 0 inside the theory and the others keep their distance: 2, 3, 2
  // becomes 0, 1, 0. Hidden statements stay hidden.
  const int lowest = LevelOf(std::ranges::min(statements, {}, LevelOf));

  // Noted before the move. Inside the new theory the rival of such a statement may be missing, and
  // then the statement is made a working one again below.
  std::vector<Term> yielded;
  std::ranges::copy_if(statements, std::back_inserter(yielded), [](Term copy) {
    return HasYielded(copy) && !IsStopped(copy) && !IsWorkingStatement(copy);
  });

  ClearSelection();
  ResetUndoList();
  const Term theory = NewCaseTheoryNode();
  // The theory takes the place and level of the last selected statement. It goes into the notebook
  // before its contents, so each statement placed in it gets the full treatment of PlaceStatement.
  PlaceStatement(theory, container, IndexInParent(last), ShownLevelOf(last));
  RecordUndoInsert(theory);
  for (Term statement : statements) {
    const int level = LevelOf(statement);
    // Recorded before lifting, while the statement still stands at its old place.
    RecordUndoMove(statement);
    PlaceStatement(LiftStatement(statement), theory, ChildCount(theory),
                   level == kHiddenLevel ? level : level - lowest);
  }
  for (Term copy : yielded)
    if (!FindRival(theory, copy)) MakeWorkingStatement(copy, true, false);
  // Names outside can no longer see a declaration that is now inside the theory.
  UnbindNamesOutOfSight(gCurrentNotebookRoot);
  for (Term statement : statements) {
    // What a conclusion can see has changed with its place, so it has to be made again.
    if (Is(statement, Kind::Conclusion)) GoStale(statement);
    // Graphs stay outside, and may have lost a value.
    NotifyDependents(container, statement);
  }
  // What has only been begun is typed there.
  const Term only = statements.size() == 1 ? FormulaOfStatement(statements.front()) : nullptr;
  AddToSelection(IsPlaceholderTerm(only) ? only : theory);
}

}  // namespace

// The index behind the statement's group, at least index + 1. With levels 0, 1, 2, 1, 0 the group
// of index 1 ends at 3. Hidden statements count as part of it.
int OutlineGroupEnd(Term container, int index) {
  const int level = LevelOf(Child(container, index));
  do {
    ++index;
  } while (index < ChildCount(container) && LevelOf(Child(container, index)) > level);
  return index;
}

std::vector<Term> OutlineGroup(Term head) {
  std::vector<Term> group;
  const int end = OutlineGroupEnd(Parent(head), IndexInParent(head));
  for (int i = IndexInParent(head); i < end; ++i) group.push_back(Child(Parent(head), i));
  return group;
}

// Skips only hidden statements; those under a folded head are still returned. The number of
// children means that none follows.
int NextVisibleIndex(Term container, int index) {
  do {
    ++index;
  } while (index < ChildCount(container) && LevelOf(Child(container, index)) == kHiddenLevel);
  return std::min(index, ChildCount(container));
}

// A statement is out of sight when it or a theory around it is hidden, or when a head above one of
// these is folded. So the check is repeated in each body up to the root.
bool IsStatementShown(Term statement) {
  for (; Parent(statement); statement = Parent(statement)) {
    if (LevelOf(statement) == kHiddenLevel) return false;
    for (Term head = HeadAbove(statement); head; head = HeadAbove(head))
      if (HasFlag(head, TermFlag::Collapsed)) return false;
  }
  return true;
}

Term OuterOfNestedTerms(Term a, Term b) {
  return Encloses(a, b) ? a : Encloses(b, a) ? b : nullptr;
}

// Climbs from the term to the statement around it in the head's own body, then compares positions.
// A term from elsewhere climbs past the top and is in no group. The root has no outline group, so
// there plain nesting decides.
bool IsInOutlineGroup(Term term, Term head) {
  const Term container = Parent(head);
  if (!container) return Encloses(head, term);
  while (term && Parent(term) != container) term = Parent(term);
  if (!term || IndexInParent(term) < IndexInParent(head)) return false;
  return IndexInParent(term) < OutlineGroupEnd(container, IndexInParent(head));
}

bool IsCoveredBy(Term term, Term outer) {
  return IsStatementTerm(outer) ? IsInOutlineGroup(term, outer) : Encloses(outer, term);
}

// The deeper term is first raised to the depth of the other. When they then meet, one holds the
// other, and the outer comes first; a term does not come before itself, as max_element needs.
// Otherwise both climb to children of one parent, whose positions decide. Both must be in the same
// tree.
bool ComesBeforeInNotebook(Term a, Term b) {
  const int deeper = DepthOf(a) - DepthOf(b);
  for (int i = deeper; i > 0; --i) a = Parent(a);
  for (int i = deeper; i < 0; ++i) b = Parent(b);
  if (a == b) return deeper < 0;
  while (Parent(a) != Parent(b)) a = Parent(a), b = Parent(b);
  return IndexInParent(a) < IndexInParent(b);
}

std::span<const Term> FormulasOf(Term statement) {
  // A theory's own formulas stand before its body, so the body is cut off at the end. Of a table
  // only the first child counts.
  const std::span<const Term> children = Children(statement);
  if (IsTheoryTerm(statement))
    return children.first(children.size() - BodyStatements(statement).size());
  return Is(statement, Kind::Table) ? children.first(1) : children;
}

// Visits a statement before those inside it, in notebook order. The walk goes by index, so a visit
// that adds or removes statements could make it skip some or meet them twice.
void ForEachStatement(Term statement, const std::function<void(Term)>& visit) {
  visit(statement);
  if (!IsTheoryTerm(statement)) return;
  for (int i = FirstBodyStatementIndex(statement); i < ChildCount(statement); ++i)
    ForEachStatement(Child(statement, i), visit);
}

bool HasPlaceholder(Term statement) {
  bool found = false;
  WalkTermTree(statement, [&](Term term) { found |= IsPlaceholderTerm(term); });
  return found;
}

void SetGroupCollapsed(Term statement, bool collapsed) {
  const Term container = Parent(statement);
  if (!container || HasFlag(statement, TermFlag::Locked)) return;
  const int first = IndexInParent(statement) + 1;
  const int end = OutlineGroupEnd(container, first - 1);
  // Without a group there is nothing to fold, but a flag left from earlier can still be cleared.
  if (first == end && collapsed) return;
  SetFlag(statement, TermFlag::Collapsed, collapsed);
  // Folding leaves the levels alone. Unfolding also brings hidden members out, one level below the
  // head.
  for (int i = first; i < end && !collapsed; ++i) {
    std::uint8_t& level = Node(Child(container, i)).level;
    if (level == kHiddenLevel) level = std::min(LevelOf(statement) + 1, kDeepestOutlineLevel);
  }
}

// Compares what is shown before and after the change, and opens the folds that now hide something.
// What the change has removed is only compared by address and never met in the walk. Statements
// hidden by their level stay so.
void KeepStatementsShown(const std::function<void()>& change) {
  std::vector<Term> before, after;
  CollectShown(gCurrentNotebookRoot, before);
  change();
  CollectShown(gCurrentNotebookRoot, after);
  const std::unordered_set<Term> stillShown(after.begin(), after.end());
  std::erase_if(before, [&](Term statement) { return stillShown.contains(statement); });
  if (before.empty()) return;

  const std::unordered_set<Term> missing(before.begin(), before.end());
  bool unfolded = false;
  ForEachStatement(gCurrentNotebookRoot, [&](Term statement) {
    const bool isFolded = missing.contains(statement) && LevelOf(statement) != kHiddenLevel;
    // Asked again here, because unfolding for an earlier statement may have brought this one out
    // as well.
    if (!isFolded || IsStatementShown(statement)) return;
    // The folds are recorded before Unfold clears their flags.
    for (Term head = HeadAbove(statement); head; head = HeadAbove(head))
      if (HasFlag(head, TermFlag::Collapsed)) RecordUndoUnfold(head);
    Unfold(statement);
    unfolded = true;
  });
  if (unfolded) gNotebookCalls.relayoutNotebook(*gCurrentNotebook);
}

Term RevealTerm(Term statement) {
  const ScopedHiliteOff hiliteOff;
  ClearSelection();
  // Read before unfolding, so that the layout is only redone when something has come out.
  const bool wasShown = IsStatementShown(statement);
  Unfold(statement);
  Notebook* notebook = NotebookOfTerm(statement);
  if (notebook && !wasShown) gNotebookCalls.relayoutNotebook(*notebook);
  AddToSelection(statement);
  return statement;
}

void RequireNestingRoom(Term container, Term statement, int between) {
  // How much deeper the contents come to stand. Moving a statement of depth 1 into a container of
  // depth 1 with one theory between puts it at 1 + 1 + 1 = 3, so this is 2, and a theory inside it
  // at depth 2 would come to 4. Only theories count against the limit.
  const int outside = DepthOf(container) + between + 1 - DepthOf(statement);
  ForEachStatement(statement, [&](Term inner) {
    if (IsTheoryTerm(inner) && outside + DepthOf(inner) > kDeepestNesting)
      oRaiseError(Message::NestedTooDeeply);
  });
  // The theories between count too, even when the statement holds none.
  if (DepthOf(container) + between > kDeepestNesting) oRaiseError(Message::NestedTooDeeply);
}

// The statement must not have a parent yet. In a container outside any notebook only the level and
// the insertion count. In a notebook the caches and the layout follow, names that can't see their
// declarations from here are unbound, and then the staleness and definitions of all statements
// inside are brought up to date.
void PlaceStatement(Term statement, Term container, int index, int level) {
  const ScopedHiliteOff hiliteOff;
  Node(statement).level = level;
  InsertTermChild(container, index, statement);
  Notebook* notebook = NotebookOfTerm(container);
  if (!notebook) return;
  NoteTreeChanged(*notebook, statement);
  gNotebookCalls.relayoutBody(container, index);
  UnbindNamesOutOfSight(statement);
  ForEachStatement(statement, KeepStaleness);
  ForEachStatement(statement, NoteDefinition);
}

void BeginNextBehind(Term statement) { gNextBehind = {LastCommandNumber(), statement}; }

void BeginNextAt(const StatementPlace& place) {
  // Looks back for the statement whose group ends at the place, so that SelectionPlace leads there
  // again. For index 3 and level 1 behind levels 0, 1, 2 it passes the 2 and stops at index 1.
  // When the body has none, the theory itself is kept, with isOnTop set.
  int index = place.index - 1;
  while (index > 0 && Node(Child(place.container, index)).level > place.level) --index;
  const bool isOnTop = index < FirstBodyStatementIndex(place.container);
  const Term before = isOnTop ? place.container : Child(place.container, index);
  // A theory with an empty body is not kept, since SelectionPlace would lead into it instead of
  // behind it.
  if (isOnTop || !IsTheoryTerm(before) || !BodyStatements(before).empty())
    gNextBehind = {LastCommandNumber(), before, isOnTop};
}

StatementPlace SelectionPlace(Term anchor) {
  // The given anchor comes first, then the edited comment, the first selected term, the place kept
  // by gNextBehind, and last the root.
  if (!anchor) anchor = gEditedComment ? gEditedComment : FirstSelectedTerm();
  if (!anchor && (anchor = NextBehind()) && gNextBehind.isOnTop)
    return {anchor, FirstBodyStatementIndex(anchor), 0};
  if (!anchor) anchor = gCurrentNotebookRoot;
  const Term statement = anchor ? EnclosingStatement(anchor) : nullptr;
  // Into the root or an empty theory the statement goes inside, at the end. Behind anything else
  // it goes after the whole group, at the same level.
  if (statement && statement == anchor && IsTheoryTerm(anchor) &&
      (!Parent(anchor) || BodyStatements(anchor).empty()))
    return {anchor, ChildCount(anchor), 0};
  if (!statement || !Parent(statement)) oRaiseError(Message::DamagedNotebook);
  const Term container = Parent(statement);
  return {container, OutlineGroupEnd(container, IndexInParent(statement)), ShownLevelOf(statement)};
}

StatementPlace NewStatementPlace() {
  const std::vector<Term> selected =
      gEditedComment ? std::vector{gEditedComment} : SelectedStatements();
  Term anchor =
      selected.empty() ? NextBehind() : *std::ranges::max_element(selected, ComesBeforeInNotebook);
  // From a result this climbs to the statement it was made from, so a new statement starts behind
  // the whole derivation and not among its results.
  if (!anchor || (selected.empty() && gNextBehind.isOnTop)) return SelectionPlace();
  while (const Term origin = OriginOf(anchor)) anchor = origin;
  return SelectionPlace(anchor);
}

void InsertAtSelectionPlace(Term statement, Term anchor) {
  const StatementPlace place = SelectionPlace(anchor);
  PlaceStatement(statement, place.container, place.index, place.level);
}

void InsertAtSelectionPlaceIndented(Term statement, Term anchor) {
  const StatementPlace place = SelectionPlace(anchor);
  PlaceStatement(statement, place.container, place.index,
                 std::min(place.level + 1, kDeepestOutlineLevel));
}

void InsertStatementAtTop(Term statement, Term container) {
  // A comment at the top stays there as the heading, and the statement joins the end of its group
  // at level 1.
  const int top = FirstBodyStatementIndex(container);
  if (top < ChildCount(container) && Is(Child(container, top), Kind::Comment))
    PlaceStatement(statement, container, OutlineGroupEnd(container, top), 1);
  else
    PlaceStatement(statement, container, top, 0);
}

void InsertStatementIntoContainer(Term statement, Term container) {
  PlaceStatement(statement, container, ChildCount(container), 0);
}

Term InsertNewStatement(Term statement, Depth depth) {
  // The place depends on the selection, so it is worked out before that is cleared.
  StatementPlace place = depth == Depth::Same ? NewStatementPlace() : SelectionPlace();
  if (depth == Depth::Deeper) place.level = std::min(place.level + 1, kDeepestOutlineLevel);
  ClearSelection();
  ResetUndoList();
  PlaceStatement(statement, place.container, place.index, place.level);
  RecordUndoInsert(statement);
  return statement;
}

Term LiftStatement(Term statement) {
  // A name that is declared now must not go into a deleted graph.
  if (gNameContextTheory && Encloses(statement, gNameContextTheory)) ClearNameContext();
  const ScopedHiliteOff hiliteOff;
  // The comment edit and the selection entries end before the statement leaves, so that neither
  // points into a tree that is no longer in the notebook.
  if (gEditedComment && Encloses(statement, gEditedComment)) EndCommentEdit();
  RemoveFromSelection(statement);
  const Term container = Parent(statement);
  const int index = IndexInParent(statement);
  RemoveChild(container, index);
  if (Notebook* notebook = NotebookOfTerm(container)) {
    // Queued work and the variable tables of the remaining theories must not refer to the
    // statement either. It isn't freed here: the caller gets it, to place it again or keep it.
    ForEachStatement(statement, [&](Term inner) { notebook->dequeue(inner); });
    ForEachStatement(notebook->root, [&](Term theory) {
      if (IsTheoryTerm(theory)) ForgetInVarTable(theory, statement);
    });
    NoteTreeChanged(*notebook, statement);
    gNotebookCalls.relayoutBody(container, index);
  }
  return statement;
}

void UnbindNamesOutOfSight(Term root) {
  const bool found = UnbindNamesIf(root, [](Term name) {
    // A name sees a declaration only from inside the theory in which the declaration stands. A
    // declaration that stands in no theory is out of sight for every name.
    const Term home = Parent(DeclarationOf(name));
    return !home || !Encloses(home, name);
  });
  if (found) MarkDeclarationsChanged();
}

bool CanBeMadeWithout(Term dependent, Term definition) {
  // A definition at place 0 can't be spared. One at another place can, as long as no step has
  // written it into the formula.
  const int place = SourceIndex(dependent, definition);
  return place != 0 && std::ranges::none_of(
                           DerivationSteps(dependent),
                           [&](const DerivationStep& step) { return HasWrittenIn(step, place); });
}

void CutLinksTo(Term statement) {
  Term root = statement;
  while (Parent(root)) root = Parent(root);

  // Collected first, because the loop below changes the links. Dependents inside the statement go
  // with it and keep theirs.
  std::vector<std::pair<Term, Term>> links;
  bool declares = false;
  ForEachStatement(statement, [&](Term inner) {
    declares |= Is(inner, Kind::Declaration);
    for (Term dependent : DependentsOf(inner))
      if (!Encloses(statement, dependent)) links.emplace_back(dependent, inner);
  });
  std::vector<Term> curves;
  for (const auto& [dependent, source] : links) {
    // Without a declaration a name is still there, and can get another. But a conclusion may have
    // been diverted to one.
    const bool declaresOnly = Is(source, Kind::Declaration) && SourceIndex(dependent, source) != 0;
    // Such a conclusion stays and loses only this source. It goes stale when a value has gone, but
    // not when only a declaration has.
    if (Is(dependent, Kind::Conclusion) && (declaresOnly || CanBeMadeWithout(dependent, source))) {
      // Recorded before the conclusion changes, so that undoing brings back its sources.
      RecordUndoReplace(dependent);
      NoteDeletedValue(dependent, source);
      ForgetSource(dependent, source);
      if (!declaresOnly) GoStale(dependent);
    } else if (IsOwnCurve(dependent) && Sources(dependent).front() == source) {
      // Set aside, because deleting a curve comes back into this function and would change links
      // that are still being gone through.
      curves.push_back(dependent);
    } else {
      if (Is(dependent, Kind::Conclusion))
        SetStatusText(oLoadResString(NotebookString::NoLongerFollows));
      BreakLink(dependent, source);
    }
  }
  // A curve goes from its graph with the line that says it.
  std::ranges::for_each(curves, DeleteStatement);

  if (declares) {
    // Names bound to a declaration in here are freed throughout the tree, and in the terms kept
    // for undo as well, so that none still refers to it when it comes back from there.
    const auto declaredInside = [&](Term name) { return Encloses(statement, DeclarationOf(name)); };
    UnbindNamesIf(root, declaredInside);
    ForEachTermHeldForUndo([&](Term held) { UnbindNamesIf(held, declaredInside); });
  }
  DropNameTables(root);
}

void DropNameTables(Term root) {
  ForEachStatement(root, [](Term inner) {
    if (IsTheoryTerm(inner)) FreeVarTable(inner);
  });
  MarkNamesDirty();
}

void DeleteStatement(Term statement) {
  const ScopedHiliteOff hiliteOff;
  // Must come first: it reaches the root and the dependents through the statement's place in the
  // tree.
  CutLinksTo(statement);
  RecordUndoDelete(statement);
}

void InsertCaseTheory() {
  if (!gCurrentNotebook) return;
  const ScopedHiliteOff hiliteOff;
  ShowDefaultStatusText();  // it may tell of a value that counts in there
  EndCommentEdit();
  // Read before anything is inserted, since both ways below clear the selection.
  const std::vector<Term> selected = SelectedStatements();
  if (selected.empty())
    InsertEmptyCaseTheory();
  else
    EncloseInCaseTheory(selected);
  ShowSelection();
}

void InsertPageBreak() {
  if (!gCurrentNotebook) return;
  // Worked out while the selection still stands. Only the container and index are used: a page
  // break gets level 0 and so belongs to no group.
  const StatementPlace place = SelectionPlace();
  const Term pageBreak = NewPageBreak();
  ResetUndoList();
  PlaceStatement(pageBreak, place.container, place.index, 0);
  RecordUndoInsert(pageBreak);
  // What is begun next comes behind it.
  const ScopedHiliteOff hiliteOff;
  EndCommentEdit();
  ClearSelection();
  AddToSelection(pageBreak);
  ShowSelection();
}
