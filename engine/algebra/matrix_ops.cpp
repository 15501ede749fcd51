#include "engine/algebra/matrix_ops.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <vector>

#include "engine/algebra/collect.h"
#include "engine/algebra/formula.h"
#include "engine/algebra/sign_class.h"
#include "engine/names/term_class.h"
#include "engine/terms/error_term.h"
#include "engine/terms/memo.h"
#include "engine/terms/options.h"
#include "portable/runtime/modifiers.h"
#include "portable/runtime/poll.h"

using namespace formula;

namespace {

void PutElement(Term matrix, int row, int column, OwnedTerm element) {
  Put(matrix, row * GetMatrixDims(matrix).columns + column, std::move(element));
}

OwnedTerm TakeElement(Term matrix, int row, int column) {
  return Take(matrix, row * GetMatrixDims(matrix).columns + column);
}

// A matrix of the terms element(row, column).
template <class Element>
OwnedTerm Tabulate(MatrixDims dims, Element element) {
  OwnedTerm matrix(NewMatrixTerm(dims.rows, dims.columns));
  for (int row = 0; row < dims.rows; ++row)
    for (int column = 0; column < dims.columns; ++column)
      PutElement(matrix, row, column, element(row, column));
  return matrix;
}

// ---- Reshaping

// Lines that are inserted before a position, or removed from it on when the count is negative.
struct LineChange {
  int position = 0;
  int count = 0;

  // Where a line was before; nothing for a new one.
  std::optional<int> origin(int line) const {
    if (line < position) return line;
    return line < position + count ? std::nullopt : std::optional(line - count);
  }
};

// In place, since selections and parents hold the matrix.
void Reshape(Term matrix, LineChange rows, LineChange columns) {
  const MatrixDims before = GetMatrixDims(matrix);
  const MatrixDims after{before.rows + rows.count, before.columns + columns.count};
  const OwnedTerm reshaped = Tabulate(after, [&](int row, int column) {
    const auto oldRow = rows.origin(row);
    const auto oldColumn = columns.origin(column);
    return oldRow && oldColumn ? TakeElement(matrix, *oldRow, *oldColumn) : OwnedTerm();
  });
  Node(reshaped).flags = Node(matrix).flags;
  Node(reshaped).sizeLevel = Node(matrix).sizeLevel;
  Node(reshaped).box = Node(matrix).box;
  SwapTermBodies(matrix, reshaped);
}

void FillEmptySlots(Term matrix) {
  for (int i = 0; i < ChildCount(matrix); ++i)
    if (!Child(matrix, i)) SetChild(matrix, i, NewPlaceholderTerm());
}

MatrixBlock Clamped(MatrixBlock block, MatrixDims dims) {
  return {std::clamp(block.firstColumn, 0, dims.columns), std::clamp(block.firstRow, 0, dims.rows),
          std::clamp(block.endColumn, 0, dims.columns), std::clamp(block.endRow, 0, dims.rows)};
}

// ---- Determinants and elimination

int SideOfSquare(Term matrix) {
  const MatrixDims dims = GetMatrixDims(matrix);
  if (dims.rows != dims.columns) RaiseErrorAtTerm(Message::MatrixNotSquare, matrix);
  return dims.rows;
}

using Lines = std::vector<int>;

Lines AllLines(int count) {
  Lines lines(count);
  std::iota(lines.begin(), lines.end(), 0);
  return lines;
}

Lines Without(Lines lines, int position) {
  lines.erase(lines.begin() + position);
  return lines;
}

// The determinants of a matrix and of what is left of it without some rows and columns. Cofactors
// meet the same ones again and again, so each is worked out once.
class Minors {
 public:
  // The matrix must outlive it.
  explicit Minors(Term matrix) : matrix_(matrix) {}

  // With the rows and columns that are left.
  OwnedTerm of(const Lines& rows, const Lines& columns) {
    // The largest take the most memory, and are hardly met again.
    if (std::ssize(rows) >= GetMatrixDims(matrix_).rows - 1)
      return SimplifiedIfAuto(compute(rows, columns));
    OwnedTerm& known = known_[{rows, columns}];
    if (!known) known = SimplifiedIfAuto(compute(rows, columns));
    return Copy(known);
  }

