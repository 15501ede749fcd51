// What a person waits for in a notebook of a hundred graphs, each with a formula of its own, and
// while dragging one graph.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include "engine/names/declarations.h"
#include "engine/terms/options.h"
#include "engine/terms/term_text.h"
#include "graphs/graph_display.h"
#include "graphs/handling/gesture.h"
#include "graphs/making/graph_command.h"
#include "graphs/making/plot_terms.h"
#include "notebook/file_view.h"
#include "notebook/files/files.h"
#include "notebook/notebook.h"
#include "notebook/tree.h"
#include "portable/ui/dialogs/dialog.h"
#include "tests/driver/program.h"
#include "tests/driver/temporary_folder.h"

namespace {

constexpr int kGraphs = 100;

// Makes the notebook file that the benchmarks open. The object owns the folder with the file, so
// it has to outlive every program that reads it.
class SavedGraphs {
 public:
  SavedGraphs() {
    setenv("QT_QPA_PLATFORM", "offscreen", true);
    // Ends with the constructor, so that a benchmark can start a program of its own afterwards.
    const Program program;
    for (int i = 1; i <= kGraphs; ++i) {
      const Term theory = NewCaseTheoryNode();
      // A theory for each formula keeps the hundred different definitions of y apart.
      InsertStatementIntoContainer(theory, gCurrentNotebookRoot);
      const Term formula = NewAssumption(ParseTermText("y=sin(x)+" + std::to_string(i)).term);
      InsertStatementIntoContainer(formula, theory);
      // The graph command works on the selection, so the new formula has to be selected first.
      SelectOnly(formula);
      GraphSelectedExpressions(GraphMode::NewGraph, GraphType::Linear);
    }
    SaveNotebookTo(*gCurrentNotebook, path);
  }

  // Has to stay declared before the path, which is made from it: members are initialized in the
  // order of their declaration.
  const TemporaryFolder folder;
  const std::string path = folder / "graphs.vdn";
};

std::vector<Term> AllGraphs() {
  std::vector<Term> graphs;
  ForEachStatement(gCurrentNotebookRoot, [&](Term statement) {
    if (IsGraphTerm(statement)) graphs.push_back(statement);
  });
  return graphs;
}

// Until the graphs in the window are drawn.
void OpenHundredGraphs(benchmark::State& state) {
  const SavedGraphs saved;
  for (auto _ : state) {
    Program program({saved.path});
    program.idle();
    // Only graphs in the window get drawn, so a single picture is proof enough that painting took
    // place.
    if (std::ranges::none_of(AllGraphs(), HasGraphPicture)) state.SkipWithError("nothing is drawn");
  }
}
BENCHMARK(OpenHundredGraphs)->Unit(benchmark::kMillisecond);

// All graphs have been drawn before. The counters tell how many pictures a key takes away, and the
// most memory that the process has had.
void KeyAmongHundredGraphs(benchmark::State& state) {
  const SavedGraphs saved;
  Program program({saved.path});
  const std::vector<Term> graphs = AllGraphs();
  // Also draws the graphs outside the window, so that the count below starts with a picture for
  // every graph.
  for (const Term graph : graphs) RedrawGraph(graph);
  const Term edited = graphs[kGraphs / 2];
  // The graph command puts the graph right behind its formula, so the formula is the child before
  // it.
  const Term formula = StatementBody(Child(Parent(edited), IndexInParent(edited) - 1));
  // The last child of y=sin(x)+51 is its right side, and the last child of that is the number 51.
  SelectOnly(LastChild(LastChild(formula)));
  // Sets the caret behind the number: a 7 makes it 517, and Backspace turns it back into 51.
  program.key("Right");
  program.idle();
  for (auto _ : state) {
    const auto pictures = std::ranges::count_if(graphs, HasGraphPicture);
    program.type("7");
    // Has to be counted before the idle work, which draws graphs again and would hide the loss.
    // The counter keeps the value of the last round.
    state.counters["dropped"] = pictures - std::ranges::count_if(graphs, HasGraphPicture);
    program.idle();
    if (!HasGraphPicture(edited)) state.SkipWithError("the graph is not drawn again");
    // Taking the digit back and drawing the old graph again is not timed, but leaves each round
    // the same start.
    state.PauseTiming();
    program.key("Backspace");
    program.idle();
    state.ResumeTiming();
  }
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  // Linux gives the peak in kilobytes. It is the peak of the whole process, so benchmarks that ran
  // earlier count as well.
  state.counters["MB"] = usage.ru_maxrss / 1024.0;
  if (!program.takeMessages().empty()) state.SkipWithError("a message was shown");
}
BENCHMARK(KeyAmongHundredGraphs)->Unit(benchmark::kMillisecond);

// One move of the mouse, with its press and release, until the window shows the new picture.
void DragStep(benchmark::State& state, const char* formula, GraphType type) {
  constexpr int kVariablesDialog = 4144;
  setenv("QT_QPA_PLATFORM", "offscreen", true);
  Program program;
  program.type(formula);
  program.select(2);
  // Has to be set before the graph is made, or the question for the variables would find no
  // answer.
  if (type != GraphType::Linear) program.driver.answerDialog(kVariablesDialog, kOkButton);
  const Term graph = GraphSelectedExpressions(GraphMode::NewGraph, type);
  program.select(1);
  program.idle();
  const BoxRect frame = PlaceGraphFrame(graph);
  // A point well inside the frame, turned from the view's coordinates into the window's, which the
  // mouse uses.
  const platform::Point start = gCurrentFileView->toDevice(frame.left + 150, frame.top + 150);
  platform::Window& window = *gCurrentFileView->nativeWindow();
  int dx = 20;
  const auto step = [&] {
    // The sign changes with every step: first 20 to the left, then 20 to the right. So the graph
    // swings between two positions and does not drift away, however many rounds are run.
    program.driver.drag(window, {start, start + platform::Point{dx = -dx, 0}});
    program.driver.runUntilIdle();
  };
  // Once before the timing, so that work done only for the first drag is not counted.
  step();
  for (auto _ : state) step();
  // Two steps in a row must show different pixels; otherwise the loop has timed drags that moved
  // nothing.
  const platform::Bitmap before = window.pixels();
  step();
  if (window.pixels() == before) state.SkipWithError("the picture does not move");
}
BENCHMARK_CAPTURE(DragStep, scroll_curve, "y=x*sin(5*x)", GraphType::Linear)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DragStep, scroll_contours, "z=sin(x)*cos(y)", GraphType::Contour)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DragStep, rotate_surface, "z=sin(x)*cos(y)", GraphType::Illuminated)
    ->Unit(benchmark::kMillisecond);

}  // namespace
