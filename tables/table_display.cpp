#include "tables/table_display.h"

#include <algorithm>
#include <array>
#include <climits>

#include "engine/numeric/tables/table.h"
#include "engine/terms/build.h"
#include "engine/terms/numbers.h"
#include "engine/terms/options.h"
#include "engine/terms/owned.h"
#include "notebook/file_view.h"
#include "notebook/notebook_calls.h"
#include "portable/runtime/resources.h"
#include "portable/ui/ports/sketch.h"
#include "tables/table_chart.h"
#include "tables/table_data.h"
#include "view/cells.h"
#include "view/highlight.h"
#include "view/layout/metrics.h"
#include "view/layout/sentence.h"
#include "view/layout/statements.h"
#include "view/layout/term_layout.h"
#include "view/print.h"
#include "view/refresh.h"

namespace {

enum class Text {
  Save = 141,
  Load,
  Copy,
  Paste,
  Domain,
  Points,
  Range,
  Dots,
  Increment,
};
constexpr int kSentence = 300;

struct Button {
  Text label;
  void (*action)(Term table);
};
constexpr Button kButtons[] = {{Text::Save, SaveTableData},
                               {Text::Load, LoadTableData},
                               {Text::Copy, CopyTableData},
                               {Text::Paste, PasteIntoTable}};
constexpr int kButtonCount = std::size(kButtons);

constexpr int kFields[] = {TableCell::Start, TableCell::End, TableCell::Count, TableCell::Step};
constexpr int kFieldRows = 3;
constexpr int kRowsBetweenRules = 5;
constexpr int kGreatestHeight = INT_MAX / kOutlineUnit / 4 * 3;

using sketch::kBorder, sketch::kHairline, sketch::kInk, sketch::kTint;

bool IsOpen(Term table) { return TableBits(table) & TableBit::Expanded; }
// Nobody can press them on paper.
bool HasButtons() { return !gRootBeingPrinted; }
int CellsPerRow(Term table) { return IsComplexTable(table) ? 2 : 1; }

std::array<SentenceItem, 2> SentenceItems(Term table) {
  return {IconOfStatement(table), TableLabel(table)};
}

// The name that the label gives the values; null when it gives none.
Term NameOfValues(Term table) {
  const Term label = TableLabel(table);
  if (Is(label, Kind::Application)) return Child(label, 0);
  return IsPlaceholderTerm(label) ? nullptr : label;
}

// Where the parts of a table lie, once its sentence is laid out.
struct Places {
  explicit Places(Term shown) : table(shown), kept(TableOf(shown).layout) {}

  BoxRect chart() const {
    const int left = kept.sentenceWidth + gap;
    const int top = kept.axis - kept.chartHeight / 2;
    return {left, top, left + kept.chartWidth, top + kept.chartHeight};
  }
  BoxRect toggle() const {
    const int left = chart().right + 2 * gap;
    const int top = kept.axis - gIconSize / 2;
    return {left, top, left + gIconSize, top + gIconSize};
  }
  BoxRect body() const {
    const int fieldsRight = cell(TableCell::End).right;
    const int valuesRight = valuesLeft() + CellsPerRow(table) * kept.cellWidth;
    return {ContentLeft(), kept.headerHeight, std::max(fieldsRight, valuesRight) + gap,
            rowTop(rowCount()) + gap};
  }
  BoxRect button(int index) const {
    const BoxRect all = body();
    const auto side = [&](int i) { return all.left + all.width() * i / kButtonCount; };
    return {side(index), all.top, side(index + 1), all.top + rowHeight};
  }
  BoxRect field(int row, int column) const {
    const int left = textLeft() + 3 * gLineUnit + column * (kept.cellWidth + 2 * gLineUnit);
    const int rowsAbove = row + (HasButtons() ? 1 : 0);
    return cellAt(left, kept.headerHeight + rowsAbove * rowHeight + gap);
  }
  BoxRect cell(int code) const {
    const int across = CellsPerRow(table);
    if (code >= 0)
      return cellAt(valuesLeft() + code % across * kept.cellWidth, rowTop(code / across));
    const int place = std::max(code, TableCell::Start) - TableCell::Start;
    return code == TableCell::None ? field(0, 0) : field(place / 2, place % 2);
  }

