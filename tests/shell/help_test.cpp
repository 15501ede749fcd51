/*
 * Runs the commands of the help menus, the starter library and the splash screen as a user would,
 * and checks the resources behind them. Answers to dialogs are queued before the command that
 * opens them, and web pages are caught by the driver, where takeOpened collects them. Whatever a
 * test queues has to be used and whatever message it causes has to be taken, since the fixture
 * looks for leftovers at the end.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <fstream>
#include <utility>

#include "notebook/notebook.h"
#include "portable/runtime/files.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/dialogs/key_caps.h"
#include "portable/ui/file_kinds.h"
#include "portable/ui/menus.h"
#include "portable/ui/ports/pixmap.h"
#include "shell/dialogs/dialogs.h"
#include "shell/help/help_menu.h"
#include "shell/help/quick_reference.h"
#include "shell/help/splash.h"
#include "shell/keyboard.h"
#include "shell/palettes/cell_table.h"
#include "tests/driver/program.h"
#include "tests/driver/temporary_folder.h"

using platform::Dialog;
using platform::testing::Driver;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class Help : public testing::Test {
 protected:
  // An answer left over means that a dialog did not open. A test that expects a message must take
  // it itself, or it fails here.
  void TearDown() override {
    EXPECT_EQ(program.driver.unusedAnswers(), 0);
    EXPECT_THAT(program.takeMessages(), IsEmpty());
  }

  // Answers a run of dialogs with consecutive ids, one button each. With BuildLegend and
  // {kOkButton, kCancelButton}, OK is pressed in that dialog and Cancel in the one with the next
  // id.
  void answer(DialogId first, std::initializer_list<int> buttons) {
    for (int id = int(first); const int button : buttons) program.driver.answerDialog(id++, button);
  }

  Program program;
};

TEST_F(Help, TheStarterListsFillEachOtherAndRememberTheChoice) {
  constexpr int kAreas = 54392, kTopics = 54393;
  // Choosing an area fills the list of topics, but OK stays disabled until a topic is chosen too.
  // The double click then does what OK would.
  program.driver.answerDialog(int(DialogId::ChooseStarter), [](Dialog& dialog) {
    Driver::enter(dialog, kAreas, "1");
    EXPECT_EQ(dialog.itemCount(kTopics), 2);
    EXPECT_FALSE(dialog.enabled(kOkButton));
    Driver::enter(dialog, kTopics, "1");
    Driver::press(dialog, kTopics, Notify::DoubleClicked);
  });
  program.menu(MenuCommand::StarterLibrary);
  // Nothing is chosen in these two rounds. OK takes the remembered choice and opens the same
  // starter again, while Cancel opens nothing, which makes three notebooks with the one the
  // program started with.
  for (const int button : {kOkButton, kCancelButton}) {
    answer(DialogId::ChooseStarter, {button});
    program.menu(MenuCommand::StarterLibrary);
  }
  ASSERT_EQ(OpenNotebooks().size(), 3u);
  EXPECT_EQ(OpenNotebooks()[1]->windowTitle(), "Trigonometry");
  EXPECT_EQ(OpenNotebooks()[2]->windowTitle(), "Trigonometry");

  program.menu(MenuCommand::EditStarterLibrary);
  EXPECT_THAT(program.driver.takeOpened(), ElementsAre(HasSubstr("Starters")));
}

TEST_F(Help, AWebPageAmongTheStartersOpensInTheBrowserAndADamagedOneSaysSo) {
  const TemporaryFolder folder;
  // Declared after the folder, so the old path is back before the folder is removed.
  const ScopedSet installed(gProgramPaths.sharedFolder, folder / "");
  std::filesystem::create_directory(folder / "Starters");
  // Both files hold the same three characters. The ending decides that one goes to the browser,
  // while the other is read as a notebook and fails.
  for (const char* name : {"Starters/a) Links.html", "Starters/b) Damaged.vdn"})
    std::ofstream(folder / name) << "<p>";
  constexpr int kAreas = 54392;
  // Two answers for one menu command: after the web page is opened the dialog has to come up
  // again, or the second answer would be left over.
  for (const char* entry : {"0", "1"})
    program.driver.answerDialog(int(DialogId::ChooseStarter), kOkButton, {{kAreas, entry}});
  program.menu(MenuCommand::StarterLibrary);
  EXPECT_THAT(program.driver.takeOpened(), ElementsAre(EndsWith("Links.html")));
  EXPECT_EQ(program.takeMessages().size(), 1u);
  EXPECT_EQ(OpenNotebooks().size(), 1u);
}

TEST_F(Help, PagesFollowEachOtherUntilCancelAndLeaveTheNotebookAlone) {
  // OK leads to the next page and Cancel ends the series. The three pages below end after the last
  // OK, with no further dialog to answer.
  answer(DialogId::BuildLegend, {kOkButton, kCancelButton});
  program.menu(MenuCommand::BuildLegend);
  answer(DialogId::ComputeLegend, {kOkButton, kOkButton, kOkButton});
  program.menu(MenuCommand::ComputeLegend);
  answer(DialogId::SecretKeystrokes, {kOkButton});
  program.menu(MenuCommand::SecretKeystrokes);
  EXPECT_FALSE(gCurrentNotebook->dirty);
}

TEST_F(Help, EveryPictureExistsAndFitsItsPlace) {
  for (const ResourceFile& file : oResourceFilesIn("dialogs/")) {
    const DialogResource dialog = oParseDialog(file.bytes);
    // Dialogs with lower ids are not checked.
    if (dialog.layout.id < int(DialogId::CustomizingNewNotebook)) continue;
    for (const platform::ControlTemplate& control : dialog.layout.controls) {
      if (!dialog.pictures.contains(control.id)) continue;
      const int picture = dialog.pictures.at(control.id);
      const platform::Size size = ResourceImageSize(picture);
      EXPECT_TRUE(RenderResourceImage(picture, PixelKind::Screen)) << picture;
      // Pictures have two pixels to each unit of the dialog, rounded up: one of 101 pixels needs a
      // place 51 wide.
      EXPECT_EQ(control.box.width(), (size.width + 1) / 2) << picture;
      EXPECT_EQ(control.box.height(), (size.height + 1) / 2) << picture;
    }
  }
}

// In a page's file, key caps follow the cell that they stand for.
TEST_F(Help, TheKeysInTheLegendsRunTheCellsBesideThem) {
  int checked = 0;
  for (int page = int(DialogId::BuildLegend); page < int(DialogId::OtherLegend); ++page) {
    const DialogResource dialog = *oLoadDialog(DialogId(page));
    int cell = 0;
    std::string held;
    // Going from the last entry to the first brings each cell before its key caps. The order
    // matters, because a cap belongs to the cell met most recently.
    for (auto next = dialog.pictures.rbegin(); next != dialog.pictures.rend(); ++next) {
      const int picture = next->second;
      std::string label = KeyCapLabel(picture);
      if (label.empty()) {
        // A picture without a cap label is a cell, and modifiers gathered before it do not carry
        // over.
        cell = picture;
        held.clear();
      } else if (label == "Ctrl" || label == "Alt" || label == "Shift") {
        held += label + '+';
      } else if (!held.empty()) {
        // A letter's case has to agree with Shift. Ctrl and J make "Ctrl+j", while Ctrl, Shift and
        // J make "Ctrl+Shift+J".
        if (label.size() == 1)
          label[0] = held.ends_with("Shift+") ? std::toupper(label[0]) : std::tolower(label[0]);
        // Emptying held means that the next key needs modifiers of its own; a cap without any is
        // passed over.
        const std::string name = std::exchange(held, {}) + label;
        const int command = gKeystrokeTable[KeyCodeForKey(platform::ParseKeyName(name).value())];
        EXPECT_EQ(CellOfCode(command).image, cell) << page << ' ' << name;
        ++checked;
      }
    }
  }
  // Without this the test would also pass if no cap were recognised at all.
  EXPECT_GT(checked, 40);
}

TEST_F(Help, EveryTopicAndTheHelpKeysOpenPagesThatAreThere) {
  program.key("F1");
  program.key("Shift+F1");
  EXPECT_THAT(program.driver.takeOpened(),
              ElementsAre(EndsWith("/faq/index.html"), EndsWith("/userslib/index.html")));
  for (const int menu : {44, 45})
    for (const platform::MenuItem& item : gMainMenu->findMenu(menu)->items) {
      if (item.isSeparator()) continue;
      program.menu(item.id);
      // Taking the pages after each item ties a failure to that item, and shows that it opened
      // exactly one.
      EXPECT_THAT(program.driver.takeOpened(), ElementsAre(HasSubstr("faqtower"))) << item.text;
    }

  constexpr int kDownloadButton = 52845;
  program.driver.answerDialog(int(DialogId::AboutPlugIn), [this](Dialog& dialog) {
    Driver::press(dialog, kDownloadButton);
    // The button and the picture lead to the same page, hence two equal entries below. The click
    // waits in the queue, so it must be handled before OK closes the dialog.
    program.driver.click(*dialog.drawing(-1), {5, 5});
    program.driver.runUntilIdle();
    Driver::press(dialog, kOkButton);
  });
  program.menu(MenuCommand::AboutPlugIn);
  EXPECT_THAT(program.driver.takeOpened(),
              ElementsAre(EndsWith("faqtower/index.html"), EndsWith("faqtower/index.html")));
}

TEST_F(Help, TheQuickReferenceIsPrintedWithTheKeysOfCellsAndMenus) {
  // The list is copied into the lambda once. A name that is missing or listed twice fails, and a
  // missing one gives an empty key instead of reading past the end.
  const auto keyOf = [lines = QuickReferenceLines()](std::string_view name) {
    EXPECT_EQ(std::ranges::count(lines, name, &ReferenceLine::name), 1) << name;
    const auto found = std::ranges::find(lines, name, &ReferenceLine::name);
    return found == lines.end() ? "" : found->key;
  };
  EXPECT_EQ(keyOf("Simplify"), "Ctrl 2");
  EXPECT_EQ(keyOf("Square Root"), "Ctrl R");
  EXPECT_EQ(keyOf("Definite Integral"), "Ctrl J");
  EXPECT_EQ(keyOf("Add Title"), "Ctrl Alt /");
  EXPECT_EQ(keyOf("Save Notebook"), "Ctrl S");
  // Entries that are found only inside a cell's popup are left out of the sheet.
  for (const std::string_view itemOfACell : {"Vector Field", "Add Title Tag"})
    EXPECT_EQ(std::ranges::count(QuickReferenceLines(), itemOfACell, &ReferenceLine::name), 0);

  const TemporaryFolder folder;
  answer(DialogId::PrintingQuickReference, {kOkButton});
  program.driver.answerFile(folder / "sheet.pdf");
  program.menu(MenuCommand::QuickReference);
  EXPECT_THAT(oReadFile(folder / "sheet.pdf"), testing::StartsWith("%PDF"));
}

TEST_F(Help, TheKeyThatEndsTheSplashReachesTheNotebook) {
  gShowSplash = true;
  ShowSplash();
  program.driver.runUntilIdle();
  EXPECT_TRUE(SplashIsUp());
  // The key is queued and handed on by the loop below, event by event. It must both take the
  // splash down and arrive as the x in the notebook.
  program.driver.type("x");
  while (const auto event = platform::TakeEvent()) DispatchPastSplash(*event);
  EXPECT_FALSE(SplashIsUp());
  EXPECT_THAT(NotebookLines(), ElementsAre("Q: Declarations", "A: x"));
}

TEST_F(Help, TheSplashGoesWhenTheProgramGetsBusy) {
  gShowSplash = true;
  ShowSplash();
  // Called directly, in place of a computation long enough to show the busy cursor.
  gPollCalls.showBusyCursor();
  EXPECT_FALSE(SplashIsUp());
}

TEST_F(Help, ThePictureResolutionIsWrittenBackOnlyOnOk) {
  constexpr int kEdit = 873;
  std::string resolution = "300";
  // The 72 is typed and then cancelled, so both the result and the string must show that nothing
  // was taken over.
  program.driver.answerDialog(int(DialogId::PrinterResolution), kCancelButton, {{kEdit, "72"}});
  EXPECT_FALSE(RunPrinterResolutionDialog(resolution));
  EXPECT_EQ(resolution, "300");
  program.driver.answerDialog(int(DialogId::PrinterResolution), kOkButton, {{kEdit, "600"}});
  EXPECT_TRUE(RunPrinterResolutionDialog(resolution));
  EXPECT_EQ(resolution, "600");
}

}  // namespace
