// Values on their way from one node to the next. Nearly all are real or integer scalars, which are
// handed on directly, since going through the stack would take longer than the arithmetic.
#pragma once

#include <cmath>

#include "engine/numeric/operators.h"

struct Operand {
  // A whole word: with padding, the struct would be pieced together at every return.
  enum class Form : int64_t { Integer, Real, Stacked };

  // It lies on top of the value stack.
  static Operand stacked() { return {0, Form::Stacked}; }
  static Operand real(double x) { return {x, Form::Real}; }
  // An integer when the number is known to be whole, and fits.
  static Operand result(bool isWhole, double x) {
    // Adding 0 takes the sign from a negative zero, which no integer has.
    return isWhole && x >= INT32_MIN && x <= INT32_MAX ? Operand{x + 0, Form::Integer} : real(x);
  }
  static Operand wholeOrReal(double x) {
    return result(std::abs(x) <= -1.0 * INT32_MIN && x == static_cast<int64_t>(x), x);
  }

  bool isStacked() const { return form == Form::Stacked; }
  bool isInteger() const { return form == Form::Integer; }

  double number;
  Form form;
};

// Afterwards the value is on top of the stack.
inline void PushOperand(Operand x) {
  if (x.isStacked()) return;
  PushRawValue({x.isInteger() ? ValueType::Integer : ValueType::Real}).cells[1].number = x.number;
}

// Takes the top value off the stack if it is a real or an integer.
inline Operand LiftTopValue() {
  const ValueShape shape = TopEntry().shape();
  if (!shape.isRealScalar()) return Operand::stacked();
  const auto form = shape.type == ValueType::Integer ? Operand::Form::Integer : Operand::Form::Real;
  return {PopRawValue().cells[1].number, form};
}

// Applies an operator of the stack. Of two operands, the first is the one that was evaluated first.
Operand OnStack(void (*unary)(), Operand x);
Operand OnStack(void (*binary)(), Operand first, Operand second);

inline Operand SumOf(Operand a, Operand b) {
  if (a.isStacked() || b.isStacked()) [[unlikely]]
    return OnStack(AddTopValues, a, b);
  return Operand::result(a.isInteger() && b.isInteger(), a.number + b.number);
}

inline Operand ProductOf(Operand right, Operand left) {
  if (left.isStacked() || right.isStacked()) [[unlikely]]
    return OnStack(MultiplyTopValues, right, left);
  return Operand::result(left.isInteger() && right.isInteger(), left.number * right.number);
}

inline Operand QuotientOf(Operand a, Operand b) {
  if (a.isStacked() || b.isStacked()) [[unlikely]]
    return OnStack(DivideTopValues, a, b);
  const double quotient = a.number / b.number;
  return a.isInteger() && b.isInteger() ? Operand::wholeOrReal(quotient) : Operand::real(quotient);
}

inline Operand NegativeOf(Operand x) {
  return x.isStacked() ? OnStack(NegateTopValue, x) : Operand::result(x.isInteger(), -x.number);
}

Operand PowerOf(Operand base, Operand exponent);
