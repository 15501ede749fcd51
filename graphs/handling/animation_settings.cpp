/*
 * Keeps the range, step and count of an animation in agreement and looks after the statement that
 * holds the variable's present value. SyncAnimationSettings first brings a typed range into the
 * form "name = a...b" and stops there; once the form stands, a later call computes one of the
 * three terms from the other two. The functions that set, add or remove the value share the lookup
 * of FindAnimationValueEquation. Terms are changed in place in the tree, so their layouts are
 * cleared with them, and a change of the variable's name must be followed by
 * MarkDeclarationsChanged.
 */
#include "graphs/handling/animation_settings.h"

#include <cmath>

#include "engine/algebra/formula.h"
#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/range.h"
#include "engine/terms/match.h"
#include "graphs/graph_drawing.h"
#include "graphs/graph_node.h"
#include "graphs/making/plot_terms.h"
#include "notebook/notebook_calls.h"
#include "notebook/plot_settings.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "portable/runtime/scoped.h"
#include "view/executor.h"
#include "view/highlight.h"
#include "view/layout/notation.h"
#include "view/layout/term_layout.h"
#include "view/refresh.h"

using namespace formula;
using enum AnimationSetting;

namespace {

// The selection lets go of `old` and its index is read while it still has its place in the parent.
void Replace(Term old, OwnedTerm fresh) {
  const Term parent = Parent(old);
  RemoveFromSelection(old);
  Put(parent, IndexInParent(old), std::move(fresh));
  ClearTermLayoutUpward(parent);
}

// The term stays the same one, since the caret is in it.
template <class Wrap>
void WrapInPlace(Term term, Wrap wrap) {
  // Parent and index are read first, because `term` is out of the tree while it is being wrapped.
  // Clearing then starts at `term`, so that the new node above it is included.
  const Term parent = Parent(term);
  const int index = IndexInParent(term);
  Put(parent, index, wrap(Take(parent, index)));
  ClearTermLayoutUpward(term);
}

void RenameValueStatement(Term graph, Term name) {
  const Term equation = FindAnimationValueEquation(graph);
  if (!equation || TermsEqual(Child(equation, 0), name)) return;
  RecordUndoReplace(equation);
  Replace(Child(equation, 0), Copy(name));
  MarkDeclarationsChanged();
}

// Makes "name = a...b" of what was typed; false when it had that form.
bool NormaliseAnimationRange(Term graph) {
  const Term slot = AnimationTerm(graph, Range);
  const bool isName = IsAnyName(BaseName(slot));
  const auto openRange = [](OwnedTerm low) { return Binary(Kind::Range, std::move(low), Blank()); };
  if (Is(slot, Kind::Equal)) {
    // Without a name on the left the term stays as typed, and true keeps the caller from computing
    // with it.
    if (!IsAnyName(BaseName(Child(slot, 0)))) return true;
    RenameValueStatement(graph, Child(slot, 0));
    if (IsRangeEquation(slot)) return false;
    // "t = 3" becomes "t = 3...", with a blank for the high end.
    WrapInPlace(Child(slot, 1), openRange);
    return true;
  }
  if (isName) RenameValueStatement(graph, slot);
  // A typed "t" becomes the left side, with both ends blank. A typed "3" becomes the low end if
  // the value statement can lend its name, as in "t = 3...".
  const Term value = isName ? nullptr : FindAnimationValueEquation(graph);
  WrapInPlace(slot, [&](OwnedTerm typed) {
    return value ? Binary(Kind::Equal, Copy(Child(value, 0)), openRange(std::move(typed)))
                 : Binary(Kind::Equal, std::move(typed), openRange(Blank()));
  });
  return true;
}

// A copy to compute with. Raises for what is half typed, so that nothing is asked about it.
OwnedTerm Operand(Term term) {
  OwnedTerm copy = Own(ResolveNamesInTerm(CopyTerm(SkipParentheses(term))));
  // A part that is still a bare name after resolving, or a placeholder, raises; Attempt in
  // Recompute catches that and the target becomes blank.
  WalkTermTree(copy, [](Term part) {
    if (Is(part, Kind::Name) || IsPlaceholderTerm(part)) oRaiseError(Message::BadRangeSpec);
    if (Is(part, Kind::Numeral)) NormalizeNameOrNumeral(part);
  });
  return copy;
}

// 10.7 gives 10, and a symbolic count passes unchanged. From 2147483647 upward in size the result
// stays a Real, as an Int has no room for everything beyond.
OwnedTerm FloorNumberTerm(OwnedTerm term) {
  if (!IsSignedRealTerm(term)) return term;
  const double whole = std::floor(EvaluateToReal(term));
  return std::abs(whole) < std::numeric_limits<std::int32_t>::max() ? Int(whole) : Real(whole);
}

// One way both ends are frames; in a cycle the last would repeat the first.
void Recompute(Term graph, Term target, AnimationSetting setting, bool isCycle) {
  const Term range = Child(AnimationTerm(graph, Range), 1);
  const auto span = [&] { return Operand(Child(range, 1)) - Operand(Child(range, 0)); };
  const auto step = [&] { return Operand(AnimationTerm(graph, Step)); };
  const auto steps = [&] {
    // For 0...10 and 11 frames the step is 10 / 10 = 1 one way, but 10 / 11 in a cycle.
    return FloorNumberTerm(Operand(AnimationTerm(graph, Count))) - Int(isCycle ? 0 : 1);
  };
  const auto build = [&] {
    if (setting == Step) return span() / steps();
    if (setting == Range) return Operand(Child(range, 0)) + steps() * step();
    // Count is asked for only in a cycle, where it equals the number of steps, so nothing is added
    // to the quotient. A step of 0 gives a blank instead of a division by zero.
    return FiniteValueOf(step()) == Complex(0) ? Blank() : span() / step();
  };
  const ScopedSet context(gNameContextTheory, graph);
  std::optional<OwnedTerm> result = Attempt([&] { return Simplified(Expanded(build())); });
  Replace(target, result ? std::move(*result) : Blank());
}

Term InsertValueStatement(Term graph) {
  const Term statement =
      NewAssumption(MakeEquation(CopyTerm(AnimationVariable(graph)), NewIntegerTerm(0)));
  SetWorkingBit(statement, true);
  SetStatementBit(statement, StatementBit::GraphGenerated);
  InsertStatementAtTop(statement, graph);
  return StatementBody(statement);
}

}  // namespace

