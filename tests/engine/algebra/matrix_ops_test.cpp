/*
 * Edits small matrices written as text and compares the printed result, so a case shows both the
 * shape and the order of the cells. Matrix terms are changed in place inside their parent, while
 * results handed back as new terms go into an OwnedTerm that frees them. The determinant test
 * computes one value by two routes and compares those instead of a fixed text.
 */
#include "engine/algebra/matrix_ops.h"

#include <gtest/gtest.h>

#include "engine/algebra/expand.h"
#include "portable/runtime/modifiers.h"
#include "tests/support/compare.h"
#include "tests/support/test_root.h"

namespace {

class MatrixOps : public testing::Test {
 protected:
  TestRoot root;
};

TEST_F(MatrixOps, ReshapingKeepsTheMatrixInItsPlace) {
  const OwnedTerm sum = ReadCaseTerm("+(x,m2x2(1,2,3,4))");
  Term matrix = Child(sum, 1);
  AppendMatrixColumn(matrix);
  AppendMatrixRow(matrix);
  // Appending gives rows (1,2,?), (3,4,?), (?,?,?). Deleting column 0 and then row 1 leaves (2,?),
  // (?,?), so the old 2 ends up first.
  DeleteMatrixColumn(matrix, 0);
  DeleteMatrixRow(matrix, 1);
  EXPECT_EQ(CaseText(sum), "+(x,m2x2(2,?,?,?))");

  Term two = Child(matrix, 0);
  InsertMatrixRow(matrix, 0);
  InsertMatrixColumn(matrix, 0);
  EXPECT_EQ(MatrixElement(matrix, 0, 0), nullptr);
  EXPECT_EQ(Child(Parent(two), IndexInParent(two)), MatrixElement(matrix, 1, 1));
  EXPECT_EQ(MatrixElement(matrix, 1, 1), two);
}

TEST_F(MatrixOps, PastingTilesTheBlockAndCopyingClampsIt) {
  // A block is left, top, right, bottom, counted from 0 with the ends excluded. Equal ends make it
  // empty, and pasting there inserts: {1,0,1,2} opens new columns before column 1. Ends beyond the
  // matrix are clamped, so {2,1,9,9} covers just the last cell.
  const struct {
    MatrixBlock block;
    const char* source;
    const char* expected;
  } cases[] = {
      {{0, 0, 3, 2}, "m1x2(a,b)", "m2x3(a,b,a,a,b,a)"},
      {{1, 0, 1, 2}, "m2x2(a,b,u,w)", "m2x5(1,a,b,2,3,4,u,w,5,6)"},
      {{0, 1, 2, 1}, "x", "m3x3(1,2,3,x,x,?,4,5,6)"},
      {{2, 1, 9, 9}, "?", "m2x3(1,2,3,4,5,?)"},
  };
  for (const auto& [block, source, expected] : cases) {
    const OwnedTerm matrix = ReadCaseTerm("m2x3(1,2,3,4,5,6)");
    PasteIntoMatrixRegion(matrix, block, ReadCaseTerm(source).release());
    EXPECT_EQ(CaseText(matrix), expected);
  }
  const OwnedTerm matrix = ReadCaseTerm("m2x3(1,2,3,4,5,6)");
  EXPECT_EQ(CaseText(OwnedTerm(CopyMatrixBlock(matrix, {1, 1, 9, 9}))), "m1x2(5,6)");
  EXPECT_EQ(CopyMatrixBlock(matrix, {1, 0, 1, 2}), nullptr);
}

TEST_F(MatrixOps, RowReductionPassesOverColumnsWithoutAPivot) {
  // In the last case the rows (0,1) and (2,4) change places. Then (1,1) minus half of (2,4) is
  // (0,-1), and adding (0,1) clears it. Pivots are not scaled to 1.
  for (const auto& [input, expected] : {std::pair{"m2x2(1,2,3,4)", "m2x2(1,2,0,-(2))"},
                                        {"m2x2(0,1,0,2)", "m2x2(0,1,0,0)"},
                                        {"m3x2(0,1,2,4,1,1)", "m3x2(2,4,0,1,0,0)"}})
    EXPECT_EQ(CaseText(OwnedTerm(RowReduceStep(ReadCaseTerm(input).release()))), expected);
}

TEST_F(MatrixOps, EliminationAndCofactorsGiveOneDeterminant) {
  for (const char* text : {"|(m3x3(0,x,1,y,2,c,3,1,x))", "|(m3x3(0,1,2,0,x,4,0,5,6))",
                           "|(m4x4(2,1,0,3,4,2,5,1,1,7,2,2,3,0,1,9))"}) {
    const OwnedTerm byCofactors(ExpandTerm(ReadCaseTerm(text).release()));
    // Set after the cofactor result is ready and restored when the iteration ends, so the next
    // text starts with cofactors again.
    const ScopedSet eliminate(gOptionCommandDown, true);
    const OwnedTerm byElimination(ExpandTerm(ReadCaseTerm(text).release()));
    EXPECT_EQ(DifferenceInValue(byElimination, byCofactors), "") << text;
  }
}

}  // namespace
