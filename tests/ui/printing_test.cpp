/*
 * Prints real PDF files through the whole printing path and checks the file, the messages shown
 * and the pages drawn. The fixture puts an old file in a folder of its own and chooses it in the
 * print dialog through the driver; print then runs a job of five pages and checks that no state,
 * dialog or extra file is left. Tests interfere from the second page or by preparing the file
 * system, and a failed job must leave the old content in place.
 */
#include "portable/ui/ports/printing.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "platform/drawing/canvas.h"
#include "platform/metafile/metafile.h"
#include "platform/testing/testing.h"
#include "portable/runtime/error.h"
#include "portable/runtime/files.h"
#include "portable/ui/application.h"
#include "portable/ui/dialogs/dialog.h"

namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

constexpr int kMuchText = 3000;  // more than the system would hold back

class PrintJob : public testing::Test {
 protected:
  PrintJob() {
    oInitLibrary();
    fs::create_directories(folder);
    std::ofstream(path) << "old";
    driver.answerFile(path);
    EXPECT_TRUE(oPrintDialog());
  }
  ~PrintJob() override {
    // The printer setup is shared by the whole program, so it is dropped here before the next test
    // chooses its own.
    oFreePrinterSetup();
    fs::remove_all(folder);
  }

  // Prints five pages; answers the messages shown.
  std::vector<Message> print(const std::function<void()>& onSecondPage = [] {}) {
    oPrintJob(5, [&](wPrinterPort& port, int page) {
      pages.push_back(page);
      for (int place = 0; place < kMuchText; ++place)
        port.drawString("page", kDefaultFont, place, place * place % kMuchText);
      if (page == 2) onSecondPage();
    });
    EXPECT_FALSE(gPrinting);
    EXPECT_EQ(gCurrentDialog, nullptr);
    // Just the target file may be in the folder: a temporary file left by a job, finished or not,
    // would make it two.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1);
    std::vector<Message> shown;
    for (const auto& box : driver.takeMessages()) shown.push_back(Message(box.id));
    return shown;
  }

  // Declared before path, which is built from it, and named by process so that parallel runs keep
  // apart.
  const fs::path folder = fs::temp_directory_path() / ("print-job-" + std::to_string(getpid()));
  const std::string path = folder / "pages.pdf";
  platform::testing::Driver driver;
  std::vector<int> pages;
};

TEST_F(PrintJob, WritesEveryPage) {
  EXPECT_NEAR(oPrinterPageInfo().resolution, 600, 2);
  EXPECT_THAT(print(), ElementsAre());
  EXPECT_THAT(pages, ElementsAre(1, 2, 3, 4, 5));
  EXPECT_THAT(oReadFile(path), testing::HasSubstr("/Count 5"));
}

TEST_F(PrintJob, AColourEndsWithItsJob) {
  const auto firstPage = [&] {
    oPrintJob(1, [](wPrinterPort& port, int) {
      port.drawString("black", kDefaultFont, 100, 200);
      port.drawStringColored("blue", kDefaultFont, 100, 400, kProgramBlue);
    });
    const std::string pdf = oReadFile(path);
    // Takes out the contents of the first page alone, so that other parts of the file cannot make
    // two jobs differ. If the blue of one job carried over, the black text of the next would be
    // written differently.
    const std::size_t start = pdf.find("/Contents"), stream = pdf.find("stream", start);
    return pdf.substr(stream, pdf.find("endstream", stream) - stream);
  };
  const std::string first = firstPage();
  EXPECT_EQ(firstPage(), first);
}

