// What scripts cannot reach: tables from the clipboard, and recorded steps that have been damaged.
#include <gtest/gtest.h>

#include "boxes/command_codes.h"
#include "engine/names/declarations.h"
#include "engine/terms/derivation.h"
#include "engine/terms/payload.h"
#include "notebook/cascade/cascade.h"
#include "notebook/file_view.h"
#include "notebook/files/files.h"
#include "notebook/notebook_calls.h"
#include "notebook/tree.h"
#include "platform/desktop/clipboard.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/dialogs/dialog_ids.h"
#include "tests/driver/program.h"
#include "tests/driver/temporary_folder.h"
#include "view/cells.h"
#include "view/executor.h"
#include "view/highlight.h"
#include "view/layout/metrics.h"

namespace {

TEST(Fourier, ThereAndBackGivesThePaddedValues) {
  Program program;
  // Three rows, with tabs between the columns. The transform pads them to four, so the way back
  // ends with an extra 0.
  platform::SetClipboard("0\t1\n1\t2\n2\t3\n");
  program.menu(MenuCommand::Paste);
  // Statements count from 1, so the size is also the number of the last one, the table. Used as an
  // offset into the lines from 0, the same value points just past it, at the first result.
  const int table = static_cast<int>(ShownStatements().size());
  program.select(table);
  program.menu(MenuCommand::FourierTransform);
  program.type("u");
  program.menu(MenuCommand::InverseFourierTransform);
  program.type("w");
  program.menu(MenuCommand::ConvertTableList);
  const std::vector<std::string> lines = NotebookLines();
  EXPECT_EQ(std::vector(lines.begin() + table, lines.end()),
            (std::vector<std::string>{"  N: u", "    N: w", "    A: w = [1, 2, 3, 0]"}));
}

TEST(Apply, AutoSaveWaitsUntilTheStepIsClosed) {
  Program program;
  const TemporaryFolder folder;
  program.type("x+5=11");
  Notebook& notebook = *gCurrentNotebook;
  // Saving first gives the notebook a file and clears its dirty mark, so that the marks below tell
  // of the later edits alone.
  ASSERT_TRUE(SaveNotebookTo(notebook, folder / "work.vdn"));
  program.menu(MenuCommand::AutoSave);
  program.key("Ctrl+a");
  program.key("Ctrl+7");
  program.type("-5");
  // Makes the automatic save due at the next idle time, without waiting for the clock.
  notebook.autoSaveTick = 1;
  program.idle();
  // The step begun with the first Ctrl+7 is still open, so the notebook must not be written
  // although the save is due.
  EXPECT_TRUE(notebook.dirty);
  program.key("Ctrl+7");
  notebook.autoSaveTick = 1;
  program.idle();
  EXPECT_FALSE(notebook.dirty);
}

TEST(Apply, LeaksNothingWhereATableWithoutANameEndsItsTrial) {
  // The program lives inside the lambda, so it has been torn down whenever the handles are
  // counted.
  const auto apply = [] {
    Program program;
    platform::SetClipboard("0\t1\n1\t2\n");
    program.menu(MenuCommand::Paste);
    program.type("12");
    program.key("Return");
    program.type("floor(f(3))=x");
    program.key("Ctrl+a");
    program.key("Ctrl+7");
    program.type("+5");
    program.key("Ctrl+7");
  };
  // The first run is there to create whatever lasts beyond one program. Only the second is
  // measured, so such handles are not taken for leaks.
  apply();
  const std::size_t handles = LiveHandleCount();
  apply();
  EXPECT_EQ(LiveHandleCount(), handles);
}

TEST(Commands, WhatWasTriedInVainOrEndedByEscLeavesTheNotebookUnchanged) {
  Program program;
  const TemporaryFolder folder;
  program.type("x+1.50");
  // Clears the dirty mark, so that any later mark must come from the commands under test.
  ASSERT_TRUE(SaveNotebookTo(*gCurrentNotebook, folder / "work.vdn"));
  program.key("Ctrl+a");
  program.key("Ctrl+2");
  EXPECT_FALSE(gCurrentNotebook->dirty);
  const std::vector<std::string> typed = NotebookLines();
  program.menu(MenuCommand::Simplify, true);
  EXPECT_EQ(NotebookLines(), typed);
  EXPECT_FALSE(gCurrentNotebook->dirty);
  // From here on, whoever polls finds Esc waiting, so the command is broken off at its first poll.
  // The former function comes back at the end of the test, before the program is destroyed.
  const ScopedSet escape(gPollCalls.takeEscape, [] { return WaitingKey::Escape; });
  program.key("Ctrl+3");
  EXPECT_FALSE(gCurrentNotebook->dirty);
}

TEST(Commands, WhatTheyTakeForConstantMeanwhileStaysAVariableOnThePage) {
  Program program;
  // Without a declaration for cos the substitution has to ask for the name, which gives the test a
  // moment to look in while the command is under way.
  DeleteStatement(FindDeclaration(gCurrentNotebookRoot, "cos"));
  program.type("x*sin(y*x^2)");
  program.key("Ctrl+a");
  program.code(Command::Integral);
  program.type("x");
  // None is not the expected answer, so the test also fails if the dialog never appears.
  NameClass shown = NameClass::None;
  program.driver.answerDialog(int(DialogId::MustIntroduceName), [&](platform::Dialog& dialog) {
    // Read while the command waits for its answer, because the class must be right on the page at
    // that moment and not only after the command has ended.
    shown = ClassOfDeclaration(FindDeclaration(gCurrentNotebookRoot, "y"));
    platform::testing::Driver::press(dialog, platform::kCancelButton);
  });
  program.select(2, {0, 0, 1});
  program.menu(MenuCommand::IntegrateBySubstitution);
  EXPECT_EQ(shown, NameClass::Variable);
}

TEST(Isolate, ScrollsToAllSolutionsThatFit) {
  Program program;
  // Enough lines to push the equation to the end of the window, so that its solutions would fall
  // below the edge without scrolling.
  constexpr int kFillingTheWindow = 30;
  for (int i = 0; i < kFillingTheWindow; ++i) {
    program.type("1");
    program.key("Return");
  }
  program.type("x^2=9");
  program.menu(MenuCommand::AutoCasing);
  // The path leads from the statement to the equation, its left side x^2, and there to the x.
  program.select(static_cast<int>(ShownStatements().size()), {0, 0, 0});
  program.key("Ctrl+6");
  // Both roots, 3 and -3, come out selected, and the loop then asks that both be wholly in view.
  ASSERT_EQ(SelectedEntries().size(), 2u);
  for (const SelectionEntry& solution : SelectedEntries()) {
    const BoxRect box = EntryBox(solution).value();
    EXPECT_GE(box.top, gCurrentFileView->bounds.top);
    EXPECT_LE(box.bottom, gCurrentFileView->bounds.bottom);
  }
}

TEST(TermDrag, BeyondTheRightEndIsolatesThereAndADoubleClickSimplifies) {
  Program program;
  program.type("x+x+1=5");
  program.select(2, {0, 0});
  const BoxRect side = *PlacedBox(FirstSelectedTerm());
  // One unit inside the left edge and on the baseline, so that the click lands on the selected
  // side.
  const platform::Point point = gCurrentFileView->toDevice(side.left + 1, side.baseline());
  for (const auto kind : {platform::EventKind::LeftDouble, platform::EventKind::LeftUp})
    program.driver.mouse(*gCurrentFileView->nativeWindow(), kind, point, {.control = true});
  program.driver.runUntilIdle();

  // Statement 3 is the simplified 2*x + 1 = 5; the path goes through its left side and the product
  // 2*x to the x.
  program.select(3, {0, 0, 0, 1});
  const BoxRect relation = *PlacedBox(ShownPartAt(3, {0}));
  // Dropped past the right end of the equation, x is isolated on the right, which is why the last
  // line reads 3 = x and not x = 3.
  program.dragSelection({relation.right + gSpacingUnit + 2, relation.baseline()});
  program.select(2, {0, 1});
  // Changing 5 to 7 shows that both gestures were recorded as steps: (7 - 1) / 2 = 3.
  program.type("7");
  program.idle();
  EXPECT_EQ(NotebookLines(), (std::vector<std::string>{"Q: Declarations", "A: x + x + 1 = 7",
                                                       "  C: 2*x + 1 = 7", "    C: 3 = x"}));
}

TEST(Apply, KeepsANameFromThePaletteByItsText) {
  Program program;
  program.type("x=1");
  program.select(2, {0});
  program.code(Command::Apply);
  program.type("+");
  // The palette gives a name only by its position in the numbered declarations, and position 1 is
  // the one disturbed below.
  program.code(Command::DeclaredName + 1);
  program.code(Command::Apply);
  const Term conclusion = ShownStatementAt(3);
  const std::string made = StatementText(conclusion);

  // Its number now belongs to another name.
  const std::vector<Term> declarations = NumberedDeclarations();
  InsertStatementIntoContainer(LiftStatement(declarations[1]), gCurrentNotebook->root);
  // Makes sure that the numbering really changed; otherwise the comparison at the end would prove
  // nothing.
  ASSERT_NE(NumberedDeclarations()[1], declarations[1]);
  RecomputeConclusion(conclusion);
  EXPECT_FALSE(HasFailed(conclusion));
  EXPECT_EQ(StatementText(conclusion), made);
}

TEST(RecordedSteps, CutShortOrOutOfRangeFailOnlyTheirConclusion) {
  using enum DerivationCode;
  Program program;
  program.type("2*x+1=5");
  program.select(2, {0, 0, 1});
  program.code(Command::MoveOver);
  // Kept from before the damage, to show that a failing step alters no line on the page.
  const std::vector<std::string> lines = NotebookLines();
  const Term conclusion = ShownStatementAt(3);

  // Puts the words that all cases have in common in front, beginning with the end of an empty
  // path. So body({7, 2}) holds five words, the last two being the case's own.
  const auto body = [](PathWords more) {
    more.insert(more.begin(), {kEndOfPath, -1, 0xFFFF});
    return more;
  };
  // Where words are lacking, the derivation counts as corrupt. With enough of them the step gets
  // further and fails for its own reason, as Isolate does when it finds no equation.
  const std::tuple<DerivationCode, PathWords, Message> kCases[] = {
      {Isolate, body({}), Message::CorruptDerivation},
      {Isolate, body({1, 0, 1}), Message::IsolateNeedsEquation},
      {Apply, body({Command::Exit, 0}), Message::CorruptDerivation},
      {Apply, body({Command::Label, 'x'}), Message::CorruptDerivation},
      {Substitute, body({7, 2}), Message::SelectionGone},
      {Substitute, body({0, 0}), Message::CorruptDerivation},
      {Take, body({0}), Message::CorruptDerivation},
      {IntegrateByParts, body({}), Message::CorruptDerivation},
      {DerivationCode(1035), body({9}), Message::SelectionGone},
  };
  for (const auto& [code, words, message] : kCases) {
    // Only the last step is replaced, and replaced as a whole, so nothing of one case carries over
    // into the next.
    DerivationSteps(conclusion).back() = {.code = code, .words = words};
    RecomputeConclusion(conclusion);
    EXPECT_EQ(ConclusionError(conclusion), message) << int(code);
    EXPECT_EQ(NotebookLines(), lines);
  }
}

}  // namespace
