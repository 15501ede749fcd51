// Making a conclusion's body again from its recorded steps. The steps may come from a file, so
// every word is checked before it is used.
#include <algorithm>
#include <cmath>
#include <forward_list>
#include <optional>

#include "boxes/command_codes.h"
#include "engine/algebra/formula.h"
#include "engine/calculus/variables.h"
#include "engine/names/arbitrary_names.h"
#include "engine/names/binding.h"
#include "engine/names/names.h"
#include "engine/names/own_of_graph.h"
#include "engine/numeric/analysis/recognize.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/tables/table.h"
#include "engine/steps/comparison.h"
#include "engine/steps/proof.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/numbers.h"
#include "engine/terms/options.h"
#include "engine/terms/questions.h"
#include "engine/terms/sources.h"
#include "engine/terms/term_text.h"
#include "notebook/cascade/cascade.h"
#include "notebook/cascade/definitions.h"
#include "notebook/cascade/graph_definitions.h"
#include "notebook/cascade/judging.h"
#include "notebook/cascade/root_order.h"
#include "notebook/cascade/unknowns.h"
#include "notebook/notebook_calls.h"
#include "notebook/rules.h"
#include "notebook/tree.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"

namespace {

int TakeSelectionCode(StepWords& words) {
  const auto high = std::uint32_t(TakeWord(words));
  return int(high << 16 | (TakeWord(words) & 0xFFFF));
}

bool RangeFits(Term term, int code) {
  if (Is(term, Kind::Matrix))
    return MatrixBlockCode(term, UnpackMatrixSelection(term, code)) == code;
  const int end = SelectionRangeEnd({term, code}, 0);
  return IsNaryTerm(term) && code >= 0 && SelectionRangeStart({term, code}, 0) <= end &&
         end <= ChildCount(term);
}

bool IsShapeOfRelation(std::int32_t shape) {
  const std::int32_t kind = shape >> 8;  // as the file has it
  return kind >= ' ' && kind <= '~' && kRelationKinds.contains(static_cast<Kind>(kind));
}

// Whether the term is still as recorded. What holds of x < 3 may be done with x > 3 as well.
bool HasShape(Term term, std::int32_t shape) {
  return shape == kUnknownShape || shape == TermShapeWord(term) ||
         (IsShapeOfRelation(shape) && IsRelationTerm(term));
}

// What was 8 y may be -(6 y) now. It has the same parts, and the number takes the minus along.
Term SkipNewMinus(Term term, std::int32_t shape, std::int32_t index) {
  const Term product = Is(term, Kind::Negation) ? Child(term, 0) : nullptr;
  if (HasShape(term, shape) || !Is(product, Kind::Product) || !HasShape(product, shape))
    return term;
  if (index == 0 && IsNumericLiteral(Child(product, 0))) {
    formula::Put(product, 0, formula::Unary(Kind::Negation, formula::Take(product, 0)));
    ReplaceTermInParent(term, DetachChild(term, 0));
  }
  return product;
}

// A mode word (not in old records), one path or two, then the typed commands.
void CheckApplyWords(StepWords words) {
  const std::int32_t mode = words.empty() ? 0 : words.front();
  if (mode == kApplyOnOneTerm || mode == kApplyOnTwoSelections) TakeWord(words);
  if (mode == kApplyOnTwoSelections) SkipRecordedSelection(words);
  SkipRecordedSelection(words);
  const auto end = std::ranges::find(words, Command::None);
  if (!std::all_of(words.begin(), end, IsReplayableApplyCode))
    oRaiseError(Message::CorruptDerivation);
}

// Whether the source was no relation when the conclusion was made, but is one now.
bool HasBecomeRelation(Term conclusion) {
  const std::span<const DerivationStep> steps = DerivationSteps(conclusion);
  const std::span<const Term> sources = Sources(conclusion);
  return !steps.empty() && steps.front().code == DerivationCode::CopyAsEquation &&
         !sources.empty() && IsAssumptionOrConclusion(sources.front()) &&
         IsRelationTerm(StatementBody(sources.front()));
}

Term BodyFromSource(Term conclusion, DerivationCode code) {
  if (const Term table = TableBehind(conclusion)) return CopyTerm(TableName(table));
  const Term source = SourceStatementAt(conclusion, 0);
  if (!IsAssumptionOrConclusion(source)) oRaiseError(Message::SelectionGone);
  const Term body = StatementBody(source);
  RequireRoomToNest(nullptr, body);
  const Term old = StatementBody(conclusion);
  // The curve of an emptied line waits under its name. The graph goes on showing the others.
  if (IsPlaceholderTerm(body) && IsOwnCurve(conclusion) && Is(old, Kind::Equal))
    return MakeEquation(CopyTerm(Child(old, 0)), CopyTerm(body));
  if (code == DerivationCode::CopyAsIs || HasBecomeRelation(conclusion)) return CopyTerm(body);
  if (code == DerivationCode::CopyAsEquation) return MakeEquation(CopyTerm(body), CopyTerm(body));

  // u = v -> z = u - v, with the z that the conclusion has
  if (!Is(body, Kind::Equal) || !Is(old, Kind::Equal)) oRaiseError(Message::NoLongerAnEquation);
  return MakeEquation(CopyTerm(Child(old, 0)),
                      MakeDifference(CopyTerm(Child(body, 0)), CopyTerm(Child(body, 1))));
}

void ReapplyToRecordedPart(Term conclusion, const DerivationStep& step) {
  SelectionEntry entry;
  const StepWords rest = FindRecordedSelection(conclusion, step.words, entry);
  OwnedTerm part(CopySelectedPart(entry, true));
  if (!part) oRaiseError(Message::SelectionGone);
  const auto run = [&](Term copy) { return RunDerivationStep(step.code, copy, rest, conclusion); };
  ReplaceByResult(entry, ProvenResult(step.code, std::move(part), {entry.term, entry.code}, run));
}

bool HasUserName(Term term) {
  return formula::Contains(term,
                           [](Term part) { return FindVarRecord(part) && !IsBoundInPlace(part); });
}

bool HoldDefinitions(std::span<const Term> sources) {
  return std::ranges::count_if(sources, IsAssumptionOrConclusion) > 1;
}

bool HasUsedDefinitions() { return gUsedSources && HoldDefinitions(*gUsedSources); }

// Whether definitions have left only numbers of a relation. But 0 x = 4 does lead to 0 = 4.
bool HasValuesForAllNames(Term conclusion) {
  return HasUsedDefinitions() && !HasUserName(StatementBody(conclusion));
}

// 0.01 of 0.54; 0 where the digits go on.
double LastPlaceOf(double decimal) {
  constexpr int kMostPlaces = 7;
  double unit = std::min(0.1, std::pow(10, std::floor(std::log10(std::abs(decimal)))));
  for (int place = 1; place < kMostPlaces; ++place, unit /= 10)
    if (std::abs(std::remainder(decimal, unit)) < 1e-6 * unit) return unit;
  return 0;
}

bool IsPowerOfTen(Term term) {
  return Is(term, Kind::Power) && Is(Child(term, 0), Kind::Integer) &&
         IntegerValue(Child(term, 0)) == 10;
}

// The number with a point, or before a power of ten; null where a side is something else.
Term DigitsOf(Term side) {
  if (Is(side, Kind::Negation)) side = Child(side, 0);
  if (Is(side, Kind::Product) && ChildCount(side) == 2 && IsPowerOfTen(Child(side, 1)))
    return formula::IsPlainNumber(Child(side, 0)) ? Child(side, 0) : nullptr;
  return Is(side, Kind::Real) ? side : nullptr;
}

// 1000 where the number was typed as 1.67*10^5 or 1.67e5, and 0.01 for 2.30.
std::optional<double> LastPlaceTyped(double number, Term typed) {
  for (Term side : Children(typed)) {
    const Term digits = DigitsOf(side);
    const auto value = digits ? formula::FiniteValueOf(side) : std::nullopt;
    if (!value || !RealsNearlyEqual(value->re, number)) continue;
    const std::string_view text =
        TypedText(digits).substr(0, TypedText(digits).find(kExponentMark));
    const double factor = text.empty() ? TermToDouble(digits) : ParseNumeralText(text);
    const std::size_t point = text.find('.');
    const double place = point == text.npos
                             ? LastPlaceOf(factor)
                             : std::pow(10, -static_cast<double>(text.size() - point - 1));
    return place * std::abs(number / factor);
  }
  return std::nullopt;
}

// 0.6667 may stand for 2/3, and 0.63 for 0.625. But 7 stands for nothing else, nor does 0.5 for a
// 0.54 that was typed.
bool IsRoundedTo(Term value, Term decimal, Term typed) {
  const auto exact = formula::FiniteValueOf(value), rounded = formula::FiniteValueOf(decimal);
  if (!exact || exact->im != 0 || !rounded || !formula::IsPlainNumber(decimal)) return false;
  if (formula::IsPlainNumber(value) && LastPlaceTyped(exact->re, typed)) return false;
  const auto place = LastPlaceTyped(rounded->re, typed);
  if (place) return std::abs(exact->re - rounded->re) < 0.501 * *place;
  return rounded->re != std::round(rounded->re) && LastPlaceOf(exact->re) == 0 &&
         std::abs(exact->re - rounded->re) < 0.501 * LastPlaceOf(rounded->re);
}

// Where a million has one more than the other, that is no rounding.
bool AreOtherWholeNumbers(Term left, Term right) {
  constexpr double kLargestExact = 9007199254740992, kRounding = 2e-15;
  const auto a = formula::FiniteValueOf(left), b = formula::FiniteValueOf(right);
  const auto isWhole = [](const std::optional<Complex>& x) {
    return x && x->im == 0 && std::abs(x->re) <= kLargestExact && x->re == std::round(x->re);
  };
  return isWhole(a) && isWhole(b) && std::abs(a->re - b->re) > kRounding * std::abs(a->re);
}

bool DifferAsTyped(Term left, Term right, Term typed) {
  const auto isInfinite = [](Term side) {
    return IsInfinityTerm(Is(side, Kind::Negation) ? Child(side, 0) : side);
  };
  if (isInfinite(left) || isInfinite(right))
    return formula::FiniteValueOf(isInfinite(left) ? right : left).has_value();
  // Both ways, since what has no value differs only from what has one.
  const bool differs = (CompareValues(left, right) == Verdict::Differ &&
                        CompareValues(right, left) == Verdict::Differ) ||
                       AreOtherWholeNumbers(left, right);
  return differs && !IsRoundedTo(left, right, typed) && !IsRoundedTo(right, left, typed);
}

// 7 < 5 and 7 < 7. But only rounding denies 1 - e^-40 < 1.
bool IsDeniedOrder(Term relation) {
  using namespace formula;
  const Term left = SkipParentheses(Child(relation, 0)), right = Child(relation, 1);
  if (IsRelationTerm(left))  // 0 < 7 < 2
    return IsDeniedOrder(left) ||
           IsDeniedOrder(Binary(KindOf(relation), Copy(Child(left, 1)), Copy(right)));
  return IsDeniedByValues(relation) &&
         (TermsEqual(left, right) ||
          IsDeniedByValues(Binary(Kind::Equal, Copy(left), Copy(right))));
}

// c + 4 = c + 0.5 says 4 = 0.5. But 1 - e^-40 = 1 doesn't say that e^-40 is nothing.
OwnedTerm WithoutSharedNames(Term relation) {
  using namespace formula;
  const auto summands = [&](int side) { return Operands(Kind::Sum, Copy(Child(relation, side))); };
  const auto rest = [&](int side) {
    Terms shared = summands(1 - side);
    std::erase_if(shared, std::not_fn(HasUserName));
    return Joined(Kind::Sum, Remaining(summands(side), shared));
  };
  return Binary(KindOf(relation), rest(0), rest(1));
}

// Three of 2*6 = 12 = 3*4.
void AddSides(Term claim, std::vector<Term>& sides) {
  for (Term side : Children(claim))
    Is(SkipParentheses(side), Kind::Equal) ? AddSides(SkipParentheses(side), sides)
                                           : sides.push_back(side);
}

void ReapplySteps(Term conclusion, std::span<const DerivationStep> steps) {
  SetChild(conclusion, 0, BodyFromSource(conclusion, steps.front().code));
  for (const DerivationStep& step : steps) {
    if (IsCopyStep(step.code)) continue;
    oPollUserBreak();
    gRepeatSimplify = step.repeatSimplify;
    gAutoCasing = step.autoCasing;
    gDialogAnswers = step.answers;
    SetNameContext(Parent(conclusion));
    SetComputingStatement(conclusion);
    if (step.code == DerivationCode::Apply) CheckApplyWords(step.words);
    const StepProof proof(step.code, StatementBody(conclusion), {StatementBody(conclusion)});
    if (gNotebookCalls.reapplySpecialStep(step.code, step.words, conclusion))
      proof.require(StatementBody(conclusion));
    else
      ReapplyToRecordedPart(conclusion, step);
  }
}

// False where what is said of the names elsewhere leaves no such case.
bool ReapplyInCase(Term conclusion, std::span<const DerivationStep> steps) {
  try {
    ReapplySteps(conclusion, steps);
    return true;
  } catch (const oError& error) {
    if (error.id != Message::CaseGone || !HasUsedDefinitions()) throw;
    ClearErrorTerm();
    return false;
  }
}

// The case theories that the steps have made around the conclusion, and the theory of its source.
std::vector<Term> TheoriesOfSteps(Term conclusion, Term source) {
  std::vector<Term> theories{Parent(conclusion)};
  while (!Encloses(theories.back(), source)) theories.push_back(Parent(theories.back()));
  return theories;
}

// While it lives, the names have no value in a theory, or no bounds either.
class UnknownsOfTheory {
 public:
  UnknownsOfTheory(Term theory, std::span<const Term> names, Withheld what) : theory_(theory) {
    const ScopedSet context(gNameContextTheory, theory);
    for (Term name : names)
      if (FindVarRecord(name)) unknowns_->withhold(name, what);  // a graph has names of its own
  }
  UnknownsOfTheory(const UnknownsOfTheory&) = delete;
  ~UnknownsOfTheory() {
    const ScopedSet context(gNameContextTheory, theory_);
    unknowns_.reset();
  }

