// An open table under the mouse. The commands that make tables are in the scripts.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/numeric/tables/table.h"
#include "engine/terms/build.h"
#include "engine/terms/owned.h"
#include "engine/terms/term_text.h"
#include "notebook/file_view.h"
#include "notebook/files/files.h"
#include "notebook/notebook_calls.h"
#include "notebook/tree.h"
#include "portable/runtime/error.h"
#include "portable/runtime/files.h"
#include "portable/runtime/streams.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog.h"
#include "tables/table_data.h"
#include "tables/table_display.h"
#include "tests/driver/invariants.h"
#include "tests/driver/program.h"
#include "tests/driver/temporary_folder.h"
#include "view/highlight.h"
#include "view/layout/metrics.h"
#include "view/layout/term_layout.h"
#include "view/print.h"
#include "view/refresh.h"

using testing::ElementsAre;
using testing::IsNan;

namespace {

// In the order of the buttons from left to right, as press() computes with these numbers.
enum Button { Save, Load, Copy, Paste };

// Each test starts with an open table of 1, 4, 9 that starts at 0 in steps of 0.5. table() and
// values() look it up anew at each call, so tests see the state after an edit or an undo.
class OpenTable : public testing::Test {
 protected:
  OpenTable() {
    InsertNewStatement(NewRealTable(0, 0.5, std::vector<double>{1, 4, 9}));
    // The icon that opens the table is at its right end; this is half an icon in from the edge, on
    // the baseline.
    const BoxRect closed = Node(table()).box;
    click({closed.width() - gIconSize / 2, closed.ascent});
  }

  static Term table() { return ShownStatementAt(2); }
  static std::vector<double> values() {
    return {TableCells(table()).begin(), TableCells(table()).end()};
  }

  // The point counts from the top left corner of the table, wherever that is on the screen.
  void click(BoxPoint point) {
    const BoxRect box = ComputeTermScreenRect(table());
    FileView& view = *gCurrentFileView;
    program_.driver.click(*view.nativeWindow(),
                          view.toDevice(box.left + point.x, box.top + point.y));
    program_.driver.runUntilIdle();
  }
  void clickCell(int cell) {
    const BoxRect box = TableCellBox(table(), cell);
    click({box.right - 1, box.baseline()});
  }
  void press(Button button) {
    // The middle of one of four equal parts: Save at 1/8 of the width, Paste at 7/8.
    click({Node(table()).box.width() * (2 * button + 1) / 8,
           TableOf(table()).layout.headerHeight + 1});
  }

