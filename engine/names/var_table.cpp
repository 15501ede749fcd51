// The theories' tables of names, and what the evaluator looks up in them.
#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/names/onlooking.h"
#include "engine/names/own_of_graph.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/known_values.h"
#include "engine/numeric/name_values.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/numbers.h"
#include "engine/terms/options.h"
#include "engine/terms/sources.h"
#include "engine/terms/special_names.h"
#include "engine/terms/term_text.h"

namespace {

constexpr double kDefaultIncrementShare = 0.0001;

bool DeclaresUserName(Term statement) {
  return Is(statement, Kind::Declaration) && NumberOfDeclaration(statement) == Predefined::None;
}

void Forget(VarRecord& record, Term statement) {
  for (RoleBinding* role :
       {&record.value, &record.lowerBound, &record.upperBound, &record.increment, &record.order})
    if (Encloses(statement, role->statement)) *role = {};
  if (Encloses(statement, record.independence)) record.independence = nullptr;
  record.known = {};
  record.classed = record.traced = nullptr;
  for (auto& [index, subscripted] : record.subscripts) Forget(subscripted, statement);
}

// An inner theory inherits what is bound.
void Inherit(Term theory, VarRecord& record) {
  record.increment.searched = record.increment.statement != nullptr;
  // The case may have an R of its own.
  if (Is(theory, Kind::CaseTheory)) record.value.statement = FormulaBehind(record.value.statement);
  record.temporary = {};
  record.known = {};
  record.classed = record.traced = nullptr;
  for (auto& [index, subscripted] : record.subscripts) Inherit(theory, subscripted);
}

VarRecord& AddRecord(VarTable& table, Term declaration) {
  if (RecordIndexOf(declaration) != kIntermediateVarRecord)
    RecordIndexOf(declaration) = static_cast<int>(table.records.size());
  return *table.records.emplace_back(std::make_unique<VarRecord>(VarRecord{declaration}));
}

VarRecord* RecordOfDeclaration(Term theory, Term declaration) {
  VarTable& table = EnsureVarTable(theory);
  const std::size_t index = RecordIndexOf(declaration);
  if (index < table.records.size() && table.records[index]->declaration == declaration)
    return table.records[index].get();

  // The name may have been declared during this computation, after the table was built.
  for (const auto& record : table.records)
    if (record->declaration == declaration) return record.get();
  const bool visible = Parent(declaration) && Encloses(Parent(declaration), theory);
  return visible ? &AddRecord(table, declaration) : nullptr;
}

std::optional<SubscriptKey> KeyOfIndex(Term index) {
  index = SkipParentheses(index);
  if (!index) return std::nullopt;
  NormalizeNameOrNumeral(index);
  // The e of m_e is no number, nor is the max of x_max a function.
  if (Is(index, Kind::DeclaredName)) return SubscriptKey{.declaration = DeclarationOf(index)};

  if (Is(index, Kind::Negation) && Child(index, 0)) NormalizeNameOrNumeral(Child(index, 0));
  if (!IsSignedIntegerTerm(index) && !IsSignedRealTerm(index)) return std::nullopt;
  const double n = TermToDouble(index);
  if (std::abs(n) > kMaxSubscript || n != std::floor(n)) return std::nullopt;
  return SubscriptKey{.number = static_cast<int>(n)};
}

// One index, or the elements of a list of them.
std::span<const Term> IndicesOf(Term subscript) {
  Term index = Child(subscript, 1);
  return Is(index, Kind::Matrix) ? Children(index) : Children(subscript).subspan(1);
}

// The user may call a current i_1 and a diameter d_1, but the index of log_2 is its base.
bool MayHaveIndexedNames(Term declaration) {
  return DeclaresUserName(declaration) || ClassOfDeclaration(declaration) != NameClass::Function;
}

// Without a theory, in the present one.
VarRecord* RecordIn(Term theory, Term variable, bool (*mayHaveRecord)(Term) = DeclaresUserName) {
  if (Is(variable, Kind::DeclaredName)) {
    Term declaration = DeclarationOf(variable);
    if (!mayHaveRecord(declaration) || RecordIndexOf(declaration) == kIntermediateVarRecord)
      return nullptr;
    if (!gNameContextTheory) SetNameContext(EnclosingTheory(variable));
    if (!theory) theory = gNameContextTheory;
    return theory ? RecordOfDeclaration(theory, declaration) : nullptr;
  }
  VarRecord* record = RecordIn(theory, Child(variable, 0), MayHaveIndexedNames);
  if (!record) return nullptr;
  for (Term index : IndicesOf(variable))
    record = &FindOrAddSubscriptRecord(*record, *KeyOfIndex(index));
  return record;
}

void GuessIncrement(RoleBinding& increment, Term variable) {
  if (!gEngineOptions->guessWorkingStatements || !gMayMakeWorking) return;
  if (std::exchange(increment.searched, true)) return;
  const Term outside = increment.statement ? Parent(increment.statement) : nullptr;
  FindIncrement(TheoryOfLookup(variable), outside, variable);
}

// The relation of a bound statement, which becomes a source of the computation; else null.
Term UseRelation(const RoleBinding& binding) {
  Term statement = binding.statement;
  if (!statement) return nullptr;
  // The solution of an equation does not define the unknown while that equation is made again.
  if (gComputingStatement && !RecordDependency(nullptr, statement)) return nullptr;
  if (HasFailed(statement)) RaiseErrorAtTerm(ConclusionError(statement), statement);
  if (!IsRelationTerm(StatementBody(statement)))
    RaiseErrorAtTerm(Message::NoLongerAnEquation, statement);
  return StatementBody(statement);
}

Term UseRightSide(const RoleBinding& binding) {
  Term relation = UseRelation(binding);
  return relation ? Child(relation, 1) : nullptr;
}

}  // namespace

