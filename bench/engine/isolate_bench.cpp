/*
 * Times two kinds of solving steps: isolating a selected part of an equation, and Taylor expansion
 * about zero. Both set up a test root first and parse their input within the timed rounds.
 */
#include <benchmark/benchmark.h>

#include "engine/steps/isolate_core.h"
#include "engine/steps/taylor.h"
#include "engine/terms/options.h"
#include "tests/support/scratch_theory.h"
#include "tests/support/test_root.h"

namespace {

void IsolateIntoNineCases(benchmark::State& state) {
  const TestRoot root;
  gAutoCasing = true;
  TheoryServices theories;
  for (auto _ : state) {
    // Built anew in each round, so that no run starts from the statements that the one before it
    // left.
    const ScratchTheory scratch(ReadCaseTerm("=(+(*(a,^(;(sin,+(*(2,@x),1)),4)),3),y)"));
    IsolateRun(*AnalyseIsolateSelection(scratch.parts()), IsolateGoal::Isolate).run(theories);
  }
}
BENCHMARK(IsolateIntoNineCases)->Unit(benchmark::kMicrosecond);

void TaylorToOrderTwenty(benchmark::State& state, const char* function) {
  const TestRoot root;
  const OwnedTerm x = ReadCaseTerm("x"), zero = ReadCaseTerm("0");
  // The expansion takes over the function parsed for it; x and zero are only lent and stay valid
  // for all rounds.
  for (auto _ : state) FreeTerm(TaylorExpand(ReadCaseTerm(function).release(), {x, zero, 21}));
}
BENCHMARK_CAPTURE(TaylorToOrderTwenty, product, "*(;(exp,x),;(sin,x))")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(TaylorToOrderTwenty, root, "/(x,%(+(1,^(x,2))))")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(TaylorToOrderTwenty, logarithm, ";(ln,;(cos,x))")->Unit(benchmark::kMillisecond);

}  // namespace