// A page cannot combine colours, so that the drawing must arrive as finished pixels.
TEST_F(PrintJob, ADrawingWithRasterOperationsIsPrintedAsOnTheScreen) {
  constexpr platform::Rect kBox{0, 0, 100, 100};
  for (const platform::Rop rop : {platform::Rop::Copy, platform::Rop::Xor}) {
    platform::MetafileRecorder recorder;
    recorder.setMapping(kBox, std::nullopt);
    platform::Canvas& canvas = recorder.canvas();
    canvas.setRop(rop);
    canvas.fillRect(kBox, platform::MakeRgb(0, 90, 200));
    canvas.setRop(platform::Rop::Copy);
    canvas.fillEllipse(kBox, platform::kBlack);
    // With Xor the second fill undoes the first outside the ellipse, and turns its black into the
    // blue inside. This depends on what is already on the page, so the file must hold an image;
    // plain copying needs none.
    canvas.setRop(rop);
    canvas.fillRect(kBox, platform::MakeRgb(0, 90, 200));
    const platform::Metafile drawing = recorder.finish();
    oPrintJob(1, [&](wPrinterPort& port, int) {
      drawing.play(port.printer().canvas(), {500, 500, 1500, 1500});
    });
    EXPECT_EQ(oReadFile(path).find("/Subtype /Image") != std::string::npos,
              rop == platform::Rop::Xor);
  }
}

TEST_F(PrintJob, ALinkStaysAndAProtectedFileIsLeftAlone) {
  // Placed beside the folder, not in it, or print would count a second entry; the destructor does
  // not remove it, so the test does.
  const fs::path link = folder.string() + ".pdf";
  fs::create_symlink(path, link);
  fs::permissions(path, fs::perms::owner_read | fs::perms::owner_write);
  oPrinterSetup() = platform::PrintSetup::forPdf(link);
  EXPECT_THAT(print(), ElementsAre());
  EXPECT_TRUE(fs::is_symlink(link));
  EXPECT_THAT(oReadFile(path), testing::StartsWith("%PDF"));
  EXPECT_EQ(fs::status(path).permissions(), fs::perms::owner_read | fs::perms::owner_write);

  // With a directory under that name the file cannot be replaced, and the job must say so.
  fs::remove(link);
  fs::create_directory(link);
  EXPECT_THAT(print(), ElementsAre(Message::FileAccessDenied));
  fs::remove(link);
  if (getuid() == 0) return;  // to whom no file is protected
  fs::permissions(path, fs::perms::owner_read);
  oPrinterSetup() = platform::PrintSetup::forPdf(path);
  EXPECT_THAT(print(), ElementsAre(Message::FileAccessDenied));
}

TEST_F(PrintJob, CancelFinishesThePageAndLeavesTheOldFile) {
  const auto cancel = [] { platform::testing::Driver::press(*gCurrentDialog, kCancelButton); };
  EXPECT_THAT(print(cancel), ElementsAre(Message::UserBreak));
  // Page 2 is cancelled while it is being drawn: it still runs to its end, and page 3 is never
  // asked for.
  EXPECT_THAT(pages, ElementsAre(1, 2));
  EXPECT_EQ(oReadFile(path), "old");
}

TEST_F(PrintJob, AnErrorIsShownOnceAndTheNextJobWorks) {
  EXPECT_THAT(print([] { oRaiseError(Message::OutOfMemory); }), ElementsAre(Message::OutOfMemory));
  EXPECT_EQ(oReadFile(path), "old");
  EXPECT_THAT(print(), ElementsAre());
  EXPECT_THAT(oReadFile(path), testing::StartsWith("%PDF"));
}

TEST_F(PrintJob, AFullDiskIsNamedAndLeavesTheOldFileAndTheNextJobWorks) {
  // The name is that of the job's temporary file, so the two must change together. What is written
  // there goes to /dev/full, which refuses it for lack of space. The failed job also has to remove
  // the link, or the next one would meet it again.
  fs::create_symlink("/dev/full", path + "." + std::to_string(getpid()) + ".part");
  EXPECT_THAT(print(), ElementsAre(Message::SpoolerDiskFull));
  EXPECT_EQ(oReadFile(path), "old");
  EXPECT_THAT(print(), ElementsAre());
}

TEST_F(PrintJob, AFileThatCannotBeMadeIsAPrinterError) {
  oPrinterSetup() = platform::PrintSetup::forPdf(folder / "missing" / "pages.pdf");
  EXPECT_THAT(print(), ElementsAre(Message::PrinterError));
  // The missing folder is noticed before the first page is drawn.
  EXPECT_THAT(pages, ElementsAre());
}

}  // namespace
