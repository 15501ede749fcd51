#include "commands/unused_values.h"

#include <algorithm>
#include <functional>
#include <map>
#include <ranges>
#include <set>
#include <string>

#include "engine/algebra/formula.h"
#include "engine/calculus/variables.h"
#include "engine/names/binding.h"
#include "engine/names/declarations.h"
#include "engine/names/name_use.h"
#include "engine/names/names.h"
#include "engine/terms/derivation.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/owned.h"
#include "engine/terms/sources.h"
#include "engine/terms/special_names.h"
#include "engine/terms/term_text.h"
#include "notebook/cascade/cascade.h"
#include "notebook/cascade/definitions.h"
#include "notebook/cascade/unknowns.h"
#include "notebook/name_questions.h"
#include "notebook/notebook.h"
#include "notebook/notebook_calls.h"
#include "notebook/selection.h"
#include "notebook/tree.h"
#include "portable/runtime/resources.h"
#include "portable/runtime/scoped.h"
#include "portable/ui/application.h"
#include "view/layout/notation.h"
#include "view/typing/entries.h"

namespace {

// With all its indices.
Term WholeName(Term name) {
  while (Is(Parent(name), Kind::Subscript) && IndexInParent(name) == 0) name = Parent(name);
  return name;
}

// That of a copy is the notebook.
Term TheoryAround(Term name) { return Parent(name) ? EnclosingTheory(name) : gCurrentNotebookRoot; }

// So can v_0 beside a function v, and a current i_1.
bool CanHaveValue(Term name) {
  const Term declaration = Is(name, Kind::DeclaredName)
                               ? DeclarationOf(name)
                               : FindDeclarationOfName(TheoryAround(name), name);
  if (!declaration) return true;
  const bool isOwn = NumberOfDeclaration(declaration) == Predefined::None;
  const bool isFunction = IsFunctionOnPage(declaration);
  return WholeName(name) == name ? isOwn && !isFunction : isOwn || !isFunction;
}

// d x, or dx as one word
bool IsDifferential(Term term) {
  if (IsAnyName(term)) return ShownText(term).starts_with('d') && ShownText(term).size() > 1;
  return Is(term, Kind::Product) && ChildCount(term) == 2 && IsDifferentialName(Child(term, 0)) &&
         IsAnyName(Child(term, 1));
}

// The d of an integral, of d/dx and dy/dx, and of the increment "dx = 0.1".
bool IsDifferentialSign(Term name) {
  if (!IsDifferentialName(name)) return false;
  const Term parent = Parent(name);
  if (Is(parent, Kind::Product) && Is(Parent(parent), Kind::Integral))
    return IndexInParent(name) == ChildCount(parent) - 2;
  const Term whole = IsDifferential(parent) ? parent : name;
  if (Is(Parent(whole), Kind::Quotient)) return IsDifferential(Child(Parent(whole), 1));
  return whole == parent && Is(Parent(whole), Kind::Equal) && IndexInParent(whole) == 0;
}

// Finds names that stand for a value which they cannot have, also in the definitions of others.
class UseSearch {
 public:
  UseSearch() {
    ForEachStatement(gCurrentNotebook->root, [&](Term statement) {
      if (!IsAssumptionOrConclusion(statement) || !Is(StatementBody(statement), Kind::Equal))
        return;
      Term left = Child(StatementBody(statement), 0);
      const bool isFunction = Is(left, Kind::Application);
      if (isFunction) left = Child(left, 0);
      Term name = left;
      while (Is(name, Kind::Subscript)) name = Child(name, 0);
      if (!IsAnyName(name)) return;
      if (const Term argument = ArgumentWithoutMark(statement))
        unmarked_.try_emplace(TermText(left), argument);
      else if (isFunction || CanHaveValue(name))
        addDefinition(statement, TermText(left));
      else if (Is(statement, Kind::Assumption))
        unused_.insert(TermText(left));
    });
    std::erase_if(unmarked_, [&](const auto& f) { return definitions_.contains(f.first); });
  }

  // Copies of the names, each once; of those that are not declared yet, all.
  std::vector<OwnedTerm> found;
  std::vector<OwnedTerm> undeclared;
  // The x of f(?x) = x^2, which defines no f, or of f(?x) = ?x^2 + x.
  std::vector<OwnedTerm> unmarked;

  void search(Term formula) {
    WalkTermTree(formula, [&](Term term) {
      if (!IsAnyName(term)) return;
      const Term name = WholeName(term);
      const std::string text = TermText(name);
      const bool isApplied = Is(Parent(name), Kind::Application) && IndexInParent(name) == 0;
      if (const auto definition = definitions_.extract(text)) {
        // A function's f is no value: it also counts in "f 3" and f^2(3).
        const bool isFunction = Is(Child(Parent(definition.mapped()), 0), Kind::Application);
        if (Is(term, Kind::Name) && !isApplied && !isFunction)
          undeclared.emplace_back(CopyTerm(name));
        if (const Term letter = LetterOfArgument(EnclosingStatement(definition.mapped())))
          unmarked.emplace_back(CopyTerm(letter));
        search(definition.mapped());
        if (!isFunction) return;
      } else if (const auto argument = unmarked_.extract(text)) {
        unmarked.emplace_back(CopyTerm(argument.mapped()));
      }
      const bool isDefined = Is(Parent(name), Kind::Equal) && IndexInParent(name) == 0 &&
                             Is(Parent(Parent(name)), Kind::Assumption);
      if (!isApplied && !isDefined && !IsDifferentialSign(name) && unused_.erase(text) > 0)
        found.emplace_back(CopyTerm(name));
    });
  }

