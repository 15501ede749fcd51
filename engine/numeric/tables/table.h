// The numeric table statement: real or complex values at equally spaced points. Child 0 is its
// label, child 1 the numeral in which a cell is edited. The values lie in the node itself, so
// copying and freeing need no help.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "engine/numeric/complex.h"
#include "engine/terms/payload.h"

// A cell is one of these or, from 0 up, an index into TableCells.
struct TableCell {
  static constexpr int None = -1;
  static constexpr int Start = -20;
  static constexpr int End = -19;
  static constexpr int Count = -18;
  static constexpr int Step = -17;
};

// Kept for the display, in port units.
struct TableLayout {
  int axis, chartWidth, chartHeight, sentenceWidth, headerHeight, cellWidth, labelWidth;
  int firstRowTop, rowHeight;  // of the values, while they show
};

// What a table holds besides its TableBits.
struct TableStatement {
  int editedCell;
  double valueBefore;  // of that cell, while something is typed into it
  int capacity;
  int count;
  double start;
  double step;
  double smallest;  // of the finite real parts, after UpdateTableRange; NaN when there is none
  double largest;
  TableLayout layout;

  double end() const { return start + (count - 1) * step; }
};

inline constexpr int kMaxTableCount = 1 << 24;

// A table without entries, with a placeholder as its label.
Term NewTableTerm(bool complex, int capacity);
// `count` entries of NaN, or the given values.
Term NewRealTable(double start, double step, int count);
Term NewRealTable(double start, double step, std::span<const double> values);  // for tests
Term NewComplexTable(double start, double step, int count);
Term NewComplexTable(double start, double step, std::span<const Complex> values);

// Both are valid until the table grows. A complex entry is two cells.
TableStatement& TableOf(Term table);
std::span<double> TableCells(Term table);

// The y of y(x), or a label without an argument.
inline Term TableName(Term table) {
  const Term label = TableLabel(table);
  return Is(label, Kind::Application) ? Child(label, 0) : label;
}
inline bool IsComplexTable(Term table) { return TableBits(table) & TableBit::Complex; }
Complex TableEntry(Term table, int index);
double TableCellValue(Term table, int cell);

// With `fill`, added entries are NaN; without, they show what the table held there before.
void SetTableCount(Term table, int count, bool fill);
void FillTableNaN(Term table, int from, int to);
void AppendRealValue(Term table, double x);
void AppendComplexValue(Term table, Complex z);
void UpdateTableRange(Term table);

// Pushes the interpolated value at the argument, or without one at the table's own variable.
void EvaluateTableAt(Term argument, Term table);

// Commits what was typed into the cell before, then shows the cell in the edit numeral. One that
// the table doesn't have is none.
void SelectTableCell(Term table, int cell);
// Until something is typed, the numeral has the text of the cell's value.
void ShowTableCellText(Term table);
// What a key has made of the text. A value counts at once, the number in a field when it is
// committed; a count that the table cannot have is refused here.
void SetTableCellText(Term table, std::string_view text);
// The cell has the value again that it had before anything was typed.
void TakeBackTableCellText(Term table);
// The value of the edited cell, as it has been typed. The text alone would mean something else in a
// formula: it holds the sign, and may be a fraction.
double EditedTableValue(Term table);
// Whether something has been typed into a field that does not count yet.
bool IsTableFieldPending(Term table);
// What was typed into a field counts from now on. Never raises, and answers whether it has changed
// the table.
bool CommitTableCellEdit(Term table);

// Whether the key only leads to another cell, and leaves the table as it is.
bool OnlyMovesInTable(Term table, char key);
// For "?", the infinity sign, and Tab and its like, which past the last value make the table grow.
void TypeIntoTableCell(Term table, char key);
// Removes the entry of the cell. A field has none, and gets a "?".
void DeleteTableCell(Term table);
