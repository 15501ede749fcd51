/*
 * Draws on small in-memory bitmaps and compares the resulting pixels, and checks the regions, font
 * measures and byte encodings that drawing relies on. Bitmaps are either compared whole with a
 * second one drawn by a simpler route, or reduced by InkOf to the box around whatever is not
 * white. The fixture repeats its tests for three values of the bitmap's third argument, while
 * coordinates and expected results stay the same for each.
 */
#include "platform/drawing/canvas.h"

#include <gtest/gtest.h>

#include "platform/drawing/bitmap.h"
#include "platform/drawing/font.h"
#include "platform/text_encoding.h"

namespace platform {
namespace {

constexpr Rgb kRed = MakeRgb(255, 0, 0);

// Grows an empty box by one-pixel squares, so right and bottom are exclusive: a lone mark at {2,
// 3} gives {2, 3, 3, 4}. An all-white bitmap gives the default Rect. This relies on united()
// ignoring an empty operand, otherwise each result would stretch to the origin.
Rect InkOf(const Bitmap& bitmap) {
  Rect ink;
  for (int y = 0; y < bitmap.size().height; ++y)
    for (int x = 0; x < bitmap.size().width; ++x)
      if (bitmap.pixel({x, y}) != kWhite) ink = ink.united(Rect::at({x, y}, {1, 1}));
  return ink;
}

class CanvasAtRatio : public ::testing::TestWithParam<int> {
 protected:
  // Must be declared before canvas, which is bound to this bitmap's own canvas when the fixture is
  // built.
  Bitmap bitmap{{60, 40}, Bitmap::Kind::Screen, GetParam()};
  Canvas& canvas = bitmap.canvas();
};
INSTANTIATE_TEST_SUITE_P(Screens, CanvasAtRatio, ::testing::Values(1, 2, 3));

TEST_P(CanvasAtRatio, WhatIsDrawnTwiceByXorOrInversionIsGone) {
  const Font font({"Times New Roman", 16});
  const std::vector<Point> path{{3, 3}, {50, 9}, {40, 35}, {8, 22}};
  const std::function<void()> drawings[] = {
      [&] { canvas.fillPolygon(path, {kRed}); },
      [&] {
        canvas.fillPolygon(path, {kRed, Pattern8{1, 2, 4, 8, 16, 32, 64, 128}});
      },
      [&] { canvas.polyline(path, kRed, PenStyle::Dashed); },
      [&] {
        canvas.fillEllipse({5, 5, 31, 20}, kRed);
      },
      [&] {
        canvas.frameRect({5, 5, 31, 20}, 2, kRed);
      },
      [&] {
        canvas.text(font, "fjord", {4, 20}, kRed, 150);
      },
  };
  canvas.text(font, "beneath", {2, 18}, kBlack);
  // One snapshot serves both modes and all the drawings, because each pair of draws has to lead
  // back to it.
  const Bitmap before = bitmap;
  for (const Rop rop : {Rop::Xor, Rop::Invert}) {
    canvas.setRop(rop);
    for (const auto& draw : drawings) {
      // The trace is the index in the array, which works only because draw is a reference to the
      // element and not a copy.
      SCOPED_TRACE(&draw - drawings);
      draw();
      // Without this check a drawing that paints nothing would pass the next one.
      EXPECT_FALSE(bitmap == before);
      draw();
      EXPECT_TRUE(bitmap == before);
    }
  }
}

TEST_P(CanvasAtRatio, APolylineRunsThroughThePixelsAtItsPoints) {
  Bitmap expected = bitmap;
  // Right and bottom of a rectangle are exclusive, so this frame's last column is 20 and its last
  // row 15, the very coordinates of the polyline's corners.
  expected.canvas().frameRect({4, 5, 21, 16}, 1, kRed);
  canvas.polyline({{{4, 5}, {20, 5}, {20, 15}, {4, 15}, {4, 5}}}, kRed);
  EXPECT_TRUE(bitmap == expected);
}

TEST_P(CanvasAtRatio, DrawingKeepsToClipAndLimitAndIsReported) {
  Rect touched;
  bitmap.setObserver([&](const Rect& area) { touched = touched.united(area); });
  canvas.setClip(Rect{10, 0, 50, 30});
  bitmap.limitDrawing(Region({0, 20, 30, 40}));
  canvas.fillRect({-100, -100, 100, 100}, kRed);
  // The clip's columns 10 to 50 and rows 0 to 30 meet the limit's columns 0 to 30 and rows 20 to
  // 40 in this rectangle.
  const Rect allowed{10, 20, 30, 30};
  EXPECT_EQ(InkOf(bitmap), allowed);
  // The reported area may be larger than what changed, but it has to cover all of it.
  EXPECT_EQ(touched.intersected(allowed), allowed);

  bitmap.limitDrawing(std::nullopt);
  canvas.fillRect({-100, -100, 100, 100}, kRed);
  // Lifting the limit leaves the clip in force, so the same fill now reaches the clip's full
  // extent.
  EXPECT_EQ(InkOf(bitmap), (Rect{10, 0, 50, 30}));
}

TEST_P(CanvasAtRatio, TextDrawnPieceByPieceIsTheWholeText) {
  const Font font({"Times New Roman", 24, false, true});
  Bitmap whole = bitmap;
  whole.canvas().text(font, "fjords fjords", {-3, 25}, kRed);
  // Makes sure the text really runs up to the right edge, so that cut glyphs are part of the
  // comparison.
  EXPECT_EQ(InkOf(whole).right, 60);

  Region pieces({0, 0, 30, 20});
  pieces.add({10, 20, 45, 40});
  for (int pass = 0; pass < 2; ++pass) {
    bitmap.limitDrawing(pieces);
    canvas.text(font, "fjords fjords", {-3, 25}, kRed);
    // The pieces lie within the bounds, so this turns them into their complement. The two passes
    // together reach each pixel exactly once, with glyphs cut along the borders between them.
    pieces.xorRect(bitmap.bounds());
  }
  EXPECT_TRUE(bitmap == whole);
}

TEST_P(CanvasAtRatio, PixelsSurviveScrollingAndResizing) {
  canvas.fillRect({2, 2, 4, 5}, kRed);
  bitmap.scroll(bitmap.bounds(), 0, -3);
  // Rows 2 to 4 move up to -1 to 1, and the one above the top edge is lost.
  EXPECT_EQ(InkOf(bitmap), (Rect{2, 0, 4, 2}));
  bitmap.resize({90, 10}, 2);
  canvas.fillRect({80, 3, 82, 4}, kRed);
  // The old mark is still there, and the box would be larger if the added columns were not white.
  EXPECT_EQ(InkOf(bitmap), (Rect{2, 0, 82, 4}));
}

TEST(Canvas, AnOutlineIsSmoothAndFilledWhereItOverlapsItself) {
  Bitmap bitmap({12, 12}, Bitmap::Kind::Screen, 1);
  // Two and a half pixels, so that the shape's left edge runs through the middle of column 2.
  const int near = 2 * kOutlineUnit + kOutlineUnit / 2;
  const int far = 9 * kOutlineUnit;
  std::vector<Point> twiceRound{{near, near}};
  // Each side takes three points, a curve whose control points sit on its ends and which is
  // therefore straight. The braces copy back() before insert can move the storage.
  for (int round = 0; round < 2; ++round)
    for (const Point corner : {Point{far, near}, {far, far}, {near, far}, {near, near}})
      twiceRound.insert(twiceRound.end(), {twiceRound.back(), corner, corner});
  bitmap.canvas().fillOutline(twiceRound, kBlack);
  // The middle is enclosed twice. A rule that alternates between inside and outside would leave it
  // white.
  EXPECT_EQ(bitmap.pixel({5, 5}), kBlack);

  bitmap.canvas().fillRect(bitmap.bounds(), kWhite);
  // The start and four sides of three points make 13, which is a single round.
  bitmap.canvas().fillOutline(std::span(twiceRound).first(13), kBlack);
  // Column 2 is covered from 2.5 to 3, half its width, hence a grey halfway to 255.
  EXPECT_NEAR(RedOf(bitmap.pixel({2, 5})), 128, 4);
}

TEST(Bitmap, AbsurdSizesAndUnwritablePathsAreRefused) {
  EXPECT_FALSE(Bitmap({-1, 5}).valid());
  EXPECT_FALSE(Bitmap({30000, 30000}).valid());
  // Doubling this width no longer fits in 32 bits, so the size has to be refused before it is
  // multiplied out.
  EXPECT_FALSE(Bitmap({INT32_MAX, 1}, Bitmap::Kind::Screen, 2).valid());
  // An empty bitmap is allowed, only negative or oversized ones are not.
  EXPECT_TRUE(Bitmap({0, 5}).valid());
  EXPECT_FALSE(Bitmap({2, 2}).savePng("/no/such/folder/a.png"));
}

TEST(Region, ItsBorderFollowsHolesAndInnerCorners) {
  Region region({0, 0, 20, 20});
  // Takes away the lower right quarter and leaves an L with arms 10 wide.
  region.xorRect({10, 10, 20, 20});
  Region expected = region;
  // The insides of the two arms, each 2 in from the edges. The square from 8 to 10 at the inner
  // corner stays, since it is within 2 of that corner diagonally.
  expected.subtract({2, 2, 18, 8});
  expected.subtract({2, 2, 8, 18});
  EXPECT_TRUE(region.border(2) == expected);
}

TEST(Font, TextIsDrawnWhereItWasMeasured) {
  for (const char* face : {"Times New Roman", "Arial", "Courier New", "Symbol"}) {
    SCOPED_TRACE(face);
    const Font font({face, 40, false, true});
    Bitmap bitmap({400, 70}, Bitmap::Kind::Screen, 1);
    bitmap.canvas().text(font, "Hamburg", {20, 50}, kBlack);
    const Rect ink = InkOf(bitmap);
    EXPECT_NEAR(ink.left, 20 + font.glyphBox('H').left, 1);
    // The last letter starts after the advance of the six before it, and its own box tells how far
    // its ink goes from there.
    EXPECT_NEAR(ink.right, 20 + font.width("Hambur") + font.glyphBox('g').right, 2);
  }
}

TEST(Font, EveryPrintableByteHasAGlyph) {
  for (const bool italic : {false, true}) {
    const Font book({"Times New Roman", 40, false, italic});
    const Font symbols({"Symbol", 40, false, italic});
    // An int, because a one-byte counter could never exceed UINT8_MAX and the loop would not end.
    for (int byte = '!'; byte <= UINT8_MAX; ++byte) {
      if (UnicodeOfSymbol(byte) != 0) {
        EXPECT_FALSE(symbols.glyphBox(byte).empty()) << "symbol " << byte;
      }
      if (IsLetterOrDigit(byte)) {
        EXPECT_FALSE(book.glyphBox(byte).empty()) << byte;
      }
    }
  }
}

TEST(TextEncoding, ProgramTextSurvivesUtf8) {
  std::string all;
  for (int byte = 1; byte <= UINT8_MAX; ++byte) all += char(byte);
  EXPECT_EQ(FromUtf8(ToUtf8(all)), all);
  EXPECT_EQ(ToUtf8("\x80\x93\xE9"), "€“é");
  // The letter and its combining accent join into one byte. What has no byte becomes a single
  // question mark, however many UTF-8 bytes it took, and so does the malformed last byte.
  EXPECT_EQ(FromUtf8("e\u0301 π \U000120AC \xFF"), "\xE9 ? ? ?");
  // The byte order mark vanishes. Superscript 2 and 3 have bytes of their own and keep them, but
  // next to a superscript 4, which has none, the whole run is written with a caret. The space
  // before 2/3 keeps the number from reading as 22/3.
  EXPECT_EQ(FromUtf8("\uFEFF10⁻⁵ x₁ y²³ 10²⁴ 2⅔ 2ˣ ﬁ ő ≠"),
            "10^-5 x_1 y\xB2\xB3 10^24 2 2/3 2^x fi o ?");
  EXPECT_EQ(UnicodeOfSymbol('-'), u'−');
  EXPECT_EQ(UnicodeOfSymbol(0xF1), u'⟩');
}

}  // namespace
}  // namespace platform
