// The arithmetic of the evaluator. Each operator replaces its operands on the value stack by the
// result. Integers stay exact while they fit; overflow, division by zero and singular matrices give
// infinities or NaN; only matrices of unsuitable shapes raise errors.
#pragma once

#include <optional>

#include "engine/numeric/value_stack.h"

// The left operand (numerator, base) is pushed first.
void AddTopValues();     // a scalar is added to the diagonal of a matrix
void DivideTopValues();  // A / B is B^-1 A
void PowerTopValues();
void IntegerPowerTopValues();
void RealPowerTopValues();
void DotProductTopValues();
void CrossProductTopValues();

// Products are evaluated from the right, so here the LEFT factor is on top.
void MultiplyTopValues();

void NegateTopValue();
void ReciprocalTopValue();  // the inverse of a matrix
void SquareRootTopValue();
void AbsoluteTopValue();  // modulus, length of a vector or determinant
void AdjointTopValue();

// Replaces rows x columns scalars, the first element deepest, by one matrix of the widest type.
void BuildMatrixFromStack(int rows, int columns);
void PushMatrixElement(StackValue matrix, int index);

// One index or two, counted from 0.
struct MatrixSubscript {
  int64_t first;
  std::optional<int64_t> second;
};
MatrixSubscript PopSubscript();
// The row-major position of the element that a subscript selects; none when it is out of range or
// selects a whole row.
std::optional<int> ElementPosition(MatrixSubscript subscript, int rows, int columns);
// Replaces a value and the subscript above it by the element or row that it selects, or by NaN.
void SubscriptTopValue();
