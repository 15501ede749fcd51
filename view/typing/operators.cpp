#include "view/typing/operators.h"

#include <string>

#include "engine/terms/build.h"
#include "portable/runtime/error.h"
#include "view/executor.h"
#include "view/typing/entries.h"

namespace {

using Form = Operator::Form;

enum class Side { Before, After };

bool IsInsideText(const SelectionEntry& entry) {
  if (!IsTextEntry(entry)) return false;
  const EntryRange range(entry);
  return range.first > 0 && range.first < range.length;
}

bool IsCaretBefore(const SelectionEntry& entry) {
  return IsTextEntry(entry) ? EntryRange(entry).end == 0 : entry.code == kCaretBefore;
}

// Shortens the leaf and returns a new one with the rest of its text.
OwnedTerm SplitOff(Edit& edit, Term leaf, int position) {
  const std::string text = ShownText(leaf);
  edit.setText(leaf, text.substr(0, position));
  const std::string rest = text.substr(position);
  return OwnedTerm(IsAnyName(leaf) ? NewNameTerm(rest) : NewNumeralTerm(rest));
}

void PlaceBinary(Edit& edit, Term term, Kind kind, OwnedTerm operand, Side side) {
  const bool after = side == Side::After;
  const bool joins = kind == Kind::Sum || kind == Kind::Product;
  if (joins && Is(Parent(term), kind)) {
    edit.insert(Parent(term), IndexInParent(term) + after, operand.release());
  } else if (joins && Is(term, kind)) {
    edit.insert(term, after ? ChildCount(term) : 0, operand.release());
  } else {
    edit.wrap(term, [&](Term t) {
      return after ? NewBinaryTerm(kind, t, operand.release())
                   : NewBinaryTerm(kind, operand.release(), t);
    });
  }
}

// The operand goes beside the term in a new column, or to the start of a new row.
void PlaceInMatrix(Edit& edit, Term term, Form form, OwnedTerm operand, Side side) {
  if (!Is(Parent(term), Kind::Matrix)) edit.wrap(term, MakeRowVector1);
  const Term matrix = Parent(term);
  const auto [rows, columns] = GetMatrixDims(matrix);
  if ((rows + 1) * (columns + 1) > kMaxChildren) oRaiseError(Message::TooManyTerms);
  int row = IndexInParent(term) / columns;
  int column = IndexInParent(term) % columns;

  edit.willChange(matrix);
  if (form == Form::Column) {
    InsertMatrixColumn(matrix, column += side == Side::After);
  } else {
    InsertMatrixRow(matrix, row += side == Side::After);
    column = 0;
  }
  SetChild(matrix, row * GetMatrixDims(matrix).columns + column, operand.release());
  for (int i = 0; i < ChildCount(matrix); ++i)
    if (!Child(matrix, i)) SetChild(matrix, i, NewPlaceholderTerm());
}

void Place(Edit& edit, Term term, Operator op, OwnedTerm operand, Side side) {
  if (op.form == Form::Column || op.form == Form::Row)
    return PlaceInMatrix(edit, term, op.form, std::move(operand), side);
  if (op.form == Form::Subtraction && side == Side::After)
    operand = OwnedTerm(MakeNegation(operand.release()));
  if (op.form == Form::RangeEquation && side == Side::After)
    operand = OwnedTerm(MakeRange(operand.release(), NewPlaceholderTerm()));
  PlaceBinary(edit, term, op.kind, std::move(operand), side);
}

// Whether an operator typed at the end of a child stays inside the parent.
bool Holds(Term parent, Term child, Operator op) {
  constexpr std::string_view kHoldingUnlessFortranish = "^_/!%$ajsxp|m)";
  const Kind kind = KindOf(parent);
  if (IsStatementTerm(parent) || kind == Kind::Parentheses || kind == Kind::Conditional ||
      AreOpenBars(parent))
    return true;
  if (kind == Kind::Application) return IndexInParent(child) == 1 || op.kind == Kind::Subscript;
  if (kind == Kind::Matrix &&
      (op.kind == Kind::Matrix || !IsRowMatrix(parent) || Is(Parent(parent), Kind::Conditional)))
    return true;
  if (child != LastChild(parent)) return true;
  if (!gFortranish &&
      kHoldingUnlessFortranish.find(static_cast<char>(kind)) != std::string_view::npos)
    return true;
  const int margin = KindPrecedence(kind) - KindPrecedence(op.kind);
  return margin < 0 || (margin == 0 && op.kind == Kind::Power);
}

Term Climb(Term term, Operator op) {
  while (!Holds(Parent(term), term, op)) term = Parent(term);
  return term;
}

Term GroupChildren(Edit& edit, const SelectionEntry& entry) {
  const EntryRange range(entry);
  edit.willChange(entry.term);
  const Term group = NewNaryTerm(KindOf(entry.term), range.end - range.first);
  for (int i = 0; i < ChildCount(group); ++i)
    SetChild(group, i, DetachChild(entry.term, range.first + i));
  RemoveChildRange(entry.term, range.first + 1, range.end);
  SetChild(entry.term, range.first, group);
  return group;
}

Term IsolateCharacters(Edit& edit, const SelectionEntry& entry) {
  const EntryRange range(entry);
  CutAtCaret(edit, CaretIn(entry.term, range.end));
  if (range.first == 0) return entry.term;
  CutAtCaret(edit, CaretIn(entry.term, range.first));
  return Child(Parent(entry.term), IndexInParent(entry.term) + 1);
}

// For an entry that is no caret.
Term SelectedAsTerm(Edit& edit, const SelectionEntry& entry) {
  if (IsTextEntry(entry)) return IsolateCharacters(edit, entry);
  if (IsChildRange(entry)) return GroupChildren(edit, entry);
  return IsMatrixBlock(entry) ? CoveredChildren(entry).front() : entry.term;
}

Term FirstOperand(Edit& edit, const SelectionEntry& entry, Operator op) {
  if (IsCaret(entry) || (IsPlaceholderTerm(entry.term) && entry.code == kTypedPlaceholder))
    return IsCaretBefore(entry) ? entry.term : Climb(entry.term, op);
  if (IsChildRange(entry) && Is(entry.term, op.kind)) return CoveredChildren(entry).back();
  return SelectedAsTerm(edit, entry);
}

char CharacterOf(Operator op) {
  switch (op.form) {
    case Form::Subtraction: return '-';
    case Form::Column: return ',';
    case Form::Row: return ';';
    default: return static_cast<char>(op.kind);
  }
}

Term FirstPlaceholder(Term term) {
  if (!term || IsPlaceholderTerm(term)) return term;
  if (HasFlag(term, TermFlag::Collapsed)) return nullptr;
  for (const Term child : Children(term))
    if (const Term found = FirstPlaceholder(child)) return found;
  return nullptr;
}

}  // namespace

