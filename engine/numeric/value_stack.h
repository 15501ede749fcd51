// The one stack of typed values on which all numeric evaluation works: leaves push their value,
// operators replace their operands by the result, and the caller pops what it needs.
#pragma once

#include <array>
#include <cstdint>

#include "engine/numeric/complex.h"
#include "engine/terms/term.h"
#include "portable/runtime/floats.h"
#include "portable/runtime/message.h"

// Ordered by width: an operation on two types gives the larger.
enum class ValueType : char { Integer = '1', Real = '2', Complex = '3' };

// Whether declared names and user-defined functions have values, or only the predefined ones.
enum class EvalMode : uint8_t { Constants, Names };

using Vector2 = std::array<double, 2>;
using Vector3 = std::array<double, 3>;

inline constexpr int kMaxMatrixSide = 255;

// The type and dimensions of a value. A scalar has no rows; a 1 x 1 matrix is not a scalar.
// Four bytes without padding move as one word, which is much faster than three.
struct ValueShape {
  ValueType type;
  uint8_t rows;
  uint16_t columns;

  bool isScalar() const { return rows == 0; }
  bool isRealScalar() const { return isScalar() && type != ValueType::Complex; }
  bool isVector() const { return rows == 1 || columns == 1; }
  int elementCount() const { return isScalar() ? 1 : rows * columns; }
  int doubleCount() const { return elementCount() * (type == ValueType::Complex ? 2 : 1); }
};

// An entry is a cell with its shape, then its elements row by row: two cells for a complex
// element, else one (a double holds every 32-bit integer exactly).
union StackCell {
  ValueShape shape;
  double number;
};

// An entry where it lies on the stack; valid until it has been popped and something else pushed.
struct StackValue {
  StackCell* cells = nullptr;

  explicit operator bool() const { return cells != nullptr; }
  ValueShape shape() const { return cells->shape; }
  int cellCount() const { return 1 + shape().doubleCount(); }
  inline Complex element(int index) const;
  void setElement(int index, Complex value) const;
};

// The stack grows downward from `bottom`, the start of the innermost complete evaluation.
struct ValueStack {
  StackCell* top;
  StackCell* bottom;
  StackCell* limit;
};
extern ValueStack gValueStack;
extern EvalMode gEvalMode;

// A complete evaluation: it starts on an empty stack above the values of any evaluation under way,
// and leaves those and the mode as they were on every way out.
class EvalScope {
 public:
  explicit EvalScope(EvalMode mode = EvalMode::Names)
      : outerTop_(gValueStack.top), outerBottom_(gValueStack.bottom), outerMode_(gEvalMode) {
    gValueStack.bottom = gValueStack.top;
    gEvalMode = mode;
  }
  ~EvalScope() {
    gValueStack.top = outerTop_;
    gValueStack.bottom = outerBottom_;
    gEvalMode = outerMode_;
  }
  EvalScope(const EvalScope&) = delete;
  EvalScope& operator=(const EvalScope&) = delete;

 private:
  StackCell* outerTop_;
  StackCell* outerBottom_;
  EvalMode outerMode_;
};

// The innermost term whose value is being computed; null outside the evaluator.
inline Term gTermInEvaluation = nullptr;
// Raises at that term.
[[noreturn]] void RaiseEvaluationError(Message id);

// Pushes raise "out of calculation space" when the stack is full.
inline StackValue PushRawValue(ValueShape shape);              // the caller fills in the elements
StackValue PushMatrix(ValueType type, int rows, int columns);  // likewise
inline void PushInteger(int32_t n);
inline void PushReal(double x);
void PushComplex(Complex z);                    // a real when the imaginary part is 0
inline void PushWholeOrReal(double x);          // an integer when x is exactly one
inline void PushIntegerIfItFits(double whole);  // else a real
void PushScalar(ValueType type, Complex value);
void PushReal2Vector(Vector2 v);
void PushReal3Vector(Vector3 v);
void PushCopy(StackValue value);
void DuplicateTopValue();
void PushSecondValue();

// Depth 0 is the top.
StackValue ValueAtDepth(int depth);
inline StackValue TopEntry();
void SwapTopValues();
// Removes the `dropped` entries that lie under the top `kept` ones.
void DropValuesBelow(int kept, int dropped);
// Replaces a matrix by NaN.
void ScalarizeTopValue();

inline ValueType TopValueType();
inline bool IsTopScalar();
bool AreTopTwoRealScalars();
bool IsTop2Vector();

// A matrix pops as NaN where a scalar is wanted, and so does a complex number where a real is.
inline StackValue PopRawValue();
int32_t PopInteger();  // rounds; raises when the result does not fit
// The first and the last whole number of a range with that end: to 4.5 it is 4.
int32_t PopFirstIndex();
int32_t PopLastIndex();
inline double PopReal();
inline Complex PopComplex();
Vector2 Pop2Vector();
Vector3 Pop3Vector();
double RealIfImagNegligible(Complex z);

// Pops the top entry into a new number or matrix term.
Term TopValueToTerm();
Term NumberToTerm(Complex z);

// ---- What every node of every evaluation passes through

inline Complex StackValue::element(int index) const {
  if (shape().type != ValueType::Complex) return cells[1 + index].number;
  return {cells[1 + 2 * index].number, cells[2 + 2 * index].number};
}

inline StackValue PushRawValue(ValueShape shape) {
  const int cells = 1 + shape.doubleCount();
  if (gValueStack.top - gValueStack.limit < cells) RaiseEvaluationError(Message::ValueStackFull);
  gValueStack.top -= cells;
  gValueStack.top->shape = shape;
  return {gValueStack.top};
}

inline void PushInteger(int32_t n) { PushRawValue({ValueType::Integer}).cells[1].number = n; }

inline void PushReal(double x) { PushRawValue({ValueType::Real}).cells[1].number = x; }

inline void PushIntegerIfItFits(double whole) {
  if (whole >= INT32_MIN && whole <= INT32_MAX) return PushInteger(static_cast<int32_t>(whole));
  PushReal(whole);
}

inline void PushWholeOrReal(double x) {
  if (x >= INT32_MIN && x <= INT32_MAX && x == static_cast<int32_t>(x))
    return PushInteger(static_cast<int32_t>(x));
  PushReal(x);
}

inline StackValue TopEntry() {
  if (gValueStack.top == gValueStack.bottom) RaiseEvaluationError(Message::TooAbstract);
  return {gValueStack.top};
}

inline ValueType TopValueType() { return TopEntry().shape().type; }

inline bool IsTopScalar() { return TopEntry().shape().isScalar(); }

inline StackValue PopRawValue() {
  const StackValue value = TopEntry();
  gValueStack.top += value.cellCount();
  return value;
}

inline Complex PopComplex() {
  const StackValue value = PopRawValue();
  return value.shape().isScalar() ? value.element(0) : gQuietNaN;
}

inline double PopReal() {
  const Complex z = PopComplex();
  return z.im == 0 ? z.re : RealIfImagNegligible(z);
}
