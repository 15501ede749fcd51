/*
 * Holds the value stack in one fixed array, with the operations that copy, reorder and convert its
 * entries. Pushing moves gValueStack.top down; each entry begins with its shape, from which
 * CellAtDepth finds where the next one starts. gValueStack.bottom stops CellAtDepth and TopEntry,
 * so that an evaluation doesn't reach the values of the one around it. A popped entry stays
 * readable until the next push, which PopRealVector relies on.
 */
#include "engine/numeric/value_stack.h"

#include <algorithm>
#include <cmath>

#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/owned.h"
#include "engine/terms/special_names.h"

namespace {

constexpr int kStackBytes = 3'000'000;
// 375,000 cells of 8 bytes; a real scalar takes two, a complex one three.
constexpr int kStackCells = kStackBytes / sizeof(StackCell);
constexpr double kNegligibleRatio = 1e-17;
constexpr double kLargestInteger = INT32_MAX;

StackCell gCells[kStackCells];

// Where the entry at a depth begins, or would begin.
StackCell* CellAtDepth(int depth) {
  StackCell* cell = gValueStack.top;
  for (; depth > 0; --depth) {
    // Reaching bottom is allowed, as it serves as the end of a range; only a step beyond it
    // raises.
    if (cell == gValueStack.bottom) RaiseEvaluationError(Message::TooAbstract);
    cell += StackValue{cell}.cellCount();
  }
  return cell;
}

bool IsNegligible(double part, double other) {
  // The test for 0 comes first because 0 / 0 would be NaN and count as not negligible.
  return part == 0 || std::abs(part / other) < kNegligibleRatio;
}

bool IsTopVectorOf(int length) {
  const ValueShape shape = TopEntry().shape();
  return shape.isVector() && shape.elementCount() == length;
}

template <size_t N>
void PushRealVector(const std::array<double, N>& v) {
  const StackValue row = PushMatrix(ValueType::Real, 1, N);
  for (size_t i = 0; i < N; ++i) row.setElement(i, v[i]);
}

// An undefined scalar stands for an undefined point.
template <size_t N>
std::array<double, N> PopRealVector(Message otherwise) {
  std::array<double, N> v;
  if (IsTopVectorOf(N)) {
    // A row and a column both fit. Nothing is pushed in the loop, so the popped cells are still
    // intact.
    const StackValue value = PopRawValue();
    for (size_t i = 0; i < N; ++i) v[i] = RealIfImagNegligible(value.element(i));
  } else if (IsTopScalar() && std::isnan(PopReal())) {
    v.fill(gQuietNaN);
  } else {
    RaiseEvaluationError(otherwise);
  }
  return v;
}

Term ImaginaryTerm(double im) {
  OwnedTerm term(PredefinedNameTerm(Predefined::ImaginaryUnit));
  // 1 and -1 need no factor; -2 gives the negation of 2 times i. The caller has already dealt with
  // 0 and NaN.
  if (std::abs(im) != 1) {
    Term factor = NewRealTerm(std::abs(im));
    term.reset(MakeProduct(factor, term.release()));
  }
  return im > 0 ? term.release() : MakeNegation(term.release());
}

}  // namespace

constinit ValueStack gValueStack = {gCells + kStackCells, gCells + kStackCells, gCells};
EvalMode gEvalMode = EvalMode::Names;

void StackValue::setElement(int index, Complex value) const {
  if (shape().type != ValueType::Complex) {
    cells[1 + index].number = value.re;
  } else {
    cells[1 + 2 * index].number = value.re;
    cells[2 + 2 * index].number = value.im;
  }
}

void RaiseEvaluationError(Message id) { RaiseErrorAtTerm(id, gTermInEvaluation); }

StackValue PushMatrix(ValueType type, int rows, int columns) {
  // Has to precede the casts: 256 rows would wrap to 0, the mark of a scalar.
  if (rows > kMaxMatrixSide || columns > kMaxMatrixSide)
    RaiseEvaluationError(Message::MatrixTooLarge);
  return PushRawValue({type, static_cast<uint8_t>(rows), static_cast<uint8_t>(columns)});
}

void PushComplex(Complex z) {
  if (z.im == 0) return PushReal(z.re);
  PushRawValue({ValueType::Complex}).setElement(0, z);
}

void PushScalar(ValueType type, Complex value) {
  // A result beyond 32 bits, such as 2147483648, is pushed as a real.
  if (type == ValueType::Integer) return PushIntegerIfItFits(value.re);
  if (type == ValueType::Real) return PushReal(value.re);
  PushComplex(value);
}

