/*
 * Works out the number, matrix or other value of a term by recursive descent: Evaluate picks a
 * handler by the kind of the term, and handlers call Evaluate for the parts. A result travels as
 * an Operand, which either carries a plain number or stands for a value on the value stack, so
 * stacked parts must be evaluated in the order in which operators take them. While gRoundingProbe
 * is set, results that may be rounded are shaken on the way up, which lets comparisons tell a true
 * difference from rounding. The shape of a term comes from a second table, which falls back on
 * evaluation where it has no rule.
 */
#include "engine/numeric/evaluator.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <functional>
#include <optional>

#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/numeric/functions/builtins.h"
#include "engine/numeric/functions/elementary.h"
#include "engine/numeric/handlers.h"
#include "engine/numeric/known_values.h"
#include "engine/numeric/name_values.h"
#include "engine/numeric/operators.h"
#include "engine/numeric/rounding.h"
#include "engine/numeric/wide_values.h"
#include "engine/terms/error_term.h"
#include "engine/terms/numbers.h"
#include "engine/terms/special_names.h"
#include "portable/runtime/scoped.h"

namespace {

// What an iteration has lent a plain name, if that is a real number; else null.
inline const TemporaryValue* LentRealOf(Term name) {
  const VarRecord* record = gEvalMode == EvalMode::Names ? ListedRecordOf(name) : nullptr;
  const bool isReal = record && ValueType{record->temporary.type} == ValueType::Real;
  return isReal ? &record->temporary : nullptr;
}

// Declared ahead because the handlers recurse through Evaluate, while the definition needs the
// table that lists these handlers.
[[gnu::always_inline]] inline Operand EvaluateNode(Term term);

// The Integer form tells later steps that the number is whole by nature and not by rounding;
// BaseAtEdge asks for it in an exponent.
Operand EvalInteger(Term term) { return {1.0 * IntegerValue(term), Operand::Form::Integer}; }

// Half of all nodes are such leaves, which lead no deeper and raise nothing of their own.
[[gnu::always_inline]] inline Operand Evaluate(Term term) {
  // Integers must leave here: IsExact does not list their kind, so by way of EvaluateNode a probe
  // would shake them.
  if (KindOf(term) == Kind::Integer) return EvalInteger(term);
  // During a probe a lent value takes the long way, so that EvaluateNode can shake it like other
  // rounded values.
  if (KindOf(term) == Kind::DeclaredName && !gRoundingProbe)
    if (const TemporaryValue* lent = LentRealOf(term)) {
      NoteRead(*lent);
      return Operand::wholeOrReal(lent->re);
    }
  return EvaluateNode(term);
}

// The default of the table: a kind without a handler of its own ends the evaluation with an error.
Operand EvalNothing(Term) { RaiseEvaluationError(Message::TooAbstract); }
Operand EvalUnknown(Term) { return Operand::real(gQuietNaN); }
Operand EvalReal(Term term) { return Operand::real(RealValue(term)); }
Operand EvalNumeral(Term term) { return Operand::wholeOrReal(NumeralTermValue(term)); }
Operand EvalParentheses(Term term) { return Evaluate(Child(term, 0)); }
Operand EvalNegation(Term term) { return NegativeOf(Evaluate(Child(term, 0))); }

// Turns a handler that leaves its value on the stack into one that returns an Operand, so that
// both sorts fit the same table.
template <void (*Push)(Term)>
Operand Lifted(Term term) {
  Push(term);
  return LiftTopValue();
}

template <void (*Operator)()>
Operand EvalUnary(Term term) {
  return OnStack(Operator, Evaluate(Child(term, 0)));
}

template <void (*Operator)()>
Operand Stacked(Operand first, Operand second) {
  return OnStack(Operator, first, second);
}

// Also folds a longer row from the left.
template <Operand (*Operator)(Operand, Operand)>
Operand EvalBinary(Term term) {
  // Parts are evaluated from left to right, so stacked ones lie in the order of the operands. A
  // single part passes through without the operator; a row without parts must be dealt with by the
  // caller, as EvalSum does.
  Operand value = Evaluate(Child(term, 0));
  for (int i = 1; i < ChildCount(term); ++i) value = Operator(value, Evaluate(Child(term, i)));
  return value;
}

// Recovers what each side really contributed to the sum. For 10^16 + 1 the sum is 10^16 and
// addedToA is 0, so b - addedToA is 1 and the answer false. An infinite sum gives NaN here and so
// false as well. The steps must be computed as written: simplified by the rules of algebra, both
// differences would vanish.
bool AddWithoutRounding(double a, double b) {
  const double sum = a + b, addedToA = sum - a;
  return a - (sum - addedToA) == 0 && b - addedToA == 0;
}

// 10^15 + 1 is as sure as its parts.
Operand ShakenSumOf(Operand a, Operand b) {
  // A stacked operand offers no plain number to test, so its sum counts as rounded.
  const bool isSure = !a.isStacked() && !b.isStacked() && AddWithoutRounding(a.number, b.number);
  const Operand sum = SumOf(a, b);
  return isSure ? sum : OnStack(ShakeTopValue, sum);
}

Operand EvalSum(Term sum) {
  if (ChildCount(sum) == 0) return Operand::result(true, 0);
  // Each partial sum is tested on its own, which is why IsExact lets a whole sum pass.
  return gRoundingProbe ? EvalBinary<ShakenSumOf>(sum) : EvalBinary<SumOf>(sum);
}

inline bool MayBeOperator(Term factor) {
  return Is(factor, Kind::Summation) || IsDerivativeOperator(factor);
}

// Looks for the first factor that acts as an operator on what stands to its right, then multiplies
// by the factors before it, from right to left. In a b S c with a summation S, the scan stops at
// S, whose value with c is on the stack; then come b and a. first must not exceed the last place,
// or LiftTopValue would take a value that isn't there.
[[gnu::always_inline]] inline Operand ProductFrom(Term product, int first) {
  const int last = ChildCount(product) - 1;
  int place = first;
  // The last factor is not tried as an operator, for nothing stands to its right.
  while (place < last &&
         !(MayBeOperator(Child(product, place)) && ApplyOperatorFactor(product, place)))
    ++place;
  Operand value = place == last ? Evaluate(Child(product, last)) : LiftTopValue();
  while (place > first) value = ProductOf(value, Evaluate(Child(product, --place)));
  return value;
}

Operand EvalProduct(Term product) {
  if (ChildCount(product) == 0) return Operand::result(true, 1);
  return WithinRange(product, ProductFrom(product, 0));
}

// 10^15/5 is as sure as its parts, 10^15/3 isn't.
Operand ShakenQuotientOf(Operand a, Operand b) {
  const Operand quotient = QuotientOf(a, b);
  // fma rounds only once, so it shows the remainder that a plain product hides: 1/3 times 3 rounds
  // to 1, though the stored third is a little too small. For 1/4 the remainder is 0 and the
  // quotient is sure.
  const bool isSure =
      !a.isStacked() && !b.isStacked() && std::fma(quotient.number, b.number, -a.number) == 0;
  return isSure ? quotient : OnStack(ShakeTopValue, quotient);
}

Operand EvalQuotient(Term quotient) {
  Operand a = Evaluate(Child(quotient, 0)), b = Evaluate(Child(quotient, 1));
  if (gSureDigits) [[unlikely]] {
    // A denominator that counts as zero is made exactly 0 before the division; with more than one
    // zero a plain numerator becomes 0 too, so that 0/0 is formed and not a/0.
    const int zeros = CountZerosAtPole(quotient, b);
    if (zeros > 0) b = Operand::real(0);
    if (zeros > 1 && !a.isStacked()) a = Operand::real(0);
  }
  const Operand value = gRoundingProbe ? ShakenQuotientOf(a, b) : QuotientOf(a, b);
  // A denominator such as 10^400 arrives as infinity. The quotient would then be 0, which looks in
  // order, so the denominator is what has to be tested.
  return !b.isStacked() && std::isinf(b.number) ? ValueThroughWideParts(quotient, value)
                                                : WithinRange(quotient, value);
}

// Of the powers, only x^0, x, x^2, ... neither break nor bend sharply at 0.
Operand BaseAtEdge(Term power, Operand base, Operand exponent) {
  const bool isSmooth = (exponent.isInteger() && exponent.number >= 0) || MayBeAtEdge(exponent, 0);
  return isSmooth ? base : PutAtEdge(power, base, 0);
}

// (4^1000)^(1/1000) is 4, and (4^-1000)^(1/1000) 1/4.
Operand EvalPower(Term power) {
  Operand base = Evaluate(Child(power, 0));
  // Noted before BaseAtEdge can replace the base. 4^1000 is already infinite as a number, and no
  // root brings it back, hence the second way through wide parts.
  const bool isBaseOutOfRange = IsOutOfRange(base);
  const Operand exponent = Evaluate(Child(power, 1));
  if (gSureDigits) [[unlikely]]
    base = BaseAtEdge(power, base, exponent);
  const Operand value = PowerOf(base, exponent);
  return isBaseOutOfRange ? ValueThroughWideParts(power, value) : value;
}

// Most calls are of an elementary function, with a real argument and a real value.
Operand EvalApplication(Term application) {
  const Predefined function = PredefinedNumberOfTerm(Child(application, 0));
  // Relies on the order of Predefined: what comes before Sin, names that are no built-in function
  // included, is left to EvalFunctionApplication, before any argument is evaluated here.
  if (function < Predefined::Sin) return EvalFunctionApplication(application);
  Operand x = Evaluate(Child(application, 1));
  if (gSureDigits) [[unlikely]]
    x = AtEdgeIfRounded(application, x, EdgeOf(function, x.number));
  // NaN means that the short way has no answer, because the argument is stacked or the function
  // found no real value. ApplyBuiltin then starts again from x.
  const double y = x.isStacked() ? gQuietNaN : RealBuiltinByCode(function, x.number);
  return std::isnan(y) ? ApplyBuiltin(function, x) : Operand::real(y);
}

Operand EvalSquareRoot(Term root) {
  const Operand x = Evaluate(Child(root, 0));
  const bool isOutOfRange = IsOutOfRange(x);
  const Operand value = OnStack(SquareRootTopValue, AtEdgeIfRounded(root, x));
  return isOutOfRange ? ValueThroughWideParts(root, value) : value;
}

// The n-th root of x is x^(1/n).
Operand EvalRoot(Term root) {
  const Operand x = Evaluate(Child(root, 0));
  const bool isOutOfRange = IsOutOfRange(x);
  // The stack must hold x, 1 and n in this order: the division makes 1/n of the upper two, and the
  // power then finds x below it. For the cube root of 8 it goes from 8, 1, 3 to 8, 1/3.
  PushOperand(AtEdgeIfRounded(root, x));
  PushInteger(1);
  EvaluateTerm(Child(root, 1));
  DivideTopValues();
  PowerTopValues();
  const Operand value = LiftTopValue();
  return isOutOfRange ? ValueThroughWideParts(root, value) : value;
}

void EvaluateMatrix(Term matrix) {
  const auto [rows, columns] = GetMatrixDims(matrix);
  if (std::max(rows, columns) > kMaxMatrixSide) RaiseEvaluationError(Message::MatrixTooLarge);
  for (Term element : Children(matrix)) {
    // Each element must end as one scalar, since BuildMatrixFromStack counts on rows times columns
    // values on the stack.
    EvaluateTerm(element);
    ScalarizeTopValue();
  }
  BuildMatrixFromStack(rows, columns);
}

double RealValueOf(Term term) {
  EvaluateTerm(term);
  return PopReal();
}

// Column 0 holds the values and column 1 the conditions. The first row whose condition is not 0
// wins, and values of other rows are not evaluated, so a recursive definition can come to an end.
// When no row holds, the value is NaN.
void EvalConditional(Term conditional) {
  Term cases = Child(conditional, 0);
  if (!Is(cases, Kind::Matrix) || GetMatrixDims(cases).columns != 2)
    RaiseEvaluationError(Message::BadConditional);
  for (int row = 0; row < GetMatrixDims(cases).rows; ++row) {
    const double holds = RealValueOf(MatrixElement(cases, row, 1));
    // An undecided condition ends the search, as a later row must not win where this one might
    // have held.
    if (std::isnan(holds)) break;
    if (holds != 0) return EvaluateTerm(MatrixElement(cases, row, 0));
  }
  PushReal(gQuietNaN);
}

// (0 < x) < 2 would compare a truth with 2.
void RefuseChain(Term relation) {
  // With relations on both sides two truths are compared, so (x < 1) = (y < 1) passes.
  if (IsRelationTerm(SkipParentheses(Child(relation, 0))) &&
      !IsRelationTerm(SkipParentheses(Child(relation, 1))))
    RaiseEvaluationError(Message::ChainedRelations);
}

// What counts as equal is neither less nor greater: 0.1 + 0.2 <= 0.3.
template <class Holds>
void JudgeOrdering(Term relation) {
  std::optional<Vector2> sides;
  const bool isOnlyRounding = IsOnlyRounding([&] {
    const Vector2 found{RealValueOf(Child(relation, 0)), RealValueOf(Child(relation, 1))};
    // The function may run more than once; the sides of the first run are kept for the verdict. It
    // has to run at least once, since sides is read unconditionally below.
    if (!sides) sides = found;
    PushReal(found[0] - found[1]);
  });
  const auto [left, right] = *sides;
  // Sides that count as equal are judged as left against left, which makes <= and >= true, < and >
  // false.
  PushInteger(Holds{}(left, isOnlyRounding || RealsNearlyEqual(left, right) ? left : right));
}

template <class Holds>
void EvalOrdering(Term relation) {
  RefuseChain(relation);
  const double left = RealValueOf(Child(relation, 0));
  const double right = RealValueOf(Child(relation, 1));
  // Comparisons with NaN are false in C++, so without this line an undecidable relation would come
  // out as 0.
  if (std::isunordered(left, right)) return PushReal(gQuietNaN);
  // The plain comparison settles clear cases. Only a difference small beside the left side pays
  // for evaluating both sides again.
  if (MayBeRounding(left - right, std::abs(left)))
    return EvaluateDear<JudgeOrdering<Holds>>(relation);
  PushInteger(Holds{}(left, right));
}

// Leaves left minus right on the stack, which also serves matrices and complex values, where
// JudgeOrdering needs reals.
void JudgeEquality(Term relation) {
  PushInteger(IsOnlyRounding([&] {
    EvaluateTerm(Child(relation, 0));
    EvaluateTerm(Child(relation, 1));
    NegateTopValue();
    AddTopValues();
  }));
}

// 1, 0, or NaN when that cannot be told.
double Equality(Term relation, StackValue left, StackValue right) {
  const ValueShape a = left.shape();
  const ValueShape b = right.shape();
  if (a.rows != b.rows || a.columns != b.columns) return b.isScalar() ? gQuietNaN : 0;
  double answer = 1;
  bool isNearlyEqual = false;
  for (int i = 0; i < a.elementCount(); ++i) {
    const Complex x = left.element(i);
    const Complex y = right.element(i);
    if (HasNaN(x) || HasNaN(y)) {
      // The loop goes on after a NaN, because a later pair that clearly differs still makes the
      // answer 0.
      answer = gQuietNaN;
    } else if (!RealsNearlyEqual(x.re, y.re) || !RealsNearlyEqual(x.im, y.im)) {
      if (!MayBeRounding(ComplexMagnitude(x - y), ComplexMagnitude(x))) return 0;
      // Close pairs are only noted: the dear evaluation judges the relation as a whole, once, and
      // only if no pair has settled it.
      isNearlyEqual = true;
    }
  }
  if (!isNearlyEqual) return answer;
  EvaluateDear<JudgeEquality>(relation);
  // Returns answer and not 1, so that a NaN found among the elements survives.
  return PopReal() == 0 ? 0 : answer;
}

void EvalEquality(Term relation) {
  RefuseChain(relation);
  EvaluateTerm(Child(relation, 0));
  EvaluateTerm(Child(relation, 1));
  // The right side is on top and must come off first. It has a statement of its own because C++
  // leaves open the order in which arguments of a call are evaluated.
  const StackValue right = PopRawValue();
  const double equal = Equality(relation, PopRawValue(), right);
  // 1 - NaN is NaN, so an undecided equality stays undecided when negated.
  PushWholeOrReal(Is(relation, Kind::Equal) ? equal : 1 - equal);
}

// Handlers that push their value need Lifted around them. Summations and derivatives get here only
// when they stand alone or last, or when ProductFrom could not apply them.
constexpr auto kEvalKindTable =
    KindTable<Operand (*)(Term)>(EvalNothing)
        .with({Kind::Name, Kind::DeclaredName}, Lifted<EvalName>)
        .with(Kind::Integer, EvalInteger)
        .with(Kind::Real, EvalReal)
        .with(Kind::Numeral, EvalNumeral)
        .with(Kind::Placeholder, EvalUnknown)
        .with(Kind::Wildcard, Lifted<EvalWildcard>)
        .with(Kind::Parentheses, EvalParentheses)
        .with(Kind::Sum, EvalSum)
        .with(Kind::Product, EvalProduct)
        .with(Kind::Negation, EvalNegation)
        .with(Kind::Quotient, EvalQuotient)
        .with(Kind::Power, EvalPower)
        .with(Kind::Root, EvalRoot)
        .with(Kind::SquareRoot, EvalSquareRoot)
        .with(Kind::AbsoluteValue, EvalUnary<AbsoluteTopValue>)
        .with(Kind::Adjoint, EvalUnary<AdjointTopValue>)
        .with(Kind::CrossProduct, EvalBinary<Stacked<CrossProductTopValues>>)
        .with(Kind::DotProduct, EvalBinary<Stacked<DotProductTopValues>>)
        .with(Kind::Factorial, EvalUnary<FactorialTopValue>)
        .with(Kind::Matrix, Lifted<EvaluateMatrix>)
        .with(Kind::Application, EvalApplication)
        .with(Kind::Subscript, Lifted<EvalSubscript>)
        .with(Kind::EvaluateAt, Lifted<EvalEvaluateAt>)
        .with(Kind::Conditional, Lifted<EvalConditional>)
        .with(Kind::IteratedProduct, Lifted<EvalIteratedProduct>)
        .with(Kind::Integral, Lifted<EvaluateDear<IntegrateNumerically>>)
        .with(Kind::Limit, Lifted<EvaluateDear<EvalLimit>>)
        .with(Kind::Less, Lifted<EvalOrdering<std::less<>>>)
        .with(Kind::Greater, Lifted<EvalOrdering<std::greater<>>>)
        .with(Kind::LessOrEqual, Lifted<EvalOrdering<std::less_equal<>>>)
        .with(Kind::GreaterOrEqual, Lifted<EvalOrdering<std::greater_equal<>>>)
        .with({Kind::Equal, Kind::NotEqual}, Lifted<EvalEquality>)
        .with({Kind::Range, Kind::Derivative, Kind::Summation}, Lifted<EvalOperatorAlone>);

// 10^22 has room in a number, 10^23 hasn't.
bool IsExactLargePower(Term term) {
  if (!Is(term, Kind::Power) || !Is(Child(term, 0), Kind::Integer) ||
      !Is(Child(term, 1), Kind::Integer))
    return false;
  const double base = IntegerValue(Child(term, 0));
  double value = 1;
  // Multiplies step by step and stops at the first product that is not exact. Overflow stops it
  // too, since fma then yields an infinity, so even base 2 ends after 1024 steps.
  for (int n = IntegerValue(Child(term, 1)); n > 0; --n) {
    const double next = value * base;
    if (std::fma(value, base, -next) != 0) return false;
    value = next;
  }
  return true;
}

// Whole numbers, halves and the like are not rounded, unless they are what a sum has left. Where
// the parts are all there is, they have been shaken already.
bool IsExact(Term term, Operand value) {
  constexpr KindSet kOfParts{Kind::Sum, Kind::Quotient, Kind::Matrix, Kind::Parentheses,
                             Kind::Negation};
  if (kOfParts.contains(KindOf(term))) return true;
  // Up to kLargest, a multiple of 1/1024 counts as exact: 0.375 gives 384, but 0.1 gives 102.4.
  // Beyond 2^52 every number is whole and the test would say nothing, so only powers of integers
  // are looked at there.
  constexpr double kFractions = 1024, kLargest = 1 / DBL_EPSILON;
  constexpr KindSet kKinds{Kind::Real, Kind::Numeral, Kind::Product, Kind::Power};
  // The value of a function is therefore shaken even if it comes out whole, as cos 0 does.
  if (value.isStacked() || !kKinds.contains(KindOf(term))) return false;
  if (std::abs(value.number) > kLargest) return IsExactLargePower(term);
  const double scaled = kFractions * value.number;
  return scaled == std::floor(scaled);
}

inline Operand EvaluateNode(Term term) {
  const ScopedSet current(gTermInEvaluation, term);
  // A definition that leads back to itself recurses without end, so the machine stack is checked
  // before each descent.
  if (oStackExhausted()) [[unlikely]]
    RaiseEvaluationError(Message::CircularDefinition);
  const Operand value = kEvalKindTable[KindOf(term)](term);
  if (gRoundingProbe && !IsExact(term, value)) [[unlikely]]
    return OnStack(ShakeTopValue, value);
  return value;
}

// The result is popped while the scope is still open, as it lies on the stack of this evaluation.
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
  // No entry at all counts as a scalar.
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
  // Starts at -1 x -1, so a summand of unknown shape yields to a known one, and a scalar to a
  // matrix: 1 + A has the shape of A.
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
    // For 2 A B with A 2 x 3 and B 3 x 4 this gives 2 x 3, then 2 x 4. A row times a column gives
    // 1 x 1, and the next matrix starts afresh.
    total = {total == kScalarShape ? shape.rows : total.rows, shape.columns};
  }
  return total;
}

