// The factors of a polynomial come in an order of their own: x = 3 and -2, but -1.79 and 2.79. Who
// goes on with the larger solution must not get the other one when a coefficient is changed.
#pragma once

#include <string>

#include "engine/terms/term.h"

// The order, by their roots, of the linear factors that a conclusion has before it is made again,
// or had before an edit took them away for a while. That is noted with its steps.
class RootOrder {
 public:
  RootOrder(Term conclusion, Term formula);

  static bool isNote(const std::string& text);
  // After it was made, if a solution that was found through the factors is used.
  void keep() const;

 private:
  Term conclusion_;
  std::string ranks_;  // a letter for each factor, with 'a' for the least root
};
