// Numbers for the names that have none, so that formulas can be compared by what they come to.
#pragma once

#include <forward_list>
#include <span>
#include <unordered_set>

#include "engine/names/names.h"
#include "engine/numeric/name_values.h"
#include "engine/terms/owned.h"
#include "engine/terms/term.h"
#include "portable/runtime/scoped.h"

// Which numbers. Between them the first two tell names that are small from large ones, and rank any
// two names both ways. The others have room for a condition that only small, whole or large numbers
// fulfil.
enum class Trial { First, Second, Small, Whole, Large };

// Under the others, such as d/dx, the x of F_x is only a label.
inline constexpr KindSet kCountingOperators{Kind::Summation, Kind::IteratedProduct,
                                            Kind::EvaluateAt};
// x_k under a sum over k, where it is another name for each k, unless x_k = k^2 tells them all
bool RunsThroughNames(Term term);
// Whether a number tells one of them, as x_2 = 5 does.
bool HasSingleValues(Term base);

// Lends a number to every name of a term that has no value. No statement becomes working by it, and
// the terms must outlive this.
class TrialValues {
 public:
  // The factor is for names that may have any value.
  explicit TrialValues(Trial trial, double factor = 1) : trial_(trial), factor_(factor) {}
  TrialValues(Term term, Trial trial) : trial_(trial) { lendTo(term); }

  void lendTo(Term term);
  // Whole numbers, to those in the bounds of sums and products.
  void lendToBounds(Term term);
  // Also to a name that has a value, as one that an operator binds.
  void lendAnyway(Term name);
  // Changes numbers until all the relations hold; false when none were found that do.
  bool adaptTo(std::span<const Term> relations);

  bool areNeeded() const { return !lent_.empty() || !undeclared_.empty(); }

 private:
  struct Lent {
    explicit Lent(Term term) : name(term), scope(term) {}

    Term name;
    NameValueScope scope;
    double value = 0;
  };

  void lendToSingles(Term base);
  void lendToUndeclared(Term name);
  double nextValueWithin(const NameBounds& bounds);
  double nextUnboundValue();

  Trial trial_;
  double factor_ = 1;
  bool inBounds_ = false;
  int count_ = 0;
  double share_ = 0;
  std::forward_list<OwnedTerm> singles_;
  std::forward_list<Lent> lent_;
  std::forward_list<ScopedSet<TemporaryValue>> undeclared_;
  std::unordered_set<Term> definitions_;  // whose names have their numbers; one may hold itself
};
