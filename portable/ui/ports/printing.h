// The printer's setup, its port, and the job that prints page after page.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "platform/desktop/printer.h"
#include "portable/ui/ports/output_port.h"

// What the user chose in the print dialogs.
platform::PrintSetup& oPrinterSetup();
// Goes back to the system's default printer.
void oFreePrinterSetup();  // not called yet

void oPrintSetupDialog();
bool oPrintDialog();  // true when the user wants to print

class wPrinterPort : public oOutputPort {
 public:
  wPrinterPort();  // for the printer of the setup; raises an error when there is none

  platform::Canvas* canvas() override { return &printer_->canvas(); }
  platform::Printer& printer() { return *printer_; }

  bool colorPrinter = false;
  int resolution = 0;  // dots per inch

 private:
  std::unique_ptr<platform::Printer> printer_;
};

struct PrinterPageInfo {
  platform::Size pageSize;
  int resolution = 0;
  BoxRect printable{};
};

// Of the paper that the setup has, with or without a printer.
PrinterPageInfo oPrinterPageInfo();

// Prints pages 1 to `pageCount` under a status dialog that can cancel the job. An error ends the
// job and is shown, not raised. To print a part of a long drawing, `relocate` the port to it.
void oPrintJob(int pageCount, std::function<void(wPrinterPort&, int page)> drawPage);

inline bool gPrinting = false;  // during a job
