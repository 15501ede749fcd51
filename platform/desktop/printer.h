// Printing to a printer of the system or into a PDF file.
#pragma once

#include <memory>
#include <string>

#include "platform/types.h"

class QPrinter;

namespace platform {

class Canvas;

// Fine enough for any paper, and a page's coordinates stay small.
inline constexpr int kPrinterDotsPerInch = 600;

// The printer, paper and copies that the user chose; copies of a setup share the choice.
class PrintSetup {
 public:
  static PrintSetup forPdf(const std::string& path);

  // The printable area of the chosen paper, also while there is no printer.
  Size printableDots();
  // Names the file that the print dialog proposes.
  void nameDocument(const std::string& name);

  // For this layer only: what a print dialog edits. At first it is the system's default printer.
  QPrinter& native();

 private:
  friend class Printer;
  std::shared_ptr<QPrinter> device_;
};

enum class PrintResult { Done, Failed, Aborted, DiskFull, OutOfMemory, FileProtected };

class Printer {
 public:
  // Null when the setup names neither a printer nor a file.
  static std::unique_ptr<Printer> open(PrintSetup& setup);
  ~Printer();  // abandons a document that was not ended

  // The printable area of a page.
  Size dots() const;
  Size millimetres() const;
  bool printsColor() const;

  PrintResult startDocument(const std::string& title);
  PrintResult startPage();
  PrintResult endPage();
  // A file is put in its place only now, so an older one survives a job that fails.
  PrintResult endDocument();
  void abortDocument();

  // Draws on the open page, in dots; outside a document it draws nothing.
  Canvas& canvas();

 private:
  struct Impl;
  explicit Printer(std::unique_ptr<Impl> impl);
  std::unique_ptr<Impl> impl_;
};

}  // namespace platform