 private:
  Term theory_;
  std::optional<BoundNames> unknowns_{std::in_place};
};

// What the selected part was when the step was made, not what later edits have made of it.
std::int32_t RecordedShape(StepWords words) {
  std::int32_t shape = TakeWord(words);
  while (shape != kEndOfPath && TakeWord(words) != kEndOfPath) shape = TakeWord(words);
  return shape;
}

// 6 = 7 or 6 > 7, made of a typed 2 x = 7 or 2 x > 7 with x = 3. What was made of a formula alone
// is an answer: Sort List rightly says [3, 1] = [1, 3].
bool IsFailedCheck(Term conclusion, std::span<const Term> sources) {
  if (!IsRelationTerm(StatementBody(conclusion))) return false;
  const Term typed = StatementBody(FirstOrigin(conclusion));
  const bool usesValues = HoldDefinitions(sources);  // whose place the next term may take
  const OwnedTerm claim = WithoutSharedNames(StatementBody(conclusion));
  if (HasUserName(claim)) return false;
  // 0 = 5 tells of x = x + 5 that it has no solution, but 3 + 4 = 5 + 6 is a check.
  if (!usesValues && (!IsRelationTerm(typed) || HasUserName(typed))) return false;
  if (!Is(claim, Kind::Equal)) return IsDeniedOrder(claim);
  std::vector<Term> sides;
  AddSides(claim, sides);
  if (std::ranges::any_of(sides, IsRelationTerm)) return false;
  return std::ranges::adjacent_find(sides, [&](Term left, Term right) {
           return DifferAsTyped(left, right, typed);
         }) != sides.end();
}

}  // namespace

