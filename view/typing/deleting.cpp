// What Backspace does at each place in a formula.
#include <algorithm>

#include "engine/terms/build.h"
#include "view/typing/edit.h"
#include "view/typing/entries.h"
#include "view/typing/select.h"

namespace {

SelectionEntry Blank(Edit& edit, Term term) { return {edit.replace(term, NewPlaceholderTerm())}; }

Term KeepOnly(Edit& edit, Term parent, int index) {
  edit.willChange(parent);
  return edit.replace(parent, DetachChild(parent, index));
}

// After children of a row have gone from before `index`.
SelectionEntry CloseGap(Edit& edit, Term row, int index) {
  if (ChildCount(row) == 0) return Blank(edit, row);
  Term neighbour = Child(row, std::max(0, index - 1));
  if (ChildCount(row) == 1) neighbour = KeepOnly(edit, row, 0);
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

SelectionEntry RemovePlaceholder(Edit& edit, Term placeholder) {
  constexpr int kUpperLimit = 2;
  const Term parent = Parent(placeholder);
  const int index = IndexInParent(placeholder);
  if (IsStatementTerm(parent)) {
    if (IsTheoryTerm(parent) || !std::ranges::all_of(Children(parent), IsPlaceholderTerm))
      return {placeholder};
    edit.deleteStatement(parent);
    return {};
  }
  if (IsNaryTerm(parent) || (Is(parent, Kind::EvaluateAt) && index == kUpperLimit))
    return RemoveChildren(edit, parent, index, index + 1);
  if (IsBinaryTerm(parent)) {
    const Term other = KeepOnly(edit, parent, 1 - index);
    return index > 0 ? LastStop(other) : FirstStop(other);
  }
  // Backspace after a comma takes back the comma, not the whole list.
  if (IsVector(parent)) {
    const int side = IsRowMatrix(parent) ? index : 0;
    const MatrixBlock block{side, index - side, side + 1, index - side + 1};
    if (const int code = MatrixBlockCode(parent, block); !IsWholeCode(code))
      return DeleteBlock(edit, {parent, code});
  }
  return Blank(edit, parent);
}

}  // namespace

SelectionEntry DeleteAtEntry(Edit& edit, const SelectionEntry& entry) {
  const Term term = entry.term;
  if (IsPlaceholderTerm(term)) return RemovePlaceholder(edit, term);
  if (IsMatrixBlock(entry)) return DeleteBlock(edit, entry);
  if (IsWholeCode(entry.code)) return Blank(edit, term);
  if (entry == CaretBefore(term)) return NextStop(entry, -1);
  if (entry.code == kCaretAfter) return IsAtomTerm(term) ? Blank(edit, term) : SelectionEntry{term};

  const EntryRange range(entry);
  if (IsChildRange(entry)) return RemoveChildren(edit, term, range.first, range.end);
  return ReplaceCharacters(edit, {term, RangeCode(range.first - range.isEmpty(), range.end)}, "");
}
