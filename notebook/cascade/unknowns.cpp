#include "notebook/cascade/unknowns.h"

#include <algorithm>

#include "engine/calculus/variables.h"
#include "engine/names/names.h"
#include "engine/terms/build.h"
#include "engine/terms/derivation.h"
#include "engine/terms/sources.h"
#include "engine/terms/term_text.h"

namespace {

using Names = std::map<std::string, Term>;

// x_0 is one name, without an x.
void AddNames(Term term, Names& names) {
  if (FindVarRecord(term)) {
    names.emplace(TermText(term), term);
  } else {
    for (Term part : Children(term)) AddNames(part, names);
  }
}

// What was calculated of x + 1 stands behind it.
Term ToldIn(Term formula, Term source) {
  const bool isAnswer = IsAssumptionOrConclusion(source) && Is(formula, Kind::Equal) &&
                        !IsRelationTerm(StatementBody(FirstOrigin(source)));
  return isAnswer ? Child(formula, 1) : formula;
}

Names NamesOfClaim(Term formula, Term source, std::span<const Term> cases) {
  Names names;
  AddNames(ToldIn(formula, source), names);
  for (Term theory : cases)
    for (Term statement : BodyStatements(theory))
      if (Is(statement, Kind::Assumption)) AddNames(StatementBody(statement), names);
  return names;
}

// The y of x = y + 1 stands where a value has been.
bool ComesWithValue(Term name, Term conclusion) {
  return std::ranges::any_of(*gUsedSources, [&](Term source) {
    return source != Sources(conclusion).front() && IsAssumptionOrConclusion(source) &&
           Occurs(name, StatementBody(source));
  });
}

}  // namespace

Unknowns::Unknowns(Term conclusion, Term formula, Term source, std::span<const Term> cases)
    : conclusion_(conclusion), cases_(cases), unknown_(NamesOfClaim(formula, source, cases)) {
  Names given;
  if (IsAssumptionOrConclusion(source)) AddNames(StatementBody(source), given);
  // What has only just been typed into the source has no part yet.
  for (const auto& [text, name] : given)
    if (!unknown_.contains(text) && HasSource(conclusion, DeclarationOfVariable(name)))
      known_.insert(text);
  for (const std::string& text : NotedNames(conclusion)) {
    if (unknown_.erase(text) > 0) {
      known_.insert(text);
    } else {
      known_.erase(text);
      unknown_[text] = given.contains(text) ? given[text] : nullptr;
    }
  }
}

std::vector<Term> Unknowns::names() const {
  std::vector<Term> names;
  for (const auto& [text, name] : unknown_)
    if (name) names.push_back(name);
  return names;
}

void Unknowns::note() const {
  const Names shown =
      NamesOfClaim(StatementBody(conclusion_), Sources(conclusion_).front(), cases_);
  std::set<std::string> noted;
  for (const auto& [text, name] : unknown_)
    if (!shown.contains(text)) noted.insert(text);
  for (const auto& [text, name] : shown)
    if (known_.contains(text) || (!unknown_.contains(text) && ComesWithValue(name, conclusion_)))
      noted.insert(text);
  NoteNames(conclusion_, noted);
}
