#include "engine/numeric/evaluator.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/numeric/builtins.h"
#include "engine/numeric/handlers.h"
#include "engine/numeric/operators.h"
#include "engine/terms/error_term.h"
#include "engine/terms/numbers.h"
#include "engine/terms/special_names.h"
#include "portable/runtime/scoped.h"

namespace {

void EvalNothing(Term) { RaiseEvaluationError(Message::TooAbstract); }
void EvalUnknown(Term) { PushReal(gQuietNaN); }
void EvalInteger(Term term) { PushInteger(IntegerValue(term)); }
void EvalReal(Term term) { PushReal(RealValue(term)); }
void EvalNumeral(Term term) { PushWholeOrReal(NumeralTermValue(term)); }
void EvalParentheses(Term term) { EvaluateTerm(Child(term, 0)); }

template <void (*Operator)()>
void EvalUnary(Term term) {
  EvaluateTerm(Child(term, 0));
  Operator();
}

// Also folds a longer row from the left.
template <void (*Operator)()>
void EvalBinary(Term term) {
  EvaluateTerm(Child(term, 0));
  for (int i = 1; i < ChildCount(term); ++i) {
    EvaluateTerm(Child(term, i));
    Operator();
  }
}

void EvalSum(Term sum) { ChildCount(sum) == 0 ? PushInteger(0) : EvalBinary<AddTopValues>(sum); }

// The n-th root of x is x^(1/n).
void EvalRoot(Term root) {
  EvaluateTerm(Child(root, 0));
  PushInteger(1);
  EvaluateTerm(Child(root, 1));
  DivideTopValues();
  PowerTopValues();
}

void EvaluateMatrix(Term matrix) {
  const auto [rows, columns] = GetMatrixDims(matrix);
  if (std::max(rows, columns) > kMaxMatrixSide) RaiseEvaluationError(Message::MatrixTooLarge);
  for (Term element : Children(matrix)) {
    EvaluateTerm(element);
    ScalarizeTopValue();
  }
  BuildMatrixFromStack(rows, columns);
}

double RealValueOf(Term term) {
  EvaluateTerm(term);
  return PopReal();
}

void EvalConditional(Term conditional) {
  Term cases = Child(conditional, 0);
  if (!Is(cases, Kind::Matrix) || GetMatrixDims(cases).columns != 2)
    RaiseEvaluationError(Message::BadConditional);
  for (int row = 0; row < GetMatrixDims(cases).rows; ++row) {
    const double holds = RealValueOf(MatrixElement(cases, row, 1));
    if (std::isnan(holds)) break;
    if (holds != 0) return EvaluateTerm(MatrixElement(cases, row, 0));
  }
  PushReal(gQuietNaN);
}

template <class Holds>
void EvalOrdering(Term relation) {
  const double left = RealValueOf(Child(relation, 0));
  const double right = RealValueOf(Child(relation, 1));
  std::isunordered(left, right) ? PushReal(gQuietNaN) : PushInteger(Holds{}(left, right));
}

// 1, 0, or NaN when that cannot be told.
double Equality(StackValue left, StackValue right) {
  const ValueShape a = left.shape();
  const ValueShape b = right.shape();
  if (a.rows != b.rows || a.columns != b.columns) return b.isScalar() ? gQuietNaN : 0;
  double answer = 1;
  for (int i = 0; i < a.elementCount(); ++i) {
    const Complex x = left.element(i);
    const Complex y = right.element(i);
    if (HasNaN(x) || HasNaN(y)) {
      answer = gQuietNaN;
    } else if (!RealsNearlyEqual(x.re, y.re) || !RealsNearlyEqual(x.im, y.im)) {
      return 0;
    }
  }
  return answer;
}

void EvalEquality(Term relation) {
  EvaluateTerm(Child(relation, 0));
  EvaluateTerm(Child(relation, 1));
  const StackValue right = PopRawValue();
  const double equal = Equality(PopRawValue(), right);
  PushWholeOrReal(Is(relation, Kind::Equal) ? equal : 1 - equal);
}

constexpr auto kEvalKindTable =
    KindTable<void (*)(Term)>(EvalNothing)
        .with({Kind::Name, Kind::DeclaredName}, EvalName)
        .with(Kind::Integer, EvalInteger)
        .with(Kind::Real, EvalReal)
        .with(Kind::Numeral, EvalNumeral)
        .with(Kind::Placeholder, EvalUnknown)
        .with(Kind::Wildcard, EvalWildcard)
        .with(Kind::Parentheses, EvalParentheses)
        .with(Kind::Sum, EvalSum)
        .with(Kind::Product, EvalProduct)
        .with(Kind::Negation, EvalUnary<NegateTopValue>)
        .with(Kind::Quotient, EvalBinary<DivideTopValues>)
        .with(Kind::Power, EvalBinary<PowerTopValues>)
        .with(Kind::Root, EvalRoot)
        .with(Kind::SquareRoot, EvalUnary<SquareRootTopValue>)
        .with(Kind::AbsoluteValue, EvalUnary<AbsoluteTopValue>)
        .with(Kind::Adjoint, EvalUnary<AdjointTopValue>)
        .with(Kind::CrossProduct, EvalBinary<CrossProductTopValues>)
        .with(Kind::DotProduct, EvalBinary<DotProductTopValues>)
        .with(Kind::Factorial, EvalUnary<FactorialTopValue>)
        .with(Kind::Matrix, EvaluateMatrix)
        .with(Kind::Application, EvalFunctionApplication)
        .with(Kind::Subscript, EvalSubscript)
        .with(Kind::EvaluateAt, EvalEvaluateAt)
        .with(Kind::Conditional, EvalConditional)
        .with(Kind::IteratedProduct, EvalIteratedProduct)
        .with(Kind::Integral, IntegrateNumerically)
        .with(Kind::Limit, EvalLimit)
        .with(Kind::Less, EvalOrdering<std::less<>>)
        .with(Kind::Greater, EvalOrdering<std::greater<>>)
        .with(Kind::LessOrEqual, EvalOrdering<std::less_equal<>>)
        .with(Kind::GreaterOrEqual, EvalOrdering<std::greater_equal<>>)
        .with({Kind::Equal, Kind::NotEqual}, EvalEquality)
        .with({Kind::Range, Kind::Derivative, Kind::Summation}, EvalOperatorAlone);

// What an iteration has lent a plain name, if that is a real number; else null.
const TemporaryValue* LentRealOf(Term name) {
  const VarTable* table = gNameContextTheory ? VarTableOf(gNameContextTheory) : nullptr;
  const std::size_t index = RecordIndexOf(DeclarationOf(name));
  if (gEvalMode != EvalMode::Names || !table || index >= table->records.size()) return nullptr;
  const VarRecord& record = *table->records[index];
  const bool isReal = ValueType{record.temporary.type} == ValueType::Real;
  return isReal && record.declaration == DeclarationOf(name) ? &record.temporary : nullptr;
}

[[gnu::noinline]] void EvaluateNode(Term term) {
  const ScopedSet current(gTermInEvaluation, term);
  if (oStackExhausted()) [[unlikely]]
    RaiseEvaluationError(Message::CircularDefinition);
  kEvalKindTable[KindOf(term)](term);
  if (gRoundingProbe) [[unlikely]]
    ShakeTopValue();
}

template <class Result>
Result EvaluateCompletely(Term term, Result (*pop)()) {
  const EvalScope scope;
  const ScopedSet current(gTermInEvaluation, term);
  EvaluateTerm(term);
  return pop();
}

// ---- Shapes

constexpr TermShape kScalarShape{1, 1};

TermShape ShapeOfEntry(StackValue value) {
  if (!value || value.shape().isScalar()) return kScalarShape;
  return {value.shape().rows, value.shape().columns};
}

TermShape ScalarShape(Term) { return kScalarShape; }
TermShape ShapeOfOperand(Term term) { return GetTermShape(Child(term, 0)); }
TermShape ShapeOfWildcard(Term wildcard) { return ShapeOfEntry(LocalSlotEntry(wildcard)); }

TermShape ShapeOfMatrix(Term matrix) {
  return {GetMatrixDims(matrix).rows, GetMatrixDims(matrix).columns};
}

TermShape ShapeOfAdjoint(Term term) {
  const auto [rows, columns] = ShapeOfOperand(term);
  return {columns, rows};
}

TermShape ShapeOfSum(Term sum) {
  TermShape largest;
  for (Term summand : Children(sum)) {
    const TermShape shape = GetTermShape(summand);
    largest = {std::max(largest.rows, shape.rows), std::max(largest.columns, shape.columns)};
  }
  return largest;
}

// The rows of the first factor that is no scalar, the columns of the last.
TermShape ShapeOfProduct(Term product) {
  TermShape total = kScalarShape;
  for (Term factor : Children(product)) {
    const TermShape shape = GetTermShape(factor);
    if (shape == kScalarShape) continue;
    total = {total == kScalarShape ? shape.rows : total.rows, shape.columns};
  }
  return total;
}

TermShape ShapeOfName(Term name) {
  if (TermClass(name) < NameClass::Matrix || !Is(name, Predefined::None)) return kScalarShape;
  if (gEvalMode != EvalMode::Names) return {};
  const NameValue found = LookupNameValue(name);
  if (found.temporary) return kScalarShape;
  return found.value ? GetTermShape(found.value) : TermShape{};
}

TermShape ShapeByEvaluation(Term term) {
  const ScopedSet probe(gShapeProbe, true);
  TermShape shape;
  TryEvaluation(gEvalMode, [&] {
    EvaluateTerm(term);
    shape = ShapeOfEntry(PopRawValue());
  });
  return shape;
}

constexpr auto kShapeKindTable =
    KindTable<TermShape (*)(Term)>(ShapeByEvaluation)
        .with(kNumberKinds, ScalarShape)
        .with(kRelationKinds, ScalarShape)
        .with({Kind::Factorial, Kind::DotProduct, Kind::AbsoluteValue}, ScalarShape)
        .with({Kind::Root, Kind::SquareRoot, Kind::Parentheses, Kind::EvaluateAt, Kind::Negation,
               Kind::Power, Kind::Integral},
              ShapeOfOperand)
        .with(Kind::Adjoint, ShapeOfAdjoint)
        .with(Kind::Matrix, ShapeOfMatrix)
        .with(Kind::Sum, ShapeOfSum)
        .with(Kind::Product, ShapeOfProduct)
        .with(Kind::Wildcard, ShapeOfWildcard)
        .with(Kind::DeclaredName, ShapeOfName);

}  // namespace

