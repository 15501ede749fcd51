// What it takes to sample and draw a graph, and to turn one; gnuplot draws the same surface.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <string>

#include "engine/names/declarations.h"
#include "engine/terms/term_text.h"
#include "graphs/export/graph_export.h"
#include "graphs/graph_drawing.h"
#include "graphs/making/graph_command.h"
#include "graphs/making/plot_terms.h"
#include "notebook/notebook.h"
#include "notebook/tree.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/ports/pixmap.h"
#include "tests/driver/program.h"
#include "view/layout/metrics.h"

namespace {

// Anew drops the samples before each drawing, so the formula is evaluated again; Kept times the
// drawing alone.
enum class Samples { Anew, Kept };

// The argument is the graph's resolution.
void Draw(benchmark::State& state, const char* formula, GraphType type, Samples samples) {
  constexpr int kVariablesDialog = 4144;
  Program program;
  const Term statement = NewAssumption(ParseTermText(formula).term);
  InsertStatementIntoContainer(statement, gCurrentNotebookRoot);
  SelectOnly(statement);
  // The answer has to be ready before the graph command, which asks for the variables of a graph
  // that is not Linear.
  if (type != GraphType::Linear) program.driver.answerDialog(kVariablesDialog, kOkButton);
  const Term graph = GraphSelectedExpressions(GraphMode::NewGraph, type);
  // A reference to the graph's own field, so that counting it up changes the graph. The samples
  // are resized after every single step; a graph already at the wanted resolution is left alone.
  for (auto& resolution = StateOfGraph(graph).resolution; resolution < state.range();) {
    ++resolution;
    ResizePlotSamples(graph, 1);
  }

  oPixMap picture({0, 0, 606, 358}, gDisplayMetrics.physScale, PixelKind::Screen);
  // Drawing goes to the picture while this scope lives, so it has to outlast the loop.
  const DrawScope scope(picture);
  // The first drawing is not timed. It also makes the samples that Kept relies on.
  DrawGraphForExport(graph);
  for (auto _ : state) {
    if (samples == Samples::Anew) InvalidatePlotSamples(graph);
    DrawGraphForExport(graph);
  }
}

// Ten pictures in one run, so that the program's start hardly counts; the time is for one.
void GnuplotSurface(benchmark::State& state) {
  constexpr int kPictures = 10;
  // Points are one more than intervals: 5 gives 33 a side, and 8 gives 257.
  const std::string side = std::to_string((1 << state.range()) + 1);
  const std::string command =
      "gnuplot -e \"set terminal pngcairo size 358,358; set output '/dev/null'; set samples " +
      side + "; set isosamples " + side +
      "; set pm3d depthorder lighting border lw 0.5; do for [i=1:" + std::to_string(kPictures) +
      "] { splot [-3:3][-3:3] sin(x)*cos(y) with pm3d }\"";
  // Each pass counts as ten iterations, which turns the time of one gnuplot process into the time
  // for one picture.
  while (state.KeepRunningBatch(kPictures))
    if (std::system(command.c_str()) != 0) return state.SkipWithError("gnuplot did not run");
}

void AtDefault(benchmark::internal::Benchmark* run) {
  // Real time, because gnuplot works in a process of its own, whose processor time would not show
  // in this one.
  run->Arg(5)->Unit(benchmark::kMillisecond)->UseRealTime();
}

using enum GraphType;
constexpr char kWaves[] = "z=sin(x)*cos(y)";
BENCHMARK_CAPTURE(Draw, curve, "y=x*sin(5*x)", Linear, Samples::Anew)->Apply(AtDefault);
// Near x = 0 the curve swings faster than any sampling can follow.
BENCHMARK_CAPTURE(Draw, wild_curve, "y=sin(1/x)", Linear, Samples::Anew)->Apply(AtDefault);
BENCHMARK_CAPTURE(Draw, contours, kWaves, Contour, Samples::Anew)->Apply(AtDefault);
BENCHMARK_CAPTURE(Draw, field, "A=[-y,x]", Field, Samples::Anew)->Apply(AtDefault);
// Runs at resolution 5, from AtDefault, and again at 8.
BENCHMARK_CAPTURE(Draw, surface, kWaves, Illuminated, Samples::Anew)->Apply(AtDefault)->Arg(8);
// As in a step of rotating.
BENCHMARK_CAPTURE(Draw, surface_again, kWaves, Illuminated, Samples::Kept)
    ->Apply(AtDefault)
    ->Arg(8);
BENCHMARK(GnuplotSurface)->Apply(AtDefault)->Arg(8);

}  // namespace
