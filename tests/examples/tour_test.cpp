/*
 * Plays the guided examples through a driven program and checks how they end: by Cancel, an error,
 * Esc, a closed notebook or their last dialog. A test queues the answers to the step dialogs first
 * and then starts the tour from the menu, which runs those answers as its dialogs open. Keys
 * pressed inside an answer reach the tour while it works on. After each test the fixture wants no
 * answer unused and no message untaken, so a test that provokes a message must take it itself.
 */
#include "examples/tour.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/terms/options.h"
#include "notebook/file_view.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "portable/ui/menus.h"
#include "tests/driver/program.h"
#include "view/executor.h"
#include "view/highlight.h"

using platform::Dialog;
using platform::Rect;
using platform::testing::Driver;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int kFirstOfA1 = 4147;
constexpr int kFirstOfC2 = 4197, kStepsOfC2 = 4;

class Tours : public testing::Test {
 protected:
  void TearDown() override {
    EXPECT_EQ(program.driver.unusedAnswers(), 0);
    EXPECT_THAT(program.takeMessages(), IsEmpty());
  }

  // Continue, after which the user presses these keys while the tour works.
  void continueAndPress(int dialog, std::vector<std::string> keys) {
    program.driver.answerDialog(dialog, [=, this](Dialog& open) {
      Driver::press(open, kOkButton);
      for (const std::string& key : keys) program.driver.key(platform::ParseKeyName(key).value());
    });
  }

  void expectOwnOptions() {
    EXPECT_TRUE(gRepeatSimplify);
    EXPECT_EQ(gForceFortranish, 0);
    EXPECT_FALSE(gCurrentPrefs->rippleChangesImmediately);
    EXPECT_FALSE(gMainMenu->findItem(MenuCommand::RippleChanges)->checked);
    // Loading the preferences again shows that the tour's setting has not been stored there
    // either.
    LoadWorkingPreferences();
    EXPECT_TRUE(gRepeatSimplify);
  }

  Program program;
};

TEST_F(Tours, CancelKeepsWhatWasEnteredAndTheOptionsHoldOnlyUntilThen) {
  // Statements in the notebook when the tour is cancelled at each step: Cancel in the fourth
  // dialog leaves 3.
  constexpr std::size_t kStatementsBefore[kStepsOfC2] = {1, 2, 2, 3};
  for (int last = 0; last < kStepsOfC2; ++last) {
    program.menu(MenuCommand::NewNotebook);
    gCurrentPrefs->rippleChangesImmediately = false;
    for (int step = 0; step <= last; ++step)
      program.driver.answerDialog(kFirstOfC2 + step, [=](Dialog& dialog) {
        // Even a fresh load of the preferences must not undo the tour's options while it runs.
        LoadWorkingPreferences();
        EXPECT_FALSE(gRepeatSimplify);
        EXPECT_TRUE(gCurrentPrefs->rippleChangesImmediately);
        Driver::press(dialog, step < last ? kOkButton : kCancelButton);
      });
    program.menu(MenuCommand::ExampleC2);
    EXPECT_EQ(NotebookLines().size(), kStatementsBefore[last]);
    expectOwnOptions();
  }
}

TEST_F(Tours, AnErrorOrEscEndsTheTourAndLeavesNoKeyBehind) {
  gCurrentPrefs->rippleChangesImmediately = false;
  continueAndPress(kFirstOfC2, {});
  continueAndPress(kFirstOfC2 + 1, {});
  program.driver.answerDialog(kFirstOfC2 + 2, [this](Dialog& dialog) {
    // The tour goes on to a command that needs a selection, so taking the selection away provokes
    // the error.
    ClearSelection();
    Driver::press(dialog, kOkButton);
    program.driver.type("q");
  });
  program.menu(MenuCommand::ExampleC2);
  EXPECT_THAT(program.takeMessages(), ElementsAre(int(Message::NothingSelected)));
  expectOwnOptions();

  continueAndPress(kFirstOfC2, {"q", "Esc"});
  program.menu(MenuCommand::ExampleC2);
  EXPECT_THAT(program.takeMessages(), ElementsAre(int(Message::UserBreak)));
  EXPECT_THAT(NotebookLines(), ElementsAre("Q: Declarations", "A: x^3 - x^2"));
  expectOwnOptions();
}

