/*
 * Records drawings as metafiles, plays them back onto bitmaps and compares the pixels with the
 * same drawing made directly. The way through bytes, through the enhanced format and through a WMF
 * file has to end in the same picture. Files from another program, device-independent bitmaps of
 * several depths and randomly damaged bytes test the readers. DrawSample and SampleBytes supply
 * the drawing that the round trip and the damage test share.
 */
#include "platform/metafile/metafile.h"

#include <gtest/gtest.h>

#include <fstream>
#include <random>
#include <sstream>

#include "platform/drawing/bitmap.h"
#include "platform/drawing/canvas.h"
#include "platform/drawing/font.h"
#include "platform/metafile/dib.h"
#include "platform/metafile/enhanced.h"

namespace platform {
namespace {

using namespace std::string_literals;

constexpr Rect kArea{0, 0, 80, 50};
constexpr Rgb kBlue = MakeRgb(0, 40, 200);

Bitmap Blank() { return Bitmap(kArea.size(), Bitmap::Kind::Screen, 1); }

// Ends with the canvas still in Xor mode, so drawing the sample twice on one canvas would not give
// the same picture. The final rectangle overlaps earlier shapes, which makes the result depend on
// the order of playback.
void DrawSample(Canvas& canvas) {
  const std::vector<Point> corners{{3, 3}, {40, 9}, {30, 35}};
  canvas.fillPolygon(corners, {kBlue, Pattern8{0xF0, 0xF0, 0x0F, 0x03}});
  canvas.polyline(corners, kBlack, PenStyle::Dotted);
  canvas.fillEllipse({44, 2, 61, 14}, kBlue);
  canvas.text(Font({"Symbol", 16, false, true}), "abc", {4, 46}, kBlue);
  Bitmap image({3, 2}, Bitmap::Kind::Bgr24);
  image.setPixel({0, 0}, kBlue);
  // Three by two pixels over 15 by 10, so each source pixel becomes a square of 5.
  canvas.stretch({60, 30, 75, 40}, image, image.bounds());
  canvas.setRop(Rop::Xor);
  canvas.fillRect({20, 5, 70, 33}, kWhite);
}

std::string SampleBytes() {
  MetafileRecorder recorder;
  recorder.comment("odd");
  recorder.setMapping(kArea, std::nullopt);
  DrawSample(recorder.canvas());
  return recorder.finish().bytes();
}

TEST(Metafile, PlaysBackWhatWasRecorded) {
  const auto metafile = Metafile::fromBytes(SampleBytes());
  ASSERT_TRUE(metafile);
  EXPECT_EQ(metafile->comments(), std::vector<std::string_view>{"odd"});
  Bitmap direct = Blank();
  Bitmap played = Blank();
  DrawSample(direct.canvas());
  metafile->play(played.canvas(), kArea);
  EXPECT_TRUE(played == direct);
}

TEST(Metafile, HasThePublishedLayout) {
  MetafileRecorder recorder;
  recorder.setMapping({0, 0, 300, 150}, std::nullopt);
  // Sizes count 16-bit words, low byte first: 9 for the header and 4, 5 and 3 for the records make
  // 21. The s suffix is needed because a plain literal would end at its first zero byte.
  EXPECT_EQ(recorder.finish().bytes(),
            "\1\0\x09\0\0\3\x15\0\0\0\0\0\5\0\0\0\0\0"  // 21 words, the longest record 5
            "\4\0\0\0\3\1\x08\0"                        // anisotropic
            "\5\0\0\0\x0C\2\x96\0\x2C\1"                // 150 high, 300 wide
            "\3\0\0\0\0\0"s);
}

TEST(Metafile, IsStretchedOverTheAreaAndKeptInsideIt) {
  MetafileRecorder recorder;
  recorder.setMapping({100, 100, 110, 110}, std::nullopt);
  recorder.canvas().fillRect({105, 102, 500, 104}, kBlue);
  Bitmap played = Blank();
  // Ten units are spread over 40 by 50 pixels, so one unit is 4 wide and 5 high.
  recorder.finish().play(played.canvas(), {10, 0, 50, 50});
  Bitmap expected = Blank();
  // Left is 10 + 5 * 4 = 30, top 2 * 5 = 10 and bottom 4 * 5 = 20. The right side at 500 lies far
  // beyond the area and is cut at 50.
  expected.canvas().fillRect({30, 10, 50, 20}, kBlue);
  EXPECT_TRUE(played == expected);
}

TEST(Metafile, KeepsEachShapeInsideItsClipAlsoAsAnEnhancedOne) {
  const auto draw = [](Canvas& canvas) {
    canvas.setClip(Rect{10, 10, 30, 30});
    canvas.fillRect(kArea, kBlue);
    // The second rectangle lies outside the first clip, so it shows up only if lifting the clip is
    // recorded too.
    canvas.setClip(std::nullopt);
    canvas.fillRect({40, 5, 60, 45}, kBlue);
    Bitmap image({2, 2}, Bitmap::Kind::Bgr24);
    image.setPixel({1, 0}, kBlack);
    canvas.stretch({64, 10, 74, 20}, image, image.bounds());
  };
  MetafileRecorder recorder(true);
  recorder.setMapping(kArea, std::nullopt);
  recorder.comment("odd");
  draw(recorder.canvas());
  // The extent is in hundredths of a millimetre: 80 and 50 pixels at 96 to the inch, as in 80 / 96
  // * 2540 = 2117.
  const MetafilePicture picture{recorder.finish(), {2117, 1323}};
  const std::string enhanced = EnhancedMetafileOf(picture, "Maker");
  const EnhancedContents back = ReadEnhancedMetafile(enhanced).value();
  EXPECT_EQ(back.picture.extent, picture.extent);
  EXPECT_EQ(back.comments, std::vector<std::string_view>{"odd"});

  Bitmap direct = Blank();
  draw(direct.canvas());
  // The picture as recorded, after the enhanced format and after a WMF file.
  for (const MetafilePicture& each :
       {picture, back.picture, *PictureFromWmfFile(WmfFileOfPicture(picture))}) {
    Bitmap played = Blank();
    each.metafile.play(played.canvas(), kArea);
    EXPECT_TRUE(played == direct);
    // Leaves room for one unit of rounding in the conversions.
    EXPECT_NEAR(each.extent.height, 1323, 1);
  }
}

// A drawing of 3 by 2 cm: a square, a triangle and an image in a row, and two letters below.
TEST(Metafile, PlaysWhatAnOfficeSuiteWrote) {
  // A file that cannot be opened gives an empty string here, not an error.
  const auto bytesOf = [](const char* name) {
    std::ostringstream bytes;
    bytes << std::ifstream(TESTS_FOLDER "/platform/"s + name).rdbuf();
    return bytes.str();
  };
  for (const MetafilePicture& picture :
       {PictureFromWmfFile(bytesOf("shapes.wmf")).value(),
        ReadEnhancedMetafile(bytesOf("shapes.emf")).value().picture}) {
    EXPECT_NEAR(picture.extent.width, 3000, 30);
    EXPECT_NEAR(picture.extent.height, 2000, 30);
    // Four pixels to the millimetre for a drawing of 30 by 20.
    Bitmap paper({120, 80});
    picture.metafile.play(paper.canvas(), paper.bounds());
    EXPECT_EQ(paper.pixel({20, 20}), MakeRgb(255, 0, 0));
    // White beside the shapes shows that the triangle is not filled as a box.
    EXPECT_EQ(paper.pixel({50, 10}), kWhite);
    EXPECT_EQ(paper.pixel({70, 30}), MakeRgb(0, 0, 255));
    EXPECT_EQ(paper.pixel({100, 5}), MakeRgb(255, 0, 255));
    EXPECT_EQ(paper.pixel({100, 35}), MakeRgb(0, 255, 255));
    Rect letters;
    // Starts below the row of shapes, so that only the letters count towards the box.
    for (int y = 44; y < 80; ++y)
      for (int x = 0; x < 120; ++x)
        if (paper.pixel({x, y}) != kWhite) letters = letters.united({x, y, x + 1, y + 1});
    EXPECT_NEAR(letters.width(), 33, 3);
    EXPECT_NEAR(letters.height(), 18, 2);
  }
}

TEST(Dib, EveryDepthIsRead) {
  // A 40-byte header for one pixel: 14 bytes of size, dimensions and planes, then depth,
  // compression, and the number of table colours at offset 32.
  const auto header = [](char bits, char compression = 0, char colors = 0) {
    return "\x28\0\0\0\1\0\0\0\1\0\0\0\1\0"s + bits + '\0' + compression + std::string(15, 0) +
           colors + std::string(7, 0);
  };
  // Table colours are stored as blue, green, red and a zero byte.
  const std::string red = "\0\0\xFF\0"s, black(4, 0);
  // Each holds one red pixel, in a row padded to 4 bytes. In the first, 0x80 has its top bit set
  // and picks the second colour, and in the next 0x10 does so with its high half. The last one
  // brings its own masks, which put red in the lowest byte instead of the third.
  const std::string dibs[] = {
      "\x0C\0\0\0\1\0\1\0\1\0\1\0"s + "\0\0\0\0\0\xFF\x80\0\0\0"s,
      header(4, 0, 2) + black + red + "\x10\0\0\0"s,
      header(8, 0, 1) + red + "\x63\0\0\0"s,  // an index beyond the table
      header(16) + "\0\x7C\0\0"s,
      header(24) + red,
      header(32, 3) + "\xFF\0\0\0\0\xFF\0\0\0\0\xFF\0\xFF\0\0\0"s,
  };
  for (const std::string& dib : dibs) {
    EXPECT_EQ(BitmapFromDib(dib).value().pixel({0, 0}), MakeRgb(255, 0, 0)) << &dib - dibs;
    // One byte less is refused even where that byte is only padding.
    EXPECT_FALSE(BitmapFromDib(dib.substr(0, dib.size() - 1)));
  }
}

TEST(Metafile, DamagedBytesAreRefusedOrStayInsideTheArea) {
  const std::string whole = SampleBytes();
  for (size_t length = 0; length < whole.size(); ++length)
    EXPECT_FALSE(Metafile::fromBytes(whole.substr(0, length))) << length;

  constexpr Rect kInner{10, 10, 70, 40};
  // The fixed seed makes each run damage the same bytes, so a reported round can be repeated.
  std::mt19937 random(1);
  int played = 0;
  for (int round = 0; round < 1500; ++round) {
    std::string bytes = whole;
    for (int i = 0; i < 4; ++i) bytes[random() % bytes.size()] = char(random());
    const auto metafile = Metafile::fromBytes(bytes);
    // Refusal is a proper outcome. Only what is accepted has to stay inside the area.
    if (!metafile) continue;
    ++played;
    Bitmap bitmap = Blank();
    metafile->play(bitmap.canvas(), kInner);
    // Whitens the permitted area, so that whatever still differs from a blank bitmap was drawn
    // outside it.
    bitmap.canvas().fillRect(kInner, kWhite);
    ASSERT_TRUE(bitmap == Blank()) << round;
  }
  // Fails if nearly all the damaged files are refused, as the loop would then prove little about
  // playing.
  EXPECT_GT(played, 100);
}

}  // namespace
}  // namespace platform
