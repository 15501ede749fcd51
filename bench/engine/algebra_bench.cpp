// The yardstick for the expansions: echo 'time(expand((x+y+z+1)^16));' | ginsh
#include <benchmark/benchmark.h>

#include <random>

#include "engine/algebra/expand.h"
#include "engine/algebra/factor.h"
#include "engine/algebra/simplify.h"
#include "engine/terms/host.h"
#include "engine/terms/questions.h"
#include "tests/support/test_root.h"

namespace {

// Times the step, with the freeing of its result but without the copying of its input.
void Measure(benchmark::State& state, Term (*step)(Term), const std::string& text) {
  const TestRoot root;
  // Answers Yes to the question about a big expansion, so that the step runs on to its full
  // result.
  gEngineHost.askBigExpand = [](Term, bool) { return BigExpandReply{BigExpandAnswer::Yes}; };
  const OwnedTerm input = ReadCaseTerm(text);
  for (auto _ : state) {
    state.PauseTiming();
    // The step takes its argument over: only its result is freed below. So each round gets a copy,
    // while the input stays whole for the next.
    Term copy = CopyTerm(input);
    state.ResumeTiming();
    FreeTerm(step(copy));
  }
}

// Sixteen factors of four summands give C(19,3) = 969 different monomials.
void ExpandPowerOfSum(benchmark::State& state) { Measure(state, ExpandTerm, "^(+(x,y,z,1),16)"); }
BENCHMARK(ExpandPowerOfSum)->Unit(benchmark::kMillisecond);

void ExpandProductOfPowers(benchmark::State& state) {
  // With x alone, like powers merge: the degree is 6 + 5 + 2*3 = 17, so at most 18 terms remain of
  // all the products.
  Measure(state, ExpandTerm, "*(^(+(x,1),6),^(+(x,-(2)),5),^(+(^(x,2),3),3))");
}
BENCHMARK(ExpandProductOfPowers)->Unit(benchmark::kMillisecond);

// Monomials, functions, quotients and numbers, whose exponents are below the second argument.
void SimplifyMixedSum(benchmark::State& state) {
  // Each # becomes a random number from 1 to the second argument; the other characters are taken
  // as they stand.
  constexpr std::string_view kShapes[] = {"*(#,^(x,#),^(y,#))", "-(*(^(z,#),#,a))", "/(#,#)",
                                          "*(#,;(sin,*(#,x)))", "/(^(y,#),+(x,#))", "*(c,#,x)"};
  // The fixed seed makes the same sum in each run, so that times can be compared.
  std::mt19937 random(1);
  // Starts with a term of its own, so every later one can put its comma first: 2000 rounds make
  // 2001 terms.
  std::string text = "+(x";
  for (int i = 0; i < state.range(0); ++i) {
    text += ',';
    for (char c : kShapes[random() % std::size(kShapes)])
      text += c == '#' ? std::to_string(1 + random() % state.range(1)) : std::string(1, c);
  }
  Measure(state, SimplifyForCommand, text + ")");
}
BENCHMARK(SimplifyMixedSum)
    ->ArgsProduct({{2000, 20000}, {20, 10000}})
    ->Unit(benchmark::kMillisecond);

void SimplifyNested(benchmark::State& state, const std::string& before, const std::string& after) {
  std::string text = "x";
  // Grows from the inside outwards: two rounds with "+(1,*(x," and "))" make
  // +(1,*(x,+(1,*(x,x)))).
  for (int i = 0; i < state.range(0); ++i) text = before + text + after;
  Measure(state, SimplifyForCommand, text);
}
void Depths(benchmark::internal::Benchmark* b) {
  b->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);
}
BENCHMARK_CAPTURE(SimplifyNested, polynomial, "+(1,*(x,", "))")->Apply(Depths);
BENCHMARK_CAPTURE(SimplifyNested, fraction, "/(2,+(x,", "))")->Apply(Depths);
BENCHMARK_CAPTURE(SimplifyNested, root, "%(+(x,", "))")->Apply(Depths);
BENCHMARK_CAPTURE(SimplifyNested, function, ";(sin,", ")")->Apply(Depths);
BENCHMARK_CAPTURE(SimplifyNested, power, "^(+(x,", "),2)")->Apply(Depths);
BENCHMARK_CAPTURE(SimplifyNested, brackets, "((+(y,", "))")->Apply(Depths);

// Over the rationals x^60 - 1 has twelve irreducible factors, one for each divisor of 60.
void FactorSixtyRoots(benchmark::State& state) { Measure(state, FactorTerm, "+(^(x,60),-(1))"); }
BENCHMARK(FactorSixtyRoots)->Unit(benchmark::kMillisecond);

}  // namespace
