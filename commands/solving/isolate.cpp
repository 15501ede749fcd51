/*
 * Solves a relation for the selected part or moves the part to the other side, and replays such
 * steps. IsolateOrMoveOver checks the selection and lets Rearrange work on a copy, where an
 * IsolateRun may split the solution into cases, each with its own derivation step. The recorded
 * words are a path, the form, a second path unless the form is Single, the choices in pairs, and
 * one last word if the sides were exchanged; the replays depend on that order. When recorded
 * places no longer fit, they look for what the formula was solved for before the replay.
 */
#include "commands/solving/isolate.h"

#include <algorithm>

#include "commands/driver.h"
#include "engine/names/names.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/numbers.h"
#include "engine/terms/questions.h"
#include "engine/terms/sources.h"
#include "notebook/cascade/cascade.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "view/refresh.h"

namespace {

// After the pairs of the choices: the sides were exchanged at the end.
constexpr std::int32_t kEndsOnTheRight = 1;

// Lets a run put its statements into the notebook so that they can be undone. A statement that is
// detached and then inserted counts as one move, not as a move and an insertion.
class NotebookTheories : public TheoryServices {
 public:
  void insertStatement(Term container, int index, Term statement) override {
    PlaceStatement(statement, container, index, Node(statement).level);
    // The exchange also forgets the detached statement, so a later insertion is recorded as a new
    // one.
    if (statement != std::exchange(moving_, nullptr)) RecordUndoInsert(statement);
  }

  void detachStatement(Term statement) override {
    // Recorded while the statement is still in its old place.
    RecordUndoMove(statement);
    moving_ = LiftStatement(statement);
  }

