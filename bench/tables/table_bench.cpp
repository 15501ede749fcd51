// A table of a million values: making it, and working beside it.
#include <benchmark/benchmark.h>

#include "boxes/command_codes.h"
#include "engine/numeric/tables/table.h"
#include "notebook/notebook.h"
#include "portable/ui/dialogs/dialog.h"
#include "tests/driver/program.h"
#include "view/refresh.h"

namespace {

void Tabulate(Program& program) {
  constexpr int kPointsField = 4725;
  program.type("sin(3x)*e^(-x/4)");
  program.select(2);
  program.driver.answerDialog(int(DialogId::NewTable), kOkButton, {{kPointsField, "1000000"}});
  program.code(Command::GenerateTable);
}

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
  TableBits(ShownStatementAt(3)) |= TableBit::Expanded;
  RelayoutTerm(ShownStatementAt(3));
  program.select(2, {0});
  for (auto _ : state) {
    program.type("7");
    program.key("Backspace");
    RefreshNotebookViews(gCurrentNotebook);
  }
}

BENCHMARK(MakeMillion)->Unit(benchmark::kMillisecond);
BENCHMARK(KeyBesideMillion)->Unit(benchmark::kMillisecond);

}  // namespace
