/*
 * Keeps equally spaced values, real or complex, in the payload of one term: a record with the
 * start, step, count and capacity, followed by the cells. Reading between the points interpolates,
 * and appending or typing at the end makes the table grow. An edit goes from SelectTableCell
 * through SetTableCellText to a commit, which the next selection makes, or to
 * TakeBackTableCellText. Values enter their cell while they are typed, whereas start, end, count
 * and step wait for the commit; the EditPending bit marks the time between.
 */
#include "engine/numeric/tables/table.h"

#include <algorithm>
#include <cmath>

#include "engine/numeric/evaluator.h"
#include "engine/numeric/tables/table_text.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/host.h"
#include "engine/terms/numbers.h"
#include "engine/terms/owned.h"

namespace {

constexpr int kValuesSlot = kTableRecordSlot + sizeof(TableStatement) / sizeof(Slot);
constexpr int kSpareEntries = 8;
// The cells begin at the slot behind the record, so the record has to fill whole slots.
static_assert(sizeof(TableStatement) % sizeof(Slot) == 0);

int CellsPerEntry(Term table) { return IsComplexTable(table) ? 2 : 1; }
double* FirstCell(Term table) { return &PayloadAt<double>(table, kValuesSlot); }

// Takes a double, so that a typed count too large for an int is refused before the cast.
void RequireSaneCount(double count) {
  if (count < 0 || count > kMaxTableCount) oRaiseError(Message::NumberOutOfRange);
}

void Reserve(Term table, int capacity) {
  const size_t cells = size_t{1} * capacity * CellsPerEntry(table);
  EnsureHandleSize(HandleOf(table),
                   sizeof(TermNode) + kValuesSlot * sizeof(Slot) + cells * sizeof(double));
  // Needs the old capacity, so it comes before the new one is stored.
  FillTableNaN(table, TableOf(table).capacity, capacity);
  TableOf(table).capacity = capacity;
}

// Its entries are NaN until the caller writes them.
Term NewFilledTable(bool complex, double start, double step, int count) {
  Term table = NewTableTerm(complex, count);
  TableOf(table).start = start;
  TableOf(table).step = step;
  TableOf(table).count = count;
  return table;
}

// ---- Reading between the points

// The curve between y0 and y1, through as many neighbours as are usable.
double Interpolate(double t, const double* before, double y0, double y1, const double* after) {
  // the Catmull-Rom cubic
  if (before && after)
    return (t * t * (t - 1) * *after - t * (3 * t * t - 4 * t - 1) * y1 +
            (t - 1) * (3 * t * t - 2 * t - 2) * y0 - t * (t - 1) * (t - 1) * *before) /
           2;
  // the parabolas through three points
  if (before) return y0 + t * ((y1 - *before) + (*before + y1 - 2 * y0) * t) / 2;
  // For 0 and 1 with 4 after them, the squares of 0, 1 and 2, t = 0.5 gives 0.25, the square of
  // 0.5.
  if (after) return y0 + t * ((4 * y1 - *after - 3 * y0) + (y0 + *after - 2 * y1) * t) / 2;
  return (1 - t) * y0 + t * y1;
}

// Reads the entry and the one after it, so it must not be called for the last. A neighbour further
// out is used only if both its parts are finite.
Complex InterpolateEntries(Term table, int entry, double t) {
  const auto isUsable = [&](int i) {
    return i >= 0 && i < TableOf(table).count && std::isfinite(TableEntry(table, i).re) &&
           std::isfinite(TableEntry(table, i).im);
  };
  const int stride = CellsPerEntry(table);
  const auto part = [&](int offset) {
    const double* y = FirstCell(table) + entry * stride + offset;
    return Interpolate(t, isUsable(entry - 1) ? y - stride : nullptr, y[0], y[stride],
                       isUsable(entry + 2) ? y + 2 * stride : nullptr);
  };
  return {part(0), IsComplexTable(table) ? part(1) : 0};
}

Complex TableValueAt(Term table, double x) {
  constexpr double kSlack = 1e-10;  // of a step
  const TableStatement& record = TableOf(table);
  const int last = record.count - 1;
  // The comparison with start keeps a step of 0 from giving 0 / 0 there.
  const double place = x == record.start ? 0 : (x - record.start) / record.step;
  // Negated, so that NaN is refused too. In an empty table last is -1, and no place fits.
  if (!(place >= 0 && place <= last + kSlack)) return gQuietNaN;
  const int nearest = static_cast<int>(std::lround(place));
  // With a step of 0.1 from 0, 0.3 has the place 2.9999999999999996; it gets entry 3 as stored,
  // not an interpolated value.
  if (std::abs(place - nearest) <= kSlack) return TableEntry(table, nearest);
  const int entry = static_cast<int>(place);
  return InterpolateEntries(table, entry, place - entry);
}

// ---- Editing

bool IsValueCell(Term table, int cell) { return cell >= 0 && cell < std::ssize(TableCells(table)); }

// Values are numbered from 0 and the fields of the record have negative numbers, so the way from
// the step to the first value needs its own case.
int CellAfter(Term table) {
  const int cell = TableOf(table).editedCell;
  return cell == TableCell::Step ? 0 : cell + 1;
}

// NaN while there is no number, as in "", "-" and "3/".
double ValueOfTyped(std::string_view text) {
  if (const std::size_t bar = text.find('/'); bar != text.npos)
    return ValueOfTyped(text.substr(0, bar)) / ValueOfTyped(text.substr(bar + 1));
  return ValueOfNumberText(text);
}

// 12.7 gives 12 and -3 gives 0, while infinity raises. Callers must keep NaN out, as it passes
// both comparisons in RequireSaneCount.
int CountOf(double typed) {
  const double count = std::max(std::trunc(typed), 0.);
  RequireSaneCount(count);
  return static_cast<int>(count);
}

void MakeRoomFor(Term table, int count) {
  // Spare room in proportion to the size keeps single appends from resizing each time: going from
  // 100 to 101 entries reserves 159.
  if (count > TableOf(table).capacity)
    Reserve(table, count + TableOf(table).count / 2 + kSpareEntries);
}

}  // namespace

