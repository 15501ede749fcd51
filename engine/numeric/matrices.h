// The matrix cases of the stack operators. Integer matrices add and multiply as reals.
#pragma once

// At least one operand is a matrix; a 1 x 1 matrix acts as a scalar.
void AddTopMatrices();
void MultiplyTopMatrices();  // the left factor is on top

void TransposeTopMatrix(bool conjugate);

// Of a square matrix. A singular one gives huge entries and a determinant of or near 0, never an
// error.
void InvertTopMatrix();
void DeterminantOfTopMatrix();
