// What is known of names where a computation works. In the reach of an operator its variable has no
// value from outside, but it may run through numbers. The rules for roots, logarithms and inverse
// functions take a name to be positive, or to lie on the principal branch; numbers tell better.
#pragma once

#include <cstddef>

#include "engine/names/binding.h"
#include "engine/terms/term.h"

// While it lives, a bound variable has no value, and those rules are used on a variable only if
// they hold at the places given for it.
class KnownPlaces {
 public:
  // For an operator, or a product with operators among its factors. Any other term tells nothing.
  explicit KnownPlaces(Term term);
  // For a part of a statement, whose copy is worked on by itself, and all operators around it.
  struct Around {
    Term part;
  };
  explicit KnownPlaces(Around around);
  // On both sides of the point.
  KnownPlaces(Term variable, Term point);
  ~KnownPlaces();
  KnownPlaces(const KnownPlaces&) = delete;
  KnownPlaces& operator=(const KnownPlaces&) = delete;

 private:
  KnownPlaces();

  std::size_t outerCount_;
  BoundNames names_;
};

// Gives the places of one variable to another that stands in for it, as long as they last.
void SharePlaces(Term variable, Term standIn);

bool IsNegativeAtKnownPlace(Term term);
// Whether the two differ at a known place where both have a value.
bool DifferAtKnownPlace(Term a, Term b);
