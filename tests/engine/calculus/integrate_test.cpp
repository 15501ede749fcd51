/*
 * Tests integration by differentiating answers back, by exact texts for special forms, and by the
 * side effects of the search, such as new constants, recorded sources and live handles. The
 * helpers at the top turn an integrand into a finished integral and compare an answer with its
 * integrand at sample points. The table test runs all loaded rules through them, leaving out those
 * whose answers are unfinished. Other tests change engine options first, because these decide
 * which forms the integrator gets to see.
 */
#include "engine/calculus/integrate.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <complex>

#include "engine/algebra/formula.h"
#include "engine/calculus/integral_rules.h"
#include "engine/names/declarations.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/name_values.h"
#include "engine/terms/error_term.h"
#include "engine/terms/host.h"
#include "engine/terms/options.h"
#include "engine/terms/sources.h"
#include "engine/terms/term_text.h"
#include "tests/support/compare.h"
#include "tests/support/test_root.h"

using namespace formula;

namespace {

bool IsIntegral(Term term) { return Is(term, Kind::Integral); }

OwnedTerm IntegralByX(const std::string& integrand) {
  return Own(SimplifyForCommand(ReadCaseTerm("j(*(" + integrand + ",d,x))").release()));
}

// Each integral becomes its integrand, or 0.
OwnedTerm WithoutIntegrals(OwnedTerm term, bool keepIntegrands) {
  // An integral is replaced whole and its inside is not searched, so an integral nested in a kept
  // integrand would remain.
  if (!IsIntegral(term)) {
    ChangeChildren(
        term, [&](OwnedTerm part) { return WithoutIntegrals(std::move(part), keepIntegrands); });
    return term;
  }
  Term product = Child(term, 0);
  // The product ends in d and the variable, so dropping the last two factors leaves the integrand.
  return keepIntegrands ? Own(CopyChildRange(product, 0, ChildCount(product) - 2)) : Int(0);
}

// Of the term and all its parts: outside that, a right answer may lie on another branch.
bool IsRealThroughout(Term term) {
  const auto value = FiniteValueOf(term);
  // The first child of an application is the function, which has no value of its own, so the check
  // starts at its argument. The parts matter because a square root squared is real at x = -0.63
  // although the root is not.
  const auto operands = Children(term).subspan(Is(term, Kind::Application) ? 1 : 0);
  return value && value->im == 0 && std::ranges::all_of(operands, IsRealThroughout);
}

// Returns the number of points compared. In a reduction formula F + k (the integral of g), F must
// have the derivative f - k g.
int ExpectAntiderivative(Term answer, Term f, Term x) {
  constexpr double kStep = 3e-6;
  // Splits F + k (integral of g) into F and k g. For x^2 e^x the answer may be x^2 e^x - 2
  // (integral of x e^x). Then F' is x^2 e^x + 2x e^x, rest is -2x e^x, and their sum is the
  // integrand again.
  const OwnedTerm closed = WithoutIntegrals(Copy(answer), false);
  const OwnedTerm rest = WithoutIntegrals(Copy(answer), true) - Copy(closed);
  NameValueScope xValue(x);
  const auto at = [&](Term term, double point) {
    xValue.set(point);
    const auto [re, im] = EvaluateToComplex(term);
    return std::complex(re, im);
  };
  int compared = 0;
  for (const double point : {-2.71, -0.63, -0.29, 0.23, 0.61, 1.37, 2.83}) {
    // This call also sets x to the point, and the check on the next line reads that value.
    // Exchanging the two would test the integrand at an earlier point.
    const auto expected = at(f, point);
    if (!IsRealThroughout(f)) continue;
    ++compared;
    // A central difference of complex values: a constant imaginary part, as in the logarithm of a
    // negative number, cancels out.
    const auto slope = (at(closed, point + kStep) - at(closed, point - kStep)) / (2 * kStep);
    EXPECT_LE(std::abs(slope + at(rest, point) - expected), 1e-5 * (1 + std::abs(expected)))
        << "at " << point;
  }
  return compared;
}

TEST(IntegralTable, EveryAnswerDifferentiatesBackToItsIntegrand) {
  const TestRoot root;
  const OwnedTerm x = ReadCaseTerm("x");
  // Between them they reach both signs of the usual discriminants.
  constexpr std::string_view kLetters = "abcdpqmn";
  // Values go to the letters in order, so the first row means a=2, b=3, c=1.5 and so on. There
  // b^2-4ac is 9-12 = -3, while the third row gives 6.25-1.2 = 5.05.
  const char* const rows[] = {"m1x8(2,3,1.5,1,3,1,4,3)", "m1x8(1.5,0.5,2,2,0.5,3,3,4)",
                              "m1x8(0.75,2.5,0.4,3,2,0.5,5,5)"};
  const std::vector<IntegralRule> rules = LoadIntegralRuleTable();
  EXPECT_EQ(rules.size(), 1351u);

  for (const IntegralRule& rule : rules) {
    // An answer that is a sum ending in a placeholder is incomplete and cannot be differentiated
    // back.
    if (Is(rule.answer, Kind::Sum) && IsPlaceholderTerm(LastChild(rule.answer))) continue;
    int checked = 0;
    for (const char* row : rows) {
      const OwnedTerm values = ReadCaseTerm(row);
      LetterValues letters;
      for (int i = 0; i < ChildCount(values); ++i) letters[kLetters[i]] = {Child(values, i)};
      SCOPED_TRACE("entry " + std::to_string(rule.number) + " with " + row);
      // A rule may give no answer for some letter values, and that row is then skipped.
      if (const OwnedTerm answer = AnswerOfRule(rule, letters, x))
        checked += ExpectAntiderivative(answer, InstantiateFormula(rule.integrand, letters, x), x);
    }
    // Skipped rows and points must not add up to a rule that passes without one comparison.
    EXPECT_GT(checked, 0) << "entry " << rule.number;
  }
}

TEST(IntegralTable, ServesEveryNotebookWithoutAQuestion) {
  // The second pass has a new root, so an answer still bound to a declaration of the first
  // notebook would fail the check on the parent below.
  for (int notebook = 0; notebook < 2; ++notebook) {
    const TestRoot root;
    gEngineHost.introduceName = [](Predefined, const std::string&, bool) {
      ADD_FAILURE() << "the user was asked";
      return std::optional<std::string>();
    };
    // With the declaration gone, the integrator has to put arctan back into this notebook by
    // itself, without calling the host.
    FreeTerm(
        RemoveChild(root.root(), IndexInParent(FindPredefinedDeclaration(Predefined::Arctan))));
    const OwnedTerm result = IntegralByX("/(1,+(^(x,2),1))");
    ASSERT_EQ(CaseText(result), ";(arctan,x)");
    EXPECT_EQ(Parent(DeclarationOf(Child(result, 0))), root.root());

    // Where the name means something else, the integral stays.
    NumberOfDeclaration(FindPredefinedDeclaration(Predefined::Arctan)) = Predefined::None;
    EXPECT_TRUE(IsIntegral(IntegralByX("/(1,+(^(x,2),1))")));
  }
}

TEST(Integrate, AutoCasingAddsOneConstant) {
  const TestRoot root;
  gAutoCasing = true;
  for (const char* integrand :
       {"+(x,5)", "*(x,;(sin,x))", "*(^(x,3),^(e,x))", "/(1,^(+(^(x,2),-(10)),/(3,2)))"}) {
    gEngineOptions->subscriptCounter = 0;
    const std::string text = TermText(IntegralByX(integrand));
    EXPECT_NE(text.find("C_1"), text.npos) << text;
    // A counter of 1 shows that a single constant was generated, even where the method solves
    // further integrals on the way.
    EXPECT_EQ(gEngineOptions->subscriptCounter, 1) << text;
  }
}

TEST(Integrate, UnsimplifiedPowersDoNotDivideByZero) {
  const TestRoot root;
  // Without repeated simplification the power 1 reaches the rules as written. The general power
  // rule would divide by 1-1 and the exponential rule by ln 1, both 0, so these cases need their
  // own answers.
  gRepeatSimplify = false;
  EXPECT_EQ(CaseText(IntegralByX("/(1,^(x,1))")), ";(ln,x)");
  EXPECT_EQ(CaseText(IntegralByX("$(x,-(1))")), ";(ln,x)");
  EXPECT_EQ(CaseText(IntegralByX("^(1,x)")), "x");
}

TEST(Integrate, WithoutAutoSimplifyTheLimitsAreCheckedButNotPutIn) {
  const TestRoot root;
  gRepeatSimplify = false;
  EXPECT_EQ(CaseText(Simplified(ReadCaseTerm("j(*(x,d,x),0,1)"))),
            ")(*(/(1,2),^(x,2)),=(x,0),=(x,1))");
  // Putting the limits into -1/x would give -2, but the integrand has a pole at 0 between them, so
  // the integral must stay.
  EXPECT_TRUE(IsIntegral(Simplified(ReadCaseTerm("j(*(^(x,-(2)),d,x),-(1),1)"))));
}

TEST(Integrate, RationalFunctionsDifferentiateBack) {
  const TestRoot root;
  // The first denominator has no real roots, the second splits into two linear factors and x^2+1,
  // and the third is -x(x^2+4), with a negative leading coefficient. The first and third must be
  // divided out before being split.
  for (const std::string f : {"/(+(^(x,3),1),+(*(2,^(x,2)),x,3))", "/(1,+(^(x,4),-(1)))",
                              "/(+(^(x,4),2),+(-(^(x,3)),-(*(4,x))))"}) {
    const OwnedTerm result =
        Stabilized(Own(IntegrateRationalIntegral(ReadCaseTerm("j(*(" + f + ",d,x))").release())));
    EXPECT_FALSE(Contains(result, IsIntegral)) << f;
    EXPECT_EQ(DifferenceInDerivative(result, ReadCaseTerm(f), ReadCaseTerm("x")), "") << f;
  }
}

TEST(Integrate, LookingBetweenLimitsUsesOnlyTheDefinitionsThatMatter) {
  TestRoot root;
  Term pole = root.let("=(c,5)"), factor = root.let("=(k,2)"), end = root.assume("=(t,3)");
  const OwnedTerm conclusion(NewStatementNode(Kind::Conclusion));
  // While this is set, definitions used in the work are recorded as sources of the conclusion. It
  // is declared after the conclusion and so is reset before that is freed.
  const ScopedSet computing(gComputingStatement, conclusion.get());

  // The pole lies at c, so c=5 is needed to see that it is outside 0 to 1. The factor k cannot
  // move it and must not become a source.
  EXPECT_FALSE(IsIntegral(Stabilized(ReadCaseTerm("j(*(k,/(1,+(x,-(c))),d,x),0,1)"))));
  EXPECT_TRUE(HasSource(conclusion, pole));
  EXPECT_FALSE(HasSource(conclusion, factor));
  // Here the upper limit is a name, and the range to look through is known only from t=3.
  EXPECT_FALSE(IsIntegral(Stabilized(ReadCaseTerm("j(*(/(1,%(x)),d,x),0,t)"))));
  EXPECT_TRUE(HasSource(conclusion, end));
}

TEST(Integrate, LeaksNothingAlsoWhenItFails) {
  const TestRoot root;
  const std::string passedOver = "/(1,+(*(4,^(x,2)),-(1)))";
  IntegralByX(passedOver);  // loads the table
  const std::size_t handles = LiveHandleCount();
  IntegralByX(passedOver);
  Stabilized(ReadCaseTerm("+(j(*(;(ln,x),d,x),0,1),j(*(;(tan,x),d,x),0,2))"));
  gRepeatSimplify = false;
  const auto failing = [] {
    // The second part fails because c is a constant, with other parts before and after it that
    // must be freed too.
    Simplified(ReadCaseTerm("j(+(*(x,;(sin,x),d,x),*(y,d,c),*(y,d,y)))"));
  };
  EXPECT_EQ(oCatchError(failing), Message::ConstantDifferential);
  ClearErrorTerm();
  EXPECT_EQ(LiveHandleCount(), handles);
}

}  // namespace
