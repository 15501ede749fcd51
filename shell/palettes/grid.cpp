/*
 * Turns a grid of command codes into buttons, into pixel boxes and into answers to the pointer.
 * Nothing stores the buttons: CellSpan works them out from runs of equal codes whenever they are
 * asked for, and listing, boxes and hit testing rely on it. All boxes come from SpanBox, at the
 * zoom that gPaletteSize selects unless the caller gives another.
 */
#include "shell/palettes/grid.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "boxes/command_codes.h"
#include "shell/palettes/cell_table.h"

namespace {

// More than a run is expected to have; a longer one would be cut after 99 columns.
constexpr int kAnyWidth = 99;

// The most units that one button of this code covers.
GridSpan LargestButton(int code) {
  // Tested before the family, so that this code gets a single unit whatever its family says.
  if (code == Command::ExponentMark) return {.rows = 1, .columns = 1};
  switch (Command::FamilyOf(code)) {
    case Command::Label: return {.rows = 1, .columns = kAnyWidth};
    case Command::KeypadCell: return {.rows = 1, .columns = 1};
    case Command::DeclaredName: return {.rows = 2, .columns = kAnyWidth};
    case Command::CommentFont: return {.rows = kRowsOfCell, .columns = kAnyWidth};
    default: return {.rows = kRowsOfCell, .columns = 1};
  }
}

// How many more units with the same code follow in one direction.
int RunLength(const PaletteGrid& grid, GridUnit from, int down, int right) {
  // The starting unit is not counted. contains() has to be asked before at(), which does not check
  // its index.
  int length = 0;
  for (GridUnit unit{from.row + down, from.column + right};
       grid.contains(unit) && grid.at(unit).code == grid.at(from).code;
       unit = {unit.row + down, unit.column + right})
    ++length;
  return length;
}

// Each half of a key types a character of its own.
CellHit HalfOfKey(CellHit key, BoxPoint point) {
  const int middle = key.box.left + key.box.width() / 2;
  const bool right = point.x >= middle;
  (right ? key.box.left : key.box.right) = middle;
  // This key does not follow the digits' arithmetic and has to be caught first. For the others
  // `right` adds 0 or 1: KeypadCell + 4 gives '4' on the left and '5' on the right.
  if (key.code == kInfinityAndPointKey)
    key.code = right ? Command::Key + '.' : kInfinityCell;
  else
    key.code = Command::Key + '0' + Command::ArgumentOf(key.code) + right;
  return key;
}

}  // namespace

PaletteGrid NewPaletteGrid(int rows, int columns) {
  return {.rows = rows, .columns = columns, .cells = std::vector<PaletteCell>(rows * columns)};
}

PaletteGrid CopyPaletteGrid(const PaletteGrid& source, int rows, int columns) {
  PaletteGrid copy = NewPaletteGrid(rows, columns);
  // Copied even if the new size no longer reaches it, so the caller has to keep enough rows and
  // columns.
  copy.anchor = source.anchor;
  for (int row = 0; row < std::min(rows, source.rows); ++row)
    std::copy_n(&source.at({row, 0}), std::min(columns, source.columns), &copy.at({row, 0}));
  return copy;
}

void AssignGridImages(PaletteGrid& grid) {
  for (PaletteCell& cell : grid.cells) cell = CellOfCode(cell.code);
}

GridSpan CellSpan(const PaletteGrid& grid, GridUnit unit) {
  const int code = grid.at(unit).code;
  const GridSpan largest = LargestButton(code);
  // A run of equal codes is cut into buttons from its top left corner.
  const int above = RunLength(grid, unit, -1, 0) % largest.rows;
  // In a run of six rows with buttons of three, the unit at row 4 has four above it, and 4 % 3 = 1
  // puts the button's top at row 3. Only the unit's own row and column are searched, so wide
  // buttons need their codes to fill a rectangle.
  const int before = RunLength(grid, unit, 0, -1) % largest.columns;
  return {{unit.row - above, unit.column - before},
          std::min(largest.rows, above + 1 + RunLength(grid, unit, 1, 0)),
          std::min(largest.columns, before + 1 + RunLength(grid, unit, 0, 1))};
}

std::vector<GridSpan> ButtonsOf(const PaletteGrid& grid) {
  std::vector<GridSpan> buttons;
  // A button is listed only at its first unit, and so once. Empty units give spans too.
  for (GridUnit unit; unit.row < grid.rows; ++unit.row)
    for (unit.column = 0; unit.column < grid.columns; ++unit.column)
      if (const GridSpan span = CellSpan(grid, unit); span.first == unit) buttons.push_back(span);
  return buttons;
}

double PaletteZoom() {
  constexpr std::array<double, 4> kRowHeights{8, 9, 10, 12};
  // Size 0 gives 1 and size 3 gives 12 / 8 = 1.5. A size outside 0 to 3 throws.
  return kRowHeights.at(gPaletteSize) / kRowHeight;
}

BoxRect SpanBox(const GridSpan& span, double zoom) {
  // Edges are rounded, not widths, so that neighbours meet without a gap: at zoom 1.3 the columns
  // begin at 0, 31, 62 and 94.
  const auto x = [zoom](int column) { return int(std::lround(column * kCellSide * zoom)); };
  const auto y = [zoom](int row) { return int(std::lround(row * kRowHeight * zoom)); };
  const auto [row, column] = span.first;
  return {x(column), y(row), x(column + span.columns), y(row + span.rows)};
}

BoxRect CellBox(const PaletteGrid& grid, GridUnit unit, double zoom) {
  return SpanBox(CellSpan(grid, unit), zoom);
}

BoxRect GridBox(const PaletteGrid& grid, double zoom) {
  const BoxRect units = SpanBox({{}, grid.rows, grid.columns}, zoom);
  const int line = std::max(1, int(zoom));
  return {0, 0, units.right + line, units.bottom + line};
}

std::optional<CellHit> HitTestCell(BoxPoint point, const PaletteGrid& grid, BoxPoint corner) {
  // Needed before the division, which rounds towards zero and would count points just outside as
  // row or column 0.
  if (point.x < corner.x || point.y < corner.y) return std::nullopt;
  // One unit can stand for all because the four palette sizes give whole pixels: 24, 27, 30 or 36
  // wide and 8, 9, 10 or 12 high.
  const BoxRect oneUnit = SpanBox({{}, 1, 1});
  const GridUnit unit{(point.y - corner.y) / oneUnit.height(),
                      (point.x - corner.x) / oneUnit.width()};
  if (!grid.contains(unit)) return std::nullopt;

  const GridSpan button = CellSpan(grid, unit);
  CellHit hit{SpanBox(button), grid.at(unit).code};
  // Has to precede HalfOfKey, which compares the box with a point that is not relative to the
  // corner.
  OffsetBoxRect(hit.box, corner.x, corner.y);
  if (Command::FamilyOf(hit.code) == Command::Label || button.first == grid.anchor) hit.code = 0;
  return Command::FamilyOf(hit.code) == Command::KeypadCell ? HalfOfKey(hit, point) : hit;
}
