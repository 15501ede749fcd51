// Work whose cost could double, or worse, with each step: every one at a small and at a large size.
#include <benchmark/benchmark.h>

#include <string>

#include "engine/algebra/expand.h"
#include "engine/algebra/matrix_ops.h"
#include "engine/algebra/simplify.h"
#include "engine/calculus/derivative.h"
#include "engine/numeric/calculate.h"
#include "engine/terms/questions.h"
#include "tests/support/test_root.h"

namespace {

// Reads the input anew for each round, which takes next to no time.
void Measure(benchmark::State& state, Term (*step)(Term), const std::string& text) {
  gEngineHost.askBigExpand = [](Term, bool) { return BigExpandReply{BigExpandAnswer::Yes}; };
  for (auto _ : state) FreeTerm(step(ReadCaseTerm(text).release()));
}

// b_n = (b_(n-1) + 2/b_(n-1)) / 2
void CalculateChainOfNames(benchmark::State& state) {
  TestRoot root;
  root.let("=(_(b,0),3)");
  const auto name = [](int n) { return "_(b," + std::to_string(n) + ")"; };
  for (int n = 1; n <= state.range(); ++n)
    root.let("=(" + name(n) + ",/(+(" + name(n - 1) + ",/(2," + name(n - 1) + ")),2))");
  Measure(state, CalculateTerm, name(state.range()));
}
BENCHMARK(CalculateChainOfNames)->Arg(6)->Arg(24)->Unit(benchmark::kMillisecond);

std::string MatrixOfNames(int side) {
  std::string text = "m" + std::to_string(side) + "x" + std::to_string(side) + "(";
  for (int i = 0; i < side * side; ++i)
    text += (i ? ",_(a," : "_(a,") + std::to_string(10 * (i / side + 1) + i % side) + ")";
  return text + ")";
}
void MatrixOfSide(benchmark::State& state, Term (*step)(Term)) {
  const TestRoot root;
  Measure(state, step, MatrixOfNames(state.range()));
}
BENCHMARK_CAPTURE(MatrixOfSide, determinant, MatrixDeterminant)
    ->Arg(4)
    ->Arg(8)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(MatrixOfSide, inverse, MatrixInverse)
    ->Arg(4)
    ->Arg(7)
    ->Unit(benchmark::kMillisecond);

void DifferentiateQuotientTimes(benchmark::State& state) {
  const TestRoot root;
  const OwnedTerm d = ReadCaseTerm("p(x)");
  for (auto _ : state) {
    Term f = ReadCaseTerm("/(1,+(1,^(x,2)))").release();
    for (int i = 0; i < state.range(); ++i) f = SimplifyUntilStable(Differentiate(d, f));
    FreeTerm(f);
  }
}
BENCHMARK(DifferentiateQuotientTimes)->Arg(4)->Arg(10)->Unit(benchmark::kMillisecond);

void ExpandPower(benchmark::State& state, const std::string& sum) {
  const TestRoot root;
  Measure(state, ExpandTerm, "^(" + sum + "," + std::to_string(state.range()) + ")");
}
BENCHMARK_CAPTURE(ExpandPower, names, "+(x,y,z,1)")
    ->Arg(15)
    ->Arg(31)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ExpandPower, functions, "+(;(sin,x),;(cos,x),x,y)")
    ->Arg(8)
    ->Arg(16)
    ->Unit(benchmark::kMillisecond);

}  // namespace
