// What the notebook and its view offer to dialogs, palettes and graphs, run in the whole program.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "boxes/code/code.h"
#include "boxes/editor/editor.h"
#include "commands/dialogs/choices.h"
#include "commands/driver.h"
#include "engine/names/declarations.h"
#include "engine/names/dependence.h"
#include "engine/steps/commute.h"
#include "engine/steps/macro_steps.h"
#include "engine/terms/options.h"
#include "engine/terms/owned.h"
#include "engine/terms/term_text.h"
#include "notebook/comments.h"
#include "notebook/declaring.h"
#include "notebook/file_view.h"
#include "notebook/files/files.h"
#include "notebook/notebook_calls.h"
#include "portable/runtime/files.h"
#include "portable/ui/dialogs/dialog_widgets.h"
#include "portable/ui/file_kinds.h"
#include "portable/ui/menus.h"
#include "portable/ui/ports/pixmap.h"
#include "tests/driver/program.h"
#include "tests/driver/temporary_folder.h"
#include "view/cells.h"

using platform::Dialog;
using platform::testing::Driver;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Both numbers are repeated in the text that RunListsDialog parses. The scripted answer is looked
// up by dialog number, so they must be changed together.
constexpr int kListsDialog = 9000, kFirstList = 11;

// Runs a bare modal dialog with three lists side by side, so that code which fills lists can be
// tried without one of the program's own dialogs. The call returns only when the dialog has been
// ended, so an answer must be queued beforehand.
int RunListsDialog(const DialogProcedure& procedure) {
  return oRunModalDialog(
      oParseDialog("dialog 9000 \"Lists\" 310 100\n"
                   "list 11 4 4 98 70\nlist 12 106 4 98 70\nlist 13 208 4 98 70\n"
                   "button 1 4 80 44 12 \"OK\" default\n"),
      procedure);
}

class Services : public testing::Test {
 protected:
  // The box around all that is not white; empty when there is nothing.
  static BoxRect InkOf(const std::function<void(oPixMap&)>& draw) {
    // InkOf lets the caller draw into an offscreen picture and then reads the pixels back, so
    // positions are judged by what was really painted.
    oPixMap picture({0, 0, 100, 60}, gDisplayMetrics.physScale, PixelKind::Bgr24);
    draw(picture);
    const std::vector<std::uint8_t> pixels = picture.readPixels();
    std::optional<BoxRect> ink;
    for (int i = 0; i < picture.width * picture.height; ++i) {
      // Only the third byte of a pixel is compared with 255. Ink is seen only if it leaves that
      // byte below the full value.
      if (pixels[i * oPixMap::kPixelBytes + 2] == UINT8_MAX) continue;
      const int x = i % picture.width, y = i / picture.width;
      // Right and bottom edges lie one past the pixel, as in the boxes that are drawn. In a
      // picture 100 wide, index 205 gives x 5, y 2 and the dot {5, 2, 6, 3}.
      const BoxRect dot{x, y, x + 1, y + 1};
      // The first dot starts the box; starting from a default box instead could draw the corner at
      // 0, 0 into the result.
      if (!ink) ink = dot;
      UnionBoxRect(*ink, *ink, dot);
    }
    return ink.value_or(BoxRect{});
  }

  // A member, so the program is up before a test body begins, and each test gets a new one.
  Program program;
};

TEST_F(Services, AListOfNamesHoldsTheUsersVariablesAndMarksTheCurrentOne) {
  CollectUserDefinedNames({.leadingEntry = true});
  const OwnedTerm y(NewVariableReference(FindDeclaration(gCurrentNotebookRoot, "y")));
  const OwnedTerm none(ParseTermText("none").term);
  // Queued before the dialog opens, because RunListsDialog blocks until this handler has pressed
  // OK. The selected row is turned back into a name, which shows that rows and names are numbered
  // alike.
  program.driver.answerDialog(kListsDialog, [&](Dialog& dialog) {
    EXPECT_EQ(dialog.itemCount(kFirstList), 12);
    EXPECT_EQ(TermText(OwnedTerm(UserNameAt(dialog.selection(kFirstList)))), "y");
    Driver::press(dialog, kOkButton);
  });
  // ShowUserNameList is given an item number but no dialog, so it is called from the dialog's
  // procedure, while the dialog exists.
  RunListsDialog({[&] { ShowUserNameList(kFirstList, y, none); }});
  // Index 0 yields no term, so callers must test the result before using it.
  EXPECT_FALSE(UserNameAt(0));
}

