#include "commands/solving/macros.h"

#include <algorithm>

#include "commands/driver.h"
#include "commands/solving/isolate.h"
#include "commands/solving/substitute.h"
#include "engine/algebra/expand.h"
#include "engine/algebra/factor.h"
#include "engine/algebra/simplify.h"
#include "engine/calculus/variables.h"
#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/numeric/calculate.h"
#include "engine/numeric/tables/table.h"
#include "engine/steps/macro_steps.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/numbers.h"
#include "engine/terms/options.h"
#include "engine/terms/sources.h"
#include "engine/terms/special_names.h"
#include "notebook/cascade/cascade.h"
#include "notebook/declaring.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "portable/ui/application.h"
#include "view/executor.h"
#include "view/refresh.h"
#include "view/typing/entries.h"

namespace {

constexpr int kLimitExpression = 2;

struct Step {
  StepFunction function;
  DerivationCode code;
};
constexpr Step kSimplify{SimplifyForCommand, DerivationCode::Simplify};
constexpr Step kExpand{ExpandTerm, DerivationCode::Expand};
constexpr Step kFactor{FactorThroughout, DerivationCode::Factor};
constexpr Step kLimitSubstitute{LimitSubstituteStep, DerivationCode::LimitViaSubstitution};

// A statement stands for its formula. Null when nothing is selected.
Term SelectedFormula() {
  if (const Term relation = RelationOfSides(SelectedEntries())) return relation;
  const Term term = FirstSelectedTerm();
  return IsAssumptionOrConclusion(term) ? StatementBody(term) : term;
}

void SelectOnly(std::span<const Term> terms) {
  ClearSelection();
  for (const Term term : terms) AddToSelection(term);
}

// Each of the following returns what stands for the term after the step, in the new conclusion if
// there is one. Simplify takes a single pass, so that every stage shows.

Term RunOnSelection(const Step& step) {
  const ScopedSet once(gRepeatSimplify, gRepeatSimplify && step.code != kSimplify.code);
  ApplyToSelection(step.function, step.code);
  return SelectedFormula();
}

Term Run(const Step& step, Term term) {
  SelectOnly(term);
  return RunOnSelection(step);
}

Term RunOnChild(const Step& step, Term term, int index) {
  return Parent(Run(step, Child(term, index)));
}

Term RunOnChildren(const Step& step, Term term) {
  // Both sides of a relation count as the whole when they are selected.
  if (IsAtomTerm(term) || IsStatementTerm(term) || IsRelationTerm(term)) return Run(step, term);
  if (ChildCount(term) > kMaxSelections) oRaiseError(Message::TooManySelections);
  SelectOnly(Children(term));
  return Parent(RunOnSelection(step));
}

template <class Question>
auto AskAbout(Term term, Question question) {
  const ScopedSet context(gNameContextTheory, EnclosingTheory(term));
  const Untraced asking(EnclosingStatement(term));
  return question(term);
}

// ---- Equations

Term ConstantSummand(Term side) {
  if (!Is(side, Kind::Sum)) return nullptr;
  const ScopedSet context(gNameContextTheory, EnclosingTheory(side));
  const auto summands = Children(side);
  const auto found = std::ranges::find(summands, NameClass::Constant, TermClass);
  return found == summands.end() ? nullptr : *found;
}

// The x of x_0 is none of x.
std::vector<Term> Occurrences(Term variable, Term term) {
  std::vector<Term> found;
  WalkTermTree(term, [&](Term part) {
    if (TermsEqual(part, variable) && !FindVarRecord(Parent(part))) found.push_back(part);
  });
  return found;
}

void SolveFactor(Term equation, int index, Term variable) {
  SelectOnly(equation);
  ApplyToSelection([=](Term part) { return PickFactorStep(part, index, variable); },
                   DerivationCode::IsolateEachFactor);
  const Term factor = Child(SelectedFormula(), 0);
  const Term x = AskAbout(factor, [&](Term f) { return UnknownOfFactor(f, variable); });
  const std::vector<Term> places = x ? Occurrences(x, factor) : std::vector<Term>();
  // The quadratic formula takes two.
  if (places.empty() || places.size() > 2 || places.front() == factor) return;
  SelectOnly(places);
  DoIsolateCommand();
  RunOnSelection(kSimplify);
}

bool IsCallOfUserFunction(Term term) {
  return Is(term, Kind::Application) &&
         PredefinedNumberOfTerm(BaseName(Child(term, 0))) == Predefined::None;
}

Term FindDefinition(Term call) {
  for (Term theory = EnclosingTheory(call); theory; theory = Parent(theory)) {
    const ScopedSet context(gNameContextTheory, theory);
    for (const Term statement : BodyStatements(theory)) {
      const Term body = IsAssumptionOrConclusion(statement) ? StatementBody(statement) : nullptr;
      if (Is(body, Kind::Equal) && body != Parent(call) && Is(Child(body, 0), Kind::Application) &&
          MatchPattern(call, Child(body, 0)))
        return body;
    }
  }
  return nullptr;
}

std::vector<Term> FractionsWithRootsBelow(Term term) {
  std::vector<Term> found;
  WalkTermTree(term, [&](Term part) {
    if (HasRootsBelow(part)) found.push_back(part);
  });
  return found;
}

// ---- Limits

Term RequireLimit() {
  const Term limit = SelectedFormula();
  if (!Is(limit, Kind::Limit)) oRaiseError(Message::MacroNeedsLimit);
  return limit;
}

// T(x) has made a function of T. Unless the page calls it, T = (...) is a list like any other.
void LetNameStandForList(Term label) {
  const Term name = Is(label, Kind::Application) ? Child(label, 0) : nullptr;
  if (!Is(name, Kind::DeclaredName) || !Is(name, Predefined::None) || !NamesFunction(name)) return;
  bool isCalled = false;
  WalkTermTree(gCurrentNotebookRoot, [&](Term call) {
    isCalled |= call != label && Is(call, Kind::Application) && TermsEqual(Child(call, 0), name);
  });
  if (isCalled) return;
  const Term declaration = DeclarationOf(name);
  RecordUndoReplace(declaration);
  ClassOfDeclaration(declaration) = NameClass::Variable;
  NoteStatementEdited(declaration);
  gNotebookCalls.relayoutTerm(declaration);
}

const SelectionEntry& RequireSelection() {
  if (SelectedEntries().empty()) oRaiseError(Message::NothingSelected);
  return SelectedEntries().front();
}

}  // namespace

