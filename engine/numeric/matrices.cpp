/*
 * Does matrix and vector arithmetic on the evaluator's value stack. Sums, products and transposes
 * view their operands in place, push the result above them and only then drop them, so that they
 * stay readable until the last element is computed. Determinants and inverses pop the matrix and
 * work on a copy, split into triangular factors. Elements are numbered from 0 along the rows.
 * Shapes that don't fit raise an error, while the inverse of a singular matrix and a subscript
 * beyond a matrix give NaN.
 */
#include "engine/numeric/matrices.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/numeric/operators.h"
#include "engine/terms/numbers.h"
#include "portable/runtime/poll.h"

namespace {

// A stack entry seen as a matrix; a scalar is 1 x 1.
struct MatrixView {
  StackValue value;
  int rows;
  int columns;

  bool isSingle() const { return rows == 1 && columns == 1; }
  Complex at(int i, int j) const { return value.element(i * columns + j); }
  // A single element stands for its multiple of the identity.
  Complex summandAt(int i, int j) const { return !isSingle() ? at(i, j) : i == j ? at(0, 0) : 0; }
};

MatrixView GetMatrixView(int depth) {
  const StackValue value = ValueAtDepth(depth);
  const ValueShape shape = value.shape();
  return {value, std::max<int>(shape.rows, 1), std::max<int>(shape.columns, 1)};
}

// Integers become Real here. The maximum relies on the types being ordered Integer, Real, Complex.
ValueType ResultType(MatrixView a, MatrixView b) {
  return std::max({a.value.shape().type, b.value.shape().type, ValueType::Real});
}

// Replaces the top operands by a matrix whose elements are computed from them.
template <class Element>
void ReplaceByMatrix(int operands, ValueType type, int rows, int columns, Element element) {
  const StackValue result = PushMatrix(type, rows, columns);
  for (int i = 0; i < rows; ++i) {
    for (int j = 0; j < columns; ++j) result.setElement(i * columns + j, element(i, j));
    oPollUserBreak();
  }
  DropValuesBelow(1, operands);
}

void ReplaceByElement(int position) {
  PushMatrixElement(TopEntry(), position);
  DropValuesBelow(1, 1);
}

void ReplaceByNaN() {
  PopRawValue();
  PushReal(gQuietNaN);
}

double Magnitude(double x) { return std::abs(x); }
double Magnitude(Complex z) { return ComplexMagnitude(z); }

// P A = L U by Crout's method with row pivoting; L has a unit diagonal.
template <class Number>
class LuDecomposition {
 public:
  explicit LuDecomposition(MatrixView matrix)
      : n_(matrix.rows), elements_(n_ * n_), pivotRows_(n_), rowScales_(n_) {
    for (int i = 0; i < n_; ++i) {
      for (int j = 0; j < n_; ++j) {
        if constexpr (std::is_same_v<Number, double>) {
          at(i, j) = matrix.at(i, j).re;
        } else {
          at(i, j) = matrix.at(i, j);
        }
        rowScales_[i] = std::max(rowScales_[i], Magnitude(at(i, j)));
      }
      // A row of zeros gets the scale 1, since the merit of a pivot is divided by it and 0/0 would
      // be NaN.
      if (rowScales_[i] == 0) rowScales_[i] = 1;
    }
    for (int j = 0; j < n_; ++j) reduceColumn(j);
  }

  bool isSingular() const { return isSingular_; }

  Number determinant() {
    if (isSingular_) return 0;
    // Each exchange of rows turns the sign. For the rows (0 1) and (1 0), one exchange leaves 1
    // and 1 on the diagonal, and the determinant is -1.
    Number product = parity_;
    for (int j = 0; j < n_; ++j) product = product * at(j, j);
    return product;
  }