 private:
  OwnedTerm compute(const Lines& rows, const Lines& columns) {
    constexpr int kSmallestEliminated = 3;
    CheckRecursionDepth(matrix_);
    const int side = std::ssize(rows);
    const auto element = [&](int row, int column) {
      return Copy(MatrixElement(matrix_, rows[row], columns[column]));
    };
    if (side == 0) return Int(1);
    if (side == 1) return element(0, 0);
    if (side == 2) return element(0, 0) * element(1, 1) - element(1, 0) * element(0, 1);
    if (gOptionCommandDown && side >= kSmallestEliminated)
      return Own(DeterminantByElimination(Tabulate({side, side}, element).release()));

    Terms summands;
    for (int row = 0; row < side; ++row) {
      // Simplify would drop the summand, after all the work on its minor.
      if (gRepeatSimplify && IsZeroTerm(MatrixElement(matrix_, rows[row], columns[0]))) continue;
      OwnedTerm minor = of(Without(rows, row), Without(columns, 0));
      summands.push_back(NegatedIf(IsOdd(row), element(row, 0) * std::move(minor)));
    }
    return Joined(Kind::Sum, std::move(summands));
  }

  Term matrix_;
  std::map<std::pair<Lines, Lines>, OwnedTerm> known_;
  const MemoSession session_;  // what is simplified stays so in the larger ones
};

std::optional<int> FindPivotRow(Term matrix, int firstRow, int column) {
  for (int row = firstRow; row < GetMatrixDims(matrix).rows; ++row)
    if (!ExpandsToZero(MatrixElement(matrix, row, column))) return row;
  return std::nullopt;
}

void SwapMatrixRows(Term matrix, int a, int b) {
  for (int column = 0; column < GetMatrixDims(matrix).columns; ++column) {
    OwnedTerm held = TakeElement(matrix, a, column);
    PutElement(matrix, a, column, TakeElement(matrix, b, column));
    PutElement(matrix, b, column, std::move(held));
  }
}

// (a/b) (c/d) -> (a c)/(b d), where either factor may lack its denominator
OwnedTerm MultiplyAsFractions(OwnedTerm u, OwnedTerm v) {
  Terms above;
  Terms below;
  for (OwnedTerm* factor : {&u, &v}) {
    if (Is(*factor, Kind::Quotient)) below.push_back(Take(*factor, 1));
    above.push_back(Is(*factor, Kind::Quotient) ? Take(*factor, 0) : std::move(*factor));
  }
  OwnedTerm numerator = Simplified(Joined(Kind::Product, std::move(above)));
  if (below.empty()) return numerator;
  return std::move(numerator) / Simplified(Joined(Kind::Product, std::move(below)));
}

// row -> row - (its element under the pivot / pivot) pivot row
void EliminateBelowPivot(Term matrix, int pivotRow, int pivotColumn) {
  const MatrixDims dims = GetMatrixDims(matrix);
  const OwnedTerm inverse = Simplified(Int(1) / Copy(MatrixElement(matrix, pivotRow, pivotColumn)));
  for (int row = pivotRow + 1; row < dims.rows; ++row) {
    const OwnedTerm underPivot = Simplified(TakeElement(matrix, row, pivotColumn));
    PutElement(matrix, row, pivotColumn, Int(0));
    for (int column = pivotColumn + 1; column < dims.columns; ++column) {
      OwnedTerm share = Simplified(Copy(MatrixElement(matrix, pivotRow, column)));
      share = MultiplyAsFractions(std::move(share), Copy(inverse));
      share = MultiplyAsFractions(std::move(share), Copy(underPivot));
      OwnedTerm element = Simplified(TakeElement(matrix, row, column) - std::move(share));
      // Collect would take a number apart into primes.
      if (!IsNumericLiteral(element)) element = Own(CollectStep(element.release()));
      PutElement(matrix, row, column, std::move(element));
    }
  }
}

struct Echelon {
  int rank = 0;
  int exchanges = 0;
};

Echelon ReduceToEchelonForm(Term matrix) {
  const MatrixDims dims = GetMatrixDims(matrix);
  Echelon echelon;
  for (int column = 0; column < dims.columns && echelon.rank < dims.rows; ++column) {
    oPollUserBreak();
    const auto pivotRow = FindPivotRow(matrix, echelon.rank, column);
    if (!pivotRow) continue;
    if (*pivotRow != echelon.rank) {
      SwapMatrixRows(matrix, *pivotRow, echelon.rank);
      ++echelon.exchanges;
    }
    EliminateBelowPivot(matrix, echelon.rank++, column);
  }
  return echelon;
}

}  // namespace

