// What the code of a selection entry means for the kind of its term.
#pragma once

#include <algorithm>

#include "notebook/selection.h"
#include "view/layout/notation.h"

// A "?" that has just been typed: selected, with the caret after it.
inline constexpr int kTypedPlaceholder = RangeCode(1, 1);

inline SelectionEntry CaretIn(Term term, int position) {
  return {term, RangeCode(position, position)};
}

inline bool IsSmallLetter(int key) { return key >= 'a' && key <= 'z'; }
// Of the keys and codes that go on with a number.
inline bool IsNumberCharacter(int key) { return (key >= '0' && key <= '9') || key == '.'; }

// The formula of a statement in which the term lies.
inline Term WholeFormula(Term term) {
  while (!IsStatementTerm(Parent(term))) term = Parent(term);
  return term;
}

// Characters of a text, or children.
inline int LengthOf(Term term) {
  return HoldsText(term) ? static_cast<int>(ShownText(term).size()) : ChildCount(term);
}

inline SelectionEntry CaretAfter(Term term) {
  return HoldsText(term) ? CaretIn(term, LengthOf(term)) : SelectionEntry{term, kCaretAfter};
}
inline SelectionEntry CaretBefore(Term term) {
  return HoldsText(term) ? CaretIn(term, 0) : SelectionEntry{term, kCaretBefore};
}
inline bool IsCaretAfter(const SelectionEntry& entry) { return entry == CaretAfter(entry.term); }
inline bool IsCaretBefore(const SelectionEntry& entry) { return entry == CaretBefore(entry.term); }

// The characters or children that an entry covers, kept within those that there are.
struct EntryRange {
  explicit EntryRange(const SelectionEntry& entry)
      : length(LengthOf(entry.term)),
        first(std::clamp(SelectionRangeStart(entry, length), 0, length)),
        end(std::clamp(SelectionRangeEnd(entry, length), first, length)) {}

  bool isEmpty() const { return first == end; }
  bool isAll() const { return first == 0 && end == length; }

  int length, first, end;
};

inline bool IsTextEntry(const SelectionEntry& entry) {
  return HoldsText(entry.term) && !IsWholeCode(entry.code);
}
inline bool IsChildRange(const SelectionEntry& entry) {
  return entry.code >= 0 && IsNaryTerm(entry.term) && ChildCount(entry.term) > 0;
}
inline bool IsMatrixBlock(const SelectionEntry& entry) {
  return Is(entry.term, Kind::Matrix) && !IsWholeCode(entry.code) && !IsCaretCode(entry.code);
}
inline bool IsCaret(const SelectionEntry& entry) {
  if (IsTextEntry(entry) || IsChildRange(entry)) return EntryRange(entry).isEmpty();
  return IsCaretCode(entry.code);
}

// The terms that a child range or a matrix block covers.
std::vector<Term> CoveredChildren(const SelectionEntry& entry);
// The same place said in the simplest way: a gap becomes a caret beside a child, and a range of one
// child, or of everything, that term.
SelectionEntry Simplified(const SelectionEntry& entry);
