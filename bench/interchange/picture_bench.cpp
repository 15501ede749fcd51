// A screenshot of 4,000 by 3,000 pixels in a comment: placing it, working beside it, and its file.
#include <benchmark/benchmark.h>

#include <random>

#include "boxes/editor/editor.h"
#include "engine/terms/payload.h"
#include "interchange/pictures/picture.h"
#include "notebook/comments.h"
#include "notebook/file_view.h"
#include "notebook/files/files.h"
#include "notebook/notebook.h"
#include "platform/desktop/clipboard.h"
#include "platform/metafile/dib.h"
#include "portable/runtime/files.h"
#include "portable/ui/window.h"
#include "tests/driver/program.h"
#include "tests/driver/temporary_folder.h"
#include "view/refresh.h"

namespace {

// Plain areas and small marks, as windows full of text have them.
std::string Screenshot() {
  platform::Bitmap pixels({4000, 3000}, platform::Bitmap::Kind::Bgr24);
  // Its default seed is fixed, so every run gets the same picture.
  std::minstd_rand random;
  for (int i = 0; i < 100000; ++i) {
    // The first hundred squares are large areas; the other 99,900 are small marks laid over them.
    const int side = i < 100 ? 900 : 6;
    const platform::Point corner{int(random() % 4000), int(random() % 3000)};
    // The mask cuts the random number down to the bits of a colour.
    pixels.canvas().fillRect(platform::Rect::at(corner, {side, side}), random() & platform::kWhite);
  }
  // At 32 bits a pixel this is 4000 * 3000 * 4 = 48 million bytes, besides the header.
  return platform::DibFromBitmap(pixels, 32);
}

// A running program whose caret stands in a comment behind some words, ready to take a picture.
struct Desk {
  Desk() {
    // Has to be set before the program starts. That is why the program is an optional, filled only
    // here: a plain member would start before this line runs.
    setenv("QT_QPA_PLATFORM", "offscreen", true);
    program.emplace();
    program->key("Enter");
    program->type("A screenshot: ");
  }

  void place(const std::string& dib) {
    auto picture = std::make_unique<WinUfo>();
    picture->loadDib(dib);
    // The box takes over the picture, and the insertion goes to the caret that the constructor
    // left in the comment.
    InsertExprAtCarets(*NewPictureBox(std::move(picture)));
    // Lets the waiting work, painting included, finish within the call, so that a timed caller
    // counts it.
    program->idle();
  }

  std::optional<Program> program;
};

void PlaceScreenshot(benchmark::State& state) {
  const std::string dib = Screenshot();
  Desk desk;
  for (auto _ : state) {
    desk.place(dib);
    // Takes the picture out again, so that rounds do not pile up pictures. This is timed too.
    desk.program->key("Backspace");
  }
}

// From the PNG that another program offers until it is painted.
void PasteScreenshot(benchmark::State& state) {
  const TemporaryFolder folder;
  Desk desk;
  platform::BitmapFromDib(Screenshot())->savePng(folder / "shot.png");
  // The clipboard is filled once with the bytes of the PNG file, so each paste starts again from
  // the packed picture.
  platform::SetClipboard(std::nullopt, {{"image/png", oReadFile(folder / "shot.png")}});
  for (auto _ : state) {
    desk.program->key("Ctrl+v");
    desk.program->idle();
    // Text alone is far lower than this, so a smaller height means that the picture of 3,000
    // pixels has not arrived.
    if (CommentRecordOf(gEditedComment)->text->height() < 1000) state.SkipWithError("not pasted");
    desk.program->key("Backspace");
  }
}

// With the picture in sight (1) and without one (0); the whole window is painted.
void KeyBesideScreenshot(benchmark::State& state) {
  Desk desk;
  if (state.range(0)) desk.place(Screenshot());
  for (auto _ : state) {
    // Asked for before the keys, so that their painting is not limited to the line they change.
    RefreshNotebookViews(gCurrentNotebook);
    desk.program->type("7");
    desk.program->key("Backspace");
  }
}

void ScrollOverScreenshot(benchmark::State& state) {
  Desk desk;
  desk.place(Screenshot());
  int lines = 3;
  for (auto _ : state) {
    // Turns the wheel by -3 and +3 lines in turn, so the view comes back and the picture stays in
    // sight.
    desk.program->driver.wheel(*gCurrentNotebook->views[0]->nativeWindow(), lines = -lines);
    desk.program->driver.runUntilIdle();
  }
}

// With its PNG for the web (1) and without (0).
void SaveAndReopenScreenshot(benchmark::State& state) {
  const TemporaryFolder folder;
  Desk desk;
  desk.place(Screenshot());
  // Held from the start, because opening the copy below changes gCurrentNotebook, while every
  // round has to save this first notebook.
  Notebook& notebook = *gCurrentNotebook;
  if (state.range(0)) notebook.prefs.commentImages |= kCommentImageWeb;
  for (auto _ : state) {
    if (!SaveNotebookTo(notebook, folder / "large.vdn")) state.SkipWithError("not saved");
    OpenNotebookByName(folder / "large.vdn", OpenMode::AsUntitledCopy);
    if (gCurrentNotebook == &notebook) state.SkipWithError("not opened");
    // The reopened copy is also painted within the timed round.
    desk.program->idle();
  }
}

BENCHMARK(PlaceScreenshot)->Unit(benchmark::kMillisecond);
BENCHMARK(PasteScreenshot)->Unit(benchmark::kMillisecond);
BENCHMARK(KeyBesideScreenshot)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(ScrollOverScreenshot)->Unit(benchmark::kMillisecond);
BENCHMARK(SaveAndReopenScreenshot)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
