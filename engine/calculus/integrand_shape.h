// An integrand as the table of integrals sees it: what depends on x, apart from the coefficients.
// Ways of writing that mean the same, such as sqrt(u) and u^(1/2), or x/2 and (1/2) x, are alike.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engine/terms/owned.h"
#include "engine/terms/predefined.h"

struct ShapeFactor;

// A sign and a coefficient, times the factors that depend on x. A constant has no such factors.
struct IntegrandShape {
  // With a null x the term is an integrand of the table, whose variable is the wildcard x.
  static IntegrandShape of(Term term, Term x);

  bool isConstant() const { return factors.empty(); }
  // The same for two shapes that match.
  std::uint64_t key() const;
  // 1/cos(u)^n -> sec(u)^n, and so for sin, sinh and cosh. False when there is no such factor.
  bool liftReciprocalFunctions();

  bool negative = false;
  OwnedTerm coefficient;
  std::vector<ShapeFactor> factors;
};

struct ShapeFactor {
  enum class Form { Variable, Sum, Power, Call, Other };

  Form form = Form::Other;
  bool divides = false;
  Predefined function = Predefined::None;
  // The summands, all constant ones as one; base and exponent; the argument. Of e^u: Exp and u.
  std::vector<IntegrandShape> operands;
};

// What a letter of the table stands for. The magnitude is lent by the matched shape.
struct LetterValue {
  Term magnitude = nullptr;  // null for 0
  bool negative = false;
  bool inverted = false;
  bool bound = false;

  OwnedTerm newTerm() const;
};

class LetterValues {
 public:
  LetterValue& operator[](char letter) { return values_[letter - 'a']; }
  const LetterValue& operator[](char letter) const { return values_[letter - 'a']; }

 private:
  std::array<LetterValue, 'q' - 'a' + 1> values_;
};

enum class Fit {
  // Each letter stands for something that is written.
  Literal,
  // A coefficient may also be negative or an unwritten 1, an exponent 1, and a summand missing.
  Loose,
  // Besides, a single term may stand for a sum: sqrt(x) is sqrt(a x + b) with b = 0.
  Degenerate,
};

// Every way in which the integrand has the pattern's shape.
std::vector<LetterValues> MatchShape(const IntegrandShape& pattern, const IntegrandShape& integrand,
                                     Fit fit);
