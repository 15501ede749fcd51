// What becomes of a whole notebook: on the disk, on paper, and at the limits of size.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "engine/terms/payload.h"
#include "notebook/comments.h"
#include "notebook/file_view.h"
#include "notebook/notebook_calls.h"
#include "platform/desktop/clipboard.h"
#include "platform/drawing/bitmap.h"
#include "platform/windows/queue.h"
#include "portable/runtime/error.h"
#include "portable/runtime/files.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/window.h"
#include "shell/palettes/palette_window.h"
#include "tests/driver/invariants.h"
#include "tests/driver/program.h"
#include "tests/driver/temporary_folder.h"
#include "view/executor.h"
#include "view/refresh.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

// Zero or negative times gives an empty string.
std::string Repeated(std::string_view text, int times) {
  std::string all;
  while (times-- > 0) all += text;
  return all;
}

// A fresh program and a fresh folder serve each test. The helpers work on gCurrentNotebook and
// gCurrentFileView, so they follow whichever notebook is in front when they are called.
class Documents : public testing::Test {
 protected:
  // Afterwards gCurrentNotebook is another object, so pointers, terms and views taken before this
  // call are stale. The check that no notebook is left means that a test may have just one open
  // when it calls. ASSERT leaves only this function, which is why callers wrap it in
  // ASSERT_NO_FATAL_FAILURE.
  void reopen() {
    // The answer has to be waiting before the menu command that asks for a file name.
    program.driver.answerFile(folder / "a.vdn");
    program.menu(MenuCommand::SaveAs);
    program.menu(MenuCommand::CloseNotebook);
    ASSERT_THAT(OpenNotebooks(), IsEmpty());
    program.driver.answerFile(folder / "a.vdn");
    program.menu(MenuCommand::OpenNotebook);
    ASSERT_TRUE(gCurrentNotebook);
  }

  void expectSameAfterReopening() {
    // A selection would show in the pixels, and it need not be the same after opening. Idling then
    // finishes the drawing before the picture is taken.
    ClearSelection();
    program.idle();
    const std::string records = RecordsOf(*gCurrentNotebook);
    // Records and picture are kept in locals, because reopen() closes the notebook and the window
    // they come from.
    const platform::Bitmap before = gCurrentFileView->nativeWindow()->pixels();
    ASSERT_NO_FATAL_FAILURE(reopen());
    program.idle();
    // Comparing inside EXPECT_TRUE keeps a failure short: EXPECT_EQ would print both notebooks'
    // records in full.
    EXPECT_TRUE(RecordsOf(*gCurrentNotebook) == records);
    EXPECT_TRUE(gCurrentFileView->nativeWindow()->pixels() == before);
    EXPECT_FALSE(gCurrentNotebook->dirty);
  }

  void paste(const std::string& text) {
    platform::SetClipboard(text);
    program.menu(MenuCommand::Paste);
  }

  // Printing goes to a PDF file here. The path is the same at each call, but the content is
  // returned as a string, so two printings can be compared.
  std::string printed() {
    program.driver.answerFile(folder / "a.pdf");
    program.menu(MenuCommand::Print);
    return oReadFile(folder / "a.pdf");
  }

  int printedPages() {
    const std::string pdf = printed();
    int pages = 0;
    // The newline in the pattern keeps "/Type /Pages", the node above the pages, from being
    // counted. The search starts at 1, past the "%PDF" at the beginning, and each hit moves it on
    // by one until find returns npos.
    for (std::size_t at = 0; (at = pdf.find("/Type /Page\n", at + 1)) != pdf.npos;) ++pages;
    return pages;
  }

  // Declared before the program, the folder is destroyed after it, so files stay in place as long
  // as the program runs.
  const TemporaryFolder folder;
  Program program;
};

TEST_F(Documents, AReopenedNotebookIsTheSameToThePixel) {
  program.key("Enter");
  program.type("Plain, ");
  program.menu(MenuCommand::Bold);
  program.menu(MenuCommand::Red);
  program.type("bold and red");
  program.driver.answerColor(platform::MakeRgb(250, 240, 200));
  program.menu(MenuCommand::OtherBackColour);
  // Statement 2 is the comment just typed. The three parts of the colour must reach its record in
  // the order they were given.
  EXPECT_EQ(CommentRecordOf(ShownStatementAt(2))->text->background, (PortColor{250, 240, 200}));
  program.menu(MenuCommand::FirstBackColour + 7);
  program.menu(MenuCommand::NewAssumption);
  program.type("(x+1)^2/\\(y_1-'p)");
  program.select(3);
  program.menu(MenuCommand::Expand);
  program.menu(MenuCommand::CaseTheory);
  program.menu(MenuCommand::PageBreak);
  program.menu(MenuCommand::NewRule);
  program.type("|?a|");
  program.menu(MenuCommand::NewAssumption);
  program.type("a=(1,2.50;undeclared(3),");
  program.menu(MenuCommand::FirstPrecision + 2);
  // A message here would mean that a step was refused, and the comparison below would then cover
  // less than it seems to.
  EXPECT_THAT(program.takeMessages(), IsEmpty());
  expectSameAfterReopening();
}

