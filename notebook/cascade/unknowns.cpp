#include "notebook/cascade/unknowns.h"

#include <algorithm>

#include "engine/calculus/variables.h"
#include "engine/names/names.h"
#include "engine/terms/build.h"
#include "engine/terms/derivation.h"
#include "engine/terms/sources.h"
#include "engine/terms/term_text.h"
#include "notebook/cascade/definitions.h"
#include "notebook/cascade/root_order.h"
#include "portable/runtime/scoped.h"

namespace {

using Names = std::map<std::string, Term>;

// "x=" notes that x has been the left side, and "!x" that its typed value was deleted.
constexpr char kBetweenSides = '=', kDeleted = '!';

// x_0 is one name, without an x.
void AddNames(Term term, Names& names) {
  if (FindVarRecord(term)) {
    names.emplace(TermText(term), term);
  } else {
    for (Term part : Children(term)) AddNames(part, names);
  }
}

Names NamesOfClaim(Term formula, Term source, std::span<const Term> cases) {
  Names names;
  AddNames(ToldIn(formula, source), names);
  for (Term condition : ConditionsOf(cases)) AddNames(condition, names);
  return names;
}

// The y of x = y + 1 stands where a value has been.
bool ComesWithValue(Term name, Term conclusion) {
  return std::ranges::any_of(*gUsedSources, [&](Term source) {
    return source != Sources(conclusion).front() && IsAssumptionOrConclusion(source) &&
           Occurs(name, StatementBody(source));
  });
}

// Null for a side that is no name.
Term NameOnSide(Term formula, int side) {
  const Term name = Is(formula, Kind::Equal) ? Child(formula, side) : nullptr;
  return FindVarRecord(name) ? name : nullptr;
}

}  // namespace

std::vector<Term> ConditionsOf(std::span<const Term> cases) {
  std::vector<Term> conditions;
  for (Term theory : cases)
    for (Term statement : BodyStatements(theory))
      if (Is(statement, Kind::Assumption)) conditions.push_back(StatementBody(statement));
  return conditions;
}

Term ToldIn(Term formula, Term source) {
  const bool isAnswer = IsAssumptionOrConclusion(source) && Is(formula, Kind::Equal) &&
                        !IsRelationTerm(StatementBody(FirstOrigin(source)));
  return isAnswer ? Child(formula, 1) : formula;
}

Unknowns::Unknowns(Term conclusion, Term formula, Term source, std::span<const Term> cases)
    : conclusion_(conclusion),
      formula_(formula),
      cases_(cases),
      unknown_(NamesOfClaim(formula, source, cases)) {
  if (IsAssumptionOrConclusion(source)) AddNames(StatementBody(source), given_);
  // What has only just been typed into the source has no part yet.
  for (const auto& [text, name] : given_)
    if (!unknown_.contains(text) && HasSource(conclusion, DeclarationOfVariable(name)))
      known_.insert(text);
  for (const std::string& text : NotedNames(conclusion)) {
    if (RootOrder::isNote(text)) continue;
    if (text.starts_with(kDeleted)) {
      deleted_.insert(text.substr(1));
    } else if (const std::size_t mark = text.find(kBetweenSides); mark != text.npos) {
      sides_ = {text.substr(0, mark), text.substr(mark + 1)};
    } else if (unknown_.erase(text) > 0) {
      known_.insert(text);
    } else {
      known_.erase(text);
      unknown_[text] = given_.contains(text) ? given_[text] : nullptr;
    }
  }
  for (Term used : Sources(conclusion)) {
    if (!Is(used, Kind::Conclusion)) continue;
    // Of t = n/2, which has lost its n, 10 t gets none either.
    for (const std::string& text : NotedNames(used))
      if (text.starts_with(kDeleted)) deleted_.insert(text.substr(1));
    if (used != source && !isReadFrom(used)) silent_.push_back(used);
  }
  for (int side : {0, 1})
    if (Term name = NameOnSide(formula, side)) sides_[side] = TermText(name);
}

bool Unknowns::isReadFrom(Term definition) const {
  const Term name = NameToDefine(definition);
  return name && std::ranges::any_of(Sources(conclusion_), [&](Term reader) {
           if (!IsAssumptionOrConclusion(reader)) return !Is(reader, Kind::Declaration);
           return Occurs(name, reader == definition ? Child(StatementBody(reader), 1)
                                                    : StatementBody(reader));
         });
}

OwnedTerm Unknowns::formula() const {
  OwnedTerm formula(CopyTerm(formula_));
  if (Is(formula, Kind::Equal))
    for (int side : {0, 1})
      if (const auto name = given_.find(sides_[side]); name != given_.end())
        SetChild(formula, side, CopyTerm(name->second));
  return formula;
}

std::vector<Term> Unknowns::names() const {
  std::vector<Term> names;
  for (const auto& [text, name] : unknown_)
    if (name) names.push_back(name);
  return names;
}

namespace {

// Q of P = 3 Q is the same Q everywhere. But x of 2 x = 6 means nothing to other exercises.
bool ComesFromLaw(Term solution) {
  Names names;
  AddNames(StatementBody(FirstOrigin(solution)), names);
  return names.size() > 1;
}

}  // namespace

std::vector<Term> Unknowns::bereft() const {
  const Untraced look(conclusion_);
  Names read = given_;  // and those by which they are defined
  for (Term source : Sources(conclusion_))
    if (IsAssumptionOrConclusion(source)) AddNames(StatementBody(source), read);
  std::vector<Term> names;
  for (const auto& [text, name] : read) {
    const Term solution = DefinitionInSight(name);
    if (Is(solution, Kind::Conclusion) && (StaysGeneral(conclusion_, solution) ||
                                           (deleted_.contains(text) && !ComesFromLaw(solution)) ||
                                           (!silent_.empty() && !HasSource(conclusion_, solution))))
      names.push_back(name);
  }
  return names;
}

void Unknowns::awaitSilent() const {
  for (Term solution : silent_) RecordDependency(conclusion_, solution);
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
  std::array<std::string, 2> lost = sides_;
  for (int side : {0, 1})
    if (NameOnSide(StatementBody(conclusion_), side)) lost[side].clear();
  if (!lost[0].empty() || !lost[1].empty()) noted.insert(lost[0] + kBetweenSides + lost[1]);
  // n = 4 has a value for n again.
  const Term told = NameToDefine(conclusion_);
  Names lacking;
  AddNames(told ? Child(StatementBody(conclusion_), 1) : StatementBody(conclusion_), lacking);
  for (const std::string& text : deleted_)
    if (lacking.contains(text)) noted.insert(kDeleted + text);
  NoteNames(conclusion_, noted);
}

void NoteDeletedValue(Term conclusion, Term definition) {
  if (!Is(definition, Kind::Assumption) || !NameToDefine(definition) ||
      DerivationSteps(conclusion).empty())
    return;
  std::set<std::string> notes = NotedNames(conclusion);
  notes.insert(kDeleted + TermText(DefinedName(definition)));
  NoteNames(conclusion, notes);
}
