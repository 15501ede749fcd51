/*
 * Measures the table of integral rules: the time and memory that loading takes, lookups that find
 * no rule, and whole integrals simplified until nothing changes. Terms are parsed once before the
 * timed loop, and lookups only read them, whereas simplifying uses up a copy in each round.
 */
#include <benchmark/benchmark.h>
#include <malloc.h>

#include "engine/algebra/simplify.h"
#include "engine/calculus/integral_rules.h"
#include "tests/support/test_root.h"

namespace {

void LoadIntegralTable(benchmark::State& state) {
  {
    // Taken before and after while the rules are still held, so the difference is what the table
    // keeps on the heap. The block then frees it before the timing.
    const std::size_t before = mallinfo2().uordblks;
    const auto rules = LoadIntegralRuleTable();
    state.counters["MB"] = (mallinfo2().uordblks - before) / 1e6;
  }
  for (auto _ : state) benchmark::DoNotOptimize(LoadIntegralRuleTable());
}
BENCHMARK(LoadIntegralTable)->Unit(benchmark::kMillisecond);

void FailingLookup(benchmark::State& state, const char* text) {
  const TestRoot root;
  const OwnedTerm integral = ReadCaseTerm(text);
  // Only the failing search is of interest, so an answer from any rule spoils the run.
  for (auto _ : state)
    if (LookUpIntegralRule(integral)) state.SkipWithError("a rule has answered");
}
BENCHMARK_CAPTURE(FailingLookup, NoneFits, "j(*(/(^(x,2),+(^(x,7),x,1)),d,x))")
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(FailingLookup, AllPassedOver, "j(*(/(1,^(+(^(x,2),*(2,x),1),2)),d,x))")
    ->Unit(benchmark::kMicrosecond);

void SimplifyIntegral(benchmark::State& state, const char* text) {
  const TestRoot root;
  const OwnedTerm integral = ReadCaseTerm(text);
  for (auto _ : state) FreeTerm(SimplifyUntilStable(CopyTerm(integral)));
}
BENCHMARK_CAPTURE(SimplifyIntegral, ByReduction, "j(*(^(x,5),;(sin,*(2,x)),d,x))")
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(SimplifyIntegral, Improper, "j(*(/(1,+(^(x,4),1)),d,x),0,inf)")
    ->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(SimplifyIntegral, ManyJumps, "j(*(/(1,+(;(cos,x),2)),d,x),0,1000)")
    ->Unit(benchmark::kMicrosecond);

}  // namespace
