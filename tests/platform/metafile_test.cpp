#include "platform/metafile/metafile.h"

#include <gtest/gtest.h>

#include <random>

#include "platform/bitmap.h"
#include "platform/canvas.h"
#include "platform/font.h"

namespace platform {
namespace {

using namespace std::string_literals;

constexpr Rect kArea{0, 0, 80, 50};
constexpr Rgb kBlue = MakeRgb(0, 40, 200);

Bitmap Blank() { return Bitmap(kArea.size(), Bitmap::Kind::Screen, 1); }

void DrawSample(Canvas& canvas) {
  const std::vector<Point> corners{{3, 3}, {40, 9}, {30, 35}};
  canvas.fillPolygon(corners, {kBlue, Pattern8{0xF0, 0xF0, 0x0F, 0x03}});
  canvas.polyline(corners, kBlack, PenStyle::Dotted);
  canvas.fillEllipse({44, 2, 61, 14}, kBlue);
  canvas.text(Font({"Symbol", 16, false, true}), "abc", {4, 46}, kBlue);
  Bitmap image({3, 2}, Bitmap::Kind::Bgr24);
  image.setPixel({0, 0}, kBlue);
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
  recorder.finish().play(played.canvas(), {10, 0, 50, 50});
  Bitmap expected = Blank();
  expected.canvas().fillRect({30, 10, 50, 20}, kBlue);
  EXPECT_TRUE(played == expected);
}

TEST(Metafile, DamagedBytesAreRefusedOrStayInsideTheArea) {
  const std::string whole = SampleBytes();
  for (size_t length = 0; length < whole.size(); ++length)
    EXPECT_FALSE(Metafile::fromBytes(whole.substr(0, length))) << length;

  constexpr Rect kInner{10, 10, 70, 40};
  std::mt19937 random(1);
  int played = 0;
  for (int round = 0; round < 1500; ++round) {
    std::string bytes = whole;
    for (int i = 0; i < 4; ++i) bytes[random() % bytes.size()] = char(random());
    const auto metafile = Metafile::fromBytes(bytes);
    if (!metafile) continue;
    ++played;
    Bitmap bitmap = Blank();
    metafile->play(bitmap.canvas(), kInner);
    bitmap.canvas().fillRect(kInner, kWhite);
    ASSERT_TRUE(bitmap == Blank()) << round;
  }
  EXPECT_GT(played, 100);
}

}  // namespace
}  // namespace platform
