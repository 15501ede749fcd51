// What holds for all the algebra commands alike; single results stand in the case files.
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "engine/algebra/collect.h"
#include "engine/algebra/expand.h"
#include "engine/algebra/factor.h"
#include "engine/algebra/formula.h"
#include "engine/algebra/order.h"
#include "engine/algebra/polynomial.h"
#include "engine/algebra/simplify.h"
#include "engine/numeric/name_values.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/host.h"
#include "engine/terms/match.h"
#include "engine/terms/options.h"
#include "engine/terms/questions.h"
#include "portable/runtime/floats.h"
#include "tests/support/compare.h"
#include "tests/support/test_root.h"

namespace {

using Step = Term (*)(Term);

// The step is a template argument, so that each instance is a plain function that fits the table
// of commands.
template <Step step>
Term WithoutAutoSimplify(Term term) {
  const ScopedSet off(gRepeatSimplify, false);
  return step(term);
}

struct Command {
  const char* name;
  Step step;
};
// What stands here must keep the value of a term, stop at Esc and survive deep nesting: four tests
// below run through the whole table.
constexpr Command kCommands[] = {
    {"Simplify", SimplifyForCommand},
    {"Expand", ExpandTerm},
    {"Expand without Auto Simplify", WithoutAutoSimplify<ExpandTerm>},
    {"MiniExpand", MiniExpandTerm},
    {"Collect", CollectStep},
    {"Factor", WithoutAutoSimplify<FactorThroughout>},
    {"Factor Nice", FactorNiceTerm},
    {"Factor Over Reals", FactorOverRealsTerm},
    {"Rationalize Denominator", RationalizeDenominator},
};

// A step takes over its argument and returns a term that the caller must free, hence the release()
// on the way in and the OwnedTerm around the result.
std::string Applied(Step step, std::string_view text) {
  return CaseText(OwnedTerm(step(ReadCaseTerm(text).release())));
}

// Runs the step, checks that it leaves nothing behind, and returns the error that ended it.
Message RunCleanly(Step step, Term input) {
  // Counted before the input is copied. When the step throws, nobody here can free the copy or
  // what was made from it, so the step must have done so itself.
  const std::size_t handles = LiveHandleCount();
  const bool autoSimplify = gRepeatSimplify;
  const Message error = oCatchError([&] { FreeTerm(step(CopyTerm(input))); });
  // This comes before the count, since a term kept for the error would look like a leak.
  ClearErrorTerm();
  EXPECT_EQ(LiveHandleCount(), handles);
  EXPECT_EQ(gRepeatSimplify, autoSimplify);
  // A main variable that stayed set would leak into the next command.
  EXPECT_EQ(MainVariable(), nullptr);
  return error;
}

// Terms in the notation of the cases. Roots, logarithms and denominators get positive operands,
// since rules such as sqrt(x^2) = x take them to be so.
class RandomTerms {
 public:
  RandomTerms() = default;
  // Terms that are to hold for negative names too: no root or logarithm undoes a power or product.
  static RandomTerms forEitherSign() {
    RandomTerms random;
    random.eitherSign_ = true;
    return random;
  }

  // In a shape, S stands for any term, P for a positive one and L for one under a logarithm.
  std::string any(int depth) {
    // About one in four of the inner terms is drawn from the positive shapes, so roots and real
    // powers also appear outside of denominators.
    if (depth > 0 && below(4) == 0) return positive(depth);
    return fill(depth == 0 ? pick({"x", "x", "y", "c", "0", "1", "2", "3", "-(1)", "/(2,3)"})
                           : pick({"+(S,S)", "+(S,S,S)", "+(S,-(S))", "*(S,S)", "*(S,S,S)", "-(S)",
                                   "/(S,P)", "^(S,2)", "^(S,3)", ";(arctan,S)", ";(ln,L)", "|(S)",
                                   "+(*(S,^(x,2)),*(S,x),S)", "/(S,*(+(x,1),+(x,P)))"}),
                depth);
  }

