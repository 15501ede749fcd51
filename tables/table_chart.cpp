/*
 * Draws a table's values as a small chart, either as bars or as one filled shape. ChartColumns
 * first reduces the table to at most one column per unit of width, scaled by ChartBounds, and
 * DrawTableChart then picks the drawing. Vertical places are in parts of a unit from the top of
 * the box, which FillCorners moves to the port.
 */
#include "tables/table_chart.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/numeric/tables/table.h"

namespace {

// Fewer values than this are drawn as bars that stand apart.
constexpr int kFewValues = 25;

struct Span {
  double low, high;
};

Span ChartBounds(const TableStatement& record) {
  constexpr double kRoom = 0.1;
  constexpr double kFlat = 1e-10;
  if (!std::isfinite(record.smallest)) return {-1, 1};
  // Halved, so that the difference of the largest reals is finite too.
  const double room = (record.largest / 2 - record.smallest / 2) * 2 * kRoom;
  auto [low, high] = Span{record.smallest, record.largest};
  // Room is added only on the side towards zero, so the shortest bar keeps some length: 10 to 20
  // becomes 9 to 20.
  if (low > 0) low -= room;
  if (high < 0) high += room;
  if (high - low > kFlat * std::max(std::abs(high), std::abs(low))) return {low, high};
  // Values that are nearly equal are measured from zero: all 5 gives 0 to 5, all -5 gives -5 to 0,
  // and all 0 gives -1 to 1.
  return high < 0 ? Span{low, 0} : low > 0 ? Span{0, high} : Span{-1, 1};
}

// The values that share one bar. Its sides are whole units, its ends parts of a unit.
struct Column {
  int left, right, top, bottom;
  Complex middleValue;
};

std::vector<Column> ChartColumns(Term table, const BoxRect& box) {
  const std::span<const double> cells = TableCells(table);
  const int stride = IsComplexTable(table) ? 2 : 1;
  const std::int64_t count = TableOf(table).count;
  const std::int64_t columnCount = std::min<std::int64_t>(count, box.width());
  const Span bounds = ChartBounds(TableOf(table));
  // Bars start at zero, or at the bound nearest to it when zero is out of range.
  const double base = std::clamp(0.0, bounds.low, bounds.high);
  const auto heightOf = [&](double value) {
    const double share = (bounds.high / 2 - value / 2) / (bounds.high / 2 - bounds.low / 2);
    return int(std::lround((share > 0 ? std::min(share, 1.0) : 0) * box.height() * kOutlineUnit));
  };
  // Rounded, and shared by neighbours so that no gap opens: three columns in a width of 100 have
  // sides 0, 33, 67 and 100.
  const auto sideOf = [&](int i) { return int((i * box.width() + columnCount / 2) / columnCount); };

  std::vector<Column> columns;
  for (int i = 0; i < columnCount; ++i) {
    // With 1000 values in 300 columns, the first takes entries 0 to 2 and the next 3 to 5. No
    // column is empty, as there are never more columns than values.
    const int first = int(i * count / columnCount);
    const int end = int((i + 1) * count / columnCount);
    // Starting at the base ties the bar to it; values that are not finite are skipped.
    Span span{base, base};
    for (int entry = first; entry < end; ++entry)
      if (const double value = cells[entry * stride]; std::isfinite(value))
        span = {std::min(span.low, value), std::max(span.high, value)};
    columns.push_back({sideOf(i), sideOf(i + 1), heightOf(span.high), heightOf(span.low),
                       TableEntry(table, (first + end - 1) / 2)});
  }
  return columns;
}

// The corners are parts of a unit from the top left corner of the box.
void FillCorners(oGraphPort& port, const BoxRect& box, const std::vector<BoxPoint>& corners,
                 const PortColor& colour) {
  // Each side is three points, the old corner and the new one twice: a cubic curve that is
  // straight. Starting at the last corner closes the shape, so there must be at least one.
  std::vector<BoxPoint> path{corners.back()};
  for (const BoxPoint corner : corners) path.insert(path.end(), {path.back(), corner, corner});
  for (BoxPoint& point : path)
    point = {point.x + box.left * kOutlineUnit, point.y + box.top * kOutlineUnit};
  port.fillOutline(path, colour);
}

void DrawBars(Term table, oGraphPort& port, const BoxRect& box, std::span<const Column> columns) {
  const int gap = TableOf(table).count < kFewValues ? port.unitsPerPoint : 0;
  for (const auto& [left, right, top, bottom, value] : columns) {
    const int x0 = (left + gap) * kOutlineUnit;
    const int x1 = right * kOutlineUnit;
    FillCorners(
        port, box, {{x0, top}, {x1, top}, {x1, bottom}, {x0, bottom}},
        IsComplexTable(table) ? ComplexPhaseColour(value.re, value.im, true) : kProgramBlue);
  }
}

// One shape through the middles of the bars' ends.
void DrawArea(oGraphPort& port, const BoxRect& box, std::span<const Column> columns) {
  const auto middle = [](const Column& c) { return (c.left + c.right) * kOutlineUnit / 2; };
  std::vector<BoxPoint> corners;
  for (const Column& column : columns) corners.push_back({middle(column), column.top});
  // Returns along the lower ends from right to left, so that the outline goes round the area.
  for (auto column = columns.rbegin(); column != columns.rend(); ++column)
    corners.push_back({middle(*column), column->bottom});
  FillCorners(port, box, corners, kProgramBlue);
}

}  // namespace

int TableChartWidth(int count, int portScale) {
  constexpr double kGrowth = 2.7;
  // At scale 1, 0 values give 1 and 99 give 13.
  return int(portScale * (kGrowth * std::log(count + 1.0) + 1));
}

void DrawTableChart(Term table, oGraphPort& port, const BoxRect& box) {
  const std::vector<Column> columns = ChartColumns(table, box);
  // Complex values stay bars however many there are, as each bar has a colour of its own.
  if (IsComplexTable(table) || TableOf(table).count < kFewValues)
    DrawBars(table, port, box, columns);
  else
    DrawArea(port, box, columns);
}
