/*
 * Checks the stream classes in memory and on disk: number formats, line ends, push-back,
 * scrambling, tagged records, Base64 and the replacing of files. Most tests write through an
 * output stream, compare the exact bytes and read them back, because files already stored depend
 * on that form. The file tests share a fixture that gives each test a new folder with one old file
 * in it. Its file count shows whether a write left anything behind.
 */
#include "portable/runtime/streams.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "portable/runtime/error.h"
#include "portable/runtime/files.h"
#include "portable/runtime/records.h"
#include "portable/runtime/scoped.h"
#include "portable/runtime/scramble.h"

namespace fs = std::filesystem;

namespace {

TEST(CompactInt, HasItsStoredFormAndReadsBack) {
  // Digits are six bits each, written as a space plus the digit, the highest one signed: -1 is 63,
  // "_". Longer numbers start with a letter for the digit count, b for two: 2047 = 31 * 64 + 63
  // gives "b?_". A lone digit holds -31 to 31, so -32 already takes two.
  const std::pair<std::int32_t, std::string_view> kCases[] = {{0, " "},
                                                              {31, "?"},
                                                              {-1, "_"},
                                                              {-31, "A"},
                                                              {32, "b @"},
                                                              {-32, "b_@"},
                                                              {2047, "b?_"},
                                                              {2048, "c @ "},
                                                              {-2048, "c_@ "},
                                                              {INT32_MAX, "f!_____"},
                                                              {INT32_MIN, "f^     "}};
  for (const auto& [value, text] : kCases) {
    oOMemoryStream out;
    out.writeCompactInt(value);
    EXPECT_EQ(out.takeBuffer(), text);
    EXPECT_EQ(oIMemoryStream(text).readCompactInt(), value);
  }
}

TEST(CompactInt, RefusesWhatIsCutOrForeignAndLeavesTheClosingBrace) {
  // In turn: nothing at all, a number that promises three digits and has two, and a letter that is
  // no valid start.
  for (const std::string_view text : {"", "c_@", "z"})
    EXPECT_EQ(oCatchError([&] { oIMemoryStream(text).readCompactInt(); }), Message::DamagedNotebook)
        << text;
  // A closing brace in place of a number reads as 0 and stays in the stream for the caller.
  oIMemoryStream in("}");
  EXPECT_EQ(in.readCompactInt(), 0);
  EXPECT_EQ(in.readChar(), '}');
}

TEST(MemoryStreams, TranslateLineEndsAndKeepEveryByte) {
  oOMemoryStream out;
  out.printLine("%d", 7).writeHex16(4660);
  // A line end counts as one character although two bytes are stored, so the count is 6 for 7
  // bytes.
  EXPECT_EQ(out.count(), 6);
  EXPECT_EQ(out.takeBuffer(), "7\r\n3412");

  oIMemoryStream in("a\r\nb\r\xFF\xE9");
  // Nothing has been read yet, so there is no place to go back to and this push-back has no
  // effect. The later one, after a read, does.
  in.unreadChar('x');
  EXPECT_EQ(in.read(2), "a\n");
  in.unreadChar('\n');
  // A lone carriage return also reads as a line end, and the byte FF must not be taken for kEnd.
  EXPECT_EQ(in.read(100), "\nb\n\xFF\xE9");
  in.seek(1000);
  EXPECT_EQ(in.readChar(), oIStream::kEnd);
}

TEST(Hexadecimal, PutsTheLowByteFirstAndReadsBack) {
  const std::vector<std::uint8_t> block{0x00, 0x90, 0x07};
  oOMemoryStream out;
  out.writeHex32(0x12345678).writeHex32(1).writeHexBlock(block);
  const std::string text = out.takeBuffer();
  EXPECT_EQ(text, "7856341201000000009007");

  oIMemoryStream in(text);
  EXPECT_EQ(in.readHex32Pair(), std::pair(0x12345678u, 1u));
  std::vector<std::uint8_t> read(block.size());
  in.readHexBlock(read);
  EXPECT_EQ(read, block);
}

TEST(Scrambling, IsUndoneAcrossAPushBackAndKeepsItsStoredForm) {
  std::string text = "a b\nc";
  for (int i = 0; i < 10000; ++i) text += static_cast<char>(' ' + i % 95);
  oOMemoryStream out;
  EnkryptStream(out, 12345).write(text);
  const std::string scrambled = out.takeBuffer();
  // Pins the stored form. Reading back alone would still pass if both directions changed together,
  // and then older data could no longer be read.
  EXPECT_EQ(scrambled.substr(0, 6), "B |\r\n@");

  oIMemoryStream source(scrambled);
  DekryptStream in(source, 12345);
  const std::string head = in.read(5000);
  // Pushing a character back must also take the key sequence back one step, or everything after it
  // would come out wrong.
  in.unreadChar(in.readChar());
  EXPECT_EQ(head + in.read(text.size()), text);
}

TEST(TaggedRecords, ReachTheirHandlersAndUnknownOnesAreSkipped) {
  static std::string seen;
  oClearRecordHandlers();
  oAddRecordHandler("Cb", [](oIStream& in) { seen += in.readUntil('\n') + ";"; });
  // A tag counts at the start of a line or after "%%", so the line indented by a tab is skipped
  // like the unknown Zz. The last record ends without a newline and must not hang the reader.
  oIMemoryStream in("\nCbone\nZz other\n\tCbindented\n#\n%%Cbtwo\nZz cut");
  oReadTaggedRecords(in);
  EXPECT_EQ(seen, "one;two;");
}

TEST(Base64, Decodes) {
  EXPECT_EQ(DecodeBase64("QUJD"), "ABC");
  EXPECT_EQ(DecodeBase64("QQ=="), "A");
  // Here "@" stands for 63, and missing padding is accepted: three characters carry 18 bits, of
  // which the first 16 make two bytes.
  EXPECT_EQ(DecodeBase64("@@8"), "\xFF\xFF");
}

class FileStream : public testing::Test {
 protected:
  FileStream() {
    fs::create_directories(folder);
    save("old");
  }
  ~FileStream() override { fs::remove_all(folder); }

