// The two ways in which typing builds a formula: an operator takes what stands left of the caret as
// its first operand; an operand fills a place.
#pragma once

#include "view/typing/edit.h"

struct Operator {
  enum class Form {
    Binary,
    Postfix,
    Subtraction,    // t + -(?)
    RangeEquation,  // t = ? ... ?
    Column,         // of a matrix
    Row,
  };

  Kind kind;
  Form form = Form::Binary;
};

SelectionEntry PlaceOperator(Edit& edit, const SelectionEntry& entry, Operator op);

// The term that an operand replaces or encloses: what is selected, made a term of its own, or at a
// caret a placeholder that is a new factor.
Term OperandPlace(Edit& edit, const SelectionEntry& entry);
// A caret inside a text makes two factors of it; returns the caret after the first.
SelectionEntry CutAtCaret(Edit& edit, const SelectionEntry& entry);

// The sin^2 that ends at the caret; else null.
Term PowerOfFunction(Term atCaret);
// The term that a factor typed behind this one would multiply.
Term MultipliedTerm(Term atCaret);
// Puts brackets around an operand that was made one by other means than typing it in a row, if it
// may come apart (engine/names/undeclared_functions.h).
void KeepTogether(Edit& edit, Term operand);

// Its first placeholder, else the caret after it.
SelectionEntry EntryOfInserted(Term inserted);