  int textLeft() const { return ContentLeft() + 2 * gap; }
  int valuesLeft() const { return textLeft() + kept.labelWidth + kept.cellWidth + 2 * gLineUnit; }
  int rowTop(int row) const { return field(kFieldRows, 0).top + 2 * gap + row * rowHeight; }
  int rowAt(int y) const { return (y - rowTop(0)) / rowHeight; }
  // The coordinates may end before the values do.
  int rowCount() const { return std::min(TableOf(table).count, kGreatestHeight / rowHeight); }
  BoxRect cellAt(int left, int top) const {
    const int axis = rowHeight / 2 + gLineWeight;
    return {left, top, left + kept.cellWidth, top + rowHeight, axis, rowHeight - axis};
  }

  Term table;
  const TableLayout kept;
  const int gap = gQuarterLineUnit;
  const int rowHeight =
      std::max(gLineUnit, gTextSize * 4 / 3) + (CurrentLooks().looseSpacing ? gQuarterLineUnit : 0);
};

// ---- Layout

int CellWidth() {
  constexpr std::string_view kWidest = "xe+0000-9.123456789012345678";
  constexpr int kBesideDigits = 9;
  return gDrawPort->stringWidth(kWidest.substr(0, gEngineOptions->displayDigits + kBesideDigits),
                                gTextFontId);
}

// Returns the line's extent.
BoxRect LayoutHeader(Term table) {
  TableLayout& kept = TableOf(table).layout;
  kept.chartWidth = TableChartWidth(TableOf(table).count, gDrawPort->scale);
  kept.chartHeight = 2 * gIconSize;
  const auto items = SentenceItems(table);
  const int half = kept.chartHeight / 2 + 2 * gLineWeight;
  const int top = std::max(0, half - LayoutSentence(0, kSentence, 0, {}, items).ascent);
  const BoxRect sentence = LayoutSentence(top, kSentence, 0, {}, items);
  kept.sentenceWidth = sentence.right;
  kept.axis = top + sentence.ascent;
  const int bottom = std::max(sentence.bottom, kept.axis + half);
  kept.headerHeight = bottom + gQuarterLineUnit;
  return {0, 0, Places(table).toggle().right, bottom, kept.axis};
}

void PlaceEditNumeral(Term table) {
  const Term numeral = TableEditNumeral(table);
  ShowTableCellText(table);
  LayoutTerm(numeral, 0);
  if (!IsOpen(table)) SetFlag(numeral, TermFlag::Hidden);
  const BoxRect box = TableCellBox(table, TableOf(table).editedCell);
  MoveBoxRectToBaseline(Node(numeral).box, box.left, box.baseline());
}

// ---- Drawing

BoxRect InPort(BoxRect box) {
  OffsetBoxRect(box, gTermRect.left, gTermRect.top);
  return box;
}

Figure Words(std::string text) { return Figure::ofText(std::move(text), gTextFontId, gTextSize); }

void DrawWords(const Figure& words, int x, int axis, const PortColor& colour = kInk) {
  words.drawMarks(gTermRect.left + x, gTermRect.top + axis, colour);
}

void DrawCaption(Text text, int x, int axis) { DrawWords(Words(oLoadResString(text)), x, axis); }

void DrawLoose(Term term, int x, int axis) {
  LayoutTerm(term, 0);
  MoveBoxRectToBaseline(Node(term).box, gTermRect.left + x, gTermRect.top + axis);
  DrawTerm(term);
}

Term NumeralOf(double x) {
  return x < 0 ? MakeNegation(NumeralOf(-x)) : NewNumeralTerm(FormatRealText(x));
}

void DrawNumber(double x, const BoxRect& cell) {
  DrawLoose(OwnedTerm(NumeralOf(x)), cell.left, cell.baseline());
}

void DrawCell(const Places& places, int cell) {
  if (cell != TableOf(places.table).editedCell)
    DrawNumber(TableCellValue(places.table, cell), places.cell(cell));
}

void DrawRule(const BoxRect& body, int y, const PortColor& colour) {
  gDrawPort->fillRect(InPort({body.left, y, body.right, y + gHalfLineWeight}), colour);
}

void DrawToggle(const Places& places) {
  const BoxRect box = InPort(places.toggle());
  gDrawPort->fillRect(box, kTint);
  gDrawPort->frameRect(box, gHalfLineWeight, kBorder);
  const int side = box.width() * kOutlineUnit;
  const int rise = IsOpen(places.table) ? -side / 7 : side / 7;
  const int x = box.left * kOutlineUnit + side / 2;
  const int y = box.top * kOutlineUnit + side / 2;
  const BoxPoint left{x - side / 4, y - rise}, right{x + side / 4, y - rise}, tip{x, y + rise};
  const BoxPoint arrow[] = {left, left, right, right, right, tip, tip, tip, left, left};
  gDrawPort->fillOutline(arrow, kProgramBlue);
}

void DrawHeader(const Places& places) {
  DrawSentenceItems(places.table, kSentence, {}, SentenceItems(places.table));
  const BoxRect chart = InPort(places.chart());
  const int margin = 2 * gLineWeight;
  gDrawPort->frameRect(
      {chart.left - margin, chart.top - margin, chart.right + margin, chart.bottom + margin},
      gHalfLineWeight, kBorder);
  if (BoxRectsMeet(chart, gTermClipBox)) DrawTableChart(places.table, *gDrawPort, chart);
  if (HasButtons() && AreIconsShown(false)) DrawToggle(places);
}

void DrawButtons(const Places& places) {
  for (int i = 0; i < kButtonCount; ++i) {
    BoxRect box = places.button(i);
    if (i + 1 < kButtonCount) box.right += gHalfLineWeight;
    gDrawPort->fillRect(InPort(box), kTint);
    gDrawPort->frameRect(InPort(box), gHalfLineWeight, kBorder);
    const Figure label = Figure::ofText(oLoadResString(kButtons[i].label),
                                        StyleFont(NotebookStyle::Caption), gLevel1TextSize);
    DrawWords(label, (box.left + box.right - label.width) / 2, (box.top + box.bottom) / 2);
  }
}

void DrawFields(const Places& places) {
  constexpr std::pair<Text, Text> kCaptions[kFieldRows] = {
      {Text::Domain, Text::Dots}, {Text::Points, Text::Increment}, {Text::Range, Text::Dots}};
  for (int row = 0; row < kFieldRows; ++row) {
    const BoxRect first = places.field(row, 0);
    DrawCaption(kCaptions[row].first, places.textLeft(), first.baseline());
    DrawCaption(kCaptions[row].second, first.right + places.gap, first.baseline());
  }
  for (const int field : kFields) DrawCell(places, field);
  DrawNumber(TableOf(places.table).smallest, places.field(kFieldRows - 1, 0));
  DrawNumber(TableOf(places.table).largest, places.field(kFieldRows - 1, 1));
  DrawRule(places.body(), places.rowTop(0) - places.gap, kBorder);
}

void DrawRow(const Places& places, int row) {
  const TableStatement& record = TableOf(places.table);
  const int firstCell = row * CellsPerRow(places.table);
  const BoxRect values = places.cell(firstCell);
  OwnedTerm point(NumeralOf(record.start + row * record.step));
  if (const Term name = NameOfValues(places.table)) {
    point = OwnedTerm(MakeFunctionReference(CopyTerm(name), point.release()));
    DrawWords(Words("="), values.left - gLineUnit, values.baseline(), gDrawPort->foreground);
  }
  DrawLoose(point, places.textLeft(), values.baseline());
  for (int i = 0; i < CellsPerRow(places.table); ++i) DrawCell(places, firstCell + i);
  if (row > 0 && row % kRowsBetweenRules == 0) DrawRule(places.body(), values.top, kHairline);
}

void DrawBody(const Places& places) {
  if (HasButtons()) DrawButtons(places);
  DrawFields(places);
  // A tall name reaches into the rows beside its own.
  const int first = std::max(0, places.rowAt(gTermClipBox.top - gTermRect.top) - 1);
  const int last =
      places.rowAt(std::min(gTermClipBox.bottom, gTermRect.bottom) - gTermRect.top) + 1;
  for (int row = first; row <= last && row < places.rowCount(); ++row) DrawRow(places, row);

  // Of a very long frame only what can be seen goes to the port.
  BoxRect frame = InPort(places.body());
  frame.top = std::max(frame.top, gTermClipBox.top - gLineUnit);
  frame.bottom = std::min(frame.bottom - gLineUnit, gTermClipBox.bottom) + gLineUnit;
  if (!frame.empty()) gDrawPort->frameRect(frame, gHalfLineWeight, kBorder);
  if (IsPlaced(TableEditNumeral(places.table))) DrawTermNode(TableEditNumeral(places.table));
}

// ---- The mouse

int CellAt(const Places& places, BoxPoint point) {
  if (!IsOpen(places.table)) return TableCell::None;
  const auto holds = [&](int cell) { return BoxRectContainsPoint(places.cell(cell), point); };
  if (const int* field = std::ranges::find_if(kFields, holds); field != std::end(kFields))
    return *field;
  if (point.y < places.rowTop(0) || point.x < places.valuesLeft() || places.rowCount() == 0)
    return TableCell::None;
  const int row = std::min(places.rowAt(point.y), places.rowCount() - 1);
  const int first = row * CellsPerRow(places.table);
  return first + (IsComplexTable(places.table) && point.x >= places.cell(first).right);
}

bool TrackButton(Term table, BoxRect box) {
  const BoxRect statement = ComputeTermScreenRect(table);
  OffsetBoxRect(box, statement.left, statement.top);
  return TrackButtonBox(*gCurrentFileView, box);
}

// The whole number is selected, so that typing replaces it.
void EditCell(Term table, int cell) {
  const ScopedHiliteOff hiliteOff;
  ClearSelection();
  SelectTableCell(table, cell);
  if (TableOf(table).editedCell != TableCell::None) AddToSelection(TableEditNumeral(table));
}

void OpenOrClose(Term table) {
  TableBits(table) ^= TableBit::Expanded;
  EditCell(table, TableCell::None);
  SetNotebookDirty();
}

}  // namespace

