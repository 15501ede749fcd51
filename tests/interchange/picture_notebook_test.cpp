// Pictures in notebooks, and what other programs make of the files that we write.
#include <gmock/gmock.h>

#include <cstdlib>
#include <fstream>

#include "boxes/editor/editor.h"
#include "engine/terms/payload.h"
#include "interchange/pictures/conversions.h"
#include "interchange/pictures/graph_picture.h"
#include "notebook/comments.h"
#include "notebook/file_view.h"
#include "notebook/files/files.h"
#include "notebook/notebook.h"
#include "picture_samples.h"
#include "portable/runtime/files.h"
#include "portable/runtime/scoped.h"
#include "tests/driver/program.h"
#include "tests/driver/temporary_folder.h"

using platform::Bitmap;
using testing::HasSubstr;

namespace {

// The bytes of a record, decoded without the program's help.
std::string DataOfRecord(std::string text, char type) {
  // Skips the two bars and the type letter. The marker has to be found before the bars are removed
  // from the text further down.
  text = text.substr(text.find(std::string("||") + type) + 3);
  oIMemoryStream counts(text);
  // The first number is skipped and the second is the length of the decoded data; the position in
  // the stream then tells how much text the two took up.
  counts.readCompactInt();
  const size_t length = counts.readCompactInt();
  text.erase(0, counts.tell());
  std::erase(text, '|');
  std::string data;
  for (size_t at = 0; data.size() < length; at += 5) {
    uint32_t word = 0;
    for (const char digit : text.substr(at, 5)) word = word * 85 + (digit - '!');
    // Five digits in base 85 make one 32-bit word. Records of type 3 store its high byte first,
    // others its low byte first: the value 1 becomes 0, 0, 0, 1 or 1, 0, 0, 0.
    for (int i = 0; i < 4; ++i) data += char(word >> 8 * (type == '3' ? 3 - i : i));
  }
  // The last group always yields four bytes. For a length of 10, three groups give 12, and the
  // final two are dropped.
  return data.substr(0, length);
}

// The mean difference of the colour channels, from 0 to 255.
double Difference(const Bitmap& a, const Bitmap& b) {
  // Walks over the size of the first bitmap, so the second must be at least as large.
  double sum = 0;
  for (int y = 0; y < a.size().height; ++y)
    for (int x = 0; x < a.size().width; ++x)
      for (const auto channel : {platform::RedOf, platform::GreenOf, platform::BlueOf})
        sum += std::abs(channel(a.pixel({x, y})) - channel(b.pixel({x, y})));
  return sum / (3 * a.size().width * a.size().height);
}

class PictureNotebook : public testing::Test {
 protected:
  std::string fileWith(const std::string& name, const std::string& bytes) {
    // The temporary stream is closed at the end of this statement, so the file is complete before
    // its name is handed to a reader.
    std::ofstream(folder_ / name, std::ios::binary) << bytes;
    return folder_ / name;
  }

  // What the command prints; it must succeed.
  std::string outputOf(const std::string& command) {
    // The path operator binds more tightly than the plus, so the redirection gets the whole path.
    // Only standard output is collected.
    EXPECT_EQ(std::system((command + " >" + folder_ / "output").c_str()), 0) << command;
    return oReadFile(folder_ / "output");
  }

  // A picture statement, and a comment with a picture of each kind.
  void openSample() {
    const std::string inComment =
        "U" + TextOf(BitmapPicture({96, 48})) + ".U" + TextOf(FormulaPicture()) + ".";
    OpenNotebookByName(
        fileWith("first.vdn", "~v 300 200 \"\" \"\"\n~w 0 0 0 0 0 0 0 0\n~f\n~M\n~P\n%p\n" +
                                  TextOf(DrawnPicture({192, 96})) + "\n~Q (99 400)\n%e\n]|Expr|[" +
                                  inComment + "]|[\n~@\n"));
    program_.idle();
  }

  std::string savedStatements() {
    EXPECT_TRUE(SaveNotebookTo(*gCurrentNotebook, folder_ / "saved.vdn"));
    const std::string text = oReadFile(folder_ / "saved.vdn");
    // Leaves out the lines about the view and the window that come before the statements, as those
    // may change without any loss to the notebook.
    return text.substr(text.find("~M"));
  }

