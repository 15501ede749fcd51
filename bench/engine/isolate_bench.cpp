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
    const ScratchTheory scratch(ReadCaseTerm("=(+(*(a,^(;(sin,+(*(2,@x),1)),4)),3),y)"));
    IsolateRun(*AnalyseIsolateSelection(scratch.parts()), IsolateGoal::Isolate).run(theories);
  }
}
BENCHMARK(IsolateIntoNineCases)->Unit(benchmark::kMicrosecond);

void TaylorToOrderTen(benchmark::State& state) {
  const TestRoot root;
  const OwnedTerm x = ReadCaseTerm("x"), zero = ReadCaseTerm("0");
  for (auto _ : state)
    FreeTerm(TaylorExpand(ReadCaseTerm("*(;(exp,x),;(sin,x))").release(), {x, zero, 11}));
}
BENCHMARK(TaylorToOrderTen)->Unit(benchmark::kMillisecond);

}  // namespace
