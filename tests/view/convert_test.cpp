/*
 * Checks how terms become boxes for display. Structure converts a term and returns the byte code
 * of the boxes, so that layouts can be compared as short strings, while FirstStyle looks at the
 * style of the first character. The last test covers terms that cannot be displayed, alone and
 * inside a theory.
 */
#include "view/convert.h"

#include <gtest/gtest.h>

#include "boxes/code/code.h"
#include "engine/names/declarations.h"
#include "engine/terms/build.h"
#include "engine/terms/selection_code.h"
#include "portable/runtime/error.h"
#include "tests/support/test_root.h"
#include "view/view_calls.h"

namespace {

// The byte code without its frame and without styles.
std::string Structure(Term term) {
  const ExprPtr boxes = ConvertTermToExpr(term);
  // Styles are levelled because they have a test of their own; the code must also be readable
  // again before its outer frame is cut off.
  ForEachBox(*boxes, [](eExpr& box) {
    if (auto* character = BoxAs<eChar>(&box)) character->style = StyleId::Inherit;
  });
  const std::string code = ExprCodeText(*boxes);
  EXPECT_NE(ReadExprCodeFromBytes(code), nullptr) << code;
  const std::size_t start = code.find('[') + 1;
  return code.substr(start, code.rfind(']') - start);
}

ExprStyle FirstStyle(std::string_view text) {
  const ExprPtr row = ConvertTermToExpr(ReadCaseTerm(text));
  ExprStyle style = UnpackStyle(BoxAs<eChar>(row->child(0))->style);
  // The ink is cleared so that a difference in colour does not count.
  style.ink = 0;
  return style;
}

}  // namespace

TEST(Convert, TermsReadAsInTheStatementView) {
  const TestRoot root;
  // Powers show the slots of X: base, below, above, so x with index 1,2 and exponent 3 fills all
  // three. The first two cases differ in brackets, which a fraction makes needless, and yield the
  // same code.
  const std::pair<const char*, const char*> cases[] = {
      {"/(+(a,b),2)", "Q![wa;ptw+;ptwb;][w2;]."},
      {"/(((+(a,b)),((2))", "Q![wa;ptw+;ptwb;][w2;]."},
      {"^(((a),((b))", "X [K1[wa;].][][wb;]."},
      {"*(2,+(a,-(b)))", "w2;K1[wa;ptw-;ptwb;]."},
      {"-(+(a,-(+(b,-(+(x,y))))))", "w-;K1[wa;ptw-;ptKb!W[wb;ptw-;ptKb B[wx;ptw+;ptwy;].].]."},
      {"*(x,2)", R"(wx;ptw\D7;ptw2;)"},
      {"^(_(x,m1x2(1,2)),3)", "X [wx;][w1;w,;psw2;][w3;]."},
      {"1.5e-30", R"(w1.5;w\B4;X [w10;][][w-;w30;].)"},
      {"[(`p,inf)", R"(X)[wp;][w?;].psw\A3;psw\A5;)"},
      {";(max,m1x2(x,?))", "wmax;K1[wx;w,;psw?;]."},
      {"|(m2x1(a,b))", R"(Kb S[G"![wa;][wb;].].)"},
      {"((m2x1(a,b))", R"(K1[G"![wa;][wb;].].)"},
      {"j(*(x,d,x),0,1)", "I [wx;ptwd;wx;][w0;][w1;]."},
      {"*(s(t,1,9),t)", R"(X*[w\E5;][wt;w=;w1;][w9;].ptwt;)"},
      {"x(a,t,1,9)", R"(X.[wa;][w\D5;][wt;w=;w1;][w9;].)"},
      {"l+(x,0,y)", R"(X.[wy;][wlim;][wx;w\AE;X [w0;][][w+;].][].)"},
      {")(y,=(x,1))", "X [K#[wy;].][wx;psw=;psw1;][]."},
      {"*(p(x),$(y,3))", R"(X [wD;][wx;][].ptR [wy;][w3;].)"}};
  for (const auto& [term, expected] : cases)
    EXPECT_EQ(Structure(ReadCaseTerm(term)), expected) << term;
}

TEST(Convert, OnlyNamesOfOneLetterSlant) {
  const TestRoot root;
  EXPECT_EQ(FirstStyle("x"), StyleOf(StandardStyle::Italic));
  EXPECT_EQ(FirstStyle("f"), StyleOf(StandardStyle::Italic));
  EXPECT_EQ(FirstStyle("pi"), StyleOf(StandardStyle::ItalicSymbol));
  for (const char* upright : {"sin", "speed", "2"})
    EXPECT_EQ(FirstStyle(upright), StyleOf(StandardStyle::Upright)) << upright;
}

TEST(Convert, ATheoryLeavesOutWhatCannotBeShown) {
  TestRoot root;
  const OwnedTerm theory(NewCaseTheoryNode());
  const Term pageBreak = NewPageBreak();
  AppendChild(theory, pageBreak);
  root.assume("=(x,1)", theory);
  // Inside a theory the page break is passed over silently; converted by itself, it raises an
  // error.
  EXPECT_EQ(Structure(theory), "P!!(wx;psw=;psw1;).");
  EXPECT_EQ(oCatchError([&] { ConvertTermToExpr(pageBreak); }), Message::CannotTypeset);

  // Static because the hook is set from a lambda without captures, and reset because the value
  // would last into a repeated run.
  static int recorded;
  recorded = 0;
  const ScopedSet recorder(gViewCalls.newPictureOfExpr, [](eExpr&) -> WinUfo* {
    ++recorded;
    return nullptr;
  });
  // The page break must not reach the recorder, so the count is 1, from the statement.
  for (const Term term : {pageBreak, LastChild(theory)}) TermToPicture(term, kSelectWhole);
  EXPECT_EQ(recorded, 1);
}