TEST_F(Documents, ANotebookComesToTheFrontBeforeItIsAskedAbout) {
  program.type("1+2");
  Notebook* const first = gCurrentNotebook;
  program.menu(MenuCommand::NewNotebook);
  program.type("3+4");
  Notebook* const second = gCurrentNotebook;
  std::vector<Notebook*> seen;
  // The number of the question that gets Cancel; earlier ones get No. With 1 the first question
  // stops the exit at once, with 2 the first notebook asked about is let go and the next one stops
  // it.
  std::size_t refused = 1;
  // The hook notes which notebook is current at the moment of the question, which is what the test
  // is about.
  gNotebookCalls.askSaveChanges = [&](const std::string&) {
    seen.push_back(gCurrentNotebook);
    return seen.size() < refused ? SaveAnswer::No : SaveAnswer::Cancel;
  };
  // After Cancel, the next keys go where the last ones went.
  for (const bool byFrame : {true, false}) {
    byFrame ? program.driver.close(oMainFrame()) : program.menu(MenuCommand::Exit);
    program.driver.runUntilIdle();
    // The first notebook is asked about although the second was in front, and Cancel brings the
    // second back. Exchanging empties the list, so the next round counts from one again.
    EXPECT_THAT(std::exchange(seen, {}), ElementsAre(first));
    EXPECT_EQ(gCurrentNotebook, second);
  }
  refused = 2;
  program.menu(MenuCommand::Exit);
  EXPECT_THAT(seen, UnorderedElementsAre(first, second));
}

TEST_F(Documents, ClosingTheProgramEndsAComputationAndThenAsks) {
  program.key("Ctrl+Shift+S");
  // The index, its first and its last value, each followed by Tab to the next place. With
  // 900000000 values the computation cannot end by itself within a test.
  for (const char* part : {"k", "1", "900000000"}) {
    program.type(part);
    program.key("Tab");
  }
  program.type("sin(k)");
  program.key("Ctrl+A");
  const std::vector<std::string> before = NotebookLines();
  int questions = 0;
  gNotebookCalls.askSaveChanges = [&](const std::string&) {
    ++questions;
    return SaveAnswer::Cancel;
  };
  // Both requests go in through the driver and are handled only by runUntilIdle, so the close is
  // already waiting when the computation begins.
  program.driver.menu(MenuCommand::Calculate);
  program.driver.close(oMainFrame());
  program.driver.runUntilIdle();
  // A single question, no message, the status of a user's break and unchanged lines: the
  // computation is broken off first, leaves no half-made result, and Cancel keeps the notebook
  // open.
  EXPECT_EQ(questions, 1);
  EXPECT_THAT(program.takeMessages(), IsEmpty());
  EXPECT_EQ(ShownStatusText(), oLoadMessageText(Message::UserBreak));
  EXPECT_EQ(NotebookLines(), before);
}

TEST_F(Documents, ANotebookOpenedWhileExitAsksComesUp) {
  // The path is compared as text below, so links and ".." in it are resolved first. canonical
  // throws if the file does not exist.
  const std::string path = std::filesystem::canonical(TESTS_FOLDER "/shell/undeclared.vdn");
  for (const SaveAnswer answer : {SaveAnswer::Cancel, SaveAnswer::No}) {
    program.menu(MenuCommand::NewNotebook);
    program.type("1+2");
    gNotebookCalls.askSaveChanges = [&](const std::string&) {
      // The request to open a file is queued while the question is still up, so it is handled
      // after the answer. Cancel drops the exit and No lets it go on, yet in both cases the file
      // must end up as the current notebook.
      platform::Post({.kind = platform::EventKind::OpenFile, .to = &oMainFrame(), .text = path});
      return answer;
    };
    program.menu(MenuCommand::Exit);
    program.idle();
    ASSERT_TRUE(gCurrentNotebook);
    EXPECT_EQ(gCurrentNotebook->path, path);
  }
}