  // Declared before the program and therefore destroyed after it, so the files exist for as long
  // as the program runs.
  TemporaryFolder folder_;
  Program program_;
};

TEST_F(PictureNotebook, IsSavedReopenedAndPrintedWithoutLoss) {
  openSample();
  gCurrentNotebook->prefs.commentImages |= kCommentImageWeb;
  const std::string first = savedStatements();
  // Opened under another name because the next savedStatements call writes saved.vdn again.
  OpenNotebookByName(fileWith("again.vdn", oReadFile(folder_ / "saved.vdn")));
  EXPECT_EQ(savedStatements(), first);
  EXPECT_EQ(TextOf(static_cast<WinUfo&>(*PictureOf(ShownStatementAt(1)))),
            TextOf(DrawnPicture({192, 96})));

  // The answer for the file dialog must be waiting before the command opens that dialog.
  program_.driver.answerFile(folder_ / "paper.pdf");
  program_.menu(MenuCommand::Print);
  // At 96 dots per inch the page has one pixel for one screen pixel, so areas can be counted
  // directly.
  const std::string page = outputOf("gs -q -sDEVICE=ppmraw -r96 -o - " + folder_ / "paper.pdf");
  const auto count = [&](std::string_view rgb) {
    int found = 0;
    // Steps backwards from the end in groups of three bytes, which keeps the groups aligned with
    // the pixels whatever the length of the image header.
    for (size_t end = page.size(); end >= 3; end -= 3) found += page.compare(end - 3, 3, rgb) == 0;
    return found;
  };
  // 9216 blue and 2304 red pixels are expected; the tolerances allow for edges that the printing
  // shifts or blends.
  EXPECT_NEAR(count({"\0\0\xFF", 3}), 96 * 96, 500);
  EXPECT_NEAR(count({"\xFF\0\0", 3}), 96 * 24, 200);
}

TEST_F(PictureNotebook, PicturesAreSelectedDeletedAndBroughtBack) {
  openSample();
  const std::string whole = savedStatements();
  const BoxRect box = Node(ShownStatementAt(1)).box;
  EXPECT_EQ(box.height(), 96);
  // Nine pixels in from the lower right corner is still within the picture, which must be selected
  // by the click for the key to delete it.
  program_.driver.click(*gCurrentNotebook->views[0]->nativeWindow(),
                        {box.right - 9, box.bottom - 9});
  program_.key("Delete");
  EXPECT_THAT(savedStatements(), testing::Not(HasSubstr("~P")));
  program_.key("Ctrl+Z");
  EXPECT_EQ(savedStatements(), whole);

  BeginCommentEdit(ShownStatementAt(2));
  program_.key("End");
  // The formula picture is the last thing in the comment, so a single Backspace has to remove its
  // whole record.
  program_.key("Backspace");
  EXPECT_EQ(ExprCodeText(*CommentRecordOf(gEditedComment)->text).find("||M"), std::string::npos);
  program_.key("Ctrl+Z");
  EXPECT_EQ(savedStatements(), whole);
}

TEST_F(PictureNotebook, OtherProgramsReadTheRecords) {
  const WinUfo formula = FormulaPicture();
  const std::string text = TextOf(formula, {.png = true});
  EXPECT_THAT(
      outputOf("pngcheck -v " + fileWith("a.png", DataOfRecord(text, '3'))),
      testing::AllOf(HasSubstr("24-bit RGB"), HasSubstr("ExprEncoding"), HasSubstr("No errors")));

  // The record has 12 bytes in front of the metafile itself, which fromBytes must not see.
  const auto stored = platform::Metafile::fromBytes(DataOfRecord(text, 'M').substr(12));
  const std::string wmf = platform::WmfFileOfPicture({stored.value(), formula.metafile()->extent});
  EXPECT_THAT(
      outputOf("wmf2svg " + fileWith("a.wmf", wmf)),
      testing::AllOf(HasSubstr(">1</text>"), HasSubstr(">x</text>"), HasSubstr("<polygon")));
}

TEST_F(PictureNotebook, AnExportedGraphLooksAsOnTheScreen) {
  OpenNotebookByName(TESTS_FOLDER "/graphs/nine.vdn", OpenMode::AsUntitledCopy);
  int graphs = 0;
  for (int number = 1; number <= std::ssize(ShownStatements()); ++number) {
    if (!IsGraphTerm(ShownStatementAt(number))) continue;
    // Both the export command and the rendering below work on the selected graph.
    program_.select(number);
    program_.driver.answerFile(folder_ / "graph.emf");
    program_.menu(MenuCommand::ExportMetafile);
    WinUfo exported;
    ASSERT_TRUE(exported.setPicture(EnhMetafileToMetafilePict(oReadFile(folder_ / "graph.emf"))));

    // Set only after the export, so that the file holds drawing commands while the reference
    // picture holds pixels. The old setting returns at the end of each pass, before the next
    // export.
    const ScopedSet asPixels(gCurrentNotebook->prefs.graphPicturesAsBitmaps, true);
    const OwnedPicture screen = RenderGraphToPicture(nullptr);
    const platform::Size size = screen->bounds().size();
    // At least three bytes for each pixel shows that the reference really is a bitmap.
    EXPECT_GT(screen->metafile()->metafile.bytes().size(), size_t(3 * size.width * size.height));
    // The yardstick is how far an empty bitmap is from the screen. If that distance is 20, the
    // export has to stay below 5, so a blank export cannot pass.
    EXPECT_LT(Difference(exported.render(size), screen->render(size)),
              Difference(Bitmap(size), screen->render(size)) / 4)
        << number;
    ++graphs;
  }
  // Makes sure that the loop really found the graphs and did not skip them all.
  EXPECT_EQ(graphs, 9);

  program_.driver.answerFile(folder_ / "missing/graph.emf");
  program_.menu(MenuCommand::ExportMetafile);
  EXPECT_THAT(program_.takeMessages(), testing::ElementsAre(int(Message::FileNotFound)));
}

}  // namespace
