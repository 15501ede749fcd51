/*
 * Checks that one undo takes back a whole command and that a second one repeats it. ResetUndoList
 * begins a command, and the changes after it are gathered until the next one begins, so tests that
 * call DeleteStatement directly call it first. Restored statements must also regain their links:
 * conclusions their sources, and names their declarations. The last test mixes commands at random
 * and checks after each that no link leads out of the notebook.
 */
#include "notebook/undo.h"

#include <random>
#include <ranges>

#include "boxes/document.h"
#include "boxes/editor/editor.h"
#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/terms/options.h"
#include "fixture.h"
#include "notebook/cascade/cascade.h"
#include "notebook/comments.h"
#include "notebook/declaring.h"
#include "notebook/format/text_format.h"
#include "notebook/paste.h"
#include "notebook/tree.h"
#include "portable/runtime/error.h"

namespace {

using Undo = NotebookTest;

TEST_F(Undo, ASecondUndoRepeatsTheCommand) {
  Open("~A : ?\n");
  Edit(At(0), "x + 1");
  UndoLastChange();
  EXPECT_EQ(Records(), "~A : ?\n");
  EXPECT_EQ(FirstSelectedTerm(), At(0));
  UndoLastChange();
  EXPECT_EQ(Records(), "~A : x + 1\n");

  Open("~A : 1\n");
  // Nothing has been changed yet, so the undo only beeps.
  UndoLastChange();
  EXPECT_EQ(beeps_, 1);
}

TEST_F(Undo, ConclusionsFollowTheirSourceAgainAfterItsDeletionIsUndone) {
  Open("~A : 2 + 3\n");
  Compute(At(0), DerivationCode::Simplify);
  Compute(At(0), DerivationCode::Calculate);
  const std::string before = FileText();
  Select(At(0, {0, 1}));
  ResetUndoList();
  DeleteStatement(At(0));
  // Without their source the conclusions are no longer conclusions, but they keep their text.
  EXPECT_EQ(Records(), "~A1 : 2 + 3 = 5\n~A1 : 2 + 3 = 5\n");
  EXPECT_FALSE(FirstSelectedTerm());

  // The three undos restore, delete and restore again, so an odd number is needed to end with the
  // source in place.
  for (int i = 0; i < 3; ++i) UndoLastChange();
  Idle();
  EXPECT_EQ(FileText(), before);
  Edit(At(0), "2 + 4");
  Idle();
  EXPECT_EQ(Records(), "~A : 2 + 4\n~C1 <1> : 2 + 4 = 6\n~C1 <1> : 2 + 4 = 6\n");
}

TEST_F(Undo, NamesOutliveTheirDeclaration) {
  Open("~V (2 0) : p\n~A : p + 1\n~A : p + 2\n");
  ResetUndoList();
  DeleteStatement(At(2));
  // Belongs to the same command as the deletion before it, so a single undo brings both statements
  // back.
  DeleteStatement(At(0));
  EXPECT_EQ(KindOf(At(0, {0, 0})), Kind::Name);
  UndoLastChange();
  // Restored names are linked again only when pending names are resolved, so this comes before the
  // question for the declaration.
  ResolvePendingNames();
  EXPECT_EQ(DeclarationOf(At(2, {0, 0})), At(0));
  UndoLastChange();
  ResetUndoList();
  EXPECT_EQ(Records(), "~A : p + 1\n");
}

TEST_F(Undo, AGroupOfAnySizeComesBack) {
  std::string text = "~A : 0\n";
  for (int i = 0; i < 1000; ++i) text += "~A1 : 1\n";
  Open(text);
  ResetUndoList();
  // Deletes from the last statement to the first, so the head goes when its group is already
  // empty. The 1001 deletions are one command.
  for (const Term statement : OutlineGroup(At(0)) | std::views::reverse) DeleteStatement(statement);
  EXPECT_EQ(Records(), "");
  UndoLastChange();
  EXPECT_EQ(Records(), text);
}

TEST_F(Undo, ADeclarationMadeMeanwhileStays) {
  Open("~A : 1\n~A : 2\n~A : 3\n");
  ResetUndoList();
  DeleteStatement(At(1));
  // Comes between the deletion and its undo and moves the other statements down by one. The
  // deleted statement must still return between 1 and 3.
  InsertNewDeclarationNamed("p", NameClass::Variable, gCurrentNotebookRoot);
  UndoLastChange();
  EXPECT_EQ(Records(), "~V (2 0) : p\n~A : 1\n~A : 2\n~A : 3\n");
}

TEST_F(Undo, TakesBackAWholeVisitToAComment) {
  Open("");
  InsertStatementAtTop(NewCommentFromText("one"), gCurrentNotebookRoot);
  const auto words = [] { return TextRuns(*CommentRecordOf(At(0))->text); };
  for (const char* typed : {" two", " three four"}) {
    BeginCommentEdit(At(0));
    TypeTextAtCarets(typed);
    EndCommentEdit();
  }
  EXPECT_EQ(words().size(), 4u);
  // The second visit typed two words, and both go with one undo.
  UndoLastChange();
  EXPECT_EQ(words(), (std::vector<std::string>{"one", "two"}));
  EXPECT_EQ(gEditedComment, At(0));  // A Backspace now takes a letter.

  // The ruler's grip is no part of the typing around it.
  const auto width = [] { return CommentRecordOf(At(0))->width; };
  const int before = width();
  BeginCommentEdit(At(0));
  TypeTextAtCarets(" 2");
  // Sets two widths as a drag would and then ends it, either keeping the last one or going back.
  const auto dragGrip = [&](bool isKept) {
    for (const int points : {300, 200}) gExprEditor->host->setWidth(points);
    EndCommentSizing(isKept);
  };
  dragGrip(true);
  EXPECT_EQ(width(), 200);
  // Both widths of the drag go at once, but the `2` typed before it stays.
  UndoLastChange();
  EXPECT_EQ(width(), before);
  EXPECT_EQ(words().back(), "2");
  TypeTextAtCarets("0");
  dragGrip(false);
  EXPECT_EQ(width(), before);
  // The abandoned drag leaves nothing to undo, so this takes back the `0` typed before it.
  UndoLastChange();
  EXPECT_EQ(words().back(), "2");
  TypeTextAtCarets(" 3");
  EndCommentEdit();
  UndoLastChange();
  EXPECT_EQ(words().back(), "2");

  // The first visit belongs to the insertion, and no later one does.
  BeginFirstCommentEdit(InsertNewStatement(NewCommentFromText({})));
  TypeTextAtCarets("new");
  EndCommentEdit();
  const std::string inserted = Records();
  // Takes back the typing and the new comment together, and the next undo brings the comment back.
  UndoLastChange();
  EXPECT_NE(Records(), inserted);
  UndoLastChange();
  EXPECT_EQ(Records(), inserted);
  BeginCommentEdit(At(1));
  TypeTextAtCarets("er");
  EndCommentEdit();
  // Takes back the typing alone: the comment is still there, as its record shows.
  UndoLastChange();
  EXPECT_EQ(Records(), inserted);

  BeginCommentEdit(At(0));
  ResetUndoList();
  // The comment is being edited while it is deleted, so the editor must let go of it as well.
  DeleteStatement(At(0));
  EXPECT_FALSE(gEditedComment || gExprEditor || FirstSelectedTerm());
}

// Under the sanitizers this finds any term that is used after it was freed.
TEST_F(Undo, RandomCommandsLeaveASoundNotebook) {
  const char* formulas[] = {"x = 3", "y = x + 1", "x = y*2", "(y + 1)^2", "z + y", "?", "2 + 3"};
  // Answers the question for a declaration with the default values, so that no dialog is needed.
  gNotebookCalls.askDeclareName = [](Term, auto, auto) { return DeclareAnswer{}; };
  std::mt19937 random(7);
  for (int round = 0; round < 30; ++round) {
    Notebook& notebook = Open("~A : x = 3\n~A : y = x + 1\n~A : y + 2\n");
    for (int step = 0; step < 120; ++step) {
      std::vector<Term> all;
      ForEachStatement(notebook.root, [&](Term statement) { all.push_back(statement); });
      // The first entry is the root itself, so a size of 1 means that no statements are left, and
      // `pick` passes over it. The upper limit ends rounds that repeated pasting has made too
      // large.
      if (all.size() == 1 || all.size() > 80) break;
      const auto pick = [&] { return all[1 + random() % (all.size() - 1)]; };
      const Term chosen = pick();
      const bool isFormula = IsAssumptionOrConclusion(chosen);
      Select(isFormula && random() % 2 ? StatementBody(chosen) : chosen);
      // Many of these commands may be refused at the chosen place. The error is caught, and the
      // checks below hold for a refused command too.
      oCatchError([&] {
        switch (random() % 12) {
          case 0: return ResetUndoList(), DeleteStatement(chosen);
          case 1: return InsertCaseTheory();
          case 2: return void(CopySelectionAsNotebookText());
          case 3: return PasteClipboard();
          case 4: return AddToSelection(pick()), DivertCascade();
          case 5: return random() % 2 ? BreakCascadeBelow() : SetSelectionWorking(true);
          case 6: return void(StepRecompute());
          case 7:
          case 8: return UndoLastChange();
          case 9:
            return isFormula ? Edit(chosen, formulas[random() % std::size(formulas)]) : void();
          default:
            ClearSelection();
            if (isFormula) Compute(chosen, DerivationCode::Simplify);
        }
      });
      for (const SelectionEntry& entry : SelectedEntries())
        ASSERT_EQ(NotebookOfTerm(entry.term), &notebook);
      ForEachStatement(notebook.root, [&](Term statement) {
        if (!HasSourceList(statement)) return;
        // A source that was deleted or belongs to another notebook must not stay in a list.
        for (Term source : Sources(statement)) ASSERT_EQ(NotebookOfTerm(source), &notebook);
      });
    }
    Idle();
    EXPECT_RAISES(ReadNotebook(FileText()), None);
    DiscardNotebook(&notebook);
  }
}

}  // namespace
