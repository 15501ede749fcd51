// A line is what the eye takes for one row of operands and signs, such as "x + 1 = -5y". Taking a
// sign out of it or putting one in changes which operands belong together, so it is read anew.
#pragma once

#include <optional>

#include "view/typing/edit.h"

// Sums, products, negations, relations and the like, unless they are collapsed.
bool IsLineOperation(Term term);
// A negation that shows as the minus between two terms of a sum.
bool IsSubtracted(Term term);
// Whether it is the left part of a power, an index, a call, a factorial or a transpose.
bool IsBase(Term term);
// The largest term that begins with this one as its base.
Term OutOfBases(Term term);

// Whether it multiplies what stands left of it.
bool IsLaterFactor(Term term);
// Whether the product holds a derivative or sum sign, which acts on the factors after it.
bool HasOperatorFactor(Term product);
// Whether it is the differential that ends an integrand.
bool EndsIntegrand(Term factor);
// The integral whose d x ends at the caret; else null.
Term IntegralEndedBy(const SelectionEntry& caret);
// For a factor of what an integral, a derivative or a sum sign acts on: the range of them all.
std::optional<SelectionEntry> OperandAround(Term factor);

// Whether brackets are drawn around it that could as well be typed ones.
bool HasDrawnBrackets(Term term);

// The largest part of the term's line that binds more tightly than an operator of that kind.
Term StrongerPartAround(Term term, Kind kind);

// A part of a line, cut in two. The side that would lack an operand gets a placeholder.
struct LineHalves {
  OwnedTerm left;
  OwnedTerm right;
  bool leftEndsBlank = false;
};
LineHalves CutLineBefore(Term part, Term term);
LineHalves CutLineAfter(Term part, Term term);

void RemoveFactor(Edit& edit, Term factor);
// A caret with a number on either side and nothing else between them comes to stand in one number.
// A point between them also joins those that end or begin a fraction or a power.
SelectionEntry JoinNumbers(Edit& edit, const SelectionEntry& caret, std::string_view point = "");

// These answer the caret before what followed the sign, the bracket or the comma.
SelectionEntry RemoveSignBefore(Edit& edit, Term term);
// Typed brackets, or those that are drawn around an operation of a line.
SelectionEntry RemoveBrackets(Edit& edit, Term bracketed);
// 1/? x -> 1/x    for the blank that a sign has left within a line. That in a bracket, a root or a
// call takes in all that follows, up to an equals sign or the like. The blank when nothing does.
SelectionEntry TakeInBehind(Edit& edit, Term blank, bool takesAll);
// (x + 1/y - 2) -> (x + 1)/y - 2    for a caret behind the 1, where a bracket is closed. Null when
// nothing follows the caret in there.
std::optional<SelectionEntry> LetOutBehind(Edit& edit, Term inside, const SelectionEntry& caret);
// Puts a copy of the second line at the end of the first.
SelectionEntry AppendToLine(Edit& edit, Term first, Term second);
