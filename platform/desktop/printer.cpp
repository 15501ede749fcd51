#include "platform/desktop/printer.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QPrintEngine>
#include <QPrinter>
#include <cerrno>
#include <cstdio>
#include <utility>

#include "platform/desktop/application.h"
#include "platform/drawing/painter_canvas.h"
#include "platform/windows/toolkit.h"

namespace platform {
namespace {

constexpr double kMarginInches = 0.5;  // until the user chooses others
// Where the toolkit's engine keeps the names and values that it passes on to the spooler.
constexpr auto kSpoolerOptions = QPrintEngine::PrintEnginePropertyKey(0xFE00);

// The toolkit does not notice a full disk; a whole PDF file ends in a mark.
bool IsWholePdf(const QString& path) {
  constexpr qint64 kTail = 16;
  QFile file(path);
  return file.open(QIODevice::ReadOnly) && file.seek(std::max<qint64>(0, file.size() - kTail)) &&
         file.readAll().contains("%%EOF");
}

// Printing through a link changes the file that it names, not the link.
QString FollowLinks(const QString& path) {
  const QString real = QFileInfo(path).canonicalFilePath();
  return real.isEmpty() ? path : real;
}

// Each file gets a device of its own, since one that has met a full disk never writes again.
std::shared_ptr<QPrinter> DeviceForFile(const QPrinter& chosen) {
  auto device = std::make_shared<QPrinter>(QPrinter::HighResolution);
  device->setOutputFormat(QPrinter::PdfFormat);
  device->setPageLayout(chosen.pageLayout());
  device->setColorMode(chosen.colorMode());
  return device;
}

// The toolkit only says that a step failed; the system's last error may say why.
PrintResult Failure() {
  switch (errno) {
    case ENOSPC:
    case EDQUOT: return PrintResult::DiskFull;
    case ENOMEM: return PrintResult::OutOfMemory;
    default: return PrintResult::Failed;
  }
}

}  // namespace

QPrinter& PrintSetup::native() {
  if (!device_) {
    EnsureApplication();
    device_ = std::make_shared<QPrinter>(QPrinter::HighResolution);
    device_->setPageMargins(QMarginsF() + kMarginInches, QPageLayout::Inch);
  }
  return *device_;
}

PrintSetup PrintSetup::forPdf(const std::string& path) {
  PrintSetup setup;
  setup.native().setOutputFormat(QPrinter::PdfFormat);
  setup.native().setOutputFileName(QString::fromStdString(path));
  return setup;
}

Size PrintSetup::printableDots() {
  return AsRect(native().pageLayout().paintRectPixels(kPrinterDotsPerInch)).size();
}

void PrintSetup::nameDocument(const std::string& name) {
  QPrinter& device = native();
  const QString last = device.outputFileName();
  const QString file = ShownText(name) + ".pdf";
  device.setDocName(file);
  // Given a file, the dialog would prefer it to the printer.
  if (last.isEmpty() && !device.printerName().isEmpty()) return;
  device.setOutputFileName((last.isEmpty() ? QDir::home() : QFileInfo(last).dir()).filePath(file));
}

struct Printer::Impl {
  PrintResult state() const {
    switch (device->printerState()) {
      case QPrinter::Error: return PrintResult::Failed;
      case QPrinter::Aborted: return PrintResult::Aborted;
      default: return PrintResult::Done;
    }
  }

  PrintResult placeDraft() const {
    const QString draft = device->outputFileName();
    if (!IsWholePdf(draft)) return PrintResult::DiskFull;
    if (const QFile old(target); old.exists()) QFile::setPermissions(draft, old.permissions());
    const int failed =
        std::rename(QFile::encodeName(draft).constData(), QFile::encodeName(target).constData());
    return failed ? Failure() : PrintResult::Done;
  }

  // Leaves no unfinished file.
  void forgetDraft() {
    if (!target.isEmpty()) QFile::remove(device->outputFileName());
  }

  std::shared_ptr<QPrinter> device;
  PainterCanvas canvas;
  QString target;  // the file that replaces the draft beside it; empty for a printer
  int pages = 0;
};

std::unique_ptr<Printer> Printer::open(PrintSetup& setup) {
  const QPrinter& chosen = setup.native();
  const QString file = chosen.outputFileName();
  if (chosen.printerName().isEmpty() && file.isEmpty()) return nullptr;
  auto impl = std::make_unique<Impl>();
  impl->device = file.isEmpty() ? setup.device_ : DeviceForFile(chosen);
  impl->target = FollowLinks(file);
  if (impl->device->printerState() != QPrinter::Active)
    impl->device->setResolution(kPrinterDotsPerInch);
  return std::unique_ptr<Printer>(new Printer(std::move(impl)));
}

Printer::Printer(std::unique_ptr<Impl> impl) : impl_(std::move(impl)) {}
Printer::~Printer() { abortDocument(); }

Size Printer::dots() const { return {impl_->device->width(), impl_->device->height()}; }
Size Printer::millimetres() const { return {impl_->device->widthMM(), impl_->device->heightMM()}; }
bool Printer::printsColor() const { return impl_->device->colorMode() == QPrinter::Color; }
Canvas& Printer::canvas() { return impl_->canvas; }

PrintResult Printer::startDocument(const std::string& title) {
  QPrinter& device = *impl_->device;
  device.setDocName(ShownText(title));
  impl_->pages = 0;
  const QString& target = impl_->target;
  if (const QFileInfo old(target); old.exists() && !(old.isFile() && old.isWritable()))
    return PrintResult::FileProtected;
  if (!target.isEmpty())
    device.setOutputFileName(
        QString("%1.%2.part").arg(target).arg(QCoreApplication::applicationPid()));
  errno = 0;
  if (impl_->canvas.open(device, Rect::at({}, dots()), 1)) return PrintResult::Done;
  const PrintResult failure = Failure();
  impl_->forgetDraft();
  return failure;
}

PrintResult Printer::startPage() {
  if (!impl_->canvas.isOpen()) return PrintResult::Failed;
  errno = 0;
  // The first page is open from the start.
  if (impl_->pages++ > 0 && !impl_->device->newPage()) return Failure();
  return impl_->state();
}

PrintResult Printer::endPage() {
  return impl_->canvas.isOpen() ? impl_->state() : PrintResult::Failed;
}

PrintResult Printer::endDocument() {
  errno = 0;
  PrintResult result = impl_->canvas.close() ? impl_->state() : Failure();
  if (result == PrintResult::Done && !impl_->target.isEmpty()) result = impl_->placeDraft();
  impl_->forgetDraft();
  return result;
}

void Printer::abortDocument() {
  if (!impl_->canvas.isOpen()) return;
  // The toolkit hands the pages to the spooler even after an abort, so they are made a job that
  // the spooler turns down: one with no pages on a sheet.
  QPrintEngine& engine = *impl_->device->printEngine();
  const QVariant options = engine.property(kSpoolerOptions);
  engine.setProperty(kSpoolerOptions, QStringList{"number-up", "0"});
  impl_->device->abort();
  impl_->canvas.close();
  engine.setProperty(kSpoolerOptions, options);
  impl_->forgetDraft();
}

}  // namespace platform