Term NewTableTerm(bool complex, int capacity) {
  RequireSaneCount(capacity);
  OwnedTerm table(NewTermNode(Kind::Table, kValuesSlot * sizeof(Slot)));
  Node(table).count = 2;
  SetChild(table, 0, NewPlaceholderTerm());
  SetChild(table, 1, NewNumeralTerm("0"));
  SetFlag(TableEditNumeral(table), TermFlag::Hidden);
  // The bits and the record are set before Reserve, which reads both to find the size and the
  // cells to fill.
  TableBits(table) = complex ? TableBit::Complex : 0;
  TableOf(table) = {
      .editedCell = TableCell::None, .step = 1, .smallest = gQuietNaN, .largest = gQuietNaN};
  Reserve(table, capacity);
  return table.release();
}

Term NewRealTable(double start, double step, int count) {
  return NewFilledTable(false, start, step, count);
}
Term NewComplexTable(double start, double step, int count) {
  return NewFilledTable(true, start, step, count);
}

Term NewRealTable(double start, double step, std::span<const double> values) {
  Term table = NewRealTable(start, step, static_cast<int>(values.size()));
  std::ranges::copy(values, FirstCell(table));
  return table;
}

Term NewComplexTable(double start, double step, std::span<const Complex> values) {
  Term table = NewComplexTable(start, step, static_cast<int>(values.size()));
  double* cell = FirstCell(table);
  for (const Complex z : values) {
    *cell++ = z.re;
    *cell++ = z.im;
  }
  return table;
}

TableStatement& TableOf(Term table) { return PayloadAt<TableStatement>(table, kTableRecordSlot); }

// Covers the count, not the capacity, so a span taken before the count changes has the wrong
// length afterwards.
std::span<double> TableCells(Term table) {
  return {FirstCell(table), static_cast<size_t>(TableOf(table).count * CellsPerEntry(table))};
}

