// Comparing terms, matching them against patterns with wildcards, and substitution. Parentheses
// never count. Every comparison binds the names and resolves the numerals that it meets.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "engine/terms/owned.h"
#include "engine/terms/term.h"

// The integer 2 is not the real 2.0, and a placeholder equals nothing.
bool TermsEqual(Term a, Term b);
// Integers equal reals of the same value, and placeholders each other.
bool TermsEqualNumerically(Term a, Term b);
// Whether both are sums, and each summand of one is the negation of the other's at that place.
bool SumsEqualTermwise(Term a, Term b);

struct WildcardBinding {
  char letter;
  OwnedTerm term;
};

struct PatternMatch {
  Term find(char letter) const;

  Term pattern = nullptr;
  std::vector<WildcardBinding> bindings;
  // What the pattern left uncovered of the outermost sum or product.
  OwnedTerm restBefore;
  OwnedTerm restAfter;
  Kind restKind = Kind::Sum;
};

// Sums and products match in any order that commuting allows; the outermost one may have a rest
// that the pattern does not cover.
std::optional<PatternMatch> MatchPattern(Term term, Term pattern);
// Takes the replacement over, fills in the bindings and puts the rest around it.
Term InstantiatePattern(Term replacement, const PatternMatch& match);
// Takes the term over and puts a copy of termFor(wildcard) in place of each wildcard of the
// pattern, out of reach of the operators that stand around it.
Term FillWildcards(Term term, Term pattern, const std::function<Term(Term wildcard)>& termFor);

// By the letter: up to h, constants; i to n, integers; o to r, anything; from s on, constants and
// terms of class Variable.
bool WildcardAccepts(Term term, Term wildcard);

// Takes the tree over and replaces every subterm equal to `old` by a copy of the replacement. The
// other two stay the caller's.
Term SubstituteSubterm(Term tree, Term old, Term replacement);
// Whether the term is the x of x_0, which is a name of its own unless a matrix stands for x.
bool IsPartOfName(Term term, Term replacement);
