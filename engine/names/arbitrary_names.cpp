/*
 * Keeps generated names stable when a computation is repeated: subscripts new in the result are
 * exchanged for those that only the earlier result has. Both sides are collected with the latest
 * subscript first, so they pair off in order, and the result's terms are changed in place.
 * UnusedSubscript is separate and searches the notebook for a free run of numbers.
 */
#include "engine/names/arbitrary_names.h"

#include <cmath>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "engine/algebra/formula.h"
#include "engine/names/declarations.h"
#include "engine/names/onlooking.h"
#include "engine/terms/build.h"
#include "engine/terms/match.h"
#include "engine/terms/numbers.h"
#include "engine/terms/options.h"
#include "portable/runtime/scoped.h"

namespace {

// The places of each subscript of a name, the latest subscript first.
using Subscripts = std::map<int, std::vector<Term>, std::greater<>>;

Subscripts SubscriptsOf(const std::string& name, std::span<const Term> formulas) {
  Subscripts found;
  for (Term formula : formulas)
    WalkTermTree(formula, [&](Term part) {
      if (Is(part, Kind::Subscript) && Is(Child(part, 0), Kind::DeclaredName) &&
          NameText(Child(part, 0)) == name && IsIntegerTerm(Child(part, 1)))
        found[TermToInteger(Child(part, 1))].push_back(part);
    });
  return found;
}

// A k_1 = 0.3 that was typed since is no whole number, and so another k_1.
bool StandsForFraction(Term name) {
  const ScopedSet unchanged(gMayMakeWorking, false);
  const auto value = formula::FiniteValueOf(name);
  return value && (value->im != 0 || value->re != std::floor(value->re));
}

}  // namespace

void ReuseArbitraryNames(std::span<const Term> result, std::span<const Term> earlier,
                         int counterBefore) {
  EngineOptions& options = *gEngineOptions;
  if (options.subscriptCounter <= counterBefore) return;
  bool someAreNew = false;
  // As a set, one name that serves for both reals and integers is handled once.
  for (const std::string& name : std::set{options.realName, options.integerName}) {
    Subscripts fresh = SubscriptsOf(name, result), spare = SubscriptsOf(name, earlier);
    // The erase inside the test removes a shared subscript from both maps, so what stays in spare
    // is free to be given out.
    std::erase_if(fresh, [&](const auto& entry) { return spare.erase(entry.first) > 0; });
    std::erase_if(spare, [&](const auto& entry) {
      return name == options.integerName && StandsForFraction(entry.second.front());
    });
    for (const auto& [subscript, places] : fresh) {
      if (subscript <= counterBefore || subscript > options.subscriptCounter) continue;
      someAreNew |= spare.empty();
      if (spare.empty()) break;
      // With earlier k_3 and k_4, a counter that stood at 4 and a result with k_5 and k_6, k_6
      // becomes k_4 and k_5 becomes k_3.
      for (Term place : places) SetChild(place, 1, NewIntegerTerm(spare.begin()->first));
      spare.erase(spare.begin());
    }
  }
  if (!someAreNew) options.subscriptCounter = counterBefore;
}

int UnusedSubscript(Term name, int first, int count) {
  std::set<int> used;
  WalkTermTree(gCurrentNotebookRoot, [&](Term part) {
    if (Is(part, Kind::Subscript) && IsIntegerTerm(Child(part, 1)) &&
        TermsEqual(Child(part, 0), name))
      used.insert(TermToInteger(Child(part, 1)));
  });
  // A used number inside the run moves its start just past it. From 3 with a count of 2 and 4 and
  // 7 used, the start becomes 5, and 5 and 6 are free.
  for (auto next = used.lower_bound(first); next != used.end() && *next < first + count; ++next)
    first = *next + 1;
  return first;
}
