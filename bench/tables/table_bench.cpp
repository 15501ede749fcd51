// A table of a million values: making it, and working beside it.
#include <benchmark/benchmark.h>

#include "boxes/command_codes.h"
#include "engine/names/declarations.h"
#include "engine/numeric/tables/table.h"
#include "engine/terms/term_text.h"
#include "graphs/making/plot_terms.h"
#include "notebook/notebook.h"
#include "notebook/tree.h"
#include "portable/ui/dialogs/dialog.h"
#include "tests/driver/program.h"
#include "view/refresh.h"

namespace {

// Works on whatever is selected. The dialog's answer is handed over first, because the command
// that follows is what asks for it.
void TabulateSelection(Program& program, int64_t rows) {
  constexpr int kPointsField = 4725;
  program.driver.answerDialog(int(DialogId::NewTable), kOkButton,
                              {{kPointsField, std::to_string(rows)}});
  program.code(Command::GenerateTable);
}

// The typed formula becomes statement 2 and its table statement 3, the places that the callers
// look at.
void Tabulate(Program& program) {
  program.type("sin(3x)*e^(-x/4)");
  program.select(2);
  TabulateSelection(program, 1'000'000);
}

// The program is built and torn down inside the timed loop, so both count along with the typing
// and the table.
void MakeMillion(benchmark::State& state) {
  setenv("QT_QPA_PLATFORM", "offscreen", true);
  for (auto _ : state) {
    Program program;
    Tabulate(program);
    if (TableOf(ShownStatementAt(3)).count != 1000000) state.SkipWithError("no table");
  }
}

// A key in the formula above the open table, and a repaint of the whole window.
void KeyBesideMillion(benchmark::State& state) {
  setenv("QT_QPA_PLATFORM", "offscreen", true);
  Program program;
  Tabulate(program);
  // The bit is set directly and not through a command, so the statement must be laid out again
  // before the repaint.
  TableBits(ShownStatementAt(3)) |= TableBit::Expanded;
  RelayoutTerm(ShownStatementAt(3));
  // Puts the selection back into the formula, so that the keys land there.
  program.select(2, {0});
  for (auto _ : state) {
    // The key is taken back in the same pass, so the formula does not grow with the number of
    // passes.
    program.type("7");
    program.key("Backspace");
    RefreshNotebookViews(gCurrentNotebook);
  }
}

// An integral that has a name is computed once, not in every row.
void TabulateWithNamedIntegral(benchmark::State& state) {
  setenv("QT_QPA_PLATFORM", "offscreen", true);
  for (auto _ : state) {
    Program program;
    const auto assume = [](const char* text) {
      const Term statement = NewAssumption(ParseTermText(text).term);
      InsertStatementIntoContainer(statement, gCurrentNotebookRoot);
      return statement;
    };
    assume("a = Integral[sin(50*t^2)*d*t, 0, 3]");
    // The last child of the body y = a*sin(x) is its right side, and only that is tabulated.
    SelectOnly(LastChild(StatementBody(assume("y = a*sin(x)"))));
    TabulateSelection(program, state.range());
    // The table is found through the selection, which the command must have left on the new
    // statement.
    const auto cells = TableCells(StatementOfSelection(SelectedEntries().front()));
    if (!(cells[1] != 0)) state.SkipWithError("no table");
  }
}

BENCHMARK(TabulateWithNamedIntegral)->Arg(100)->Arg(10'000)->Unit(benchmark::kMillisecond);
BENCHMARK(MakeMillion)->Unit(benchmark::kMillisecond);
BENCHMARK(KeyBesideMillion)->Unit(benchmark::kMillisecond);

}  // namespace
