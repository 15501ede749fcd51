/*
 * Checks how a graph's ranges and frame turn into a projection, and how points, depths and shaded
 * cells come out of it. The fixture's show() takes the graph over, gives it a frame and sets up
 * the projection in the global gGraphView, which PixelOf and the later expectations read. Expected
 * pixels therefore hold for the graph shown last, and a changed button is followed by another
 * setup.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/terms/build.h"
#include "engine/terms/owned.h"
#include "graphs/graph_node.h"
#include "graphs/graph_view.h"
#include "graphs/making/graph_command.h"
#include "notebook/plot_settings.h"
#include "portable/runtime/error.h"
#include "portable/runtime/scoped.h"
#include "tests/driver/program.h"
#include "view/layout/metrics.h"

namespace {

Term Range(double low, double high) { return MakeRange(NewRealTerm(low), NewRealTerm(high)); }

// A point without a projection gives {-1, -1}: one too far outside the range, one that is not a
// number, or one behind the eye.
BoxPoint PixelOf(double x, double y, double z = 0) {
  PlotPoint point;
  SetPointFromWorld(x, y, z, point);
  return ProjectPointToScreen(point).value_or(BoxPoint{-1, -1});
}

// A port of one unit a point.
class GraphViewTest : public testing::Test {
 protected:
  void show(Term graph, int width, int height) {
    graph_.reset(graph);
    GraphFrame(graph) = {1, 1, width, height};
    SetUpGraphProjection(graph);
  }

  Program program_;
  oGraphPort port_{kPointScale};
  DrawScope scope_{port_};
  ScopedSet<BoxRect> origin_{gTermRect, {}};
  OwnedTerm graph_;
};

TEST_F(GraphViewTest, PointsLandInThePlotArea) {
  show(NewGraphTerm(Range(-3, 3), Range(-3, 3)), 352, 160);
  EXPECT_EQ(gGraphView.plotArea, (BoxRect{41, 11, 332, 135}));
  // x = 1 is 4/6 of the way from -3 to 3, so 41 + 291 * 4/6 = 235. Pixels count downward, so y = 2
  // gives 11 + 124/6, rounded to 32.
  EXPECT_EQ(PixelOf(1, 2), (BoxPoint{235, 32}));
  EXPECT_EQ(PixelOf(9.01, 0), (BoxPoint{-1, -1}));
  EXPECT_EQ(PixelOf(0, NAN), (BoxPoint{-1, -1}));

  show(NewGraph3DTerm(Range(-1, 1), Range(-1, 1), Range(-1, 1)), 208, 208);
  EXPECT_EQ(gGraphView.view, (BoxRect{21, 21, 188, 188}));
  EXPECT_EQ(PixelOf(1, 1, 1), (BoxPoint{192, 36}));
  EXPECT_EQ(PixelOf(-1, -1, -1), (BoxPoint{13, 177}));
  EXPECT_NEAR(PointDepth({.x = kFixedOne, .y = kFixedOne, .z = kFixedOne}), 1566, 1);

  SetGraphButtonValue(graph_, GraphButton::Perspective, 1);
  SetUpGraphProjection(graph_);
  EXPECT_EQ(PixelOf(0, -2, 0), (BoxPoint{-1, -1})) << "behind the eye";
}

TEST_F(GraphViewTest, AnEnlargedFrameStillHoldsTheUprightAxis) {
  show(NewGraph3DTerm(Range(-1, 1), Range(-1, 1), Range(-1, 1)), 600, 600);
  for (const double z : {-1, 1})
    EXPECT_TRUE(BoxRectContainsPoint(gGraphView.frame, PixelOf(-1, -1, z)));
}

TEST_F(GraphViewTest, TrueProportionsHoldForDescendingRanges) {
  // The view is 200 by 20 pixels for ranges of 10 by 1, so a unit takes 20 pixels either way. The
  // bound named low stays at the left even when it is 10.
  for (const auto& [low, high] : {std::pair(0, 10), {10, 0}}) {
    const Term graph = NewGraphTerm(Range(low, high), Range(0, 1));
    SetTrueProportions(graph, true);
    show(graph, 261, 236);
    EXPECT_EQ(gGraphView.view, (BoxRect{41, 101, 241, 121}));
    EXPECT_EQ(PixelOf(low, 1), (BoxPoint{41, 101}));
  }
}

TEST_F(GraphViewTest, WideMarginsLeaveAPlotArea) {
  const Term graph = NewGraphTerm(Range(0, 1), Range(0, 1));
  SetGraphButtonValue(graph, GraphButton::Cropping, 7);
  show(graph, 60, 40);
  EXPECT_EQ(gGraphView.plotArea.width(), kLeastPlotSide);
  EXPECT_EQ(gGraphView.plotArea.height(), kLeastPlotSide);
}

TEST_F(GraphViewTest, BadRangesAreNamed) {
  const auto errorOf = [&](Term range) {
    return oCatchError([&] { show(NewGraphTerm(range, Range(0, 1)), 352, 160); });
  };
  EXPECT_EQ(errorOf(NewOneTerm()), Message::BadRange);
  EXPECT_EQ(errorOf(Range(0, NAN)), Message::ValueNotFinite);
  // Both bounds are finite, but their distance of 2e308 overflows a double.
  EXPECT_EQ(errorOf(Range(-1e308, 1e308)), Message::ValueNotFinite);
  // Equal bounds raise the message and still leave a range, one unit to each side of 5, which the
  // next two lines read.
  EXPECT_EQ(errorOf(Range(5, 5)), Message::BoundsTooClose);
  EXPECT_NEAR(gGraphView.x.low, 4, 1e-9);
  EXPECT_NEAR(gGraphView.x.high(), 6, 1e-9);
}

TEST(ClampToInt, TruncatesAndLimits) {
  EXPECT_EQ(ClampToInt(-2.9, -5, 5), -2);
  // A ceiling of 32760 applies even where the caller allows more.
  EXPECT_EQ(ClampToInt(1e30, 0, 100000), 32760);
  EXPECT_EQ(ClampToInt(-9, -5, 5), -5);
  EXPECT_EQ(ClampToInt(3, 9, 1), 1);
}

TEST_F(GraphViewTest, CellsAreShadedByTheirSlope) {
  show(NewGraph3DTerm(Range(-1, 1), Range(-1, 1), Range(-1, 1)), 208, 208);
  // Starts from white, so a cell whose colour is left alone shows as white. The last case relies
  // on this: its corners lie on one line and span no surface.
  const auto shaded = [](Lighting lighting, std::array<EyePoint, 4> corners) {
    PortColor colour = kPortWhite;
    ShadeQuadColour(colour, lighting, corners);
    return colour;
  };
  const std::array<EyePoint, 4> facing{{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}}};
  const std::array<EyePoint, 4> turned{{{0, 0, 0}, {1, 0, 1}, {0, 1, 0}, {1, 1, 1}}};
  EXPECT_EQ(shaded(Lighting::Illuminated, facing), (PortColor{195, 195, 195}));
  EXPECT_EQ(shaded(Lighting::Illuminated, turned), (PortColor{163, 163, 163}));
  EXPECT_EQ(shaded(Lighting::July, turned), (PortColor{255, 143, 143}));
  EXPECT_EQ(shaded(Lighting::July, {{{0, 0, 0}, {1, 1, 1}, {2, 2, 2}, {3, 3, 3}}}), kPortWhite);
}

}  // namespace
