// Where a term may have a pole, a jump or a branch point: at the zeros of its denominators, its
// radicands and the like. These are found numerically, from the values that names have.
#pragma once

#include <complex>
#include <optional>
#include <vector>

#include "engine/numeric/complex.h"
#include "engine/terms/owned.h"

// The numbers that stand for the names without a value. All are positive unless a name's bounds say
// otherwise, so that a check may try one choice after the other: the a of 1 / (x - a) may lie on
// either side of the limits. A function that no statement defines counts as a smooth one.
enum class OpenNames { Undefined, Arbitrary, Reversed, Large, Small };

// A number for a name with these bounds: the positive one where it has none, another for each.
double NumberBetween(std::optional<Complex> low, std::optional<Complex> high, double positive);

// The variable of a sampled term, and what the names beside it count as.
struct SampledVariable {
  operator Term() const { return x; }

  Term x;
  OpenNames openNames = OpenNames::Undefined;
};

// A term as a numeric function of x. Making one never makes a statement working. Definitions are
// recorded as sources only while open names are undefined.
class SampledTerm {
 public:
  // Both terms are lent; x must outlive this.
  SampledTerm(Term term, SampledVariable x);

  // NaN where there is no value.
  std::complex<double> operator()(double at) const;
  // Whether it is 0 there, or so close by that the place may be meant, or but for rounding.
  bool vanishesAt(double at) const;

 private:
  OwnedTerm term_;
  Term x_;
};

// Records the definitions on which the values of the term rest.
void RecordDefinitions(Term term, Term x);

// The value of a term in which each open name stands for some positive number; NaN for none.
std::complex<double> ArbitraryValueOf(Term term);
// Whether the term is a call of a function that no statement defines.
bool CallsOpenFunction(Term term);
// With a smooth function in place of each such.
OwnedTerm WithStandIns(OwnedTerm term);
// Whether the term holds a name that has no value, other than x.
bool HoldsOpenNames(Term term, Term x);

// Where the term is zero while x runs between the ends. Of very many places, only some are found.
std::vector<double> ZerosBetween(Term term, Term x, double low, double high);

// The same far and wide, each open name standing for some positive number.
std::vector<double> ZerosOf(Term term, Term x);
// Whether the term is zero at one of these.
bool IsZeroAt(double place, Term term, Term x);

class SingularPoints {
 public:
  // Both terms are lent; x must outlive this. Parts without a value are passed over.
  SingularPoints(Term term, SampledVariable x);

  bool areImpossible() const { return guards_.empty(); }
  bool include(double point) const;
  // Strictly between the ends, which may be infinite. Of very many, only some are found.
  std::vector<double> between(double low, double high) const;

 private:
  void collect(Term term);
  void collectOfCall(Term call);
  void guardAgainstZero(Term term);
  void guard(Term term);

  SampledVariable x_;
  std::vector<SampledTerm> guards_;  // the term is continuous wherever none of them is zero
};