 private:
  Term moving_ = nullptr;
};

void RecordSelection(Term statement, IsolateForm form, std::span<const SelectedPart> parts) {
  RecordSelectionPath(statement, parts.front().term, parts.front().code);
  AppendPathWord(static_cast<std::int32_t>(form));
  if (form == IsolateForm::Single) return;
  // The comparison serves as an index: a quadratic records its second part, while other forms
  // record their first part again.
  const SelectedPart second = parts[form == IsolateForm::Quadratic];
  RecordSelectionPath(statement, second.term, second.code);
}

void Rearrange(std::span<const SelectionEntry> entries, const IsolateRequest& request) {
  const std::vector<SelectedPart> parts = PartsOfEntries(entries);
  // IsolateOrMoveOver has analysed the selection before making the copy, so a value is expected
  // here.
  const IsolateSelection selection = AnalyseIsolateSelection(parts).value();
  const Term source = EnclosingStatement(selection.anchor.term);
  // Checked before the run, which may nest further cases around the source.
  RequireNestingRoom(Parent(source), source, kMostNestedSplits);
  RecordSelection(source, selection.form, parts);
  // Taken out of the recorder while the path still fits the unchanged formula; every case below
  // starts from this same beginning and adds its own choices.
  const PathWords paths = TakePathWords();

  NotebookTheories theories;
  IsolateRun run(selection, request.goal);
  const std::vector<IsolatedCase> cases = run.run(theories);
  if (run.isStuck()) oRaiseError(Message::CannotIsolateFurther);

  const DerivationCode code =
      request.goal == IsolateGoal::Isolate ? DerivationCode::Isolate : DerivationCode::MoveOver;
  // Put back before each step is attached, so that every case starts with the same answers.
  const std::int32_t answers = gDialogAnswers;
  for (const auto& [relation, choices] : cases) {
    LoadPathWords(paths);
    AppendPathWords(choices);
    // The exchange comes after the choices are written, because its mark must be the last word.
    if (request.toTheRight) {
      ExchangeRelationSides(relation);
      AppendPathWord(kEndsOnTheRight);
    }
    gDialogAnswers = answers;
    AttachDerivationStep(request.dragged ? Dragged(code) : code, EnclosingStatement(relation));
    TermChanged(relation);
    AddToSelection(relation);
  }
  // Comes after the loop, so the finished cases already have their steps and are selected.
  if (run.pendingError() != Message::None) ReportErrorAtTerm(run.pendingError(), nullptr);
}

bool Rearranges(const DerivationStep& step) {
  const DerivationCode code = Undragged(step.code);
  return code == DerivationCode::Isolate || code == DerivationCode::MoveOver;
}

// The theories next around a conclusion are those of its last rearrangement.
bool IsLastRearrangement(Term conclusion, StepWords words) {
  // A conclusion can carry several steps. An earlier rearrangement must leave the conditions
  // alone, so the words are compared with those of the last one, by content.
  const auto steps = DerivationSteps(conclusion);
  const auto last = std::find_if(steps.rbegin(), steps.rend(), Rearranges);
  return last != steps.rend() && std::ranges::equal(last->words, words);
}

bool ComparesWithZero(Term statement) {
  if (!Is(statement, Kind::Assumption)) return false;
  const Term body = StatementBody(statement);
  return IsRelationTerm(body) && IsZeroTerm(Child(body, 1));
}

// The first such assumption before the case's conclusion, or before the inner theory that holds it.
Term ConditionAbove(Term holder) {
  for (Term statement : BodyStatements(Parent(holder))) {
    if (statement == holder) break;
    if (ComparesWithZero(statement)) return statement;
  }
  return nullptr;
}

// The conditions that came into being with the conclusion's case, the innermost first. A theory
// without one has a null.
std::vector<Term> ConditionsOfCase(Term conclusion) {
  // The climb ends at the first case theory that also holds the source, since that one existed
  // before the split. A conclusion two case theories below the source's level gives two entries.
  const Term source = SourceStatementAt(conclusion, 0);
  std::vector<Term> conditions;
  for (Term holder = conclusion;
       Is(Parent(holder), Kind::CaseTheory) && !Encloses(Parent(holder), source);
       holder = Parent(holder))
    conditions.push_back(ConditionAbove(holder));
  return conditions;
}

// A case that now needs no condition must not stand under that of before, nor without one if it
// needs one.
void RewriteConditions(Term conclusion, std::vector<OwnedTerm> conditions) {
  // The run's conditions are turned round to match the old ones, which begin with the innermost.
  // If the counts differ, only the inner ones that both lists have are compared.
  std::ranges::reverse(conditions);
  const std::vector<Term> old = ConditionsOfCase(conclusion);
  const std::size_t count = std::min(old.size(), conditions.size());
  // All pairs are checked before the first is rewritten, so a case that is gone leaves every
  // condition as it was.
  for (std::size_t i = 0; i < count; ++i)
    if (bool(old[i]) != bool(conditions[i])) oRaiseError(Message::CaseGone);
  for (std::size_t i = 0; i < count; ++i)
    if (old[i]) RewriteInReplay(old[i], std::move(conditions[i]));
}

bool FollowsPickedFactor(Term conclusion) {
  return PicksFactor(conclusion) || PicksFactor(SourceStatementAt(conclusion, 0));
}

bool EndsOnTheRight(StepWords words) {
  // Choices come in pairs, so only an odd count can end with the mark: {2, 1} ends with a choice,
  // {2, 1, 1} with the mark. The words must begin after the form and the paths.
  return words.size() % 2 == 1 && words.back() == kEndsOnTheRight;
}

// x + r = 0 -> x = -r, wherever the factor has its x now. False when it is no step of that kind.
bool SolvePickedFactor(Term equation, Term selected) {
  const Term left = Child(equation, 0);
  // The equation is already solved, which counts as done.
  if (IsVariableTerm(left)) return true;
  const Term before = gFormulaBeforeReplay;
  const Term name = Is(before, Kind::Equal) ? Child(before, 0) : nullptr;
  // If the recorded place still holds the name, the answer is false and the ordinary replay does
  // the work.
  if (!IsVariableTerm(name) || (selected && TermsEqual(selected, name))) return false;
  const Term x = OnlyPlaceOf(name, left);
  // Without a place for the name nothing is replayed, and the null turns into false.
  if (x) IsolateRun({IsolateForm::Single, {x}}, IsolateGoal::Isolate).replay({});
  return x;
}

// The words after the path. What the conclusion was solved for is still that when values or edits
// have made the terms change places.
StepWords FindIsolatedPart(Term conclusion, StepWords words, SelectionEntry& found) {
  // Looks ahead on a copy, because FindRecordedName needs the words from the path onwards.
  StepWords rest = words;
  SkipRecordedSelection(rest);
  const bool isSingle = !rest.empty() && rest.front() == std::int32_t(IsolateForm::Single);
  const Term before = gFormulaBeforeReplay;
  // The answer serves as a child index: the solved name stood on the left, or on the right if the
  // sides were exchanged. The subspan skips the form.
  const Term name =
      isSingle && IsRelationTerm(before) ? Child(before, EndsOnTheRight(rest.subspan(1))) : nullptr;
  return FindRecordedName(conclusion, words, name, found);
}

// Where 5 x was moved over, and y has stayed, y stays when 10 comes to stand behind it.
StepWords FindMovedPart(Term conclusion, StepWords words, SelectionEntry& found) {
  words = FindRecordedSelection(conclusion, words, found);
  const Term sum = Parent(found.term), relation = Parent(sum), before = gFormulaBeforeReplay;
  // Recorded on 5 x + y = 3, the path leads to child 0. In y + 10 = 3 that is y, which equals the
  // side left over before, so the other child, 10, is taken instead.
  if (Is(sum, Kind::Sum) && ChildCount(sum) == 2 && IsRelationTerm(relation) &&
      IsRelationTerm(before) && TermsEqual(found.term, Child(before, IndexInParent(sum))))
    found = {Child(sum, 1 - IndexInParent(found.term))};
  return words;
}

// All x of 2 x + 5 = 6 - x, also when the second has become 3 x. The words are those after them.
std::vector<SelectionEntry> FindAllPlaces(Term conclusion, StepWords& words) {
  StepWords rest = words;
  SkipRecordedSelection(rest);
  const Term before = gFormulaBeforeReplay;
  // Only a step recorded with two places has its name looked for everywhere.
  if (TakeWord(rest) != std::int32_t(IsolateForm::Quadratic) || !IsRelationTerm(before)) return {};
  SkipRecordedSelection(rest);
  const Term name = Child(before, EndsOnTheRight(rest));
  std::vector<SelectionEntry> places;
  WalkTermTree(StatementBody(conclusion), [&](Term part) {
    if (IsVariableTerm(name) && TermsEqual(part, name)) places.push_back({part});
  });
  // With fewer than two places the caller's words stay where they were; they advance only on
  // success.
  if (places.size() < 2) return {};
  words = rest;
  return places;
}

std::optional<IsolateSelection> FindRearrangedParts(Term conclusion, StepWords& words,
                                                    IsolateGoal goal) {
  std::vector<SelectionEntry> entries(1);
  // Isolating follows the name that was solved for; moving over follows the term that stayed
  // behind.
  words = goal == IsolateGoal::Isolate ? FindIsolatedPart(conclusion, words, entries.front())
                                       : FindMovedPart(conclusion, words, entries.front());
  const auto form = static_cast<IsolateForm>(TakeWord(words));
  // The second path is read only for the forms that have one, and what is left in words are the
  // choices.
  if (form == IsolateForm::Quadratic || form == IsolateForm::Absolute)
    words = FindRecordedSelection(conclusion, words, entries.emplace_back());
  return AnalyseIsolateSelection(PartsOfEntries(entries));
}

void ReapplyIsolateOrMoveOver(Term conclusion, const StepWords recorded, IsolateGoal goal) {
  StepWords words = recorded;
  std::optional<IsolateSelection> selection;
  // The error is kept instead of ending the replay, so that the search by name gets its turn.
  const Message error =
      oCatchError([&] { selection = FindRearrangedParts(conclusion, words, goal); });
  if (!selection) {
    // The first attempt may have moved on in the words, so the second starts from the beginning.
    words = recorded;
    selection = AnalyseIsolateSelection(PartsOfEntries(FindAllPlaces(conclusion, words)));
  }
  // The first attempt's error says more than the general message, which is used only if there was
  // none.
  if (!selection) oRaiseError(error == Message::None ? Message::SelectionGone : error);
  IsolateRun run(*selection, goal);
  const Term relation = run.replay(words);
  if (run.isStuck()) RaiseErrorAtTerm(Message::CannotIsolateFurther, relation);
  // Must follow the replay, just as the sides were exchanged after the run when the step was
  // recorded.
  if (EndsOnTheRight(words)) ExchangeRelationSides(relation);
  if (IsLastRearrangement(conclusion, recorded))
    RewriteConditions(conclusion, run.takeFollowedConditions());
}

}  // namespace

