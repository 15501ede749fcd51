/*
 * Checks the drawing, font, pixmap, cache and picture code down to single pixels. Many cases draw
 * on a small pixmap made by Paper, turn it with Dots into rows of '#' and '.', and compare these
 * with a literal picture. Drawing calls take port coordinates, whereas rows and pixels count from
 * the corner of the box, so in a box that starts at 100,100 that point is row 0, column 0. Caches
 * are tested by counting how often a drawing is asked for, recorded pictures by playing them back
 * beside a direct drawing.
 */
#include <gmock/gmock.h>

#include "portable/runtime/error.h"
#include "portable/ui/ports/color_table.h"
#include "portable/ui/ports/output_port.h"
#include "portable/ui/ports/pix_cache.h"
#include "portable/ui/ports/region.h"

namespace {

using testing::ElementsAre;

constexpr int kScreen = 21;
constexpr PortColor kRed{255, 0, 0};

std::unique_ptr<oPixMap> Paper(const BoxRect& box = {0, 0, 64, 48}) {
  return NewPixMap(box, kScreen, PixelKind::Bgr24);
}

// One line of '#' and '.' for each row.
std::vector<std::string> Dots(const oPixMap& pixMap) {
  // Whatever is not pure white counts as ink, so red and black look alike; where the colour
  // matters, tests read hexRows or pixel.
  std::vector<std::string> rows(pixMap.height);
  for (int y = 0; y < pixMap.height; ++y)
    for (int x = 0; x < pixMap.width; ++x)
      rows[y] += pixMap.bitmap().pixel({x, y}) == platform::kWhite ? '.' : '#';
  return rows;
}

void Line(oGraphPort& port, BoxPoint from, BoxPoint to, int width, Dash dash = Dash::Solid) {
  port.beginLine(width, kPortBlack, dash);
  port.moveTo(from.x, from.y);
  port.lineTo(to.x, to.y);
  port.endLine();
}

TEST(NativePort, AnIntegralSignLeansRightAndItsRingHasTheArrowWhereAsked) {
  const auto sign = [](int flags) {
    const auto paper = Paper({0, 0, 80, 120});
    paper->drawIntegralSigns({20, 10, 60, 110}, 40, 1, flags, 8);
    return Dots(*paper);
  };
  const auto plain = sign(0);
  // Indexed as [row][column]: the upper end has its ink right of the centre column 40 and the
  // lower end left of it, with the mirrored places blank.
  EXPECT_EQ(std::string({plain[14][56], plain[60][40], plain[106][24]}), "###");
  EXPECT_EQ(std::string({plain[14][24], plain[60][20], plain[106][56]}), "...");
  EXPECT_EQ(sign(IntegralFlags::kRing)[60].find('#'), 20u);
  // The flags do not simply add up: kArrow alone puts ink left of column 18, while kArrow with
  // kRing puts it beyond column 62.
  const auto left = sign(IntegralFlags::kArrow);
  const auto right = sign(IntegralFlags::kArrow | IntegralFlags::kRing);
  EXPECT_LT(left[60].find('#'), 18u);
  EXPECT_LT(left[60].rfind('#'), 62u);
  EXPECT_GT(right[60].rfind('#'), 62u);
}

TEST(NativePort, EachCornerOfABraceIsThickOppositeItsTip) {
  // Entry corner - 1 is the point that must be inked in the horizontal form; the vertical form is
  // checked with x and y exchanged.
  const BoxPoint kThickEnds[] = {{38, 36}, {1, 36}, {1, 3}, {38, 3}};
  for (int corner = 1; corner <= 4; ++corner)
    for (const bool horizontal : {true, false}) {
      const auto paper = Paper({0, 0, 40, 40});
      paper->drawBrace({0, 0, 40, 40}, 8, corner, horizontal);
      const auto dots = Dots(*paper);
      // Taken by reference, so that the address tells whether this is the expected end. The other
      // three must be blank.
      for (const BoxPoint& end : kThickEnds)
        EXPECT_EQ((horizontal ? dots[end.y][end.x] : dots[end.x][end.y]) == '#',
                  &end == &kThickEnds[corner - 1])
            << corner << horizontal << end.x << ',' << end.y;
    }
}

TEST(NativePort, LinesIncludeBothEndsAndGrowDownAndRight) {
  const auto paper = Paper({100, 100, 116, 106});
  Line(*paper, {100, 100}, {110, 100}, 1);
  Line(*paper, {113, 103}, {113, 101}, 2);
  Line(*paper, {100, 105}, {115, 105}, 1, Dash::Dotted);
  // Both ends belong to a line, so 100 to 110 gives 11 pixels. Width 2 adds a pixel to the right
  // and one below: the upright from 103 to 101 covers rows 1 to 4, columns 13 and 14. Dots are
  // three pixels on and five off.
  EXPECT_THAT(Dots(*paper), ElementsAre("###########.....",  //
                                        ".............##.",  //
                                        ".............##.",  //
                                        ".............##.",  //
                                        ".............##.",  //
                                        "###.....###....."));

  const auto forth = Paper();
  const auto back = Paper();
  Line(*forth, {20, 5}, {2, 30}, 3);
  Line(*back, {2, 30}, {20, 5}, 3);
  EXPECT_EQ(Dots(*forth), Dots(*back));
  // A point near the middle of the line, without which two blank papers would pass as equal.
  EXPECT_EQ(Dots(*forth)[18][12], '#');
}

TEST(NativePort, TheTestGridHasTicksAtBothEdgesEvery25Units) {
  const auto paper = Paper({0, 10, 200, 60});
  paper->drawTestGrid();
  const std::vector<std::string> rows = Dots(*paper);
  // Ticks follow port coordinates, not the top of the paper: as the box starts at 10, units 25 and
  // 50 fall in rows 15 and 40.
  for (int y = 10; y < 60; ++y)
    EXPECT_EQ(rows[y - 10].starts_with("#####") && rows[y - 10].ends_with("#####"), y % 25 == 0);
}

TEST(NativePort, APenAndARegionAreMovedWithoutDrawing) {
  const auto paper = Paper({0, 0, 6, 2});
  paper->beginLineSimple(1);
  paper->moveTo(0, 0);
  paper->moveBy(3, 0);
  paper->lineBy(1, 0);
  paper->endLine();
  const BoxRect box{0, 0, 2, 1};
  oRegion region = NewRegion(&box);
  // A duplicate shares the region itself, so moving the original by 1,1 moves it too, and the
  // inverted pixels are columns 1 and 2 of row 1.
  const oRegion shared = DuplicateRegion(region);
  OffsetRegion(region, 1, 1);
  paper->invertRegion(&shared);
  EXPECT_THAT(Dots(*paper), ElementsAre("...##.", ".##..."));
  EXPECT_TRUE(RegionsEqual(region, shared));
  // Equality means identity: two regions made from the same box are not equal.
  EXPECT_FALSE(RegionsEqual(NewRegion(&box), NewRegion(&box)));
}

TEST(NativePort, ShapesKeepToTheClipWhichAScopeGivesBack) {
  const auto paper = Paper({0, 0, 6, 3});
  {
    const ScopedClip clip(*paper, {1, 1, 3, 2});
    paper->fillRect(paper->bounds, kRed);
  }
  paper->fillRect({5, 0, 9, 9}, kRed);
  EXPECT_THAT(Dots(*paper), ElementsAre(".....#", ".##..#", ".....#"));

  // A clip larger than the paper is cut down to it, with one unit to spare on the right and below:
  // 6 by 3 gives 7 and 4.
  const BoxRect huge{-9, -9, 99, 99};
  paper->setClip(&huge);
  EXPECT_EQ(paper->clip, (BoxRect{0, 0, 7, 4}));
}

TEST(NativePort, FeedbackDrawnTwiceLeavesNoTrace) {
  oPixMap paper({10, 10, 90, 60}, kScreen, PixelKind::Screen);
  paper.drawString("beneath", kDefaultFont, 12, 30);
  const BoxRect box{15, 15, 50, 40};
  oRegion region = NewRegion(&box);
  RegionXorRect(region, {30, 30, 70, 50});
  const std::function<void()> feedback[] = {
      [&] { paper.invertBox(box); },
      [&] { paper.xorFrameBox(box, 2); },
      [&] {
        paper.invertPolyline({{{15, 15}, {60, 20}, {20, 50}}});
      },
      [&] { paper.invertRegion(&region); },
      [&] { paper.xorFrameRegion(&region, 1); },
      [&] { paper.drawStringColored("over", kDefaultFont, 14, 12, kRed, DrawMode::Xor); },
  };
  const platform::Bitmap before = paper.bitmap();
  for (const auto& draw : feedback) {
    draw();
    // The drawing must first change something, or one that does nothing would pass the check after
    // the second call. The pointer difference is the index of the drawing.
    EXPECT_FALSE(paper.bitmap() == before) << &draw - feedback;
    draw();
    EXPECT_TRUE(paper.bitmap() == before) << &draw - feedback;
  }
  // Inverting blank paper of the screen kind gives the system's highlight colour. Port row 59 is
  // pixel row 49.
  paper.invertBox({10, 58, 12, 60});
  EXPECT_EQ(paper.bitmap().pixel({0, 49}), oSystemColor(SysColor::Highlight).rgb());
}

TEST(NativePort, TextTurnsAboutTheStartOfItsBaseline) {
  const auto inkOf = [](int angle) {
    const auto paper = Paper({0, 0, 100, 100});
    paper->drawStringRotated("HHH", kDefaultFont, 50, 50, kRed, DrawMode::Normal, angle);
    // Gathers the box round the ink, measured from the start of the text at 50,50, so that
    // RotateBox can turn the unturned box about the origin for comparison.
    platform::Rect ink;
    for (int y = 0; y < paper->height; ++y)
      for (int x = 0; x < paper->width; ++x)
        if (paper->bitmap().pixel({x, y}) != platform::kWhite)
          ink = ink.united(platform::Rect::at({x - 50, y - 50}, {1, 1}));
    return ToBoxRect(ink);
  };
  ASSERT_GT(inkOf(0).width(), 2 * inkOf(0).height());
  for (const int angle : {kQuarterTurn, -kQuarterTurn, kHalfTurn}) {
    BoxRect expected = inkOf(0);
    RotateBox(angle, expected);
    const BoxRect ink = inkOf(angle);
    for (const auto edge : {&BoxRect::left, &BoxRect::top, &BoxRect::right, &BoxRect::bottom})
      EXPECT_NEAR(ink.*edge, expected.*edge, 1) << angle;
  }
}

TEST(PortColor, ConvertsToAndFromStoredValues) {
  PortColor color;
  SetPortColorRGB(color, 0xFF8000);
  EXPECT_EQ(color, (PortColor{255, 128, 0}));
  SetPortColorRGB(color, kNoColorValue);
  EXPECT_EQ(PortColorToRGB(color), kNoColorValue);
  // In bits 0x25 is 001 001 01. One of seven steps gives 36 for red and green; the two bits of
  // blue give 73, which is two of seven steps and not a third of 255.
  EXPECT_EQ(Color332ToRGB(0x25), (PortColor{36, 36, 73}));
  // An int, because a byte would wrap from 255 to 0 and the loop would never end.
  for (int index = 0; index <= UINT8_MAX; ++index)
    EXPECT_EQ(RGBToColor332(Color332ToRGB(index)), index);
}

TEST(Palette, OnlyFreeEntriesGetTheProgramsColours) {
  ColorPalette system{};
  // A colour already set by the system must stay; entries left untouched count as free and may
  // take the program's colours.
  system[100] = kRed;
  const ColorPalette palette = CreateProgramPalette(system);
  EXPECT_EQ(palette[100], kRed);
  EXPECT_THAT(palette, testing::Contains(PortColor{51, 102, 255}));
  EXPECT_EQ(palette[250], kPortBlack);
}

TEST(Fonts, NamesFallBackOnTheFamilyTheyAreLike) {
  const auto found = [](const char* face) { return GetFontSpec(FindFontForSpec({face})).face; };
  EXPECT_EQ(found("Tms Rmn"), "Times New Roman");
  EXPECT_EQ(found("Fixedsys"), "Courier New");
  EXPECT_EQ(found("No Such Face"), GetFontSpec(kDefaultFont).face);
  EXPECT_EQ(GetFontSpec(FontIndexForStyleLetter('s')).face, "Symbol");
  EXPECT_EQ(FontKindOfName("Glyfon"), TextKind::Symbol);
  EXPECT_EQ(GetFontFaceName(NameOrderOfFace("Arial")), "Arial");
  EXPECT_EQ(GetFontSpec(FindFontForSpec({"Arial", 1})).size, 4);
}

TEST(Fonts, AnIndexOutlivesItsDeviceFont) {
  const FontId font = FontIndexForStyleLetter('t');
  const FontMetrics m = FontMetricsForSize(font, kScreen);
  EXPECT_THAT((std::array{m.height, m.ascent, m.descent, m.lineHeight}),
              ElementsAre(18, 13, 5, 20));
  EXPECT_EQ(EnsureFontForScale(font, kScreen).request().pixelHeight, 16);

  const int width = ScreenMeasurePort().stringWidth("integrate", font);
  // The index must measure the same after 370 other scales have been asked for, whatever became of
  // the device font first made for the screen.
  for (int scale = 30; scale < 400; ++scale) EnsureFontForScale(font, scale);
  EXPECT_EQ(ScreenMeasurePort().stringWidth("integrate", font), width);
  // At 16 times the scale the width grows by 15.75, not 16, since the screen font was rounded up
  // to 16 pixels: the finer one has 16 * 15.75 = 252.
  EXPECT_NEAR(oMeasurePort(kScreen * 16).stringWidth("integrate", font), width * 15.75, 12);
}

TEST(Fonts, ACaretIsFoundWhereItIsDrawn) {
  for (const bool italic : {false, true}) {
    const FontId font = FindFontForSpec({.face = "Times New Roman", .italic = italic});
    for (int k = 0; k <= 9; ++k)
      EXPECT_EQ(CaretIndexAtX("integrate", font, TextWidthToPosition("integrate", font, k)), k);
    EXPECT_EQ(CaretIndexAtX("integrate", font, 999), 9);
  }
}

TEST(Fonts, TheBoxOfATextHoldsItsInk) {
  const FontId italic = FindFontForSpec({"Times New Roman", 24, false, true});
  const oMeasurePort& port = ScreenMeasurePort();
  // Ink may leave the space a letter advances by: the slanted f begins left of its origin, ends
  // right of its width and goes below descent, the line on which x stands.
  const BoxRect f = port.stringBox("f", italic);
  EXPECT_LT(f.left, 0);
  EXPECT_GT(f.right, port.stringWidth("f", italic));
  EXPECT_GT(f.bottom, f.descent);
  const BoxRect x = port.stringBox("x", italic);
  EXPECT_EQ(x.bottom, x.descent);
  EXPECT_EQ(x.descent - x.ascent, 8);

  const BoxRect extent = TextExtentBox("x", italic, kScreen);
  EXPECT_EQ(extent.right, port.stringWidth("x", italic));
  EXPECT_GT(extent.bottom - extent.descent, x.bottom - x.descent);
}

TEST(Fonts, TheLastLetterDecidesOnTheOverhang) {
  const auto metrics = [](const char* text, bool italic) {
    return ScreenMeasurePort().stringMetrics(
        text, FindFontForSpec({"Times New Roman", 48, false, italic}));
  };
  EXPECT_GT(metrics("LT", false).overhang, 0);
  EXPECT_LT(metrics("TL", false).overhang, 0);
  EXPECT_EQ(metrics("LT", false).italicOverhang, 0);
  EXPECT_GT(metrics("LT", true).italicOverhang, metrics("LT", false).overhang);
}

TEST(WrappedText, BreaksAtBlanksAndLineEndsOrElseInsideAWord) {
  struct Recorder : oGraphPort {
    void drawStringColored(std::string_view text, FontId, int, int, const PortColor&,
                           DrawMode) override {
      lines.emplace_back(text);
    }
    std::vector<std::string> lines;
  };
  const auto wrapped = [](const std::string& text, int columns) {
    Recorder port;
    const FontId fixed = FontIndexForStyleLetter('c');
    // The box is as wide as the given number of fixed-width letters plus one pixel. Its height of
    // 0 does not hold any lines back.
    DrawWrappedText(port, text, fixed,
                    {0, 0, port.stringWidth(std::string(columns, 'x'), fixed) + 1, 0});
    return port.lines;
  };
  // Of the two blanks at the break, one stays at the end of the line and the other is used up.
  EXPECT_THAT(wrapped("alpha  gamma mu", 9), ElementsAre("alpha ", "gamma mu"));
  EXPECT_THAT(wrapped("a\r\nb\n\nc", 9), ElementsAre("a", "b", "", "c"));
  EXPECT_THAT(wrapped(std::string(40, 'x'), 20),
              ElementsAre(std::string(20, 'x'), std::string(20, 'x')));
  // No letter fits into a box one pixel wide; the output then stops at 100 lines instead of
  // running on.
  EXPECT_EQ(wrapped("wide", 0).size(), 100u);
}

TEST(PixMap, BecomesOneBitTextAndBack) {
  oPixMap image({0, 0, 16, 2}, kScreen, PixelKind::Mono);
  image.fillRect({0, 0, 16, 1}, kPortBlack);
  image.fillRect({1, 1, 2, 2}, kPortBlack);
  // A character is 32 plus six pixels, the leftmost in the lowest bit, and each row starts a new
  // character. Sixteen black pixels give 63, 63 and 15; pixel 1 alone gives 2, 0 and 0. In hexRows
  // the leftmost pixel is the highest bit instead.
  EXPECT_EQ(image.toMonochromeBits(), "__/\"  ");
  EXPECT_THAT(image.hexRows(), ElementsAre("FFFF", "4000"));

  const auto copy = Paper({0, 0, 16, 2});
  copy->fromMonochromeBits(image.toMonochromeBits());
  EXPECT_EQ(Dots(*copy), Dots(image));
  // The character is 35, or 32 + 3, hence two black pixels. A text that ends early leaves the rest
  // white, even where there was ink.
  copy->fromMonochromeBits("#");
  EXPECT_THAT(Dots(*copy), ElementsAre("##..............", "................"));
}

TEST(PixMap, IsTurnedMaskedAndCopied) {
  const auto corner = Paper({5, 5, 8, 7});
  corner->fillRect({5, 5, 7, 6}, kRed);
  // The turn goes anticlockwise: the top row becomes the left column, read from the bottom up, and
  // 3 by 2 becomes 2 by 3.
  EXPECT_THAT(Dots(*RotatePixMap(*corner, kQuarterTurn)), ElementsAre("..", "#.", "#."));

  const auto paper = Paper({0, 0, 5, 2});
  // The white pixels of the image are painted red and its inked ones leave the paper bare, so it
  // appears as its negative.
  paper->drawMaskedPixMap(1, 0, *corner, kPortWhite, kRed);
  EXPECT_THAT(Dots(*paper), ElementsAre("...#.", ".###."));
  // This copies from paper into corner: columns 2 to 4 of the one fill the three columns of the
  // other.
  paper->copyPort(2, 0, *corner);
  EXPECT_THAT(Dots(*corner), ElementsAre(".#.", "##."));

  const auto twin = Paper({0, 0, 3, 2});
  twin->writePixels(corner->readPixels());
  EXPECT_THAT(twin->hexRows(), ElementsAre("FFFFFFFF0000FFFFFF", "FF0000FF0000FFFFFF"));
  EXPECT_TRUE(twin->allocateScreenBitmap());
  EXPECT_THAT(Dots(*twin), ElementsAre("...", "..."));
  // A box counts as visible when it fits wholly: two columns from column 1 do, from column 2 they
  // do not.
  EXPECT_TRUE(twin->isBoxVisible(1, 0, {2, 2}));
  EXPECT_FALSE(twin->isBoxVisible(2, 0, {2, 2}));
}

TEST(PixMap, ATwoColourImageTakesTheColoursAskedFor) {
  // The last id below the colour bitmaps. Its black comes out in the first colour given and its
  // blank part in the second, each stretched from one pixel to two. The id before it is not
  // registered here and must leave the paper as it is.
  constexpr int kId = kFirstColorBitmapId - 1;
  RegisterResourceImage(kId, {{2, 1}, [](oGraphPort& p) { p.fillRect({0, 0, 1, 1}, kPortBlack); }});
  const auto paper = Paper({0, 0, 4, 1});
  paper->drawResourceImage(kId, paper->bounds, kRed, kPortBlack);
  paper->drawResourceImageDefault(kId - 1, paper->bounds);
  EXPECT_THAT(paper->hexRows(), ElementsAre("FF0000FF0000000000000000"));
}

TEST(PixMap, TooLargeIsAnErrorOrNothing) {
  // The width, 2^32 - 1, does not fit an int. NewPixMap raises an error for it, while
  // TryNewScreenPixMap answers a size it refuses with an empty result.
  EXPECT_EQ(oCatchError([] {
              Paper({INT32_MIN, 0, INT32_MAX, 70000});
            }),
            Message::AllocationTooLarge);
  EXPECT_FALSE(TryNewScreenPixMap({0, 0, 4096, 1}));
  EXPECT_TRUE(TryNewScreenPixMap({0, 0, 4095, 1}));
}

TEST(PixCache, DrawsAnewOnlyWhatItDoesNotHold) {
  PixCacheClearAll();
  const int key = 0;
  int drawings = 0;
  // An object 4 high, with a mark in its last row, seen through a window 2 high.
  const auto show = [&](int windowTop, int objectLeft, bool fails = false) {
    const auto window = Paper({0, windowTop, 3, windowTop + 2});
    CachedDrawing drawing = BeginCachedDrawing(&key, *window, {objectLeft, 0, objectLeft + 1, 4},
                                               window->bounds, {objectLeft, 0}, PixelKind::Screen);
    if (drawing) {
      ++drawings;
      if (fails) oRaiseError(Message::UserBreak);
      drawing.port->fillRect({objectLeft, 3, objectLeft + 1, 4}, kRed);
    }
    EndCachedDrawing(drawing);
    return Dots(*window);
  };
  // The first drawing covers just the visible rows 0 and 1. Rows 2 and 3 need a second, which
  // fails; an unfinished piece must not be held, so the next call draws a third time. Moving the
  // object sideways shows the same piece again without drawing.
  EXPECT_THAT(show(0, 0), ElementsAre("...", "..."));
  EXPECT_THROW(show(2, 0, true), oError);
  EXPECT_THAT(show(2, 0), ElementsAre("...", "#.."));
  EXPECT_EQ(drawings, 3);
  EXPECT_THAT(show(2, 2), ElementsAre("...", "..#"));
  EXPECT_EQ(drawings, 3);
  ClearPixCacheEntry(&key);
  show(2, 2);
  EXPECT_EQ(drawings, 4);
}

TEST(PixCache, KeepsWhatIsInUseWithinItsBudget) {
  PixCacheClearAll();
  // The values are equal on purpose of the check: entries are told apart by the address of the
  // key, not by what it holds.
  const std::array<int64_t, 40> keys{};
  for (const int64_t& key : keys) {
    PixCacheStore(&key, NewPixMap({0, 0, 1000, 1000}, kScreen, PixelKind::Mono));
    // Looking up the first entry each time keeps it in recent use, so that the second, never
    // looked up, is gone by the end.
    EXPECT_TRUE(PixCacheLookup(&keys.front()));
    EXPECT_LE(PixCacheBytes(), kPixCacheBudget);
  }
  EXPECT_FALSE(PixCacheLookup(&keys[1]));
  EXPECT_TRUE(PixCacheTake(&keys.back()));
  EXPECT_FALSE(PixCacheLookup(&keys.back()));
}

TEST(PicturePort, TellsItsSizeAndPlaysBackLikeTheScreen) {
  const auto fine = NewPictPort({0, 0, 300, 150}, 0, 100, 300);
  fine->escape(std::string(24, 'x'));
  const MetafilePicture picture = fine->closePicture();
  // 300 units at 300 to the inch make one inch: 2540 hundredths of a millimetre, or 96 pixels, and
  // half as much in height.
  EXPECT_EQ(picture.extent, (platform::Size{2540, 1270}));
  EXPECT_EQ(FindPictureHeader(picture.metafile)->viewport, (platform::Size{96, 48}));
  EXPECT_EQ(fine->bounds.descent, 50);

  const auto draw = [](oGraphPort& port) {
    port.drawString("x = 1", FontIndexForStyleLetter('t'), 14, 25);
    Line(port, {12, 50}, {60, 30}, 2, Dash::Dashed);
    port.frameRect({11, 11, 70, 55}, 1, kRed);
  };
  const BoxRect box{10, 10, 74, 58};
  const auto direct = Paper(box);
  const auto played = Paper(box);
  const auto recorded = NewPictPort(box, 0, 0, 0);
  draw(*direct);
  draw(*recorded);
  recorded->closePicture().metafile.play(*played->canvas(), played->bitmap().bounds());
  EXPECT_TRUE(played->bitmap() == direct->bitmap());
}

}  // namespace