Complex TableEntry(Term table, int index) {
  const double* cells = FirstCell(table);
  return IsComplexTable(table) ? Complex(cells[2 * index], cells[2 * index + 1]) : cells[index];
}

double TableCellValue(Term table, int cell) {
  const TableStatement& record = TableOf(table);
  switch (cell) {
    case TableCell::Start: return record.start;
    case TableCell::End: return record.end();
    case TableCell::Count: return record.count;
    case TableCell::Step: return record.step;
    default: return IsValueCell(table, cell) ? TableCells(table)[cell] : gQuietNaN;
  }
}

void SetTableCount(Term table, int count, bool fill) {
  RequireSaneCount(count);
  MakeRoomFor(table, count);
  // Cells past the count can hold old values: after going from 10 entries to 4, a count of 6 would
  // show two of them again.
  if (fill) FillTableNaN(table, TableOf(table).count, count);
  TableOf(table).count = count;
}

void FillTableNaN(Term table, int from, int to) {
  const int stride = CellsPerEntry(table);
  if (from < to)
    std::fill(FirstCell(table) + from * stride, FirstCell(table) + to * stride, gQuietNaN);
}

void AppendRealValue(Term table, double x) { AppendComplexValue(table, x); }

void AppendComplexValue(Term table, Complex z) {
  SetTableCount(table, TableOf(table).count + 1, false);
  const std::span<double> entry = TableCells(table).last(CellsPerEntry(table));
  // In a real table back and front are the same cell, so the real part has to be written last.
  entry.back() = z.im;
  entry.front() = z.re;
}

void UpdateTableRange(Term table) {
  const std::span<const double> cells = TableCells(table);
  double smallest = gPosInfinity, largest = gNegInfinity;
  // The stride passes over imaginary parts, so the range of a complex table is that of its real
  // parts.
  for (size_t i = 0, stride = CellsPerEntry(table); i < cells.size(); i += stride) {
    if (!std::isfinite(cells[i])) continue;
    smallest = std::min(smallest, cells[i]);
    largest = std::max(largest, cells[i]);
  }
  // Without a finite cell, smallest is still above largest, and the range becomes NaN.
  TableOf(table).smallest = smallest <= largest ? smallest : gQuietNaN;
  TableOf(table).largest = smallest <= largest ? largest : gQuietNaN;
}

void EvaluateTableAt(Term argument, Term table) {
  if (!argument) {
    if (!Is(TableLabel(table), Kind::Application))
      RaiseErrorAtTerm(Message::TabulateNeedsVariable, table);
    argument = Child(TableLabel(table), 1);
  }
  EvaluateTerm(argument);
  if (!IsTopScalar()) RaiseErrorAtTerm(Message::WrongArgumentCount, Parent(argument));
  PushComplex(TableValueAt(table, PopReal()));
}

void SelectTableCell(Term table, int cell) {
  // Comes first, because it works on the cell edited so far and may change the count by which the
  // new cell is checked.
  CommitTableCellEdit(table);
  TableOf(table).editedCell = cell < 0 || IsValueCell(table, cell) ? cell : TableCell::None;
  ShowTableCellText(table);
  gEngineHost.deferLayout(TableEditNumeral(table));
}

void ShowTableCellText(Term table) {
  const int cell = TableOf(table).editedCell;
  SetFlag(TableEditNumeral(table), TermFlag::Hidden, cell == TableCell::None);
  if (!(TableBits(table) & TableBit::EditPending))
    SetLeafText(TableEditNumeral(table), FormatRealText(TableCellValue(table, cell)));
}

void SetTableCellText(Term table, std::string_view text) {
  const double value = ValueOfTyped(text);
  const int cell = TableOf(table).editedCell;
  // Too large a count raises here, before the text is stored, and the commit later finds its room
  // already made.
  if (cell == TableCell::Count && !std::isnan(value)) MakeRoomFor(table, CountOf(value));
  // Only the first change saves the value: after "1" and "12", taking back returns to what stood
  // there before both.
  if (!(TableBits(table) & TableBit::EditPending))
    TableOf(table).valueBefore = TableCellValue(table, cell);
  if (IsValueCell(table, cell)) TableCells(table)[cell] = value;
  SetLeafText(TableEditNumeral(table), text);
  TableBits(table) |= TableBit::EditPending;
}