void DoReduceRootCommand() {
  const MacroScope macro;
  Term root = RunOnSelection({FactorInsideRoots, DerivationCode::FactorRootBase});
  root = Run(kExpand, Run(kExpand, root));
  Run(kSimplify, Run(kSimplify, RunOnChildren(kSimplify, root)));
}

void DoMultiplyByOneCommand() {
  const MacroScope macro;
  constexpr Step kRationalize{RationalizeDenominator, DerivationCode::MultiplyByOne};
  constexpr int kMostRounds = 3;  // 1/(sqrt(2) + sqrt(3) + 1) takes two
  const Term selected = SelectedFormula();
  if (selected && IsWholeCode(SelectedEntries().front().code)) {
    const std::vector<Term> fractions = AskAbout(selected, FractionsWithRootsBelow);
    if (fractions.size() == 1) SelectOnly(fractions);  // x = -3/(sqrt(2) + 1)
  }
  Term fraction = RunOnSelection(kRationalize);
  for (int round = 1;; ++round) {
    fraction = RunOnChildren(kSimplify, RunOnChildren(kExpand, fraction));
    const bool hasRoots = AskAbout(fraction, HasRootsBelow);
    if (hasRoots && round == kMostRounds) return;
    fraction = Run(kRationalize, fraction);
    if (!hasRoots) return;
  }
}

