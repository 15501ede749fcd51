// What a key costs until it shows in the window, in a short and in a long notebook.
#include <benchmark/benchmark.h>

#include <string>

#include "engine/terms/options.h"
#include "engine/terms/payload.h"
#include "notebook/file_view.h"
#include "notebook/format/text_format.h"
#include "notebook/notebook_calls.h"
#include "notebook/paste.h"
#include "portable/ui/application.h"
#include "view/executor.h"
#include "view/highlight.h"
#include "view/notebook_view.h"
#include "view/refresh.h"

namespace {

// Opens a notebook of so many statements, with the caret in the middle one.
class Document {
 public:
  // The library, the connections and the statement view have to be in place before the notebook is
  // installed. One ~V line and statements - 1 ~A lines give the number asked for.
  explicit Document(int statements) {
    oInitLibrary();
    ConnectNotebooksToEngine();
    ConnectNotebooksToDesktop();
    InstallStatementView();
    std::string text = "Quorvane ~v 300 200 \"\" \"\"\n~w 0 0 0 0 0 0 0 0\n~f\n~M\n~V (2 0) : x\n";
    for (int i = 1; i < statements; ++i)
      text += i == statements / 2 ? "~A : x + ab\n" : "~A : (x^2 + 3*x)/(x - 1) = Sqrt[x + 17]\n";
    InstallNotebook(ReadNotebook(text + "~@\n"), "");
    // The middle statement is x + ab, whose last child is ab. The empty range from 2 to 2 puts the
    // caret after its two letters.
    AddRangeToSelection(LastChild(Child(BodyStatements(gCurrentNotebookRoot)[statements / 2], 0)),
                        2, 2);
    ShowSelection();
    UpdateNotebookViews(gCurrentNotebook);
  }
  // Discards whatever notebook is current, so the one opened here must still be current.
  ~Document() { DiscardNotebook(gCurrentNotebook); }
};

// A pass is one command, not a pair: the first types the key, the second deletes it, and so on.
// The time is thus the mean of the two.
void KeyAndBackspace(benchmark::State& state, int key) {
  const Document document(state.range());
  bool back = true;
  for (auto _ : state) {
    ExecuteCommand((back = !back) ? Command::DeleteBack : key);
    UpdateNotebookViews(gCurrentNotebook);
  }
}
BENCHMARK_CAPTURE(KeyAndBackspace, letter, 'c')->Arg(20)->Arg(2000)->Unit(benchmark::kMicrosecond);
// Moves all later statements.
BENCHMARK_CAPTURE(KeyAndBackspace, fraction, '/')
    ->Arg(20)
    ->Arg(2000)
    ->Unit(benchmark::kMicrosecond);

// So many bytes of prose, which becomes a comment and shows in the window.
void PasteProse(benchmark::State& state) {
  const std::string_view sentence =
      "The area under the curve is found once more, by x² and “parts”.\n";
  std::string prose;
  while (std::ssize(prose) < state.range()) prose += sentence;
  // The call holds a reference to the local prose, so it is taken out again before the function
  // returns.
  gNotebookCalls.clipboardText = [&] { return prose; };
  for (auto _ : state) {
    // A fresh notebook for each pass, so that pastes do not pile up. Opening and discarding it is
    // timed too, which is why it is small.
    const Document document(2);
    PasteClipboard();
    UpdateNotebookViews(gCurrentNotebook);
  }
  gNotebookCalls.clipboardText = {};
  state.SetComplexityN(state.range());
}
// The sizes are the two ends and the powers of two between them: 50,000, 65,536, 131,072, 262,144
// and 400,000.
BENCHMARK(PasteProse)
    ->RangeMultiplier(2)
    ->Range(50'000, 400'000)
    ->Unit(benchmark::kMillisecond)
    ->Complexity(benchmark::oN);

void PointerMove(benchmark::State& state) {
  const Document document(state.range());
  // Worked out once, since nothing in the loop moves the term.
  const BoxRect box = ComputeTermScreenRect(FirstSelectedTerm());
  for (auto _ : state)
    benchmark::DoNotOptimize(gCurrentFileView->describePoint({box.left, box.top}));
}
BENCHMARK(PointerMove)->Arg(20)->Arg(2000)->Unit(benchmark::kMicrosecond);

void OpenAndShow(benchmark::State& state) {
  // The document lives for one pass, so discarding it counts as well.
  for (auto _ : state) Document document(state.range());
}
BENCHMARK(OpenAndShow)->Arg(2000)->Unit(benchmark::kMillisecond);

}  // namespace
