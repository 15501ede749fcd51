#include <gmock/gmock.h>

#include "portable/runtime/files.h"
#include "portable/runtime/streams.h"
#include "portable/ui/pixmap.h"
#include "portable/ui/postscript_port.h"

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
  draw(*NewPostScriptPort(stream, page));
  std::string text = stream.takeBuffer();
  std::erase(text, '\r');
  return text;
}

std::string WithoutLine(std::string text, std::string_view start) {
  const size_t place = text.find(start);
  return text.erase(place, text.find('\n', place) + 1 - place);
}

TEST(PostScript, ASmallDocumentComesOutAsTheStoredOne) {
  const FontId times = FontIndexForStyleLetter('t');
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
  EXPECT_THAT(text, HasSubstr("300 100 Lz\nSz\n300 100 Mz\n301 100 Lz\n Sz \n"));
  EXPECT_EQ(text.find("\nSz\n"), text.rfind("\nSz\n"));
}

TEST(PostScript, AnOutlineHasItsOwnColourAndNoDashesWhateverCameBefore) {
  const std::string text = Written([](oPostScriptPort& port) {
    port.frameRect({0, 0, 9, 9}, 1, kRed, Dash::Dashed);
    std::vector<BoxPoint> points{{0, 0}, {9, 0}, {9, 9}};
    port.fillPolygon(points, &kPortBlack, DrawMode::Normal, 1);
  });
  EXPECT_THAT(text, HasSubstr("fill\ngrestore 0 Gz  Ls Sz \n"));
}

TEST(PostScript, ThreeQuarterTurnsAreOneQuarterBack) {
  const auto nothing = [](oPostScriptPort&) {};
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
  EXPECT_THAT(text, HasSubstr("0.000000 0.500000 1.000000 0.200000 k\n"));
  EXPECT_THAT(text,
              HasSubstr("16.000000 0.000000 l\n0.000000 0.000000 l\n0.000000 32.000000 l\nh f"));
  EXPECT_THAT(text, HasSubstr("8.00000 16.00000 m\n16.00000 16.00000 16.00000 24.00000 y\n"));
  EXPECT_THAT(Written([](oPostScriptPort&) {}), StartsWith("%!PS-Adobe-2.0 EPSF-1.2\n"));
}

TEST(PostScriptFonts, StylesAreImitatedOnlyWhereTheNameLacksThem) {
  const auto described = [](const char* face) {
    const PostScriptFont font = PostScriptFontInfo(FindFontForSpec({face, 12, true, true}));
    return font.name + (font.bold && font.italic ? " imitated" : "");
  };
  EXPECT_EQ(described("Times New Roman"), "Times-BoldItalic");
  EXPECT_EQ(described("Courier New"), "Courier-BoldOblique");
  EXPECT_EQ(described("Glyfon"), "Symbol imitated");
  EXPECT_EQ(described("Liberation Serif"), "LiberationSerif-BoldItalic");
  EXPECT_EQ(PostScriptFamilyName("Bookshelf Symbol", false, true), "Bookman-LightItalic");
}

TEST(PostScriptFonts, ANameTableMayEndAnywhere) {
  const std::string table = "\0\0\0\1\0\x12"s + "\0\1\0\0\0\0\0\6\0\4\0\0"s + "Name";
  EXPECT_EQ(ReadTrueTypePostScriptName(table), "Name");
  for (size_t length = 0; length < table.size(); ++length)
    EXPECT_FALSE(ReadTrueTypePostScriptName(table.substr(0, length))) << length;
}

}  // namespace
