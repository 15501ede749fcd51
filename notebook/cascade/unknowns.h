// A conclusion is about some names, and uses the values of others. Its formula shows which are
// which until a value comes or goes. The names that it then shows or hides against their part are
// noted with its steps, so that a check is one again as soon as its names have values again.
#pragma once

#include <map>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "engine/terms/term.h"

class Unknowns {
 public:
  // Before the conclusion is made again: its formula, its source, and the theories of its cases,
  // whose conditions are a part of what it says. All must outlive this.
  Unknowns(Term conclusion, Term formula, Term source, std::span<const Term> cases);

  std::vector<Term> names() const;
  // After it was made.
  void note() const;

 private:
  Term conclusion_;
  std::span<const Term> cases_;
  std::map<std::string, Term> unknown_;  // null for a name that is nowhere now
  std::set<std::string> known_;
};
