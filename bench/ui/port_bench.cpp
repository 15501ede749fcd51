/*
 * Times drawing and measuring text through the ports, and drawing pictures through the picture
 * cache. The drawing cases paint into pixel maps made before the timed loop, so only the work on
 * the ports counts. The cache case also records the largest size the cache reaches and fails when
 * that passes the budget.
 */
#include <benchmark/benchmark.h>

#include "portable/ui/ports/pix_cache.h"

namespace {

// The argument is the screen's pixel ratio.
void TwoThousandTextRuns(benchmark::State& state) {
  const BoxRect area{0, 0, 1600, 1000};
  platform::Bitmap pixels(ToRect(area).size(), PixelKind::Screen, int(state.range(0)));
  oCanvasPort port(pixels.canvas(), area);
  const FontId fonts[] = {FontIndexForStyleLetter('t'), FontIndexForStyleLetter('s'),
                          FindFontForSpec({.face = "Times New Roman", .italic = true})};
  const std::string_view runs[] = {"x", "sin", "2.718", "where", "+"};
  for (auto _ : state) {
    port.eraseRect(area);
    // Fills 50 lines of 40 runs. Run 41 is "sin" in the italic font at x = 40, y = 35; the last
    // line is at 995, still inside the area.
    for (int i = 0; i < 2000; ++i)
      port.drawString(runs[i % 5], fonts[i % 3], i % 40 * 40, 15 + i / 40 * 20);
  }
}
BENCHMARK(TwoThousandTextRuns)->Arg(1)->Arg(2)->Unit(benchmark::kMillisecond);

void MeasureAWord(benchmark::State& state) {
  const FontId font = FontIndexForStyleLetter('t');
  for (auto _ : state) benchmark::DoNotOptimize(ScreenMeasurePort().stringWidth("integrate", font));
}
BENCHMARK(MeasureAWord);

void ScrollPastAThousandCachedPictures(benchmark::State& state) {
  constexpr int kPictureHeight = 600;
  oPixMap window({0, 0, 1000, 700}, gDisplayMetrics.physScale, PixelKind::Screen);
  // Only the addresses of the elements matter: each one is the cache's key for a picture.
  const std::vector<int64_t> pictures(1000);
  size_t peak = 0;
  for (auto _ : state) {
    for (int i = 0; i < int(pictures.size()); ++i) {
      const BoxRect box{0, i * kPictureHeight, 900, (i + 1) * kPictureHeight};
      // Moves the window to the picture's top, so that each picture in turn is in view.
      window.relocate(0, box.top);
      CachedDrawing drawing = BeginCachedDrawing(&pictures[i], window, box, window.bounds,
                                                 {box.left, box.top}, PixelKind::Screen);
      if (drawing) drawing.port->frameRect(box, 1, kPortBlack);
      // Called whether or not there was anything to draw.
      EndCachedDrawing(drawing);
      peak = std::max(peak, PixCacheBytes());
    }
  }
  state.counters["peak_MiB"] = double(peak) / (1 << 20);
  if (peak > kPixCacheBudget) state.SkipWithError("the cache passed its budget");
}
BENCHMARK(ScrollPastAThousandCachedPictures)->Unit(benchmark::kMillisecond);

}  // namespace