  // Solves A x = e for the unit vector of that column: down through L, with the row exchanges
  // repeated in the order they were made, then up through U. The division by the diagonal needs a
  // matrix that isn't singular, which InvertTopMatrix tests first.
  std::vector<Number> columnOfInverse(int column) {
    std::vector<Number> b(n_);
    b[column] = 1;
    for (int i = 0; i < n_; ++i) {
      std::swap(b[i], b[pivotRows_[i]]);
      for (int k = 0; k < i; ++k) b[i] = b[i] - at(i, k) * b[k];
    }
    for (int i = n_ - 1; i >= 0; --i) {
      for (int k = i + 1; k < n_; ++k) b[i] = b[i] - at(i, k) * b[k];
      b[i] = b[i] / at(i, i);
    }
    oPollUserBreak();
    return b;
  }

 private:
  Number& at(int i, int j) { return elements_[i * n_ + j]; }

  // What cancels to within rounding is 0, or a singular matrix would get a pivot of noise.
  void reduceElement(int i, int j) {
    double scale = 0;
    for (int k = 0; k < std::min(i, j); ++k) {
      const Number part = at(i, k) * at(k, j);
      at(i, j) = at(i, j) - part;
      scale += Magnitude(part);
    }
    // Compared with the parts subtracted, so the general size of the elements doesn't matter.
    // Where nothing was subtracted the scale is 0, and the strict < leaves the element as it is.
    if (Magnitude(at(i, j)) < gNumericTolerance * scale) at(i, j) = 0;
  }

  void reduceColumn(int j) {
    int pivotRow = j;
    double best = 0;
    // From the top down, as each element needs those above it in its column already reduced. Rows
    // above j belong to U and can't become the pivot.
    for (int i = 0; i < n_; ++i) {
      reduceElement(i, j);
      // Measured against the largest original element of the row: for (1 1000) and (1 1) the
      // merits are 0.001 and 1, so the second row is taken.
      const double merit = Magnitude(at(i, j)) / rowScales_[i];
      if (i >= j && merit >= best) {
        best = merit;
        pivotRow = i;
      }
    }
    if (pivotRow != j) {
      std::swap_ranges(&at(j, 0), &at(j, 0) + n_, &at(pivotRow, 0));
      rowScales_[pivotRow] = rowScales_[j];
      parity_ = -parity_;
    }
    pivotRows_[j] = pivotRow;
    isSingular_ |= Magnitude(at(j, j)) == 0;
    // Under a vanishing pivot the column is zero already.
    if (Magnitude(at(j, j)) == 0) return;
    const Number reciprocal = Number(1) / at(j, j);
    for (int i = j + 1; i < n_; ++i) at(i, j) = at(i, j) * reciprocal;
    oPollUserBreak();
  }

  int n_;
  std::vector<Number> elements_;
  std::vector<int> pivotRows_;
  std::vector<double> rowScales_;
  double parity_ = 1;
  bool isSingular_ = false;
};

// Pops a square matrix and hands its decomposition, real or complex, to `use`.
template <class Use>
void LuDecomposeTop(Use use) {
  const MatrixView matrix = GetMatrixView(0);
  if (matrix.rows != matrix.columns) RaiseEvaluationError(Message::MatrixNotSquare);
  // The view still reads the popped cells, so they must be copied before `use` pushes anything.
  // The decomposition does that while it is built as the argument. Integers are decomposed as
  // doubles.
  if (PopRawValue().shape().type == ValueType::Complex) {
    use(LuDecomposition<Complex>(matrix));
  } else {
    use(LuDecomposition<double>(matrix));
  }
}

// The common length of the two top entries; 0 unless they are vectors of one length.
int LengthOfTopVectors() {
  const ValueShape right = TopEntry().shape();
  const ValueShape left = ValueAtDepth(1).shape();
  const bool match =
      left.isVector() && right.isVector() && left.elementCount() == right.elementCount();
  return match ? left.elementCount() : 0;
}

void PushElementProduct(StackValue a, int i, StackValue b, int j) {
  PushMatrixElement(b, j);
  PushMatrixElement(a, i);
  MultiplyTopValues();
}

// a_u b_v - a_v b_u
void PushCrossComponent(StackValue a, StackValue b, int u, int v) {
  PushElementProduct(a, u, b, v);
  PushElementProduct(a, v, b, u);
  NegateTopValue();
  AddTopValues();
}

// A scalar acts as a multiple of the identity.
void SubscriptTopScalar(MatrixSubscript subscript) {
  // One subscript alone gives NaN. Two equal ones leave the scalar as the diagonal element, and
  // different ones give 0, unless the scalar is NaN.
  if (!subscript.second) return ReplaceByNaN();
  if (subscript.first == *subscript.second) return;
  std::isnan(PopReal()) ? PushReal(gQuietNaN) : PushInteger(0);
}

}  // namespace

