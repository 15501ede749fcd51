// With QUORVANE_SNAPSHOTS=FOLDER, every step dialog is also written there as a picture.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "examples/examples.h"
#include "examples/step_dialog.h"
#include "notebook/notebook.h"
#include "portable/runtime/resources.h"
#include "portable/ui/menus.h"
#include "portable/ui/ports/pixmap.h"
#include "tests/driver/agreeing_answers.h"
#include "tests/driver/program.h"
#include "view/executor.h"

using platform::Rect;

namespace {

// Width and height are converted as if they were a point, apart from the corner, so the size of
// the box does not depend on where it stands.
Rect InPixels(const Rect& units) {
  const platform::Point far = DialogUnitsToPixels({units.width(), units.height()});
  return Rect::at(DialogUnitsToPixels(units.topLeft()), {far.x, far.y});
}

// Gathers pictures, contents and buttons in one list of named pixel boxes, then wants each box
// inside the dialog and clear of those before it, which tests each pair once.
void ExpectNothingOverlaps(const StepDialog& step) {
  std::vector<std::pair<std::string, Rect>> parts;
  for (const StepPicture& picture : step.pictures) {
    const platform::Size size = ResourceImageSize(picture.id);
    EXPECT_GT(size.width, 0) << "no recipe draws " << picture.id;
    // Only the corner of a picture is in dialog units; its size is that of the image and needs no
    // conversion.
    parts.emplace_back(std::to_string(picture.id),
                       Rect::at(DialogUnitsToPixels(picture.corner), size));
  }
  for (const auto* controls : {&step.contents, &step.buttons})
    for (const platform::ControlTemplate& control : *controls)
      parts.emplace_back('"' + control.text + '"', InPixels(control.box));

  for (std::size_t i = 0; i < parts.size(); ++i) {
    const auto& [name, box] = parts[i];
    // A box cut to the dialog's area equals itself only if it lies wholly inside.
    EXPECT_EQ(box.intersected(InPixels(Rect::at({}, step.size))), box) << name << " is cut off";
    for (std::size_t other = 0; other < i; ++other)
      EXPECT_TRUE(box.intersected(parts[other].second).empty())
          << name << " lies on " << parts[other].first;
  }
}

// Its item's text holds a tour's name before the colon.
std::string NameOfTour(int menuId) {
  // In a text without a colon find gives npos, and the whole text is then the name.
  std::string text = gMainMenu->findItem(menuId)->text;
  std::erase(text, '&');
  return text.substr(0, text.find(':'));
}

// The tours are played, so that their views show what the drivers give them.
TEST(StepDialogs, AllAreShownAndHoldTheirTextsAndPictures) {
  Program program;
  AgreeingAnswers agreeing;
  program.driver.answerTheRest(&agreeing);
  EXPECT_EQ(ExampleMenuActions().size(), oResourceFilesIn("tours/").size());
  for (const MenuAction& example : ExampleMenuActions()) {
    const std::string tour = NameOfTour(example.id);
    for (int number = 1; const StepDialog& step : LoadStepDialogs(tour)) {
      const std::string name = tour + '-' + std::to_string(number++);
      // The answer runs only when the tour is played further down, after the loaded steps are
      // gone, so it takes its own copies of name and step.
      program.driver.answerDialog(step.id, [name, step](platform::Dialog& dialog) {
        SCOPED_TRACE(name);
        EXPECT_THAT(dialog.clippedControls(), testing::IsEmpty());
        ExpectNothingOverlaps(step);
        if (const char* folder = std::getenv("QUORVANE_SNAPSHOTS"))
          platform::testing::SaveSnapshot(dialog, std::filesystem::path(folder) / (name + ".png"));
        platform::testing::Driver::press(dialog, kOkButton);
      });
    }
    program.menu(MenuCommand::NewNotebook);
    program.menu(example.id);
    // An answer left over would mean that a step dialog of this tour never came up.
    EXPECT_EQ(program.driver.unusedAnswers(), 0) << tour;
    EXPECT_THAT(program.takeMessages(), testing::IsEmpty()) << tour;
  }
}

// The tuple holds copies, so the values taken before a tour can be compared with those in force
// after it.
auto OptionsInForce() {
  return std::tuple(gRepeatSimplify, gAutoCasing, gForceFortranish, gCurrentPrefs->autoSimplify,
                    gCurrentPrefs->rippleChangesImmediately);
}

TEST(StepDialogs, CancelEndsAnyTourAtOnceAndTheOptionsComeBack) {
  for (const MenuAction& example : ExampleMenuActions()) {
    Program program;
    AgreeingAnswers agreeing;
    program.driver.answerTheRest(&agreeing);
    const std::vector<StepDialog> steps = LoadStepDialogs(NameOfTour(example.id));
    // The last round cancels nothing.
    for (std::size_t done = 0; done <= steps.size(); ++done) {
      SCOPED_TRACE(NameOfTour(example.id) + " after " + std::to_string(done) + " steps");
      program.menu(MenuCommand::NewNotebook);
      // Odd rounds start with true and even ones with false, so a tour that merely left a fixed
      // value behind would be noticed.
      gCurrentPrefs->autoSimplify = done % 2;
      gCurrentPrefs->autoCasing = true;
      gCurrentPrefs->rippleChangesImmediately = false;
      ApplyNotebookPreferences();
      const auto before = OptionsInForce();

      std::vector<std::string> atCancel;
      if (done < steps.size())
        program.driver.answerDialog(steps[done].id, [&](platform::Dialog& dialog) {
          // Taken while the dialog is still open; whatever the tour did to the notebook after
          // Cancel would make the lines differ from these.
          atCancel = NotebookLines();
          platform::testing::Driver::press(dialog, kCancelButton);
        });
      program.menu(example.id);
      EXPECT_EQ(OptionsInForce(), before);
      EXPECT_THAT(program.takeMessages(), testing::IsEmpty());
      // In the round without Cancel atCancel is still empty, so there is nothing to compare.
      if (done == steps.size()) break;
      EXPECT_EQ(NotebookLines(), atCancel);
    }
  }
}

}  // namespace
