// Terms seen as polynomials in one main variable.
#pragma once

#include <vector>

#include "engine/terms/owned.h"
#include "engine/terms/term.h"

// Sets the current main variable aside for a while; it comes back on every way out.
class MainVariableScope {
 public:
  MainVariableScope();
  ~MainVariableScope();
  MainVariableScope(const MainVariableScope&) = delete;
  MainVariableScope& operator=(const MainVariableScope&) = delete;

 private:
  Term saved_;
};

// The main variable (still owned here), or null.
Term MainVariable();
void ClearMainVariable();
// Makes the first name met in the term the main variable, or the first sin(t), sqrt(2) or (x + 1)
// that is multiplied or raised; false when there is none.
bool FindMainVariable(Term term);

// These are only true of a name.
bool IsMonomialInMainVariable(Term term);
// A sum of monomials, or one monomial that holds the main variable.
bool IsPolynomialInMainVariable(Term term);

// A polynomial in the main variable, as its coefficients by ascending degree.
class Polynomial {
 public:
  Polynomial() = default;
  // Consumes the term. What is no power of the main variable counts as a coefficient.
  static Polynomial of(Term term);
  Polynomial copy() const;

  bool empty() const { return coefficients_.empty(); }
  int degree() const { return static_cast<int>(coefficients_.size()) - 1; }
  // Still owned by the polynomial.
  Term coefficient(int degree) const { return coefficients_[degree].get(); }
  Term leadingCoefficient() const { return coefficient(degree()); }

  // Adds coefficient x^degree; consumes the coefficient.
  void addTerm(Term coefficient, int degree);
  // Adds the other polynomial and drops the leading coefficients that cancel.
  void add(const Polynomial& other);
  void negate();
  void dropLeadingTerm() { coefficients_.pop_back(); }
  // Drops the leading coefficients that expand to 0.
  void trim();
  Polynomial times(const Polynomial& other) const;
  Polynomial derivative() const;
  // Divided by its leading coefficient.
  Polynomial monic() const;

  // c0 x^0 + c1 x^1 + ...: child k is the product of coefficient k and the power x^k.
  Term coefficientList() const;
  // ... + c2 x^2 + c1 x + c0
  Term descendingSum() const;

 private:
  std::vector<OwnedTerm> coefficients_;
};

// False for x (x + 5) + 6, where an x counts as a coefficient.
bool HasConstantCoefficients(const Polynomial& polynomial);

struct PolynomialDivision {
  Polynomial quotient;
  Polynomial remainder;  // empty when the division is exact
};
PolynomialDivision PolynomialDivide(const Polynomial& numerator, const Polynomial& denominator);

// The coefficient list of a term, and the descending sum of such a list. Both consume.
Term PolynomialCoefficients(Term term);      // not called yet
Term PolynomialFromCoefficients(Term list);  // not called yet

// numerator / denominator as a sum of partial fractions, or null. Both stay the caller's.
Term PartialFractions(Term numerator, Term denominator);