  void save(const std::string& text) {
    oOFileStream out(path, true);
    out.write(text).close();
  }
  long filesInFolder() { return std::distance(fs::directory_iterator(folder), {}); }

  // The process id keeps runs at the same time apart. The folder must be declared before path,
  // which is built from it; both are ready when the constructor's body runs.
  const fs::path folder = fs::temp_directory_path() / ("streams-" + std::to_string(getpid()));
  const std::string path = folder / "notes.old.txt";
};

TEST_F(FileStream, ReplacesOnlyAtCloseAndSparesItsNeighbours) {
  oOFileStream(folder / "notes.0", true).write("neighbour").close();
  // This stream is destroyed without close(), so its text is dropped and the old file stays.
  oOFileStream(path, false).write("abandoned");
  EXPECT_EQ(oReadFile(path), "old");
  oOFileStream(path, false).writeLine("new").close();
  EXPECT_EQ(oReadFile(path), "new\r\n");
  // read() turns line ends into "\n", while readAll() and oReadFile() give the bytes as stored.
  EXPECT_EQ(oIFileStream(path).read(100), "new\n");
  EXPECT_EQ(oIFileStream(path).readAll(), "new\r\n");
  EXPECT_EQ(oReadFile(folder / "notes.0"), "neighbour");
  EXPECT_EQ(filesInFolder(), 2);
}

TEST_F(FileStream, OnlyABlockTakesACarriageReturnForALineEnd) {
  // write() takes every carriage return for a line end, so "\r\n" becomes two of them;
  // writeString() and printf() pass it through.
  oOFileStream(path, true).write("a\r\n").writeString("b\r\n").printf("c\r").close();
  EXPECT_EQ(oReadFile(path), "a\n\nb\r\nc\r");
}

TEST_F(FileStream, KeepsLinksAndPermissions) {
  const fs::perms kPrivate = fs::perms::owner_read | fs::perms::owner_write;
  fs::permissions(path, kPrivate);
  fs::create_symlink(path, folder / "link");
  // Writing through the link must replace the file it points to, and the new file must take over
  // the old one's permissions.
  oOFileStream(folder / "link", true).write("new").close();
  EXPECT_EQ(oReadFile(path), "new");
  EXPECT_EQ(fs::status(path).permissions(), kPrivate);
}

TEST_F(FileStream, FullDiskIsReportedAndLeavesTheOldFile) {
  rlimit usual;
  getrlimit(RLIMIT_FSIZE, &usual);
  // Past the size limit the system sends SIGXFSZ, which would end the process; ignored, it lets
  // the write fail with an error instead.
  std::signal(SIGXFSZ, SIG_IGN);
  Message error;
  {
    const rlimit small{100, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    // The limit holds for the whole process, so it is lifted before the checks and even if
    // something throws.
    const ScopeExit restore([&] { setrlimit(RLIMIT_FSIZE, &usual); });
    error = oCatchError([&] { save(std::string(1000, 'x')); });
  }
  EXPECT_EQ(error, Message::CannotWriteFile);
  // The error names the real file with links resolved, and the temporary folder may itself lie
  // behind a link.
  EXPECT_EQ(gErrorDetail, "File too large: " + fs::canonical(path).string());
  EXPECT_EQ(oReadFile(path), "old");
  EXPECT_EQ(filesInFolder(), 1);
}

TEST_F(FileStream, NamesWhatCannotBeOpened) {
  EXPECT_EQ(oCatchError([&] { oReadFile(folder / "none"); }), Message::FileNotFound);
  EXPECT_EQ(oCatchError([&] { oReadFile(folder); }), Message::CannotReadFile);
  // A missing parent folder counts as not found, while an existing folder in the file's place
  // counts as not writable.
  EXPECT_EQ(oCatchError([&] { oOFileStream(folder / "no/such", true); }), Message::FileNotFound);
  EXPECT_EQ(oCatchError([&] { oOFileStream(folder, true); }), Message::CannotWriteFile);
}

}  // namespace
