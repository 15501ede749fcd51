// Matrix terms: reshaping for the editor, symbolic matrix algebra for Expand.
#pragma once

#include "engine/terms/term.h"

// A rectangle of elements, ends exclusive. Without width or height it is an insertion point.
struct MatrixBlock {
  int firstColumn = 0;
  int firstRow = 0;
  int endColumn = 0;
  int endRow = 0;
};

// Inserting leaves the new slots empty; appending fills them with placeholders.
void InsertMatrixColumn(Term matrix, int position);
void AppendMatrixColumn(Term matrix);  // not called yet
void DeleteMatrixColumn(Term matrix, int column);
void InsertMatrixRow(Term matrix, int position);
void AppendMatrixRow(Term matrix);  // not called yet
void DeleteMatrixRow(Term matrix, int row);

// A new matrix of copies of the block's elements; null when the block holds none.
Term CopyMatrixBlock(Term matrix, MatrixBlock block);
// Tiles the source over the block, making room at an insertion point. Frees an unplaced source.
void PasteIntoMatrixRegion(Term matrix, MatrixBlock block, Term source);

// True for what multiplies a matrix element by element.
bool IsScalarLikeFactor(Term term);

// All of the following consume their terms, also when they end in an error.

// a b, where at least one of them is a matrix; a 1 x 1 result is its element.
Term MultiplyTermsWithMatrices(Term a, Term b);
Term MatrixProduct(Term a, Term b);
enum class FactorSide { Left, Right };
Term ScaleMatrix(Term matrix, Term factor, FactorSide side);

// By cofactors; by elimination while Alt and Control are held.
Term MatrixDeterminant(Term matrix);
Term DeterminantByElimination(Term matrix);
Term MatrixInverse(Term matrix);
Term VectorLength(Term vector);
// The row echelon form; anything but a matrix comes back unchanged.
Term RowReduceStep(Term matrix);
