/*
 * Times single calls of oPollUserBreak, with a barrier that keeps the compiler from merging them.
 */
#include <benchmark/benchmark.h>

#include "portable/runtime/poll.h"

static void PollInALoop(benchmark::State& state) {
  for (auto _ : state) {
    oPollUserBreak();
    benchmark::ClobberMemory();
  }
}
BENCHMARK(PollInALoop);