Message RefutationOf(Term conclusion, std::span<const Term> sources) {
  if (IsFailedCheck(conclusion, sources)) return Message::RefutedByValues;
  return IsFalseSolution(conclusion) ? Message::NotASolution : Message::None;
}

bool IsReplayableApplyCode(int command) {
  constexpr int kRefusedFamilies[] = {
      Command::FamilyOf(Command::Undo), Command::FamilyOf(Command::DeleteBack),
      Command::FamilyOf(Command::Simplify), Command::FamilyOf(Command::GraphCurve),
      Command::FamilyOf(Command::Clarify)};
  // The other control characters stand for whatever the key table says.
  if (command < ' ') return command == '\t';
  return command <= 0xFFFF && command != Command::InsertIndex &&
         !std::ranges::count(kRefusedFamilies, Command::FamilyOf(command));
}

Term SourceStatementAt(Term conclusion, int index) {
  const std::span<const Term> sources = Sources(conclusion);
  if (index < 0 || index >= std::ssize(sources)) oRaiseError(Message::SelectionGone);
  if (HasNoResult(sources[index])) oRaiseError(Message::SourceHasError);
  RecordDependency(conclusion, sources[index]);
  return sources[index];
}

void SkipRecordedSelection(StepWords& words) {
  if (TakeWord(words) != kEndOfPath)
    while (TakeWord(words) != kEndOfPath) TakeWord(words);
  TakeSelectionCode(words);
}

