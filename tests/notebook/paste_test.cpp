/*
 * Checks what the clipboard holds after copying and what pasting makes of it, using the fixture's
 * clipboard_ as the clipboard. Copied statements keep their links among themselves, while foreign
 * text is tried as table, matrix or formula and otherwise becomes a comment. Where it goes depends
 * on the selection: behind a selected statement, in place of selected parts, into the comment
 * being edited, or at the end of the notebook. Most tests also undo the paste, which must restore
 * the former records.
 */
#include "notebook/paste.h"

#include "boxes/code/code.h"
#include "boxes/document.h"
#include "boxes/editor/editor.h"
#include "fixture.h"
#include "notebook/comments.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "platform/text_encoding.h"

namespace {

using Paste = NotebookTest;

TEST_F(Paste, CopiedConclusionsFollowTheCopiesOfTheirSources) {
  Open("~A : 0\n~A1 : 2 + 3\n");
  Compute(At(1), DerivationCode::Simplify);
  Select(At(2));
  // Copied without its source, the conclusion becomes an assumption. Copying the source below
  // takes the conclusion along, because it belongs to the source's outline group.
  EXPECT_EQ(SelectionAsNotebookText(), "~M\n~A : 2 + 3 = 5\n~@\n");
  Select(At(1));
  CopySelectionAsNotebookText();

  Open("~A : 0\n");
  Select(At(0));
  PasteClipboard();
  PasteClipboard();
  // Takes back the second paste only. The next undo repeats it, so that there are two pairs, and
  // the edit must reach just the conclusion of the second one.
  UndoLastChange();
  EXPECT_EQ(Records(), "~A : 0\n~A : 2 + 3\n~C1 <2> : 2 + 3 = 5\n");
  UndoLastChange();
  Edit(At(3), "2 + 4");
  Idle();
  EXPECT_EQ(Records(),
            "~A : 0\n~A : 2 + 3\n~C1 <2> : 2 + 3 = 5\n~A : 2 + 4\n~C1 <4> : 2 + 4 = 6\n");
}

TEST_F(Paste, AConclusionNeedsNoCopiesOfTheDeclarationsThatItUsed) {
  Open("~Aw : x = 3\n~A1w : y = 4\n~A1 : x + y\n");
  Compute(At(2), DerivationCode::Calculate);
  Select(At(0));
  CopySelectionAsNotebookText();

  Open("~A : 0\n");
  Select(At(0));
  PasteClipboard();
  Edit(At(2), "y = 10");
  Idle();
  // The pasted statements are 1 to 4, and the copied conclusion uses the copies before it: 3 + 10
  // = 13.
  EXPECT_EQ(NotebookTextOfTerm(At(4, {0})), "x + y = 13");
}

TEST_F(Paste, WithNothingSelectedGoesToTheEndAgainOnceACutIsTakenBack) {
  Open("~A : p = 1\n~A : q = 2\n~A : r = 3\n");
  Select(At(0));
  clipboard_ = SelectionAsNotebookText();
  CutSelection([] {
    ResetUndoList();
    DeleteStatement(SelectedStatements().front());
  });
  // The cut statement is back in its old place, so the paste below must not go there any more but
  // to the end.
  UndoLastChange();
  ForgetCutPlace();  // as any key or click does
  Select(At(1));
  clipboard_ = SelectionAsNotebookText();
  ClearSelection();
  PasteClipboard();
  EXPECT_EQ(Records(), "~A : p = 1\n~A : q = 2\n~A : r = 3\n~A : q = 2\n");
}

TEST_F(Paste, FormulasReplaceEverySelectedPart) {
  Open("~A : y = 2*y\n~A : z\n");
  Select(At(0, {0, 0}));
  AddToSelection(At(0, {0, 1, 1}));
  EXPECT_EQ(SelectionAsNotebookText(), "[y, y]");
  // An empty range behind the `z`: nothing is replaced there, and the pasted formula becomes a
  // further factor.
  AddToSelection(At(1, {0}), RangeCode(1, 1));
  clipboard_ = "x^2 + 1\r\n";
  PasteClipboard();
  // Within a product the pasted sum needs brackets, and as one side of the equation it does not.
  EXPECT_EQ(Records(), "~A : x^2 + 1 = 2*(x^2 + 1)\n~A : z*(x^2 + 1)\n");
  EXPECT_EQ(SelectedEntries().size(), 3u);
  UndoLastChange();
  EXPECT_EQ(Records(), "~A : y = 2*y\n~A : z\n");
}

TEST_F(Paste, TextBecomesWhatItIs) {
  const std::string longSum = "100000*x + 200000*x + 300000*x + 400000*x + 500000*x + 600000*x";
  Open("~A : " + longSum + '\n');
  // The first text is taken from the notebook that is open now, before the loop opens others. A
  // table is written with its start and step: `1 234` and `2 345` are read as 1234 and 2345, which
  // gives the step 1111. Numbers with unequal steps or too many columns make a matrix instead. A
  // plain space within `12 345` does not join the digits in a formula, but the byte A0 does.
  const std::pair<std::string, std::string> cases[] = {
      {NotebookTextOfTerm(At(0, {0})), "~A : " + longSum + '\n'},
      {"2x + 3 sin(x)", "~A : 2*x + 3*sin(x)\n"},
      {"42\n", "~A : 42\n"},
      {"1\t10\r\n3\t-2.5e3\r\n", "~N (1 2 0 0) : ?\n"},
      {"1\t10\r\n3\t\r\n", "~N (1 2 0 0) : ?\n"},
      {"0,5\t10,25\n1,5\t11\n", "~N (0.5 1 0 0) : ?\n"},
      {"1 234\t2\n2 345\t3\n", "~N (1234 1111 0 0) : ?\n"},
      // No table has such points, or so many columns.
      {"0.1\t2\n0.25\t-3.5\n0.3\t?\n", "~A : [0.1, 2; 0.25, -3.5; 0.3, ?]\n"},
      {"0 1 2 3\n1 4 5 6\n", "~A : [0, 1, 2, 3; 1, 4, 5, 6]\n"},
      {"Hello, world.", "~Q (99 432)\n"},
      {"0x1F", "~Q (99 432)\n"},
      {"1_000*x", "~Q (99 432)\n"},
      {"x + 12 345", "~Q (99 432)\n"},
      {"x + 12\xA0"
       "345",
       "~A : x + 12345\n"},
      {"0x + x_1 100", "~A : 0*x + x_1*100\n"},
      {" \n", ""},
  };
  for (const auto& [text, records] : cases) {
    Open("");
    clipboard_ = text;
    PasteClipboard();
    EXPECT_EQ(Records(), records);
    UndoLastChange();
    EXPECT_EQ(Records(), "");
  }

  // Behind "P =" no table has room, and what stands there gives way.
  for (const std::string before : {"?", "[5, 6]", "([5; 6])"}) {
    // Heading lines and blank lines are left out, and an empty cell becomes `?`. With semicolons
    // between the cells a comma is a decimal sign, so `0,5;20` gives 0.5 and 20, whereas `1,10`
    // alone gives two cells.
    for (const auto& [cells, matrix] : std::initializer_list<std::pair<const char*, const char*>>{
             {"9.81\n9.79\n9.83\n", "[9.81; 9.79; 9.83]"},
             {"1\t10\n3\t20\n", "[1, 10; 3, 20]"},
             {"1,10\r\n3,-20\r\n", "[1, 10; 3, -20]"},
             {"Größe;T (°C)\n0,5;20\n1,5;\n", "[0.5, 20; 1.5, ?]"},
             {"U\n\n1\n3\n", "[1; 3]"},
         }) {
      Open("~A : P = " + before + '\n');
      Select(At(0, {0, 1}));
      // clipboard_ holds text in the platform's encoding, which the fixture turns into UTF-8 when
      // it is read.
      clipboard_ = platform::FromUtf8(cells);
      PasteClipboard();
      EXPECT_EQ(Records(), std::string("~A : P = ") + matrix + '\n');
    }
  }
  Open("~A : P = ?\n");
  Select(At(0, {0, 1}));
  clipboard_.clear();
  // 256 rows of two cells are more than a matrix takes. The refusal must leave the `?` and its
  // selection for the next paste.
  for (int i = 0; i < 256; ++i) clipboard_ += std::to_string(i * i) + "\t1\n";
  EXPECT_RAISES(PasteClipboard(), CellsExceedMatrix);
  clipboard_ = "1,5\n";
  PasteClipboard();
  EXPECT_EQ(Records(), "~A : P = ?\n~Q (99 432)\n");

  Open("");
  // The second formula is damaged, so the first must not be inserted either.
  clipboard_ = "~M\n~A : 1\n~A : =\n~@\n";
  EXPECT_RAISES(PasteClipboard(), DamagedNotebook);
  EXPECT_EQ(Records(), "");
}

TEST_F(Paste, TravelsWithinComments) {
  Open("");
  clipboard_ = "One,\r\n\ttwo. ";
  PasteClipboard();
  TypeKeyAtCarets(Command::SelectExpression);
  clipboard_ = ExprCodeText(*CopyExprSelection());
  // Leaves the selection, so that the paste adds the copied words instead of replacing them.
  TypeKeyAtCarets(Command::CaretRight);
  PasteClipboard();
  EXPECT_EQ(TextRuns(*CommentRecordOf(gEditedComment)->text),
            (std::vector<std::string>{"One,", "two.", "One,", "two."}));
}

}  // namespace