VarTable& EnsureVarTable(Term theory) {
  if (VarTableOf(theory)) return *VarTableOf(theory);
  auto table = std::make_unique<VarTable>();
  if (Parent(theory)) {
    for (const auto& record : EnsureVarTable(Parent(theory)).records)
      Inherit(theory, *table->records.emplace_back(std::make_unique<VarRecord>(*record)));
  }
  for (Term statement : BodyStatements(theory)) {
    if (DeclaresUserName(statement)) {
      AddRecord(*table, statement);
    } else if (Is(statement, Kind::Declaration)) {
      RecordIndexOf(statement) = kNoVarRecord;
    }
  }
  return *(VarTableOf(theory) = table.release());
}

void FreeVarTable(Term theory) noexcept { delete std::exchange(VarTableOf(theory), nullptr); }

void ForgetInVarTable(Term theory, Term statement) {
  if (!VarTableOf(theory)) return;
  for (const auto& record : VarTableOf(theory)->records) Forget(*record, statement);
}

void RebuildVarTables(Term tree) {
  if (!IsTheoryTerm(tree)) return;
  FreeVarTable(tree);
  EnsureVarTable(tree);
  for (Term statement : BodyStatements(tree)) RebuildVarTables(statement);
}

bool IsVariableTerm(Term term) {
  if (Is(term, Kind::Name)) BindNameToDeclaration(term);
  if (!Is(term, Kind::Subscript)) return Is(term, Kind::DeclaredName);
  return IsVariableTerm(Child(term, 0)) &&
         std::ranges::all_of(IndicesOf(term), [](Term i) { return KeyOfIndex(i).has_value(); });
}

bool IsUndeclaredName(Term term) {
  if (Is(term, Kind::Subscript)) return std::ranges::any_of(Children(term), IsUndeclaredName);
  return Is(term, Kind::Name) && BindNameToDeclaration(term) == Kind::Name;
}

TemporaryValue& PlaceOfUndeclared(Term name) {
  if (!gNameContextTheory) SetNameContext(EnclosingTheory(name));
  return EnsureVarTable(gNameContextTheory).undeclared[TermText(name)];
}

bool IsOwnOfGraph(Term definition) {
  return Is(definition, Kind::Conclusion) && IsGraphTerm(Parent(definition)) &&
         !Encloses(Parent(definition), FirstOrigin(definition));
}

Term TheoryOfLookup(Term variable) {
  const Term theory = gNameContextTheory;
  if (!IsGraphTerm(theory) || !EnclosingStatement(variable) || Encloses(theory, variable))
    return theory;
  const VarRecord* record = RecordIn(theory, variable);
  const bool isForPlots = record && !record->temporary && IsOwnOfGraph(record->value.statement);
  return isForPlots ? Parent(theory) : theory;
}