TEST_F(Documents, AMinimisedNotebookIsSavedAndClosedButNotEdited) {
  program.type("x+x");
  program.key("Ctrl+a");
  const std::vector<std::string> before = NotebookLines();
  FileView& view = *gCurrentFileView;
  program.driver.minimise(*view.nativeWindow());
  program.driver.runUntilIdle();
  // These keys, the menu command and the palette press would each edit a notebook in view. While
  // it is minimised they must do nothing, and only saving goes through.
  for (const char* key : {"Ctrl+x", "Ctrl+2", "7"}) program.key(key);
  program.menu(MenuCommand::NewComment);
  const platform::Point cell{gPaletteWindow->width / 2, gPaletteWindow->height / 2};
  program.palette(cell, cell);
  program.driver.answerFile(folder / "kept.vdn");
  program.key("Ctrl+s");
  // The file still holds the formula, so Ctrl+s worked and the Ctrl+x before it did not cut
  // anything.
  EXPECT_THAT(oReadFile(folder / "kept.vdn"), testing::HasSubstr(": x + x"));

  view.activateWindow();
  program.driver.runUntilIdle();
  EXPECT_EQ(NotebookLines(), before);
  // The same key now changes the notebook, which proves that it was refused before for being
  // minimised and not for lack of a selection.
  program.key("Ctrl+x");
  EXPECT_NE(NotebookLines(), before);

  program.driver.minimise(*view.nativeWindow());
  // The cut left unsaved changes, so closing asks, and the answer has to be ready.
  program.driver.answer(platform::Answer::No);
  program.menu(MenuCommand::CloseNotebook);
  EXPECT_THAT(OpenNotebooks(), IsEmpty());
}

TEST_F(Documents, TypingInACommentGoesOnAfterWhatInterruptsIt) {
  program.key("Enter");
  program.type("()");
  program.key("Left");
  program.type("p");
  // Called for the printing alone; the count does not matter here.
  printedPages();
  program.type("n");
  program.menu(MenuCommand::NewNotebook);
  program.menu(MenuCommand::CloseNotebook);
  for (const char* key : {"Ctrl+]", "Ctrl+Space", "Ctrl+=", "Ctrl+2"}) {
    program.key(key);
    program.type("x");
  }
  // Some of these keys may complain in a comment. That is not judged here, so the messages are
  // dropped.
  program.takeMessages();
  // The p came before the printing, the n after it, and one x after each of the four keys, all
  // still between the parentheses.
  EXPECT_EQ(NotebookLines().back(), "  Q: (pnxxxx)");
}

TEST_F(Documents, APastedPartIsDrawnWhereItStands) {
  program.type("y");
  program.key("Ctrl+a");
  program.key("Ctrl+c");
  // Each beginning leaves a parenthesis open, so the paste lands inside an unfinished part: below
  // a fraction line, in an argument, in an exponent. CheckScreen reports by throwing, and the
  // beginning is printed to tell which one failed.
  for (const char* begun : {"1/(x+1", "\\(x+1", "3^(x+5"}) {
    program.key("Return");
    program.type(begun);
    program.key("Ctrl+v");
    EXPECT_NO_THROW(CheckScreen(*gCurrentNotebook)) << begun;
  }
}

// The empty place below "lim" takes no room, so its caret stands outside the comment.
TEST_F(Documents, APressInACommentLeavesNoCaretBehind) {
  program.key("Enter");
  program.code(Command::Limit);
  program.key("Tab");
  // The press goes to the top edge of the comment, three times its height in from the left.
  // toDevice turns this place in the notebook into one in the window.
  const BoxRect comment = Node(ShownStatementAt(2)).box;
  program.driver.click(
      *gCurrentFileView->nativeWindow(),
      gCurrentFileView->toDevice(comment.left + 3 * comment.height(), comment.top));
  program.idle();
  EXPECT_NO_THROW(CheckScreen(*gCurrentNotebook));
}

TEST_F(Documents, AccentsAboveASqueezedLineAreDrawnWhole) {
  program.key("Enter");
  // A style's command is Command::Style plus the number of the style. The larger size is set on
  // top of the squeezed one, before anything is typed.
  program.code(Command::Style + int(StandardStyle::Squeezed));
  program.code(Command::Style + int(StandardStyle::Larger));
  program.type("A\xD9");
  EXPECT_NO_THROW(CheckScreen(*gCurrentNotebook));
}

