// How far a calculated value hangs on rounding, found by shaking all intermediate values.
#pragma once

#include <algorithm>
#include <cmath>
#include <functional>
#include <unordered_map>
#include <vector>

#include "engine/numeric/known_values.h"
#include "engine/numeric/operand.h"
#include "engine/numeric/value_stack.h"
#include "engine/terms/owned.h"
#include "engine/terms/term.h"
#include "portable/runtime/transient.h"

// The largest change of the value, or of an element of a matrix; 0 for a term without a finite
// value.
double RoundingNoiseOf(Term term);
// Whether the term has a value, and that is 0 for all that its digits tell.
bool VanishesWithinRounding(Term term);
// Whether the term has decimals in it, and no name of the user's.
bool IsInexact(Term term);
inline bool IsInexactZero(Term term) { return IsInexact(term) && VanishesWithinRounding(term); }

// Drops the digits that the error may change, and is NaN where it may change all; a precise value
// next to a short decimal becomes that.
double SupportedDigits(double value, double error);

// What is shown of a computation's values. An integral or a limit in it is evaluated only once for
// the same values of its names and arguments: a shaken evaluation gets its value back, off by its
// error.
class SureDigits {
 public:
  // Pushes what `evaluate` pushes, with only the digits that are sure: "?" and false if none is.
  bool push(const std::function<void()>& evaluate);
  void pushDear(Term term, void (*evaluate)(Term));
  // Not on the way to an integral or a limit, which comes as near to an edge as it can.
  bool isOfShownValue() const;

 private:
  struct Value {
    Grounds grounds;
    std::vector<double> circumstances;  // the numbers that the grounds had
    std::vector<StackCell> cells;
    double error;
  };
  struct Dear {
    OwnedTerm term;  // a copy, since another may come to stand in its place
    std::vector<Value> values;
    std::size_t next = 0;  // where the search begins
  };
  static Value* findValue(Dear& dear);
  Value evaluateDear(Term term, void (*evaluate)(Term));
  // Of each element's real and imaginary part; none when that would take long.
  std::vector<Complex> errorsOf(const std::vector<Complex>& elements,
                                const std::function<void()>& evaluate, double chance);
  std::vector<Complex> errorsFrom(int firstShake, const std::vector<Complex>& elements,
                                  const std::function<void()>& evaluate, double chance);

  std::unordered_map<Term, Dear> dear_;
  bool isShaking_ = false;
  bool isInDear_ = false;
};
inline SureDigits*& gSureDigits = Transient<SureDigits*>(nullptr);

template <void (*Evaluate)(Term)>
void EvaluateDear(Term term) {
  gSureDigits ? gSureDigits->pushDear(term, Evaluate) : Evaluate(term);
}

// What jumps, as floor and < do, must not do so for rounding alone: floor(19.99*100) is 1999. Where
// a difference, between numbers of that size, may be rounding, EvaluateDear has the jump judged.
inline bool MayBeRounding(double difference, double size) {
  constexpr double kShare = 1e-9;
  return difference != 0 && std::abs(difference) <= kShare * std::max(1.0, size);
}
// Whether no digit is sure of what `push` pushes. It is first called unshaken.
bool IsOnlyRounding(const std::function<void()>& push);

// What breaks at an edge, as 1/x does at 0, or bends sharply, as a root does, makes much of the
// least distance to it. In what is shown, the operand x of the term is put there when that distance
// is only rounding: the root of 0.3 - 0.1 - 0.2 is 0.
Operand PutAtEdge(Term term, Operand x, double edge);
inline Operand AtEdgeIfRounded(Term term, Operand x, double edge = 0) {
  return gSureDigits ? PutAtEdge(term, x, edge) : x;
}
bool MayBeAtEdge(Operand x, double edge);
// How many parts of the quotient are 0 in what is shown, from the divisor on: 0/0 has no value.
int CountZerosAtPole(Term quotient, Operand divisor);
