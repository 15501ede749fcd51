// What the mouse and the clock do to a graph where a script cannot see it.
#include <gtest/gtest.h>

#include <cmath>

#include "engine/terms/term_text.h"
#include "graphs/graph_display.h"
#include "graphs/handling/animation_settings.h"
#include "graphs/handling/frame_controls.h"
#include "graphs/handling/gesture.h"
#include "graphs/handling/graph_animation.h"
#include "graphs/handling/graph_rotation.h"
#include "notebook/file_view.h"
#include "notebook/plot_settings.h"
#include "platform/windows/window.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/dialogs/dialog_ids.h"
#include "portable/ui/ports/pix_cache.h"
#include "tests/driver/program.h"
#include "tests/driver/temporary_folder.h"
#include "view/layout/metrics.h"
#include "view/refresh.h"

namespace {

// Drives one graph by mouse, keys and a clock that stands still unless a test moves it. The
// formula is statement 2 and its graph statement 3, so make must come before the helpers that ask
// for graph().
class Handling : public testing::Test {
 protected:
  // Looked up anew at each call, so it also finds the graph after an undo or after the notebook
  // has been reopened.
  Term graph() { return ShownStatementAt(3); }

  // A dialog of 0 means that the command asks nothing. The idle round at the end gives the new
  // graph its chance to be drawn.
  void make(std::string_view formula, int item, int dialog = 0) {
    program.type(formula);
    program.select(2);
    if (dialog) program.driver.answerDialog(dialog, 1);
    program.menu(item);
    program.idle();
  }

  // The path {0, 1} is the right side of the equation. Once x+a stands there, {0, 1, 1} is its
  // second operand, so a is selected when the animation starts and becomes the animated variable.
  void animate() {
    make("y=x", MenuCommand::GraphCurve);
    program.select(2, {0, 1});
    program.type("x+a");
    program.select(2, {0, 1, 1});
    program.menu(MenuCommand::StartAnimating);
  }

  // Drags from the middle of a control. The graph is placed first because GraphControlBox is given
  // no graph and answers for the one placed last. A drag by 0, 0 serves as a click.
  void drag(GraphControl from, int dx, int dy) {
    PlaceGraphFrame(graph());
    const BoxRect box = GraphControlBox(from);
    const platform::Point start =
        gCurrentFileView->toDevice((box.left + box.right) / 2, (box.top + box.bottom) / 2);
    program.driver.drag(*gCurrentFileView->nativeWindow(),
                        {start, start + platform::Point{dx, dy}});
    program.driver.runUntilIdle();
  }

  // Moves the clock once and then gives one idle round, so an animation advances by one frame at
  // most however large the step is.
  void wait(int milliseconds) {
    now += milliseconds;
    program.idle();
  }

  // The settings follow the axes among the graph's children, so the index of a setting is counted
  // from the number of axes.
  void retype(AnimationSetting setting, std::string_view text) {
    program.select(3, {AxisCount(graph()) + int(setting)});
    program.type(text);
  }

  std::string settings() {
    using enum AnimationSetting;
    return TermText(AnimationTerm(graph(), Range)) + " ; " +
           TermText(AnimationTerm(graph(), Step)) + " ; " + TermText(AnimationTerm(graph(), Count));
  }

  // What the window shows at these shares of the frame's width and height.
  platform::Rgb pixelAt(double across, double down) {
    return pixelOf(PlaceGraphFrame(graph()), across, down);
  }
  // Takes a box that was placed earlier, so it can be used from callbacks in the middle of a
  // drawing without placing the graph again.
  static platform::Rgb pixelOf(const BoxRect& box, double across, double down) {
    return gCurrentFileView->nativeWindow()->pixels().pixel(gCurrentFileView->toDevice(
        box.left + int(across * box.width()), box.top + int(down * box.height())));
  }

  // Eight characters hold a name, the equals sign and two decimals. The rest is cut and not
  // rounded, so 1.2566 shows as 1.25.
  std::string value() { return TermText(FindAnimationValueEquation(graph())).substr(0, 8); }