void DoFactorPairsCommand() {
  const MacroScope macro;
  Term term = SelectedFormula();
  if (!term) return;
  std::optional<int> level;
  for (int count = FactorPairCount(term); count > 0; --count) {
    term = Run({FactorPairStep, DerivationCode::FactorPair}, term);
    const Term statement = EnclosingStatement(term);
    if (!level) level = Node(statement).level;
    Node(statement).level = *level;
    RelayoutBody(Parent(statement));
  }
}

void DoConvertTableListCommand() {
  const CommandScope scope;
  if (!FirstSelectedTerm()) oRaiseError(Message::NothingSelected);
  const Term table = EnclosingStatement(FirstSelectedTerm());
  if (Is(table, Kind::Table)) CommitTableCellEdit(table);
  if (!Is(table, Kind::Table) || TableOf(table).count == 0) return gNotebookCalls.beep();
  if (TableOf(table).count > kMaxChildren) oRaiseError(Message::MatrixTooLarge);
  const ScopedSet context(gNameContextTheory, EnclosingTheory(table));
  const Term list = TableToListStatement(table);
  ClearSelection();
  ResetUndoList();
  InsertAtSelectionPlace(list, table);
  RecordUndoInsert(list);
  LetNameStandForList(TableLabel(table));
  AddToSelection(list);
  ShowSelection();
}

void DoCompleteTheSquareCommand() {
  const MacroScope macro;
  Term equation = SelectedFormula();
  if (!equation) oRaiseError(Message::NothingSelected);
  const int side = AskAbout(equation, QuadraticSide);
  equation = Run({CompleteSquareStep, DerivationCode::CompleteSquare}, equation);
  equation = RunOnChildren(kSimplify, RunOnChildren(kSimplify, equation));
  equation = RunOnChild(kFactor, equation, side);
  const Term constant = side == 1 ? ConstantSummand(Child(equation, 0)) : nullptr;
  if (!constant) return;
  SelectOnly(constant);
  DoMoveOverCommand();
}

void DoSolveByFactoringCommand() {
  const MacroScope macro;
  const ScopedSet repeat(gRepeatSimplify, true);
  const ScopedSet casing(gAutoCasing, false);
  if (std::ranges::any_of(SelectedEntries(), IsCaret)) oRaiseError(Message::OnlyCaretSelected);
  Term equation = SelectedFormula();
  if (!equation) oRaiseError(Message::SolveByFactoringNeedsZero);
  AskAbout(equation, RequireScalarUnknown);
  const OwnedTerm variable(AskAbout(equation, VariableOfZeroEquation));
  const OwnedTerm source(CopyTerm(Child(equation, 0)));
  if (AskAbout(Child(equation, 0), MustBeMultipliedOut))
    equation = RunOnChild(kExpand, equation, 0);

  const Term side =
      Run(kSimplify, Run({FactorSideStep, DerivationCode::Factor}, Child(equation, 0)));
  const std::vector<int> factors =
      AskAbout(side, [&](Term factored) { return FactorsToSolve(factored, variable, source); });
  // Several solutions cannot all take the place of their equation.
  const ScopedSet inPlace(gOptionDown, gOptionDown && factors.size() == 1);
  for (const int index : factors) SolveFactor(Parent(side), index, variable);
}

void DoCalculateFunctionCommand(Predefined function) {
  SelectionEntry entry = RequireSelection();
  if (IsAssumptionOrConclusion(entry.term)) entry = {StatementBody(entry.term)};
  if (IsStatementTerm(entry.term)) oRaiseError(Message::CannotComputeHere);
  // An equation is no number, but it tells one.
  if (IsRelationTerm(entry.term) && IsWholeCode(entry.code)) entry = {Child(entry.term, 1)};
  const Term part = CopySelectedPart(entry, false);
  if (!part) oRaiseError(Message::OnlyCaretSelected);
  const UndoStep step;
  AddToSelection(InsertNewStatement(NewAssumption(MakePredefinedCall(function, part))));
  ApplyToSelection(CalculateStep, DerivationCode::Calculate);
}

