// Where a term may have a pole, a jump or a branch point: at the zeros of its denominators, its
// radicands and the like. These are found numerically, from the values that names have.
#pragma once

#include <complex>
#include <vector>

#include "engine/terms/owned.h"

// A term as a numeric function of x. Making one never makes a statement working.
class SampledTerm {
 public:
  enum class OpenNames {
    Undefined,
    // Each stands for some positive number, and no definition is recorded as a source.
    Arbitrary,
  };

  // Both terms are lent; x must outlive this.
  SampledTerm(Term term, Term x, OpenNames openNames = OpenNames::Undefined);

  // NaN where there is no value.
  std::complex<double> operator()(double at) const;

 private:
  OwnedTerm term_;
  Term x_;
};

// The value of a term in which each open name stands for some positive number; NaN for none.
std::complex<double> ArbitraryValueOf(Term term);

// Where the term is zero while x runs between the ends. Of very many places, only some are found.
std::vector<double> ZerosBetween(Term term, Term x, double low, double high);

class SingularPoints {
 public:
  // Both terms are lent; x must outlive this. Parts with a name that has no value are passed over.
  SingularPoints(Term term, Term x);

  bool areImpossible() const { return guards_.empty(); }
  bool include(double point) const;
  // Strictly between the ends, which may be infinite. Of very many, only some are found.
  std::vector<double> between(double low, double high) const;

 private:
  // The term is continuous wherever none of these is zero.
  struct Guard {
    std::complex<double> operator()(double at) const { return outer(inner(at)); }

    SampledTerm inner;
    std::complex<double> (*outer)(std::complex<double>);
  };

  void collect(Term term);
  void collectOfCall(Term call);
  void guardAgainstZero(Term term);

  Term x_;
  std::vector<Guard> guards_;
};
