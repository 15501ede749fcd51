#include <gmock/gmock.h>

#include "platform/desktop/system.h"
#include "platform/testing/testing.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "portable/ui/application.h"
#include "portable/ui/menus.h"
#include "portable/ui/scroll_pane.h"
#include "portable/ui/services.h"
#include "portable/ui/window.h"

namespace {

using platform::EventKind;
using ::testing::ElementsAre;
using ::testing::Field;

// Striped content under a highlight, which notes what it receives.
struct Sheet : oScrollPane {
  void drawContent(const BoxRect& area) override {
    eraseRect(area);
    for (int y = 0; y < contentHeight; y += 7)
      fillRect({y % 200, y, y % 200 + 30, y + 2}, kPortBlack);
    if (failing) oRaiseError(Message::NoValue);
  }
  void showHighlight(bool) override { invertBoxDc({0, bounds.top + 40, 90, bounds.top + 42}); }
  void mouseDown(BoxPoint point, bool isDoubleClick) override {
    onClick ? onClick(point) : oScrollPane::mouseDown(point, isDoubleClick);
  }
  bool keyChar(int code) override {
    typed += static_cast<char>(code);
    return true;
  }

  std::function<void(BoxPoint)> onClick;
  std::string typed;
  bool failing = false;
};

struct Probe : oPane {
  Probe(oPane& host, const BoxRect& place) { attach(host, place); }
  void mouseDown(BoxPoint point, bool) override { clicks.push_back(point); }
  PointDescription describePoint(BoxPoint) override {
    ++described;
    return {CursorKind::IBeam, 1, bounds};
  }
  bool canClose() override {
    ++asked;
    return agrees;
  }

  std::vector<BoxPoint> clicks;
  int described = 0;
  int asked = 0;
  bool agrees = true;
};

class PaneTest : public ::testing::Test {
 protected:
  ~PaneTest() override { oShutdownLibrary(); }

  Sheet* openSheet() {
    auto* opened = new Sheet;
    opened->createWindow("Sheet", nullptr);
    opened->setContentSize(3000, 4000);
    opened->showWindow();
    driver.runUntilIdle();
    return opened;
  }

  void scrollLines(int lines) {
    driver.wheel(native, lines);
    driver.runUntilIdle();
  }

