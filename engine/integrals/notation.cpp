/*
 * Turns C++ expressions into term trees. The operators wrap the terms of their operands in a new
 * node, except that a sum or product on the left takes the next operand as one more child. A
 * predefined name is built as a marked subscript, and NameOf recognizes that same shape and gives
 * back its number, so the two must change together.
 */
#include "engine/integrals/notation.h"

#include "engine/terms/build.h"

namespace integral_table {

namespace {

Formula Unary(Kind kind, Formula u) { return Formula(NewUnaryTerm(kind, u.term)); }
Formula Binary(Kind kind, Formula u, Formula v) {
  return Formula(NewBinaryTerm(kind, u.term, v.term));
}

// u + v + w is one sum of three summands.
Formula Chained(Kind kind, Formula u, Formula v) {
  // Only the left operand is looked at: a + b + c is flat, but in a + (b + c) the inner sum stays
  // one child. The left term is extended in place, so the caller's u must not be used for anything
  // else afterwards.
  if (!Is(u.term, kind)) return Binary(kind, u, v);
  AppendChild(u.term, v.term);
  return u;
}

Formula Unknown() { return Formula(NewPlaceholderTerm()); }

// A predefined name is this wildcard, subscripted by the name's number.
constexpr Letter kNameMark{'N'};

}  // namespace

Formula::Formula(int number) : term(NewIntegerTerm(number)) {}
Formula::Formula(Letter wildcard) : term(NewWildcardTerm(wildcard.letter)) {}
Formula::Formula(Name name)
    : Formula(Binary(Kind::Subscript, kNameMark, static_cast<int>(name.number))) {}

Predefined NameOf(Term term) {
  const bool isName = Is(term, Kind::Subscript) && Is(Child(term, 0), Kind::Wildcard) &&
                      WildcardLetter(Child(term, 0)) == kNameMark.letter;
  return isName ? static_cast<Predefined>(IntegerValue(Child(term, 1))) : Predefined::None;
}

Formula operator+(Formula u, Formula v) { return Chained(Kind::Sum, u, v); }
// There is no kind for a difference: a - b + c is one sum of three whose second child is a
// negation.
Formula operator-(Formula u, Formula v) { return u + -v; }
Formula operator-(Formula u) { return Unary(Kind::Negation, u); }
Formula operator*(Formula u, Formula v) { return Chained(Kind::Product, u, v); }
Formula operator/(Formula u, Formula v) { return Binary(Kind::Quotient, u, v); }
Formula frac(int numerator, int denominator) { return Formula(numerator) / denominator; }
Formula pow(Formula base, Formula exponent) { return Binary(Kind::Power, base, exponent); }
// Unlike ln or sin, this makes a Power with the name E as its base, not an Application.
Formula exp(Formula u) { return pow(Name{Predefined::E}, u); }
Formula sqrt(Formula u) { return Unary(Kind::SquareRoot, u); }
Formula root(Formula u, Formula index) { return Binary(Kind::Root, u, index); }
Formula abs(Formula u) { return Unary(Kind::AbsoluteValue, u); }
Formula factorial(Formula u) { return Unary(Kind::Factorial, u); }
Formula integral(Formula u) {
  // If u is a product already, the differential and x are appended to it, so the integrand is a
  // single flat product.
  return Unary(Kind::Integral, u * Name{Predefined::Differential} * x);
}
Formula andSoOn() { return Unknown(); }

Formula Function::operator()(Formula argument) const {
  return Binary(Kind::Application, Name{number}, argument);
}

Formula operator==(Formula u, Formula v) { return Binary(Kind::Equal, u, v); }
Formula operator!=(Formula u, Formula v) { return Binary(Kind::NotEqual, u, v); }
Formula operator<(Formula u, Formula v) { return Binary(Kind::Less, u, v); }
Formula operator>(Formula u, Formula v) { return Binary(Kind::Greater, u, v); }
Formula operator<=(Formula u, Formula v) { return Binary(Kind::LessOrEqual, u, v); }
Formula operator>=(Formula u, Formula v) { return Binary(Kind::GreaterOrEqual, u, v); }

Formula cases(Case first, Case second) {
  return Formula(MakeConditional2(first.value.term, first.condition.term, second.value.term,
                                  second.condition.term));
}
// Each Unknown() makes a placeholder of its own, as one term cannot stand in both the condition
// and the value.
Formula cases(Case only) { return cases(only, when(Unknown() >= 0, Unknown())); }

}  // namespace integral_table