TEST_F(Tours, ReturnInAPauseAnswersTheNextDialogAndOtherKeysAreDropped) {
  // Return answers dialog kFirstOfA1 + 1, which is why no answer is queued for that one.
  continueAndPress(kFirstOfA1, {"q", "Return"});
  continueAndPress(kFirstOfA1 + 2, {"w"});
  program.driver.answerDialog(kFirstOfA1 + 3, kCancelButton);
  program.menu(MenuCommand::ExampleA1);
  EXPECT_THAT(NotebookLines(), ElementsAre("Q: Declarations", "A: y = ?"));
}

TEST_F(Tours, ClosingTheNotebookEndsTheTourAtOnce) {
  const Notebook* const first = gCurrentNotebook;
  program.menu(MenuCommand::NewNotebook);
  program.driver.answerDialog(kFirstOfA1, [this](Dialog& dialog) {
    Driver::press(dialog, kOkButton);
    program.driver.close(*gCurrentFileView->nativeWindow());
  });
  program.menu(MenuCommand::ExampleA1);
  // The tour began in the second notebook; once that is closed, the first is current again and no
  // further dialog may ask for an answer.
  EXPECT_EQ(gCurrentNotebook, first);
}

TEST_F(Tours, APauseShowsTheResultsAndLastsUntilItsTimeOrAKey) {
  constexpr std::uint32_t kTick = 250;
  static std::uint32_t now = 0;
  // Each look at the clock moves it on by 250 ms, so a pause of 20 ticks, 5000 ms, passes without
  // real waiting. The count is static because the clock is a function without captures.
  const ScopedSet clock(gTickSource, [] { return now += kTick; });
  const ScopedSet length(gExamplePauseMilliseconds, 20 * kTick);
  program.type("2+3");
  program.key("Ctrl+A");
  program.key("Ctrl+1");
  program.select(2, {0, 0});
  platform::Window& window = *gCurrentFileView->nativeWindow();
  const platform::Bitmap before = window.pixels();

  FeedExampleCommand('4');
  std::uint32_t start = now;
  ExamplePause();
  EXPECT_GE(now - start, 20 * kTick);
  EXPECT_EQ(NotebookLines().back(), "  C: 4 + 3 = 7");
  EXPECT_FALSE(window.pixels() == before);
  // Nothing is left to repaint, so the new result was drawn during the pause itself.
  EXPECT_FALSE(window.isInvalid(window.pixels().bounds()));

  program.driver.type("q");
  start = now;
  ExamplePause();
  EXPECT_LT(now - start, 10 * kTick);
  // The key cuts the pause short but stays in the input for whoever reads it next.
  EXPECT_EQ(platform::TakeWaitingInput().size(), 1u);
}

TEST_F(Tours, ADialogMakesWayForTheStatements) {
  const auto cancelAt = [this] {
    Rect place;
    program.driver.answerDialog(kFirstOfC2, [&](Dialog& dialog) {
      place = dialog.outerBox();
      Driver::press(dialog, kCancelButton);
    });
    program.menu(MenuCommand::ExampleC2);
    return place;
  };
  const auto covers = [](const Rect& place) {
    const platform::Point corner = gCurrentFileView->nativeWindow()->toScreen({});
    return std::ranges::any_of(ShownStatements(), [&](const ShownStatement& shown) {
      // Statement boxes are relative to the window and the dialog's place to the screen, hence the
      // shift by the window's corner.
      const Rect box = gCurrentFileView->toDevice(*PlacedBox(shown.statement));
      return !box.moved(corner.x, corner.y).intersected(place).empty();
    });
  };
  const Rect centred = cancelAt();
  // Lines are added until a statement reaches the place where the dialog first stood; only then
  // does the second showing have something to avoid.
  for (int lines = 0; !covers(centred); ++lines) {
    ASSERT_LT(lines, 40);
    program.key("Return");
    program.type("1+2+3+4+5+6+7+8+9+10+11+12");
  }
  EXPECT_FALSE(covers(cancelAt()));
}

TEST_F(Tours, WithoutANotebookTheDialogsStillFollowEachOther) {
  while (!OpenNotebooks().empty()) DiscardNotebook(OpenNotebooks().back());
  // TearDown counts unused answers, so all four dialogs must have come up.
  for (int step = 0; step < kStepsOfC2; ++step) continueAndPress(kFirstOfC2 + step, {});
  program.menu(MenuCommand::ExampleC2);
  EXPECT_THAT(OpenNotebooks(), IsEmpty());
}

}  // namespace
