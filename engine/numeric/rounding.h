// How far a calculated value hangs on rounding, found by shaking all intermediate values.
#pragma once

#include <functional>
#include <unordered_map>
#include <vector>

#include "engine/numeric/value_stack.h"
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

// Drops the digits that the error covers; a precise value next to a short decimal becomes that.
double SupportedDigits(double value, double error);

// What is shown of a computation's values. An integral or a limit in it is evaluated only once: a
// shaken evaluation gets its value back, off by its error.
class SureDigits {
 public:
  // Pushes what `evaluate` pushes, with only the digits that are sure: "?" and false if none is.
  bool push(const std::function<void()>& evaluate);
  void pushDear(Term term, void (*evaluate)(Term));

 private:
  struct Value {
    std::vector<StackCell> cells;
    double error;
  };
  struct Dear {
    std::vector<Value> values;  // several, under a sum
    int evaluation = 0;
    int shake = 0;
    std::size_t next = 0;
  };
  void pushShaken(Dear& dear);
  // Of each element's real and imaginary part; none when that would take long.
  std::vector<Complex> errorsOf(const std::vector<Complex>& elements,
                                const std::function<void()>& evaluate, double chance);

  std::unordered_map<Term, Dear> dear_;
  int evaluation_ = 0;
  bool isShaking_ = false;
  bool isInDear_ = false;
};
inline SureDigits*& gSureDigits = Transient<SureDigits*>(nullptr);

template <void (*Evaluate)(Term)>
void EvaluateDear(Term term) {
  gSureDigits ? gSureDigits->pushDear(term, Evaluate) : Evaluate(term);
}
