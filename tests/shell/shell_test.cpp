/*
 * Starts the whole program in each test, feeds it command lines, keys, menu commands and dialog
 * answers, and checks what becomes of notebooks, preferences, messages and files. Answers are
 * queued with the driver before the command that asks for them, because a command runs its dialog
 * to the end before it returns. Results are then read from shared state such as gCurrentNotebook,
 * gCurrentPrefs and gMainMenu, which follow the notebook in front. Tests that need files write
 * them first through ShellFiles and pass their paths to Program, whose constructor opens them.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "commands/dialogs/declare_name.h"
#include "engine/terms/build.h"
#include "engine/terms/owned.h"
#include "notebook/notebook.h"
#include "portable/runtime/error.h"
#include "portable/runtime/files.h"
#include "portable/runtime/streams.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/menus.h"
#include "portable/ui/window.h"
#include "shell/dispatcher.h"
#include "shell/frame.h"
#include "shell/idle.h"
#include "shell/keyboard.h"
#include "tests/driver/program.h"
#include "tests/driver/temporary_folder.h"
#include "view/executor.h"

using platform::Answer;
using platform::Dialog;
using platform::testing::Driver;
using testing::ElementsAre;

namespace {

// The driver and the lists of messages work with plain numbers, while dialogs and messages are
// scoped enumerations that do not convert by themselves.
constexpr int Id(auto named) { return static_cast<int>(named); }

// The folder belongs to the fixture and so outlives the Program that a test holds as a local
// variable: the program is gone before its files are removed.
class ShellFiles : public testing::Test {
 protected:
  // Writes a small notebook with one statement and returns its full path, ready for the command
  // line. The formula is inserted as it stands, so further statements can be added by including
  // their line breaks and "~A : " marks.
  std::string write(const std::string& name, const std::string& formula) {
    oOFileStream(folder / name, true)
        .write("Quorvane ~v 300 200 \"\" \"\"\n~w 0 0 0 0 0 0 0 0\n~f\n~M\n~A : ")
        .write(formula + "\n~@\n")
        .close();
    return folder / name;
  }

  const TemporaryFolder folder;
};

TEST_F(ShellFiles, TheCommandLineOpensAbsolutePathsInOrder) {
  // Four arguments open two notebooks: neither -nosplash nor /SETUP counts as a file, and the
  // blank in the first name does not split it.
  const Program program({"-nosplash", write("a b.vdn", "1"), "/SETUP", write("c.vdn", "2")});
  ASSERT_EQ(OpenNotebooks().size(), 2u);
  EXPECT_EQ(OpenNotebooks()[0]->path, folder / "a b.vdn");
  // The file named last is the one in front.
  EXPECT_THAT(NotebookLines(), ElementsAre("A: 2"));
}

TEST_F(ShellFiles, WhenNoFileOpensEachErrorIsShownAndANewNotebookOpens) {
  Program program({folder / "missing.vdn", write("damaged.vdn", "= =")});
  // One message for each file, in the order of the command line; the first failure does not keep
  // the second file from being tried.
  EXPECT_THAT(program.takeMessages(),
              ElementsAre(Id(Message::FileNotFound), Id(Message::DamagedNotebook)));
  EXPECT_THAT(NotebookLines(), ElementsAre("Q: Declarations"));
  // The new notebook counts as a document, so the program has no reason to close.
  EXPECT_FALSE(CloseAppWhenNoDocuments());
}

TEST_F(ShellFiles, EscEndsTheOpeningOfAFileNamedAtStart) {
  std::string statements = "1";
  // With the first, this makes 101 statements, to keep the reading going long enough for Esc to be
  // noticed.
  for (int i = 0; i < 100; ++i) statements += "\n~A : 1";
  const std::string file = write("long.vdn", statements);
  // Posted before the program exists, because the constructor already reads the file; afterwards
  // it would be too late.
  platform::Post({.kind = platform::EventKind::KeyDown, .key = {.key = platform::Key::Escape}});
  Program program({file});
  EXPECT_THAT(program.takeMessages(), ElementsAre(Id(Message::UserBreak)));
  // Nothing of the half-read file remains; a new notebook takes its place.
  EXPECT_THAT(NotebookLines(), ElementsAre("Q: Declarations"));
}

TEST(GraphPreferences, TheColourOfAxesMayBeMixed) {
  constexpr int kAxisColour = 7529;
  constexpr platform::Rgb kMixed = platform::MakeRgb(1, 2, 3);
  Program program;
  // The first round picks a colour, the second leaves the colour dialog without one. The expected
  // value is the same in both, so leaving it must keep the earlier mixture.
  for (const auto mixed : {std::optional(kMixed), {}}) {
    program.driver.answerColor(mixed);
    program.driver.answerDialog(Id(DialogId::GraphCreationPrefs), platform::kOkButton,
                                {{kAxisColour, "Other..."}});
    program.menu(MenuCommand::GraphCreationPrefs);
    // Red is in the highest byte: 1, 2, 3 is stored as 0x010203.
    EXPECT_EQ(gCurrentNotebook->prefs.axisColour, 0x010203);
  }
}

TEST_F(ShellFiles, ExitStopsAtARefusalAndTheFrameClosesAllOrNothing) {
  const std::string first = write("a.vdn", "1");
  Program program({first});
  program.type("7");
  program.menu(MenuCommand::NewNotebook);
  program.type("8");

  // No gives up the changes of one notebook, but Cancel at the next calls off the whole closing.
  // Both must still be open, so nothing may be closed before the last question is answered.
  program.driver.answer(Answer::No);
  program.driver.answer(Answer::Cancel);
  program.driver.close(oMainFrame());
  // The request to close the frame is handled by the event loop, so the loop has to run before the
  // check.
  program.driver.runUntilIdle();
  EXPECT_EQ(OpenNotebooks().size(), 2u);

  // Exit goes one notebook at a time: the first is saved and closed after Yes, and Cancel then
  // stops at the second. What was done before the refusal stays done.
  program.driver.answer(Answer::Yes);
  program.driver.answer(Answer::Cancel);
  program.menu(MenuCommand::Exit);
  EXPECT_THAT(oReadFile(first), testing::HasSubstr("~A : 7"));
  EXPECT_THAT(NotebookLines(), ElementsAre("Q: Declarations", "A: 8"));
  EXPECT_FALSE(gQuitRequested);

  program.driver.answer(Answer::No);
  program.menu(MenuCommand::CloseNotebook);
  // With the last notebook closed, the quit is looked for after one tick of the idle work.
  TickAnimatedObjects();
  EXPECT_TRUE(gQuitRequested);
}

TEST_F(ShellFiles, AQuitThatCannotAskLeavesARecoveryCopy) {
  Program program({write("a.vdn", "1")});
  program.type("7");
  // No answer has been queued, so a question here could not be answered. The unsaved 7 goes into
  // a.rec beside a.vdn.
  EXPECT_TRUE(RequestQuit(true));
  EXPECT_THAT(oReadFile(folder / "a.rec"), testing::HasSubstr("~A : 7"));
}

// Walks a menu and its submenus. Titles of submenus, separators and the About item carry no
// command of their own and are passed over.
void ExpectWorkingItems(const platform::Menu& menu) {
  for (const platform::MenuItem& item : menu.items) {
    // The descent comes before the line that skips submenus, or their items would go unchecked.
    // The list of notebooks is left out, as its items are not held to these rules.
    if (item.popup && item.popup->number != kNotebookListMenu) ExpectWorkingItems(*item.popup);
    if (item.popup || item.isSeparator() || item.text.starts_with("About")) continue;
    EXPECT_TRUE(IsMenuCommand(item.id)) << item.text;
    EXPECT_NE(item.help, "") << item.text;
  }
}

TEST(Menus, EveryItemHasACommandAndHelpAndEveryCommandAnItem) {
  const Program program;
  // Without this, a menu that failed to load would pass the walk for want of items.
  ASSERT_GE(gMainMenu->items.size(), 4u);
  ExpectWorkingItems(*gMainMenu);
  // The opposite direction: a number that is a command must be found somewhere in the menu. The
  // range ends before About, which the walk exempts too.
  for (int id = 0; id < kAboutCommand; ++id)
    EXPECT_TRUE(!IsMenuCommand(id) || gMainMenu->findItem(id)) << id;
}

TEST(Menus, CheckMarksFollowTheCurrentNotebook) {
  Program program;
  const auto checked = [](int id) { return gMainMenu->findItem(id)->checked; };
  program.menu(MenuCommand::AutoSimplify);
  program.menu(MenuCommand::FirstPrecision + 2);
  EXPECT_FALSE(checked(MenuCommand::AutoSimplify));
  EXPECT_TRUE(checked(MenuCommand::FirstPrecision + 2));
  // The entry at offset 2 stands for three digits.
  EXPECT_EQ(gCurrentPrefs->displayDigits, 3);
  program.menu(MenuCommand::NewNotebook);
  // The new notebook has preferences of its own, so the marks return to their defaults although
  // the first notebook keeps its changes.
  EXPECT_TRUE(checked(MenuCommand::AutoSimplify));
  EXPECT_FALSE(checked(MenuCommand::FirstPrecision + 2));
}

TEST(Errors, ShowTheirOwnTermAndNoOther) {
  Program program;
  program.type("3+x");
  program.key("Ctrl+a");
  program.menu(MenuCommand::MakeWorking);
  // Return leaves the selected sum for a new, empty statement, so that the second error has no
  // term to show. A picture in its message could only be left over from the first.
  program.key("Return");
  program.menu(MenuCommand::Simplify);
  const auto boxes = program.driver.takeMessages();
  ASSERT_EQ(boxes.size(), 2u);
  EXPECT_TRUE(boxes[0].picture);
  EXPECT_FALSE(boxes[1].picture);
}

TEST(Keys, HaveTheirCommandsAndNames) {
  const Program program;
  // Each row holds a key as written, the command it must give, and the name shown for it. Spelling
  // is evened out, so "Control+Shift+a" is shown as "Ctrl Shift A", and Shift is absorbed where it
  // yields another character: "Alt+Shift+6" becomes "Alt ^". Return and Enter share a name but not
  // a command, so the name does not identify a key.
  const std::tuple<const char*, int, const char*> kCases[] = {
      {"Return", Command::NewAssumption, "Return"},
      {"Enter", Command::NewComment, "Return"},
      {"Shift+Return", Command::NewMatrixRow, "Shift Return"},
      {"Ctrl+A", Command::SelectExpression, "Ctrl A"},
      {"Control+Shift+a", Command::EvaluateAt, "Ctrl Shift A"},
      {"Alt+Shift+6", Command::Derivative, "Alt ^"},
      {"Page Down", Command::SelectIn, "PageDown"},
      {"Ctrl+Alt+2", Command::Simplify, "Ctrl Alt 2"},
      {"Alt+<", Command::LessOrEqual, "Alt <"},
      {"Keypad7", Command::Key + '7', "Keypad7"},
      {"Delete", Command::DeleteBack, "Delete"}};
  for (const auto& [key, command, name] : kCases) {
    const int keyCode = KeyCodeForKey(*platform::ParseKeyName(key));
    EXPECT_EQ(KeystrokeCommandOf(keyCode), command) << key;
    EXPECT_EQ(KeyCodeName(keyCode), name);
  }
}

TEST(DeclareName, EachButtonGivesTheMeaningBesideIt) {
  Program program;
  const OwnedTerm name(NewNameTerm("p"));
  // The order matters, as the buttons are matched to it: 2917 gives the first entry, Pi, and 2919
  // the third, Log.
  const Predefined meanings[] = {Predefined::Pi, Predefined::Ln, Predefined::Log};
  const std::tuple<DialogId, int, int, Predefined> kCases[] = {
      {DialogId::DeclareNameTwoMeanings, 2, 2662, Predefined::Ln},
      {DialogId::DeclareNameTwoMeanings, 2, 2664, Predefined::None},
      {DialogId::DeclareNameThreeMeanings, 3, 2917, Predefined::Pi},
      {DialogId::DeclareNameThreeMeanings, 3, 2919, Predefined::Log}};
  for (const auto& [dialog, count, button, expected] : kCases) {
    program.driver.answerDialog(Id(dialog), button);
    // The number of meanings decides which dialog appears; with a count of 2, Log is not offered.
    // The answer passed in supplies the starting values.
    const auto answer = RunDeclareNameDialog(name, std::span(meanings, count),
                                             DeclareAnswer{.nameClass = NameClass::Matrix});
    ASSERT_TRUE(answer) << button;
    EXPECT_EQ(answer->number, expected) << button;
    // Choosing a meaning must not disturb the class that was passed in.
    EXPECT_EQ(answer->nameClass, NameClass::Matrix);
  }
}

TEST(Preferences, FontSizesAreLinkedAndAFaceThatIsNotInstalledStays) {
  constexpr int kMainSize = 6251, kSmallestSize = 6255;
  Program program;
  gCurrentPrefs->face = "Not Installed";
  program.driver.answerDialog(Id(DialogId::NotebookFont), [](Dialog& dialog) {
    Driver::enter(dialog, kMainSize, "200");
    // The smallest size follows while the dialog is still open, without being entered itself.
    EXPECT_EQ(dialog.text(kSmallestSize), "60");
    Driver::press(dialog, kOkButton);
  });
  program.menu(MenuCommand::MathsFont);
  EXPECT_EQ(gCurrentPrefs->face, "Not Installed");
  // The 200 that was entered is stored as 127, and the smaller size has followed to 87.
  EXPECT_EQ(gCurrentPrefs->mainSize, 127);
  EXPECT_EQ(gCurrentPrefs->smallerSize, 87);
}

TEST(Preferences, ReturnDoesWhatWasChosenOnlyAfterOk) {
  constexpr int kReturnKey = 9578;
  Program program;
  // The same choice is made twice. After Cancel, Return still starts an assumption, giving "A: x";
  // after OK it starts a comment, giving "Q: x".
  for (const int button : {kCancelButton, kOkButton}) {
    program.driver.answerDialog(Id(DialogId::KeystrokePrefs), button,
                                {{kReturnKey, "new Comment"}});
    program.menu(MenuCommand::Keystrokes);
    program.key("Return");
    program.type("x");
  }
  EXPECT_THAT(NotebookLines(), ElementsAre("Q: Declarations", "A: x", "Q: x"));
}

TEST(Preferences, DialogsConvertAndLinkNumbers) {
  constexpr int kWidth = 8295, kPicas = 8300, kSingleTolerance = 9322, kSerialNumber = 8554,
                kRealNames = 8551;
  Program program;
  // The order of the fields counts: the width is entered first and the unit changed afterwards.
  // 144 is 2 times 72, so the change converts the number shown and leaves the width alone; 2 picas
  // would be only 24 points.
  program.driver.answerDialog(Id(DialogId::CommentPrefs), kOkButton,
                              {{kWidth, "2"}, {kPicas, "1"}});
  program.menu(MenuCommand::CommentPrefs);
  EXPECT_EQ(gCurrentPrefs->commentWidth, 144);
  EXPECT_EQ(gCurrentPrefs->commentUnit, 3);

  program.driver.answerDialog(Id(DialogId::NumericIntegration), kOkButton,
                              {{kSingleTolerance, "1e-12"}});
  program.menu(MenuCommand::NumericIntegration);
  // The single tolerance also sets its companions: 1e-12 gives 1e-3 here.
  EXPECT_DOUBLE_EQ(gCurrentPrefs->tolerance3, 1e-3);

  program.driver.answerDialog(Id(DialogId::ArbitraryNames), kOkButton,
                              {{kSerialNumber, "4"}, {kRealNames, "1"}});
  program.menu(MenuCommand::ArbitraryConstants);
  EXPECT_EQ(gCurrentPrefs->subscriptCounter, 4);
  EXPECT_EQ(gCurrentPrefs->realName, "x");
  EXPECT_EQ(gCurrentPrefs->integerName, "k");
}

// The dialog stays open, so that Cancel can still leave it.
TEST(Preferences, NoDialogTakesTheDigitsOfWhatIsNoNumber) {
  using enum Message;
  // Each row names a dialog, the command that opens it, a field, a text to be refused and the
  // message expected. Several texts, such as "2 in" and "12pt", begin with digits that a lenient
  // reading would accept, while "-1" and "-2" are numbers outside the range.
  struct {
    DialogId dialog;
    int menu, field;
    const char* text;
    Message why;
  } constexpr kFields[] = {
      {DialogId::CommentPrefs, MenuCommand::CommentPrefs, 8295, "2 in", NotANumber},
      {DialogId::CommentPrefs, MenuCommand::CommentPrefs, 8295, "-2", NumberOutOfRange},
      {DialogId::NumericIntegration, MenuCommand::NumericIntegration, 9326, "0,5", NotANumber},
      {DialogId::NumericIntegration, MenuCommand::NumericIntegration, 9322, "-1", NumberOutOfRange},
      {DialogId::ArbitraryNames, MenuCommand::ArbitraryConstants, 8554, "", NotAnInteger},
      {DialogId::NotebookFont, MenuCommand::MathsFont, 6255, "8.5", NotAnInteger},
      {DialogId::FontChangeRule, MenuCommand::CommentFont, 1646, "12pt", NotAnInteger},
      {DialogId::InsertIndex, MenuCommand::InsertIndex, 1903, "n+1", NotAnInteger},
      {DialogId::NewTable, MenuCommand::GenerateTable, 4723, "2*pi", NotANumber},
  };
  Program program;
  program.type("x");
  for (const auto& [dialog, menu, field, text, why] : kFields) {
    // The font command needs a comment to work in, the others an expression, so each row begins
    // with a fresh statement of the right kind.
    program.menu(menu == MenuCommand::CommentFont ? MenuCommand::NewComment
                                                  : MenuCommand::NewAssumption);
    // Two answers for one command: OK is refused and leaves the dialog open, then Cancel ends it.
    program.driver.answerDialog(Id(dialog), kOkButton, {{field, text}});
    program.driver.answerDialog(Id(dialog), kCancelButton);
    program.menu(menu);
    EXPECT_THAT(program.takeMessages(), ElementsAre(Id(why))) << text;
    // Had OK closed the dialog in spite of the message, the queued Cancel would be left over.
    EXPECT_EQ(program.driver.unusedAnswers(), 0) << text;
  }
}

}  // namespace
