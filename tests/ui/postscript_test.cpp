/*
 * Checks the PostScript written by the ports, first as text and then by its effect. Written
 * collects what a drawing function puts out for a page, and the tests look for expected fragments
 * or compare with a stored file. InkOf goes further: it runs Ghostscript on the document and
 * returns the box of the ink, which is compared with where the drawing should lie. With flip set,
 * y counts down from the top in the port but up from the bottom in the output, so y = 30 on a page
 * 100 high comes out at 70.
 */
#include <gmock/gmock.h>
#include <unistd.h>

#include <cstdio>

#include "portable/runtime/files.h"
#include "portable/runtime/streams.h"
#include "portable/ui/ports/output_port.h"
#include "portable/ui/ports/pixmap.h"
#include "portable/ui/postscript/postscript_port.h"

namespace {

using namespace std::string_literals;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

constexpr PortColor kRed{255, 0, 0};
const PostScriptPage kEps{.box = {0, 0, 200, 100}, .flip = true, .document = true};

std::string Written(const std::function<void(oPostScriptPort&)>& draw,
                    const PostScriptPage& page = kEps) {
  oOMemoryStream stream;
  // The port is a temporary that is gone at the end of this statement, so what it writes on
  // closing is in the stream before the buffer is taken.
  draw(*NewPostScriptPort(stream, page));
  std::string text = stream.takeBuffer();
  std::erase(text, '\r');
  return text;
}

std::string WithoutLine(std::string text, std::string_view start) {
  // If the text is not found, erase receives npos and throws, which fails the test that expected
  // the line.
  const size_t place = text.find(start);
  return text.erase(place, text.find('\n', place) + 1 - place);
}

TEST(PostScript, ASmallDocumentComesOutAsTheStoredOne) {
  const FontId times = FontIndexForStyleLetter('t');
  // The list of used fonts outlives a document, so it is emptied before and after, to keep tests
  // from affecting each other.
  PSFreeUsedFonts();
  PSRecordUsedFont(times);
  PSRecordUsedFont(FontIndexForStyleLetter('s'));
  PSRecordUsedFont(FindFontForSpec({"Times New Roman", 9}));
  const std::string text = Written([&](oPostScriptPort& port) {
    port.drawString("a(b)\\\xE9", times, 10, 20);
    port.beginLine(8, kRed, Dash::Dotted);
    port.dotAt(50, 50);
    port.endLine();
    oPixMap image({0, 0, 9, 2}, kPointScale, PixelKind::Mono);
    image.fillRect({0, 0, 9, 1}, kPortBlack);
    port.drawPixMapInBox({100, 10, 145, 20}, image);
    port.fillOutline({{{640, 5120}, {672, 4000}, {2000, 4000}, {2560, 5120}}}, {128, 128, 128});
  });
  PSFreeUsedFonts();
  // The date changes from run to run, so its line is taken out before comparing, as is the one
  // naming the creator.
  EXPECT_EQ(WithoutLine(WithoutLine(text, "%%CreationDate:"), "%%Creator: "),
            oReadFile(TESTS_FOLDER "/ui/small.eps"));
}

TEST(PostScript, ALongPolylineIsSplit) {
  const std::string text = Written([](oPostScriptPort& port) {
    port.beginLineSimple(1);
    port.moveTo(0, 0);
    for (int i = 0; i < 301; ++i) port.lineBy(1, 0);
    port.endLine();
  });
  // After 300 segments the path is stroked and taken up again from the same point, so that the
  // line has no gap. The next check finds this stroke just once; the closing one is written with
  // blanks round it and does not match.
  EXPECT_THAT(text, HasSubstr("300 100 Lz\nSz\n300 100 Mz\n301 100 Lz\n Sz \n"));
  EXPECT_EQ(text.find("\nSz\n"), text.rfind("\nSz\n"));
}

TEST(PostScript, AnOutlineHasItsOwnColourAndNoDashesWhateverCameBefore) {
  const std::string text = Written([](oPostScriptPort& port) {
    port.frameRect({0, 0, 9, 9}, 1, kRed, Dash::Dashed);
    std::vector<BoxPoint> points{{0, 0}, {9, 0}, {9, 9}};
    port.fillPolygon(points, &kPortBlack, DrawMode::Normal, 1);
  });
  // The frame before has set red and dashes; the outline must therefore write its own colour and
  // line style before its stroke.
  EXPECT_THAT(text, HasSubstr("fill\ngrestore 0 Gz  Ls Sz \n"));
}

TEST(PostScript, ThreeQuarterTurnsAreOneQuarterBack) {
  const auto nothing = [](oPostScriptPort&) {};
  // Angles are in hundredths of a degree. The 200 by 100 page becomes 100 by 200, and the matrix
  // maps x,y to 100 - y,x: the corner 200,100 lands on 0,200.
  EXPECT_THAT(Written(nothing, {.box = kEps.box, .rotation = 27000, .document = true}),
              testing::AllOf(HasSubstr("%%BoundingBox: 0 0 100 200 \n"),
                             HasSubstr("[ 0 1 -1 0 100 0 ] concat\n")));
  EXPECT_THAT(Written(nothing, {.box = kEps.box}), Not(HasSubstr("%%")));
}

TEST(PostScript, TheOtherVariantCountsPointsAndLastsOneDocument) {
  gPSVariant = PSVariant::Illustrator;
  const std::string text = Written(
      [](oPostScriptPort& port) {
        EXPECT_TRUE(gPSIllustratorDocOpen);
        port.fillRect({0, 0, 32, 64}, {204, 102, 0});
        port.fillOval({0, 0, 32, 32});
      },
      {.box = {0, 0, 64, 64}, .scale = 32});
  EXPECT_THAT(text, StartsWith("%!PS-Adobe-3.0\n"));
  // Red, green and blue of 0.8, 0.4 and 0 leave 0.2 for black; the other inks are shares of the
  // remaining 0.8, so magenta is 0.4 / 0.8 = 0.5.
  EXPECT_THAT(text, HasSubstr("0.000000 0.500000 1.000000 0.200000 k\n"));
  EXPECT_THAT(text,
              HasSubstr("16.000000 0.000000 l\n0.000000 0.000000 l\n0.000000 32.000000 l\nh f"));
  // At this scale two units make a point. The oval is 16 points across with its centre at 8,24;
  // the path starts at its lowest point and curves to its rightmost.
  EXPECT_THAT(text, HasSubstr("8.00000 16.00000 m\n16.00000 16.00000 16.00000 24.00000 y\n"));
  // The variant was not set again, yet this document is a plain one: the choice ends with the
  // document it was made for.
  EXPECT_THAT(Written([](oPostScriptPort&) {}), StartsWith("%!PS-Adobe-2.0 EPSF-1.2\n"));
}

// Left, bottom, right and top of the ink in points, as an interpreter finds them.
std::vector<double> InkOf(const std::string& document) {
  const std::string path = testing::TempDir() + "ink-" + std::to_string(getpid()) + ".ps";
  oOFileStream(path, true).write(document).close();
  FILE* report =
      popen(("gs -q -dBATCH -dNOPAUSE -sDEVICE=bbox '" + path + "' -c showpage 2>&1").c_str(), "r");
  // Skips the first line, which has the box in whole numbers, and reads the finer one after it.
  std::vector<double> ink(4);
  const int count = std::fscanf(report, "%*[^\n] %%%%HiResBoundingBox: %lf %lf %lf %lf", &ink[0],
                                &ink[1], &ink[2], &ink[3]);
  while (std::fgetc(report) != EOF) continue;
  // A failed run, or no output at all, where the count is EOF and so negative, gives fewer than
  // four numbers; callers must check the size before indexing.
  ink.resize(pclose(report) == 0 ? std::max(count, 0) : 0);
  oDeleteFile(path);
  return ink;
}

TEST(PostScript, AnInterpreterPutsTheInkOfBothVariantsWhereItWasDrawn) {
  constexpr int kUnit = 4;        // to a point
  constexpr double kSlack = 1.5;  // the second variant rounds the size of a font up
  const struct {
    const char* name;
    std::function<void(oPostScriptPort&)> draw;
    std::vector<double> ink;
  } cases[] = {
      {"dot",
       [](auto& port) {
         port.beginLine(8 * kUnit, kRed);
         port.dotAt(50 * kUnit, 30 * kUnit);
         port.endLine();
       },
       {46, 66, 54, 74}},
      {"text",
       [](auto& port) {
         port.drawString("H\xC9", FindFontForSpec({"Arial", 10}), 10 * kUnit, 40 * kUnit);
       },
       {10.8, 60, 23.4, 69.3}},
      {"image",
       [](auto& port) {
         oPixMap image({0, 0, 2, 2}, kPointScale, PixelKind::Mono);
         image.fillRect(image.bounds, kPortBlack);
         port.drawPixMapInBox({20 * kUnit, 10 * kUnit, 60 * kUnit, 30 * kUnit}, image);
       },
       {20, 70, 60, 90}},
  };
  const PostScriptPage page{.box = {0, 0, 200 * kUnit, 100 * kUnit},
                            .scale = kUnit * kPointScale,
                            .flip = true,
                            .document = true};
  for (const PSVariant variant : {PSVariant::Plain, PSVariant::Illustrator}) {
    for (const auto& [name, draw, ink] : cases) {
      // Set anew for each document, since the choice does not last longer.
      gPSVariant = variant;
      EXPECT_THAT(InkOf(Written(draw, page)), testing::Pointwise(testing::DoubleNear(kSlack), ink))
          << name << " in variant " << int(variant);
    }
  }
}

TEST(PostScript, AnUnderlineLiesBelowItsText) {
  const std::vector<double> ink = InkOf(Written([](oPostScriptPort& port) {
    port.drawString("H", FindFontForSpec({.face = "Arial", .size = 48, .underline = true}), 10, 60);
  }));
  ASSERT_EQ(ink.size(), 4u);
  // The baseline is at 100 - 60 = 40, so the lower edge of the underline lies 5 points beneath it.
  EXPECT_NEAR(ink[1], 35, 0.5);
}

TEST(PostScript, TextSetAsAnImageLiesWhereTheTextWould) {
  const FontId font = FindFontForSpec({"Arial", 48});
  const std::vector<double> text =
      InkOf(Written([&](oPostScriptPort& port) { port.drawString("H", font, 10, 60); }));
  const std::vector<double> image = InkOf(Written(
      [&](oPostScriptPort& port) { port.drawStringAsImage("H", font, 10, 60, kPortBlack, 0); }));
  ASSERT_EQ(text.size(), 4u);
  constexpr double kSideBearing = 5;  // the image brings the background beside the letter
  EXPECT_THAT(image, testing::Pointwise(testing::DoubleNear(kSideBearing), text));
}

TEST(PostScript, AnOutputPortHandsOverThePieceThatWasDrawnForIt) {
  const auto picture = NewPictPort(kEps.box, 0, 0, 0);
  picture->openPostScript(kEps.box, {}, 2 * kPointScale, 0).fillRect({1, 2, 3, 4}, kRed);
  EXPECT_THAT(picture->closePostScript(),
              testing::AllOf(Not(HasSubstr("%%")), HasSubstr("[ 0.5 0 0 0.5 0 0 ] concat"),
                             HasSubstr("1 2 moveto"), testing::EndsWith("grestore\r\n")));
  // Closing hands the piece over once; a second call has nothing left to give.
  EXPECT_EQ(picture->closePostScript(), "");
}

TEST(PostScriptFonts, StylesAreImitatedOnlyWhereTheNameLacksThem) {
  const auto described = [](const char* face) {
    const PostScriptFont font = PostScriptFontInfo(FindFontForSpec({face, 12, true, true}));
    // Both flags remain set only if the name found could not express the styles, as with Symbol,
    // which then has to be made bold and slanted by other means.
    return font.name + (font.bold && font.italic ? " imitated" : "");
  };
  EXPECT_EQ(described("Times New Roman"), "Times-BoldItalic");
  EXPECT_EQ(described("Courier New"), "Courier-BoldOblique");
  EXPECT_EQ(described("Glyfon"), "Symbol imitated");
  EXPECT_EQ(described("Liberation Serif"), "LiberationSerif-BoldItalic");
  EXPECT_EQ(PostScriptFamilyName("Bookshelf Symbol", false, true), "Bookman-LightItalic");
}

TEST(PostScriptFonts, ANameTableMayEndAnywhere) {
  // A header of 6 bytes and one record of 12 put the text at 18, or 0x12. The record has name id
  // 6, the PostScript name, and length 4. The s suffix keeps the zero bytes in the string.
  const std::string table = "\0\0\0\1\0\x12"s + "\0\1\0\0\0\0\0\6\0\4\0\0"s + "Name";
  EXPECT_EQ(ReadTrueTypePostScriptName(table), "Name");
  for (size_t length = 0; length < table.size(); ++length)
    EXPECT_FALSE(ReadTrueTypePostScriptName(table.substr(0, length))) << length;
}

}  // namespace