void TakeBackTableCellText(Term table) {
  const TableStatement& record = TableOf(table);
  if (IsValueCell(table, record.editedCell))
    TableCells(table)[record.editedCell] = record.valueBefore;
  // Cleared first, since ShowTableCellText leaves the text alone while an edit is pending.
  TableBits(table) &= ~TableBit::EditPending;
  ShowTableCellText(table);
}

double EditedTableValue(Term table) {
  return TableBits(table) & TableBit::EditPending
             ? ValueOfTyped(LeafText(TableEditNumeral(table)))
             : TableCellValue(table, TableOf(table).editedCell);
}

bool IsTableFieldPending(Term table) {
  return TableBits(table) & TableBit::EditPending && !IsValueCell(table, TableOf(table).editedCell);
}

bool CommitTableCellEdit(Term table) {
  if (!(TableBits(table) & TableBit::EditPending)) return false;
  // Read before the bit is cleared, as without it the stored value would come back instead of the
  // typed one.
  const double value = EditedTableValue(table);
  TableBits(table) &= ~TableBit::EditPending;
  gEngineHost.deferLayout(TableEditNumeral(table));
  TableStatement& record = TableOf(table);
  const int cell = record.editedCell;
  // A value cell got its number while it was typed, so nothing is left to do. A field keeps its
  // old setting unless the text gives a finite number.
  if (cell >= 0 || !std::isfinite(value) || value == TableCellValue(table, cell)) return false;
  switch (cell) {
    case TableCell::Start: record.start = value; break;
    case TableCell::Step: record.step = value; break;
    // Nothing is filled, so entries cut off by a smaller count can come back with a larger one.
    case TableCell::Count: SetTableCount(table, CountOf(value), false); break;
    case TableCell::End:
      // A new end changes the step and not the count: with 11 points from 0, typing 5 gives a step
      // of 0.5.
      if (record.count > 1) record.step = (value - record.start) / (record.count - 1);
  }
  gEngineHost.notifyDependents(Parent(table), table);
  return true;
}

bool OnlyMovesInTable(Term table, char key) {
  const bool moves = key == ',' || key == ' ' || key == ';' || key == '\t';
  // False at the last cell, where the same key makes TypeIntoTableCell add an entry.
  return moves && CellAfter(table) < std::ssize(TableCells(table));
}

void TypeIntoTableCell(Term table, char key) {
  if (key == '?') return SetTableCellText(table, "?");
  if (key == kInfinitySign) {
    // A minus typed before is kept, so "-" and then the infinity sign give negative infinity.
    const bool isNegative = LeafText(TableEditNumeral(table)).starts_with('-');
    return SetTableCellText(table, FormatRealText(isNegative ? gNegInfinity : gPosInfinity));
  }
  const int next = CellAfter(table);
  // The entry must exist before it is selected, as SelectTableCell turns a cell outside the table
  // into None.
  if (next >= std::ssize(TableCells(table))) SetTableCount(table, TableOf(table).count + 1, true);
  SelectTableCell(table, next);
}

void DeleteTableCell(Term table) {
  const int cell = TableOf(table).editedCell;
  if (!IsValueCell(table, cell)) return SetTableCellText(table, "?");
  const int stride = CellsPerEntry(table);
  // A complex entry goes as a whole: for cell 5 first is 4, and both cells are shifted out.
  const int first = cell - cell % stride;
  const std::span<double> rest = TableCells(table).subspan(first);
  std::shift_left(rest.begin(), rest.end(), stride);
  const int count = --TableOf(table).count;
  // The last entry now stands twice, once past the end, where a larger count could bring it back.
  FillTableNaN(table, count, count + 1);
  // An edit still pending is not written over the entry that moved up, because the commit skips
  // value cells.
  SelectTableCell(table, first == 0 ? TableCell::Step : first - 1);
}
