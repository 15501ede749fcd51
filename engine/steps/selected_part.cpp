/*
 * Turns a selection code into the terms it stands for, and finds terms again by their child
 * numbers. What SelectedTerms returns still hangs in its tree, so GroupTerms can move such a run
 * under a node of its own without copying it. A path from PathTo leads PartAt back to the same
 * place as long as the child numbers along it stay the same.
 */
#include "engine/steps/selected_part.h"

#include <algorithm>

#include "engine/names/term_class.h"
#include "engine/terms/build.h"
#include "portable/runtime/error.h"

namespace {

// The bytes of a block's code, from the highest: first row and column, end row and column.
Term ElementOrMatrix(Term matrix, int code) {
  // Code 0x01020203 gives row 1, column 2, end row 2 and end column 3, hence one element; a larger
  // block stands for the whole matrix.
  const auto byte = [&](int place) { return code >> 8 * place & 0xFF; };
  const int row = byte(3), column = byte(2);
  if (byte(1) != row + 1 || byte(0) != column + 1) return matrix;
  const MatrixDims dims = GetMatrixDims(matrix);
  if (row >= dims.rows || column >= dims.columns) oRaiseError(Message::SelectionGone);
  return MatrixElement(matrix, row, column);
}

bool IsOperator(Term factor) { return TermClass(factor) == NameClass::Operator; }

}  // namespace

TermPath PathTo(Term root, Term part) {
  TermPath path;
  for (; part != root; part = Parent(part)) path.push_back(IndexInParent(part));
  std::ranges::reverse(path);
  return path;
}

Term PartAt(Term root, const TermPath& path) {
  for (int index : path) root = Child(root, index);
  return root;
}

std::vector<Term> SelectedTerms(SelectedPart part) {
  const auto [term, code] = part;
  if (IsCaretCode(code)) return {};
  if (IsWholeCode(code)) return {term};
  if (Is(term, Kind::Matrix)) return {ElementOrMatrix(term, code)};
  if (!IsNaryTerm(term)) return {term};

  const int first = FirstOfRangeCode(code), end = EndOfRangeCode(code);
  if (first < 0 || first > end || end > ChildCount(term)) oRaiseError(Message::SelectionGone);
  if (end - first == ChildCount(term)) return {term};
  const auto run = Children(term).subspan(first, end - first);
  // An operator acts on the factors after it: d/dx f cut out of d/dx f g would lose g. A run up to
  // the end of the product loses nothing.
  if (Is(term, Kind::Product) && end < ChildCount(term) && std::ranges::any_of(run, IsOperator))
    oRaiseError(Message::OperatorNeedsOperands);
  return {run.begin(), run.end()};
}

Term GroupTerms(std::span<const Term> run) {
  if (run.size() == 1) return run.front();
  Term row = Parent(run.front());
  const int first = IndexInParent(run.front());
  Term group = NewNaryTerm(KindOf(row), static_cast<int>(run.size()));
  // For b, c in a + b + c + d, slots 1 and 2 are emptied, slot 2 is closed up, and slot 1 takes
  // the group.
  for (int i = 0; i < ChildCount(group); ++i) SetChild(group, i, DetachChild(row, first + i));
  RemoveChildRange(row, first + 1, first + ChildCount(group));
  SetChild(row, first, group);
  return group;
}
