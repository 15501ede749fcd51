// What a person waits for in the whole program, from the key to the repainted window.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <fstream>

#include "engine/terms/payload.h"
#include "engine/terms/term_text.h"
#include "notebook/files/files.h"
#include "notebook/notebook.h"
#include "portable/ui/dialogs/dialog_ids.h"
#include "tests/driver/program.h"
#include "tests/driver/temporary_folder.h"

namespace {

// A saved notebook of comments, assumptions and their conclusions.
class SavedNotebook {
 public:
  // Types one group of four statements by hand, then pastes it until the wanted length is reached:
  // for 20 statements, four pastes. The file is saved for programs started later.
  explicit SavedNotebook(int statements) {
    setenv("QT_QPA_PLATFORM", "offscreen", true);
    Program program;
    program.key("Enter");
    program.type("The two squares are alike, and so they are added.");
    program.menu(MenuCommand::NewAssumption);
    program.type("y=(x+1)/\\(x-17)");
    program.key("Return");
    program.type("x^2+2*x^2");
    program.select(4);
    program.menu(MenuCommand::Simplify);
    // The first call selects statement 2 alone; the others add 3 and 4 to the selection.
    for (const int number : {2, 3, 4}) program.select(number, {}, number > 2);
    program.menu(MenuCommand::Copy);
    for (int count = 4; count < statements; count += 4) {
      // Each paste goes in behind statement 1, so the groups stay whole and the same kind of
      // statement comes back at every fourth number.
      program.select(1);
      program.menu(MenuCommand::Paste);
    }
    SaveNotebookTo(*gCurrentNotebook, path);
  }