  // The tick count runs over during the tests.
  static inline std::uint32_t now = 0;
  // Each test begins 100 ms before the count wraps, so a first wait(170) ends at 70. This and the
  // clock stand before program so that they are in force when it is built and until it is gone.
  ScopedSet<std::uint32_t> start{now, std::uint32_t(-100)};
  ScopedSet<std::uint32_t (*)()> clock{gTickSource, [] { return now; }};
  Program program;
};

TEST(Rotation, KeepsTheTableUprightUnlessFree) {
  GraphView view;
  view.plotArea = {0, 0, 200, 200};
  // The third column is the direction of the table's upright axis on the screen. Its first entry
  // is the sideways part, and 0 there means upright.
  view.rotation = {{{1, 0, 0}, {0, 0, -1}, {0, 1, 0}}};
  // A drag across the whole plot area of 200 turns by 1 radian, hence cos(1); the 80 downwards
  // below make 80/200 = 0.4. The last argument, if true, frees the rotation from staying upright.
  RotateView(view, {0, 100}, {200, 100}, true);
  EXPECT_NEAR(view.rotation[0][0], std::cos(1), 1e-12);
  EXPECT_NEAR(view.rotation[0][1], -std::sin(1), 1e-12);

  // Dragging down shows the top, which then points out of the screen.
  RotateView(view, {100, 0}, {150, 80}, false);
  RotateView(view, {150, 80}, {20, 80}, false);
  // Compared exactly, since two drags in a row must not let even a rounding error tilt the table
  // sideways.
  EXPECT_EQ(view.rotation[0][2], 0);
  EXPECT_NEAR(view.rotation[2][2], -std::sin(0.4), 1e-12);
  RotateView(view, {20, 80}, {120, 80}, true);
  EXPECT_GT(std::abs(view.rotation[0][2]), 0.1);
}

TEST_F(Handling, AFastSurfaceSpinsUntilAPressAndASlowOneOnlyTurns) {
  make("z=x*y", MenuCommand::GraphSurface, int(DialogId::GraphVariables3));
  const ViewMatrix first = ViewMatrixOf(graph());
  // A movement of 3 pixels each way is too small to count as a drag and leaves the view as it was.
  drag(GraphControl::Picture, 3, 3);
  EXPECT_EQ(ViewMatrixOf(graph()), first);

  drag(GraphControl::Picture, 30, 0);
  // The clock has not moved since the release, so this is the view before any spinning, and the
  // checks below can compare with it exactly.
  const ViewMatrix released = ViewMatrixOf(graph());
  EXPECT_NE(released, first);
  wait(50);
  EXPECT_NE(ViewMatrixOf(graph()), released);
  // Undo has to stop the spinning as well; otherwise the wait that follows would turn the view
  // away from the first one again.
  program.key("Ctrl+z");
  wait(50);
  EXPECT_EQ(ViewMatrixOf(graph()), first);

  drag(GraphControl::Picture, 30, 0);
  drag(GraphControl::Picture, 0, 0);
  wait(50);
  EXPECT_EQ(ViewMatrixOf(graph()), released);
  // A click on this control brings back the view with which the graph was made.
  drag(GraphControl::Orientation, 0, 0);
  EXPECT_EQ(ViewMatrixOf(graph()), first);

  SetGraphBit(graph(), GraphBit::DrawsFast, false);
  drag(GraphControl::Picture, 30, 0);
  wait(50);
  EXPECT_EQ(ViewMatrixOf(graph()), released);
}

// As Esc does.
TEST_F(Handling, ADragBackToWhereItBeganLeavesUndoWhatItHad) {
  const auto dragThereAndBack = [&] {
    PlaceGraphFrame(graph());
    const BoxRect box = GraphControlBox(GraphControl::Picture);
    const platform::Point start =
        gCurrentFileView->toDevice((box.left + box.right) / 2, (box.top + box.bottom) / 2);
    program.driver.drag(*gCurrentFileView->nativeWindow(),
                        {start, start + platform::Point{30, 9}, start});
    program.driver.runUntilIdle();
  };
  for (const bool is3D : {false, true}) {
    program.menu(MenuCommand::NewNotebook);
    if (is3D)
      make("z=x*y", MenuCommand::GraphSurface, int(DialogId::GraphVariables3));
    else
      make("y=x", MenuCommand::GraphCurve);
    const std::string before = StatementText(graph());
    dragThereAndBack();
    EXPECT_EQ(StatementText(graph()), before);
    // The last undo step must still be the making of the graph, which leaves two statements. A
    // step recorded by the drag would be undone instead and leave three.
    program.key("Ctrl+z");
    EXPECT_EQ(ShownStatements().size(), 2);
  }
}

TEST_F(Handling, ResizingStopsAtTheLeastPlotAreaWhereTheButtonsGo) {
  make("y=x", MenuCommand::GraphCurve);
  const BoxRect first = PlaceGraphFrame(graph());
  drag(GraphControl::Size, -100, 40);
  EXPECT_NEAR(PlaceGraphFrame(graph()).width(), first.width() - 100, 2);
  // PlaceGraphFrame in the line before has filled gGraphView with the resized graph, so the two
  // checks must keep this order.
  EXPECT_NEAR(gGraphView.frame.height(), first.height() + 40, 2);
  // Far more than the frame has to give, so the limit decides the height. At that size no room is
  // left for the button, and its box is empty.
  drag(GraphControl::Size, -1000, -1000);
  PlaceGraphFrame(graph());
  EXPECT_EQ(gGraphView.plotArea.height(), kLeastPlotSide);
  EXPECT_TRUE(GraphControlBox(GraphControl::Knife).empty());
}

TEST_F(Handling, AnAnimationResumesAfterAClickAndAfterReopening) {
  animate();
  wait(170);
  EXPECT_EQ(value(), "a = 0.62");
  // New frames are not skipped, however late.
  wait(1000);
  EXPECT_EQ(value(), "a = 1.25");
  drag(GraphControl::Picture, 0, 0);
  wait(170);
  EXPECT_EQ(value(), "a = 1.25");
  drag(GraphControl::Picture, 0, 0);
  // The tenth step completes the range and playing begins again, so frame 11 shows the same value
  // as frame 1, 0.62.
  for (int frame = 3; frame <= 11; ++frame) wait(170);
  EXPECT_EQ(value(), "a = 0.62");
  // The click has selected the graph.
  EXPECT_EQ(pixelAt(0.4, 0.1), platform::kWhite);

  const TemporaryFolder folder;
  for (const int item :
       {MenuCommand::SaveAs, MenuCommand::CloseNotebook, MenuCommand::OpenNotebook}) {
    // Closing asks for no file name, and an answer queued for it would be left for a later
    // question.
    if (item != MenuCommand::CloseNotebook) program.driver.answerFile(folder / "a.vdn");
    program.menu(item);
  }
  wait(0);
  wait(340);
  wait(170);
  // No click was made after opening, so the animation has gone on by itself.
  EXPECT_EQ(value(), "a = 1.25");
  EXPECT_EQ(program.takeMessages(), std::vector<int>{});
}

// Clicks under the busy cursor are dropped.
TEST_F(Handling, ASlowFrameShowsNoBusyCursorSoThatAClickStopsTheAnimation) {
  animate();
  bool isBusy = false;
  const ScopedSet<Upcall<void()>> busy(gPollCalls.showBusyCursor, [&] { isBusy = true; });
  // Each look at the clock costs 200 ms, which makes even a simple frame seem slow.
  const ScopedSet<std::uint32_t (*)()> slow(gTickSource, [] { return now += 200; });
  // Without its stored frames the animation has to draw again, which is the work during which a
  // busy cursor could appear.
  DiscardAnimationFrames(graph());
  RunAnimation(graph());
  EXPECT_FALSE(isBusy);
}

TEST_F(Handling, UndoTakesTheHiddenValueOfAnAnimationAway) {
  animate();
  program.menu(MenuCommand::StopAnimating);
  // The value of the animated variable is held in an equation of its own, which has to come and go
  // together with the playing, by command as well as by undo.
  EXPECT_FALSE(FindAnimationValueEquation(graph()));
  program.menu(MenuCommand::Undo);
  EXPECT_TRUE(FindAnimationValueEquation(graph()) && IsAnimationRunning(graph()));

  program.menu(MenuCommand::StartAnimating);
  program.menu(MenuCommand::Undo);
  program.menu(MenuCommand::StopAnimating);
  program.menu(MenuCommand::StartAnimating);
  program.menu(MenuCommand::Undo);
  EXPECT_FALSE(FindAnimationValueEquation(graph()) || IsAnimationRunning(graph()));
}

TEST_F(Handling, TheSettingsOfAnAnimationAgree) {
  using enum AnimationSetting;
  animate();
  retype(Count, "20");
  // The step follows from the count: twice \B9 divided by 20 is a tenth of it.
  EXPECT_EQ(settings(), "a = 0 ... 2*\\B9 ; 1/10*\\B9 ; 20");
  retype(Step, "0");
  // No number of steps of 0 fills the range, so the count is shown as unknown.
  EXPECT_EQ(settings(), "a = 0 ... 2*\\B9 ; 0 ; ?");
  SetGraphButtonValue(graph(), GraphButton::Mode, kAnimateOneWay);
  retype(Count, "5.9");
  retype(Step, "2");
  // In one-way mode the upper bound follows. 5.9 counts as 5 frames, and 0, 2, 4, 6, 8 end at 8.
  EXPECT_EQ(settings(), "a = 0 ... 8 ; 2 ; 5.9");
  // A lone number is taken as the lower bound and keeps the variable, while a lone name, as below,
  // becomes the variable and leaves both bounds open.
  retype(Range, "5");
  EXPECT_EQ(settings(), "a = 5 ... ? ; 2 ; 5.9");
  retype(Range, "t");
  EXPECT_EQ(settings(), "t = ? ... ? ; 2 ; 5.9");
  EXPECT_EQ(value(), "t = 0");
  retype(Range, "x_0");
  EXPECT_EQ(settings(), "x_0 = ? ... ? ; ? ; 5.9");
}

TEST_F(Handling, BadSettingsDoNotStart) {
  program.menu(MenuCommand::StartAnimating);
  EXPECT_EQ(program.takeMessages(), std::vector{int(Message::NothingToAnimate)});
  animate();
  // The range is ten steps of about 0.63 long, so a step of 9 does not fit into it even once.
  retype(AnimationSetting::Step, "9");
  program.menu(MenuCommand::StartAnimating);
  EXPECT_EQ(program.takeMessages(), std::vector{int(Message::BadFrameCount)});
  // The path leads to the upper bound of the range, which turns it into 0 ... 0.
  program.select(3, {2, 1, 1});
  program.type("0");
  program.menu(MenuCommand::StartAnimating);
  EXPECT_EQ(program.takeMessages(), std::vector{int(Message::AnimationBoundsTooClose)});
  EXPECT_FALSE(IsAnimationRunning(graph()));
}

TEST_F(Handling, AnErrorInAFrameEndsThePlaybackAndLaterEditsAreDrawn) {
  animate();
  retype(AnimationSetting::Step, "1");
  program.select(3, {1});
  // An axis now runs from 2 to a, and with a step of 1 its bounds meet when a reaches 2. That
  // frame fails.
  program.type("2:a");
  std::vector<Message> alerts;
  const ScopedSet listening(gGraphAlertListener, [&](Message id) { alerts.push_back(id); });
  program.menu(MenuCommand::SaveQuickTime);
  EXPECT_TRUE(IsAnimationRunning(graph()));
  for (int frame = 0; frame < 6; ++frame) wait(170);
  // Six rounds give a single alert, because the failing frame ends the playing and is not tried
  // again.
  EXPECT_EQ(alerts, std::vector{Message::BoundsTooClose});
  EXPECT_FALSE(IsAnimationRunning(graph()));
  EXPECT_EQ(value(), "a = 2");
  // Replaces a by 9 in the bounds, so they are apart again and the graph can be drawn.
  program.select(3, {1, 1});
  program.type("9");
  program.idle();
  EXPECT_TRUE(HasGraphPicture(graph()));
  EXPECT_EQ(alerts.size(), 1u);
}

TEST_F(Handling, MoreFramesThanFitAreToldAndStillPlayed) {
  animate();
  retype(AnimationSetting::Count, "1000");
  program.menu(MenuCommand::SaveQuickTime);
  EXPECT_EQ(program.takeMessages(),
            (std::vector{int(Message::AnimationLowOnMemory), int(Message::AnimationNotSaved)}));
  wait(170);
  // A thousandth of the range is about 0.0063, cut to 0.00 by value(). So the first step has been
  // taken, although the film could not be saved.
  EXPECT_EQ(value(), "a = 0.00");
  EXPECT_TRUE(IsAnimationRunning(graph()));
}

TEST_F(Handling, WhoKeepsMissingTheSurfaceWithTheKnifeIsTold) {
  make("z=x*y", MenuCommand::GraphSurface, int(DialogId::GraphVariables3));
  const auto cutAt = [&](int dy) {
    // The mode is set again before each click, so that no cut depends on what the one before left
    // behind.
    SetGraphBit(graph(), GraphBit::KnifeMode);
    const BoxRect frame = PlaceGraphFrame(graph());
    program.driver.click(
        *gCurrentFileView->nativeWindow(),
        gCurrentFileView->toDevice((frame.left + frame.right) / 2, frame.top + dy));
    program.driver.runUntilIdle();
  };
  // This click goes to the surface, while those at 10 stay close to the upper edge of the frame
  // and miss it. Only the 31st miss gives the message; the 30th and the 32nd are silent.
  cutAt(200);
  for (int miss = 1; miss <= 32; ++miss) {
    cutAt(10);
    EXPECT_EQ(program.takeMessages(),
              miss == 31 ? std::vector{int(Message::KnifeMissedSurface)} : std::vector<int>{})
        << miss;
  }
}

TEST_F(Handling, ASlowCurveShowsItsProgressUntilEscapeEndsIt) {
  constexpr platform::Rgb kDone = 0x404040, kToDo = 0xFFB4B4;
  constexpr double kBar = 0.76;
  make("y=sin(x)", MenuCommand::GraphCurve);
  const BoxRect frame = PlaceGraphFrame(graph());
  Message alert = Message::None;
  const ScopedSet listening(gGraphAlertListener, [&](Message id) { alert = id; });
  const ScopedSet slow(gTickSource, [] { return now += 20; });
  // Escape is handed over only once the bar is seen filled at 0.2 and still unfilled at 0.8 of the
  // width. The alert below therefore also proves that a half-done bar was on the screen.
  const ScopedSet escape(gPollCalls.takeEscape, [&] {
    const bool isUnderWay =
        pixelOf(frame, 0.2, kBar) == kDone && pixelOf(frame, 0.8, kBar) == kToDo;
    return isUnderWay ? WaitingKey::Escape : WaitingKey::None;
  });
  UpdateGraph(graph());
  RedrawGraph(graph());
  program.idle();
  EXPECT_EQ(alert, Message::UserBreak);
  // The unfinished part of the bar must not stay behind after the break.
  EXPECT_NE(pixelAt(0.8, kBar), kToDo);
}

TEST_F(Handling, IdleDrawingMakesWayForAnyKeyAndOnlyEscapeEndsIt) {
  std::vector<Message> alerts;
  const ScopedSet listening(gGraphAlertListener, [&](Message id) { alerts.push_back(id); });
  make("y=sin(x)", MenuCommand::GraphCurve);
  gCurrentNotebook->setDirty(false);
  const ScopedSet slow(gTickSource, [] { return now += 20; });
  std::vector<WaitingKey> waiting;  // the last one stays
  const ScopedSet input(gPollCalls.takeEscape, [&] {
    // The list must never be empty here; its last key is handed out again at each further look.
    const WaitingKey first = waiting.front();
    if (waiting.size() > 1) waiting.erase(waiting.begin());
    return first;
  });
  // Makes the picture out of date, lets pending events pass, and then gives the notebook one idle
  // round, with the poll count at 0 so that each run starts alike.
  const auto drawIdly = [&](std::vector<WaitingKey> keys) {
    waiting = std::move(keys);
    UpdateGraph(graph());
    program.driver.runUntilIdle();
    gPollCount = 0;
    gCurrentNotebook->idle();
  };

  drawIdly({WaitingKey::Other});
  EXPECT_FALSE(HasGraphPicture(graph()));
  waiting = {WaitingKey::None};
  program.idle();
  EXPECT_TRUE(HasGraphPicture(graph()));
  // The same waiting key that held up the idle drawing must not stop RedrawGraph.
  waiting = {WaitingKey::Other};
  UpdateGraph(graph());
  RedrawGraph(graph());
  EXPECT_TRUE(HasGraphPicture(graph())) << "a command draws to the end";
  // Making way for a key is neither an error nor a change to the notebook.
  EXPECT_TRUE(alerts.empty());
  EXPECT_FALSE(gCurrentNotebook->dirty);

  const ScopedSet fast(gTickSource, [] { return now; });
  // The other key is seen first, and the Escape behind it must still end the drawing, with exactly
  // one alert.
  drawIdly({WaitingKey::Other, WaitingKey::Escape});
  EXPECT_EQ(alerts, std::vector{Message::UserBreak});
}

TEST_F(Handling, AGraphThatWasHeldUpComesOutTheSame) {
  const struct {
    const char* formula;
    int item, dialog;
  } kCases[] = {{"y=tan(x)", MenuCommand::GraphCurve, 0},
                {"z=tan(x+2*y)", MenuCommand::GraphContour, int(DialogId::GraphVariables3)},
                {"x*y=1", MenuCommand::GraphImplicit, int(DialogId::GraphVariables2)},
                {"z=x*y", MenuCommand::GraphSurface, int(DialogId::GraphVariables3)}};
  const ScopedSet slow(gTickSource, [] { return now += 20; });
  for (const auto& [formula, item, dialog] : kCases) {
    program.menu(MenuCommand::NewNotebook);
    make(formula, item, dialog);
    const platform::Bitmap whole = PixCacheLookup(graph())->bitmap();
    int looks, timesHeldUp = 0;
    // Holds the drawing up at look 1, 2, 4, 7, 11 and so on, until it has fewer looks than that.
    // The test for 1 comes first because looks has no value before the first round.
    for (int last = 1; last == 1 || looks >= last; last += 1 + last / 2) {
      looks = 0;
      const ScopedSet input(gPollCalls.takeEscape,
                            [&] { return ++looks == last ? WaitingKey::Other : WaitingKey::None; });
      UpdateGraph(graph());
      program.driver.runUntilIdle();
      gPollCount = 0;
      gCurrentNotebook->idle();
      timesHeldUp += !HasGraphPicture(graph());
      // No further look equals last, so this round can finish the picture, which must match the
      // undisturbed one pixel for pixel.
      program.idle();
      ASSERT_TRUE(PixCacheLookup(graph())->bitmap() == whole) << formula << ", look " << last;
    }
    // Makes sure that the comparison was made on drawings that really had been interrupted.
    EXPECT_GT(timesHeldUp, 3) << formula;
  }
}

TEST_F(Handling, AFrameThatMakesWayForAKeyComesNextAgain) {
  animate();
  wait(170);
  const std::string before = value();
  const ScopedSet slow(gTickSource, [] { return now += 20; });
  WaitingKey waiting = WaitingKey::Other;
  const ScopedSet input(gPollCalls.takeEscape, [&] { return waiting; });
  // The value moves on to the next frame, but its drawing gives way to the key. The same value has
  // to stay through further rounds until the frame is drawn.
  wait(170);
  const std::string next = value();
  EXPECT_NE(next, before);
  wait(170);
  EXPECT_EQ(value(), next);
  waiting = WaitingKey::None;
  wait(170);
  EXPECT_EQ(value(), next);
  wait(170);
  EXPECT_NE(value(), next);
  EXPECT_TRUE(IsAnimationRunning(graph()));
}

TEST_F(Handling, AnHourglassStandsBesideTheBarWhileAFrameIsDrawn) {
  constexpr platform::Rgb kSand = 0x404040;
  animate();
  const BoxRect frame = PlaceGraphFrame(graph());
  // The hourglass stands in the lower left corner, a gQuarterLineUnit in from both edges, in a
  // square of 16 line weights.
  const int foot = frame.bottom - gQuarterLineUnit, left = frame.left + gQuarterLineUnit;
  const BoxRect hourglass{left, foot - 16 * gLineWeight, left + 16 * gLineWeight, foot};
  int sightings = 0;
  const ScopedSet slow(gTickSource, [] { return now += 20; });
  const ScopedSet watching(gPollCalls.takeEscape, [&] {
    // Looked at while the frame is being drawn, since the polls come in the middle of the work;
    // the point lies low in the middle, where the sand gathers.
    sightings += pixelOf(hourglass, 0.5, 0.82) == kSand;
    return WaitingKey::None;
  });
  for (int frame = 1; frame <= 2; ++frame) wait(170);
  EXPECT_GT(sightings, 0);
}

TEST_F(Handling, AFrameTooLargeForAPictureSaysSo) {
  make("y=x", MenuCommand::GraphCurve);
  program.select(1);
  // Written straight into the term, so the layout has to be made again before the new width
  // counts.
  GraphFrame(graph()).right = 9000;
  RelayoutTerm(graph());
  program.driver.runUntilIdle();
  program.idle();
  ASSERT_FALSE(HasGraphPicture(graph()));
  EXPECT_EQ(pixelAt(0.02, 0.04), platform::MakeRgb(207, 0, 32)) << "the border of the alert";
}

TEST_F(Handling, OnlyButtonsThatAreOnAreInverted) {
  make("y=x", MenuCommand::GraphCurve);
  program.select(1);
  SetGraphBit(graph(), GraphBit::KnifeMode);
  // The boxes of the buttons are asked for without naming a graph, so this one has to be placed
  // first.
  PlaceGraphFrame(graph());
  InvertActiveGraphButtons(graph(), *gCurrentFileView);
  EXPECT_NE(pixelOf(GraphControlBox(GraphControl::Knife), 0, 0), platform::kWhite);
  EXPECT_EQ(pixelOf(GraphControlBox(GraphControl::Details), 0, 0), platform::kWhite);
}

TEST_F(Handling, StoppingRemovesOnlyTheValueOfTheVariable) {
  make("z=w^2", MenuCommand::GraphComplexFunction, int(DialogId::GraphVariables4));
  const std::size_t statements = BodyStatements(graph()).size();
  program.select(2, {0, 1, 1});
  program.type("a");
  program.select(2, {0, 1, 1});
  program.menu(MenuCommand::StartAnimating);
  // Counted against the number before, since this kind of graph may hold statements of its own in
  // its body, and stopping must leave those alone.
  EXPECT_EQ(BodyStatements(graph()).size(), statements + 1);
  program.menu(MenuCommand::StopAnimating);
  EXPECT_EQ(BodyStatements(graph()).size(), statements);
  EXPECT_FALSE(FindAnimationValueEquation(graph()));
}

}  // namespace