TEST_F(Documents, NumbersKeepTheDigitsOfTheirNotebookWhileAnotherIsCurrent) {
  program.type("0.123456789");
  program.menu(MenuCommand::Clarify);
  program.menu(MenuCommand::FirstPrecision);
  const Term number = StatementBody(ShownStatementAt(2));
  const BoxRect before = Node(number).box;
  program.menu(MenuCommand::NewNotebook);
  // The first notebook is laid out again while the new one, which has its own precision, is
  // current. Taking the digits from the current notebook would change the number's width and so
  // its box.
  RelayoutNotebook(OpenNotebooks().front());
  EXPECT_EQ(Node(number).box, before);
}

TEST_F(Documents, TheTextOfAnErrorHasMoreRoomFurtherToTheLeft) {
  program.type("(x+x)/y");
  // A path names children from the statement downwards, so {0, 0} is the sum x+x within the
  // quotient and {0} the whole formula.
  program.select(2, {0, 0});
  program.menu(MenuCommand::Simplify);
  program.select(2, {0});
  // Typing over the whole formula removes the sum from which statement 3 was computed. That
  // statement then fails and shows the error text which the rest of the test lays out.
  program.type("5");
  program.idle();
  ASSERT_TRUE(HasFailed(ShownStatementAt(3)));
  program.select(3);
  // Four widths and two keys give eight different rooms for the text, each checked on the screen.
  for (const int width : {400, 440, 480, 520}) {
    gCurrentFileView->nativeWindow()->setOuterBox({0, 0, width, 320});
    program.idle();
    for (const char* key : {"Ctrl+[", "Ctrl+]"}) {
      program.key(key);
      EXPECT_NO_THROW(CheckScreen(*gCurrentNotebook)) << key << width;
    }
  }

  // As when a scroll bar comes and goes between two paintings.
  {
    // The statement is laid out for a width of 380, and the block's end puts the real bounds back
    // before the painting. The layout is then out of date when the program idles, and the screen
    // must still come out right.
    const ScopedSet bounds(gCurrentFileView->bounds, BoxRect{0, 0, 380, 320});
    RelayoutTerm(ShownStatementAt(3));
  }
  program.idle();
  EXPECT_NO_THROW(CheckScreen(*gCurrentNotebook));
}

TEST_F(Documents, TheFontRuleChangesWhatIsSelectedInAComment) {
  constexpr int kPoints = 1643, kSize = 1646;
  // A function and not a value, because the box changes with each layout.
  const auto height = [] { return Node(ShownStatementAt(2)).box.height(); };
  program.key("Enter");
  program.type("Title");
  program.key("Ctrl+a");
  const int plain = height();
  for (const int button : {platform::kCancelButton, platform::kOkButton}) {
    // The first round compares the title with itself. The second shows that Cancel, pressed in the
    // first, has thrown the typed size away; the OK of the second round is judged after the loop.
    EXPECT_EQ(height(), plain);
    program.driver.answerDialog(int(DialogId::FontChangeRule), button,
                                {{kPoints, "1"}, {kSize, "36"}});
    program.menu(MenuCommand::CommentFont);
  }
  EXPECT_GT(height(), 2 * plain);
  expectSameAfterReopening();
}

TEST_F(Documents, PagesEndAtBreaksAndWhereThePaperDoes) {
  program.type("x");
  EXPECT_EQ(printedPages(), 1);
  program.menu(MenuCommand::PageBreak);
  // A second break with nothing below it opens no page, so the count stays at one until a
  // statement follows.
  program.menu(MenuCommand::PageBreak);
  EXPECT_EQ(printedPages(), 1);
  // Statement 4 is the second break, after the declarations, the x and the first break. Return
  // puts a line below it, and that line begins page two.
  program.select(4);
  program.key("Return");
  EXPECT_EQ(printedPages(), 2);
  // Some fifty lines fill a page of any usual size.
  paste("~M\n" + Repeated("~A : x\n", 70) + "~@\n");
  // Page one holds the x, and the seventy pasted lines need more than what is left of page two,
  // but not more than a third page.
  EXPECT_EQ(printedPages(), 3);
  CheckScreen(*gCurrentNotebook);
}

