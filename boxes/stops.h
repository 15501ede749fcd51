// Places in a row. They count stops: one character of a word, or one whole box of another class
// (paragraph settings are no stop). Position p lies before stop p.
#pragma once

#include "boxes/expr.h"

// An empty range is a caret.
struct ExprRange {
  eExpr* box = nullptr;  // a row; null ends a list of ranges
  int from = 0;
  int to = 0;
  bool joined = false;  // the paragraph break is selected too, and the next range goes on after it

  bool isCaret() const { return from == to && !joined; }
  bool operator==(const ExprRange&) const = default;
};

inline ExprRange CaretAt(eExpr& row, int position) { return {&row, position, position}; }

// How many stops a box makes in its row.
int StopsOfBox(const eExpr& box);
// The position before a child.
int StopsBefore(const eExpr& row, int childIndex);
int StopCount(const eExpr& row);

struct StopPlace {
  int child;   // the child count at the row's end
  int offset;  // characters into a word
};
StopPlace LocateStop(const eExpr& row, int position);
// The box that holds the stop after a position; null outside the row.
eExpr* BoxAtStop(const eExpr& row, int position);
// The range that a box makes in its row.
ExprRange RangeOfBox(const eExpr& box);

// Cuts a word at the position if need be; the index of the child that begins there.
int CutAtStop(eExpr& row, int position);
// Takes the stops out, as a new row.
ExprPtr TakeStops(eExpr& row, int from, int to);
// Puts in a box, or a row's children; the position after them.
int InsertStops(eExpr& row, int position, ExprPtr source);
// Makes one word of neighbours of equal style.
void JoinWords(eExpr& row);
// Puts a box at the end, joined to the word there if it can be.
void AppendJoined(eExpr& row, ExprPtr box);

// A new row with copies of the range's stops. A joined range ends in the next paragraph's settings.
ExprPtr CopySelectedRange(const ExprRange& range);
