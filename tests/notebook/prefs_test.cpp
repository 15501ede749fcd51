/*
 * Checks that preferences belong to their notebook and that values from menus and dialogs are
 * brought into range before they are stored. The engine's options are global and have to change
 * whenever another notebook becomes current. The last tests call helpers for font sizes, digits
 * and colours directly.
 */
#include <cmath>

#include "engine/terms/numbers.h"
#include "engine/terms/options.h"
#include "fixture.h"
#include "portable/ui/ports/port_color.h"

namespace {

using Prefs = NotebookTest;
using Helpers = NotebookTest;

TEST_F(Prefs, OptionsFollowTheCurrentNotebook) {
  Notebook& first = Open("");
  TogglePreference(&NotebookPrefs::autoSimplify);
  // 99 digits are cut to 15. The second notebook starts with its own settings, and returning to
  // the first brings back its switched-off autoSimplify.
  SetDisplayDigits(99);
  EXPECT_TRUE(first.dirty);
  EXPECT_EQ(gEngineOptions->displayDigits, 15);
  Open("");
  EXPECT_TRUE(gRepeatSimplify);
  MakeNotebookCurrent(&first);
  EXPECT_FALSE(gRepeatSimplify);
}

TEST_F(Prefs, DialogsStoreOnlyWhatIsSoundAndTheirs) {
  const NotebookPrefs& prefs = Open("").prefs;
  gNotebookCalls.runNotebookFontDialog = [](NotebookFontDialogRecord& record) {
    // The empty face ends as Times New Roman, 200 is cut to 127 and 1 is raised to 6.
    record = {"", "200", "", "1", false};
    return true;
  };
  EditMathsFont();
  EXPECT_EQ(prefs.face, "Times New Roman");
  EXPECT_EQ((FontSizes{prefs.mainSize, prefs.smallerSize, prefs.smallestSize}),
            (FontSizes{127, 9, 6}));

  gNotebookCalls.runPreferenceDialog = [](PrefGroup, NotebookPrefs& edited) {
    edited.commentWidth = 1;
    // autoSave is no part of the Comments group, so this change must be dropped although the
    // dialog was accepted.
    edited.autoSave = true;
    return true;
  };
  EditPreferenceGroup(PrefGroup::Comments);
  EXPECT_EQ(prefs.commentWidth, kLeastCommentWidth);
  EXPECT_FALSE(prefs.autoSave);
}

TEST_F(Prefs, FontSizesAreLinked) {
  using enum FontSizeField;
  EXPECT_EQ(LinkNotebookFontSizes({200, 9, 7}, Main), (FontSizes{127, 87, 60}));
  EXPECT_EQ(LinkNotebookFontSizes({0, 9, 7}, Main), std::nullopt);
  EXPECT_EQ(LinkNotebookFontSizes({1, 9, 7}, Main), std::nullopt);
  // A size may not exceed the next larger one: 20 is cut to the main size 12, as 11 is cut to 9
  // below.
  EXPECT_EQ(LinkNotebookFontSizes({12, 20, 7}, Smaller), (FontSizes{12, 12, 10}));
  EXPECT_EQ(LinkNotebookFontSizes({12, 9, 11}, Smallest), (FontSizes{12, 9, 9}));
}

TEST_F(Helpers, DigitsAndPhaseColours) {
  EXPECT_EQ(DigitsForRange(0.002, -150, 20), 5);
  EXPECT_EQ(DigitsForRange(0, 1, 2), 1);
  EXPECT_EQ(ComplexPhaseColour(1, 0, true), (PortColor{255, 127, 127}));
  // The point (-1, √3) lies at 120 degrees, a third of the circle from red, which is green; 180
  // degrees gives cyan. Zero has no phase and is white.
  EXPECT_EQ(ComplexPhaseColour(-1, std::sqrt(3), false), (PortColor{0, 255, 0}));
  EXPECT_EQ(ComplexPhaseColour(-1, 0, false), (PortColor{0, 255, 255}));
  EXPECT_EQ(ComplexPhaseColour(0, 0, false), kPortWhite);
}

}  // namespace
