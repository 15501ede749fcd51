/*
 * Checks how catalog text becomes templates and how boxes are written out through them. load()
 * reads records into the global gCatalog, setTemplates() overwrites entries of its first table,
 * and textOf() turns item code into an expression and writes it with what the catalog then holds.
 * Entries can stay from one step to the next, so tests that need a clean start assign NewCatalog()
 * first. The later tests read catalog files and damaged text.
 */
#include "interchange/catalogs/catalog.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <map>

#include "../boxes/code_of.h"
#include "interchange/catalogs/catalog_writer.h"
#include "portable/runtime/error.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/file_kinds.h"
#include "tests/driver/program.h"
#include "tests/driver/temporary_folder.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

const std::string kSymbolEntry = R"(Cf  "    """""""bP8Symbol)";

class Catalog : public testing::Test {
 protected:
  static void load(std::string_view file) {
    oIMemoryStream in(file);
    LoadCatalog(*gCatalog, in);
  }
  static void setTemplates(const std::map<int, std::string>& strings) {
    // Entry 127 wraps the whole text. Setting it to the bare translation drops the code that a new
    // catalog appends, and doing so before the loop lets a test supply its own.
    gCatalog->tables[0][127] = "?a";
    for (const auto& [code, text] : strings) gCatalog->tables[0][code] = text;
  }
  static std::string textOf(const std::string& items) { return WriteCatalogText(*Expr(items)); }

  Program program_;
};

TEST_F(Catalog, ANewOneWritesTheCharactersOutsideTemplatesAndThenTheCode) {
  const std::string items = R"(wsin;psw\E9?;Q![w1;][wx;].)";
  EXPECT_EQ(textOf(items), "sin \xE9?" + Framed(items));
}

TEST_F(Catalog, AFileReplacesWhatItDefinesAndItsStrayRecordsAreSkipped) {
  load("Cb\" \nCsfirst\nCe\nCp" + Framed("wa;wb;") + "\n");
  EXPECT_EQ(CodeOf(*gCatalog->pattern), "wa;");

  std::string overlong = "Cb# \n";
  for (int i = 0; i < 300; ++i) overlong += "Csx\n";
  // The character after Cb picks the table by its code less 32: ! is 1, " is 2, # is 3. By that
  // count 3 would be table 19, which does not exist, so its string is dropped. Table 2 keeps
  // "first" because this text does not define it, while the pattern is gone.
  load("Csno table\r\nCb3 \r\nCsno such table\r\nZz comment\r\n Cs more of it\r\n" + overlong +
       "Cfb H" + kSymbolEntry.substr(3) + "\n" + kSymbolEntry + "\nCb! \n%%Cs one\r\nCstwo");
  EXPECT_FALSE(gCatalog->pattern);
  EXPECT_THAT(std::span(gCatalog->tables[1]).first(3), ElementsAre(" one", "two", ""));
  EXPECT_EQ(gCatalog->tables[2][0], "first");
  // Of the 300 strings given, those past index 255 are dropped.
  EXPECT_EQ(gCatalog->tables[3][255], "x");
  EXPECT_EQ(gCatalog->tables[4][0], "?");
  EXPECT_EQ(std::ranges::count(gCatalog->fontEntries, "Symbol", &ExprStyle::font), 1);

  TranslationCatalog copy;
  CopyCatalog(copy, *gCatalog);
  EXPECT_TRUE(copy.tables == gCatalog->tables && copy.fontEntries == gCatalog->fontEntries);
}

TEST_F(Catalog, EscapesAndReferences) {
  // Each row holds templates, items and the expected text. In the first row ?65 gives A because
  // another ? ends the number, while ?0661 stops after three digits and gives B1. ?B is the second
  // part, x. The fraction has no third part, so ?c stays as written, as does the lone ? at the
  // end.
  const std::tuple<std::map<int, std::string>, std::string, std::string> kCases[] = {
      {{{0, "???.?,?65?0661?-?B?c?"}}, "Q![w1;][wx;].", "?\r\n\tAB1?-x?c?"},
      {{{112, "?a?A"}}, "", "?a?A"},
      {{{120, "?a,?z["}, {121, ","}, {122, ";"}, {123, "]"}},
       "G\"#[wa;][wb;][wc;][wd;][we;][wf;].",
       "2,3[a,b,c;d,e,f]"},
      {{{120, "["}, {123, "]"}}, "G !.", "[]"},
      {{{129, "(?a?b"}}, "K1[wx;].", "(?b"},
      {{{98, "<s>"}, {96, "<o>"}, {104, "<b>"}, {105, "</b>"}},
       kBoldStyle + "wa;wb;" + kSymbolStyle + "wc;f wd;",
       "<b>ab<s></b>c<o>d"},
      {{{98, "<s>"}, {5, "?{?a?}"}}, "R [" + kSymbolStyle + "wa;][].wb;", "<s>a<s>b"},
      {{{8, "o(?a ?z)"}, {9, "u(?a ?b ?c)"}, {10, "l(?a ?b ?c)"}, {12, "r(?a ?b ?c)"}},
       "X'[w0;][w1;][w2;][w3;][w4;][w5;][w6;][w7;].",
       "o(l(r(u(1 4 5) 2 3) 6 7) 0)"}};
  for (const auto& [templates, items, expected] : kCases) {
    // A fresh catalog keeps the templates of one row from reaching the next.
    gCatalog = NewCatalog();
    load(kSymbolEntry);
    setTemplates(templates);
    EXPECT_EQ(textOf(items), expected) << items;
  }

  // The text before :: is the name to match, and the rest is its template, where ?a stands for the
  // name.
  gCatalog->tables[18][4] = "sin::\\?a ";
  EXPECT_EQ(textOf("wsin;"), "\\sin ");
  setTemplates({{112, "?}"}});
  EXPECT_EQ(oCatchError([] { textOf(""); }), Message::UnbalancedCatalogStyles);
  EXPECT_EQ(EscapeCatalogText("a\t\xC8"), "a?009?200");
  // Here a number needs three digits, so ?20x stays, whereas a template also takes ?65.
  EXPECT_EQ(UnescapeCatalogText("?009?20x?"), "\t?20x?");
}