void AddTopMatrices() {
  const MatrixView a = GetMatrixView(1);
  const MatrixView b = GetMatrixView(0);
  const MatrixView full = a.isSingle() ? b : a;
  // A scalar can be added only to a square matrix, on its diagonal: 2 plus the rows (1 2) and (3
  // 4) gives (3 2) and (3 6).
  const bool fits = a.isSingle() || b.isSingle() ? full.rows == full.columns
                                                 : a.rows == b.rows && a.columns == b.columns;
  if (!fits) RaiseEvaluationError(Message::MatrixSumMismatch);
  ReplaceByMatrix(2, ResultType(a, b), full.rows, full.columns,
                  [&](int i, int j) { return a.summandAt(i, j) + b.summandAt(i, j); });
}

void MultiplyTopMatrices() {
  // The left factor is on top and the right one below it, the reverse of the order in
  // AddTopMatrices.
  const MatrixView left = GetMatrixView(0);
  const MatrixView right = GetMatrixView(1);
  const ValueType type = ResultType(left, right);
  if (left.isSingle() || right.isSingle()) {
    const Complex scale = (left.isSingle() ? left : right).at(0, 0);
    const MatrixView full = left.isSingle() ? right : left;
    ReplaceByMatrix(2, type, full.rows, full.columns,
                    [&](int i, int j) { return scale * full.at(i, j); });
  } else {
    if (left.columns != right.rows) RaiseEvaluationError(Message::MatrixProductMismatch);
    ReplaceByMatrix(2, type, left.rows, right.columns, [&](int i, int j) {
      Complex sum;
      for (int k = 0; k < left.columns; ++k) sum = sum + left.at(i, k) * right.at(k, j);
      return sum;
    });
  }
  if (GetMatrixView(0).isSingle()) ReplaceByElement(0);
}

void TransposeTopMatrix(bool conjugate) {
  const MatrixView matrix = GetMatrixView(0);
  ReplaceByMatrix(1, TopValueType(), matrix.columns, matrix.rows, [&](int i, int j) {
    return conjugate ? Conjugate(matrix.at(j, i)) : matrix.at(j, i);
  });
}

void InvertTopMatrix() {
  const ValueType type = std::max(TopValueType(), ValueType::Real);
  const int n = GetMatrixView(0).rows;
  LuDecomposeTop([&](auto lu) {
    if (lu.isSingular()) return PushReal(gQuietNaN);
    const StackValue inverse = PushMatrix(type, n, n);
    for (int j = 0; j < n; ++j) {
      const auto column = lu.columnOfInverse(j);
      for (int i = 0; i < n; ++i) inverse.setElement(i * n + j, column[i]);
    }
  });
}

void DeterminantOfTopMatrix() {
  LuDecomposeTop([](auto lu) { PushComplex(lu.determinant()); });
}

void DotProductTopValues() {
  const int length = LengthOfTopVectors();
  if (length == 0) RaiseEvaluationError(Message::BadDotProduct);
  const StackValue a = ValueAtDepth(1);
  const StackValue b = TopEntry();
  // The sum grows above the two vectors, which are read up to the last step and dropped after it.
  // Nothing is conjugated, so (i, 0) times itself is -1.
  PushInteger(0);
  for (int i = 0; i < length; ++i) {
    PushElementProduct(a, i, b, i);
    AddTopValues();
  }
  DropValuesBelow(1, 2);
}

