#include "notebook/cascade/cascade.h"

#include <gmock/gmock.h>

#include "boxes/command_codes.h"
#include "engine/names/names.h"
#include "engine/terms/questions.h"
#include "engine/terms/sources.h"
#include "engine/terms/term_text.h"
#include "fixture.h"
#include "notebook/declaring.h"
#include "notebook/rules.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "portable/runtime/poll.h"

namespace {

using Cascade = NotebookTest;
using Rules = NotebookTest;
using Names = NotebookTest;
using enum DerivationCode;
using testing::ElementsAre;

std::string BodyText(Term statement) { return TermText(StatementBody(statement)); }

TEST_F(Cascade, AConclusionFollowsItsSourceUntilItIsTypedInto) {
  Open("~A : 2 + 3\n");
  const Term conclusion = Compute(At(0), Simplify);
  EXPECT_EQ(Records(), "~A : 2 + 3\n~C1 <1> : 2 + 3 = 5\n");
  Edit(At(0), "2 + 3 + 4");
  Select(At(1, {0, 1}));
  Idle();
  EXPECT_EQ(BodyText(conclusion), "2 + 3 + 4 = 9");
  EXPECT_EQ(FirstSelectedTerm(), At(1, {0, 1}));

  Edit(conclusion, "7");
  Edit(At(0), "1 + 1");
  Idle();
  EXPECT_EQ(Records(), "~A : 1 + 1\n~A1 : 7\n");
}

TEST_F(Cascade, WaitsForReComputeNowWhenNotAutomatic) {
  Open("~A : x = 3\n~A : y = x + 1\n").prefs.alwaysRecompute = false;
  const Term conclusion = Compute(At(1), Calculate, {1});
  Edit(At(0), "x = 5");
  Idle();
  EXPECT_TRUE(IsStale(conclusion));
  EXPECT_EQ(BodyText(conclusion), "y = 4");
  QueueStaleConclusionsNow();
  Idle();
  EXPECT_FALSE(IsStale(conclusion));
  EXPECT_EQ(BodyText(conclusion), "y = 6");
}

TEST_F(Cascade, AFailureIsStoredPassedOnAndHealed) {
  Open("~A : (x + 1)^2 + 1 = 5\n");
  const Term first = Compute(At(0), Expand, {0, 0});
  const Term second = Compute(first, Simplify);
  const std::string good = Records();
  const std::string oldBody = BodyText(first);
  Edit(At(0), "x = 5");
  Idle();
  EXPECT_EQ(BodyText(first), oldBody);
  EXPECT_EQ(ConclusionError(first), Message::SelectionGone);
  EXPECT_EQ(ConclusionError(second), Message::SourceHasError);
  EXPECT_TRUE(shown_.empty());
  UndoLastChange();
  Idle();
  EXPECT_FALSE(HasFailed(first) || HasFailed(second));
  EXPECT_EQ(Records(), good);
}

TEST_F(Cascade, AnEqualResultEndsTheWave) {
  Open("~A : y = 1 + 3\n");
  Compute(Compute(At(0), Simplify, {1}), Expand);
  Edit(At(0), "y = 2 + 2");
  Idle();
  EXPECT_EQ(stepsRun_, 1);
}

TEST_F(Cascade, TheFormulaBeingTypedIsLeftAsTyped) {
  Open("~A : 2 + 3\n");
  const Term conclusion = Compute(At(0), Simplify);
  Edit(At(0), "Group[2 + ?]");
  Select(At(0, {0, 0, 1}));
  Idle();
  EXPECT_EQ(stepsRun_, 0);

  Edit(At(0), "Group[2 + #4\\2E]");
  const Term numeral = At(0, {0, 0, 1});
  Select(numeral, RangeCode(2, 2));
  Idle();
  EXPECT_EQ(TermText(At(1, {0, 1})), "6");
  EXPECT_FALSE(IsStale(conclusion));
  EXPECT_EQ(At(0, {0, 0, 1}), numeral);
  EXPECT_EQ(KindOf(numeral), Kind::Numeral);
  EXPECT_EQ(SelectedEntries().front(), (SelectionEntry{numeral, RangeCode(2, 2)}));
}

TEST_F(Cascade, ACircleEnds) {
  Open("~A : y = 1\n");
  const Term first = Compute(At(0), DerivationCode::Round, {1});
  const Term second = Compute(first, DerivationCode::Round, {1});
  ClearDependencies(first);
  AppendSource(first, second);
  EXPECT_EQ(FindOrigin(first, [](Term earlier) { return Is(earlier, Kind::Assumption); }), nullptr);
  gNotebookCalls.runStep = [&](DerivationCode, Term part, StepWords, Term) {
    ++stepsRun_;
    return MakeNegation(part);
  };
  MarkConclusionStale(first);
  Idle();
  EXPECT_EQ(stepsRun_, 6);
  EXPECT_EQ(ConclusionError(first), Message::CircularDefinition);
  EXPECT_TRUE(HasFailed(second));
}

// A trial that came to nothing may have been noted as a source, and be waiting itself.
TEST_F(Cascade, NothingHoldsAFreedStatement) {
  Open("~A : x = 3\n~A : 2 + 3\n~A : y = 1\n");
  const Term x = At(0), sum = At(1), y = At(2);
  const Term result = Compute(sum, Simplify), other = Compute(x, Simplify, {1});
  const Term trial = Compute(x, Simplify, {1});
  AppendSource(result, trial);
  AppendSource(result, y);
  ReplaceSource(other, x, trial);
  MarkConclusionStale(result);
  MarkConclusionStale(trial);
  ResetUndoList();
  FreeTerm(LiftStatement(trial));
  // The steps count the sources by their places.
  EXPECT_THAT(std::vector(Sources(result).begin(), Sources(result).end()),
              ElementsAre(sum, sum, y));
  EXPECT_EQ(KindOf(other), Kind::Assumption);
  EXPECT_THAT(gCurrentNotebook->pendingRecompute, ElementsAre(result));
  Idle();
  EXPECT_EQ(BodyText(result), "2 + 3 = 5");
}

TEST_F(Cascade, ComingUpOftenIsNoCircle) {
  Open("~A : 1 + 1\n~A : y = 1\n");
  const Term early = Compute(At(0), Simplify);
  Term link = At(2);
  for (int i = 0; i < 10; ++i) {
    link = Compute(link, Simplify, {1});
    if (i % 2) AppendSource(early, link);
  }
  Edit(At(2), "y = 2");
  Idle();
  EXPECT_EQ(BodyText(link), "y = 2");
  EXPECT_FALSE(HasFailed(early));
}

TEST_F(Cascade, EscapeLeavesTheRestStale) {
  Open("~A : 2 + 3\n");
  for (int i = 0; i < 5; ++i) Compute(At(0), Simplify);
  Edit(At(0), "2 + 4");
  Select(At(5, {0}));
  StepRecompute();
  StepRecompute();
  gPollCount = 30;  // the next poll looks for Esc
  gPollCalls.takeEscape = [] { return WaitingKey::Escape; };
  EXPECT_RAISES(while (StepRecompute()){}, UserBreak);
  gPollCalls = {};

  Idle();
  EXPECT_EQ(BodyText(At(2)), "2 + 4 = 6");
  EXPECT_EQ(BodyText(At(5)), "2 + 3 = 5");
  EXPECT_TRUE(IsStale(At(5)));
  EXPECT_EQ(FirstSelectedTerm(), At(5, {0}));
  EXPECT_TRUE(gUndoRecording && !gReplayingDerivation && gCascadeSuspended == 0);
  QueueStaleConclusionsNow();
  Idle();
  for (int i = 1; i <= 5; ++i) EXPECT_EQ(BodyText(At(i)), "2 + 4 = 6");
}

TEST_F(Cascade, MakesWayForAnyKeyWhenItTakesLong) {
  Open("~A : 2 + 3\n");
  Compute(At(0), Simplify);
  Edit(At(0), "2 + 4");
  gPollCount = 30;
  gPollStartTick = oTickCount() - 10'000;
  gPollCalls.takeEscape = [] { return WaitingKey::Other; };
  EXPECT_TRUE(StepRecompute(10));
  EXPECT_EQ(BodyText(At(1)), "2 + 3 = 5");
  EXPECT_TRUE(IsStale(At(1)));
  gPollCalls = {};
  Idle();
  EXPECT_EQ(BodyText(At(1)), "2 + 4 = 6");
}

TEST_F(Cascade, IsBrokenAndDiverted) {
  Open("~A : 2 + 3\n~A : 5 + 6\n");
  Compute(At(0), Simplify);
  EXPECT_RAISES(BreakCascadeAbove(), NothingSelected);
  Select(At(0, {0}));
  EXPECT_RAISES(DivertCascade(), DivertNeedsTwo);
  AddToSelection(At(2));
  DivertCascade();
  Idle();
  EXPECT_EQ(Records(), "~A : 2 + 3\n~C1 <3> : 5 + 6 = 11\n~A : 5 + 6\n");

  for (const auto& [index, command] : {std::pair{1, &BreakCascadeAbove}, {2, BreakCascadeBelow}}) {
    Select(At(index));
    command();
    EXPECT_EQ(KindOf(At(1)), Kind::Assumption);
    UndoLastChange();
    EXPECT_TRUE(HasSource(At(1), At(2)));
  }

  // Also to a declaration, which may go again.
  Open("~A : 2 + 3\n~V (2 0) : x\n");
  Compute(At(0), Simplify);
  Select(At(0));
  AddToSelection(At(2));
  DivertCascade();
  DeleteStatement(At(2));
  EXPECT_EQ(KindOf(At(1)), Kind::Assumption);
}

TEST_F(Cascade, StepsFromFilesAreChecked) {
  const int equation = '=' << 8 | 2, sum = '+' << 8 | 2;
  const struct {
    DerivationCode code;
    PathWords words;
    Message error;
  } cases[] = {
      {Simplify, {equation, 1, sum, -1, 0, 2}, Message::None},
      {Simplify, {}, Message::CorruptDerivation},
      {Simplify, {equation, 1, sum}, Message::CorruptDerivation},
      {Simplify, {equation, 9, sum, -1, -1, -1}, Message::SelectionGone},
      {Simplify, {equation, -7, sum, -1, -1, -1}, Message::SelectionGone},
      {Simplify, {equation, 1, sum, -1, 0, 3}, Message::SelectionGone},
      {Simplify, {-1, 0, 1}, Message::SelectionGone},
      {Simplify, {-1, -1, kCaretAfter}, Message::SelectionGone},
      {Apply, {0x8001}, Message::CorruptDerivation},
      {Apply, {0x8001, -1, -1, -1, '+', '1', 0}, Message::None},
      {Apply, {0x8001, -1, -1, -1, Command::Save, 0}, Message::CorruptDerivation},
      {Apply, {0x8001, -1, -1, -1, '\r', 0}, Message::CorruptDerivation},
  };
  Open("~A : 2 + 3\n");
  gNotebookCalls.reapplySpecialStep = [](DerivationCode code, StepWords, Term) {
    return code == Apply;
  };
  const Term conclusion = Compute(At(0), Simplify);
  for (const auto& c : cases) {
    DerivationSteps(conclusion)[1] = {.code = c.code, .words = c.words};
    RecomputeConclusion(conclusion);
    EXPECT_EQ(ConclusionError(conclusion), c.error) << testing::PrintToString(c.words);
  }
}

TEST_F(Rules, ApplyInSimplifyAndAreSources) {
  Open("~H (1) : sin(2*?z) ; 2*sin(?z)*cos(?z)\n~A : sin(2*z)\n~T\n~H (1) : sin(?z) ; 0\n~@\n");
  const Term conclusion = Compute(At(1), Simplify);
  EXPECT_TRUE(HasSource(conclusion, At(0)));
  EXPECT_NE(BodyText(conclusion).find("cos(z)"), std::string::npos);
  SetChild(At(0), 1, Parse("?z + 7"));
  NoteStatementEdited(At(0));
  Idle();
  EXPECT_EQ(BodyText(conclusion), "sin(2*z) = z + 7");
}

TEST_F(Rules, TheChosenTransformIsReplayed) {
  std::string rules;
  for (const char* result : {"1", "2", "2", "3", "4", "5", "?z*6"})
    rules += "~H (3) : sin(?z) ; " + std::string(result) + '\n';
  Open("~A : sin(x)\n" + rules);
  std::vector<int> answers{2, kChoiceMore};
  gNotebookCalls.runPleaseChooseDialog = [&](Term) {
    if (answers.empty()) return kChoiceCancelled;
    const int answer = answers.back();
    answers.pop_back();
    return answer;
  };
  const Term conclusion = Compute(At(0), Transform);
  EXPECT_EQ(BodyText(conclusion), "sin(x) = x*6");
  Edit(At(0), "sin(y)");
  Idle();
  EXPECT_EQ(BodyText(conclusion), "sin(y) = y*6");
  EXPECT_RAISES(TransformStep(CopyTerm(At(0, {0}))), UserBreak);
  Edit(At(0), "cos(y)");
  Idle();
  EXPECT_EQ(ConclusionError(conclusion), Message::SelectionGone);
}

TEST_F(Names, ClarifyAsksForEachUndeclaredName) {
  Open("~A : ?\n");
  Edit(At(0), "K = [p, q(p), tan(p)]");
  int questions = 0;
  gNotebookCalls.askDeclareName = [&](Term, auto, auto) {
    ++questions;
    return std::nullopt;
  };
  EXPECT_RAISES(RedrawNotebook(), UserBreak);
  EXPECT_EQ(questions, 1);

  gNotebookCalls.askDeclareName = [](Term name, std::span<const Predefined> meanings,
                                     const DeclareAnswer& proposed) {
    EXPECT_EQ(proposed.number, LeafText(name) == "tan" ? meanings[0] : Predefined::None);
    return proposed;
  };
  RedrawNotebook();
  EXPECT_EQ(
      Records(),
      "~V (5 258) : tan\n~Vw (5 0) : q\n~V (2 0) : p\n~V (3 0) : K\n~A : K = [p, q(p), tan(p)]\n");
  EXPECT_EQ(DeclarationOf(At(4, {0, 1, 0})), At(2));

  CollectUserDefinedNames({.matrices = true, .leadingEntry = true});
  std::string names;
  for (int i = 1; const Term name = UserNameAt(i); ++i, FreeTerm(name)) names += TermText(name);
  EXPECT_EQ(names, "pKxyz");
}

TEST_F(Names, ARecomputeLeavesTheQuestionToTheNextCommand) {
  Open("~A : 2 + 3\n");
  Compute(At(0), Simplify);
  int questions = 0;
  gNotebookCalls.askDeclareName = [&](Term, auto, auto) {
    ++questions;
    return DeclareAnswer{};
  };
  Edit(At(0), "p + p");
  Idle();
  EXPECT_EQ(questions, 0);
  ResolvePendingNames();
  EXPECT_EQ(questions, 1);
}

}  // namespace