 private:
  std::string positive(int depth) {
    // These are complete terms without places to fill. The square roots among them are real for
    // negative x and y: at x = -1.37, %(-(x)) is the root of 1.37.
    if (eitherSign_)
      return std::string(pick({"%(-(x))", "%(*(-(2),y))", "^(-(x),/(3,2))", "%(+(1,-(x)))",
                               "$(x,3)", "^(x,-(2))", "|(y)", "3"}));
    return fill(depth == 0
                    ? pick({"x", "x", "y", "c", "2", "3", "12", "1.5", "/(1,2)", "pi"})
                    : pick({"+(P,P)", "*(P,P)", "/(P,P)", "^(P,2)", "^(P,-(2))", "^(P,y)",
                            "^(P,/(3,2))", "^(P,-(/(1,3)))", "%(P)", "%(P)", "$(P,3)", "((P)"}),
                depth);
  }

  std::string fill(std::string_view shape, int depth) {
    std::string text;
    for (char c : shape) {
      // Narrower than the choice for P: the cube root of x is negative for negative x, and a
      // logarithm would undo the plain powers.
      if (c == 'L' && eitherSign_) {
        text += pick({"%(-(x))", "%(*(-(2),y))", "%(+(1,-(x)))", "|(y)", "3"});
        continue;
      }
      if (c != 'S' && c != 'P' && c != 'L') {
        text += c;
        continue;
      }
      // Two times in three the inner term is one level less deep, otherwise any depth from 0 to
      // depth - 1. It is always less than depth, so the recursion ends. At depth 0 the shapes have
      // no letters to replace, so below(0), a division by zero, is not reached.
      const int inner = below(3) == 0 ? below(depth) : depth - 1;
      text += c == 'S' ? any(inner) : positive(inner);
    }
    return text;
  }

  std::string_view pick(std::initializer_list<std::string_view> choices) {
    return choices.begin()[below(choices.size())];
  }
  int below(std::size_t limit) { return engine_() % limit; }

