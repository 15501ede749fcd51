#include "engine/terms/sources.h"

#include <algorithm>
#include <unordered_set>

#include "engine/terms/payload.h"

namespace {

// Steps count sources by their places, so that of a forgotten one is kept, and repeats the first.
int PlaceForSource(Term dependent) {
  const std::span<const Term> sources = Sources(dependent);
  int place = 1;
  while (place < std::ssize(sources) && sources[place] != sources[0]) ++place;
  return std::min(place, int(sources.size()));
}

}  // namespace

bool IsMadeFrom(Term statement, Term source) {
  if (!source || Sources(statement).empty()) return false;
  std::unordered_set<Term> seen;
  std::vector<Term> open{statement};
  while (!open.empty()) {
    const Term next = open.back();
    open.pop_back();
    for (Term inner : Sources(next)) {
      if (inner == source) return true;
      if (seen.insert(inner).second) open.push_back(inner);
    }
  }
  return false;
}

Term FirstOrigin(Term statement) {
  FindOrigin(statement, [&](Term earlier) {
    statement = earlier;
    return false;
  });
  return statement;
}

bool RecordDependency(Term dependent, Term term) {
  if (!dependent) dependent = gComputingStatement;
  if (!HasSourceList(dependent)) return true;
  Term source = EnclosingStatement(term);
  if (!source || Encloses(source, dependent)) return true;

  const bool isListed = HasSource(dependent, source);
  if (gUsedSources ? std::ranges::count(*gUsedSources, source) > 0 : isListed) return true;
  if (IsMadeFrom(source, dependent)) return false;
  if (gUsedSources) gUsedSources->push_back(source);
  if (isListed) return true;
  const int place = PlaceForSource(dependent);
  if (place < std::ssize(Sources(dependent)))
    SetSource(dependent, place, source);
  else
    AppendSource(dependent, source);
  return true;
}

bool SolvesReplayed(Term statement, Term computing) {
  const std::span<const Term> sources = Sources(computing);
  return gUsedSources && !sources.empty() && IsMadeFrom(statement, sources.front()) &&
         FirstOrigin(statement) == FirstOrigin(computing);
}

void ForgetSourcesExcept(Term dependent, std::span<const Term> kept) {
  const std::span<const Term> before = Sources(dependent);
  if (before.empty()) return;
  std::vector<Term> sources(before.begin(), before.end());
  const Term first = sources.front();
  std::ranges::replace_if(
      sources, [&](Term source) { return !std::ranges::count(kept, source); }, first);
  while (sources.size() > 1 && sources.back() == first) sources.pop_back();
  if (std::ranges::equal(sources, before)) return;
  ClearDependencies(dependent);
  for (Term source : sources) AppendSource(dependent, source);
}

void ForgetSource(Term dependent, Term source) {
  std::vector<Term> kept(Sources(dependent).begin(), Sources(dependent).end());
  std::erase(kept, source);
  ForgetSourcesExcept(dependent, kept);
}

void ReplaceSource(Term dependent, Term source, Term replacement) {
  for (int i = 0; i < std::ssize(Sources(dependent)); ++i)
    if (Sources(dependent)[i] == source) SetSource(dependent, i, replacement);
}