TEST_F(Services, AClickChoosesAmongResultsOnTheirPages) {
  // Candidates have the item numbers 3945 to 3948, four to a page, since 3949 is the button for
  // more. Of five results the fifth therefore stands alone on the second page.
  constexpr int kMore = 3949, kBack = 3950, kFirstCandidate = 3945, kSecondOfPair = 4202;
  // The queue is emptied after the click, so that its effect is complete before the next click or
  // check.
  const auto click = [this](Dialog& dialog, int id) {
    program.driver.click(*dialog.drawing(id), {5, 5});
    program.driver.runUntilIdle();
  };
  for (const char result : std::string("12345")) {
    program.code(Command::NewRule);
    program.type("x");
    program.key("Tab");
    program.type({&result, 1});
  }
  program.key("Return");
  program.type("x");
  // Statement numbers count from 1: the declarations are 1, the five rules 2 to 6, and the x to be
  // transformed is 7.
  program.select(7);
  program.driver.answerDialog(int(DialogId::PleaseChoose), kMore);
  // The second page takes an answer of its own. The first click falls on an empty place and must
  // choose nothing; the second takes the first place of this page, which is result 4 + 1 = 5.
  program.driver.answerDialog(int(DialogId::PleaseChoose), [&](Dialog& dialog) {
    EXPECT_TRUE(dialog.enabled(kBack) && !dialog.enabled(kMore));
    click(dialog, kFirstCandidate + 1);
    click(dialog, kFirstCandidate);
  });
  program.menu(MenuCommand::Transform);
  EXPECT_EQ(NotebookLines().back(), "  C: x = 5");

  // A whole statement has no place among mathematics.
  program.driver.answerDialog(int(DialogId::PleaseChooseOfTwo),
                              [&](Dialog& dialog) { click(dialog, kSecondOfPair); });
  // This call itself puts up the dialog of two, and a click on the second picture makes it return
  // false.
  EXPECT_FALSE(IsFreeOfVariables(ShownStatementAt(7)));
}

// The argument selects the question: false asks whether to load, true whether to load again. The
// result is true only when the button agrees, so Cancel yields false.
TEST_F(Services, IntegrationTablesAreLoadedOnlyAfterYes) {
  constexpr int kLoad = 5477, kReload = 5733;
  program.driver.answerDialog(int(DialogId::LoadIntegrationTables), kLoad);
  EXPECT_TRUE(RunLoadIntegrationTablesDialog(false));
  for (const int button : {kReload, platform::kCancelButton}) {
    program.driver.answerDialog(int(DialogId::ReloadIntegrationTables), button);
    EXPECT_EQ(RunLoadIntegrationTablesDialog(true), button == kReload);
  }
}

TEST_F(Services, TheStepsOfMacrosAreRunAgain) {
  program.type("(3,1,2)");
  program.select(2);
  // The step is handed over together with the code that is recorded for it; the edits further down
  // rely on that record to run the step again.
  ApplyToSelection(SortListStep, DerivationCode::SortList);
  program.select(2, {0, 0});
  program.type("x+y");
  program.select(2, {0, 0});
  ApplyToSelection(CommuteStep, DerivationCode::Commute);
  program.select(2, {0, 0, 0});
  program.type("z");
  // Conclusions are read only after idle time, when they have caught up with the typing. Replacing
  // x by z passes through the sort and then through the exchange, giving z + y and y + z.
  program.idle();
  EXPECT_EQ(NotebookLines().back(), "  C: [z + y, 1, 2] = [y + z, 1, 2]");
  program.select(2, {0, 0});
  program.type("0");
  program.select(2, {0, 1});
  program.type("9");
  program.idle();
  // Index 2 is the third line, the conclusion of the sort. With 0 and 9 typed over the first two
  // elements, sorting 0, 9, 2 anew gives 0, 2, 9.
  EXPECT_EQ(NotebookLines()[2], "  C: [0, 9, 2] = [0, 2, 9]");
}

