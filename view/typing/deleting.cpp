// What Backspace does at each place in a formula.
#include <algorithm>
#include <optional>
#include <string>

#include "engine/terms/build.h"
#include "engine/terms/numbers.h"
#include "notebook/notebook_calls.h"
#include "notebook/tree.h"
#include "view/layout/typed_brackets.h"
#include "view/typing/edit.h"
#include "view/typing/entries.h"
#include "view/typing/lines.h"
#include "view/typing/run.h"
#include "view/typing/select.h"

namespace {

SelectionEntry Blank(Edit& edit, Term term) { return {edit.replace(term, NewPlaceholderTerm())}; }

// After children of a row have gone from before `index`.
SelectionEntry CloseGap(Edit& edit, Term row, int index) {
  if (ChildCount(row) == 0) return Blank(edit, row);
  Term neighbour = Child(row, std::max(0, index - 1));
  if (ChildCount(row) == 1) neighbour = edit.keepOnly(row, 0);
  return index > 0 ? LastStop(neighbour) : FirstStop(neighbour);
}

SelectionEntry RemoveChildren(Edit& edit, Term row, int first, int end) {
  for (int i = end; i-- > first;) edit.remove(Child(row, i));
  return CloseGap(edit, row, first);
}

// Whole rows or whole columns go; any other block is emptied.
SelectionEntry DeleteBlock(Edit& edit, const SelectionEntry& entry) {
  const Term matrix = entry.term;
  const auto [rows, columns] = GetMatrixDims(matrix);
  const std::vector<Term> covered = CoveredChildren(entry);
  const int first = IndexInParent(covered.front());
  const int last = IndexInParent(covered.back());
  // The engine frees what it takes out, so the edit takes the elements first.
  for (const Term element : covered) Blank(edit, element);

  if (last % columns - first % columns + 1 == columns) {
    for (int row = last / columns; row >= first / columns; --row) DeleteMatrixRow(matrix, row);
    return CloseGap(edit, matrix, first);
  }
  if (last / columns - first / columns + 1 == rows) {
    for (int column = last % columns; column >= first; --column) DeleteMatrixColumn(matrix, column);
    return CloseGap(edit, matrix, first);
  }
  return {Child(matrix, first)};
}

bool IsVector(Term term) {
  return Is(term, Kind::Matrix) && !Is(Parent(term), Kind::Conditional) && ChildCount(term) > 1 &&
         (GetMatrixDims(term).rows == 1 || GetMatrixDims(term).columns == 1);
}

// One that has others under it is not empty: they would go with it.
bool IsEmptyStatement(Term statement) {
  return !IsTheoryTerm(statement) && std::ranges::all_of(Children(statement), IsPlaceholderTerm) &&
         OutlineGroup(statement).size() == 1;
}

SelectionEntry RemovePlaceholder(Edit& edit, Term placeholder) {
  constexpr int kUpperLimit = 2;
  const Term parent = Parent(placeholder);
  const int index = IndexInParent(placeholder);
  if (IsStatementTerm(parent)) {
    if (!IsEmptyStatement(parent)) return {placeholder};
    SelectionEntry next = EndOfLineAbove(parent);
    // As below a graph. When nothing follows, the caret goes back above the graph.
    if (!next.term) next = NextStop({placeholder}, 1);
    const bool isOnlyLine = BodyStatements(Parent(parent)).size() == 1;  // of a case
    if (next.term == placeholder && !isOnlyLine) next = NextStop({placeholder}, -1);
    // Once a text changes, Undo could not bring back what these keys have deleted so far.
    const bool wouldBeLost = Is(next.term, Kind::Comment) && TypingRun::current().isUndoStepOpen;
    if (wouldBeLost || next.term == placeholder) {
      gNotebookCalls.beep();
      return {placeholder};
    }
    edit.deleteStatement(parent);
    TypingRun::current().endsAtResult = Is(EnclosingStatement(next.term), Kind::Conclusion);
    return next;
  }
  if (IsSubtracted(parent)) return RemovePlaceholder(edit, Blank(edit, parent).term);
  if (IsNaryTerm(parent) || (Is(parent, Kind::EvaluateAt) && index == kUpperLimit))
    return RemoveChildren(edit, parent, index, index + 1);
  if (IsBinaryTerm(parent)) {
    const Term other = edit.keepOnly(parent, 1 - index);
    return index > 0 ? LastStop(other) : FirstStop(other);
  }
  // Backspace after a comma takes back the comma, not the whole list.
  if (IsVector(parent)) {
    const int side = IsRowMatrix(parent) ? index : 0;
    const MatrixBlock block{side, index - side, side + 1, index - side + 1};
    if (const int code = MatrixBlockCode(parent, block); !IsWholeCode(code))
      return DeleteBlock(edit, {parent, code});
  }
  // What holds more, such as a table of values or an integral, is only selected, for one more key.
  const bool isEmpty = std::ranges::all_of(Children(parent), IsPlaceholderTerm);
  return isEmpty ? Blank(edit, parent) : SelectionEntry{parent};
}

// ---- At a caret before a term

SelectionEntry StepLeft(const SelectionEntry& entry) {
  const SelectionEntry stop = NextStop(entry, -1);
  return EnclosingStatement(stop.term) == EnclosingStatement(entry.term) ? stop : entry;
}

// Where a dot shows, that is what Backspace is after. Only two numbers can do without it; elsewhere
// the caret comes into the gap, where what is typed takes the place of the dot.
SelectionEntry DeleteBetweenFactors(Edit& edit, Term right) {
  const Term product = Parent(right);
  const int gap = IndexInParent(right);
  const Term left = Child(product, gap - 1);
  if (FactorGap(left, right) != Gap::Dot) return DeleteAtEntry(edit, LastStop(left));
  const SelectionEntry caret = FirstStop(right);
  const SelectionEntry joined = JoinNumbers(edit, caret);
  return joined == caret ? SelectionEntry{product, RangeCode(gap, gap)} : joined;
}

// x^2 -> x 2, and likewise for an index, a denominator and an argument
SelectionEntry MakeFactorsOf(Edit& edit, Term operation) {
  const Term product = edit.replace(
      operation, MakeProduct(CopyTerm(Child(operation, 0)), CopyTerm(Child(operation, 1))));
  const Term second = Child(product, 1);
  if (Is(Parent(product), Kind::Product)) edit.dissolve(product);
  return JoinNumbers(edit, FirstStop(second));
}

SelectionEntry RemoveCommaBefore(Edit& edit, Term element) {
  const Term list = Parent(element);
  const SelectionEntry caret = AppendToLine(edit, Child(list, IndexInParent(element) - 1), element);
  RemovePlaceholder(edit, Blank(edit, element).term);
  return caret;
}

// A sum cannot stand in an integrand without brackets, nor under a limit sign.
bool CanSpillOver(Term bracketed) {
  const Term parent = Parent(bracketed);
  if (!IsLineOperation(parent)) return IsBase(bracketed);
  return !std::ranges::any_of(Children(parent), EndsIntegrand);
}

SelectionEntry RemoveTypedBrackets(Edit& edit, Term brackets) {
  return CanSpillOver(brackets) ? RemoveBrackets(edit, brackets)
                                : FirstStop(edit.keepOnly(brackets, 0));
}

// What stands left of the term in its parent goes; nothing when the parent begins with the term.
std::optional<SelectionEntry> DeleteLeftOf(Edit& edit, Term term, const SelectionEntry& caret) {
  const Term parent = Parent(term);
  const bool isFirst = IndexInParent(term) == 0;
  if (IsStatementTerm(parent)) return caret;
  if (Is(parent, Kind::Negation)) return RemoveSignBefore(edit, term);
  if (isFirst && (IsLineOperation(parent) || IsBase(term) || Is(parent, Kind::Quotient)))
    return std::nullopt;

  switch (KindOf(parent)) {
    case Kind::Product: return DeleteBetweenFactors(edit, term);
    case Kind::Parentheses: return RemoveTypedBrackets(edit, parent);
    case Kind::AbsoluteValue:
    case Kind::SquareRoot:
    case Kind::Root: return isFirst ? FirstStop(edit.keepOnly(parent, 0)) : StepLeft(caret);
    case Kind::Power:
    case Kind::Subscript:
    case Kind::Quotient:
    case Kind::Application: return MakeFactorsOf(edit, parent);
    default: break;
  }
  if (IsLineOperation(parent)) return RemoveSignBefore(edit, term);
  const bool followsComma = IsVector(parent) && IsRowMatrix(parent) && !isFirst;
  return followsComma ? RemoveCommaBefore(edit, term) : StepLeft(caret);
}

SelectionEntry DeleteBefore(Edit& edit, const SelectionEntry& caret) {
  for (Term term = caret.term;; term = Parent(term)) {
    if (term != caret.term && IsBracketed(term))
      return IsLineOperation(term) && CanSpillOver(term) ? RemoveBrackets(edit, term)
                                                         : StepLeft(caret);
    if (const std::optional<SelectionEntry> result = DeleteLeftOf(edit, term, caret))
      return *result;
  }
}

// ---- At a caret after a term

// After a closing bracket, or the end of a large operator, the caret only goes inside.
SelectionEntry DeleteAfter(Edit& edit, Term term) {
  if (IsAtomTerm(term)) return Blank(edit, term);
  if (HasFlag(term, TermFlag::Collapsed) || ChildCount(term) == 0) return {term};
  const Term last = LastChild(term);
  if (IsBracketed(term)) return LastStop(last);
  if (AreBracketsHidden(term)) return DeleteAtEntry(edit, LastStop(last));
  switch (KindOf(term)) {
    case Kind::Factorial:
    case Kind::Adjoint: return LastStop(edit.keepOnly(term, 0));
    case Kind::Power:
    case Kind::Subscript:
    case Kind::Quotient:
    case Kind::SquareRoot: return DeleteAtEntry(edit, LastStop(last));
    default: break;
  }
  if (IsLineOperation(term)) return DeleteAtEntry(edit, LastStop(last));
  return Is(last, Kind::Matrix) && !Is(term, Kind::Matrix) ? DeleteAfter(edit, last)
                                                           : LastStop(last);
}

}  // namespace

SelectionEntry DeleteAtEntry(Edit& edit, const SelectionEntry& entry) {
  const Term term = entry.term;
  if (IsPlaceholderTerm(term)) return RemovePlaceholder(edit, term);
  if (IsMatrixBlock(entry)) return DeleteBlock(edit, entry);
  if (IsWholeCode(entry.code)) return Blank(edit, term);
  if (entry == CaretBefore(term)) return DeleteBefore(edit, entry);
  if (entry.code == kCaretAfter) return DeleteAfter(edit, term);

  const EntryRange range(edit.showAllDigits(entry));
  if (IsChildRange(entry)) return RemoveChildren(edit, term, range.first, range.end);
  return ReplaceCharacters(edit, {term, RangeCode(range.first - range.isEmpty(), range.end)}, "");
}