 private:
  // Of several, the first counts until one is working.
  void addDefinition(Term statement, const std::string& name) {
    const Term value = Child(StatementBody(statement), 1);
    if (IsWorkingStatement(statement))
      definitions_.insert_or_assign(name, value);
    else
      definitions_.try_emplace(name, value);
  }

  std::set<std::string> unused_;
  std::map<std::string, Term> definitions_;
  std::map<std::string, Term> unmarked_;
};

void Mention(Term name) {
  if (gCurrentNotebook->unusedValues.insert(TermText(name)).second)
    return ReportErrorAtTerm(Message::ValueNotUsed, name);
  ShowMessageOfName(name, Message::ValueNotUsed);
}

bool IsNameWithoutNumber(Term part) {
  return IsAnyName(part) && PredefinedNumberOfTerm(part) == Predefined::None;
}

// x = 3, f(?x) = ?x^2 or, as it was typed or if it was used, y = x^2
bool TellsMeaning(Term statement, bool isUsed) {
  if (!IsAssumptionOrConclusion(statement) || !Is(StatementBody(statement), Kind::Equal))
    return false;
  const Term left = Child(StatementBody(statement), 0), right = Child(StatementBody(statement), 1);
  if (formula::Contains(right, IsPlaceholderTerm)) return false;
  if (Is(left, Kind::Application)) return HoldsOnly(Child(left, 1), IsWildcard);
  return IsAnyName(BaseName(left)) && !Occurs(left, right) &&
         (isUsed || Is(statement, Kind::Assumption) ||
          !formula::Contains(right, IsNameWithoutNumber));
}

// f(?x) = ?x^2 and f(?t) = ?t^2 both become f(?a) = ?a^2.
OwnedTerm WithFirstLetters(Term equation) {
  OwnedTerm copy(CopyTerm(equation));
  std::string letters;
  WalkTermTree(copy, [&](Term part) {
    if (!Is(part, Kind::Wildcard)) return;
    char& letter = WildcardLetter(part);
    if (letters.find(letter) == letters.npos) letters += letter;
    letter = static_cast<char>('a' + letters.find(letter));
  });
  return copy;
}

// After x = 4 and x = 3 a reader takes x for 3, but a name has one meaning on a page. The x or f of
// the nearest definition above the result, if another one was used; else null.
Term NamePassedOverBy(Term result) {
  const auto textOfDefined = [](Term statement) {
    return TermText(WithFirstLetters(Child(StatementBody(statement), 0)));
  };
  // By what they define, the nearest last.
  std::map<std::string, std::vector<Term>> above;
  for (Term statement : BodyStatements(Parent(result))) {
    if (statement == result) break;
    if (TellsMeaning(statement, false)) above[textOfDefined(statement)].push_back(statement);
  }

  for (Term used : Sources(result)) {
    if (!TellsMeaning(used, true) || !IsWorkingStatement(used) || !Encloses(Parent(used), result))
      continue;
    const int last = Parent(used) == Parent(result) ? IndexInParent(used) : -1;
    for (Term nearest : above[textOfDefined(used)] | std::views::reverse) {
      if (IndexInParent(nearest) <= last) break;
      const Term origin = FirstOrigin(nearest);
      const bool isSolution = IsAssumptionOrConclusion(origin) &&
                              IsRelationTerm(StatementBody(origin)) &&
                              FormulaBehind(nearest) == nearest;
      const bool isOther = isSolution || !IsMadeFrom(nearest, used);
      if (!isOther || origin == FirstOrigin(used) || IsSolvedEquation(nearest)) continue;
      const OwnedTerm definition = WithFirstLetters(StatementBody(used));
      const OwnedTerm other = WithFirstLetters(StatementBody(nearest));
      if (IsMadeFrom(result, nearest) ||
          TermsEqualNumerically(Child(other, 1), Child(definition, 1)))
        break;
      const Term left = Child(StatementBody(nearest), 0);
      return Is(left, Kind::Application) ? Child(left, 0) : left;
    }
  }
  return nullptr;
}

bool IsCalculated(Term result) {
  return Is(result, Kind::Conclusion) && !DerivationSteps(result).empty() &&
         DerivationSteps(result).back().code == DerivationCode::Calculate;
}

// The n of an integral over V, where n = P V/(R T) has counted, although n = 1 was calculated of
// that; else null.
Term NameUsedByFormula(Term result) {
  constexpr auto isSum = [](Term part) {
    return KindSet{Kind::Integral, Kind::Summation, Kind::IteratedProduct}.contains(KindOf(part));
  };
  const Term typed = FirstOrigin(result);
  if (!IsAssumptionOrConclusion(typed) || !formula::Contains(StatementBody(typed), isSum))
    return nullptr;
  for (Term formula : Sources(result)) {
    if (!IsAssumptionOrConclusion(formula)) continue;
    for (Term number : BodyStatements(Parent(formula)))
      if (Is(number, Kind::Conclusion) && number != formula &&
          (IsWorkingStatement(number) || IsWorkingStatement(formula)) &&
          TellsMeaning(number, false) && FormulaBehind(number) == formula &&
          !IsMadeFrom(result, number) && FirstOrigin(result) != FirstOrigin(number))
        return NameToDefine(number);
  }
  return nullptr;
}

// The only formula in a case theory; null when there are more, or none.
Term OnlyFormulaIn(Term theory) {
  Term only = nullptr;
  for (Term statement : BodyStatements(theory)) {
    if (!IsAssumptionOrConclusion(statement)) continue;
    if (only) return nullptr;
    only = statement;
  }
  return only;
}

// A formula that has been enclosed leaves its theory selected, on which nothing can be computed.
void SelectEnclosedFormula() {
  const Term theory = SelectedEntries().size() == 1 ? FirstSelectedTerm() : nullptr;
  const Term formula = Is(theory, Kind::CaseTheory) ? OnlyFormulaIn(theory) : nullptr;
  if (!formula) return;
  const ScopedHiliteOff pause;
  SelectOnly(formula);
}

// After Esc has ended the work on a line, what is computed with that is no more up to date than it.
bool IsMadeFromStale(Term result) {
  return Is(result, Kind::Conclusion) && std::ranges::any_of(AllSourcesOf(result), [](Term source) {
           return Is(source, Kind::Conclusion) && HasStatementBit(source, StatementBit::Stale) &&
                  !gCurrentNotebook->pendingRecompute.contains(source);
         });
}

// The names are resolved when the command runs, which makes f(2) of "f*2".
void RunAndMention(const std::function<void()>& run) {
  SelectEnclosedFormula();
  // What the last edit has changed may decide what the command does.
  if (!gNotebookCalls.isApplyModeArmed())
    while (StepRecompute()) {
    }
  UseSearch uses;
  for (const SelectionEntry& entry : SelectedEntries()) {
    const std::vector<Term> parts = CoveredChildren(entry);
    if (parts.empty()) uses.search(entry.term);
    for (const Term part : parts) uses.search(part);
  }
  const std::vector<Term> given = SelectedStatements();
  const NameQuestions questions(given);
  ShowDefaultStatusText();
  run();
  for (const Term name : uses.found) Mention(name);
  for (const Term name : uses.undeclared)
    if (!CanHaveValue(BaseName(name))) Mention(name);
  for (const Term name : uses.unmarked) ShowMessageOfName(name, Message::ArgumentWithoutMark);
  for (Term result : SelectedStatements()) {
    if (IsMadeFromStale(result)) {
      ShowStale(result);
      constexpr int kNotUpToDate = 923;
      return SetStatusText(oLoadResString(kNotUpToDate));
    }
    Term name = nullptr;
    FindOrigin(result, [&](Term step) {
      if (step != result && std::ranges::count(given, step) > 0) return true;
      name = NamePassedOverBy(step);
      return name != nullptr;
    });
    if (name)
      return ShowMessageOfName(name, Is(EnclosingStatement(name), Kind::Conclusion)
                                         ? Message::SolutionNotUsed
                                         : Message::OtherValueCounts);
    if (const Term moving = NameUsedByFormula(result))
      return ShowMessageOfName(moving, Message::FormulaCounts);
    if (const auto open = IsCalculated(result) ? FindOpenName(result) : std::nullopt)
      return ShowMessageOfName(open->name, open->why);
  }
}

}  // namespace

