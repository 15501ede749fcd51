// A conclusion is about some names, and uses the values of others. Its formula shows which are
// which until a value comes or goes. The names that it then shows or hides against their part are
// noted with its steps, so that a check is one again as soon as its names have values again. So is
// a name that was a side of its equation until a 0 or an edit took it away, since it may have been
// solved for that.
#pragma once

#include <array>
#include <map>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "engine/terms/owned.h"
#include "engine/terms/term.h"

class Unknowns {
 public:
  // Before the conclusion is made again: its formula, its source, and the theories of its cases,
  // whose conditions are a part of what it says. All must outlive this.
  Unknowns(Term conclusion, Term formula, Term source, std::span<const Term> cases);

  std::vector<Term> names() const;
  // Those that had no value, or a typed one, which was deleted, or one that is not solved for now.
  // What another exercise was solved for is no substitute.
  std::vector<Term> bereft() const;
  // What has said x = 4 stays a source while it says nothing of x, since it may again.
  void awaitSilent() const;
  // The formula with such sides, as far as their names are in the source.
  OwnedTerm formula() const;
  // After it was made.
  void note() const;

 private:
  bool isReadFrom(Term definition) const;

  Term conclusion_;
  Term formula_;
  std::span<const Term> cases_;
  std::map<std::string, Term> unknown_;  // null for a name that is nowhere now
  std::set<std::string> known_;
  std::map<std::string, Term> given_;  // the names in the source
  std::set<std::string> deleted_;      // of names whose typed value was deleted
  std::vector<Term> silent_;           // solutions that have given a value, and don't now
  std::array<std::string, 2> sides_;   // the names that are sides of the formula, or have been
};

// The formulas under which a conclusion in these theories holds.
std::vector<Term> ConditionsOf(std::span<const Term> cases);
// What a result of the source says: of x + 1 = 4, only the 4 when x + 1 was asked for.
Term ToldIn(Term formula, Term source);
// Before the result forgets the definition, which goes.
void NoteDeletedValue(Term conclusion, Term definition);
