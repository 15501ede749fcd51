#include <benchmark/benchmark.h>

#include <vector>

#include "boxes/code/code.h"
#include "boxes/command_codes.h"
#include "boxes/document.h"
#include "boxes/editor/editor.h"
#include "boxes/layout/layout.h"
#include "portable/ui/ports/port.h"

namespace {

constexpr int kWidth = 400;

// Paragraphs of a hundred words.
ExprPtr Essay(int words) {
  std::string text;
  for (int i = 1; i <= words; ++i) text += "word" + std::to_string(i) + (i % 100 ? ' ' : '\n');
  return NewTextDocument(text);
}

struct Host : ExprHost {
  ExprPtr text;
  void changed() override { LayoutComment(text, ScreenMeasurePort(), kWidth); }
  void marksChanged() override {}
  void setWidth(int) override {}
};

// As in the program, where the pictures of windows come and go: the C library then keeps what is
// freed, instead of asking the system for it anew.
void WarmUpHeap() {
  constexpr std::size_t kPictureBytes = 30'000'000;
  benchmark::DoNotOptimize(std::vector<char>(kPictureBytes));
}

// Both keys begin a step of Undo, which is the dearest that a key can be.
void TypeAndDelete(benchmark::State& state) {
  WarmUpHeap();
  Host host;
  host.text = Essay(state.range(0));
  BeginExprEdit(host.text, host);
  for (auto _ : state) {
    TypeKeyAtCarets('x');
    TypeKeyAtCarets(Command::DeleteBack);
  }
  EndExprEdit();
}
// What a person waits for after a click into the comment.
void TypeFirstLetter(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    Host host;
    host.text = Essay(state.range(0));
    host.changed();
    BeginExprEdit(host.text, host);
    state.ResumeTiming();
    TypeKeyAtCarets('x');
    state.PauseTiming();
    EndExprEdit();
    state.ResumeTiming();
  }
}
BENCHMARK(TypeFirstLetter)->Arg(50)->Arg(25000)->Unit(benchmark::kMillisecond);

BENCHMARK(TypeAndDelete)->Arg(50)->Arg(5000)->Unit(benchmark::kMillisecond);

void ReadAndLayOut(benchmark::State& state) {
  const std::string code = ExprCodeText(*Essay(state.range(0)));
  for (auto _ : state) {
    ExprPtr text = ReadExprCodeFromBytes(code);
    LayoutComment(text, ScreenMeasurePort(), kWidth);
  }
}
BENCHMARK(ReadAndLayOut)->Arg(50)->Arg(5000)->Unit(benchmark::kMillisecond);

}  // namespace
