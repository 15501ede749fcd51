/*
 * Checks how terms are classed, compared, matched and replaced, with tables of terms written as
 * text. In a pattern a backquote marks a name that may be bound; MatchPattern finds the bindings
 * and InstantiatePattern puts them into a replacement, together with the operands that the pattern
 * did not cover. The class of a term and the question whether two terms commute depend on
 * declarations, so the tests keep a TestRoot alive.
 */
#include "engine/terms/match.h"

#include <gtest/gtest.h>

#include "engine/names/term_class.h"
#include "tests/support/test_root.h"

namespace {

TEST(TermClass, FollowsFromTheParts) {
  const TestRoot root;
  using enum NameClass;
  // A bound variable does not make a term variable: the integral from 0 to 1 and the limit of x^2
  // are constants, but the limit of x*y still depends on y.
  const std::pair<const char*, NameClass> cases[] = {
      {"+()", Constant},           {"m1x2(1,2)", Matrix},
      {"|(A)", Variable},          {"c(x,y)", Matrix},
      {"*(x,p(x))", Operator},     {"*(p(x),y)", Variable},
      {";(f,3)", Constant},        {";(f,m1x2(x,1))", Variable},
      {"unknown", Operator},       {"`p", Operator},
      {"j(*(x,d,x))", Variable},   {"j(*(x,d,x),0,1)", Constant},
      {"l(x,0,^(x,2))", Constant}, {"l(x,0,*(x,y))", Variable},
      {")(x,=(x,t))", Variable},   {"x(t,t,1,9)", Constant}};
  for (const auto& [text, expected] : cases)
    EXPECT_EQ(TermClass(ReadCaseTerm(text)), expected) << text;
}

TEST(TermsCommute, UnlessMatricesOrOperatorsForbidIt) {
  TestRoot root;
  // Sets x and y apart from each other. So the derivative by x commutes with y but not with z, of
  // which nothing is known.
  root.let("I(m1x2(x,y))");
  const std::tuple<const char*, const char*, bool> cases[] = {
      {"A", "x", true},        {"A", "B", false},           {"A", "^(A,2)", true},
      {"p(x)", "y", true},     {"p(x)", ";(sin,x)", false}, {"p(x)", "z", false},
      {"s(t,1,9)", "c", true}, {"s(t,1,9)", "t", false},    {"m1x1(1)", "A", false}};
  for (const auto& [a, b, expected] : cases) {
    EXPECT_EQ(TermsCommute(ReadCaseTerm(a), ReadCaseTerm(b)), expected) << a << " " << b;
    // The answer must not depend on which term is asked about first.
    EXPECT_EQ(TermsCommute(ReadCaseTerm(b), ReadCaseTerm(a)), expected) << b << " " << a;
  }
}

TEST(TermsEqual, ExactlyAndNumerically) {
  const TestRoot root;
  // The first bool is for exact equality, the second for numerical. An integer 2 and a real 2.0
  // differ in the first, yet reals 1e-15 apart do not. The sum of 1.0e308 and 1.5e308 would
  // overflow, which must not make them equal.
  const std::tuple<const char*, const char*, bool, bool> cases[] = {
      {"((x)", "x", true, true},
      {"2", "2.0", false, true},
      {"1.0", "1.000000000000001", true, true},
      {"1.0e308", "1.5e308", false, false},
      {"?", "?", false, true},
      {"+(x,y)", "+(y,x)", false, false},
      {"m1x2(1,2)", "m2x1(1,2)", false, false},
      {"l+(x,0,x)", "l-(x,0,x)", false, false}};
  for (const auto& [a, b, exactly, numerically] : cases) {
    EXPECT_EQ(TermsEqual(ReadCaseTerm(a), ReadCaseTerm(b)), exactly) << a;
    EXPECT_EQ(TermsEqualNumerically(ReadCaseTerm(a), ReadCaseTerm(b)), numerically) << a;
  }
  // Passes where each term has the opposite sign of its counterpart; two identical sums do not.
  EXPECT_TRUE(SumsEqualTermwise(ReadCaseTerm("+(a,-(b))"), ReadCaseTerm("+(-(a),b)")));
  EXPECT_FALSE(SumsEqualTermwise(ReadCaseTerm("+(a,b)"), ReadCaseTerm("+(a,b)")));
}

TEST(MatchPattern, RewritesWhatItCoversAndKeepsTheRest) {
  const TestRoot root;
  const std::size_t handles = LiveHandleCount();
  // Names are choosy: `n refuses 4.5, `a refuses x, and a name used twice must meet the same term
  // twice. Operands may be left over at the top but not deeper down, so x+2 is not found under the
  // root of x+2+y. Factors that commute may be passed over, as x between A and B, but not the
  // matrix M. In a sum M is no obstacle.
  const struct {
    const char *term, *pattern, *replacement, *expected;
  } cases[] = {
      {"^(x,4)", "^(`x,`n)", ":(`n,`x)", ":(4,x)"},
      {"^(x,4.5)", "^(`x,`n)", "1", "no match"},
      {";(sin,x)", ";(sin,`a)", "1", "no match"},
      {"/(x,y)", "/(`p,`p)", "1", "no match"},
      {"/(2,c)", "/(`A,`7)", ":(`7,`A)", ":(c,2)"},
      // The binding of the failed attempt in order must not stay.
      {"+(2,x)", "+(`p,2)", "`p", "x"},
      {"+(y,x,z,2)", "+(x,2)", "w", "+(y,w,z)"},
      {"%(+(x,2,y))", "%(+(x,2))", "w", "no match"},
      {"%(*(2,x,c))", "%(*(`a,x))", "`a", "*(2,c)"},
      // The first sine is not the one that fits.
      {"+(;(sin,x),;(sin,y),;(cos,y))", "+(;(sin,`p),;(cos,`p))", ";(f,`p)", "+(;(sin,x),;(f,y))"},
      {"*(2,c,;(sin,*(2,x)))", "*(`a,;(sin,*(`a,x)))", "w", "*(w,c)"},
      {"*(A,x,B)", "*(A,B)", "M", "*(M,x)"},
      {"*(A,M,B)", "*(A,B)", "w", "no match"},
      {"*(B,A)", "*(A,B)", "w", "no match"},
      {"+(A,M,B)", "+(A,B)", "w", "+(w,M)"},
      {"*(p(x),2,3)", "*(3,2,p(x))", "w", "*(w,1)"},
      {"+(1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,17)", "+(2,1)", "w", "no match"},
  };
  for (const auto& [term, pattern, replacement, expected] : cases) {
    std::string result = "no match";
    const OwnedTerm wanted = ReadCaseTerm(pattern);
    // The term read here is gone before the match is used in the next line, so the match has to
    // hold its bindings itself.
    if (const auto match = MatchPattern(ReadCaseTerm(term), wanted))
      result = CaseText(OwnedTerm(InstantiatePattern(ReadCaseTerm(replacement).release(), *match)));
    EXPECT_EQ(result, expected) << term << " against " << pattern;
  }
  EXPECT_EQ(LiveHandleCount(), handles);
}

TEST(SubstituteSubterm, DoesNotLookIntoWhatItHasPutIn) {
  const TestRoot root;
  // The replacement contains x again, so searching it too would never end.
  const OwnedTerm result(SubstituteSubterm(ReadCaseTerm("+(x,^(x,2))").release(), ReadCaseTerm("x"),
                                           ReadCaseTerm("-(x)")));
  EXPECT_EQ(CaseText(result), "+(-(x),^(-(x),2))");
}

}  // namespace
