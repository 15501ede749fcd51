#include "boxes/layout/layout.h"

#include <gtest/gtest.h>

#include "boxes/box_calls.h"
#include "boxes/document.h"
#include "boxes/layout/draw.h"
#include "code_of.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/ports/pixmap.h"

namespace {

constexpr int kScreenScale = 21;

ExprPtr LaidOut(const std::string& items) {
  ExprPtr row = Expr(items);
  oMeasurePort port(kScreenScale);
  RelayoutExpr(*row, port);
  return row;
}

std::unique_ptr<oPixMap> Canvas(const BoxRect& area) {
  return NewPixMap(area, kScreenScale, PixelKind::Bgr24);
}

// The box around all pixels that are not white.
BoxRect InkOf(const oPixMap& canvas) {
  std::optional<BoxRect> ink;
  for (int y = 0; y < canvas.height; ++y)
    for (int x = 0; x < canvas.width; ++x) {
      if (canvas.bitmap().pixel({x, y}) == kPortWhite.rgb()) continue;
      const BoxRect pixel{x, y, x + 1, y + 1};
      if (!ink) ink = pixel;
      UnionBoxRect(*ink, *ink, pixel);
    }
  return ink.value_or(BoxRect{});
}

const std::vector<eDxString::Line>& FirstLines(const ExprPtr& document) {
  return BoxAs<eDxString>(document->child(0))->lines;
}

}  // namespace

TEST(Layout, HeightsAndAxesFollowFromTheEm) {
  const struct {
    std::string items;
    int height, axis;
  } cases[] = {{"wx;", 16, 8},
               {"", 16, 8},
               {"X [wx;][][w2;].", 19, 11},
               {"X [wx;][w1;][w2;].", 25, 13},
               {"Q![w1;][wx;].", 37, 19},
               {"Q'[w1;][wx;].", 36, 18},
               {"Q%[w1;][wx;].", 20, 10},
               {"K1[Q![w1;][wx;].].", 38, 19},
               {"R [wx;][].", 19, 11},
               {"R [wx;][w3;].", 19, 11},
               {"R [Q![w1;][wx;].][].", 40, 22},
               {"M6[wx;].", 16, 8},
               {"M6[K1[wx;].].", 18, 10},
               {R"(Ib" [wx;].)", 36, 18},
               {"X.[wk;][" + kSymbolStyle + R"(w\E5;][f wk=1;][wn;].)", 49, 24},
               {R"(G""[wa;][wb;][wc;][wd;].)", 28, 14}};
  for (const auto& [items, height, axis] : cases) {
    const ExprPtr row = LaidOut(items);
    EXPECT_EQ(row->height(), height) << items;
    EXPECT_EQ(row->box.ascent, axis) << items;
  }
}

TEST(Layout, ParagraphsWrapAtBlanksAndFollowTheirWidth) {
  oMeasurePort port(kPointScale);
  ExprPtr four = NewTextDocument("word word word word");
  LayoutComment(four, port, 0);
  ExprPtr ten = NewTextDocument("word word word word word word word word word word");
  LayoutComment(ten, port, four->width());
  EXPECT_EQ(FirstLines(ten).size(), 3u);
  ForEachBox(*ten, [&](const eExpr& box) {
    EXPECT_TRUE(!box.isWord() || box.at.x + box.width() <= four->width());
  });
  LayoutComment(ten, port, 2 * four->width());
  EXPECT_EQ(FirstLines(ten).size(), 2u);
  LayoutComment(ten, port, 1);
  EXPECT_EQ(FirstLines(ten).size(), 10u);
}

