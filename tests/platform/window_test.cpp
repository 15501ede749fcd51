/*
 * Drives real windows in a frame through a test driver and checks which events reach them, what
 * they repaint and which one is active. Input and invalidation only queue work, and runUntilIdle
 * delivers it, after which the fixture's kinds and painted hold what the window's procedure saw.
 * Timers and key names are tested on their own, without the fixture.
 */
#include "platform/windows/window.h"

#include <gmock/gmock.h>

#include "platform/drawing/bitmap.h"
#include "platform/drawing/canvas.h"
#include "platform/testing/testing.h"

namespace platform {
namespace {

using ::testing::ElementsAre;

class WindowTest : public ::testing::Test {
 protected:
  WindowTest() {
    frame.show();
    window->show(Show::Normal);
    window->activate();
    driver.runUntilIdle();
    // Drops the events of showing and activating, so that a test sees only those it causes itself.
    kinds.clear();
  }

  void note(const Event& event) {
    kinds.push_back(event.kind);
    // Copied while the event is being handled, so that it can be examined afterwards.
    if (event.kind == EventKind::Paint) painted = *window->paintRegion();
  }

  // Members are destroyed in reverse order. The driver therefore outlives the frame, the frame
  // outlives its window, and the lists outlive the procedure that writes to them.
  testing::Driver driver;
  std::vector<EventKind> kinds;
  Region painted;
  Frame frame{"Frame", {}};
  std::unique_ptr<Window> window =
      std::make_unique<Window>(frame, WindowKind::Document, "Document", Rect{20, 40, 320, 240},
                               [this](const Event& event) { note(event); });
};

TEST_F(WindowTest, OnePaintComesAfterAllInput) {
  window->invalidate({0, 0, 10, 10});
  driver.type("a");
  window->invalidate({50, 50, 60, 60});
  window->invalidate({90, 90, 99, 99});
  window->validate({80, 80, 100, 100});
  driver.runUntilIdle();

  // The key was typed between two invalidations, yet a single paint follows it and covers both.
  EXPECT_THAT(kinds, ElementsAre(EventKind::KeyDown, EventKind::Paint));
  // The rectangle at 90 is missing because it lies wholly within the validated one.
  EXPECT_THAT(painted.rects(), ElementsAre(Rect{0, 0, 10, 10}, Rect{50, 50, 60, 60}));
}

TEST_F(WindowTest, ScrollingMovesPixelsAndWhatIsInvalid) {
  window->pixels().canvas().fillRect({5, 100, 6, 101}, kBlack);
  window->invalidate({0, 50, 10, 60});
  window->scroll({0, 0, 300, 200}, 0, -30);
  driver.runUntilIdle();

  EXPECT_EQ(window->pixels().pixel({5, 70}), kBlack);
  // The invalid part moves from rows 50 to 60 up to 20 to 30. The 30 rows uncovered at the bottom
  // become invalid as well.
  EXPECT_THAT(painted.rects(), ElementsAre(Rect{0, 20, 10, 30}, Rect{0, 170, 300, 200}));
}

TEST_F(WindowTest, ABarTakesRoomOnlyWhileItIsNeeded) {
  window->setScrollBar(Axis::Vertical, 0, 10, 11);
  EXPECT_LT(window->clientSize().width, 300);
  // The bar takes its room from the client area and leaves the window's box alone.
  EXPECT_EQ(window->innerBox(), (Rect{20, 40, 320, 240}));
  window->setScrollBar(Axis::Vertical, 0, 10, 10);
  EXPECT_EQ(window->clientSize(), (Size{300, 200}));
}

TEST_F(WindowTest, AMaximisedWindowKnowsItsOwnPlace) {
  window->show(Show::Maximised);
  driver.runUntilIdle();
  EXPECT_GT(window->clientSize().width, 300);
  // While maximised, the window still reports the box it had before.
  EXPECT_EQ(window->innerBox(), (Rect{20, 40, 320, 240}));

  const Window second(frame, WindowKind::Document, "Second", window->innerBox(), {});
  EXPECT_GT(second.innerBox().top, 40) << "it would hide the first";
}

TEST_F(WindowTest, TheLastUsedOfTheOthersFollowsOneThatIsClosedOrMinimised) {
  Window second(frame, WindowKind::Document, "Second", Rect{0, 0, 200, 200}, {});
  Window third(frame, WindowKind::Document, "Third", Rect{0, 0, 200, 200}, {});
  // Used in this order, the windows rank third, window, second, which is not the order of their
  // creation. Minimising the third must therefore bring back the one used just before it.
  for (Window* used : {&second, &third, &second, window.get(), &third}) {
    used->show(Show::Normal);
    used->activate();
    driver.runUntilIdle();
  }
  driver.minimise(third);
  driver.runUntilIdle();
  EXPECT_EQ(frame.activeDocument(), window.get());

  third.show(Show::Normal);
  third.activate();
  // Puts the second behind the window but ahead of the third, so closing the window has to lead to
  // the second and not to the newest.
  second.activate();
  window->activate();
  driver.runUntilIdle();
  window.reset();
  driver.runUntilIdle();
  EXPECT_EQ(frame.activeDocument(), &second);
}

TEST_F(WindowTest, EventsGoWithTheirWindow) {
  window->procedure = [this](const Event& event) {
    window.reset();
    kinds.push_back(event.kind);
  };
  // Only queues the event, as the next line still needs the window. The procedure destroys it at
  // the first event, and the click and key behind it must then vanish.
  driver.close(*window);
  driver.click(*window, {1, 1});
  driver.type("a");
  driver.runUntilIdle();

  EXPECT_THAT(kinds, ElementsAre(EventKind::Close));
  EXPECT_EQ(frame.activeDocument(), nullptr);
}

TEST(Timer, FiresOnceFromTheQueueUnlessStopped) {
  int fired = 0;
  Timer timer([&fired] { ++fired; });
  timer.start(1);
  WaitForEvents();
  // The wait ends when the timer's event is queued, but the callback runs only when that event is
  // dispatched.
  EXPECT_EQ(fired, 0);
  Dispatch(*TakeEvent());

  timer.start(1);
  WaitForEvents();
  // The event is already in the queue by now, so stopping has to withdraw it too.
  timer.stop();
  WaitForEvents(20);
  EXPECT_FALSE(TakeEvent());
  EXPECT_EQ(fired, 1);
}

TEST(Keys, NamesAreRead) {
  // Plus is both separator and key: in Alt+Ctrl++ the last one is the key itself, while Ctrl+
  // names no key and is refused. Shift turns the letter into its capital.
  const std::pair<const char*, std::optional<KeyPress>> cases[] = {
      {"Ctrl+a", KeyPress{.character = 'a', .modifiers = {.control = true}}},
      {"Ctrl+Shift+a", KeyPress{.character = 'A', .modifiers = {.shift = true, .control = true}}},
      {"Alt+Ctrl++", KeyPress{.character = '+', .modifiers = {.control = true, .alt = true}}},
      {"Shift+Enter", KeyPress{.key = Key::Enter, .modifiers = {.shift = true}}},
      {"F24", KeyPress{.key = Key::F24}},
      {"Keypad9", KeyPress{.key = Key::Keypad9}},
      {"Ctrl+", std::nullopt},
      {"Hyper+x", std::nullopt},
  };
  for (const auto& [name, press] : cases) EXPECT_EQ(ParseKeyName(name), press) << name;
}

TEST(Keys, AnAccentedLetterAlsoComesInParts) {
  testing::Driver driver;
  driver.type("ô");
  // The typed letter is UTF-8 in the source but arrives as the single byte 0xF4, along with its
  // accent and bare letter.
  EXPECT_EQ(TakeEvent()->key, (KeyPress{.character = 0xF4, .accent = '^', .plainLetter = 'o'}));
}

}  // namespace
}  // namespace platform