TermShape ShapeOfName(Term name) {
  // Relies on the order of NameClass: classes before Matrix are scalar without a lookup.
  if (TermClass(name) < NameClass::Matrix || !Is(name, Predefined::None)) return kScalarShape;
  if (gEvalMode != EvalMode::Names) return {};
  const NameValue found = LookupNameValue(name);
  if (found.temporary) return kScalarShape;
  return found.value ? GetTermShape(found.value) : TermShape{};
}

TermShape ShapeByEvaluation(Term term) {
  const ScopedSet probe(gShapeProbe, true);
  // If the evaluation fails, the assignment is never reached and the shape stays unknown.
  TermShape shape;
  TryEvaluation(gEvalMode, [&] {
    EvaluateTerm(term);
    shape = ShapeOfEntry(PopRawValue());
  });
  return shape;
}

// Kinds without an entry are evaluated just for their shape, so an entry saves work. It must agree
// with what the evaluation would give.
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

// Opens no scope: a stacked result is still on the stack, and the caller has to take it from
// there.
Operand EvaluateOperand(Term term) { return Evaluate(term); }
Operand EvaluateProductFrom(Term product, int first) { return ProductFrom(product, first); }
void EvaluateTerm(Term term) { PushOperand(Evaluate(term)); }

double EvaluateToReal(Term term) {
  const EvalScope scope;
  const Operand value = Evaluate(term);
  // A plain number never touches the stack, so there is nothing to pop.
  return value.isStacked() ? PopReal() : value.number;
}

Complex EvaluateToComplex(Term term) { return EvaluateCompletely(term, PopComplex); }
int32_t EvaluateToInteger(Term term) { return EvaluateCompletely(term, PopInteger); }
int32_t EvaluateToFirstIndex(Term term) { return EvaluateCompletely(term, PopFirstIndex); }
int32_t EvaluateToLastIndex(Term term) { return EvaluateCompletely(term, PopLastIndex); }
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
  // With a defined and b not, a + b stops at b in the first round. If both are defined, the second
  // round stops at a.
  for (const EvalMode mode : {EvalMode::Names, EvalMode::Constants}) {
    TryEvaluation(
        mode, [&] { EvaluateTerm(term); },
        [&](Message, Term at) { variable = at && IsVariableTerm(at) ? at : nullptr; });
    if (variable) break;
  }
  return variable;
}

bool RealsNearlyEqual(double a, double b) {
  // The first test is needed for 0 = 0 and for equal infinities, where the quotient is NaN.
  // Against 0, any other number gives the quotient 1, however small it is.
  return a == b || std::abs((a - b) / (std::abs(a) + std::abs(b))) < gNumericTolerance / 100;
}