  platform::testing::Driver driver;
  Sheet* sheet = openSheet();
  platform::Window& native = *sheet->nativeWindow();
};

TEST_F(PaneTest, TheFirstAttachedChildGetsThePointInItsOwnCoordinates) {
  const auto* first = new Probe(*sheet, {20, 130, 120, 180});
  const auto* second = new Probe(*sheet, {100, 130, 200, 180});
  scrollLines(5);
  driver.click(native, {110, 60});
  driver.mouse(native, EventKind::MouseMove, {150, 60});
  driver.mouse(native, EventKind::MouseMove, {151, 61});
  driver.runUntilIdle();

  EXPECT_THAT(first->clicks, ElementsAre(BoxPoint{90, 10}));
  EXPECT_TRUE(second->clicks.empty());
  EXPECT_EQ(second->described, 1);
  EXPECT_EQ(gPointerInfo.part.box, (BoxRect{100, 50, 200, 100}));
  EXPECT_EQ(platform::CurrentCursor(), platform::Cursor::IBeam);
}

TEST_F(PaneTest, EdgesFollowTheParentAsTheirFlagsSay) {
  auto* stretching = new Probe(*sheet, {20, 30, 120, 80});
  auto* sinking = new Probe(*sheet, {20, 30, 120, 80});
  sinking->layoutFlags = PaneLayout::kTopFollows | PaneLayout::kBottomFollows;
  stretching->resizeBy({10, 5});
  sinking->resizeBy({10, 5});

  EXPECT_EQ(stretching->bounds, (BoxRect{0, 0, 110, 55}));
  EXPECT_EQ(stretching->origin, (BoxPoint{20, 30}));
  EXPECT_EQ(sinking->bounds, (BoxRect{0, 0, 100, 50}));
  EXPECT_EQ(sinking->origin, (BoxPoint{20, 35}));
}

TEST_F(PaneTest, OneRefusalKeepsTheWindowAndEndsTheAsking) {
  new Probe(*sheet, {});
  (new Probe(*sheet, {}))->agrees = false;
  const auto* last = new Probe(*sheet, {});
  driver.close(native);
  driver.close(oMainFrame());
  driver.runUntilIdle();
  ASSERT_EQ(gDocumentWindowCount, 1);
  EXPECT_EQ(last->asked, 0);

  oCloseAllWindows();
  EXPECT_EQ(gDocumentWindowCount, 0);
}

TEST_F(PaneTest, KeysFollowTheActiveDocument) {
  Sheet* second = openSheet();
  driver.type("a");
  driver.runUntilIdle();
  EXPECT_EQ(second->typed, "a");

  driver.close(*second->nativeWindow());
  driver.type("b");
  driver.runUntilIdle();
  EXPECT_EQ(sheet->typed, "b");
  EXPECT_EQ(gActiveWindow, sheet->window());
  EXPECT_TRUE(native.maximised());
  EXPECT_EQ(sheet->width, native.clientSize().width);
}

TEST_F(PaneTest, FloatingWindowsHideWithTheProgram) {
  auto* tools = new oPane;
  tools->createWindow("Tools", nullptr, WindowFlags::kFloating);
  tools->showWindow();
  driver.minimise(*tools->nativeWindow());  // as a window manager does it with the frame
  OnActivateApp(false);
  EXPECT_FALSE(tools->nativeWindow()->visible());
  EXPECT_EQ(gActiveWindow, nullptr);
  OnActivateApp(true);
  EXPECT_TRUE(tools->nativeWindow()->visible());
  EXPECT_FALSE(tools->nativeWindow()->minimised());
  EXPECT_EQ(gActiveWindow, sheet->window());
}

TEST_F(PaneTest, WindowsAreShownAndHiddenByTheirFlags) {
  oShowPanesWithFlags(WindowFlags::kFloating, true, false);
  EXPECT_TRUE(native.visible());
  oShowPanesWithFlags(WindowFlags::kFloating, false, false);
  EXPECT_FALSE(native.visible());
  oShowPanesWithFlags(WindowFlags::kDocument, true, true);
  EXPECT_TRUE(native.visible());
}

TEST_F(PaneTest, ScrollingLeavesThePixelsOfAFreshPainting) {
  sheet->scrollBy(7, false);
  for (const int lines : {3, -1, 1000, -2}) {
    scrollLines(lines);
    const platform::Bitmap scrolled = native.pixels();
    sheet->invalidateBox();
    driver.runUntilIdle();
    EXPECT_TRUE(native.pixels() == scrolled) << lines;
  }
  EXPECT_EQ(sheet->verticalBar.position, sheet->verticalBar.lastPosition() - 2);
}

TEST_F(PaneTest, FeedbackOutsideAPaintingAndAFailedPaintingLeaveThePixelsRight) {
  const platform::Bitmap before = native.pixels();
  for (const bool restored : {false, true}) {
    sheet->xorFrameBox({5, 5, 80, 60}, 2);
    sheet->drawXorString("over", kDefaultFont, 10, 10);
    EXPECT_EQ(native.pixels() == before, restored);
  }
  sheet->failing = true;
  sheet->invalidateBox();
  driver.runUntilIdle();
  EXPECT_TRUE(native.pixels() == before);
}

TEST_F(PaneTest, TheViewStaysWhileTheContentChangesSize) {
  sheet->nativeWindow()->show(platform::Show::Normal);
  driver.runUntilIdle();
  sheet->setContentSize(3000, 2'000'000'000, BoxPoint{0, 1'600'000'000});
  sheet->setContentSize(3000, 1'900'000'000);
  EXPECT_EQ(sheet->scrollPosition(), (BoxPoint{0, 1'600'000'000}));

  sheet->setContentSize(500, 100, std::nullopt, true);
  scrollLines(1);
  EXPECT_EQ(sheet->origin, (BoxPoint{(sheet->width - 500) / 2, (sheet->height - 100) / 2}));
  EXPECT_EQ(sheet->width, sheet->windowBox().width());
}

TEST_F(PaneTest, ScrollIntoViewGoesNoFurtherThanItMust) {
  sheet->scrollIntoView({0, 3990, 10, 4000});
  EXPECT_GE(sheet->bounds.bottom, 4000);
  EXPECT_LT(sheet->bounds.bottom, 4000 + oScrollPane::kLineHeight);
  sheet->scrollIntoView({0, 1000, 10, 3000});
  EXPECT_EQ(sheet->bounds.top, 992);
}

TEST_F(PaneTest, ADragBelowScrollsOneLineForEachNewPlace) {
  const int below = sheet->height + 5;
  BoxPoint end;
  sheet->onClick = [&](BoxPoint) {
    if (sheet->trackMouse({})) end = sheet->mousePosition();
  };
  driver.drag(native, {{10, 10}, {10, below}, {10, below}, {11, below}});
  driver.runUntilIdle();

  EXPECT_EQ(sheet->verticalBar.position, 2);
  EXPECT_EQ(end, (BoxPoint{11, below + 2 * oScrollPane::kLineHeight}));
}

TEST_F(PaneTest, EscTakesADragBackToItsBeginning) {
  std::vector<BoxPoint> places;
  bool isDropped = true;
  sheet->onClick = [&](BoxPoint) {
    isDropped = sheet->trackMouse([&](BoxPoint point) { places.push_back(point); });
  };
  driver.drag(native, {{10, 10}, {40, 40}});
  driver.key({.key = platform::Key::Escape});
  driver.runUntilIdle();

  EXPECT_EQ(places.back(), (BoxPoint{10, 10}));
  EXPECT_FALSE(isDropped);
}

TEST_F(PaneTest, AnErrorInADragIsShownAndLeavesNoStateBehind) {
  sheet->onClick = [&](BoxPoint) {
    sheet->trackMouse([](BoxPoint) { oRaiseError(Message::NoValue); });
  };
  driver.click(native, {1, 1});
  driver.click(native, {2, 2});
  driver.runUntilIdle();

  const auto noValue = Field(&platform::MessageBox::id, static_cast<int>(Message::NoValue));
  EXPECT_THAT(driver.takeMessages(), ElementsAre(noValue, noValue));
  EXPECT_FALSE(gPollingOff);
}

TEST_F(PaneTest, EscEndsAComputationAndOtherKeysWait) {
  const auto compute = [] {
    gPollCount = 0;
    for (int step = 0; step < 100; ++step) oPollUserBreak();
  };
  driver.type("a");
  EXPECT_EQ(oCatchError(compute), Message::None);
  EXPECT_TRUE(oUserInputPending());

  driver.key({.key = platform::Key::Escape});
  EXPECT_EQ(oCatchError(compute), Message::UserBreak);
  driver.runUntilIdle();
  EXPECT_EQ(sheet->typed, "a");
}

TEST_F(PaneTest, AMenuButtonTellsNewChoicesFromOld) {
  constexpr int kGreen = 21257, kOther = 21267;
  MenuButton button;
  InitMenuButtonByValue(button, PopupMenu::Color, 0x00FF00);
  SizeMenuButton(button, *sheet, kDefaultFont);
  const auto choose = [&](int code) {
    driver.answerPopup(code);
    return TrackMenuButton(button, {55, 48}, *sheet, 50, 50);
  };

  EXPECT_EQ(TrackMenuButton(button, {55, 46}, *sheet, 50, 50), MenuChoice::None);
  EXPECT_EQ(choose(0), MenuChoice::None);
  EXPECT_EQ(choose(kGreen), MenuChoice::Same);
  EXPECT_EQ(choose(kOther), MenuChoice::Changed);
  EXPECT_EQ(choose(kOther), MenuChoice::Changed);
  EXPECT_EQ(button.value, kMenuOtherValue);
}

TEST(Placement, ABoxMovesAsideAndShrinksWithinItsLimits) {
  const BoxRect area{0, 0, 1000, 800}, preferred{100, 100, 1000, 700}, limits{333, 200, 1000, 800};
  const std::pair<BoxRect, BoxRect> cases[] = {
      {{900, 0, 1000, 800}, {0, 100, 900, 700}},
      {{0, 0, 900, 300}, {100, 300, 1000, 800}},
      {{300, 0, 1000, 800}, {0, 100, 333, 700}},
  };
  for (const auto& [obstacle, fitted] : cases)
    EXPECT_EQ(FitBoxBesideObstacle(area, &obstacle, &preferred, limits), fitted);
}

TEST(Cursor, TheBusyCursorGivesWayToTheLatestChoice) {
  gCursorState.setKind(CursorKind::Knife);
  oBeginBusyCursor();
  oBeginBusyCursor();
  oEndBusyCursor();
  EXPECT_EQ(platform::CurrentCursor(), platform::Cursor::Knife);

  oBeginBusyCursor();
  gCursorState.setArrow();
  EXPECT_EQ(platform::CurrentCursor(), platform::Cursor::Wait);
  gCursorState.setKind(CursorKind(-1));
  EXPECT_EQ(platform::CurrentCursor(), platform::Cursor::Arrow);
}

}  // namespace