TEST_F(Documents, ALineBelowAGraphIsPrintedWhileItIsTyped) {
  const auto firstPage = [&] {
    const std::string pdf = printed();
    // Only the content of the first page is compared, from the first stream after "/Contents" to
    // its end, so differences elsewhere in the file do not matter. If either word is missing,
    // substr throws, and the test fails instead of comparing two empty strings.
    const std::size_t start = pdf.find("stream", pdf.find("/Contents"));
    return pdf.substr(start, pdf.find("endstream", start) - start);
  };
  program.type("y=x^2");
  program.key("Ctrl+A");
  program.key("Ctrl+G");
  program.key("Return");
  program.type("u=7");
  const std::string whileTyped = firstPage();
  program.select(2);
  // Selecting statement 2 ends the typing in the last line, which must not change what is printed.
  EXPECT_EQ(firstPage(), whileTyped);
}

TEST_F(Documents, TypingStopsNestingWhileTheFormulaCanStillBeSaved) {
  for (const std::string_view keys : {"(", "x^(", "1/(", "\\", "-", "sin(", "x!", "(1,", "x_"}) {
    SCOPED_TRACE(keys);
    program.menu(MenuCommand::NewNotebook);
    // The notebook of the round before goes, since reopen() expects to leave none open.
    DiscardNotebook(OpenNotebooks().front());
    // Nesting goes on until the program first complains, or a thousand rounds at most.
    // takeMessages also empties the list, so the complaint is used up here.
    for (int depth = 0; depth < 1000 && program.takeMessages().empty(); ++depth)
      for (const char key : keys) ExecuteCommand(key);
    program.type("2");
    EXPECT_LT(Node(ShownStatementAt(2)).box.height(), 50'000);
    CheckRoundTrip(*gCurrentNotebook);
    program.menu(MenuCommand::SelectProposition);
    program.menu(MenuCommand::Simplify);
    // A message left over from simplifying would end the next round's loop at depth 0.
    program.takeMessages();
    ASSERT_NO_FATAL_FAILURE(expectSameAfterReopening());
  }
}

TEST_F(Documents, ACommentNestedAThousandDeepCanStillBeSaved) {
  for (const int code : {Command::SquareRoot, Command::Divide, Command::Parentheses}) {
    program.menu(MenuCommand::NewComment);
    // Unlike the typing test above, this does not stop at a message: each command is given a
    // thousand times, and what comes of it must survive saving.
    for (int depth = 0; depth < 1000; ++depth) ExecuteCommand(code);
    program.type("x");
  }
  expectSameAfterReopening();
}

TEST_F(Documents, PastingStopsNestingWhileTheFormulaCanStillBeSaved) {
  for (int round = 0; round < 10; ++round) {
    paste(Repeated("Sqrt[", 100) + "x" + Repeated("]", 100));
    // Follows first children down to the innermost term and notes the way. Selecting it makes the
    // next paste go there, so ten rounds of a hundred roots would nest a thousand deep if all were
    // accepted.
    Term leaf = ShownStatementAt(2);
    std::vector<int> path;
    for (; ChildCount(leaf) > 0; leaf = Child(leaf, 0)) path.push_back(0);
    program.select(2, path);
  }
  // More than one round may be refused, so the message need only be among those taken.
  EXPECT_THAT(program.takeMessages(), testing::Contains(int(Message::TooManyTerms)));
  expectSameAfterReopening();
}

TEST_F(Documents, FunctionsSideBySideAreNotAppliedBeyondWhatCanBeSaved) {
  // Pasted, the thousand names stand side by side. Clarifying applies each to what follows it,
  // which would turn the flat row into nesting a thousand deep.
  paste(Repeated("sin ", 1000) + "x");
  program.menu(MenuCommand::Clarify);
  EXPECT_THAT(program.takeMessages(), testing::ElementsAre(int(Message::TooManyTerms)));
  CheckRoundTrip(*gCurrentNotebook);
}

TEST_F(Documents, ThousandsOfSummandsAreTypedIntoComputedAndReopened) {
  std::string sum = "x";
  for (int n = 2; n <= 5000; ++n) sum += " + x^" + std::to_string(n);
  paste(sum);
  program.key("Right");
  program.type("+x");
  program.select(2);
  program.menu(MenuCommand::Simplify);
  // The paste has 5000 summands, x and x^2 to x^5000, and the typed x makes 5001. Simplifying
  // joins the two x into one term, so the right side of the result, its child 1, has 5000 again.
  EXPECT_EQ(ChildCount(StatementBody(ShownStatementAt(2))), 5001);
  EXPECT_EQ(ChildCount(Child(StatementBody(ShownStatementAt(3)), 1)), 5000);
  expectSameAfterReopening();
}

}  // namespace