void DoNewtonSeedCommand() {
  constexpr std::string_view kSeed = "NewtonSeed";
  const Term theory = EnclosingTheory(RequireSelection().term);
  for (const std::string_view name : {kSeed, std::string_view("NewtonVar")})
    if (!FindDeclaration(theory, name))
      InsertNewDeclarationNamed(name, NameClass::Variable, theory);
  // A name has one value, so each further equation gets a subscripted seed.
  const auto isDefined = [&](Term name) {
    bool found = false;
    WalkTermTree(theory, [&](Term term) {
      found |= Is(term, Kind::Equal) && TermsEqual(Child(term, 0), name);
    });
    return found;
  };
  const Term declaration = FindDeclaration(theory, kSeed);
  OwnedTerm seed(NewVariableReference(declaration));
  for (int n = 2; isDefined(seed); ++n)
    seed.reset(MakeSubscript(NewVariableReference(declaration), NewIntegerTerm(n)));
  AddToSelection(
      InsertNewStatement(NewAssumption(MakeEquation(seed.release(), NewOneTerm())), Depth::Deeper));
}

void DoSolveByNewtonCommand() {
  const MacroScope macro;
  Term equation = SelectedFormula();
  if (!Is(equation, Kind::Equal) || !IsAssumptionOrConclusion(Parent(equation)) ||
      !IsZeroTerm(Child(equation, 1)))
    oRaiseError(Message::MacroNeedsZeroEquation);
  AskAbout(equation, RequireScalarUnknown);
  const Term left = Child(equation, 0);
  const Term definition = IsCallOfUserFunction(left) ? FindDefinition(left) : nullptr;
  const auto hasUnknown = [](Term f) {
    return FindVariableInTerm(f, {.alsoClass = NameClass::Constant}) != nullptr;
  };
  if (IsCallOfUserFunction(left) ? !definition : !AskAbout(left, hasUnknown))
    oRaiseError(Message::MacroNeedsZeroEquation);

  SelectOnly(equation);
  DoNewtonSeedCommand();
  if (definition) {
    ClearSelection();
    const CommandScope scope;
    SubstituteInTargets({{definition}}, {{left}}, DerivationCode::Substitute);
    equation = SelectedFormula();
  }
  equation = Run({NewtonSolveStep, DerivationCode::SolveByNewton}, equation);
  RunOnChild({CalculateStep, DerivationCode::Calculate}, equation, 1);
  SetSelectionWorking(true);
}

void DoLimitsViaFactoringCommand() {
  const MacroScope macro;
  Term limit = RequireLimit();
  if (Is(Child(limit, kLimitExpression), Kind::Conditional)) oRaiseError(Message::MacroNeedsLimit);
  limit = Parent(RunOnChildren({FactorOverRealsTerm, DerivationCode::FactorOverReals},
                               Child(limit, kLimitExpression)));
  limit = RunOnChild(kSimplify, limit, kLimitExpression);

  Term value = Run(kLimitSubstitute, limit);
  if (Is(value, Kind::Quotient)) value = RunOnChildren(kExpand, value);
  Run(kSimplify, Run(kSimplify, value));
}

void DoLimitsViaLHopitalCommand() {
  constexpr int kMostRounds = 5;
  const MacroScope macro;
  Term limit = RequireLimit();
  for (int round = 0; !AskAbout(limit, IsLimitDeterminate); ++round) {
    if (round == kMostRounds) oRaiseError(Message::LimitNotReached);
    limit = Run({LHopitalStep, DerivationCode::LimitViaLHopital}, limit);
  }
  Run(kSimplify, Run(kLimitSubstitute, limit));
}