TEST_F(Services, TheFontRuleDialogStylesWhatIsTypedNext) {
  constexpr int kHeading = 1639, kSize = 1646, kPoints = 1643, kStepsLarger = 1645;
  // Enter starts a comment, where Return would start an assumption; the font command is meant for
  // text.
  program.key("Enter");
  program.driver.answerDialog(int(DialogId::FontChangeRule), [](Dialog& dialog) {
    EXPECT_EQ(dialog.text(kHeading), "Change Font according to these rules:");
    // A number entered for the points must leave the choice of larger steps unchecked.
    Driver::enter(dialog, kPoints, "1");
    EXPECT_FALSE(dialog.checked(kStepsLarger));
    Driver::enter(dialog, kSize, "20");
    Driver::press(dialog, kOkButton);
  });
  program.menu(MenuCommand::CommentFont);
  // The high byte comes first: 0x41 is A and 0x42 is B, hence the text AB below.
  EXPECT_TRUE(gCurrentFileView->doubleByteChar(0x4142));
  const auto* typed = BoxAs<eAsian>(gExprEditor->document->child(0)->child(0));
  ASSERT_TRUE(typed);
  EXPECT_EQ(typed->text, "AB");
  EXPECT_EQ(UnpackStyle(typed->style).size, 20);
}

TEST_F(Services, NotebookInfoNamesTheOldestVersionThatOpensIt) {
  program.menu(MenuCommand::NotebookInfo);
  // Setting the key directly is enough to raise the version that the second message names.
  gCurrentNotebook->lock.key = 1;
  program.menu(MenuCommand::NotebookInfo);
  const std::vector<platform::MessageBox> boxes = program.driver.takeMessages();
  ASSERT_EQ(boxes.size(), 2u);
  // The space after the number keeps a longer number with the same beginning from matching.
  EXPECT_THAT(boxes[0].text, HasSubstr("version 2.50 "));
  EXPECT_THAT(boxes[1].text, HasSubstr("version 3.0.0 "));
}

TEST_F(Services, AWebPageComesWithItsNotebookAndOneLineForTheServer) {
  const TemporaryFolder folder;
  gNotebookCalls.webPageHtml = [](Notebook&, const std::string& file) { return file; };
  EXPECT_TRUE(SaveWebPage(folder / "page") && SaveWebPage(folder / "page"));
  EXPECT_EQ(oReadFile(folder / "page.html"), "page.vdp");
  // The whole file is compared after two saves, so a second save that added the line again would
  // be noticed.
  EXPECT_EQ(oReadFile(folder / ".htaccess"), "AddType plugin/x-veridane .vdp\n");
  EXPECT_TRUE(OpenNotebookByName(folder / "page.vdp"));
}

// Pure red matches a named entry; 1, 2, 3 matches none and falls back to the last resort, Other.
TEST_F(Services, AColourButtonShowsTheColoursNameOrOther) {
  MenuButton button;
  SetColourButtonFromPortColor({255, 0, 0}, button);
  EXPECT_EQ(oGetMenuItemText(button.code), "Red");
  SetColourButtonFromPortColor({1, 2, 3}, button);
  EXPECT_EQ(oGetMenuItemText(button.code), "Other...");
}

TEST_F(Services, HatchingFillsItsBoxAndCellsAreCentredInTheirs) {
  const BoxRect box{20, 10, 80, 50};
  // Equality demands that the hatch reach all four edges and leave no mark outside them.
  EXPECT_EQ(InkOf([&](oPixMap& port) { DrawHatchOverRect(port, box); }), box);

  const std::function<void(oPixMap&)> cells[] = {
      [&](oPixMap& port) { DrawWildcardCell(port, box, kPortBlack, Command::Wildcard + 'k'); },
      [&](oPixMap& port) { DrawCurrentStyleCell(port, box, kPortBlack); },
      [&](oPixMap&) { DrawDeclaredNameCell(box, kPortBlack, Command::DeclaredName + 13); },
      [&](oPixMap&) {
        // The middle of the box is (20 + 80) / 2 = 50, so the text starts half its width to the
        // left of that.
        const int width = MeasureStyledText(NotebookStyle::Main, "2\xB9");
        DrawStyledText(NotebookStyle::Main, "2\xB9", {50 - width / 2, 10, 80, 50, 20, 20});
      }};
  for (const auto& cell : cells) {
    const BoxRect ink = InkOf([&](oPixMap& port) {
      // The scope must last until the cell is drawn: two of the cells are not given the port and
      // depend on the one set up here.
      const DrawScope scope = UsePaletteStyles(port, 12);
      cell(port);
    });
    // The sum of opposite edges is twice the centre, here 100 across and 60 down. A tolerance of 4
    // thus allows the centre to be 2 off, and 8 allows 4.
    EXPECT_NEAR(ink.left + ink.right, box.left + box.right, 4);
    EXPECT_NEAR(ink.top + ink.bottom, box.top + box.bottom, 8);
  }
}

}  // namespace
