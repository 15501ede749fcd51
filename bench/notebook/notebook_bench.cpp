// What a notebook costs as it grows: half of its statements are conclusions of the other half.
#include <benchmark/benchmark.h>

#include "engine/names/names.h"
#include "engine/terms/build.h"
#include "notebook/cascade/cascade.h"
#include "notebook/format/record_text.h"
#include "notebook/format/text_format.h"
#include "notebook/notebook_calls.h"
#include "notebook/undo.h"

namespace {

// Writes the notebook as the text of its file: a declaration of x, then pairs of an assumption and
// its conclusion, then a declaration of y.
std::string FileOf(int statements) {
  std::string text = "~v 300 200 \"\" \"\"\n~w 0 0 0 0 0 0 0 0\n~f\n~M\n~V (2 0) : x\n";
  for (int i = 0; i < statements; i += 2) {
    text += oFormat("~A : y = x^2 + %d*x + 1\n", i);
    // The conclusion names its source by number. The declaration of x is statement 1, so the
    // assumption for i = 0 is 2, and for i = 2 it is 4. The doubled percent sign leaves %d in the
    // file.
    text += oFormat("~C1 <%d> : y = x^2 + %d*x + 1\n%%d\nb/_ !   }\n^ _\n", i + 2, i);
  }
  return text + "~V (2 0) : y\n~@\n";
}

// The engine has to be connected before the text is read. The caller has to discard the notebook.
Notebook* Open(const std::string& text) {
  ConnectNotebooksToEngine();
  return InstallNotebook(ReadNotebook(text), "");
}

// All that a key asks of the notebook, in a statement that has a conclusion.
void Key(benchmark::State& state) {
  Notebook* notebook = Open(FileOf(int(state.range(0))));
  // The list counts from 0 and begins with the declaration of x, so assumptions have odd places.
  // For 20 this is place 19, the last assumption.
  const Term statement = BodyStatements(notebook->root)[state.range(0) - 1];
  // The last child of the right side: the 1 that ends y = x^2 + 18*x + 1.
  const Term number = LastChild(LastChild(StatementBody(statement)));
  for (auto _ : state) {
    CopySelectionList();
    // Has to come before the change, since undo needs the old number.
    StartUndoForReplace(number);
    // Changes the number within its node, so the same term serves all rounds.
    ++IntegerValue(number);
    NoteStatementEdited(number);
    AddToSelection(number, kCaretAfter);
    ShowSelection();
  }
  DiscardNotebook(notebook);
}
BENCHMARK(Key)->Arg(20)->Arg(2000);

// The idle work that follows such a key.
void FollowingRecompute(benchmark::State& state) {
  Notebook* notebook = Open(FileOf(int(state.range(0))));
  const Term statement = BodyStatements(notebook->root)[state.range(0) - 1];
  for (auto _ : state) {
    // A new value each time, so that the conclusion is out of date and the step has work to do.
    ++IntegerValue(LastChild(LastChild(StatementBody(statement))));
    NoteStatementEdited(statement);
    StepRecompute();
  }
  DiscardNotebook(notebook);
}
BENCHMARK(FollowingRecompute)->Arg(20)->Arg(2000)->Unit(benchmark::kMillisecond);

void OpenAndClose(benchmark::State& state) {
  const std::string text = FileOf(2000);
  // Reading, installing and discarding are timed together; no notebook is left for the next round.
  for (auto _ : state) DiscardNotebook(Open(text));
}
BENCHMARK(OpenAndClose)->Unit(benchmark::kMillisecond);

void Write(benchmark::State& state) {
  Notebook* notebook = Open(FileOf(2000));
  for (auto _ : state) {
    // A fresh stream for each round, or the text would grow from one round to the next.
    StringStream out;
    WriteNotebookText(out, nullptr, *notebook, "");
    benchmark::DoNotOptimize(out.text);
  }
  DiscardNotebook(notebook);
}
BENCHMARK(Write)->Unit(benchmark::kMillisecond);

}  // namespace
