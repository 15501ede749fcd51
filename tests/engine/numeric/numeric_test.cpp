/*
 * Checks numeric evaluation from text to number: a term is read in prefix notation, evaluated, and
 * its value or the Message it raises is compared. Statements entered with let give names their
 * values for the rest of a test, so their order matters. Several tests also look at what an
 * evaluation leaves behind, whether it ended or was broken off: values on the stack, live handles,
 * the error term and the variables of sums and integrals. Other parts go the other way, from
 * decimals to exact terms, or step variables through ranges and grids.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "engine/numeric/analysis/recognize.h"
#include "engine/numeric/calculate.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/functions/builtins.h"
#include "engine/numeric/functions/special_functions.h"
#include "engine/numeric/operators.h"
#include "engine/numeric/range.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/memo.h"
#include "engine/terms/sources.h"
#include "tests/support/test_root.h"

namespace {

using testing::ElementsAre;

class Numeric : public testing::Test, protected TestRoot {
 protected:
  static double valueOf(std::string_view text) { return EvaluateToReal(ReadCaseTerm(text)); }
  static Message errorOf(const char* text) {
    // The value is dropped, so an evaluation that succeeds gives Message::None here.
    return oCatchError([&] { valueOf(text); });
  }
  // The recogniser returns an empty term for a number it finds no form for, which shows as "none";
  // extended admits more forms, such as the cube root of 2.
  static std::string exact(double x, bool extended = false) {
    const OwnedTerm term(RecognizeExactValue(x, extended));
    return term.get() ? CaseText(term) : "none";
  }
};

TEST_F(Numeric, ANestedEvaluationLeavesTheOuterValuesEvenWhenTheStackOverflows) {
  const EvalScope outer(EvalMode::Constants);
  PushReal2Vector({1, 2});
  PushComplex({3, 4});
  // The swap brings the vector to the top, which is why Pop2Vector has to come before PopComplex
  // below.
  SwapTopValues();
  EXPECT_EQ(oCatchError([] {
              const EvalScope inner;
              // The loop has no end of its own: only the error of the full stack leaves it, and
              // unwinding then closes the inner scope.
              for (;;) PushMatrix(ValueType::Real, 200, 200);
            }),
            Message::ValueStackFull);
  EXPECT_EQ(valueOf("+(1,1)"), 2);
  EXPECT_EQ(gEvalMode, EvalMode::Constants);
  EXPECT_THAT(Pop2Vector(), ElementsAre(1, 2));
  EXPECT_EQ(PopComplex(), Complex(3, 4));
  // Both outer values have been taken by now, so one more pop must raise an error instead of
  // reading on below them.
  EXPECT_EQ(oCatchError(PopReal), Message::TooAbstract);
}

TEST_F(Numeric, LargeMatricesInvertAndOversizedOnesAreRefused) {
  constexpr int n = 200;
  const EvalScope scope;
  const StackValue shift = PushMatrix(ValueType::Integer, n, n);
  // This is a cyclic shift times 2. Element 1, in row 0 and column 1, is 2, so the inverse has 0.5
  // at element 200, in row 1 and column 0.
  for (int i = 0; i < n * n; ++i) shift.setElement(i, (i / n + 1) % n == i % n ? 2 : 0);
  ReciprocalTopValue();
  const StackValue inverse = PopRawValue();
  for (int i = 0; i < n * n; ++i)
    ASSERT_EQ(inverse.element(i).re, (i % n + 1) % n == i / n ? 0.5 : 0);

  // A matrix of 200 by 200 passed above; here a single row is refused for its 256 columns although
  // it has far fewer elements.
  const OwnedTerm wide(NewMatrixTerm(1, 256));
  for (int i = 0; i < 256; ++i) SetChild(wide, i, NewOneTerm());
  EXPECT_EQ(oCatchError([&] { EvaluateTerm(wide); }), Message::MatrixTooLarge);
}

TEST_F(Numeric, ErrorsPointAtTheInnermostTerm) {
  const OwnedTerm term = ReadCaseTerm("+(1,d(2,3))");
  EXPECT_EQ(oCatchError([&] { EvaluateToReal(term); }), Message::BadDotProduct);
  // The comparison is by identity: the error term must be the operand itself, neither the sum
  // around it nor a copy.
  EXPECT_EQ(gErrorTerm, Child(term, 1));

  let("=(x,3)");
  const OwnedTerm open = ReadCaseTerm("+(x,y)");
  const OwnedTerm closed = ReadCaseTerm("+(1,x)");
  EXPECT_EQ(FindValuelessVariable(open), Child(open, 1));
  // Here x is the only variable and has the value 3, yet it is what comes back. A result from this
  // function is therefore no proof that a value is missing.
  EXPECT_EQ(FindValuelessVariable(closed), Child(closed, 1));
}

TEST_F(Numeric, EscapeEndsIterationsAndLeavesNothingBehind) {
  // The definition has no base case, so f(0.5) goes on to f(-0.5), f(-1.5) and so forth until
  // Escape stops it.
  let("=(;(f,`n),*(`n,;(f,+(`n,-(1)))))");
  // The comma operator clears the error term before counting. The same call stands before the
  // count at the end, so that a term kept for the last error does not spoil the comparison.
  const size_t handles = (ClearErrorTerm(), LiveHandleCount());
  for (const char* text : {"*(s(x,1,2000000000),x)", "j(*(;(sin,*(1.0e9,x)),d,x),0,1)",
                           "l(x,0,*(s(t,1,2000000000),x))",
                           ";(SolveNewton,m1x3(+(^(x,2),1),2,2000000000))", ";(f,0.5)"}) {
    {
      // Being static, the counter can be used by a lambda without captures; it also survives from
      // one text to the next and so must be reset.
      static int polls;
      polls = 0;
      gPollCount = 0;  // as for each command; later calls of the poll would look at the clock
      // The first poll reports nothing and the second reports Escape, so the break comes in the
      // midst of the work and not at its start.
      const ScopedSet escape(gPollCalls.takeEscape,
                             [] { return ++polls > 1 ? WaitingKey::Escape : WaitingKey::None; });
      EXPECT_EQ(oCatchError([&] { FreeTerm(CalculateTerm(ReadCaseTerm(text).release())); }),
                Message::UserBreak)
          << text;
    }
    // The block has ended, so Escape is no longer pending. The broken sum or integral must not
    // have left its last x behind as a value.
    EXPECT_EQ(errorOf("x"), Message::NoValue) << text;
  }
  EXPECT_EQ(errorOf("*(d,x)"), Message::NoValue);
  // The function is linear, so a single Newton step from 0 lands exactly on 4. This shows that the
  // solver still works after it was interrupted.
  EXPECT_EQ(valueOf(";(SolveNewton,m1x3(+(x,-(4)),0,1))"), 4);
  ClearErrorTerm();
  EXPECT_EQ(LiveHandleCount(), handles);
}

TEST_F(Numeric, CalculateLeavesTheVariablesOfDerivativesAndDifferentials) {
  let("=(x,3)");
  // Though x has the value 3, it is what these terms differentiate or integrate by; putting 3 in
  // its place would make nonsense of them, so the text must come back unchanged.
  for (const char* text : {"*(p(x),+(x,a))", "*(a,d,x)"})
    EXPECT_EQ(CaseText(OwnedTerm(CalculateTerm(ReadCaseTerm(text).release()))), text);
}

// With two mentions in each link, such a chain would otherwise take longer than anybody lives.
TEST_F(Numeric, AChainOfNamesIsComputedOnceForEachStatementThatNeedsItsSources) {
  // Each link is the mean of its predecessor and itself, so the whole chain equals x. Following
  // both mentions each time would take 2^60, about 1.2e18, evaluations.
  constexpr int kLinks = 60;
  const auto link = [](int n) { return "_(b," + std::to_string(n) + ")"; };
  let("=(_(b,0),x)");
  for (int n = 1; n <= kLinks; ++n)
    let("=(" + link(n) + ",/(+(" + link(n - 1) + "," + link(n - 1) + "),2))");
  const std::string last = link(kLinks);
  // With the chain equal to x, this is the integral of x from 0 to 4; the next two are the limit
  // of sin(x)/x and the positive root of x^2 - 2.
  EXPECT_NEAR(valueOf("j(*(" + last + ",d,x),0,4)"), 8, 1e-9);
  EXPECT_NEAR(valueOf("l(x,0,/(;(sin," + last + ")," + last + "))"), 1, 1e-9);
  EXPECT_NEAR(valueOf(";(SolveNewton,m1x3(+(^(" + last + ",2),-(2)),1,20))"), std::sqrt(2), 1e-9);

  let("=(x,3)");
  const MemoSession session;
  const OwnedTerm conclusions[] = {OwnedTerm(NewStatementNode(Kind::Conclusion)),
                                   OwnedTerm(NewStatementNode(Kind::Conclusion))};
  // Both conclusions share one memo session. The second may find its values ready, but it must
  // still be given its own sources: 62 statements, namely b0, sixty links and x = 3.
  for (Term conclusion : conclusions) {
    const ScopedSet computing(gComputingStatement, conclusion);
    EXPECT_EQ(valueOf(last), 3);
    EXPECT_GT(Sources(conclusion).size(), kLinks);
  }
}

TEST_F(Numeric, ACallThatTakesLongIsMadeOnceForTheSameValues) {
  constexpr int kLinks = 3;
  const auto call = [](int n, std::string_view argument) {
    return ";(_(f," + std::to_string(n) + ")," + std::string(argument) + ")";
  };
  // The function f0 is a times its argument, and each later one is the mean of 500 equal calls of
  // the one before. Without reuse, three levels cost 500^3 = 1.25e8 calls for each sample.
  let("=(" + call(0, "`x") + ",*(a,`x))");
  for (int n = 1; n <= kLinks; ++n)
    let("=(" + call(n, "`x") + ",/(*(s(t,1,500)," + call(n - 1, "`x") + "),500))");
  // The argument stays 3 while a varies, so a kept result must be tied to the value of a as well:
  // the integral of 3a from 0 to 2 is 6. Below, the argument varies instead.
  EXPECT_NEAR(valueOf("j(*(" + call(kLinks, "3") + ",d,a),0,2)"), 6, 1e-9);
  let("=(a,1)");
  EXPECT_NEAR(valueOf("j(*(" + call(kLinks, "x") + ",d,x),0,2)"), 2, 1e-9);
}

TEST_F(Numeric, AQuotientOfDifferentialsActsOnlyOnItsOwnOperand) {
  OwnedTerm term = ReadCaseTerm(")(*(p(x,^(x,2)),x),=(x,3))");
  // Only x^2 belongs to the derivative, which gives 2x times x, or 18 at x = 3. If it took in the
  // factor behind it, the result would be 27.
  SetDerivativeStyle(Child(Child(term, 0), 0), DerivativeStyle::DOverDx);
  EXPECT_NEAR(EvaluateToReal(term), 18, 1e-8);
}

TEST_F(Numeric, TheEdgesOfAGraphHaveNames) {
  Term graph = NewGraphNode(Kind::Graph2D);
  SetChild(graph, FirstBodyChild(graph), ReadCaseTerm(":(-(1),3)").release());
  SetChild(graph, FirstBodyChild(graph) + 1, ReadCaseTerm(":(10,2)").release());
  AppendChild(root(), graph);
  // Names are now looked up as if they stood in the graph. Its second range runs from 10 down to
  // 2, and top is the end of that range, not the larger number.
  const ScopedSet inside(gNameContextTheory, graph);
  EXPECT_THAT(EvaluateToPoint3(ReadCaseTerm("m1x3(left,top,radius)")), ElementsAre(-1, 2, 3));
  EXPECT_THAT(valueOf("east"), testing::IsNan());
}

TEST_F(Numeric, RandomNumbersRepeatFromRunToRun) {
  const ScopedSet sequence(gRandomSeed);
  // The draws depend on their order, so another draw before or between them would change the
  // expected numbers. The second maps 0.4772 to the range from 10 to 12, giving 10.9544.
  EXPECT_NEAR(valueOf(";(Random,m1x2(0,1))"), 0.459903490689591, 1e-11);
  EXPECT_NEAR(valueOf(";(Random,m1x2(10,12))"), 10 + 2 * 0.477199424944, 1e-10);
}

TEST(Bessel, AgreesWithTheStandardLibrary) {
  for (const double order : {0., 1., 2., 7., 30., 0.25, 0.5, 2.7, 20.4}) {
    const double tolerance = order == std::floor(order) ? 1e-6 : 2e-9;
    for (const double x : {0.3, 1.9, 2.1, 5., 9., 45., 400.}) {
      SCOPED_TRACE(testing::Message() << "order " << order << " at " << x);
      const double j = std::cyl_bessel_j(order, x);
      const double y = std::cyl_neumann(order, x);
      // Below its order J is tiny, about 1e-57 for order 30 at 0.3, so only a relative bound means
      // anything there; further out it swings through zero and needs an absolute one.
      EXPECT_NEAR(BesselJ(order, x), j, tolerance * (x < order ? std::abs(j) : 1));
      EXPECT_NEAR(BesselY(order, x), y, tolerance * std::max(1., std::abs(y)));
      EXPECT_NEAR(BesselI(order, x) / std::cyl_bessel_i(order, x), 1, tolerance);
      EXPECT_NEAR(BesselK(order, x) / std::cyl_bessel_k(order, x), 1, tolerance);
    }
  }
}

TEST_F(Numeric, DecimalsAreRecognised) {
  const std::pair<double, const char*> plain[] = {{1. / 3, "/(1,3)"},
                                                  {-0.75, "/(-(3),4)"},
                                                  {0.123456, "/(1929,15625)"},
                                                  {M_PI / 180, "*(/(1,180),pi)"},
                                                  {-M_PI, "-(pi)"},
                                                  {M_E / 2, "*(/(1,2),e)"},
                                                  {M_SQRT1_2, "/(%(2),2)"},
                                                  {(1 + std::sqrt(5)) / 2, "+(/(1,2),/(%(20),4))"},
                                                  {1 - M_SQRT2, "+(1,-(%(2)))"},
                                                  {std::pow(2, 0.25), "^(2,/(1,4))"},
                                                  {std::cbrt(2), "none"},
                                                  {123456.789, "none"},
                                                  {1e-200, "none"},
                                                  {1e200, "none"}};
  for (const auto& [x, text] : plain) EXPECT_EQ(exact(x), text) << x;
  EXPECT_EQ(exact(std::cbrt(2), true), "^(2,/(1,3))");
  EXPECT_EQ(exact(-1.23456789123, true), "none");
  EXPECT_EQ(CaseText(OwnedTerm(RecognizeExactComplex({0.5, -1}))), "+(/(1,2),-(i))");

  const auto unCalculated = [](const char* text) {
    return CaseText(OwnedTerm(UnCalculateTerm(ReadCaseTerm(text).release())));
  };
  // Each decimal is replaced by itself: 9.8696 is pi squared and 1.6487 the root of e.
  EXPECT_EQ(unCalculated("+(*(9.869604401089358,x),1.6487212707001282,3.0e-14)"),
            "+(*(^(pi,2),x),^(e,/(1,2)),0)");
  // Only in a sum is a tiny number what rounding has left.
  EXPECT_EQ(unCalculated("*(1.6e-19,x)"), "*(*(/(8,5),^(10,-(19))),x)");
}

TEST_F(Numeric, WhateverIsRecognisedHasTheValue) {
  for (int n = 2; n < 5000; ++n) {
    const OwnedTerm term(RecognizeExactValue(std::log(n), true));
    // Not being recognised counts as a ratio of 1, so only a wrong form fails. Starting at n = 2
    // keeps the divisor from being zero.
    ASSERT_NEAR(term.get() ? EvaluateToReal(term) / std::log(n) : 1, 1, 1e-10) << n;
  }
}

TEST_F(Numeric, RangesStepTheirVariable) {
  const OwnedTerm term = ReadCaseTerm("=(x,:(0,0.3))");
  RangeSpec range;
  range.initFromTerm(term, 0.1, StepMode::Increment);
  // In doubles 0.3 / 0.1 is slightly below 3, so plain truncation would lose the last of the
  // points 0, 0.1, 0.2 and 0.3.
  EXPECT_EQ(range.pointCount(), 4);
  range.next();
  EXPECT_EQ(valueOf("x"), 0.1);
  // A step away from the end makes a range that is done at once, and starting it anew must also
  // take away the value 0.1 that x still had.
  range.initFromTerm(term, -0.1, StepMode::Increment);
  EXPECT_TRUE(range.isDone());
  EXPECT_EQ(errorOf("x"), Message::NoValue);

  let(">(x,0)");
  let("[(x,inf)");
  range.initFromBounds(Child(term, 0), -1, 3.7, 1, StepMode::Increment, RangeEnds::ClippedToWhole);
  // The assumption x > 0 rules out -1 and 0, and 3.7 is cut to a whole number, which leaves 1, 2
  // and 3.
  EXPECT_EQ(std::pair(range.from, range.to), std::pair(1., 3.));
  range.initFromBounds(Child(term, 0), -1, 1, 4, StepMode::Intervals, RangeEnds::AsGiven);
  EXPECT_EQ(range.step, 0.5);

  const std::tuple<const char*, double, Message> refused[] = {
      {"+(x,1)", 1, Message::BadRangeSpec},
      {"=(y,:(0,inf))", 1, Message::ValueNotFinite},
      {"=(y,:(0,1))", 0, Message::ZeroIncrement},
      {"=(y,:(0,1))", 1e-12, Message::NumberOutOfRange}};
  for (const auto& [text, step, error] : refused) {
    const OwnedTerm bad = ReadCaseTerm(text);
    EXPECT_EQ(
        oCatchError([&, step = step] { RangeSpec().initFromTerm(bad, step, StepMode::Increment); }),
        error);
  }
}

TEST_F(Numeric, RangeListsRunOverAGrid) {
  // Grid points are whole multiples of the step inside each range: x takes 1 and 2, and y three
  // values for each, hence 6. The last variable runs fastest, and returning false at number 4,
  // counted from 0, stops after five points.
  const OwnedTerm slanted = ReadCaseTerm("m1x2(=(x,:(0.5,2)),=(y,:(x,+(x,2.5))))");
  RangeSpecList list(slanted);
  EXPECT_EQ(list.averageSpan(), 2);
  EXPECT_EQ(list.prepareGrid(1), 6);
  std::vector<double> seen;
  list.sample([&](int number) {
    seen.push_back(valueOf("+(*(10,x),y)"));
    return number < 4;
  });
  EXPECT_THAT(seen, ElementsAre(11, 12, 13, 22, 23));

  // At x = 1 there are two values of y and at x = 2 three, but the grid was laid out for one fixed
  // count.
  const OwnedTerm triangle = ReadCaseTerm("m1x2(=(x,:(1,2)),=(y,:(0,x)))");
  RangeSpecList ragged(triangle);
  ragged.prepareGrid(1);
  EXPECT_EQ(oCatchError([&] { ragged.sample([](int) { return true; }); }),
            Message::RangeCountChanged);
}

TEST(NiceStep, IsOneTwoOrFiveTimesAPowerOfTen) {
  // The sign is dropped, as -7 gives 5, and infinity gives 0. At 0.5 and 0.1 the result is the
  // next smaller step, while 1, 5 and 1000 stay.
  const double cases[][2] = {{0.5, 0.2}, {0.1, 0.05}, {0.37, 0.2},  {1, 1},           {5, 5},
                             {99, 50},   {-7, 5},     {1000, 1000}, {gPosInfinity, 0}};
  for (const auto& [x, step] : cases) EXPECT_EQ(RoundDownToNiceStep(x), step) << x;
}

}  // namespace