  // Declared before the path that is built from it, and kept as long as the file is needed.
  const TemporaryFolder folder;
  const std::string path = folder / "long.vdn";
};

// `act` starts from an assumption with a conclusion in the middle; `undo` is not timed.
void Measure(benchmark::State& state, void (*act)(Program&), void (*undo)(Program&)) {
  const SavedNotebook saved(state.range());
  Program program({saved.path});
  // A multiple of four, and so an assumption x^2+2*x^2 with its conclusion: 12 of 20 statements,
  // 1004 of 2000.
  const int middle = state.range() / 8 * 4 + 4;
  for (auto _ : state) {
    state.PauseTiming();
    // Selected anew in each round, because the act and its undoing leave the selection elsewhere.
    program.select(middle, {0, 1, 0});
    program.key("Right");
    state.ResumeTiming();
    act(program);
    state.PauseTiming();
    undo(program);
    // Finishes what the undoing set off, so that it does not fall into the next timed act.
    program.idle();
    state.ResumeTiming();
  }
  if (!program.takeMessages().empty()) state.SkipWithError("a message was shown");
}

void Undo(Program& program) { program.menu(MenuCommand::Undo); }

void Key(benchmark::State& state) {
  Measure(
      state, [](Program& program) { program.type("7"); }, Undo);
}

// Moves all later statements down.
void KeyThatGrowsTheLine(benchmark::State& state) {
  Measure(
      state, [](Program& program) { program.type("/"); }, Undo);
}

// Differs from Key in that the idle work, which makes the conclusion again, falls into the timed
// part.
void KeyAndRecompute(benchmark::State& state) {
  Measure(
      state, [](Program& program) { program.type("7"), program.idle(); }, Undo);
}

void Return(benchmark::State& state) {
  Measure(
      state, [](Program& program) { program.key("Return"); }, Undo);
}

void SelectAndSimplify(benchmark::State& state) {
  Measure(
      state, [](Program& program) { program.key("Ctrl+a"), program.key("Ctrl+2"); }, Undo);
}

// All results of one number, from the key in it until the window is up to date.
void RecomputeResultsOfOneNumber(benchmark::State& state) {
  setenv("QT_QPA_PLATFORM", "offscreen", true);
  const TemporaryFolder folder;
  const std::string path = folder / "results.vdn";
  std::ofstream file(path);
  file << "~v 300 200 \"\" \"\"\n~w 0 0 0 0 0 0 0 0\n~f\n~M\n~V (2 0) : x\n~A : x + 1\n";
  // Every conclusion refers to statement 2, the assumption x + 1, so one key there puts them all
  // out of date.
  for (int i = 0; i < state.range(); ++i) file << "~C1 <2> : x + 1\n%d\nb/_ !   }\n^ _\n";
  file << "~@\n";
  // Closed before the program starts, so that all of the text has reached the file.
  file.close();

  Program program({path});
  program.idle();
  program.select(2, {0, 1});
  // The caret now stands behind the 1, so that the 7 typed below makes 17.
  program.key("Right");
  for (auto _ : state) {
    program.type("7");
    program.idle();
    state.PauseTiming();
    // Looks at the last conclusion: with the declaration and the assumption before them, 50
    // conclusions end at number 52.
    if (TermText(StatementBody(ShownStatementAt(state.range() + 2))) != "x + 17")
      state.SkipWithError("not made again");
    // Brings back x + 1 and lets all conclusions follow, untimed, so that the next 7 has the same
    // work to do.
    program.key("Backspace");
    program.idle();
    state.ResumeTiming();
  }
  if (!program.takeMessages().empty()) state.SkipWithError("a message was shown");
}

// x_1 = x_0 + 1, x_2 = x_1 + 1 and so on, each typed and calculated before the next.
void ChainOfCalculatedLines(benchmark::State& state) {
  setenv("QT_QPA_PLATFORM", "offscreen", true);
  for (auto _ : state) {
    // Each round builds its chain from nothing, so the start of the program is part of the time.
    Program program;
    // Set before the first name is typed, since a new name brings up this dialog.
    program.driver.answerDialog(int(DialogId::DeclareName), platform::kOkButton);
    program.type("x_0=1");
    for (int i = 1; i <= state.range(); ++i) {
      program.key("Return");
      // For i = 3 this types x_3=x_2+1.
      program.type("x_" + std::to_string(i) + "=x_" + std::to_string(i - 1) + "+1");
      program.key("Ctrl+a");
      program.key("Ctrl+1");
    }
    program.idle();
    // From x_0 = 1 follows x_n = n + 1, so 100 lines end with "= 101". The last line is enough to
    // check, since its value rests on all the others.
    if (!NotebookLines().back().ends_with("= " + std::to_string(state.range() + 1)))
      state.SkipWithError("not calculated");
  }
}

void ShortAndLong(benchmark::internal::Benchmark* benchmark) {
  // The count is fixed because the library would choose it by the timed part alone, while
  // selecting and undoing between the acts take time as well.
  benchmark->Arg(20)->Arg(2000)->Iterations(100)->Unit(benchmark::kMillisecond);
}

void Open(benchmark::State& state) {
  const SavedNotebook saved(state.range());
  // The program is a temporary and ends at once, so closing is timed along with opening.
  for (auto _ : state) Program({saved.path});
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  // The peak of the whole process in megabytes, with the making of the saved notebook included.
  state.counters["peak MB"] = usage.ru_maxrss / 1024.0;
}

BENCHMARK(RecomputeResultsOfOneNumber)
    ->Arg(50)
    ->Arg(5000)
    ->Iterations(3)
    ->Unit(benchmark::kMillisecond);
// A single iteration, since one round already types and calculates the whole chain.
BENCHMARK(ChainOfCalculatedLines)->Arg(100)->Arg(300)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK(Open)->Arg(2000)->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(Key)->Apply(ShortAndLong);
BENCHMARK(KeyThatGrowsTheLine)->Apply(ShortAndLong);
BENCHMARK(KeyAndRecompute)->Apply(ShortAndLong);
BENCHMARK(Return)->Apply(ShortAndLong);
BENCHMARK(SelectAndSimplify)->Apply(ShortAndLong);

}  // namespace
