#include "view/direct_commands.h"

#include <algorithm>

#include "engine/names/declarations.h"
#include "engine/names/names.h"
#include "engine/terms/build.h"
#include "engine/terms/match.h"
#include "engine/terms/owned.h"
#include "notebook/cascade/cascade.h"
#include "notebook/comments.h"
#include "notebook/declaring.h"
#include "notebook/files/files.h"
#include "notebook/files/starters.h"
#include "notebook/notebook.h"
#include "notebook/notebook_calls.h"
#include "notebook/paste.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "portable/runtime/error.h"
#include "view/executor.h"
#include "view/outline.h"
#include "view/print.h"
#include "view/refresh.h"
#include "view/typing/operators.h"

namespace {

struct Direct {
  int code;
  void (*run)();
};

template <class Row, std::size_t kCount>
const Row* FindRow(const Row (&table)[kCount], int code) {
  const Row* row = std::ranges::find(table, code, &Row::code);
  return row != std::end(table) ? row : nullptr;
}

// ---- New statements

void InsertBlank(Term statement) {
  AddToSelection(EntryOfInserted(InsertNewStatement(statement)).term);
  ShowSelection();
}

void InsertComment() {
  gNotebookCalls.endApplyMode();
  BeginCommentEdit(InsertNewStatement(NewCommentFromText("")));
  InvalidateTermDisplay(gEditedComment);
  ShowSelection();
}

void InsertRule() {
  ClearSelection();
  InsertBlank(NewRuleStatement(NewPlaceholderTerm(), NewPlaceholderTerm(), RuleChoice::Transform));
}

const SelectionEntry& RequireSelection() {
  if (SelectedEntries().empty()) oRaiseError(Message::NothingSelected);
  return SelectedEntries().front();
}

template <Predefined kFunction>
void CalculateFunctionOfSelection() {
  SelectionEntry entry = RequireSelection();
  if (IsAssumptionOrConclusion(entry.term)) entry = {StatementBody(entry.term)};
  if (IsStatementTerm(entry.term)) oRaiseError(Message::CannotComputeHere);
  const Term part = CopySelectedPart(entry, false);
  if (!part) oRaiseError(Message::OnlyCaretSelected);
  const UndoStep step;
  AddToSelection(InsertNewStatement(NewAssumption(MakePredefinedCall(kFunction, part))));
  gViewCalls.runComputeCommand(Command::ArgumentOf(Command::Calculate));
}

void InsertNewtonSeed() {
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

void ToggleLocks() {
  RequireUnlockedNotebook();
  for (const Term statement : SelectedStatements()) {
    SetFlag(statement, TermFlag::Locked, !HasFlag(statement, TermFlag::Locked));
    InvalidateTermDisplay(statement);
    SetNotebookDirty();
  }
}

// A comment that is being edited is left for these, and is then the selection.
constexpr Direct kStatementCommands[] = {
    {Command::NewAssumption, [] { InsertBlank(NewAssumption(NewPlaceholderTerm())); }},
    {Command::NewComment, InsertComment},
    {Command::NewIndependence, [] { InsertBlank(NewIndependenceStatement(NewPlaceholderTerm())); }},
    {Command::NewDeclaration,
     [] { InsertBlank(NewDeclarationStatement(NewPlaceholderTerm(), NameClass::Variable)); }},
    {Command::NewRule, InsertRule},
    {Command::IndentLeft, [] { IndentSelection(-1); }},
    {Command::IndentRight, [] { IndentSelection(1); }},
    {Command::Clarify, RedrawNotebook},
    {Command::CaseTheory, InsertCaseTheory},
    {Command::GetInfo, [] { gViewCalls.getInfo(); }},
    {Command::Expose, [] { SetSelectionCollapsed(false); }},
    {Command::Collapse, [] { SetSelectionCollapsed(true); }},
    {Command::MakeWorking, [] { SetSelectionWorking(true); }},
    {Command::LockProposition, ToggleLocks},
    {Command::GenerateTable, [] { gViewCalls.generateTable(); }},
    {Command::RecomputeNow, QueueStaleConclusionsNow},
    {Command::Round, CalculateFunctionOfSelection<Predefined::Round>},
    {Command::RoundUp, CalculateFunctionOfSelection<Predefined::Ceiling>},
    {Command::RoundDown, CalculateFunctionOfSelection<Predefined::Floor>},
    {Command::RealPart, CalculateFunctionOfSelection<Predefined::Re>},
    {Command::ImaginaryPart, CalculateFunctionOfSelection<Predefined::Im>},
    {Command::Conjugate, CalculateFunctionOfSelection<Predefined::Conjugate>},
    {Command::NewtonSeed, InsertNewtonSeed},
};

// ---- Graphs

struct GraphCommand {
  int code;
  GraphMode mode;
  GraphType type = GraphType::None;
};

constexpr GraphCommand kGraphCommands[] = {
    {Command::GraphCurve, GraphMode::NewGraph, GraphType::Linear},
    {Command::GraphSurface, GraphMode::NewGraph, GraphType::Illuminated},
    {Command::GraphScatter, GraphMode::NewGraph, GraphType::Scatter},
    {Command::GraphContour, GraphMode::NewGraph, GraphType::Contour},
    {Command::GraphSpherical, GraphMode::NewGraph, GraphType::Spherical},
    {Command::GraphCylindrical, GraphMode::NewGraph, GraphType::Cylindrical},
    {Command::GraphParametric, GraphMode::NewGraph, GraphType::Parametric},
    {Command::GraphSpaceCurve, GraphMode::NewGraph, GraphType::ParametricThreeD},
    {Command::GraphImplicit, GraphMode::NewGraph, GraphType::Implicit},
    {Command::GraphVectorField, GraphMode::NewGraph, GraphType::Field},
    {Command::GraphPolar, GraphMode::NewGraph, GraphType::Polar},
    {Command::GraphScatter3D, GraphMode::NewGraph, GraphType::ScatThreeD},
    {Command::GraphVectorField3D, GraphMode::NewGraph, GraphType::FieldThreeD},
    {Command::GraphScatterPolar, GraphMode::NewGraph, GraphType::ScatPolar},
    {Command::AddCurve, GraphMode::AddLine},
    {Command::AddSurface, GraphMode::AddSurface},
    {Command::AddContour, GraphMode::AddContour},
    {Command::AddImplicit, GraphMode::AddImplicit},
    {Command::AddScatter, GraphMode::AddScatter},
    {Command::AddVectorField, GraphMode::AddField},
    {Command::AddAxes, GraphMode::AddAxes},
    {Command::AddGrid, GraphMode::AddGrids},
    {Command::AddTitle, GraphMode::AddTag},
};

void RedrawGraphs() {
  std::vector<Term> graphs = SelectedStatements();
  std::erase_if(graphs, [](Term statement) { return !IsGraphTerm(statement); });
  for (const Term graph : graphs) gNotebookCalls.updateGraph(graph, true);
  if (graphs.empty()) gViewCalls.refreshAllGraphs();
}

// ---- Editing and files

// Whether the clipboard took anything.
bool CopyAsText(bool cut) {
  return gEditedComment ? gViewCalls.copyCommentSelection(cut) : CopySelectionAsNotebookText();
}

constexpr Direct kNotebookCommands[] = {
    {Command::Undo, UndoLastChange},
    {Command::Copy, [] { CopyAsText(false); }},
    {Command::CopyAsPicture, [] { gViewCalls.copySelectionAsPicture(); }},
    {Command::CopyAsExpressionCode, [] { gViewCalls.copySelectionAsExpressionCode(); }},
    {Command::Paste, PasteClipboard},
    {Command::ToggleRulers, ToggleShowRulers},
    {Command::ToggleAutoSimplify, [] { TogglePreference(&NotebookPrefs::autoSimplify); }},
    {Command::ToggleAutoCasing, [] { TogglePreference(&NotebookPrefs::autoCasing); }},
    {Command::StartAnimating, [] { gViewCalls.startAnimating(); }},
    {Command::StopAnimating, [] { gViewCalls.stopAnimating(); }},
    {Command::RedrawNow, RedrawGraphs},
    {Command::CloseNotebook, [] { gViewCalls.closeActiveDocument(); }},
    {Command::Save, [] { SaveNotebook(); }},
    {Command::SaveAs, [] { SaveNotebookAs(); }},
    {Command::SaveAsPlugIn, [] { SaveNotebookAsPlugIn(); }},
    {Command::Revert, RevertNotebook},
    {Command::Print, PrintNotebook},
};

constexpr Direct kProgramCommands[] = {
    {Command::NewNotebook, [] { OpenNewNotebook(); }},
    {Command::OpenNotebook, AskAndOpenNotebook},
    {Command::Exit, [] { gViewCalls.requestQuit(); }},
    {Command::StarterLibrary, StartFromStarter},
};

}  // namespace

bool RunProgramCommand(int code) {
  const Direct* row = FindRow(kProgramCommands, code);
  if (row) row->run();
  return row != nullptr;
}

bool RunNotebookCommand(int code) {
  // Cut goes on to delete what it has copied, and nothing else.
  if (code == Command::Cut) return !CopyAsText(true);
  if (const Direct* row = FindRow(kNotebookCommands, code)) {
    row->run();
    return true;
  }
  const Direct* statementCommand = FindRow(kStatementCommands, code);
  const GraphCommand* graphCommand = FindRow(kGraphCommands, code);
  if (!statementCommand && !graphCommand && Command::FamilyOf(code) != Command::Compute)
    return false;

  EndCommentEdit();
  if (code == Command::IntegrateByPartsAlias) code = Command::IntegrateByParts;
  if (statementCommand)
    statementCommand->run();
  else if (graphCommand)
    gViewCalls.graphSelectedExpressions(graphCommand->mode, graphCommand->type);
  else
    gViewCalls.runComputeCommand(Command::ArgumentOf(code));
  return true;
}