std::optional<OpenName> FindOpenName(Term statement) {
  if (!IsAssumptionOrConclusion(statement)) return std::nullopt;
  const ScopedSet context(gNameContextTheory, Parent(statement));
  const Term told = ToldIn(StatementBody(statement), statement);
  const bool tellsName = Is(told, Kind::Equal) && FindVarRecord(Child(told, 0));
  std::vector<Term> names;
  AddNamesIn(tellsName ? Child(told, 1) : told, names);
  const std::size_t written = names.size();
  std::optional<OpenName> found;
  for (std::size_t i = 0; i < names.size(); ++i) {
    const Meaning meaning = MeaningOf(names[i], statement);
    if (meaning.reason == Reason::SeveralSolutions)
      return OpenName{names[i], Message::SeveralSolutions};
    if (!found && i < written && meaning.reason == Reason::Typed &&
        TellsMeaning(meaning.line, true) &&
        formula::Contains(Child(StatementBody(meaning.line), 1), IsNameWithoutNumber))
      found = {names[i], Message::ValueIsFormula};
    AddNamesReadBy(meaning.definition(), names);
  }
  return found;
}

void RegisterComputations(std::vector<CommandAction> actions) {
  for (CommandAction& action : actions)
    action.run = [run = std::move(action.run)] { RunAndMention(run); };
  RegisterCommands(WorksOn::Statements, actions);
}