std::optional<IsolateSelection> SelectionToIsolate() {
  const auto selection = AnalyseIsolateSelection(PartsOfEntries(SelectedEntries()));
  return selection && FindRelationAbove(selection->anchor.term) ? selection : std::nullopt;
}

void IsolateOrMoveOver(const IsolateRequest& request) {
  const CommandScope scope;
  const std::optional<IsolateSelection> selection = SelectionToIsolate();
  if (!selection ||
      (request.goal == IsolateGoal::MoveOver && selection->form != IsolateForm::Single))
    return;
  std::vector<SelectionEntry> entries = CopySelectionList();
  // A quadratic needs both places; for other forms only the first entry goes to the copy.
  entries.resize(selection->form == IsolateForm::Quadratic ? 2 : 1);
  ComputeOnCopies(entries, {}, [&](auto copied) { Rearrange(copied, request); });
}

void DoIsolateSelectionCommand() {
  DoIsolateCommand();
  const std::span<const SelectionEntry> entries = SelectedEntries();
  // Several places left in a relation without a form to solve them are an error; a single entry or
  // a selection outside a relation ends without a message.
  if (entries.size() > 1 && FindRelationAbove(entries.front().term) && !SelectionToIsolate())
    oRaiseError(Message::CannotIsolateFurther);
}

void ReapplyIsolate(Term conclusion, StepWords words) {
  if (FollowsPickedFactor(conclusion)) {
    SelectionEntry entry;
    // The recorded place may be gone after another factor was picked. That is no failure yet,
    // since SolvePickedFactor can look for the name instead and accepts a null here.
    oCatchError([&] { FindRecordedSelection(conclusion, words, entry); });
    if (SolvePickedFactor(StatementBody(conclusion), entry.term)) return;
  }
  ReapplyIsolateOrMoveOver(conclusion, words, IsolateGoal::Isolate);
}

void ReapplyMoveOver(Term conclusion, StepWords words) {
  ReapplyIsolateOrMoveOver(conclusion, words, IsolateGoal::MoveOver);
}
