/*
 * Times the filling of a hundred thousand small four-sided polygons on one bitmap, at pixel ratios
 * 1 and 2.
 */
#include <benchmark/benchmark.h>

#include "platform/drawing/bitmap.h"
#include "platform/drawing/canvas.h"

namespace {

using namespace platform;

// The argument is the screen's pixel ratio.
void HundredThousandPolygons(benchmark::State& state) {
  Bitmap bitmap({1000, 700}, Bitmap::Kind::Screen, int(state.range(0)));
  for (auto _ : state) {
    for (int i = 0; i < 100'000; ++i) {
      // Spreads the shapes but keeps them inside: corners reach at most 989 + 9 = 998 of 1000 and
      // 689 + 9 = 698 of 700.
      const Point p{i * 7 % 990, i * 13 % 690};
      bitmap.canvas().fillPolygon({{p, p + Point{8, 2}, p + Point{9, 9}, p + Point{1, 7}}},
                                  {MakeRgb(i, 80, 160)});
    }
  }
}
BENCHMARK(HundredThousandPolygons)->Arg(1)->Arg(2)->Unit(benchmark::kMillisecond);

}  // namespace
