/*
 * Checks that the proof of a step accepts right results and refuses wrong ones. Passes reads a
 * statement into a scratch theory, makes the proof from its marked part, and then hands the result
 * to require, which throws when it disproves it. What a test assumes beforehand in its TestRoot
 * decides what the proof may know, so one and the same statement can pass in one test and be
 * refused in another.
 */
#include "engine/steps/proof.h"

#include <gtest/gtest.h>

#include "engine/terms/sources.h"
#include "tests/support/scratch_theory.h"
#include "tests/support/test_root.h"

namespace {

using enum DerivationCode;

// The marked part of the statement becomes the result.
bool Passes(DerivationCode code, std::string_view statement, std::string_view result) {
  // Declared first and so destroyed last: the part and the proof are both made from this theory.
  const ScratchTheory scratch(ReadCaseTerm(statement));
  const SelectedPart part = scratch.parts().front();
  const StepProof proof(code, part.term, part);
  const Message error = oCatchError([&] { proof.require(ReadCaseTerm(result)); });
  // A wrong row must fail by being disproved. Any other message, such as one about memory, is
  // reported as a failure of the test instead of passing for a refusal.
  EXPECT_TRUE(error == Message::None || error == Message::StepDisproved);
  return error == Message::None;
}

TEST(StepProof, TellsRightResultsFromWrongOnes) {
  struct Row {
    DerivationCode code;
    std::string_view statement, right, wrong;
  };
  // An equation may lose solutions but not gain any. From x^2 = 9 the single root x = -3 is
  // accepted, and (x-1)(x-50000) = 0 allows x+1 = 50001, which fits the second root, but not
  // 50002. The 21000.01 shows how fine the comparison is: it is off by about 5 parts in ten
  // million and still refused.
  constexpr Row kRows[] = {
      {Simplify, "@+(x,x)", "*(2,x)", "^(x,2)"},
      {Simplify, "@%(^(+(x,-(3)),2))", "+(x,-(3))", "+(x,3)"},
      {Simplify, "@+(!(20),1,-(!(20)))", "1", "!(20)"},
      {Simplify, "@*(s(z,1,t),1)", "t", "+(t,1)"},
      {Simplify, "@*(p(x),^(;(arccos,+(x,1)),2))",
       "/(*(-(2),;(arccos,+(x,1))),%(+(1,-(^(+(x,1),2)))))",
       "/(*(2,;(arccos,+(x,1))),%(+(1,-(^(+(x,1),2)))))"},
      {Expand, "@+(;(f,c),x)", "+(x,;(f,c))", ";(f,c)"},
      {Expand, "@;(_(log,base),^(x,2))", "*(2,;(_(log,base),x))", ";(_(log,base),x)"},
      {Expand, "@m1x2(x,+(y,y))", "m1x2(x,*(2,y))", "m1x2(x,y)"},
      {Expand, "@*(s(z,1,2),_(a,z))", "+(_(a,1),_(a,2))", "*(2,_(a,1))"},
      {Expand, "@*(p(x),p(y),^(x,2),y)", "+(*(2,x),*(y,p(x),p(y),x))", "*(2,y)"},
      {Factor, "@+(*(x,p(x),y),y)", "*(+(x,*(y,/(1,*(p(x),y)))),p(x),y)", "*(x,p(x),y)"},
      {Expand, "@j(*(x,d,x))", "+(/(^(x,2),2),c)", "0"},
      {Expand, "@j(*(x,d,x))", "*(2,j(*(/(x,2),d,x)))", "j(0)"},
      {IntegrateByParts, "@j(*(x,d,x))", "+(^(x,2),-(j(*(x,d,;(f,x)))))", "j(x)"},
      {Expand, "=(y,@+(x,x))", "*(2,x)", "x"},
      {Simplify, "@=(*(2,x),6)", "=(x,3)", "=(x,2)"},
      {Isolate, "@=(^(x,2),9)", "=(x,-(3))", "=(x,9)"},
      {Isolate, "@=(;(sin,x),/(1,2))", "=(x,+(/(pi,6),*(2,pi,_(k,1))))", "=(x,/(pi,3))"},
      {Isolate, "@=(x,;(sin,2))", "=(;(arcsin,x),+(pi,-(2)))", "=(;(arcsin,x),2)"},
      {Isolate, "@<(*(a,x),b)", "<(x,/(b,a))", ">(x,/(b,a))"},
      {Apply, "@=(^(x,2),4)", "=(+(^(x,2),1),5)", "=(+(^(x,2),1),-(4))"},
      {Apply, "@=(+(x,5000),26000)", "=(x,21000)", "=(x,21000.01)"},
      {MoveOver, "@=(*(+(x,-(1)),+(x,-(50000))),0)", "=(+(x,1),50001)", "=(+(x,1),50002)"},
      {SolveByNewton, "@=(+(^(x,2),-(3)),0)", "=(_(x,0),%(3))", "=(_(x,0),3)"}};
  const TestRoot root;
  for (const auto& [code, statement, right, wrong] : kRows) {
    EXPECT_TRUE(Passes(code, statement, right)) << statement << " -> " << right;
    EXPECT_FALSE(Passes(code, statement, wrong)) << statement << " -> " << wrong;
  }
}

TEST(StepProof, KnowsValuesAndWhereTheyDoNotReach) {
  TestRoot root;
  root.let("=(x,3)");
  EXPECT_TRUE(Passes(Calculate, "@^(x,2)", "9"));
  // Under the derivative x is no longer the known 3: the derivative of x^2 is 2x, that of 9 is 0.
  // The integral in the next line likewise runs over x.
  EXPECT_FALSE(Passes(Calculate, "*(p(x),@^(x,2))", "9"));
  EXPECT_FALSE(Passes(Calculate, "j(*(@^(x,2),d,x))", "9"));
  // Dividing by x is right for positive x, and the known 3 settles the sign.
  EXPECT_TRUE(Passes(Isolate, "@<(/(1,x),2)", ">(x,/(1,2))"));
  // Here 3 < 2 is false while sin 3 < sin 2 (0.14 < 0.91) is true, and the step passes all the
  // same.
  EXPECT_TRUE(Passes(Apply, "@<(x,2)", "<(;(sin,x),;(sin,2))"));
  EXPECT_TRUE(Passes(Expand, "@j(*(3,d,1),1,2)", "j(0,1,2)"));
  EXPECT_TRUE(Passes(Simplify, "@=(t,j(*(1,d,z),A,2))", "=(t,+(2,-(A)))"));
  // With x = 3 the power is 243, so subtracting a on both sides gives 243-a. The 242 in the next
  // line is refused although a has no value.
  EXPECT_TRUE(Passes(Apply, "@=(z,^(x,5))", "=(+(z,-(a)),+(243,-(a)))"));
  EXPECT_FALSE(Passes(Apply, "@=(z,^(x,5))", "=(+(z,-(a)),+(242,-(a)))"));
  // What is drawn by lot is never the same twice, and of small numbers the powers may go.
  EXPECT_TRUE(Passes(Calculate, "@;(Random,m1x2(0,1))", "0.5"));
  // (y+1)^2 is y^2+2y+1, and this assumption makes the first term vanish.
  root.let("=(^(y,2),0)");
  EXPECT_TRUE(Passes(Expand, "@^(+(y,1),2)", "+(1,*(2,y))"));
}

TEST(StepProof, JudgesTheEquationThatDefinesAName) {
  TestRoot root;
  root.let("=(y,^(x,2))");
  EXPECT_TRUE(Passes(Isolate, "@=(y,^(x,2))", "=(x,%(y))"));
  EXPECT_FALSE(Passes(Isolate, "@=(y,^(x,2))", "=(x,*(2,y))"));
  EXPECT_TRUE(Passes(MoveOver, "@=(+(y,1),+(^(x,2),1))", "=(0,+(^(x,2),-(y)))"));
  EXPECT_FALSE(Passes(MoveOver, "@=(+(y,1),+(^(x,2),1))", "=(1,+(^(x,2),-(y)))"));
}

TEST(StepProof, TakesNoRoundingForASolution) {
  const TestRoot root;
  // The sides differ by 1-5 = -4 for every x, so no solution exists and 0 = 4 follows. At large x
  // the cubes swallow that 4 in rounding, which must not count as a solution.
  EXPECT_TRUE(Passes(Simplify, "@=(^(+(x,1),3),+(^(x,3),*(3,^(x,2)),*(3,x),5))", "=(0,4)"));
  // The left side is exactly x+1, but its cubes are near 1.6e16, where neighbouring doubles lie 2
  // apart. The error this brings must not disprove the result.
  EXPECT_TRUE(Passes(MoveOver, "@=(x,250000.7)",
                     "=(+(^(+(x,1),3),-(^(x,3)),-(*(3,^(x,2))),-(*(2,x))),250001.7)"));
}

TEST(StepProof, LeavesNoTraceAndEnds) {
  TestRoot root;
  const Term definition = root.assume("=(x,5)");
  const ScratchTheory scratch(ReadCaseTerm("@+(x,x)"));
  // As in a real command, a statement is being computed, so a source that the proof noted down
  // would end up in it and show below.
  const ScopedSet computing(gComputingStatement, scratch.statement());
  const StepProof proof(Simplify, scratch.parts().front().term, scratch.parts().front());
  proof.require(ReadCaseTerm("*(2,x)"));
  EXPECT_FALSE(IsWorkingStatement(definition));
  EXPECT_TRUE(Sources(scratch.statement()).empty());

  // The true sum is about 5e17, not 0. A check that is given up disproves nothing, so the result
  // passes.
  EXPECT_TRUE(Passes(Simplify, "@*(s(z,1,999999999),z)", "0"));  // nobody waits for that sum
}

}  // namespace