TEST(Layout, TabsAndCentring) {
  oMeasurePort port(kScreenScale);
  ExprPtr text = Expr(R"(P"!(H !b!(wa;pTwb;pTwc;)(H! wmiddle;ps).)");
  LayoutComment(text, port, 160);
  EXPECT_EQ(text->child(0)->child(3)->at.x, 94);
  EXPECT_EQ(text->child(0)->child(5)->at.x, 141);
  const eExpr& middle = *text->child(1)->child(1);
  EXPECT_EQ(middle.at.x, (210 - middle.width()) / 2);
}

TEST(Layout, BracketsThatDoubleAtEveryLevelDoNotOverflow) {
  std::string items = "wx;";
  for (int i = 0; i < 50; ++i) items = "K1[Q![" + items + "][w1;].].";
  EXPECT_GT(LaidOut(items)->height(), 1'000'000);
}

TEST(Layout, RescalesToThePictureResolution) {
  const ScopedSet dpi(gBoxCalls.pictureDpi, [] { return 945; });
  const ExprPtr row = LaidOut("Q![w1;][wx;].");
  row->rescale();
  EXPECT_EQ(row->height(), 370);
  EXPECT_EQ(row->child(0)->shapes.at(0).box.top, 180);
  EXPECT_EQ(row->child(0)->child(1)->at.y, 210);
}

TEST(Hit, FindsThePlaceNearestToThePoint) {
  const ExprPtr row = LaidOut("wab;Q![w12;][wx;].X [wy;][][w2;].");
  eExpr &word = *row->child(0), &fraction = *row->child(1), &power = *row->child(2);
  const int middle = fraction.at.x + fraction.width() / 2;
  EXPECT_EQ(HitTestExpr(*row, -5, 0), CaretAt(*row, 0));
  EXPECT_EQ(HitTestExpr(*row, word.width() / 2, 20), CaretAt(*row, 1));
  EXPECT_EQ(HitTestExpr(*row, word.width() - 2, 20), CaretAt(*row, 2));
  EXPECT_EQ(HitTestExpr(*row, middle, 5), CaretAt(*fraction.child(0), 1));
  EXPECT_EQ(HitTestExpr(*row, middle + 3, 99), CaretAt(*fraction.child(1), 1));
  EXPECT_EQ(HitTestExpr(*row, row->width() - 3, 12).box, power.child(2));
  EXPECT_EQ(HitTestExpr(*row, row->width() - 3, 30).box, power.child(0)) << "not the empty script";
  EXPECT_EQ(HitTestExpr(*row, 999, 0), CaretAt(*row, 4));
  EXPECT_EQ(BoxAtPoint(*row, middle, 5), fraction.child(0)->child(0));
}

TEST(Drawing, EmptySlotsShowOnTheScreenOnly) {
  const ExprPtr row = LaidOut("Q![][].");
  const auto screen = Canvas(row->box), exported = Canvas(row->box);
  DrawExprAt(*row, *screen, false, 0, 0);
  const ScopedSet exporting(gDrawingForExport, true);
  DrawExprAt(*row, *exported, true, 0, 0);
  EXPECT_GT(InkOf(*screen).height(), 25);
  EXPECT_EQ(InkOf(*exported), (BoxRect{0, 18, row->width(), 19}));
}

TEST(Drawing, ShapesFillTheHeightOfTheirBoxAndStayInIt) {
  for (int number = 0; number <= static_cast<int>(Shape::Product); ++number)
    for (const auto& [em, height] : {std::pair{9, 9}, {16, 16}, {16, 90}, {64, 150}}) {
      const Shape shape{number};
      if (shape == Shape::FractionBar || shape == Shape::Ring) continue;
      const BoxRect box{10, 10, 10 + ShapeWidth(shape, height, em), 10 + height};
      const auto canvas = Canvas({0, 0, box.right + 10, box.bottom + 10});
      DrawShape(*canvas, shape, box, em, kPortBlack);
      const BoxRect ink = InkOf(*canvas);
      const int slack = RuleThickness(em);
      SCOPED_TRACE(testing::Message() << "shape " << number << ", " << height << " high");
      EXPECT_NEAR(ink.top, box.top, slack);
      EXPECT_NEAR(ink.bottom, box.bottom, slack);
      EXPECT_GE(ink.left, box.left - slack);
      EXPECT_LE(ink.right, box.right + slack);
    }
}
