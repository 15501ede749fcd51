// ui_gallery FOLDER: draws one sheet as the screen shows it (sheet.png), through the PostScript
// port in its two variants (sheet.eps, sheet.ai) and through the printer port (sheet.pdf).
#include <cstdio>
#include <filesystem>

#include "portable/runtime/error.h"
#include "portable/runtime/streams.h"
#include "portable/ui/ports/pixmap.h"
#include "portable/ui/ports/printing.h"
#include "portable/ui/postscript/postscript_port.h"
#include "sheet.h"

namespace {

constexpr int kFineScale = ScaleOfResolution(1200);

void WritePng(const std::string& path) {
  const int scale = gDisplayMetrics.physScale;
  oPixMap screen(SheetBox(scale), scale, PixelKind::Screen);
  DrawSheet(screen);
  if (!screen.bitmap().savePng(path)) oRaiseError(Message::CannotWriteFile, path);
}

// The variant and the list of used fonts are program-wide state, so both are set before the port
// is built and anything is drawn.
void WriteEps(const std::string& path, PSVariant variant, int scale) {
  oOFileStream file(path, false);
  gPSVariant = variant;
  for (const FontId font : SheetFonts()) PSRecordUsedFont(font);
  oPostScriptPort port(file,
                       {.box = SheetBox(scale), .scale = scale, .flip = true, .document = true});
  DrawSheet(port);
  // The port ends its document while the stream is still open; close() then puts the file in
  // place. If drawing raises an error first, a file already there stays as it was.
  port.finish();
  file.close();
}

void WritePdf(const std::string& path) {
  // Turns each result other than Done into an error that names the path, which leaves WritePdf at
  // once and ends in main's oCatchError.
  const auto check = [&](platform::PrintResult result) {
    if (result != platform::PrintResult::Done) oRaiseError(Message::CannotWriteFile, path);
  };
  // The port takes no path, so the shared printer setup must name the PDF before the port is
  // constructed.
  oPrinterSetup() = platform::PrintSetup::forPdf(path);
  wPrinterPort port;
  check(port.printer().startDocument("Sheet"));
  check(port.printer().startPage());
  DrawSheet(port);
  check(port.printer().endPage());
  check(port.printer().endDocument());
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) {
    std::fputs("usage: ui_gallery FOLDER\n", stderr);
    return 2;
  }
  const std::filesystem::path folder = arguments[1];
  std::error_code ignored;  // writing the first file tells what is wrong
  std::filesystem::create_directories(folder, ignored);

  oInitDrawing();
  // One catch serves all four sheets: the first failure skips those after it, while sheets already
  // written stay. A failure exits with 1, wrong usage with 2.
  const Message error = oCatchError([&] {
    WritePng(folder / "sheet.png");
    WriteEps(folder / "sheet.eps", PSVariant::Plain, kPointScale);
    WriteEps(folder / "sheet.ai", PSVariant::Illustrator, kFineScale);
    WritePdf(folder / "sheet.pdf");
  });
  if (error == Message::None) return 0;
  std::fprintf(stderr, "%s\n", oBuildErrorText(error).c_str());
  return 1;
}