Term DeclarationOfVariable(Term variable) {
  while (Is(variable, Kind::Subscript)) variable = Child(variable, 0);
  return DeclarationOf(variable);
}

VarRecord* FindVarRecord(Term variable) {
  return IsVariableTerm(variable) ? RecordIn(TheoryOfLookup(variable), variable) : nullptr;
}

VarRecord& LookupVarRecord(Term variable) {
  if (VarRecord* record = FindVarRecord(variable)) return *record;
  if (!IsVariableTerm(variable)) RaiseErrorAtTerm(Message::NameNeedsDeclaration, variable);
  if (RecordIndexOf(DeclarationOfVariable(variable)) == kIntermediateVarRecord)
    oRaiseError(Message::IntermediateVariable);
  RaiseErrorAtTerm(Message::PredefinedMisused, Parent(variable) ? Parent(variable) : variable);
}

VarRecord& FindOrAddSubscriptRecord(VarRecord& name, SubscriptKey index) {
  return name.subscripts[index];
}

Term NewIndexTerm(SubscriptKey index) {
  return index.declaration ? NewVariableReference(index.declaration) : NewIntegerTerm(index.number);
}

NameValue LookupNameValue(Term variable, bool guess) {
  VarRecord& record = LookupVarRecord(variable);
  NoteRead(record.temporary);
  if (WithheldBy(record.temporary)) return {};
  if (record.temporary) return {.temporary = record.temporary};
  const Term statement = guess && gMayMakeWorking ? UseDefinition(variable, AskingStatement())
                                                  : DefinitionInSight(variable);
  if (!guess && HasFailed(statement)) return {};  // only its user must hear of that
  if (Is(statement, Kind::Table)) {
    RecordDependency(nullptr, statement);
    return {.statement = statement};
  }
  Term equation = UseRelation({.statement = statement});
  // In a case theory another value may come, which then counts.
  if (equation && Parent(statement) != gNameContextTheory &&
      Is(gNameContextTheory, Kind::CaseTheory))
    RecordDependency(nullptr, DeclarationOfVariable(variable));
  if (!equation) {
    // A definition that comes later will be a reason to compute again.
    if (guess) RecordDependency(nullptr, DeclarationOfVariable(variable));
    return {};
  }
  if (!Is(equation, Kind::Equal)) RaiseErrorAtTerm(Message::NoLongerAnEquation, statement);
  return {.value = Child(equation, 1), .statement = statement};
}

NameBounds LookupNameBounds(Term variable) {
  const VarRecord& record = LookupVarRecord(variable);
  if (WithheldBy(record.temporary) == Withheld::ValueAndBounds) return {};
  return {UseRightSide(record.lowerBound), UseRightSide(record.upperBound),
          record.lowerBound.inclusive, record.upperBound.inclusive};
}

void PushNameIncrement(Term variable, DefaultIncrement fallback) {
  VarRecord& record = LookupVarRecord(variable);
  GuessIncrement(record.increment, variable);
  if (Term increment = UseRightSide(record.increment)) {
    CheckRecursionDepth(increment);
    return EvaluateTerm(increment);
  }
  if (fallback == DefaultIncrement::Refused) RaiseErrorAtTerm(Message::NoValue, variable);

  // What an exercise says of x elsewhere becomes no condition by this.
  const NameBounds bounds = LookupNameBounds(variable);
  if (!bounds.lower || !bounds.upper) return PushReal(kDefaultIncrementShare);
  EvaluateTerm(bounds.upper);
  EvaluateTerm(bounds.lower);
  const double lower = PopReal();
  PushReal((PopReal() - lower) * kDefaultIncrementShare);
}

bool NameIncrementIsZero(Term variable) {
  return IsZeroTerm(UseRightSide(LookupVarRecord(variable).increment));
}

int NameOrder(Term variable) {
  const VarRecord* record = FindVarRecord(variable);
  Term equation = record ? UseRelation(record->order) : nullptr;
  if (!equation || !Is(Child(equation, 0), Kind::Power)) return -1;
  Term exponent = Child(Child(equation, 0), 1);
  return IsIntegerTerm(exponent) ? TermToInteger(exponent) : -1;
}