  Program program_;
  const TemporaryFolder folder_;
};

TEST_F(OpenTable, CellsAreTypedIntoAndUndone) {
  clickCell(1);
  program_.type("4");
  program_.key("Tab");
  EXPECT_THAT(oMainFrame().statusText(), Not(testing::HasSubstr("point")));
  // The comma ends 2.5 and opens a further cell for -7; Tab then opens an empty one, which reads
  // as NaN. The hint appears because a comma ends a number here and is no decimal sign.
  program_.type("2.5,-7");
  EXPECT_THAT(oMainFrame().statusText(), testing::HasSubstr("Decimals take a point"));
  program_.key("Tab");
  EXPECT_THAT(values(), ElementsAre(1, 4, 2.5, -7, IsNan()));
  // The NaN of the empty cell does not count. The one Undo below takes back the typing in all the
  // cells.
  EXPECT_EQ(TableOf(table()).smallest, -7);
  program_.menu(MenuCommand::Undo);
  EXPECT_THAT(values(), ElementsAre(1, 4, 9));

  clickCell(1);
  gNotebookCalls.setClipboardText("-25e-1");
  program_.key("Ctrl+v");
  EXPECT_THAT(values(), ElementsAre(1, -2.5, 9));
  program_.menu(MenuCommand::Undo);
  EXPECT_THAT(values(), ElementsAre(1, 4, 9));

  clickCell(TableCell::End);
  program_.type("8");
  clickCell(TableCell::Count);
  // The end moves to 8 while start and count stay, so the step is (8 - 0) / (3 - 1) = 4.
  EXPECT_EQ(TableOf(table()).step, 4);
  // The two commas lead from the count to the first cell. Left puts the caret between 5 and 7, yet
  // the minus goes before the number.
  program_.type("2,,57");
  program_.key("Left");
  program_.type("-");
  EXPECT_THAT(values(), ElementsAre(-57, 4));
}

TEST_F(OpenTable, AFieldTakesEffectWhenItIsLeft) {
  clickCell(TableCell::Start);
  program_.type("7");
  // Being idle does not count as leaving the field; Return does.
  program_.idle();
  EXPECT_EQ(TableOf(table()).start, 0);
  program_.key("Return");
  program_.idle();
  EXPECT_EQ(TableOf(table()).start, 7);

  clickCell(TableCell::Count);
  // The save must succeed without judging the unfinished count: the one message expected below is
  // for leaving the field.
  program_.type("1e9");
  EXPECT_TRUE(SaveNotebookTo(*gCurrentNotebook, folder_ / "typing.vdn"));
  program_.select(1);
  program_.idle();
  EXPECT_THAT(program_.takeMessages(), ElementsAre(int(Message::NumberOutOfRange)));
  EXPECT_THAT(values(), ElementsAre(1, 4, 9));
}

TEST_F(OpenTable, ASaveLeavesOutWhatIsBeingTyped) {
  clickCell(TableCell::Count);
  program_.type("1");
  program_.driver.answerFile(folder_ / "typing.vdn");
  // The file gets the old count of 3, and the notebook stays dirty because the typed 1 is not in
  // it.
  program_.key("Ctrl+s");
  EXPECT_THAT(oReadFile(folder_ / "typing.vdn"), testing::HasSubstr("%t 3"));
  EXPECT_TRUE(gCurrentNotebook->dirty);
  // The field is still open after the save, so the 0 joins the 1 to make 10.
  program_.type("0");
  program_.key("Return");
  EXPECT_EQ(values().size(), 10u);
  program_.menu(MenuCommand::Undo);
  EXPECT_THAT(values(), ElementsAre(1, 4, 9));

  // Who closes the notebook has finished typing.
  clickCell(TableCell::Count);
  program_.type("2");
  gNotebookCalls.askSaveChanges = [](const std::string&) { return SaveAnswer::Yes; };
  program_.menu(MenuCommand::CloseNotebook);
  EXPECT_THAT(oReadFile(folder_ / "typing.vdn"), testing::HasSubstr("%t 2"));
}

TEST_F(OpenTable, BackspaceTakesOneCharacter) {
  clickCell(1);
  program_.type("1234");
  // The caret goes before the 4, so the 3 is deleted, and two more take 2 and 1. What remains is
  // the typed 4, not the old one, and with the caret in front of it a further BackSpace finds
  // nothing.
  program_.key("Left");
  program_.key("BackSpace");
  EXPECT_THAT(values(), ElementsAre(1, 124, 9));
  for (int i = 0; i < 2; ++i) program_.key("BackSpace");
  EXPECT_THAT(values(), ElementsAre(1, 4, 9));
  program_.key("BackSpace");
  EXPECT_THAT(values(), ElementsAre(1, 4, 9));
  // Then the text of the cell, and after that its entry.
  clickCell(1);
  program_.key("BackSpace");
  EXPECT_THAT(values(), ElementsAre(1, IsNan(), 9));
  program_.key("BackSpace");
  EXPECT_THAT(values(), ElementsAre(1, 9));
  // One Undo brings back both the entry and its text.
  program_.menu(MenuCommand::Undo);
  EXPECT_THAT(values(), ElementsAre(1, 4, 9));
  // The cell is selected again, and not the whole table.
  program_.key("BackSpace");
  EXPECT_THAT(values(), ElementsAre(1, IsNan(), 9));
}

TEST_F(OpenTable, WhatWasMadeFromItFollowsAFieldThatIsLeft) {
  ReplaceTermInParent(TableLabel(table()), ParseTermText("y(t)").term);
  ClearSelection();
  AddToSelection(table());
  program_.driver.answerDialog(int(DialogId::GraphVariables3), kOkButton);
  program_.key("Ctrl+M");
  program_.idle();
  int redrawn = 0;
  gNotebookCalls.updateGraph = [&redrawn](Term, bool) { ++redrawn; };
  clickCell(TableCell::Count);
  program_.type("2");
  program_.driver.runUntilIdle();
  // Redraws during typing are forgotten, so that only those from leaving the field count.
  redrawn = 0;
  click({0, 2 * Node(table()).box.height()});
  program_.idle();
  EXPECT_THAT(values(), ElementsAre(1, 4));
  EXPECT_GT(redrawn, 0);
}

TEST_F(OpenTable, AFieldCountsOnceItIsLeft) {
  clickCell(TableCell::Count);
  program_.type("2");
  click({0, 2 * Node(table()).box.height()});
  EXPECT_THAT(values(), ElementsAre(1, 4));
  program_.menu(MenuCommand::Undo);
  EXPECT_THAT(values(), ElementsAre(1, 4, 9));

  clickCell(TableCell::Count);
  program_.type("1");
  // Return leaves the field as the click above does, and either way the change is one step to
  // undo.
  program_.key("Return");
  EXPECT_THAT(values(), ElementsAre(1));
  program_.menu(MenuCommand::Undo);
  EXPECT_THAT(values(), ElementsAre(1, 4, 9));
}

TEST_F(OpenTable, TheEditedCellHasTheMinusOfTheOthers) {
  clickCell(1);
  program_.type("-7");
  const DrawScope scope(ScreenLayoutPort(), gCurrentNotebook);
  const OwnedTerm other(MakeNegation(NewNumeralTerm("7")));
  LayoutTerm(other, 0);
  // Equal widths show that the minus being typed is set like that of a negation.
  EXPECT_EQ(Node(TableEditNumeral(table())).box.width(), Node(other).box.width());
}

TEST_F(OpenTable, ValuesTravelThroughFilesAndTheClipboard) {
  program_.driver.answerFile(folder_ / "values.txt");
  press(Save);
  press(Copy);
  EXPECT_EQ(gNotebookCalls.clipboardText(), "1\n4\n9\n");

  // Of two columns the first gives the positions, here 2 to 4, and the second the values.
  gNotebookCalls.setClipboardText("2 7\n4 8\n");
  press(Paste);
  EXPECT_THAT(values(), ElementsAre(7, 8));
  EXPECT_EQ(TableOf(table()).end(), 4);

  program_.driver.answerFile(folder_ / "values.txt");
  // The table holds 7 and 8 by now, so 1, 4, 9 must come from the file.
  press(Load);
  EXPECT_THAT(values(), ElementsAre(1, 4, 9));

  // Signs of other programs, and infinity as our own files have it.
  oOFileStream(folder_ / "signs.txt", true).write("−2 €\n3.5e−1\n1’234.5\n-∞\n-\xB0\n").close();
  program_.driver.answerFile(folder_ / "signs.txt");
  press(Load);
  EXPECT_THAT(values(), ElementsAre(-2, 0.35, 1234.5, -INFINITY, -INFINITY));
}

TEST_F(OpenTable, AButtonMayScrollWhileItIsPressed) {
  clickCell(TableCell::Count);
  program_.type("200,");
  program_.idle();
  FileView& view = *gCurrentFileView;
  const BoxRect box = ComputeTermScreenRect(table());
  const platform::Point at =
      view.toDevice(box.left + box.width() / 8, box.top + TableOf(table()).layout.headerHeight + 1);
  // The pointer leaves through the lower edge, returns to just above where it was pressed, and
  // ends near the upper edge.
  const platform::Point below{at.x, view.height + 1}, again{at.x, at.y - 1}, beside{at.x, 1};
  program_.driver.drag(*view.nativeWindow(), {at, below, again, beside});
  program_.driver.runUntilIdle();
  EXPECT_GT(view.bounds.top, 0);
  EXPECT_NO_THROW(CheckScreen(*gCurrentNotebook));
}

TEST_F(OpenTable, WhatTheClipboardCannotHoldIsRefused) {
  clickCell(TableCell::Count);
  program_.type("200000,");
  // 6 << 20 is 6291456 bytes, too few for a copy of 200000 entries. The direct call raises the
  // error; the command shows it as a message.
  const ScopedSet ceiling(gHandleCeiling, std::size_t{6} << 20);
  EXPECT_EQ(oCatchError([] { CopyTableData(table()); }), Message::AllocationTooLarge);
  program_.select(2);
  program_.key("Ctrl+c");
  EXPECT_THAT(program_.takeMessages(), ElementsAre(int(Message::AllocationTooLarge)));
}

TEST_F(OpenTable, PagesBeginBetweenItsRows) {
  clickCell(TableCell::Count);
  program_.type("100,");
  EnsureNotebookLayout(gCurrentNotebook);
  // Row 0 is left out: a page may begin at 0 or at a later row, but not between the header and the
  // first row.
  std::vector<int> rowTops{0};
  for (int row = 1; row < 100; ++row)
    rowTops.push_back(Node(table()).box.top + TableCellBox(table(), row).top);
  const std::vector<int> pageTops = PaginateNotebook(gCurrentNotebookRoot, 501);
  EXPECT_GT(pageTops.size(), 3u);
  EXPECT_THAT(pageTops, testing::IsSubsetOf(rowTops));
}

TEST_F(OpenTable, ATableTakesTheFormulaAboveItToTheNextPage) {
  program_.key("Return");
  program_.type("x");
  const Term formula = ShownStatementAt(3);
  const Term table = InsertNewStatement(NewRealTable(0, 1, std::vector<double>{1, 2}));
  EnsureNotebookLayout(gCurrentNotebook);
  // The page is one unit too short for the second table, and the break has to fall before the
  // formula instead of between the two.
  EXPECT_THAT(PaginateNotebook(gCurrentNotebookRoot, Node(table).box.bottom - 1),
              ElementsAre(0, Node(formula).box.top));
}

TEST_F(OpenTable, TextWithoutNumbersLeavesItsValues) {
  gNotebookCalls.setClipboardText("hello\n");
  press(Paste);
  EXPECT_EQ(program_.takeMessages().size(), 1u);
  EXPECT_THAT(values(), ElementsAre(1, 4, 9));
}

TEST_F(OpenTable, DataThatIsRefusedChangesNothing) {
  clickCell(1);
  program_.type("5");
  for (const char* text : {"1\t2\t3\n4\t5\t6\n", "1;2,5\n2;3,75\n3;;\n4;7\n"}) {
    gNotebookCalls.setClipboardText(text);
    press(Paste);
    EXPECT_EQ(program_.takeMessages().size(), 1u);
    EXPECT_THAT(values(), ElementsAre(1, 5, 9));
  }
  // The refused data left no step of its own, so one Undo takes back the typed 5.
  program_.menu(MenuCommand::Undo);
  EXPECT_THAT(values(), ElementsAre(1, 4, 9));
}

TEST_F(OpenTable, PastedDataReplacesAllThatWasThere) {
  gNotebookCalls.setClipboardText("6\n7\n");
  press(Paste);
  // Whatever one looks at before.
  clickCell(0);
  program_.key("Tab");
  program_.select(1);
  program_.key("Ctrl+c");
  program_.idle();
  // Clicking, Tab, selecting and copying add no step to undo, so this takes back the whole paste.
  program_.menu(MenuCommand::Undo);
  EXPECT_THAT(values(), ElementsAre(1, 4, 9));

  gNotebookCalls.setClipboardText("6\n7\n");
  press(Paste);
  clickCell(TableCell::Count);
  program_.type("3,");
  // The third entry is new and empty; the 9 from before the paste must not come back.
  EXPECT_THAT(values(), ElementsAre(6, 7, IsNan()));
}

}  // namespace
