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
  // No expansion stops at the question whether it may grow big: the answer is Yes for any term.
  gEngineHost.askBigExpand = [](Term, bool) { return BigExpandReply{BigExpandAnswer::Yes}; };
  // The step becomes the owner of the term that release() lets go, and its result is freed within
  // the timed round.
  for (auto _ : state) FreeTerm(step(ReadCaseTerm(text).release()));
}

// b_n = (b_(n-1) + 2/b_(n-1)) / 2
void CalculateChainOfNames(benchmark::State& state) {
  TestRoot root;
  root.let("=(_(b,0),3)");
  const auto name = [](int n) { return "_(b," + std::to_string(n) + ")"; };
  // Each definition names the one before it twice. Were every mention worked out anew, b_24 would
  // take 2^24, or about 17 million, visits to b_0, against 64 for b_6.
  for (int n = 1; n <= state.range(); ++n)
    root.let("=(" + name(n) + ",/(+(" + name(n - 1) + ",/(2," + name(n - 1) + ")),2))");
  Measure(state, CalculateTerm, name(state.range()));
}
BENCHMARK(CalculateChainOfNames)->Arg(6)->Arg(24)->Unit(benchmark::kMillisecond);

// Of names, the result has as many terms as there are orders of the rows.
template <class Element>
std::string SquareMatrix(int side, Element element) {
  // The first element goes in before the loop, so that commas stand only between elements. Later
  // ones are counted row by row: with side 4, i = 6 is row 1, column 2.
  std::string text = "m" + std::to_string(side) + "x" + std::to_string(side) + "(" + element(0, 0);
  for (int i = 1; i < side * side; ++i) text += "," + element(i / side, i % side);
  return text + ")";
}
// Gives each place a name of its own while columns stay below 100: row 2, column 3 is a_203.
std::string Name(int row, int column) { return "_(a," + std::to_string(100 * row + column) + ")"; }
// Yields 1 to 9, never zero, and the same matrix each time: row 1, column 2 gives 7 + 12 + 2 = 21,
// then 21 % 9 + 1 = 4.
std::string Digit(int row, int column) {
  return std::to_string(1 + (row * row * 7 + column * column * 3 + row * column) % 9);
}

void OfMatrix(benchmark::State& state, Term (*step)(Term), std::string (*element)(int, int)) {
  const TestRoot root;
  Measure(state, step, SquareMatrix(state.range(), element));
}
// A determinant of names has side! products: 24 for side 4, but 40,320 for side 8.
BENCHMARK_CAPTURE(OfMatrix, determinant_of_names, MatrixDeterminant, Name)
    ->Arg(4)
    ->Arg(8)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OfMatrix, determinant_of_numbers, MatrixDeterminant, Digit)
    ->Arg(5)
    ->Arg(10)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OfMatrix, inverse_of_numbers, MatrixInverse, Digit)
    ->Arg(5)
    ->Arg(9)
    ->Unit(benchmark::kMillisecond);

void DifferentiateQuotientTimes(benchmark::State& state) {
  const TestRoot root;
  const OwnedTerm d = ReadCaseTerm("p(x)");
  for (auto _ : state) {
    Term f = ReadCaseTerm("/(1,+(1,^(x,2)))").release();
    // Each derivative takes the place of the term it was made from, so only the last one is left
    // to free; d is lent and serves all rounds.
    for (int i = 0; i < state.range(); ++i) f = SimplifyUntilStable(Differentiate(d, f));
    FreeTerm(f);
  }
}
BENCHMARK(DifferentiateQuotientTimes)->Arg(4)->Arg(10)->Unit(benchmark::kMillisecond);

void ExpandPower(benchmark::State& state, const std::string& sum) {
  const TestRoot root;
  // A sum of four terms to the power n has C(n+3,3) monomials: 816 for n = 15 and 5,984 for n =
  // 31.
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
