// One comparison or pattern match under way. Private to match.cpp and match_reordered.cpp.
#pragma once

#include "engine/terms/match.h"

struct Matcher {
  enum class Mode {
    Exact,
    Numeric,
    Pattern,
    Trial,  // as Pattern, but a wildcard only tells whether it could be bound
  };

  bool match(Term term, Term pattern);
  bool bindWildcard(Term term, Term wildcard);
  // Matches the children of a sum or product in any order.
  bool matchReordered(Term term, Term pattern);

  bool isPattern() const { return mode == Mode::Pattern || mode == Mode::Trial; }
  // An attempt that fails gives up the bindings that it made.
  std::size_t mark() const { return result->bindings.size(); }
  void undo(std::size_t mark) { result->bindings.resize(mark); }

  Mode mode;
  PatternMatch* result = nullptr;  // only for patterns
  int depth = -1;                  // 0 while the outermost pair is compared
};
