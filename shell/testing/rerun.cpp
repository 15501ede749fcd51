/*
 * Replays the commands that a notebook's comments name and compares each result with the one
 * stored there. NotebookTest walks the statements in order; comments set its current command or
 * graph, and each assumption is then run with them. For a run it selects the terms, carries out
 * the command, finds the statement that was not there before and compares it with the stored one.
 * A match leaves one of the two in the notebook, while a failure raises an error and ends the
 * whole run.
 */
#include "shell/testing/rerun.h"

#include <algorithm>
#include <map>
#include <string>

#include "boxes/document.h"
#include "commands/solving/apply_mode.h"
#include "engine/names/names.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/options.h"
#include "graphs/making/graph_command.h"
#include "notebook/cascade/cascade.h"
#include "notebook/comments.h"
#include "notebook/notebook.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "view/executor.h"
#include "view/refresh.h"

namespace {

// Clear of the subscripts in the notebook, and the same in every run.
constexpr int kFirstSubscript = 100;

// Looked up with the exact text after the '#', so case matters. Some names differ from their
// codes, such as "Taylor" and "MoveOver" beside TaylorSeries and MoveOver.
const std::map<std::string, DerivationCode> kCommandsByName = {
    {"Simplify", DerivationCode::Simplify},
    {"Calculate", DerivationCode::Calculate},
    {"Expand", DerivationCode::Expand},
    {"Collect", DerivationCode::Collect},
    {"Factor", DerivationCode::Factor},
    {"FactorNice", DerivationCode::FactorNice},
    {"Isolate", DerivationCode::Isolate},
    {"Apply", DerivationCode::Apply},
    {"Transform", DerivationCode::Transform},
    {"UnCalculate", DerivationCode::UnCalculate},
    {"MiniExpand", DerivationCode::MiniExpand},
    {"Substitute", DerivationCode::Substitute},
    {"Taylor", DerivationCode::TaylorSeries},
    {"IntegrateByParts", DerivationCode::IntegrateByParts},
    {"IntegrateByUSub", DerivationCode::IntegrateBySubstitution},
    {"Commute", DerivationCode::Commute},
    {"MoveOver", DerivationCode::MoveOver},
};

const std::map<std::string, GraphType> kGraphsByName = {
    {"Linear", GraphType::Linear},
    {"Semilog", GraphType::Semilog},
    {"SemilogX", GraphType::SemilogX},
    {"LogLog", GraphType::LogLog},
    {"Polar", GraphType::Polar},
    {"Complex", GraphType::Complex},
    {"Density", GraphType::Density},
    {"Contour", GraphType::Contour},
    {"ZeroContour", GraphType::ZeroContour},
    {"Color", GraphType::Color},
    {"Illuminated", GraphType::Illuminated},
    {"Spherical", GraphType::Spherical},
    {"Cylindrical", GraphType::Cylindrical},
    {"Scatter", GraphType::Scatter},
    {"ScatSemilog", GraphType::ScatSemilog},
    {"ScatSemilogX", GraphType::ScatSemilogX},
    {"ScatLogLog", GraphType::ScatLogLog},
    {"ScatPolar", GraphType::ScatPolar},
    {"ScatThreeD", GraphType::ScatThreeD},
    {"Parametric", GraphType::Parametric},
    {"ParametricThreeD", GraphType::ParametricThreeD},
    {"Implicit", GraphType::Implicit},
    {"Field", GraphType::Field},
    {"FieldThreeD", GraphType::FieldThreeD},
    {"NoviceGraph", GraphType::NoviceGraph},
};

const std::map<std::string, GraphMode> kPlotsByName = {
    {"AddLine", GraphMode::AddLine},         {"AddSurface", GraphMode::AddSurface},
    {"AddContour", GraphMode::AddContour},   {"AddScatter", GraphMode::AddScatter},
    {"AddAxes", GraphMode::AddAxes},         {"AddGrids", GraphMode::AddGrids},
    {"AddField", GraphMode::AddField},       {"AddTag", GraphMode::AddTag},
    {"AddImplicit", GraphMode::AddImplicit},
};

void RunCommandByName(const std::string& name) {
  // Tested first, so that an unknown name raises the program's own error and not the map's
  // exception.
  if (!kCommandsByName.contains(name)) oRaiseError(Message::UnknownCommand);
  RunCommandCode(Command::Compute + static_cast<int>(kCommandsByName.at(name)));
  EndApplyMode();
}

void RunGraphByName(const std::string& name) {
  // These names make a new graph; those of the other map add a plot to the graph that is selected.
  if (kGraphsByName.contains(name))
    GraphSelectedExpressions(GraphMode::NewGraph, kGraphsByName.at(name));
  else if (kPlotsByName.contains(name))
    GraphSelectedExpressions(kPlotsByName.at(name));
  else
    oRaiseError(Message::UnknownGraph);
}

// Shows what was selected for the failed command, then raises. The term is where the error points,
// and may be null.
[[noreturn]] void Fail(Term shown) {
  ShowSelection();
  RaiseErrorAtTerm(Message::TestFailed, shown);
}

// Searches depth first and answers the first term equal to the wanted one. A selected term is
// passed over with all its parts, so in x + x = 4 two hidden statements x select first the left x
// and then the right one.
Term FindUnselected(Term term, Term wanted) {
  if (std::ranges::count(SelectedEntries(), term, &SelectionEntry::term)) return nullptr;
  if (TermsEqualNumerically(term, wanted)) return term;
  for (const Term child : Children(term))
    if (const Term found = FindUnselected(child, wanted)) return found;
  return nullptr;
}

void SelectForCommand(Term assumption, std::span<const Term> hidden) {
  for (const Term statement : hidden) {
    // Other hidden statements, such as comments, select nothing.
    if (!IsAssumptionOrConclusion(statement)) continue;
    const Term part = FindUnselected(StatementBody(assumption), StatementBody(statement));
    // A hidden formula that does not occur in the assumption is itself selected, as a second
    // operand of the command.
    AddToSelection(part ? part : StatementBody(statement));
  }
}

// A plot is added to a copy of the graph, which is then the new result.
void SelectForGraph(std::span<const Term> group) {
  const Term assumption = group.front();
  for (const Term statement : group) {
    if (IsGraphTerm(statement)) {
      const Term copy = CopyTerm(statement);
      // Placed after the whole group but at the assumption's level, so the copy is not hidden
      // among the statements under it.
      PlaceStatement(copy, Parent(assumption), IndexInParent(group.back()) + 1,
                     Node(assumption).level);
      AddToSelection(copy);
    } else if (IsAssumptionOrConclusion(statement) || Is(statement, Kind::Table)) {
      AddToSelection(Child(statement, 0));
    } else {
      Fail(assumption);
    }
  }
}

// A copy, because commands insert and delete statements while the earlier list is still needed.
std::vector<Term> StatementsOf(Term theory) {
  return {BodyStatements(theory).begin(), BodyStatements(theory).end()};
}

// Commands also declare names.
Term FindNewResult(Term theory, const std::vector<Term>& before) {
  for (const Term statement : BodyStatements(theory))
    if (!Is(statement, Kind::Declaration) && !std::ranges::count(before, statement))
      return statement;
  return nullptr;
}

Term ComparedPart(Term statement) {
  return IsAssumptionOrConclusion(statement) ? StatementBody(statement) : statement;
}

class NotebookTest {
 public:
  void testTheory(Term theory) {
    // The count is read at each turn, since the tests add and delete statements.
    for (int index = FirstBodyStatementIndex(theory); index < ChildCount(theory);) {
      oPollUserBreak();
      const Term statement = Child(theory, index);
      if (Is(statement, Kind::Assumption)) {
        index = testAssumptionGroup(statement);
        continue;
      }
      if (Is(statement, Kind::Comment)) readDirective(statement);
      // A nested theory shares the current command and graph, and directives inside it stay in
      // force after it.
      if (Is(statement, Kind::CaseTheory)) testTheory(statement);
      index = IndexInParent(statement);
      // Statements hidden under a collapsed one are skipped as a group.
      index = HasFlag(statement, TermFlag::Collapsed) ? OutlineGroupEnd(theory, index)
                                                      : NextVisibleIndex(theory, index);
    }
  }