void PushReal2Vector(Vector2 v) { PushRealVector(v); }
void PushReal3Vector(Vector3 v) { PushRealVector(v); }

void PushCopy(StackValue value) {
  // The source must not have been popped yet, or the push could write over it.
  std::copy_n(value.cells, value.cellCount(), PushRawValue(value.shape()).cells);
}

void DuplicateTopValue() { PushCopy(TopEntry()); }
void PushSecondValue() { PushCopy(ValueAtDepth(1)); }

StackValue ValueAtDepth(int depth) {
  StackCell* cell = CellAtDepth(depth);
  if (cell == gValueStack.bottom) RaiseEvaluationError(Message::TooAbstract);
  return {cell};
}

// Works in place, so entries of different sizes need no spare room. Fewer than two entries raise.
void SwapTopValues() { std::rotate(gValueStack.top, CellAtDepth(1), CellAtDepth(2)); }

void DropValuesBelow(int kept, int dropped) {
  // copy_backward may not have its own end as destination. Otherwise it moves the kept entries up
  // over the dropped ones, highest cell first, since the ranges may overlap.
  if (dropped == 0) return;
  gValueStack.top =
      std::copy_backward(gValueStack.top, CellAtDepth(kept), CellAtDepth(kept + dropped));
}

void ScalarizeTopValue() {
  if (IsTopScalar()) return;
  PopRawValue();
  PushReal(gQuietNaN);
}

bool IsTop2Vector() { return IsTopVectorOf(2); }

bool AreTopTwoRealScalars() {
  return TopEntry().shape().isRealScalar() && ValueAtDepth(1).shape().isRealScalar();
}

// 62.9999999999 is meant to be 63.
constexpr double kIndexTolerance = 1e-9;

int32_t PopInteger() {
  if (IsTopScalar() && TopValueType() == ValueType::Integer)
    return static_cast<int32_t>(PopRawValue().cells[1].number);
  ScalarizeTopValue();
  const ValueType type = TopValueType();
  const double rounded = std::floor(PopComplex().re + 0.5);
  // Tested before the cast, which is undefined for a double out of range. NaN fails both
  // comparisons, so a matrix, which ScalarizeTopValue made NaN, raises.
  if (rounded >= -kLargestInteger && rounded < kLargestInteger)
    return static_cast<int32_t>(rounded);
  RaiseEvaluationError(type == ValueType::Complex ? Message::TooAbstract
                                                  : Message::NumberOutOfRange);
}

int32_t PopFirstIndex() {
  // 4.5 becomes 5, but 2.0000000001 becomes 2. An integer needs no rounding.
  if (TopValueType() == ValueType::Real) PushReal(std::ceil(PopReal() - kIndexTolerance));
  return PopInteger();
}

int32_t PopLastIndex() {
  if (TopValueType() == ValueType::Real) PushReal(std::floor(PopReal() + kIndexTolerance));
  return PopInteger();
}

Vector2 Pop2Vector() { return PopRealVector<2>(Message::NotA2Vector); }
Vector3 Pop3Vector() { return PopRealVector<3>(Message::NotA3Vector); }

double RealIfImagNegligible(Complex z) { return IsNegligible(z.im, z.re) ? z.re : gQuietNaN; }

Term NumberToTerm(Complex z) {
  if (HasNaN(z)) return NewPlaceholderTerm();
  if (IsNegligible(z.im, z.re)) return NewRealTerm(z.re);
  // Built first and owned, so that no other term is made while the real part is a bare Term.
  OwnedTerm imaginary(ImaginaryTerm(z.im));
  if (IsNegligible(z.re, z.im)) return imaginary.release();
  Term real = NewRealTerm(z.re);
  return MakeSum(real, imaginary.release());
}

Term TopValueToTerm() {
  if (IsTopScalar()) return NumberToTerm(PopComplex());
  // The entry stays until the end: introducing the name of i or infinity may evaluate.
  const StackValue value = TopEntry();
  OwnedTerm matrix(NewMatrixTerm(value.shape().rows, value.shape().columns));
  for (int i = 0; i < ChildCount(matrix); ++i) SetChild(matrix, i, NumberToTerm(value.element(i)));
  // An evaluation during the loop starts at the current top, below this entry. Popped earlier, its
  // cells could be overwritten before they were read.
  PopRawValue();
  return matrix.release();
}