  // The fixed seed gives the same terms in each run, so a failure can be repeated.
  std::mt19937 engine_{2026};
  bool eitherSign_ = false;
};

class Algebra : public testing::Test {
 protected:
  TestRoot root;
};

TEST_F(Algebra, NoCommandChangesAValueOrLeaksATerm) {
  RandomTerms random;
  for (int i = 0; i < 3000; ++i) {
    // The depths go round through 1, 2 and 3.
    const std::string text = random.any(1 + i % 3);
    const OwnedTerm input = ReadCaseTerm(text);
    for (const auto& [name, step] : kCommands) {
      SCOPED_TRACE(name + (" of " + text));
      const std::size_t handles = LiveHandleCount();
      OwnedTerm result;
      // The step is captured as a copy of its own, since not all compilers let a lambda capture a
      // structured binding.
      ASSERT_EQ(oCatchError([&, step = step] { result.reset(step(CopyTerm(input))); }),
                Message::None);
      EXPECT_EQ(DifferenceInValue(result, input), "") << CaseText(result);
      // The result must be gone before the handles are counted; the input was there at the first
      // count and stays.
      result.reset();
      EXPECT_EQ(LiveHandleCount(), handles);
    }
  }
}

TEST_F(Algebra, NoCommandChangesAValueAtNegativePoints) {
  RandomTerms random = RandomTerms::forEitherSign();
  // One term holds the three names, which the scopes below need as terms; it must outlive them.
  const OwnedTerm names = ReadCaseTerm("m1x3(x,y,c)");
  const auto valueOf = [&](Term term) {
    NameValueScope x(Child(names, 0)), y(Child(names, 1)), c(Child(names, 2));
    x.set(-1.37), y.set(-0.61), c.set(-2.23);
    return formula::FiniteValueOf(term);
  };
  int compared = 0;
  for (int i = 0; i < 1500; ++i) {
    const std::string text = random.any(1 + i % 3);
    const OwnedTerm input = ReadCaseTerm(text);
    const auto expected = valueOf(input);
    // Terms without a finite real value at this point are skipped: for complex values, the
    // commands may choose another branch of a root or logarithm.
    if (!expected || expected->im != 0) continue;
    ++compared;
    for (const auto& [name, step] : kCommands) {
      const OwnedTerm result(step(CopyTerm(input)));
      // A result without a value counts as infinite and so fails. The tolerance grows with the
      // value: 1e-7 near 0, but about 1e-4 for 1000.
      EXPECT_LT(ComplexMagnitude(valueOf(result).value_or(gPosInfinity) - *expected),
                1e-7 * (1 + std::abs(expected->re)))
          << name << " of " << text << " is " << CaseText(result);
    }
  }
  // Keeps the test from passing merely because nearly all terms were skipped.
  EXPECT_GT(compared, 1000);
}

// Else equal products would be written differently, and not cancel.
TEST_F(Algebra, FactorsAndSummandsHaveAStrictWeakOrder) {
  RandomTerms random;
  std::vector<OwnedTerm> terms;
  for (const char* text : {"i", "x", "_(x,1)", "|(x)", "+(x,1)", "%(y)", "^(x,y)", "%(+(1,%(5)))"})
    terms.push_back(ReadCaseTerm(text));
  // Simplified terms join the handwritten ones, since the order has to hold for what the commands
  // really compare.
  for (int i = 0; i < 150; ++i)
    terms.emplace_back(SimplifyForCommand(ReadCaseTerm(random.any(1 + i % 2)).release()));
  for (const auto compare : {CompareProductFactors, CompareSumTerms}) {
    // In such an order, a term comes before another exactly when fewer terms come before it.
    std::vector<int> places;
    for (Term a : terms)
      places.push_back(
          std::ranges::count_if(terms, [&](Term b) { return compare(b, a) == Order::Before; }));
    // Terms that tie have equal places, and neither may come before the other. A circle of three,
    // each before the next, gives all of them place 1; then the first comes before the second
    // although 1 < 1 is false, and the test fails.
    for (std::size_t a = 0; a < terms.size(); ++a)
      for (std::size_t b = 0; b < terms.size(); ++b)
        ASSERT_EQ(compare(terms[a], terms[b]) == Order::Before, places[a] < places[b])
            << CaseText(terms[a]) << " and " << CaseText(terms[b]);
  }
}

TEST_F(Algebra, EscAtAnyMomentStopsTheCommandAndLeavesNothingBehind) {
  // Static, so that the lambda below can use it without a capture.
  static int looksUntilEsc;
  const ScopedSet calls(gPollCalls);
  gPollCalls.takeEscape = [] {
    gPollCount = 1;  // early in a busy period the keyboard is looked at whatever the clock says
    return --looksUntilEsc == 0 ? WaitingKey::Escape : WaitingKey::None;
  };
  // Agrees to large expansions, so that the command goes on to more moments at which it can be
  // stopped.
  gEngineHost.askBigExpand = [](Term, bool) { return BigExpandReply{BigExpandAnswer::Yes}; };

  int interruptions = 0;
  for (const char* text : {"+(^(x,4),*(2,x),1)", "+(^(x,5),x,3)",
                           "+(/(^(+(x,%(2)),3),+(x,1)),/(x,*(+(x,c),+(x,2))),;(sin,^(2,/(1,3))))",
                           "*(^(m2x2(x,1,2,y),-(2)),s(t,1,3),^(+(t,x),2))"}) {
    const OwnedTerm input = ReadCaseTerm(text);
    for (const auto& [name, step] : kCommands) {
      // The early looks are tried one by one up to 8, then with growing gaps: 10, 12, 14, 16, 19.
      // The loop ends when the command finishes before the chosen look. The break skips the
      // increment, so only runs that were stopped count as interruptions.
      for (int moment = 1;; moment += 1 + moment / 8, ++interruptions) {
        SCOPED_TRACE(testing::Message() << name << " of " << text << " at look " << moment);
        looksUntilEsc = moment;
        // Starts the count at 1 to 29, so that the runs do not all begin in the same state of
        // polling.
        gPollCount = 1 + moment % 29;
        const Message error = RunCleanly(step, input);
        // The counter is 0 or less exactly when Esc has been given. An Esc that the command
        // swallows therefore fails, and so does a break without one.
        ASSERT_EQ(error, looksUntilEsc <= 0 ? Message::UserBreak : Message::None);
        if (error == Message::None) break;
      }
    }
  }
  EXPECT_GT(interruptions, 100);
}

TEST_F(Algebra, AnErrorDeepInsideLeavesNothingBehind) {
  // Asks for the third element of a matrix with two, inside a power, a product and a sum, so the
  // error has to pass through all of them.
  const OwnedTerm subscript = ReadCaseTerm("+(x,*(2,y,^(+(x,_(m1x2(x,y),3)),2)))");
  EXPECT_EQ(RunCleanly(SimplifyForCommand, subscript), Message::SubscriptTooHigh);
  EXPECT_EQ(RunCleanly(FactorTerm, subscript), Message::SubscriptTooHigh);
  EXPECT_EQ(RunCleanly(ExpandTerm, ReadCaseTerm("*(x,/(|(m2x3(1,2,3,4,5,6)),y),+(x,1))")),
            Message::MatrixNotSquare);

  // With the question answered by Yes, the error below cannot come from a refusal.
  gEngineHost.askBigExpand = [](Term, bool) { return BigExpandReply{BigExpandAnswer::Yes}; };
  std::string factors = "x";
  // Together with x this makes 51 factors in the denominator.
  for (int k = 1; k <= 50; ++k) factors += ",+(x," + std::to_string(k) + ")";
  EXPECT_EQ(RunCleanly(ExpandTerm, ReadCaseTerm("/(1,*(" + factors + "))")),
            Message::DenominatorTooLarge);
}

TEST_F(Algebra, AThousandLevelsEndInAResultOrAMessage) {
  for (const std::string_view level :
       {"+(1,*(x,@))", "/(2,+(x,@))", "%(+(x,@))", ";(sin,@)", "^(+(x,@),2)", "^(-(2),@)",
        "^($(+(x,@),3),2)", "-(((@))", "|(+(@,-(y)))"}) {
    const std::size_t hole = level.find('@');
    std::string text = "x";
    for (int i = 0; i < 1000; ++i)
      text.insert(0, level.substr(0, hole)).append(level.substr(hole + 1));
    const OwnedTerm input = ReadCaseTerm(text);
    for (const auto& [name, step] : kCommands) {
      SCOPED_TRACE(testing::Message() << name << " of " << level);
      const Message error = RunCleanly(step, input);
      // Such depth may be too much for a command, but then it must end in one of these messages
      // and, as RunCleanly checks, still free its terms.
      EXPECT_TRUE(error == Message::None || error == Message::CircularDefinition ||
                  error == Message::TooManyTerms);
    }
  }
}

TEST_F(Algebra, FactorKeepsAllOfSixtyRoots) {
  // The roots of x^60 = 1 are sixty different complex numbers, so the product needs one factor for
  // each.
  const OwnedTerm input = ReadCaseTerm("+(^(x,60),-(1))");
  const OwnedTerm result(WithoutAutoSimplify<FactorTerm>(CopyTerm(input)));
  EXPECT_EQ(ChildCount(result), 60);
  EXPECT_EQ(DifferenceInValue(result, input), "");
}

TEST_F(Algebra, WithoutAutoSimplifyTheCommandMakesOnePass) {
  gRepeatSimplify = false;
  EXPECT_EQ(Applied(SimplifyUntilStable, "*(i,i)"), "*(i,i)");
  // One pass gathers the factors into i^2 and stops there; it is not yet -1.
  EXPECT_EQ(Applied(SimplifyForCommand, "*(i,i)"), "^(i,2)");
}

TEST_F(Algebra, WhatOneCommandLearntDoesNotOutliveIt) {
  OwnedTerm term(SimplifyForCommand(ReadCaseTerm("+(^(x,5),y)").release()));
  // The first call has seen x^5 + y as finished. With x^3 = 0 the power vanishes, so a term still
  // taken for finished would wrongly come back unchanged.
  root.let("=(^(x,3),0)");
  EXPECT_EQ(CaseText(OwnedTerm(SimplifyForCommand(term.release()))), "y");
}

TEST_F(Algebra, NotebookRulesApplyInsideATerm) {
  gEngineHost.applyNotebookRules = [](Term term, RuleSet rules) {
    const OwnedTerm pattern = ReadCaseTerm(";(f,`p)");
    // The rule turns f(p) into (p + 1)^2, but for Expand only. Thus f(x) + 1 expands to x^2 + 2x +
    // 2, while Simplify leaves it alone.
    const auto match = rules == RuleSet::Expand ? MatchPattern(term, pattern) : std::nullopt;
    // An empty term says that no rule fits; the term is then neither freed nor changed here.
    if (!match) return Term{};
    FreeTermIfOrphan(term);
    return InstantiatePattern(ReadCaseTerm("^(+(`p,1),2)").release(), *match);
  };
  EXPECT_EQ(Applied(ExpandTerm, "+(;(f,x),1)"), "+(^(x,2),*(2,x),2)");
  EXPECT_EQ(Applied(SimplifyForCommand, "+(;(f,x),1)"), "+(;(f,x),1)");
}

TEST_F(Algebra, ADerivativeWrittenAsAFractionKeepsItsOperand) {
  // The derivative of x^2 / y by x, where y may depend on x. The quotient rule gives (2xy - x^2
  // y') / y^2, with y' left as p(x,y).
  OwnedTerm derivative = ReadCaseTerm("p(x,/(^(x,2),y))");
  SetDerivativeStyle(derivative, DerivativeStyle::DOverDx);
  EXPECT_EQ(CaseText(OwnedTerm(SimplifyForCommand(derivative.release()))),
            "*(/(1,^(y,2)),+(-(*(^(x,2),p(x,y))),*(2,x,y)))");
}

TEST_F(Algebra, StepsWithoutACaseOperation) {
  // The results stand as the step leaves them, not simplified: 1 / (sqrt 2 + sqrt 3) gets sqrt 2 -
  // sqrt 3 above and below, and the products stay. Roots that come out whole go first, so 1 /
  // (sqrt 4 + 2) is 1/4, and a denominator without roots stays as it is.
  const struct {
    Step step;
    const char* input;
    const char* expected;
  } cases[] = {
      {RationalizeDenominator, "/(x,%(y))", "/(*(x,%(y)),*(%(y),%(y)))"},
      {RationalizeDenominator, "/(x,+(1,%(y)))", "/(*(x,+(1,-(%(y)))),*(+(1,%(y)),+(1,-(%(y)))))"},
      {RationalizeDenominator, "/(1,+(%(2),%(3)))",
       "/(*(1,+(%(2),-(%(3)))),*(+(%(2),%(3)),+(%(2),-(%(3)))))"},
      {RationalizeDenominator, "/(1,*(y,x))", "/(1,*(x,y))"},
      {RationalizeDenominator, "/(1,+(%(4),2))", "/(1,4)"},
      {RationalizeDenominator, "/(1,%(0))", "/(1,0)"},
      {RationalizeDenominator, "/(1,+(a,*(b,i)))",
       "/(*(1,+(a,-(*(b,i)))),*(+(a,*(b,i)),+(a,-(*(b,i)))))"},
      {RationalizeDenominator, "/(1,+(x,1))", "/(1,+(x,1))"},
      {RationalizeDenominator, "/(6,+(%(2),%(2)))", "/(*(6,%(2)),*(*(2,%(2)),%(2)))"},
      {FactorInsideRoots, "*(12,%(*(8,x)),$(54,3))", "*(12,%(*(^(2,3),x)),$(*(2,^(3,3)),3))"},
      {CollectLikeFactors, "/(*(y,6,x,y),4)", "*(/(3,2),y,x,y)"},
  };
  for (const auto& [step, input, expected] : cases) EXPECT_EQ(Applied(step, input), expected);
}

TEST_F(Algebra, CoefficientListsHoldEveryDegree) {
  // The steps below read the main variable from shared state, which this scope bounds.
  const MainVariableScope scope;
  EXPECT_FALSE(FindMainVariable(ReadCaseTerm("+(5,pi)")));
  // An assertion, since the conversions below need the variable that is found here. It is x,
  // although y occurs as well.
  ASSERT_TRUE(FindMainVariable(ReadCaseTerm("+(2,*(y,^(x,2)),y)")));
  // The list rises from degree 0 and has no gaps: 3, c + 1, 0 for the missing square, and -1. The
  // way back starts with the highest degree and keeps the zero term.
  const std::string list = Applied(PolynomialCoefficients, "+(3,*(c,x),-(^(x,3)),x)");
  EXPECT_EQ(list, "+(*(3,^(x,0)),*(+(c,1),^(x,1)),*(0,^(x,2)),*(-(1),^(x,3)))");
  EXPECT_EQ(Applied(PolynomialFromCoefficients, list),
            "+(*(-(1),^(x,3)),*(0,^(x,2)),*(+(c,1),x),3)");
}

}  // namespace
