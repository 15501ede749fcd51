// Products, with the operators that stand in them, and the other terms that bind a variable.
#include <algorithm>
#include <cfloat>
#include <cmath>
#include <forward_list>
#include <vector>

#include "engine/algebra/formula.h"
#include "engine/calculus/slope.h"
#include "engine/names/binding.h"
#include "engine/names/motion.h"
#include "engine/names/term_class.h"
#include "engine/numeric/handlers.h"
#include "engine/numeric/known_values.h"
#include "engine/numeric/name_values.h"
#include "engine/numeric/operators.h"
#include "engine/numeric/range.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/special_names.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/transient.h"

namespace {

bool IsOfClassVariable(Term term) {
  return IsVariableTerm(term) && (gConstantsMayMove || TermClass(term) == NameClass::Variable);
}

// dy/dx as one node, which acts on nothing after it.
bool HoldsItsOperand(Term derivative) {
  const DerivativeStyle style = StyleOfDerivative(derivative);
  return ChildCount(derivative) == 2 &&
         (style == DerivativeStyle::DOverDx || style == DerivativeStyle::POverPx);
}

template <class Body>
void EvaluateWhere(Term variable, Term value, Body body) {
  // The value is found before the scope opens, so x = x + 1 reads the outer x on its right. What
  // the body pushes outlives the scope.
  EvaluateTerm(value);
  NameValueScope scope(variable);
  scope.setFromStack();
  body();
}

// How uncertain the latest difference quotient was, for one of which it is the function.
double& gNoiseOfSlope = Transient(0.0);

// f'(x) ~ (f(x + h/2) - f(x - h/2)) / h
template <class Function>
class CentralDifference {
 public:
  CentralDifference(Term variable, double x, Function function)
      : variable_(variable), scope_(variable), x_(x), function_(function) {}

  void push(double h) {
    oPollUserBreak();  // nested derivatives multiply
    scope_.set(x_ + h / 2);
    // Zeroed so that what is read below comes from this run of the function. Otherwise rounding
    // alone counts: for values near 1 and h = 1e-4 it is 2 * 2.2e-16 / 1e-4, about 4.4e-12,
    // doubled since both values may be off.
    gNoiseOfSlope = 0;
    function_();
    size_ = Length(TopElements());
    const double noise = std::max(gNoiseOfSlope, DBL_EPSILON * size_);
    scope_.set(x_ - h / 2);
    function_();
    NegateTopValue();
    AddTopValues();
    PushReal(h);
    DivideTopValues();
    gNoiseOfSlope = 2 * noise / h;
  }

  // With the usual step or one in proportion to x, whichever half the step bears out; else "?".
  void pushChecked(double usualStep) {
    constexpr double kSmallestShare = 1e-8, kShare = 1e-4, kPrecise = 1e-7, kUsable = 1e-3;
    const Trial usual = pushTrial(std::max(usualStep, kSmallestShare * std::abs(x_)));
    // A slope of 0 is certain only if the function doesn't read the variable at all. One that
    // merely came out as 0 goes through the tests below.
    if (usual.isZero && !readsVariable()) {
      gNoiseOfSlope = 0;
      return;
    }
    if (usual.doubt <= kPrecise) return;
    // At x = 0 a step in proportion to x would be 0. The scaled quotient lies above the usual one:
    // if it wins, the usual one is dropped from beneath it. The negated comparison lets it win
    // also when the usual doubt is NaN.
    if (x_ != 0) {
      const Trial scaled = pushTrial(kShare * std::abs(x_));
      if (scaled.doubt <= kUsable && !(usual.doubt <= scaled.doubt)) return DropValuesBelow(1, 1);
      PopRawValue();
    }
    if (usual.doubt <= kUsable || usual.isNearZero) return;
    PopRawValue();
    PushReal(gQuietNaN);
  }

 private:
  using Elements = std::vector<Complex>;
  struct Trial {
    double doubt;     // the share by which half the step changes the result
    bool isNearZero;  // where that share says nothing
    bool isZero;
  };

  static Elements TopElements() {
    Elements elements(TopEntry().shape().elementCount());
    for (int i = 0; i < std::ssize(elements); ++i) elements[i] = TopEntry().element(i);
    return elements;
  }

  static double Length(const Elements& elements) {
    double sum = 0;
    for (const Complex z : elements) sum += ComplexMagnitude(z);
    return sum;
  }

  // Also through definitions.
  bool readsVariable() {
    // One more run under fresh grounds, which note each place where a lent value is read. A
    // definition whose value is known already hands on its grounds as well, so it counts without
    // being evaluated again.
    Grounds grounds;
    const ScopedSet watched(gGrounds, &grounds);
    function_();
    PopRawValue();
    return grounds.has(LookupVarRecord(variable_).temporary);
  }

