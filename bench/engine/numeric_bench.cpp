// The evaluator against compiled code, and the time of an integral and of a limit.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cmath>

#include "engine/numeric/evaluator.h"
#include "engine/numeric/name_values.h"
#include "tests/support/test_root.h"

// The C library's own entry, under the counting one below. Sanitizers bring their own allocator.
#ifndef __SANITIZE_ADDRESS__
extern "C" void* __libc_malloc(size_t size);
extern "C" void* __libc_calloc(size_t count, size_t size);
#endif

namespace {

constexpr int kPoints = 1'000'000;
// Counts calls, not bytes, and never goes down, so users take the difference of two readings. With
// the address sanitizer nothing raises it, and it stays 0.
size_t gAllocations = 0;

template <class Function>
double SecondsForAllPoints(Function f) {
  const auto start = std::chrono::steady_clock::now();
  // The points run from 0 to 9.99999. DoNotOptimize keeps the compiler from dropping a result that
  // nobody reads.
  for (int i = 0; i < kPoints; ++i) benchmark::DoNotOptimize(f(i * 1e-5));
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void MillionEvaluations(benchmark::State& state) {
  const TestRoot root;
  const OwnedTerm name = ReadCaseTerm("x");
  const OwnedTerm formula = ReadCaseTerm("+(*(;(sin,x),^(x,2)),*(3,;(cos,*(2,x))),-(/(1,+(x,7))))");
  // Binds x to a plain number for as long as the scope lives; set() then changes the number
  // between evaluations without touching the formula.
  NameValueScope variable(name);
  // Infinity lets the first round win. The smallest of all rounds is kept, as the one least
  // disturbed by other work on the machine.
  double compiled = gPosInfinity;
  double evaluated = gPosInfinity;
  size_t allocations = 0;
  for (auto _ : state) {
    // The reading spans both loops, but the compiled arithmetic allocates nothing, so the
    // difference belongs to the evaluator.
    const size_t before = gAllocations;
    compiled = std::min(compiled, SecondsForAllPoints([](double x) {
                          return std::sin(x) * x * x + 3 * std::cos(2 * x) - 1 / (x + 7);
                        }));
    // Must compute the same function as the lambda above, or the ratio means nothing. Its divisor
    // x + 7 is never zero on these points.
    evaluated = std::min(evaluated, SecondsForAllPoints([&](double x) {
                           variable.set(x);
                           return EvaluateToReal(formula);
                         }));
    allocations += gAllocations - before;
  }
  // For a million points, milliseconds in all are also nanoseconds for one: 50 here means 50 ns
  // per value.
  state.counters["compiled_ms"] = 1e3 * compiled;
  state.counters["evaluated_ms"] = 1e3 * evaluated;
  state.counters["ratio"] = evaluated / compiled;
  // The sum over all ten rounds, not the count for one.
  state.counters["allocations"] = allocations;
}
BENCHMARK(MillionEvaluations)->Unit(benchmark::kMillisecond)->Iterations(10);

void NumericValue(benchmark::State& state, const char* text) {
  const TestRoot root;
  const OwnedTerm term = ReadCaseTerm(text);
  const size_t before = gAllocations;
  for (auto _ : state) benchmark::DoNotOptimize(EvaluateToReal(term));
  // Whole-number division: 25 allocations in 10 rounds show as 2, and fewer than one per round as
  // 0.
  state.counters["allocations"] = (gAllocations - before) / state.iterations();
}
// The shift by 3 leaves the value at the square root of pi, about 1.772, but moves the peak away
// from zero.
BENCHMARK_CAPTURE(NumericValue, ShiftedBellOverAllReals,
                  "j(*(^(e,-(^(+(x,-(3)),2))),d,x),-(inf),inf)")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(NumericValue, SmoothIntegral, "j(*(^(e,^(x,2)),d,x),0,1)")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(NumericValue, WavyIntegral, "j(*(;(sin,^(x,2)),d,x),0,9)")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(NumericValue, DoubleIntegral, "j(*(j(*(^(e,-(*(x,y))),d,x),0,1),d,y),0,1)")
    ->Unit(benchmark::kMillisecond);
// An eighth of the unit ball, pi/6 or about 0.524; the inner upper limit depends on y, so it
// changes with each outer point.
BENCHMARK_CAPTURE(NumericValue, VolumeOfSphere,
                  "j(*(j(*(%(+(1,-(*(x,x)),-(*(y,y)))),d,x),0,%(+(1,-(*(y,y))))),d,y),0,1)")
    ->Unit(benchmark::kMillisecond);
// The limit is e.
BENCHMARK_CAPTURE(NumericValue, CompoundInterestLimit, "l(x,inf,^(+(1,/(1,x)),x))")
    ->Unit(benchmark::kMillisecond);

}  // namespace

#ifndef __SANITIZE_ADDRESS__
// Counts first, then hands on to the C library's allocator, so its own free still fits the block.
// Nothing here may allocate, or the call would come back to itself without end.
extern "C" void* malloc(size_t size) noexcept { return ++gAllocations, __libc_malloc(size); }
extern "C" void* calloc(size_t count, size_t size) noexcept {
  return ++gAllocations, __libc_calloc(count, size);
}
#endif