// The selected term itself may have changed its shape, unless a range of it was selected.
StepWords FindRecordedSelection(Term conclusion, StepWords words, SelectionEntry& found) {
  Term term = StatementBody(conclusion);
  std::int32_t shape = TakeWord(words);
  if (HasBecomeRelation(conclusion)) {
    // What was the right side of "body = body" is all there is.
    if (shape == kEndOfPath || TakeWord(words) != 1) oRaiseError(Message::SelectionGone);
    shape = TakeWord(words);
  }
  if (shape != kEndOfPath) {
    for (std::int32_t index; (index = TakeWord(words)) != kEndOfPath; shape = TakeWord(words)) {
      term = SkipNewMinus(term, shape, index);
      if (!HasShape(term, shape) || index < 0 || index >= ChildCount(term) || !Child(term, index))
        oRaiseError(Message::SelectionGone);
      term = Child(term, index);
    }
  }
  const int code = TakeSelectionCode(words);
  if (!IsWholeCode(code) && !IsCaretCode(code)) {
    const bool sameKind = shape == kUnknownShape || shape >> 8 == TermShapeWord(term) >> 8;
    if (!sameKind || !RangeFits(term, code)) oRaiseError(Message::SelectionGone);
  }
  found = {term, code};
  return words;
}

bool HasSidesAsBefore(Term found, StepWords words) {
  const std::int32_t shape = RecordedShape(words);
  return shape == kUnknownShape || IsShapeOfRelation(shape) == IsRelationTerm(found);
}