  Trial pushTrial(double h) {
    constexpr double kNoiseShare = 1e-10;  // the function may itself be a derivative
    constexpr double kHarmlessNoise = 1e-6;
    // Only the quotient with the full step stays on the stack. If half the step gives 2.0001 and
    // the full one 2, the doubt is 0.0001 / 2 = 5e-5: usable, but not precise.
    push(h / 2);
    Elements change = TopElements();
    const double halved = Length(change);
    PopRawValue();
    push(h);
    const Elements whole = TopElements();
    change.resize(whole.size());
    for (std::size_t i = 0; i < whole.size(); ++i) change[i] = change[i] - whole[i];
    const double gap = Length(change), slope = Length(whole);
    // With a function this noisy the two steps differ by chance, so the noise itself is measured
    // against the slope. Rounding alone leads here only for h below about 4.4e-10.
    if (gNoiseOfSlope > kHarmlessNoise * size_)
      return {gNoiseOfSlope / slope, slope == 0, slope == 0};
    // For x^3 at 0 the quotients are h^2/4 and, with half the step, h^2/16: the doubt is 0.75, but
    // shrinking to less than a third shows that the slope tends to 0. Asking for gap == 0 avoids
    // 0/0.
    return {gap == 0 ? 0 : gap / slope, halved <= slope / 3 || gap <= kNoiseShare * size_ / h,
            slope == 0};
  }

  Term variable_;
  NameValueScope scope_;
  double x_;
  Function function_;
  double size_ = 0;  // of the function's latest value
};

// Holds the numbers of those that a partial derivative lets stand.
class StandingNames {
 public:
  // Each of the names other than x that has a scalar value is lent that number, so its definition
  // can't follow x. If y = 2 x is among them, the slope of x y at x = 3 is 6, not 12.
  StandingNames(Term derivative, Term operand) {
    if (!IsPartial(derivative)) return;
    const Term x = Child(derivative, 0);
    names_ = NamesBeside(x, operand);
    Term whole = derivative;
    while (Parent(whole) && !IsStatementTerm(Parent(whole))) whole = Parent(whole);
    CollectPartialVariables(whole, names_);
    for (Term name : names_) {
      if (TermsEqual(name, x) || !ValueInSight(name)) continue;
      EvaluateTerm(name);
      if (IsTopScalar())
        values_.emplace_front(name).setFromStack();
      else
        PopRawValue();
    }
  }

 private:
  std::vector<OwnedTerm> names_;
  std::forward_list<NameValueScope> values_;
};

template <class Function>
void PushCentralDifference(Term derivative, Term operand, Function function) {
  Term variable = Child(derivative, 0);
  if (!IsOfClassVariable(variable)) RaiseErrorAtTerm(Message::BadDerivativeVariable, variable);
  EvaluateTerm(variable);
  const double x = PopReal();
  PushNameIncrement(variable, DefaultIncrement::Allowed);
  const double h = PopReal();
  const bool isUsersStep = LookupVarRecord(variable).increment.statement != nullptr;

  BoundNames derived;
  derived.addMovingNames(derivative);
  // Before the difference is set up, since these numbers must be taken while the variable still
  // has its own value x.
  const StandingNames still(derivative, operand);
  CentralDifference difference(variable, x, function);
  isUsersStep ? difference.push(h) : difference.pushChecked(h);
}

// Whether the formula that the operand has is asked for.
bool AsksForFormula(Term derivative, Term operand) {
  if (IsFoundForOne(Child(derivative, 0), operand)) RaiseErrorAtTerm(Message::NoValue, operand);
  return IsPartial(derivative) && FormulaOver(Child(derivative, 0), operand);
}

// No trial values can be lent to the ?x of g(?x) = d/d?x f(?x), but the rules find that slope.
void EvaluateByRules(OwnedTerm derivative) {
  const OwnedTerm slope = WithDerivativesFound(formula::Copy(derivative));
  // An unchanged term would lead back here when evaluated, without end.
  if (TermsEqual(slope, derivative)) RaiseErrorAtTerm(Message::BadDerivativeVariable, derivative);
  EvaluateTerm(slope);
}

int BoundOfIteration(Term iteration, int child, std::int32_t (*pop)()) {
  EvaluateTerm(Child(iteration, child));
  if (IsTopScalar() && std::isinf(TopEntry().element(0).re))
    RaiseErrorAtTerm(Message::ValueNotFinite, iteration);
  return pop();
}

// The children from `first` on are an index and its two bounds, or one "index = a...b".
void InitIndexRange(RangeSpec& range, Term iteration, int first) {
  Term index = Child(iteration, first);
  if (ChildCount(iteration) != first + 3) return range.initFromTerm(index, 1, StepMode::Increment);
  if (!IsOfClassVariable(index)) RaiseErrorAtTerm(Message::BadIndexVariable, iteration);
  // Both bounds are evaluated before the index is lent a value, so a bound that mentions the index
  // reads its outer value.
  const int lower = BoundOfIteration(iteration, first + 1, PopFirstIndex);
  range.initIntegers(index, lower, BoundOfIteration(iteration, first + 2, PopLastIndex));
}

void EvaluateSummationFactor(Term product, int place) {
  Term summation = Child(product, place);
  const auto summand = [&] { PushOperand(EvaluateProductFrom(product, place + 1)); };
  if (ChildCount(summation) == 2)
    return EvaluateWhere(Child(summation, 0), Child(summation, 1), summand);

  RangeSpec range;
  InitIndexRange(range, summation, 0);
  if (range.isUnbounded()) return PushInteger(0);
  // The first summand starts the sum, not a 0: a scalar adds as a multiple of the identity, so 0
  // plus a vector would raise. Summing i over 1...3 leaves 1, then 3, then 6 on the stack.
  summand();
  while (range.next()) {
    summand();
    AddTopValues();
    oPollUserBreak();
  }
}

}  // namespace