TEST_F(Catalog, TheWholeTextMayBeCodeADrawingOrATagsParameters) {
  setTemplates({{119, "?.?x" + std::string(300, '-')}, {127, "?d?f"}});
  // 255 characters are kept: the line break, ?x and 252 dashes.
  EXPECT_EQ(DecodeCatalogString(0, 119), "\n?x" + std::string(252, '-'));
  EXPECT_THAT(textOf("w<&>;"), testing::EndsWith("Times;w&lt;&amp;&gt;;]|[?f"));

  setTemplates({{127, "?c"}});
  EXPECT_THAT(textOf("wxy;"), testing::AllOf(testing::StartsWith("%!PS-Adobe"),
                                             HasSubstr("Fonts:  Times"), HasSubstr("(xy)")));
  setTemplates({{127, "?e"}});
  EXPECT_THAT(textOf("wxy;"),
              testing::MatchesRegex("\r\nMadeWith=\"Formix .*\"\r\n"
                                    "width=12 height=18 align=center bgcolor=#FFFFFF "));
}

TEST_F(Catalog, ThePlainTextOfEachKindOfBox) {
  LoadCatalogFile("VeriText.cat");
  const std::pair<std::string, std::string> kCases[] = {
      {"Q![w1;][wx;].", "(1)/(x)"},
      {"R [wx;][].R [wx;][w3;].", "sqrt(x)root_(3)(x)"},
      {"X [wx;][][w2;].X [wa;][wi;][].", "x^(2)a_(i)"},
      {"I [wf;][w0;][w1;].psIb A[wf;][wa;][wb;].",
       "integral_(0)^(1) f closed double integral_(a)^(b) f"},
      {"wsin;K1[wx;].Kb%W[wy;].", "sin(x)[y]"},
      {"M4[wv;].Mb V[wu;].", "vec(v)underbar(u)"},
      {"w\\E9?;pT" + kSymbolStyle + "wpD\\A3\\B1;ph", "é?\tπΔ≤±ℏ"},
      {"P\"!(wa;)(wb;).", "a\r\nb"}};
  for (const auto& [items, expected] : kCases) EXPECT_EQ(textOf(items), expected) << items;
}

TEST_F(Catalog, MathMLAndSpeech) {
  const std::string items = "Q![wsin;][" + kSymbolStyle + "wp;].";
  LoadMathMLCatalog();
  EXPECT_THAT(textOf(items), HasSubstr("<mfrac><mrow><mi>sin</mi></mrow>"
                                       "<mrow><mi>&#x3C0;</mi></mrow></mfrac></mrow></math>"));
  LoadCatalogFile("MathSpeak.cat");
  EXPECT_EQ(textOf(items), " the fraction  sine  over  pi  end of fraction ");

  const TemporaryFolder folder;
  const ScopedSet preferences(gProgramPaths.preferencesFolder, folder / "");
  // The stream is a temporary, so the file is closed before the load below reads it. Its damage
  // brings two messages and a catalog that behaves like a new one.
  std::ofstream(folder / "MathML.cat") << "Cb! \nCb~";
  LoadMathMLCatalog();
  EXPECT_THAT(program_.takeMessages(),
              ElementsAre(int(Message::DamagedCatalog), int(Message::CatalogDefaultsInForce)));
  EXPECT_EQ(textOf("wx;"), "x" + Framed("wx;"));
}

TEST_F(Catalog, ADamagedOneRaisesItsMessageOrWritesSomething) {
  const std::string file = kSymbolEntry + "\nCb b X\nCs?{(?a)/?066?b?}\nCe\nCb2 \nCsl::?a\nCe\nCp" +
                           Framed("Q![wa;][].") + "\n";
  const auto use = [](const std::string& damaged) {
    gCatalog = NewCatalog();
    const Message error = oCatchError([&] {
      load(damaged);
      setTemplates({});
      textOf("Q![wlim;][" + kSymbolStyle + "wp;].");
    });
    EXPECT_THAT(error,
                testing::AnyOf(Message::None, Message::DamagedNotebook,
                               Message::DamagedExpressionText, Message::UnbalancedCatalogStyles))
        << damaged;
  };
  // Tries each cut of the text, then each byte replaced by six others in turn. The new catalog
  // made in every call keeps one damage from mixing with the next.
  for (size_t i = 0; i < file.size(); ++i) {
    use(file.substr(0, i));
    for (const char byte : {'\0', '\n', '?', '_', 'f', '\xFF'})
      use(std::string(file).replace(i, 1, 1, byte));
  }
}

}  // namespace