Term OnlyPlaceOf(Term name, Term term) {
  Term found = nullptr;
  int count = 0;
  WalkTermTree(term, [&](Term part) {
    if (!TermsEqual(part, name)) return;
    found = part;
    ++count;
  });
  return count == 1 ? found : nullptr;
}

StepWords FindRecordedName(Term conclusion, StepWords words, Term name, SelectionEntry& found) {
  const Term place = IsVariableTerm(name) && HasShape(name, RecordedShape(words))
                         ? OnlyPlaceOf(name, StatementBody(conclusion))
                         : nullptr;
  if (!place) return FindRecordedSelection(conclusion, words, found);
  SkipRecordedSelection(words);
  found = {place};
  return words;
}

Term RunDerivationStep(DerivationCode code, Term part, StepWords words, Term conclusion) {
  if (code == DerivationCode::Transform) return ReapplyTransform(part, words);
  if (code == DerivationCode::UnCalculate) return UnCalculateTerm(part);
  const Term result = gNotebookCalls.runStep(code, part, words, conclusion);
  return result ? result : part;
}

namespace {

// With y = 8 - 3 x made of it, 3 x + y = 8 is about y whatever is typed for that. So is
// 3 y^2 - 3 x = 0 about x, once y = x^2 was dragged in.
bool HasResultAbout(Term name, Term conclusion) {
  const auto tellsOf = [&](Term formula) {
    return Is(formula, Kind::Equal) && TermsEqual(Child(formula, 0), name);
  };
  // No other step would put the value in.
  if (tellsOf(gFormulaBeforeReplay) ||
      std::ranges::none_of(DerivationSteps(conclusion), [](const DerivationStep& step) {
        return Undragged(step.code) == DerivationCode::Calculate;
      }))
    return false;
  const auto readsIt = [&](Term source) {
    return IsAssumptionOrConclusion(source) && !IsMadeFrom(source, conclusion) &&
           !IsMadeFrom(conclusion, source) && Is(StatementBody(source), Kind::Equal) &&
           Occurs(name, Child(StatementBody(source), 1));
  };
  return std::ranges::any_of(BodyStatements(Parent(conclusion)), [&](Term result) {
    return Is(result, Kind::Conclusion) && result != conclusion &&
           FindOrigin(result, [=](Term earlier) { return earlier == conclusion; }) &&
           (tellsOf(StatementBody(result)) ||
            std::ranges::any_of(Sources(result).subspan(1), readsIt));
  });
}

// The curve of v = 3 t and dv/dt stay when t = 2 is said elsewhere.
std::vector<Term> NamesToKeep(Term conclusion, std::span<const Term> names) {
  if (names.empty()) return {};
  const std::vector<Term> variables = VariablesOfReaders(conclusion);
  std::vector<Term> kept(names.begin(), names.end());
  std::erase_if(kept, [&](Term name) {
    return !HasResultAbout(name, conclusion) &&
           std::ranges::none_of(variables, [&](Term place) { return Occurs(name, place); });
  });
  return kept;
}

// The names are the conclusion's unknowns, in the theories of its steps.
void ReapplyKeepingUnknowns(Term conclusion, Term source, std::span<const Term> theories,
                            std::span<const Term> names, std::span<const Term> bereft) {
  const std::span<DerivationStep> recorded = DerivationSteps(conclusion);
  const std::vector<DerivationStep> steps(recorded.begin(), recorded.end());
  std::forward_list<UnknownsOfTheory> unknowns;  // the last is given back first
  const auto withhold = [&](std::span<const Term> open, Withheld what = Withheld::Value) {
    for (Term theory : theories) unknowns.emplace_front(theory, open, what);
  };
  // An integral without limits is a function of its variable, whatever that is elsewhere.
  if (Term x = VariableOfOpenIntegral(source); FindVarRecord(x)) withhold({&x, 1});
  withhold(NamesToKeep(conclusion, names));
  withhold(bereft);
  // While x = 3.5 is made again, it tells nothing of x.
  const Term formula = gFormulaBeforeReplay,
             own = Is(formula, Kind::Equal) ? Child(formula, 0) : nullptr;
  if (IsWorkingStatement(conclusion) && FindVarRecord(own)) withhold({&own, 1});
  const bool hasCase = ReapplyInCase(conclusion, steps);
  if (hasCase && !HasValuesForAllNames(conclusion)) return;
  // Solve by Factoring has noted itself what was unknown. With u = 0 and v = 5, u t - v = 0 has no
  // solution v = 0.
  if (!hasCase && (names.empty() || PicksFactor(conclusion))) oRaiseError(Message::CaseGone);

  // A relation is about its unknowns: t/5 = 0.3 says neither 0.4 = 0.3 nor 0.3 = 0.3 when t is
  // given a value for something else, nor does that, or t > 1, take the cases of t x < 6 away. But
  // 11 = 12 without unknowns is a check.
  if (names.empty()) return;
  const auto forget = [&](Withheld what) {
    gUsedSources->clear();
    withhold(names, what);
    for (Term name : names) RecordDependency(conclusion, DeclarationOfVariable(name));
  };
  forget(Withheld::Value);
  if (!ReapplyInCase(conclusion, steps)) {
    forget(Withheld::ValueAndBounds);
    ReapplySteps(conclusion, steps);
  }
  // What follows without the values must not contradict them: a = 0 leaves no solution x = 6/a of
  // a x = 6, nor a = -4 the case x < -a^(1/2) of x^2 > a.
  unknowns.clear();
  if (ContradictsSource(conclusion))
    oRaiseError(hasCase ? Message::RefutedByValues : Message::CaseGone);
}

}  // namespace

