/*
 * Checks the tree of statements and the selection that commands act on. Statements form outline
 * groups by the level in their record, and a group is a statement with the deeper ones that follow
 * it directly. Folding, inserting and enclosing in a theory work on such groups, and the tests
 * compare the resulting records. The selection tests cover which entries may stand together and
 * how a code picks a part of a term.
 */
#include "notebook/tree.h"

#include "engine/names/declarations.h"
#include "engine/terms/options.h"
#include "engine/terms/term_text.h"
#include "fixture.h"
#include "notebook/comments.h"
#include "notebook/file_view.h"
#include "notebook/undo.h"

namespace {

using Tree = NotebookTest;
using Selection = NotebookTest;

// The digit behind `~A` is the level, and no digit means 0. The group of the first statement
// therefore ends before the last one.
const std::string kOutline = "~A : 0\n~A1 : 1\n~A2 : 2\n~A1 : 3\n~A : 4\n";

TEST_F(Tree, GroupsFoldAndAreRevealed) {
  Open(kOutline);
  // The group's end is the index behind its last statement, counted among the root's children,
  // which is why the first statement's own index is added.
  const int first = IndexInParent(At(0));
  EXPECT_EQ(OutlineGroupEnd(gCurrentNotebookRoot, first), first + 4);
  EXPECT_EQ(OutlineGroupEnd(gCurrentNotebookRoot, first + 1), first + 3);

  const auto shown = [] {
    std::string marks;
    for (int i = 0; i < 5; ++i) marks += IsStatementShown(At(i)) ? '+' : '-';
    return marks;
  };
  SetGroupCollapsed(At(1), true);
  EXPECT_EQ(shown(), "++-++");
  SetGroupCollapsed(At(0), true);
  // Statement 4 heads no deeper ones, so folding it hides nothing.
  SetGroupCollapsed(At(4), true);
  EXPECT_EQ(shown(), "+---+");
  // Statement 2 lies in both folded groups, that of 0 and that of 1.
  RevealTerm(At(2));
  EXPECT_EQ(Records(), kOutline);
  EXPECT_EQ(FirstSelectedTerm(), At(2));
}

TEST_F(Tree, NewStatementsGoAfterTheGroup) {
  Open(kOutline + "~T\n~@\n");
  // Selecting a part of statement 1 is enough to mark the place: 5 goes behind the group of 1 and
  // takes its level. 6 goes to the end of the group of 0, one level deeper than 0.
  Select(At(1, {0}));
  InsertAtSelectionPlace(NewAssumption(Parse("5")));
  InsertAtSelectionPlaceIndented(NewAssumption(Parse("6")), At(0));
  // By now statement 7 is the theory, and the new statement goes inside it.
  InsertAtSelectionPlace(NewAssumption(Parse("7")), At(7));
  InsertStatementAtTop(NewCommentFromText("names"), gCurrentNotebookRoot);
  // The comment inserted before stays on top, and 8 comes below it.
  InsertStatementAtTop(NewAssumption(Parse("8")), gCurrentNotebookRoot);
  EXPECT_EQ(Records(),
            "~Q (99 432)\n~A1 : 8\n~A : 0\n~A1 : 1\n~A2 : 2\n~A1 : 5\n~A1 : 3\n~A1 : 6\n~A : 4\n"
            "~T\n~A : 7\n~@\n");
  EXPECT_EQ(gCurrentNotebook->windowTitle(), "*Test");
}

TEST_F(Tree, CaseTheoryTakesDependentsAlongAndUndoBringsThemBack) {
  Open("~A : y = 4\n~A : y = 7\n~A : y + 13\n");
  Compute(At(2), DerivationCode::Calculate);
  const std::string before = Records();
  Select(At(0));
  InsertCaseTheory();
  Idle();
  // The numbers count the records of the whole file, theories included but not `~@`. 5 is `y +
  // 13`, 2 is `y = 4` inside the theory, and 7 is the declaration of `y` at the end of the file,
  // which Records leaves out.
  EXPECT_EQ(Records(), "~T\n~Aw : y = 4\n~C1 <5 7 2> : y + 13 = 17\n~@\n~A : y = 7\n~A : y + 13\n");
  UndoLastChange();
  EXPECT_EQ(Records(), before);
  // Repeats the command, so that the rest works on the theory again.
  UndoLastChange();

  // `9` no longer says anything about `y`, so the conclusion falls back on `y = 7` outside the
  // theory: 7 + 13 = 20.
  Edit(At(0, {1}), "9");
  Idle();
  EXPECT_EQ(TermText(At(0, {2, 0})), "y + 13 = 20");
  Select(At(0, {1}));
  AddToSelection(At(1));
  EXPECT_RAISES(InsertCaseTheory(), NotInSameTheory);
}

TEST_F(Tree, AnEnclosedDeclarationIsOutOfSightForTheRest) {
  Open("~V (2 0) : p\n~A : p\n");
  ASSERT_EQ(KindOf(At(1, {0})), Kind::DeclaredName);
  Select(At(0));
  InsertCaseTheory();
  // The declaration now counts only within the theory, so the `p` outside turns back into a plain
  // name.
  EXPECT_EQ(KindOf(At(1, {0})), Kind::Name);
}

TEST_F(Tree, NestingEndsWhereFilesWouldBeRefused) {
  Open("~A : 1\n");
  Select(At(0));
  // Uses up the permitted depth exactly. One more is refused, and what was made can still be read
  // from a file.
  for (int i = 0; i < kDeepestNesting; ++i) InsertCaseTheory();
  EXPECT_RAISES(InsertCaseTheory(), NestedTooDeeply);
  EXPECT_RAISES(Open(Records()), None);
}

TEST_F(Tree, ANotebookLivesAsLongAsAView) {
  Notebook& notebook = Open("~A : 1\n");
  FileView* second = OpenNotebookWindow(&notebook);
  // The other view becomes current. Only when that one goes too does the notebook close, and the
  // globals that refer to it must then be cleared.
  notebook.views.front()->discard();
  EXPECT_EQ(gCurrentFileView, second);
  Edit(At(0), "2");
  second->discard();
  EXPECT_TRUE(OpenNotebooks().empty());
  EXPECT_FALSE(gCurrentNotebook || gCurrentSelection || gCurrentNotebookRoot || gCurrentPrefs ||
               gCurrentFileView || CanUndo());
}

TEST_F(Selection, NestedEntriesToggleAndTheListHasALimit) {
  std::string records = "~A : x + 1\n~A1 : 2\n";
  // Makes one statement more than can be selected, for the entry that must be refused.
  for (int i = 0; i <= kMaxSelections; ++i) records += "~A : 3\n";
  Open(records);
  Select(At(0, {0}));
  // A part inside a selected formula removes that entry instead of joining it. The same holds
  // below for statement 0, whose group contains the selected part of statement 1.
  AddToSelection(At(0, {0, 0}));
  EXPECT_TRUE(SelectedEntries().empty());
  Select(At(1, {0}));
  AddToSelection(At(0));
  EXPECT_TRUE(SelectedEntries().empty());

  for (int i = 0; i < kMaxSelections; ++i) AddToSelection(At(2 + i));
  EXPECT_RAISES(AddToSelection(At(2 + kMaxSelections)), TooManySelections);
  EXPECT_EQ(SelectedEntries().size(), kMaxSelections);
}

TEST_F(Selection, PartsAreCopiedAndReplaced) {
  // In a sum or product RangeCode counts the gaps between operands, so 1 to 3 in `a + b + c`
  // covers `b + c`. In a name it counts letters, and the ends may come in either order: 3 to 1 in
  // `word` is `or`. A caret covers nothing, and what is put there becomes a factor.
  const struct {
    const char* term;
    int code;
    const char *copy, *replacement, *result;
  } cases[] = {
      {"a + b + c", RangeCode(1, 3), "b + c", "z", "a + z"},
      {"a + b + c", RangeCode(1, 2), "b", "x + y", "a + x + y + c"},
      {"a*b", RangeCode(0, 2), "a*b", "z", "z"},
      {"a*b", kCaretBefore, "", "z", "z*a*b"},
      {"a^2", kCaretAfter, "", "z", "a^2*z"},
      {"word", RangeCode(3, 1), "or", "il", "wild"},
      {"[1, 2; 3, 4]", 0x01000201, "3", "[x, y]", "[1, 2; [x, y], 4]"},
      {"[1, 2; 3, 4]", 0x00010202, "[2; 4]", "0", "[1, 0; 3, 0]"},
  };
  Open("~A : ?\n");
  for (const auto& c : cases) {
    SCOPED_TRACE(c.result);
    SetChild(At(0), 0, Parse(c.term));
    const Term copy = CopySelectedPart(At(0, {0}), c.code, true);
    EXPECT_EQ(copy ? TermText(copy) : "", c.copy);
    // The copy belongs to the test, and without this TearDown would count it as left over.
    FreeTerm(copy);
    const SelectionEntry placed =
        ReplaceSelectedPartInPlace({At(0, {0}), c.code}, Parse(c.replacement));
    EXPECT_EQ(TermText(At(0, {0})), c.result);
    EXPECT_EQ(StatementOfSelection(placed), At(0));
  }

  SetChild(At(0), 0, Parse("a*d*x"));
  // The range covers `a*d` and leaves out the `x` that `d` applies to.
  EXPECT_RAISES(CopySelectedPart(At(0, {0}), RangeCode(0, 2), true), OperatorNeedsOperands);
  SetChild(At(0), 0, Parse("word"));
  EXPECT_RAISES(ReplaceSelectedPartInPlace({At(0, {0}), 0}, Parse(std::string(30, 'w'))),
                TextTooLong);
  // The refused replacement has left the formula as it was.
  EXPECT_EQ(Records(), "~A : word\n");
}

}  // namespace