// True means that one value is pushed which covers all the factors after this one, too; false
// means that nothing is pushed and the factor is still to be evaluated.
bool ApplyOperatorFactor(Term product, int place) {
  Term factor = Child(product, place);
  if (Is(factor, Kind::Derivative) && !HoldsItsOperand(factor)) {
    NumericDerivativeFactor(product, place);
  } else if (Is(factor, Kind::Summation)) {
    EvaluateSummationFactor(product, place);
  } else if (place == ChildCount(product) - 2 && IsDifferentialOperator(factor) &&
             IsVariableTerm(LastChild(product))) {
    PushNameIncrement(LastChild(product), gAllowDefaultIncrement ? DefaultIncrement::Allowed
                                                                 : DefaultIncrement::Refused);
  } else {
    return false;
  }
  return true;
}

void NumericDerivativeFactor(Term product, int place) {
  const Term derivative = Child(product, place);
  const bool isAlone = place == ChildCount(product) - 2;
  // The copy serves for looking at the operand as one term. The numbers come from the original
  // product, which the lambda evaluates anew for each trial value.
  const OwnedTerm operand(CopyChildRange(product, place + 1, ChildCount(product)));
  if (Is(Child(derivative, 0), Kind::Wildcard) ||
      AsksForFormula(derivative, isAlone ? Child(product, place + 1) : Term(operand)))
    return EvaluateByRules(formula::Own(CopyChildRange(product, place, ChildCount(product))));
  PushCentralDifference(derivative, operand,
                        [&] { PushOperand(EvaluateProductFrom(product, place + 1)); });
}

void EvalOperatorAlone(Term term) {
  if (!Is(term, Kind::Derivative) || !HoldsItsOperand(term))
    RaiseEvaluationError(Message::TooAbstract);
  if (Is(Child(term, 0), Kind::Wildcard) || AsksForFormula(term, Child(term, 1)))
    return EvaluateByRules(formula::Copy(term));
  PushCentralDifference(term, Child(term, 1), [&] { EvaluateTerm(Child(term, 1)); });
}

void EvalIteratedProduct(Term product) {
  const auto factor = [&] { EvaluateTerm(Child(product, 0)); };
  if (ChildCount(product) == 3) return EvaluateWhere(Child(product, 1), Child(product, 2), factor);

  RangeSpec range;
  InitIndexRange(range, product, 1);
  if (range.isUnbounded()) return PushInteger(1);
  // From the last index down, so that matrices multiply in the written order.
  range.toLast();
  // The top value is the left factor: A3 is pushed, A2 above it gives A2 A3, and A1 then gives A1
  // A2 A3.
  factor();
  while (range.previous()) {
    factor();
    MultiplyTopValues();
    oPollUserBreak();
  }
}

void EvalEvaluateAt(Term term) {
  Term lower = Child(term, 1);
  // With a single equation this is the same child as the lower one, and the value there is the
  // result. With x = 1 below and x = 3 above, x^2 gives 9, then -1, and the sum 8.
  Term upper = LastChild(term);
  if (!Is(lower, Kind::Equal) || !Is(upper, Kind::Equal) || !IsVariableTerm(Child(lower, 0)) ||
      !TermsEqual(Child(lower, 0), Child(upper, 0)))
    RaiseEvaluationError(Message::BadEvaluateAt);

  const auto body = [&] { EvaluateTerm(Child(term, 0)); };
  EvaluateWhere(Child(upper, 0), Child(upper, 1), body);
  if (upper == lower) return;
  EvaluateWhere(Child(lower, 0), Child(lower, 1), body);
  NegateTopValue();
  AddTopValues();
}

void PushElements(Term term, Term variable, double place, const std::function<void(int)>& push) {
  // One evaluation at `place` tells the shape. Its scope ends before the first push, which can
  // then lend the variable other values.
  const ValueShape shape = [&] {
    const NameValueScope scope(variable, place);
    EvaluateTerm(term);
    return PopRawValue().shape();
  }();
  if (shape.isScalar()) return push(kScalar);
  for (int i = 0; i < shape.elementCount(); ++i) push(i);
  BuildMatrixFromStack(shape.rows, shape.columns);
}

Complex PopElement(int element) {
  if (element == kScalar) return PopComplex();
  const StackValue value = PopRawValue();
  // PushElements finds the shape at one place only; elsewhere the term may be a scalar or smaller,
  // and this test prevents a read past its end.
  const bool isThere = !value.shape().isScalar() && element < value.shape().elementCount();
  return isThere ? value.element(element) : gQuietNaN;
}