void ReapplyConclusionSteps(Term conclusion) {
  const std::span<DerivationStep> steps = DerivationSteps(conclusion);
  if (steps.empty() || !IsCopyStep(steps.front().code)) oRaiseError(Message::CorruptDerivation);
  const OwnedTerm before(CopyTerm(StatementBody(conclusion)));
  const int counter = gEngineOptions->subscriptCounter;
  const Term source = SourceStatementAt(conclusion, 0);
  const std::vector<Term> theories = TheoriesOfSteps(conclusion, source);
  const std::span cases = std::span(theories).first(theories.size() - 1);
  // All that shares the conclusion's k_1, and the source, whose names are no new ones.
  const auto claim = [&](Term formula) {
    std::vector<Term> formulas = ConditionsOf(cases);
    formulas.insert(formulas.end(), {formula, source});
    return formulas;
  };
  const std::vector<Term> claimBefore = claim(before);
  SetNameContext(Parent(conclusion));
  const Unknowns unknowns(conclusion, before, source, cases);
  const RootOrder order(conclusion, before);
  const OwnedTerm formula = unknowns.formula();
  const ScopedSet shown(gFormulaBeforeReplay, formula);
  const std::vector<Term> bereft = unknowns.bereft();
  ReapplyKeepingUnknowns(conclusion, source, theories, unknowns.names(), bereft);
  for (Term name : bereft) RecordDependency(conclusion, DeclarationOfVariable(name));
  unknowns.awaitSilent();
  {
    const ScopedSet computing(gComputingStatement, conclusion);
    ReuseArbitraryNames(claim(StatementBody(conclusion)), claimBefore, counter);
  }
  unknowns.note();
  order.keep();
}
