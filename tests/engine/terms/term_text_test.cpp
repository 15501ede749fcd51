/*
 * Checks the reading and writing of terms as text from three sides: fixed inputs with their
 * expected trees, inputs that must be refused, and random terms that must survive being written
 * and read again. Parsed turns a text into the notation of the expected trees and also words the
 * message when a random term comes back changed. The count of live handles shows that refused
 * input leaves nothing behind.
 */
#include "engine/terms/term_text.h"

#include <gtest/gtest.h>

#include <random>

#include "engine/terms/build.h"
#include "tests/support/compare.h"
#include "tests/support/notation.h"

namespace {

std::string Parsed(std::string_view text) { return CaseText(OwnedTerm(ParseTermText(text).term)); }

TEST(TermText, ReadsWhatPeopleType) {
  // Powers group to the right and quotients to the left; a minus after ^ takes the whole power
  // behind it, so 2^-3^2 is 2^(-(3^2)). 2147483647 still becomes an integer leaf, while the next
  // number is read as a real.
  const std::pair<const char*, const char*> cases[] = {
      {"2x - 3 sin(x)", "+(*(2,x),-(*(3,;(sin,x))))"},
      {"x^-2 y", "*(^(x,-(2)),y)"},
      {"2^3^2", "^(2,^(3,2))"},
      {"2^-3^2", "^(2,-(^(3,2)))"},
      {"cos^-1 (x)/2", "/(;(^(cos,-(1)),x),2)"},
      {"a/b/c", "/(/(a,b),c)"},
      {"1...3", ":(1,3)"},
      {"2e + .5e1", "+(*(2,e),5.0)"},
      {"2147483647 + 2147483648", "+(2147483647,2147483648.0)"}};
  for (const auto& [text, expected] : cases) EXPECT_EQ(Parsed(text), expected);
}

TEST(TermText, RefusesWhatIsNoTermAndKeepsNothingOfIt) {
  const std::size_t handles = LiveHandleCount();
  std::string chain = "x", tower = "x";
  // The two texts nest in opposite directions, since / groups to the left and ^ to the right, so
  // both ways of growing very deep are tried.
  for (int i = 0; i < 100000; ++i) chain += "/x", tower += "^x";
  for (const std::string& text : {std::string(),
                                  {"x +"},
                                  {"(x"},
                                  {"a < b < c"},
                                  {"[1, 2; 3]"},
                                  {"Root[x]"},
                                  {"Nope[x]"},
                                  {"x\\4"},
                                  {"1e999"},
                                  std::string(32, 'x'),
                                  std::string(100000, '('),
                                  chain,
                                  tower})
    EXPECT_EQ(Parsed(text), "null") << text.substr(0, 20);
  // Positions count from 0, which makes the * character 4.
  EXPECT_EQ(ParseTermText("x + * y").errorPosition, 4u);
  EXPECT_EQ(LiveHandleCount(), handles);
}

Term RandomTerm(std::mt19937& random, int depth) {
  const auto below = [&](int n) { return static_cast<int>(random() % n); };
  if (depth == 0 || below(6) == 0) {
    constexpr const char* kNames[] = {"x", "e", "Sqrt", "\xB9", "1st", "a b", ""};
    switch (below(7)) {
      case 0:
      case 1: return NewIntegerTerm(below(20));
      case 2: return NewRealLeaf(std::ldexp(below(9), below(200) - 100));
      case 3: return below(2) ? NewWildcardTerm("a7+"[below(3)]) : NewPlaceholderTerm();
      case 4: return NewNumeralTerm(below(2) ? "2.50" : "");
      default: return NewNameTerm(kNames[below(std::size(kNames))]);
    }
  }
  // A kind is drawn as often as its character stands here, so ; comes four times as often as :
  // does.
  constexpr std::string_view kKinds = "++**--//^^^;;;;__!!:=<\\%(|$lpm";
  const Kind kind{kKinds[below(kKinds.size())]};
  Term term = kind == Kind::Matrix ? NewMatrixTerm(1 + below(2), 1 + below(2))
              : kKindClassTable[kind] == KindShape::Nary
                  ? NewNaryTerm(kind, below(4))
                  : NewNaryTerm(kind, kind == Kind::Root ? 2 : KindOperandCount(kind));
  // The depth falls by one with each level and 0 gives a leaf, so a start at 4 puts at most four
  // operators above a leaf.
  return MapChildren(term, [&](Term) { return RandomTerm(random, depth - 1); });
}

TEST(TermText, EveryTermReadsBackAsItWas) {
  std::mt19937 random(1);
  for (int i = 0; i < 20000; ++i) {
    const OwnedTerm term(RandomTerm(random, 4));
    const std::string text = TermText(term);
    ASSERT_TRUE(SameTree(OwnedTerm(ParseTermText(text).term), term))
        << CaseText(term) << " is written " << text << " and read " << Parsed(text);
  }
}

}  // namespace
