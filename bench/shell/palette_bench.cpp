// From the mouse on the palette to the repainted window.
#include <benchmark/benchmark.h>

#include "portable/ui/ports/pixmap.h"
#include "shell/palettes/cell_drawing.h"
#include "shell/palettes/layouts.h"
#include "tests/driver/program.h"

namespace {

// The release is outside, so that no command counts.
void Press(benchmark::State& state, platform::Point cell) {
  setenv("QT_QPA_PLATFORM", "offscreen", true);
  Program program;
  for (auto _ : state) program.palette(cell, {-1, -1});
}
BENCHMARK_CAPTURE(Press, Simplify, {30, 70})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Press, Operators, {365, 15})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Press, Functions, {492, 40})->Unit(benchmark::kMillisecond);

// What the palette adds to the start, and what a switch costs.
void DrawFullPalette(benchmark::State& state) {
  setenv("QT_QPA_PLATFORM", "offscreen", true);
  const Program program;
  const auto picture = TryNewScreenPixMap(GridBox(FullPaletteLayout()));
  for (auto _ : state) DrawPaletteGrid(*picture, FullPaletteLayout());
}
BENCHMARK(DrawFullPalette)->Unit(benchmark::kMillisecond);

}  // namespace