BoxRect MeasureTableStatement(Term table) {
  UpdateTableRange(table);
  BoxRect extent = LayoutHeader(table);
  const Term name = NameOfValues(table);
  TableOf(table).layout.labelWidth = name ? Node(name).box.width() : 0;
  TableOf(table).layout.cellWidth = CellWidth();
  PlaceEditNumeral(table);
  if (IsOpen(table)) {
    const Places places(table);
    TableOf(table).layout.firstRowTop = places.rowTop(0);
    TableOf(table).layout.rowHeight = places.rowHeight;
    const BoxRect body = places.body();
    extent.right = std::max(extent.right, body.right);
    extent.bottom = body.bottom;
  }
  return extent;
}

void DrawTableStatement(Term table) {
  const Places places(table);
  DrawHeader(places);
  if (IsOpen(table)) DrawBody(places);
}

BoxRect TableCellBox(Term table, int cell) { return Places(table).cell(cell); }

bool HitTestTableStatement(Term table, BoxPoint point) {
  const DrawScope scope(ScreenLayoutPort(), gCurrentNotebook);
  const Places places(table);
  if (BoxRectContainsPoint(places.toggle(), point)) {
    if (TrackButton(table, places.toggle())) OpenOrClose(table);
    return true;
  }
  for (int i = 0; i < kButtonCount && IsOpen(table); ++i) {
    if (!BoxRectContainsPoint(places.button(i), point)) continue;
    if (!TrackButton(table, places.button(i))) return true;
    CommitTableCellEdit(table);
    kButtons[i].action(table);
    return true;
  }
  // In the number that is being edited, a press places the caret as anywhere else.
  const Term numeral = TableEditNumeral(table);
  if (FirstSelectedTerm() == numeral && BoxRectContainsPoint(Node(numeral).box, point))
    return false;
  const int cell = CellAt(places, point);
  if (cell != TableCell::None) EditCell(table, cell);
  return cell != TableCell::None;
}

void DescribeTablePart(Term table, BoxPoint point, PointDescription& description) {
  if (CellAt(Places(table), point) != TableCell::None) description.cursor = CursorKind::IBeam;
}
