/*
 * Checks what the engine knows about dependence on a variable and the derivatives built on that
 * knowledge. Statements put into a TestRoot supply the definitions, and terms read from text are
 * then tested, differentiated or simplified under them. Exact texts are compared where the form
 * matters, numeric slopes where many forms would be right. The last test counts live handles
 * around a failure.
 */
#include <gtest/gtest.h>

#include "engine/algebra/formula.h"
#include "engine/calculus/derivative.h"
#include "engine/calculus/slope.h"
#include "engine/names/dependence.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/special_names.h"
#include "tests/support/compare.h"
#include "tests/support/test_root.h"

namespace {

// The definitions decide the answers: b is 2*x, so b+3 is linear in x but x*b is not, and t counts
// as a constant because its differential is 0. A name with no definition, like z, is taken to
// depend on x, and so are u and w, which are defined by each other. A bare p(x) is free of x yet
// not linear in it.
TEST(Dependence, FollowsDefinitionsAndDeclarations) {
  TestRoot root;
  for (const char* statement :
       {"I(m1x2(x,y))", "=(a,^(k,2))", "=(b,*(2,x))", "=(*(d,t),0)", "=(u,+(w,1))", "=(w,u)"})
    root.let(statement);
  const struct {
    const char* term;
    bool free, linear;
  } cases[] = {
      {"*(3,^(y,2))", true, true},   {"z", false, false},        {"+(a,a)", true, true},
      {"+(b,3)", false, true},       {"*(t,x)", false, true},    {"u", false, false},
      {"/(x,c)", false, true},       {"/(1,x)", false, false},   {"^(x,1)", false, true},
      {"*(x,b)", false, false},      {";(sin,x)", false, false}, {";(RowsOf,M)", true, true},
      {";(_(J,x),1)", false, false}, {"_(y,1)", true, true},     {"p(x)", true, false},
      {"p(x,z)", false, false}};
  const OwnedTerm x = ReadCaseTerm("x");
  for (const auto& [term, free, linear] : cases) {
    EXPECT_EQ(IsFreeOf(ReadCaseTerm(term), x), free) << term;
    EXPECT_EQ(IsLinearIn(ReadCaseTerm(term), x), linear) << term;
  }
  // y is independent of x here but still a variable, so the question without a given variable has
  // another answer.
  EXPECT_FALSE(IsFreeOfVariables(ReadCaseTerm("y")));
  EXPECT_EQ(oCatchError([&] { IsLinearIn(ReadCaseTerm("nobody"), x); }), Message::UndeclaredName);
}

TEST(Slopes, GoThroughEveryDefinitionInAChain) {
  TestRoot root;
  root.let("=(_(y,1),x)");
  for (int i = 2; i <= 20; ++i)
    root.let("=(_(y," + std::to_string(i) + "),+(_(y," + std::to_string(i - 1) + "),x))");
  // The first definition gives x and the following ones add x, so number 2 is 2*x and number 20 is
  // 20*x, with slope 20.
  EXPECT_EQ(CaseText(WithDerivativesFound(ReadCaseTerm("*(p(x),_(y,20))"))), "20");
}

TEST(PredefinedFunctions, FormulasAgreeWithNumericDerivatives) {
  const TestRoot root;
  const OwnedTerm x = ReadCaseTerm("x");
  int functions = 0;
  for (const SpecialNameEntry& name : SpecialNames()) {
    const OwnedTerm derivative(PredefinedDerivative(name.number, x));
    // Names without a derivative formula are passed over, which is why the total is checked at the
    // end: a lost formula would otherwise go unnoticed.
    if (!derivative) continue;
    ++functions;
    const OwnedTerm call(MakePredefinedCall(name.number, CopyTerm(x)));
    const OwnedTerm antiderivative(PredefinedAntiderivative(name.number, x));
    EXPECT_EQ(DifferenceInDerivative(call, derivative, x), "") << name.text;
    // The antiderivative is differentiated numerically and must give the call itself, so a
    // constant added to it makes no difference.
    EXPECT_EQ(DifferenceInDerivative(antiderivative, call, x), "") << name.text;
  }
  EXPECT_EQ(functions, 27);
}

TEST(Derivative, KeepsTheOrderOfWhatDoesNotCommute) {
  const TestRoot root;
  // Both parts of the product rule keep A left of B. The pair d,y is handled as one factor, and
  // the power of A stays an unevaluated derivative. In the last case the result is the term itself
  // times the sum, over the same t from 1 to 9, of 1/x, the derivative of x divided by x.
  const std::pair<const char*, const char*> cases[] = {
      {"*(A,B)", "+(*(*(p(x),A),B),*(A,*(p(x),B)))"},
      {"*(x,d,y)", "+(*(1,d,y),*(x,*(p(x),*(d,y))))"},
      {"^(A,c)", "*(p(x),^(A,c))"},
      {"x(x,t,1,9)", "*(x(x,t,1,9),s(t,1,9),/(1,x))"}};
  for (const auto& [term, expected] : cases) {
    const OwnedTerm result(Differentiate(ReadCaseTerm("p(x)"), ReadCaseTerm(term).release()));
    EXPECT_EQ(CaseText(result), expected);
  }
}

TEST(Derivative, HigherOnesOfAQuotientGrowEvenly) {
  const TestRoot root;
  const OwnedTerm byX = ReadCaseTerm("p(x)");
  constexpr int kOrder = 12;
  constexpr std::size_t kMostNodes = 1000;
  for (const char* text : {"/(1,+(^(x,2),1))", "/(;(sin,x),x)", "/(1,+(;(cos,x),1))"}) {
    OwnedTerm f = ReadCaseTerm(text);
    // Simplifying after each step keeps the next derivative from starting on an unreduced
    // quotient, whose size would multiply over twelve steps. Ownership passes through release and
    // comes back through reset.
    for (int i = 0; i < kOrder; ++i) f.reset(SimplifyUntilStable(Differentiate(byX, f.release())));
    EXPECT_LT(formula::NodeCount(f), kMostNodes) << text;
  }
}

TEST(Derivative, TheDifferentialUndoesAnIntegral) {
  const TestRoot root;
  const OwnedTerm result(DifferentiateApplication(ReadCaseTerm("*(d,j(*(y,d,x)))").release()));
  EXPECT_EQ(CaseText(result), "*(y,d,x)");
}

TEST(Derivative, LeaksNothingWhenItFails) {
  const TestRoot root;
  const std::size_t handles = LiveHandleCount();
  const auto byConstant = [] {
    // The release hands the term to the callee, so the callee must free it even when it raises the
    // error.
    DifferentiateApplication(ReadCaseTerm("*(p(c),+(1,*(2,/(3,%(^(x,2))))))").release());
  };
  EXPECT_EQ(oCatchError(byConstant), Message::BadDerivativeVariable);
  // The recorded error is cleared before counting, so that handles it may hold are not taken for a
  // leak.
  ClearErrorTerm();
  EXPECT_EQ(LiveHandleCount(), handles);
}

}  // namespace