Term AnimationVariable(Term graph) {
  const Term range = AnimationTerm(graph, Range);
  return Is(range, Kind::Equal) ? Child(range, 0) : nullptr;
}

void RequireAnimationRange(Term graph) {
  const Term range = AnimationTerm(graph, Range);
  if (!IsRangeEquation(range)) RaiseErrorAtTerm(Message::BadRangeSpec, range);
}

Term FindAnimationValueEquation(Term graph) {
  const Term variable = AnimationVariable(graph);
  Term found = nullptr;
  for (const Term statement : BodyStatements(graph)) {
    const Term equation = Is(statement, Kind::Assumption) ? StatementBody(statement) : nullptr;
    if (!Is(equation, Kind::Equal)) continue;
    // The statement with the bit wins wherever it stands and whatever its left side is, so
    // SetAnimationValue has to compare the names itself.
    if (HasStatementBit(statement, StatementBit::GraphGenerated)) return equation;
    if (!found && variable && TermsEqual(Child(equation, 0), variable)) found = equation;
  }
  return found;
}

void SetAnimationValue(Term graph, double value) {
  const ScopedHiliteOff hiliteOff;
  Term equation = FindAnimationValueEquation(graph);
  if (!equation) {
    equation = InsertValueStatement(graph);
    NoteArrivalForUndo(Parent(equation));
  }
  const Term statement = Parent(equation);
  if (const Term variable = AnimationVariable(graph); !TermsEqual(Child(equation, 0), variable)) {
    Replace(Child(equation, 0), Copy(variable));
    MarkDeclarationsChanged();
  }
  // A statement without the bit was found by its matching name, so nothing in it has changed yet
  // and Undo records it as typed.
  if (!HasStatementBit(statement, StatementBit::GraphGenerated)) {
    // What was typed gives way, and Undo brings it back.
    StartUndoForReplace(statement);
    SetStatementBit(statement, StatementBit::GraphGenerated);
  }
  const bool isShown = PlacedBox(statement).has_value();
  // The notebook need not be the current one.
  for (SelectionEntry& entry : NotebookOfTerm(graph)->selection)
    if (entry.term && Encloses(Child(equation, 1), entry.term)) entry = {equation};
  // The loop above has moved any selection out of the old right side, which is replaced here.
  Put(equation, 1, Real(value));
  if (isShown)
    RelayoutTerm(statement);
  else
    ClearTermLayouts(statement);
  InvalidatePlotSamples(graph);
}

void AddAnimationValueStatement(Term graph) {
  if (const Term equation = FindAnimationValueEquation(graph)) {
    RecordUndoReplace(equation);
    // With the bit set, SetAnimationValue makes no undo record of its own for the frames that
    // follow.
    SetStatementBit(Parent(equation), StatementBit::GraphGenerated);
  } else {
    RecordUndoInsert(Parent(InsertValueStatement(graph)));
  }
}

void RemoveAnimationValueStatement(Term graph) {
  const Term equation = FindAnimationValueEquation(graph);
  if (!equation) return;
  ClearDependencies(graph);
  DeleteStatement(Parent(equation));
  MarkDeclarationsChanged();
}

void SyncAnimationSettings(Term graph, Term edited) {
  const auto isEdited = [&](AnimationSetting setting) {
    return edited ? Encloses(AnimationTerm(graph, setting), edited) : setting == Range;
  };
  if (gMultiEdit || !(isEdited(Range) || isEdited(Step) || isEdited(Count))) return;
  // True means that an end is still blank or the name is missing, so there is nothing to compute
  // from yet.
  if (isEdited(Range) && NormaliseAnimationRange(graph)) return;
  const Term range = AnimationTerm(graph, Range);
  if (!IsRangeEquation(range)) return;

  // In a cycle an edited step changes the count: 0...10 by 2 gives 5. One way it moves the high
  // end: 11 frames from 0 by 2 end at 0 + 10 * 2 = 20. An edited range changes the step in both
  // modes.
  const bool isCycle = GraphButtonValue(graph, GraphButton::Mode) == kAnimateInCycle;
  if (isCycle && isEdited(Step))
    Recompute(graph, AnimationTerm(graph, Count), Count, isCycle);
  else if (isCycle || isEdited(Range))
    Recompute(graph, AnimationTerm(graph, Step), Step, isCycle);
  else
    Recompute(graph, Child(Child(range, 1), 1), Range, isCycle);
}