void InsertMatrixColumn(Term matrix, int position) { Reshape(matrix, {}, {position, 1}); }
void DeleteMatrixColumn(Term matrix, int column) { Reshape(matrix, {}, {column, -1}); }
void InsertMatrixRow(Term matrix, int position) { Reshape(matrix, {position, 1}, {}); }
void DeleteMatrixRow(Term matrix, int row) { Reshape(matrix, {row, -1}, {}); }

void AppendMatrixColumn(Term matrix) {
  InsertMatrixColumn(matrix, GetMatrixDims(matrix).columns);
  FillEmptySlots(matrix);
}

void AppendMatrixRow(Term matrix) {
  InsertMatrixRow(matrix, GetMatrixDims(matrix).rows);
  FillEmptySlots(matrix);
}

Term CopyMatrixBlock(Term matrix, MatrixBlock block) {
  block = Clamped(block, GetMatrixDims(matrix));
  const MatrixDims dims{block.endRow - block.firstRow, block.endColumn - block.firstColumn};
  if (dims.rows <= 0 || dims.columns <= 0) return nullptr;
  return Tabulate(
             dims,
             [&](int row, int column) {
               return Copy(MatrixElement(matrix, block.firstRow + row, block.firstColumn + column));
             })
      .release();
}

void PasteIntoMatrixRegion(Term matrix, MatrixBlock block, Term source) {
  const OwnedTerm unplacedSource(Parent(source) ? nullptr : source);
  oPollUserBreak();
  const OwnedTerm tile(Is(source, Kind::Matrix) ? CopyTerm(source)
                                                : MakeRowVector1(CopyTerm(source)));
  const MatrixDims dims = GetMatrixDims(tile);

  block = Clamped(block, GetMatrixDims(matrix));
  if (block.firstColumn == block.endColumn) {
    Reshape(matrix, {}, {block.firstColumn, dims.columns});
    block.endColumn += dims.columns;
  } else if (block.firstRow == block.endRow) {
    Reshape(matrix, {block.firstRow, dims.rows}, {});
    block.endRow += dims.rows;
  }
  for (int row = block.firstRow; row < block.endRow; ++row) {
    for (int column = block.firstColumn; column < block.endColumn; ++column) {
      Term element = MatrixElement(tile, (row - block.firstRow) % dims.rows,
                                   (column - block.firstColumn) % dims.columns);
      PutElement(matrix, row, column, Copy(element));
    }
  }
  // An insertion point may be shorter than the lines that were inserted at it.
  FillEmptySlots(matrix);
}

bool IsScalarLikeFactor(Term term) {
  return TermClass(term) <= NameClass::Variable || IsDerivativeOperator(term) ||
         Is(term, Kind::Summation);
}

Term MultiplyTermsWithMatrices(Term a, Term b) {
  OwnedTerm left(a);
  OwnedTerm right(b);
  const bool leftIsMatrix = Is(a, Kind::Matrix);
  Term product = nullptr;
  if (leftIsMatrix && Is(b, Kind::Matrix))
    product = MatrixProduct(left.release(), right.release());
  else if (!IsScalarLikeFactor(leftIsMatrix ? b : a))
    product = MakeProduct(left.release(), right.release());
  else if (leftIsMatrix)
    product = ScaleMatrix(left.release(), right.release(), FactorSide::Right);
  else
    product = ScaleMatrix(right.release(), left.release(), FactorSide::Left);
  return Is(product, Kind::Matrix) && ChildCount(product) == 1 ? KeepOnlyChild(product, 0)
                                                               : product;
}