SelectionEntry CutAtCaret(Edit& edit, const SelectionEntry& entry) {
  if (!IsInsideText(entry)) return entry;
  // The second factor is there first, so that no text is lost when there is no room for it.
  const int position = EntryRange(entry).first;
  const Term second = NewPlaceholderTerm();
  PlaceBinary(edit, entry.term, Kind::Product, OwnedTerm(second), Side::After);
  edit.replace(second, SplitOff(edit, entry.term, position).release());
  return CaretAfter(entry.term);
}

SelectionEntry PlaceOperator(Edit& edit, const SelectionEntry& entry, Operator op) {
  const bool before = IsCaret(entry) && IsCaretBefore(entry);
  const bool cuts = IsCaret(entry) && IsInsideText(entry);
  SelectionEntry result;
  if (op.form == Form::Postfix) {
    const Term operand = before ? OperandPlace(edit, entry)
                                : FirstOperand(edit, cuts ? CutAtCaret(edit, entry) : entry, op);
    const Term made = edit.wrap(operand, [&](Term t) { return NewUnaryTerm(op.kind, t); });
    result = EntryOfInserted(made);
  } else if (op.form == Form::Subtraction && before) {
    edit.wrap(entry.term, MakeNegation);
    result = entry;
  } else {
    const Term first = FirstOperand(edit, entry, op);
    result = {NewPlaceholderTerm()};
    Place(edit, first, op, OwnedTerm(result.term), before ? Side::Before : Side::After);
    if (cuts) {
      OwnedTerm rest = SplitOff(edit, entry.term, EntryRange(entry).first);
      result = CaretBefore(edit.replace(result.term, rest.release()));
    }
  }
  gLastTypedOperator = CharacterOf(op);
  return result;
}

Term OperandPlace(Edit& edit, const SelectionEntry& entry) {
  if (!IsCaret(entry)) return SelectedAsTerm(edit, entry);
  return PlaceOperator(edit, CutAtCaret(edit, entry), {Kind::Product}).term;
}

SelectionEntry EntryOfInserted(Term inserted) {
  const Term placeholder = FirstPlaceholder(inserted);
  return placeholder ? SelectionEntry{placeholder} : CaretAfter(inserted);
}
