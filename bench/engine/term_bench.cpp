/*
 * Times the basic work on terms: copying, comparing and freeing, writing to text and parsing back,
 * and matching against a pattern. The first two share a long sum of equal parts, built before the
 * timing; the match uses a small product.
 */
#include <benchmark/benchmark.h>

#include "engine/terms/build.h"
#include "engine/terms/match.h"
#include "engine/terms/term_text.h"
#include "tests/support/test_root.h"

namespace {

// 7,001 nodes.
OwnedTerm LongSum() {
  OwnedTerm sum(NewNaryTerm(Kind::Sum, 1000));
  // Fills the thousand places with a product of seven nodes each: the product, 3, the power, x, 2,
  // the minus and y. With the sum itself that makes 7,001.
  MapChildren(sum, [](Term) { return ReadCaseTerm("*(3,^(x,2),-(y))").release(); });
  return sum;
}

void CopyCompareAndFree(benchmark::State& state) {
  const TestRoot root;
  const OwnedTerm sum = LongSum();
  // The copy is a temporary, so it is freed at the end of this statement, within the timed round.
  // Equal terms make the comparison walk through all nodes.
  for (auto _ : state) benchmark::DoNotOptimize(TermsEqual(sum, OwnedTerm(CopyTerm(sum))));
}
BENCHMARK(CopyCompareAndFree)->Unit(benchmark::kMicrosecond);

void WriteAndParseText(benchmark::State& state) {
  const TestRoot root;
  const OwnedTerm sum = LongSum();
  for (auto _ : state) FreeTerm(ParseTermText(TermText(sum)).term);
}
BENCHMARK(WriteAndParseText)->Unit(benchmark::kMicrosecond);

void MatchInAnotherOrder(benchmark::State& state) {
  const TestRoot root;
  const OwnedTerm term = ReadCaseTerm("*(;(cos,*(x,2)),3,c,;(sin,*(2,x)))");
  const OwnedTerm pattern = ReadCaseTerm("*(`b,;(sin,*(`a,`x)),;(cos,*(`a,`x)))");
  // `a and `x must stand for the same things in both functions, though the cosine holds x and 2 in
  // the other order than the sine; `b is left with 3 and c.
  for (auto _ : state)
    if (!MatchPattern(term, pattern)) state.SkipWithError("no match");
}
BENCHMARK(MatchInAnotherOrder)->Unit(benchmark::kMicrosecond);

}  // namespace
