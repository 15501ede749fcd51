#include <gmock/gmock.h>

#include "platform/testing/testing.h"
#include "portable/ui/application.h"
#include "portable/ui/menus.h"

namespace {

class MainMenuTest : public ::testing::Test {
 protected:
  MainMenuTest() {
    gMainMenu = oParseMenus(R"(
menu 2 "&Edit"
  513 "&Undo" "Takes it back."
  -
  menu 3 "Select"
    769 "All"
menu 9 "Notebooks"
)");
    oMainFrame();
  }
  ~MainMenuTest() override {
    oFreeMenus();
    oShutdownLibrary();
  }

  platform::testing::Driver driver;
};

TEST_F(MainMenuTest, NestedItemsAreFoundAndHelpShowsWhileHovering) {
  oEnableMenuItem(769, false);
  EXPECT_FALSE(gMainMenu->findItem(769)->enabled);
  EXPECT_EQ(oFindMenuOfCommand(769)->number, 3);

  for (const auto& [id, text] : {std::pair{513, "Takes it back."}, {769, "Quorvane "}}) {
    platform::Post({platform::EventKind::MenuHover, &oMainFrame(), id});
    driver.runUntilIdle();
    EXPECT_THAT(oMainFrame().statusText(), ::testing::StartsWith(text));
  }
}

TEST_F(MainMenuTest, CommandsComeAndGo) {
  int runs = 0;
  const auto runOnce = [&runs] {
    oRemoveMenuCommand(kNotebookListMenu, &runs);
    ++runs;
  };
  EXPECT_EQ(oAddMenuCommand(kNotebookListMenu, "R&D", runOnce, &runs), 2305);
  EXPECT_EQ(oWithoutMnemonics(gMainMenu->findItem(2305)->text), "R&D");
  driver.menu(2305);
  driver.menu(2305);
  driver.runUntilIdle();
  EXPECT_EQ(runs, 1);
  EXPECT_EQ(gMainMenu->findItem(2305), nullptr);
}

TEST_F(MainMenuTest, IdsNeverRunIntoTheNextMenu) {
  const char owners[2] = {};
  for (int round = 0; round < 600; ++round) {
    ASSERT_EQ(oAddMenuCommand(
                  kNotebookListMenu, "x", [] {}, &owners[round % 2]) /
                  256,
              9);
    oRemoveMenuCommand(kNotebookListMenu, &owners[1 - round % 2]);
  }
}

TEST(PopupMenus, CodesAndValuesLeadToEachOther) {
  const struct {
    PopupMenu menu;
    int value, code;
    const char* text;
  } cases[] = {
      {PopupMenu::Color, 0x00FF00, 21257, "Green"},
      {PopupMenu::StyleChange, kMenuSeparatorValue, 12035, ""},
      {PopupMenu::Behaviour, 256, 21534, "Sine"},
      {PopupMenu::Behaviour, 72, 21583, "Polar Maximum Radius"},
  };
  for (const auto& [menu, value, code, text] : cases) {
    EXPECT_EQ(oMenuCodeOfValue(menu, value), code);
    EXPECT_EQ(MenuValueOfCode(menu, code), value);
    EXPECT_EQ(oGetMenuItemText(code), text);
  }
  for (int number = 47; number <= 95; ++number) EXPECT_GT(MenuValueCount(PopupMenu(number)), 1);
}

TEST(PopupMenus, NumbersFromADamagedFileAreHarmless) {
  EXPECT_EQ(oMenuCodeOfValue(PopupMenu::StyleChange, 7), 0);
  for (const int code : {0, -1, 47 * 256 + 5, kMenuSeparatorValue}) {
    EXPECT_EQ(MenuValueOfCode(PopupMenu::StyleChange, code), 0);
    EXPECT_EQ(MenuValueOfCode(PopupMenu(code), 1), 0);
    EXPECT_EQ(oGetMenuItemText(code), "");
  }
}

}  // namespace