 private:
  void readDirective(Term comment) {
    const std::vector<std::string> runs = TextRuns(*CommentRecordOf(comment)->text);
    // A directive may have its sign in a run of its own, as "#" and "Expand", which are joined
    // below. More runs, or a longer first one, make an ordinary comment.
    if (runs.empty() || runs.size() > 2 || (runs.size() == 2 && runs.front().size() != 1)) return;
    const std::string text = runs.size() == 1 ? runs.front() : runs.front() + runs.back();
    // A lone "#" empties the command, as a lone "@" does the graph.
    if (text.starts_with('#')) command_ = text.substr(1);
    if (text.starts_with('@')) graph_ = text.substr(1);
    // Looks only for the sign that would change the setting, so a second "(" in a row does
    // nothing.
    if (text.starts_with(gCurrentPrefs->autoSimplify ? '(' : ')'))
      TogglePreference(&NotebookPrefs::autoSimplify);
  }

  // Returns the index at which to go on.
  int testAssumptionGroup(Term assumption) {
    const Term theory = Parent(assumption);
    // The group runs from the assumption up to, but not including, the next visible statement,
    // which is the stored result. Without one there is nothing to compare with.
    const int first = IndexInParent(assumption), end = NextVisibleIndex(theory, first);
    if (end == ChildCount(theory)) Fail(assumption);
    if (command_.empty() && graph_.empty()) return OutlineGroupEnd(theory, first);

    const Term stored = Child(theory, end);
    const std::vector<Term> before = StatementsOf(theory);
    // The list leaves out the children before the body, so child indices are shifted: with the
    // body starting at 2, children 5 and 6 are elements 3 and 4.
    const auto group =
        std::span(before).subspan(first - FirstBodyStatementIndex(theory), end - first);
    ClearSelection();
    if (group.size() == 1)
      AddToSelection(StatementBody(assumption));
    else if (!graph_.empty())
      SelectForGraph(group);
    else
      SelectForCommand(assumption, group.subspan(1));
    // A graph takes precedence, so a command is run only while no graph is set.
    if (!graph_.empty())
      RunGraphByName(graph_);
    else
      RunCommandByName(command_);

    const Term fresh = FindNewResult(theory, before);
    if (!fresh) Fail(assumption);
    // Raised before anything is deleted, so that both results stay to be looked at.
    if (!TermsEqualNumerically(ComparedPart(fresh), ComparedPart(stored))) Fail(nullptr);
    // Comes before the deletion, so that nothing selected is deleted with its statement.
    ClearSelection();
    // Of the twins, the stored one stays only where others follow from it.
    const bool keepsStored = !DependentsOf(stored).empty();
    DeleteStatement(keepsStored ? fresh : stored);
    ResetUndoList();
    // Goes on behind both the assumption's group and the kept result, whichever ends later.
    return std::max(OutlineGroupEnd(theory, IndexInParent(assumption)),
                    IndexInParent(keepsStored ? stored : fresh) + 1);
  }

  std::string command_;
  std::string graph_;
};

}  // namespace

void RunNotebookTest() {
  ClearSelection();
  ResolvePendingNames();
  // Set before the first command, so that the names it makes do not depend on earlier work.
  gEngineOptions->subscriptCounter = kFirstSubscript;
  NotebookTest().testTheory(gCurrentNotebookRoot);
  InvalidateNotebookViews(gCurrentNotebook);
}
