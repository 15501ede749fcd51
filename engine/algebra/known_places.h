// The rules for roots, logarithms and inverse functions take a name to be positive, or to lie on
// the principal branch. Under a limit, an evaluation, a sum or a series the numbers tell better.
#pragma once

#include <cstddef>

#include "engine/terms/term.h"

// While it lives, those rules are used on a variable only if they hold at the places given for it.
class KnownPlaces {
 public:
  // For the variables that the term binds: a limit, an evaluation, an iterated product, or a
  // product with a summation among its factors. Any other term tells nothing.
  explicit KnownPlaces(Term binding);
  // For a part of a statement, whose copy is worked on by itself, and all that binds names there.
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
};

// Gives the places of one variable to another that stands in for it, as long as they last.
void SharePlaces(Term variable, Term standIn);

bool IsNegativeAtKnownPlace(Term term);
// Whether the two differ at a known place where both have a value.
bool DifferAtKnownPlace(Term a, Term b);