void CrossProductTopValues() {
  const int length = LengthOfTopVectors();
  if (length != 2 && length != 3) RaiseEvaluationError(Message::BadCrossProduct);
  const StackValue a = ValueAtDepth(1);
  const StackValue b = TopEntry();
  if (length == 2) {
    PushCrossComponent(a, b, 0, 1);
  } else {
    // The pairs (u, v) are (1, 2), (2, 0) and (0, 1). For (1 0 0) and (0 1 0) only the last gives
    // more than 0: 1 * 1 - 0 * 0 = 1. The result is a row or a column as b is.
    for (int i = 0; i < 3; ++i) PushCrossComponent(a, b, (i + 1) % 3, (i + 2) % 3);
    BuildMatrixFromStack(b.shape().rows, b.shape().columns);
  }
  DropValuesBelow(1, 2);
}

void BuildMatrixFromStack(int rows, int columns) {
  const int count = rows * columns;
  // Starts from the entry that is on top now, also after the matrix has been pushed above it. The
  // last element was pushed last, so the index counts down while the cells advance to deeper
  // entries.
  const auto forEachElement = [count, last = TopEntry()](auto visit) {
    StackValue entry = last;
    for (int i = count - 1; i >= 0; --i, entry.cells += entry.cellCount()) visit(i, entry);
  };
  ValueAtDepth(count - 1);  // raises when there are too few
  ValueType type = ValueType::Integer;
  forEachElement([&](int, StackValue entry) {
    // An entry that is itself a matrix becomes NaN, for which the type has to be at least Real.
    type = std::max(type, entry.shape().isScalar() ? entry.shape().type : ValueType::Real);
  });
  const StackValue matrix = PushMatrix(type, rows, columns);
  forEachElement([&](int i, StackValue entry) {
    matrix.setElement(i, entry.shape().isScalar() ? entry.element(0) : gQuietNaN);
  });
  DropValuesBelow(1, count);
}

void PushMatrixElement(StackValue matrix, int index) {
  PushScalar(matrix.shape().type, matrix.element(index));
}

MatrixSubscript PopSubscript() {
  // Subscripts are written from 1 and kept from 0: (2, 3) becomes 1 and 2. In 64 bits, taking 1
  // from the smallest int can't overflow.
  if (IsTopScalar()) return {PopInteger() - int64_t{1}};
  if (!IsTop2Vector()) RaiseEvaluationError(Message::BadMatrixSubscript);
  const auto index = [pair = TopEntry()](int i) {
    PushMatrixElement(pair, i);
    return PopInteger() - int64_t{1};
  };
  const MatrixSubscript subscript{index(0), index(1)};
  PopRawValue();
  return subscript;
}

std::optional<int> ElementPosition(MatrixSubscript subscript, int rows, int columns) {
  const auto [i, j] = subscript;
  if (i < 0) return {};
  // In a 2 x 3 matrix, 1 and 2 give the position 1 * 3 + 2 = 5. A single subscript finds an
  // element only in a row or a column.
  if (j && i < rows && *j >= 0 && *j < columns) return i * columns + *j;
  if (!j && (rows == 1 || columns == 1) && i < rows * columns) return i;
  return {};
}

void SubscriptTopValue() {
  const MatrixSubscript subscript = PopSubscript();
  if (IsTopScalar()) return SubscriptTopScalar(subscript);
  const MatrixView matrix = GetMatrixView(0);
  if (const auto position = ElementPosition(subscript, matrix.rows, matrix.columns))
    return ReplaceByElement(*position);
  // A single subscript that passes belongs to a matrix with several rows and columns and takes a
  // whole row of it. For a vector, one beyond the end fails here, as it also exceeds the number of
  // rows.
  if (subscript.second || subscript.first < 0 || subscript.first >= matrix.rows)
    return ReplaceByNaN();
  ReplaceByMatrix(1, TopValueType(), 1, matrix.columns,
                  [&](int, int j) { return matrix.at(subscript.first, j); });
}
