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
#include "portable/runtime/scoped.h"
#include "shell/menu_commands.h"
#include "tests/driver/program.h"
#include "tests/driver/temporary_folder.h"

namespace {

constexpr int kCurve = 7425, kSurface = 7681, kComplex = 7690;
constexpr int kStart = 7173, kStop = 7174;

class Handling : public testing::Test {
 protected:
  Term graph() { return ShownStatementAt(3); }

  void make(std::string_view formula, int item, int dialog = 0) {
    program.type(formula);
    program.select(2);
    if (dialog) program.driver.answerDialog(dialog, 1);
    program.menu(item);
    program.idle();
  }

  void animate() {
    make("y=x", kCurve);
    program.select(2, {0, 1});
    program.type("x+a");
    program.select(2, {0, 1, 1});
    program.menu(kStart);
  }

  void drag(GraphControl from, int dx, int dy) {
    PlaceGraphFrame(graph());
    const BoxRect box = GraphControlBox(from);
    const platform::Point start =
        gCurrentFileView->toDevice((box.left + box.right) / 2, (box.top + box.bottom) / 2);
    program.driver.drag(*gCurrentFileView->nativeWindow(),
                        {start, start + platform::Point{dx, dy}});
    program.driver.runUntilIdle();
  }

  void wait(int milliseconds) {
    now += milliseconds;
    program.idle();
  }

  void retype(AnimationSetting setting, std::string_view text) {
    program.select(3, {AxisCount(graph()) + int(setting)});
    program.type(text);
  }

  std::string settings() {
    using enum AnimationSetting;
    return TermText(AnimationTerm(graph(), Range)) + " ; " +
           TermText(AnimationTerm(graph(), Step)) + " ; " + TermText(AnimationTerm(graph(), Count));
  }

  std::string value() { return TermText(FindAnimationValueEquation(graph())).substr(0, 8); }

  // The tick count runs over during the tests.
  static inline std::uint32_t now = 0;
  ScopedSet<std::uint32_t> start{now, std::uint32_t(-100)};
  ScopedSet<std::uint32_t (*)()> clock{gTickSource, [] { return now; }};
  Program program;
};

TEST(Rotation, KeepsTheTableUprightUnlessFree) {
  GraphView view;
  view.plotArea = {0, 0, 200, 200};
  view.rotation = {{{1, 0, 0}, {0, 0, -1}, {0, 1, 0}}};
  RotateView(view, {0, 100}, {200, 100}, true);
  EXPECT_NEAR(view.rotation[0][0], std::cos(1), 1e-12);
  EXPECT_NEAR(view.rotation[0][1], -std::sin(1), 1e-12);

  // Dragging down shows the top, which then points out of the screen.
  RotateView(view, {100, 0}, {150, 80}, false);
  RotateView(view, {150, 80}, {20, 80}, false);
  EXPECT_EQ(view.rotation[0][2], 0);
  EXPECT_NEAR(view.rotation[2][2], -std::sin(0.4), 1e-12);
  RotateView(view, {20, 80}, {120, 80}, true);
  EXPECT_GT(std::abs(view.rotation[0][2]), 0.1);
}

TEST_F(Handling, AFastSurfaceSpinsUntilAPressAndASlowOneOnlyTurns) {
  make("z=x*y", kSurface, 4144);
  const ViewMatrix first = ViewMatrixOf(graph());
  drag(GraphControl::Picture, 3, 3);
  EXPECT_EQ(ViewMatrixOf(graph()), first);

  drag(GraphControl::Picture, 30, 0);
  const ViewMatrix released = ViewMatrixOf(graph());
  EXPECT_NE(released, first);
  wait(50);
  EXPECT_NE(ViewMatrixOf(graph()), released);
  program.key("Ctrl+z");
  wait(50);
  EXPECT_EQ(ViewMatrixOf(graph()), first);

  drag(GraphControl::Picture, 30, 0);
  drag(GraphControl::Picture, 0, 0);
  wait(50);
  EXPECT_EQ(ViewMatrixOf(graph()), released);
  drag(GraphControl::Orientation, 0, 0);
  EXPECT_EQ(ViewMatrixOf(graph()), first);

  SetGraphBit(graph(), GraphBit::DrawsFast, false);
  drag(GraphControl::Picture, 30, 0);
  wait(50);
  EXPECT_EQ(ViewMatrixOf(graph()), released);
}

TEST_F(Handling, ResizingStopsAtTheLeastPlotAreaWhereTheButtonsGo) {
  make("y=x", kCurve);
  const BoxRect first = PlaceGraphFrame(graph());
  drag(GraphControl::Size, -100, 40);
  EXPECT_NEAR(PlaceGraphFrame(graph()).width(), first.width() - 100, 2);
  EXPECT_NEAR(gGraphView.frame.height(), first.height() + 40, 2);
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
  for (int frame = 3; frame <= 11; ++frame) wait(170);
  EXPECT_EQ(value(), "a = 0.62");

  const TemporaryFolder folder;
  for (const int item :
       {MenuCommand::SaveAs, MenuCommand::CloseNotebook, MenuCommand::OpenNotebook}) {
    if (item != MenuCommand::CloseNotebook) program.driver.answerFile(folder / "a.vdn");
    program.menu(item);
  }
  wait(0);
  wait(340);
  wait(170);
  EXPECT_EQ(value(), "a = 1.25");
  EXPECT_EQ(program.takeMessages(), std::vector<int>{});
}

TEST_F(Handling, TheSettingsOfAnAnimationAgree) {
  using enum AnimationSetting;
  animate();
  retype(Count, "20");
  EXPECT_EQ(settings(), "a = 0 ... 2*\\B9 ; 1/10*\\B9 ; 20");
  retype(Step, "0");
  EXPECT_EQ(settings(), "a = 0 ... 2*\\B9 ; 0 ; ?");
  SetGraphButtonValue(graph(), GraphButton::Mode, kAnimateOneWay);
  retype(Count, "5.9");
  retype(Step, "2");
  EXPECT_EQ(settings(), "a = 0 ... 8 ; 2 ; 5.9");
  retype(Range, "5");
  EXPECT_EQ(settings(), "a = 5 ... ? ; 2 ; 5.9");
  retype(Range, "t");
  EXPECT_EQ(settings(), "t = ? ... ? ; 2 ; 5.9");
  EXPECT_EQ(value(), "t = 0");
}

TEST_F(Handling, BadSettingsDoNotStart) {
  program.menu(kStart);
  EXPECT_EQ(program.takeMessages(), std::vector{797});
  animate();
  retype(AnimationSetting::Step, "9");
  program.menu(kStart);
  EXPECT_EQ(program.takeMessages(), std::vector{793});
  program.select(3, {2, 1, 1});
  program.type("0");
  program.menu(kStart);
  EXPECT_EQ(program.takeMessages(), std::vector{792});
  EXPECT_FALSE(IsAnimationRunning(graph()));
}

TEST_F(Handling, StoppingRemovesOnlyTheValueOfTheVariable) {
  make("z=w^2", kComplex, 4145);
  const std::size_t statements = BodyStatements(graph()).size();
  program.select(2, {0, 1, 1});
  program.type("a");
  program.select(2, {0, 1, 1});
  program.menu(kStart);
  EXPECT_EQ(BodyStatements(graph()).size(), statements + 1);
  program.menu(kStop);
  EXPECT_EQ(BodyStatements(graph()).size(), statements);
  EXPECT_FALSE(FindAnimationValueEquation(graph()));
}

}  // namespace
