/*
 * Checks the in-memory storages and streams, the registry of clipboard formats and the text
 * conversions that other code relies on. The storage tests follow the position, the length and the
 * exclusive lock of a stream from one call to the next, so their steps depend on their order.
 */
#include "interchange/com/storage.h"

#include <gtest/gtest.h>

namespace {

constexpr uint32_t kExclusive = STGM_READWRITE | STGM_SHARE_EXCLUSIVE;

TEST(Storage, AStreamIsOverwrittenInPlaceUntilItIsCut) {
  const Counted<IStream> stream = NewStreamInMemory("abcdef");
  EXPECT_EQ(WriteAll(*stream, "XY"), S_OK);
  EXPECT_EQ(ReadWholeStream(*stream), "XYcdef");
  EXPECT_EQ(stream->SetSize(3), S_OK);
  // Four back from the end of three bytes would be before the start and is refused. One past the
  // end is allowed, and the next write fills the gap at index 3 with a zero byte.
  EXPECT_EQ(stream->Seek(-4, SeekFrom::End), STG_E_INVALIDFUNCTION);
  EXPECT_EQ(stream->Seek(1, SeekFrom::End), S_OK);
  EXPECT_EQ(WriteAll(*stream, "!"), S_OK);
  EXPECT_EQ(ReadWholeStream(*stream), std::string("XYc\0!", 5));
}

TEST(Storage, ExclusiveStreamsAndReadOnlyStoragesRefuse) {
  const Counted<IStorage> storage = NewStorageInMemory();
  Counted<IStream> first, second;
  EXPECT_EQ(storage->OpenStream("a", kExclusive, first), STG_E_FILENOTFOUND);
  ASSERT_EQ(WriteNewStream(*storage, "a", "text"), S_OK);
  ASSERT_EQ(storage->OpenStream("a", kExclusive, first), S_OK);
  EXPECT_FALSE(OpenStreamAnyhow(*storage, "a"));
  EXPECT_EQ(WriteNewStream(*storage, "a", ""), STG_E_ACCESSDENIED);

  bool fellBack = false;
  // Opens although first still locks the stream in the original storage. The stream must also
  // outlive the temporary storage that it came from.
  second = OpenStreamAnyhow(*NewReadOnlyStorage(*storage), "a", &fellBack);
  ASSERT_TRUE(second);
  EXPECT_TRUE(fellBack);
  EXPECT_EQ(ReadWholeStream(*second), "text");
  EXPECT_EQ(WriteAll(*second, "x"), STG_E_ACCESSDENIED);

  // The lock lasts as long as the stream is referenced; releasing it makes the name available
  // again.
  first = nullptr;
  EXPECT_EQ(storage->OpenStream("a", kExclusive, first), S_OK);
}

TEST(Formats, ANameKeepsItsNumber) {
  // Names are matched without regard to case, so this finds the existing number and does not
  // register a new one.
  EXPECT_EQ(RegisterClipboardFormat("embed source"), cfEmbedSource);
  EXPECT_EQ(RegisterClipboardFormat("MathType EF"), cfMathTypeEF);
  const CLIPFORMAT format = RegisterClipboardFormat("Something New");
  EXPECT_GT(format, cfMathTypeEF);
  EXPECT_EQ(ClipboardFormatName(format), "Something New");
  EXPECT_EQ(ClipboardFormatName(CF_TEXT), "");
}

TEST(WideText, IsCutWithoutATerminator) {
  char16_t wide[3];
  EXPECT_TRUE(CopyAnsiToWide(wide, "a€"));
  EXPECT_EQ(std::u16string(wide), u"a\u20AC");
  // Three characters fill the array and leave no room for the terminator, so the copy reports
  // failure and the text must be read with an explicit length.
  EXPECT_FALSE(CopyAnsiToWide(wide, "abc"));
  EXPECT_EQ(std::u16string(wide, 3), u"abc");
  EXPECT_FALSE(CopyAnsiToWide(wide, "\xFF"));
  char bytes[4];
  // The euro sign takes three bytes in UTF-8 and the terminator a fourth. With an a before it,
  // five would be needed.
  EXPECT_TRUE(WideToMultiByteCopy(bytes, u"€"));
  EXPECT_STREQ(bytes, "€");
  EXPECT_FALSE(WideToMultiByteCopy(bytes, u"a€"));
}

}  // namespace
