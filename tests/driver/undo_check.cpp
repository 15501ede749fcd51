#include "tests/driver/undo_check.h"

#include <algorithm>
#include <stdexcept>
#include <vector>

#include "engine/names/names.h"
#include "engine/numeric/tables/table.h"
#include "engine/terms/derivation.h"
#include "engine/terms/payload.h"
#include "engine/terms/term_text.h"
#include "notebook/cascade/definitions.h"
#include "notebook/cascade/graph_definitions.h"
#include "notebook/comments.h"
#include "notebook/notebook_calls.h"
#include "notebook/selection.h"
#include "notebook/tree.h"
#include "notebook/undo.h"
#include "portable/runtime/streams.h"
#include "tests/driver/program.h"

namespace {

constexpr std::string_view kWorking = " (working)";

// While the formula of a graph's own curve is no equation, the curve and its plots wait for the
// next name, and keep whichever they had.
bool WaitsForName(Term plot) {
  return IsPlotStatement(plot) && std::ranges::any_of(BodyStatements(Parent(plot)), [](Term curve) {
           return IsOwnCurve(curve) && !NameToDefine(Sources(curve).front());
         });
}

std::string ContentOf(Term statement) {
  std::string content;
  if (WaitsForName(statement)) return "a plot";
  // What the steps give may have been out of date.
  if (Is(statement, Kind::Conclusion)) {
    for (const DerivationStep& step : DerivationSteps(statement))
      content += oFormat(" %d", int(step.code));
    return "C:" + content;
  }
  if (Is(statement, Kind::Table))
    for (const double cell : TableCells(statement)) content += oFormat(" %g", cell);
  if (!IsGraphTerm(statement)) return StatementText(statement) + content;
  for (const Term formula : FormulasOf(statement)) content += TermText(formula) + "; ";
  return content + oFormat("resolution %d", StateOfGraph(statement).resolution);
}

// One line for each, without the declarations, which may be made on the way and then stay, and the
// value with which an animation is busy.
std::vector<std::string> StatementsOf(Program& program, const Notebook& notebook) {
  program.idle();
  // As the next command will read them: log(sin) is a product.
  MarkDeclarationsChanged();
  oCatchError(ResolvePendingNames);
  program.idle();  // a graph follows the name of its own curve once that is made again
  std::vector<std::string> lines;
  ForEachStatement(notebook.root, [&](Term statement) {
    if (Is(statement, Kind::Declaration) || !Parent(statement)) return;
    if (Is(statement, Kind::Assumption) && HasStatementBit(statement, StatementBit::GraphGenerated))
      return;
    lines.push_back(std::to_string(Node(statement).level) + ' ' + ContentOf(statement) +
                    std::string(IsWorkingStatement(statement) ? kWorking : ""));
  });
  return lines;
}

// A computation may have found a definition by itself, which then goes on working.
bool IsRestored(const std::string& now, const std::string& then) {
  return now == then || now == then + std::string(kWorking);
}

void RequireRestored(const std::vector<std::string>& now, const std::vector<std::string>& then,
                     const std::string& what) {
  const auto [is, was] = std::ranges::mismatch(now, then, IsRestored);
  if (is == now.end() && was == then.end()) return;
  throw std::runtime_error(what + " leaves\n" + (is == now.end() ? "nothing" : *is) +
                           "\nin place of\n" + (was == then.end() ? "nothing" : *was));
}

std::vector<std::string> WithoutDots(std::vector<std::string> lines) {
  for (std::string& line : lines)
    if (line.ends_with(kWorking)) line.resize(line.size() - kWorking.size());
  return lines;
}

// A number that is being typed counts once its line is left, which may be by Undo.
void LeaveTypedLine() {
  const std::vector<SelectionEntry> selected = CopySelectionList();
  if (gCurrentNotebook) NoteHalfTyped(*gCurrentNotebook);
  for (const SelectionEntry& entry : selected) AddToSelection(entry.term, entry.code);
}

bool HasOtherUndo() { return gEditedComment || gNotebookCalls.isApplyModeArmed(); }

}  // namespace

void CheckUndoOf(Program& program, const std::function<void()>& command) {
  // What the first one declares may make factors of an earlier call, and Esc may end the first
  // look.
  for (int times = 0; times < 2; ++times) {
    program.menu(MenuCommand::Clarify);
    program.idle();
    LeaveTypedLine();
  }
  const Notebook* const notebook = gCurrentNotebook;
  // After Cancel in one of its questions, names are still open.
  if (!notebook || HasOtherUndo() || CanUndo() || gDeclarationsChanged) return command();
  const std::vector<std::string> before = StatementsOf(program, *notebook);
  command();
  if (gCurrentNotebook != notebook || HasOtherUndo()) return;
  const std::vector<std::string> after = StatementsOf(program, *notebook);
  const bool isReadWhole = !gDeclarationsChanged;
  // Nothing to take back: only the line was left, and so a number that was typed there may count.
  if (!CanUndo()) return RequireRestored(after, WithoutDots(before), "The command");
  program.menu(MenuCommand::Undo);
  RequireRestored(StatementsOf(program, *notebook), before, "Undo");
  if (CanUndo()) program.menu(MenuCommand::Undo);
  const std::vector<std::string> repeated = StatementsOf(program, *notebook);
  // The question that was cancelled then may have got its answer now.
  if (isReadWhole) RequireRestored(repeated, after, "A second Undo");
}