void EvaluateTerm(Term term) {
  // Half of all nodes are such leaves, which lead no deeper and raise nothing of their own.
  if (!gRoundingProbe) [[likely]] {
    if (KindOf(term) == Kind::Integer) return EvalInteger(term);
    if (KindOf(term) == Kind::DeclaredName)
      if (const TemporaryValue* lent = LentRealOf(term)) return PushWholeOrReal(lent->re);
  }
  EvaluateNode(term);
}

double EvaluateToReal(Term term) { return EvaluateCompletely(term, PopReal); }
Complex EvaluateToComplex(Term term) { return EvaluateCompletely(term, PopComplex); }
int32_t EvaluateToInteger(Term term) { return EvaluateCompletely(term, PopInteger); }
Vector2 EvaluateToPoint2(Term term) { return EvaluateCompletely(term, Pop2Vector); }
Vector3 EvaluateToPoint3(Term term) { return EvaluateCompletely(term, Pop3Vector); }

TermShape GetTermShape(Term term) {
  CheckRecursionDepth(term);
  // Also keeps the recursion on the machine stack, where a circular definition is noticed.
  const ScopedSet current(gTermInEvaluation, term);
  return kShapeKindTable[KindOf(term)](term);
}

Term FindValuelessVariable(Term term) {
  Term variable = nullptr;
  for (const EvalMode mode : {EvalMode::Names, EvalMode::Constants}) {
    TryEvaluation(
        mode, [&] { EvaluateTerm(term); },
        [&](Message, Term at) { variable = at && IsVariableTerm(at) ? at : nullptr; });
    if (variable) break;
  }
  return variable;
}

bool RealsNearlyEqual(double a, double b) {
  return a == b || std::abs((a - b) / (std::abs(a) + std::abs(b))) < gNumericTolerance / 100;
}
