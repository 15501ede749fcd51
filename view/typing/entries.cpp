#include "view/typing/entries.h"

#include "engine/terms/payload.h"

std::vector<Term> CoveredChildren(const SelectionEntry& entry) {
  std::vector<Term> covered;
  if (IsChildRange(entry)) {
    const EntryRange range(entry);
    for (int i = range.first; i < range.end; ++i) covered.push_back(Child(entry.term, i));
  } else if (IsMatrixBlock(entry)) {
    const MatrixBlock block = UnpackMatrixSelection(entry.term, entry.code);
    const auto [rows, columns] = GetMatrixDims(entry.term);
    for (int row = block.firstRow; row < std::min(block.endRow, rows); ++row)
      for (int column = block.firstColumn; column < std::min(block.endColumn, columns); ++column)
        covered.push_back(MatrixElement(entry.term, row, column));
  }
  std::erase(covered, nullptr);
  return covered;
}

SelectionEntry Simplified(const SelectionEntry& entry) {
  const Term term = entry.term;
  if (IsTextEntry(entry)) {
    const EntryRange range(entry);
    if (range.isAll() && !range.isEmpty()) return {term};
    return {term, RangeCode(range.first, range.end)};
  }
  if (IsChildRange(entry) && IsCaret(entry)) {
    const int gap = EntryRange(entry).first;
    return gap == 0 ? CaretBefore(Child(term, 0)) : CaretAfter(Child(term, gap - 1));
  }
  if (IsChildRange(entry) || IsMatrixBlock(entry)) {
    const std::vector<Term> covered = CoveredChildren(entry);
    if (covered.empty() || std::ssize(covered) == ChildCount(term)) return {term};
    return covered.size() == 1 ? SelectionEntry{covered[0]} : entry;
  }
  if (IsPlaceholderTerm(term))
    return entry.code == kTypedPlaceholder ? entry : SelectionEntry{term};
  return IsCaretCode(entry.code) && !IsStatementTerm(term) ? entry : SelectionEntry{term};
}
