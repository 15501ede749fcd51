// What the steps record, how they read it back, and what Esc leaves behind.
#include <gtest/gtest.h>

#include <functional>

#include "engine/names/declarations.h"
#include "engine/numeric/tables/table.h"
#include "engine/steps/by_parts.h"
#include "engine/steps/commute.h"
#include "engine/steps/isolate_core.h"
#include "engine/steps/macro_steps.h"
#include "engine/steps/taylor.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/options.h"
#include "engine/terms/sources.h"
#include "tests/support/scratch_theory.h"
#include "tests/support/test_root.h"

namespace {

// Gives the term away without an owner, for steps that take over what they are given.
Term Read(std::string_view text) { return ReadCaseTerm(text).release(); }

// The text of the step's result, or "!" and its message.
std::string Outcome(const std::function<Term()>& step) {
  // Stays empty when the step throws, which is how the last line tells a result from an error.
  OwnedTerm result;
  const Message error = oCatchError([&] { result.reset(step()); });
  ClearErrorTerm();
  return result ? CaseText(result) : '!' + std::to_string(static_cast<int>(error));
}

TEST(Commute, ADragIsCheckedWhenItIsReplayed) {
  const TestRoot root;
  // The word is a gap between the operands, counted before anything moves: in the second case gap
  // 3 lies between c and x, so a and b land behind c. A and B do not commute, hence 740. The last
  // three have a range past the end, a gap beyond the last one, which is 2, and no word at all.
  const struct {
    const char* term;
    int code;
    PathWords words;
    const char* expected;
  } cases[] = {{"+(a,b,c)", RangeCode(1, 2), {0}, "+(b,a,c)"},
               {"*(a,b,c,x)", RangeCode(0, 2), {3}, "*(c,a,b,x)"},
               {"d(a,B)", kSelectWhole, {2}, "d(B,a)"},
               {"*(A,B)", RangeCode(0, 1), {2}, "!740"},
               {"+(a,b)", RangeCode(1, 5), {0}, "!756"},
               {"+(a,b)", RangeCode(0, 1), {3}, "!756"},
               {"+(a,b)", RangeCode(0, 1), {}, "!756"}};
  for (const auto& each : cases) {
    const auto drag = [&] {
      // Owned until the drag has succeeded, so that a refused one frees the term.
      OwnedTerm term = ReadCaseTerm(each.term);
      ReapplyCommuteDrag({term, each.code}, each.words);
      return term.release();
    };
    EXPECT_EQ(Outcome(drag), each.expected) << each.term;
  }
}

TEST(Taylor, ExpandsAgainFromItsRecord) {
  const TestRoot root;
  const ScratchTheory scratch(ReadCaseTerm("?"));
  const ScopedSet computing(gComputingStatement, scratch.statement());
  gRepeatSimplify = false;
  const OwnedTerm variable = ReadCaseTerm("_(x,1)"), point = ReadCaseTerm("c");
  // A new term for each call, since the step uses up its function.
  const auto function = [] { return Read(";(sin,_(x,1))"); };
  const std::string series = Outcome([&] { return TaylorStep(function(), {variable, point, 2}); });
  EXPECT_NE(series.find(";(cos,c)"), series.npos) << series;

  const auto again = [&](const PathWords& words) {
    return Outcome([&] { return ReapplyTaylor(function(), words, scratch.statement()); });
  };
  // TakePathWords hands over what TaylorStep has just recorded, so this has to come before another
  // step records words. The replay must give the very same text.
  EXPECT_EQ(again(TakePathWords()), series);
  // A first word that is huge or negative is refused with 659. With an acceptable first word, the
  // bad ones behind it give 756.
  EXPECT_EQ(again({2000000000, 0, 1}), "!659");
  EXPECT_EQ(again({-1, 3, 0}), "!659");
  EXPECT_EQ(again({3, -1, 7}), "!756");
}

TEST(ByParts, ItsRecordMustEnd) {
  const auto partsIn = [](const PathWords& words) {
    // Stands in for the real reader: it uses up one word for each part and returns the rest.
    const auto oneWordEach = [](RecordedWords rest, SelectedPart&) { return rest.subspan(1); };
    // Remains 0 when the record is refused, since the assignment is then never reached.
    std::size_t count = 0;
    oCatchError([&] { count = FindRecordedParts(words, oneWordEach).size(); });
    return count;
  };
  // Properly ended, but with 300 parts, which is refused as well.
  PathWords tooMany(300, 1);
  tooMany.push_back(kEndOfSelections);
  EXPECT_EQ(partsIn({1, 1, kEndOfSelections}), 2u);
  EXPECT_EQ(partsIn({1, 1}), 0u);
  EXPECT_EQ(partsIn(tooMany), 0u);
}

TEST(MacroSteps, AreReplayedFromTheirOwnWords) {
  using enum DerivationCode;
  const TestRoot root;
  // The last argument is the result as the notebook shows it, which matters below where the words
  // alone do not suffice.
  const auto again = [](DerivationCode code, const char* part, const PathWords& words,
                        Term shown = nullptr) {
    return Outcome([&] { return ReapplyMacroStep(code, Read(part), words, shown); });
  };
  const auto pick = [](Term equation, int index) {
    return PickFactorStep(equation, index, ReadCaseTerm("x"));
  };
  // The factors are counted from 0 and the minus sign is passed over, so 1 means x+2.
  EXPECT_EQ(Outcome([&] { return pick(Read("=(-(*(x,+(x,2))),0)"), 1); }), "=(+(x,2),0)");
  // Drops what that step recorded, or it could get among the words taken for GrabRightSide below.
  ClearPathWords();
  // As older files have it: the left side alone, and a place among all its factors.
  const PathWords second{1};
  EXPECT_EQ(again(IsolateEachFactor, "*(+(x,-(4)),+(x,1))", second), "+(x,1)");
  // A sum counts as a single factor, so there is no place 1. Without a word the sum itself is the
  // answer, while a product without a word is refused.
  EXPECT_EQ(again(IsolateEachFactor, "+(x,-(3))", second), "!768");
  EXPECT_EQ(again(IsolateEachFactor, "+(x,-(3))", {}), "+(x,-(3))");
  EXPECT_EQ(again(IsolateEachFactor, "*(2,x)", {}), "!768");

  // The index 3 becomes the subscript 4. The replay finds the 4 in the record but takes the right
  // side from the equation it is given, here x.
  EXPECT_EQ(Outcome([] { return GrabRightSideStep(Read("=(a,b)"), 3); }), "=(_(y,4),b)");
  EXPECT_EQ(again(GrabRightSide, "=(a,x)", TakePathWords()), "=(_(y,4),x)");
  // With no words, the subscript 7 comes from the shown result and the inequality from the present
  // part.
  EXPECT_EQ(again(GrabNextExpression, "<(x,1)", {}, ReadCaseTerm("=(_(GrabExp,7),<(x,2))")),
            "=(_(GrabExp,7),<(x,1))");
}

TEST(MacroSteps, AnswerTheQuestionsOfTheirScripts) {
  const TestRoot root;
  // 1*36, 2*18, 3*12, 4*9 and 6*6.
  EXPECT_EQ(FactorPairCount(ReadCaseTerm("36")), 5);
  EXPECT_EQ(Outcome([] { return VariableOfZeroEquation(ReadCaseTerm("=(^(x,2),4)")); }), "!786");
  const OwnedTerm x(VariableOfZeroEquation(ReadCaseTerm("=(+(*(2,^(x,2)),-(2)),0)")));
  // Place 0 holds the constant 2, which has no x to solve for. The square counts once.
  EXPECT_EQ(FactorsToSolve(ReadCaseTerm("*(2,+(x,1),^(+(x,3),2))"), x), (std::vector{1, 2}));

  // What counts is whether the form decides the limit: cos 0 over 1 does, and so does 1/x from one
  // side, though infinite. Zero over zero and infinity over infinity do not.
  EXPECT_TRUE(IsLimitDeterminate(ReadCaseTerm("l(x,0,/(;(cos,x),1))")));
  EXPECT_FALSE(IsLimitDeterminate(ReadCaseTerm("l(x,0,/(*(a,x),;(sin,x)))")));
  EXPECT_TRUE(IsLimitDeterminate(ReadCaseTerm("l+(x,0,/(1,x))")));
  EXPECT_FALSE(IsLimitDeterminate(ReadCaseTerm("l(x,inf,/(+(*(a,x),1),+(x,2)))")));

  // Both kinds draw on one count, and a system uses up two subscripts of it.
  const int system = TakeGraphSubscript(GraphMacro::InequalitySystem);
  EXPECT_EQ(TakeGraphSubscript(GraphMacro::OneInequality), system + 2);
}

TEST(MacroSteps, ATableBecomesARow) {
  const TestRoot root;
  const double values[] = {1, -2.5};
  const OwnedTerm table(SetChild(NewRealTable(0, 1, values), 0, Read("y")));
  EXPECT_EQ(Outcome([&] { return TableToListStatement(table); }), "A(=(y,m1x2(1,-(2.5))))");
}

// Esc is pressed at the first poll, then at the second, and so on until the command gets through.
TEST(Steps, EscLeavesTheStatementAsItWasAndLeaksNothing) {
  using Command = void (*)(const ScratchTheory&);
  static constexpr Command isolate = [](const ScratchTheory& s) {
    TheoryServices theories;
    IsolateRun(*AnalyseIsolateSelection(s.parts()), IsolateGoal::Isolate).run(theories);
  };
  const std::pair<const char*, Command> cases[] = {
      {"=(*(a,+(^(@x,2),*(3,@x))),;(sin,b))", isolate},
      {"<(*(a,^(+(@x,1),2)),5)", isolate},
      {"j(*(@^(x,2),^(e,x),d,x),0,1)", [](auto& s) { IntegrateByPartsStep(s.parts()); }},
      {"j(*(x,;(cos,@^(x,2)),d,x),0,1)", [](auto& s) { IntegrateByUSubStep(s.parts()[0]); }},
      {"+(1,*(2,;(tan,x)))",
       [](auto& s) {
         FreeTerm(TaylorExpand(s.body().release(), {ReadCaseTerm("x"), ReadCaseTerm("c")}));
       }},
      {"=(y,+(^(x,2),*(6,x)))", [](auto& s) { FreeTerm(CompleteSquareStep(s.body().release())); }},
      {"l(x,0,/(;(sin,x),x))", [](auto& s) { FreeTerm(LHopitalStep(s.body().release())); }}};

  const TestRoot root;
  // Declared before any handles are counted, so that it cannot look like a leak of the first run.
  InsertNewDeclarationNamed("LHRVar", NameClass::Variable, root.root());
  constexpr int kBeforeALook = 30;  // the poll looks at the keys on every 32nd call
  // Static because the lambda below becomes a plain function pointer and can capture nothing.
  static int pollsLeft;
  // Each look sets the count back to 30, so that the next look is due almost at once and few
  // places go untried. With pollsLeft at 2, two looks find no key and the third finds Esc.
  const ScopedSet escape(gPollCalls.takeEscape, [] {
    gPollCount = kBeforeALook;
    return pollsLeft-- == 0 ? WaitingKey::Escape : WaitingKey::None;
  });
  for (const auto& [text, command] : cases) {
    int polls = 0;
    // Starts as a break so that the first round runs. The first round without an error ends the
    // loop.
    for (Message error = Message::UserBreak; error != Message::None; ++polls) {
      const std::size_t handles = LiveHandleCount();
      {
        const ScratchTheory scratch(ReadCaseTerm(text));
        const std::string before = CaseText(scratch.theory());
        pollsLeft = polls;
        gPollCount = kBeforeALook;
        error = oCatchError([&, run = command] { run(scratch); });
        // Counting down from -1 does not meet 0, so no Esc disturbs the comparison or the clearing
        // away.
        pollsLeft = -1;
        ClearErrorTerm();
        ASSERT_TRUE(error == Message::None || CaseText(scratch.theory()) == before) << text;
        ASSERT_TRUE(error == Message::None || error == Message::UserBreak) << text;
      }
      // Counted after the block, when the scratch theory has given back its own handles.
      ASSERT_TRUE(error == Message::None || LiveHandleCount() == handles) << text << polls;
    }
    // The last round got through, so at least three were broken off. Without this a command that
    // never polls would pass untested.
    EXPECT_GT(polls, 3) << text;
  }
  EXPECT_FALSE(gAutoCasing);
}

}  // namespace
