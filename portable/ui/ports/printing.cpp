/*
 * Keeps one printer setup for the whole program, lets the platform's dialogs change it, and opens
 * a port on the printer it names. oPrintJob drives that port in a fixed order: start the document,
 * then start, draw and end each page, then end the document. A result other than Done is raised by
 * Check and leaves the job at once; the error is shown only after the job's objects are gone.
 */
#include "portable/ui/ports/printing.h"

#include "platform/dialogs/prompts.h"
#include "portable/runtime/error.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/dialogs/message_box.h"
#include "portable/ui/window.h"

namespace {

using platform::PrintQuestion;
using platform::PrintResult;

constexpr int kTenthMillimetresInInch = 254;

constexpr int kDocumentNameLabel = 614;
constexpr int kPageNumberLabel = 617;

// Rounds down: 2480 dots on 210 mm give 629920 / 2100, which is 299. A length of 0 mm counts as 1,
// so nothing is divided by zero.
int DotsPerInch(int dots, int millimetres) {
  return dots * kTenthMillimetresInInch / (std::max(1, millimetres) * 10);
}

void Check(PrintResult result) {
  switch (result) {
    case PrintResult::Done: return;
    case PrintResult::Failed: oRaiseError(Message::PrinterError);
    case PrintResult::Aborted: oRaiseError(Message::UserBreak);
    case PrintResult::DiskFull: oRaiseError(Message::SpoolerDiskFull);
    case PrintResult::OutOfMemory: oRaiseError(Message::PrinterOutOfMemory);
    case PrintResult::FileProtected: oRaiseError(Message::FileAccessDenied);
  }
}

bool oRunPrintDlg(PrintQuestion question) {
  const ModalScope modal;
  return platform::AskPrintSetup(oPrinterSetup(), question);
}

}  // namespace

platform::PrintSetup& oPrinterSetup() {
  // Never destroyed, since the platform's printer must not be touched once the program is ending.
  static auto& setup = *new platform::PrintSetup;
  return setup;
}

// Resets the shared object in place, so references to it stay valid.
void oFreePrinterSetup() { oPrinterSetup() = {}; }

void oPrintSetupDialog() { oRunPrintDlg(PrintQuestion::PageSetup); }
bool oPrintDialog() { return oRunPrintDlg(PrintQuestion::Print); }

wPrinterPort::wPrinterPort() : printer_(platform::Printer::open(oPrinterSetup())) {
  if (!printer_) oRaiseError(Message::NoPrinterDrivers);
  const platform::Size dots = printer_->dots();
  const platform::Size paper = printer_->millimetres();
  // A port has one scale for both directions, so it takes the mean: 300 by 600 dots per inch count
  // as 450.
  resolution = (DotsPerInch(dots.width, paper.width) + DotsPerInch(dots.height, paper.height)) / 2;
  colorPrinter = printer_->printsColor();
  setScale(ScaleOfResolution(resolution));
  setArea({0, 0, dots.width, dots.height});
}

PrinterPageInfo oPrinterPageInfo() {
  const platform::Size dots = oPrinterSetup().printableDots();
  return {dots, platform::kPrinterDotsPerInch, {0, 0, dots.width, dots.height}};
}

void oPrintJob(int pageCount, std::function<void(wPrinterPort&, int page)> drawPage) {
  // Before an error is shown the port abandons its document, and the dialog goes. So does what the
  // pages are drawn from: a notebook that is laid out for paper leaves its window empty.
  const Message error = oCatchError([&, drawPage = std::move(drawPage)] {
    wPrinterPort port;
    const ScopedSet printing(gPrinting, true);
    const std::string title = gLastActivatedWindow ? gLastActivatedWindow->getTitle() : "";
    // The init function reads title by reference, so title has to be declared first and outlive
    // the dialog.
    oModelessDialog status(DialogId::Printing,
                           {.init = [&] { oSetDlgText(kDocumentNameLabel, title); }});
    const auto serveStatus = [&] {
      if (status.serve() != kDialogRunning) oRaiseError(Message::UserBreak);
    };

    Check(port.printer().startDocument(title));
    for (int page = 1; page <= pageCount; ++page) {
      oSetDlgInt(kPageNumberLabel, page);
      serveStatus();
      Check(port.printer().startPage());
      drawPage(port, page);
      Check(port.printer().endPage());
    }
    // Notices a cancel made while the last page was drawn, before the document is ended as
    // complete.
    serveStatus();
    Check(port.printer().endDocument());
  });
  if (error != Message::None) oShowErrorMessage(error);
}
