// The notation of the table of integrals, in which an entry reads as its formula:
//
//   case 536: return {x * sin(a * x), sin(a * x) / pow(a, 2) - x * cos(a * x) / a};
//
// gives an integrand, then its antiderivative, without the constant. A third part may say for which
// values of the letters the formula holds. Write frac(1, 2) for a half: 1 / 2 is the integer 0.
#pragma once

#include "engine/terms/predefined.h"

struct TermHandle;

namespace integral_table {

// A wildcard, or a predefined name. The table belongs to no notebook, so it knows such a name by
// its number only.
struct Letter {
  char letter;
};
struct Name {
  Predefined number;
};

// A term under construction, which goes into exactly one larger formula.
struct Formula {
  Formula() = default;
  explicit Formula(TermHandle* built) : term(built) {}
  Formula(int number);
  Formula(Letter wildcard);
  Formula(Name name);

  TermHandle* term = nullptr;
};

// An entry without an integrand is a number that is not in use.
struct Entry {
  Formula integrand;
  Formula answer;
  Formula proviso;
};

inline constexpr Letter x{'x'};  // the variable of integration
inline constexpr Letter a{'a'}, b{'b'}, c{'c'}, d{'d'}, p{'p'}, q{'q'};  // anything free of x
inline constexpr Letter m{'m'}, n{'n'};                                  // positive integers
inline constexpr Name pi{Predefined::Pi};

Formula operator+(Formula u, Formula v);
Formula operator-(Formula u, Formula v);
Formula operator-(Formula u);
Formula operator*(Formula u, Formula v);
Formula operator/(Formula u, Formula v);
Formula frac(int numerator, int denominator);
Formula pow(Formula base, Formula exponent);
Formula exp(Formula u);  // e^u
Formula sqrt(Formula u);
Formula root(Formula u, Formula index);
Formula abs(Formula u);
Formula factorial(Formula u);
// Of u by x, in a reduction formula.
Formula integral(Formula u);
// What is left out of a series.
Formula andSoOn();

struct Function {
  Formula operator()(Formula argument) const;
  Predefined number;
};
inline constexpr Function ln{Predefined::Ln};
inline constexpr Function sin{Predefined::Sin}, arcsin{Predefined::Arcsin};
inline constexpr Function cos{Predefined::Cos}, arccos{Predefined::Arccos};
inline constexpr Function tan{Predefined::Tan}, arctan{Predefined::Arctan};
inline constexpr Function csc{Predefined::Csc}, arccsc{Predefined::Arccsc};
inline constexpr Function sec{Predefined::Sec}, arcsec{Predefined::Arcsec};
inline constexpr Function cot{Predefined::Cot}, arccot{Predefined::Arccot};
inline constexpr Function sinh{Predefined::Sinh}, arcsinh{Predefined::Arcsinh};
inline constexpr Function cosh{Predefined::Cosh}, arccosh{Predefined::Arccosh};
inline constexpr Function tanh{Predefined::Tanh}, arctanh{Predefined::Arctanh};
inline constexpr Function csch{Predefined::Csch}, arccsch{Predefined::Arccsch};
inline constexpr Function sech{Predefined::Sech}, arcsech{Predefined::Arcsech};
inline constexpr Function coth{Predefined::Coth}, arccoth{Predefined::Arccoth};

Formula operator==(Formula u, Formula v);
Formula operator!=(Formula u, Formula v);
Formula operator<(Formula u, Formula v);
Formula operator>(Formula u, Formula v);
Formula operator<=(Formula u, Formula v);
Formula operator>=(Formula u, Formula v);

struct Case {
  Formula condition;
  Formula value;
};
inline Case when(Formula condition, Formula value) { return {condition, value}; }
Formula cases(Case first, Case second);
// The other case is not known.
Formula cases(Case only);

// ---- Reading the terms that were built

// None for whatever is no predefined name of the table.
Predefined NameOf(TermHandle* term);

}  // namespace integral_table