// (A B)_ij -> A_i1 B_1j + A_i2 B_2j + ...
Term MatrixProduct(Term a, Term b) {
  const MatrixDims left = GetMatrixDims(a);
  const MatrixDims right = GetMatrixDims(b);
  if (left.columns != right.rows) return MakeProduct(a, b);
  const OwnedTerm operands[] = {Own(a), Own(b)};
  const auto element = [&](int row, int column) {
    oPollUserBreak();
    Terms products;
    for (int k = 0; k < left.columns; ++k)
      products.push_back(Copy(MatrixElement(a, row, k)) * Copy(MatrixElement(b, k, column)));
    return NodeOf(Kind::Sum, std::move(products));
  };
  return Tabulate({left.rows, right.columns}, element).release();
}

Term ScaleMatrix(Term matrix, Term factor, FactorSide side) {
  const OwnedTerm consumed(factor);
  return MapChildren(matrix, [&](Term element) {
    return side == FactorSide::Left ? MakeProduct(CopyTerm(factor), element)
                                    : MakeProduct(element, CopyTerm(factor));
  });
}

Term MatrixDeterminant(Term matrix) {
  const OwnedTerm consumed(matrix);
  const Lines lines = AllLines(SideOfSquare(matrix));
  return Minors(matrix).of(lines, lines).release();
}

// The product of the pivots; each exchange of rows changes its sign.
Term DeterminantByElimination(Term matrix) {
  const OwnedTerm consumed(matrix);
  const int side = SideOfSquare(matrix);
  const Echelon echelon = ReduceToEchelonForm(matrix);
  if (echelon.rank < side) return NewZeroTerm();
  Terms pivots;
  for (int k = 0; k < side; ++k) pivots.push_back(TakeElement(matrix, k, k));
  return NegatedIf(IsOdd(echelon.exchanges), Joined(Kind::Product, std::move(pivots))).release();
}

// A^-1 -> (1/det A) times the transposed matrix of cofactors
Term MatrixInverse(Term matrix) {
  const OwnedTerm consumed(matrix);
  const int side = SideOfSquare(matrix);
  const Lines lines = AllLines(side);
  Minors minors(matrix);
  // (-1)^(row + column) times the determinant without that row and column is its cofactor.
  OwnedTerm adjugate = Tabulate({side, side}, [&](int row, int column) {
    return NegatedIf(IsOdd(row + column), minors.of(Without(lines, column), Without(lines, row)));
  });
  // In decimals, rounding leaves a singular matrix a small determinant.
  const bool isSingular = std::ranges::all_of(Children(matrix), IsNumericLiteral) &&
                          FiniteValueOf(Abs(Copy(matrix))) == Complex();
  OwnedTerm determinant = minors.of(lines, lines);
  if (isSingular || ExpandsToZero(determinant)) return NewPlaceholderTerm();
  return (Int(1) / std::move(determinant) * std::move(adjugate)).release();
}

// |v| -> sqrt(v1^2 + v2^2 + ...), a complex element by its modulus
Term VectorLength(Term vector) {
  Terms squares = TakeChildren(Own(vector));
  for (OwnedTerm& element : squares) {
    if (MayBeNonReal(element)) element = Abs(std::move(element));
    element = Pow(std::move(element), 2);
  }
  return Sqrt(Joined(Kind::Sum, std::move(squares))).release();
}

Term RowReduceStep(Term matrix) {
  OwnedTerm owned(matrix);
  if (Term inner = SkipParentheses(matrix); Is(inner, Kind::Matrix)) ReduceToEchelonForm(inner);
  return owned.release();
}
