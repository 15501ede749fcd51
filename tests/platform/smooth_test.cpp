/*
 * Draws antialiased lines, cells and filled shapes and checks them by the amount of ink they
 * leave. The fixture's inkIn adds up partial coverage, so a sum can be compared with the area that
 * geometry predicts, wherever the edges fall between pixels.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "platform/drawing/bitmap.h"
#include "platform/drawing/canvas.h"

namespace platform {
namespace {

class SmoothDrawing : public ::testing::Test {
 protected:
  // In pixels of full black.
  double inkIn(const Rect& area) const {
    // Green alone stands for the darkness: white adds 0, black 1 and a half-covered pixel about
    // 0.5.
    double ink = 0;
    for (int y = area.top; y < area.bottom; ++y)
      for (int x = area.left; x < area.right; ++x) ink += 1 - GreenOf(bitmap.pixel({x, y})) / 255.0;
    return ink;
  }
  void clear() { canvas.fillRect(bitmap.bounds(), kWhite); }

  Bitmap bitmap{{100, 60}, Bitmap::Kind::Screen, 1};
  Canvas& canvas = bitmap.canvas();
};

TEST_F(SmoothDrawing, ALineHasItsTrueWidthHoweverItIsCutUp) {
  std::vector<FinePoint> line;
  for (double x = 0; x <= 100; x += 1.25) line.push_back({x, 5.3 + x / 2});
  // Between columns 10 and 90 the line falls by 40, as its slope is one half. Ink divided by this
  // length is the width, and the line's ends stay out of the count.
  const double length = Length({80, 40});
  for (const double width : {0.4, 1.0, 2.5}) {
    clear();
    canvas.strokeSmooth(line, {kBlack, width});
    EXPECT_NEAR(inkIn({10, 0, 90, 60}) / length, width, 0.06);
    clear();
    // Each segment is a call of its own. Joints painted twice or left open would change the sum.
    for (size_t i = 1; i < line.size(); ++i)
      canvas.strokeSmooth({&line[i - 1], 2}, {.width = width, .continued = true});
    EXPECT_NEAR(inkIn({10, 0, 90, 60}) / length, width, 0.06);
  }
}

TEST_F(SmoothDrawing, DashesGoOnFromOneLineToTheNext) {
  Stroke pen{.width = 1, .dash = 4, .gap = 6};
  canvas.strokeSmooth({{{0, 10.5}, {27, 10.5}}}, pen);
  // With a period of 10, 27 is 7 into the third dash and gap. The second line therefore starts in
  // the gap and its first dash begins at 30.
  pen.travelled = 27;
  canvas.strokeSmooth({{{27, 10.5}, {100, 10.5}}}, pen);
  for (int x = 0; x < 100; x += 10) {
    EXPECT_EQ(bitmap.pixel({x + 2, 10}), kBlack) << x;
    EXPECT_EQ(bitmap.pixel({x + 7, 10}), kWhite) << x;
  }
}

TEST_F(SmoothDrawing, CellsLeaveNoSeamAndShareTheirMesh) {
  const auto drawPair = [&](Rgb fill, double mesh) {
    canvas.fillCell({{{2, 2}, {40.3, 2}, {55.6, 58}, {2, 58}}}, fill, {kBlack, mesh});
    canvas.fillCell({{{40.3, 2}, {98, 2}, {98, 58}, {55.6, 58}}}, fill, {kBlack, mesh});
  };
  drawPair(kBlack, 0);
  // Exact, since each pixel must be fully black, also along the slanted common edge. Blending two
  // half coverages one after the other would reach only three quarters.
  EXPECT_EQ(inkIn({10, 10, 90, 50}), 80 * 40);
  drawPair(kWhite, 0.5);
  // The common edge moves 15.3 sideways over 56 rows, so this is its length within 40 rows. Both
  // cells draw it, yet it has to measure one mesh width of 0.5.
  EXPECT_NEAR(inkIn({10, 10, 90, 50}) / Length({15.3 * 40 / 56, 40}), 0.5, 0.05);
}

TEST_F(SmoothDrawing, AShapeOfManyCornersIsFilledByItsRule) {
  constexpr int kCorners = 3000;
  constexpr double kRadius = 20.3;
  for (const int turns : {1, 2}) {
    std::vector<FinePoint> circle;
    for (int i = 0; i < kCorners; ++i) {
      const double angle = 2 * M_PI * turns * i / kCorners;
      // The centre lies on column 95, so the area measured below holds the left half of the disc.
      // The right half runs off the bitmap.
      circle.push_back({95 + kRadius * std::cos(angle), 30 + kRadius * std::sin(angle)});
    }
    for (const FillRule rule : {FillRule::NonZero, FillRule::EvenOdd}) {
      clear();
      canvas.fillSmooth(circle, kBlack, rule);
      // The second turn retraces the first and encloses everything twice, which the even-odd rule
      // counts as outside.
      const bool isHollow = turns == 2 && rule == FillRule::EvenOdd;
      EXPECT_NEAR(inkIn({0, 0, 95, 60}), isHollow ? 0 : M_PI * kRadius * kRadius / 2, 2);
    }
  }
}

TEST_F(SmoothDrawing, NothingIsDrawnOutsideTheClipOrFromPointsThatAreNoNumbers) {
  canvas.strokeSmooth({{{5, 5}, {std::nan(""), 5}}}, {kBlack, 1});
  // The coordinate is finite but enormous, and the whole cell is dropped instead of being cut to
  // the bitmap.
  canvas.fillCell({{{0, 0}, {1e300, 0}, {9, 9}, {0, 9}}}, kBlack, {});
  EXPECT_EQ(inkIn(bitmap.bounds()), 0);
  canvas.setClip(Rect{20, 20, 30, 30});
  canvas.strokeSmooth({{{-500, 25}, {500, 25}}}, {kBlack, 40});
  canvas.fillCell({{{-50, -50}, {500, -50}, {500, 500}, {-50, 500}}}, kBlack, {});
  // The line covers rows 5 to 45 and so fills the clip of 10 by 10. The cell on top of it can add
  // nothing more.
  EXPECT_EQ(inkIn(bitmap.bounds()), 100);
}

}  // namespace
}  // namespace platform
