/*
 * Turns a picture into printable records and back. Writing puts out the bitmap or metafile, the
 * size, a PNG rendering and the end mark, with BeginRecord stating the lengths that ReadData later
 * checks. Reading looks up each type in kRecordKinds, decodes its data by the form given there and
 * calls the loader, until one has filled the picture. The size record fills nothing; it sets
 * gPendingPictureSize, which the monochrome and PNG loaders need, so it must come before them.
 */
#include "interchange/pictures/codec.h"

#include <algorithm>

#include "boxes/code/code_letters.h"
#include "interchange/pictures/conversions.h"
#include "interchange/pictures/png.h"
#include "platform/metafile/dib.h"
#include "platform/metafile/format.h"
#include "portable/runtime/error.h"
#include "portable/runtime/streams.h"
#include "portable/ui/ports/pixmap.h"

namespace {

using code::kSeparator;
using platform::Size;

constexpr char kDibRecord = 'D', kMetafileRecord = 'M', kEnhMetafileRecord = 'E';
constexpr char kSizeRecord = '1', kMonochromeRecord = '2', kPngRecord = '3', kEndRecord = '9';

// Twelve groups of five digits fill a line exactly, so no separator falls inside a group.
// ReadBase85 relies on this, and a new length must stay a multiple of kGroupLength.
constexpr size_t kLineLength = 60;
constexpr size_t kWordBytes = 4;
constexpr size_t kGroupLength = 5;
// Five digits hold any 32-bit word, since 85 to the fifth power is 4437053125 and 2 to the 32nd is
// 4294967296. Written digits run from '!' to 'u'.
constexpr uint32_t kBase = 85;
constexpr char kZeroDigit = '!';
constexpr char kLastGroupStart = 'y';
constexpr int kDibBits = 24;
constexpr int kUnusedSizeValues = 3;
constexpr int kLongestSide = 32767;

// Rounds up: 4 bytes make one word, 5 bytes make (5 + 3) / 4 = 2.
constexpr size_t WordCount(size_t bytes) { return (bytes + kWordBytes - 1) / kWordBytes; }
// Byte 0 goes to the lowest eight bits, or to the highest when swapped (shift 24). Writer and
// reader share this, which keeps them inverse.
constexpr int ShiftOfByte(size_t index, bool swapped) {
  return int(8 * (swapped ? kWordBytes - 1 - index : index));
}

[[noreturn]] void RaiseDamaged() { oRaiseError(Message::DamagedNotebook); }

// ---- Writing

void BeginRecord(oOStream& out, std::string_view separator, char type, size_t characters,
                 size_t bytes) {
  // The counts are written as int, so data too long for that are refused before the record begins.
  // Separators within the data are not counted.
  if (characters > INT32_MAX) oRaiseError(Message::AllocationTooLarge);
  out.write(separator).writeChar(type);
  out.writeCompactInt(int(characters)).writeCompactInt(int(bytes)).write(separator);
}

// A short last word is filled up with zero bits. Digits come out lowest first, so the group is
// filled from its end: the bytes 1, 0, 0, 0 unswapped make the value 1, written as four '!' and
// one '"'.
void EncodeWord(std::string_view bytes, bool swapped, char* group) {
  uint32_t value = 0;
  for (size_t i = 0; i < bytes.size(); ++i)
    value |= uint32_t{uint8_t(bytes[i])} << ShiftOfByte(i, swapped);
  for (size_t i = kGroupLength; i-- > 0; value /= kBase)
    group[i] = char(kZeroDigit + value % kBase);
}

void WriteWinUfoRecord(oOStream& out, std::string_view separator, const WinUfo& picture) {
  if (picture.bitmap()) {
    const std::string dib = platform::DibFromBitmap(*picture.bitmap(), kDibBits);
    WritePictureRecordBase85(out, separator, kDibRecord, dib, false);
  } else if (const MetafilePicture* drawing = picture.metafile()) {
    // The order of map mode, width, height and metafile is the one that LoadMetafilePicture reads.
    platform::wmf::Fields data;
    data.doubleWord(drawing->mapMode).doubleWord(drawing->extent.width);
    data.doubleWord(drawing->extent.height).raw(drawing->metafile.bytes());
    WritePictureRecordBase85(out, separator, kMetafileRecord, data.bytes, false);
  }
}

void WriteSizeRecord(oOStream& out, std::string_view separator, Size size) {
  oOMemoryStream data;
  data.writeCompactInt(size.width).writeCompactInt(size.height);
  for (int i = 0; i < kUnusedSizeValues; ++i) data.writeCompactInt(-1);
  WritePictureRecordRaw(out, separator, kSizeRecord, data.takeBuffer());
}

// The record is an extra, so it is left out when it cannot be made. A failure to write it counts.
void WritePngRecord(oOStream& out, std::string_view separator, const WinUfo& picture, Size size) {
  std::string png;
  const Message error = oCatchError([&] {
    platform::Bitmap pixels = picture.render(size);
    if (!pixels.valid()) oRaiseError(Message::AllocationTooLarge);
    oPixMap rows(ToBoxRect(pixels.bounds()), kPointScale, PixelKind::Bgr24);
    rows.bitmap() = std::move(pixels);
    png = WritePng({size, rows.readPixels()});
  });
  if (error != Message::None) return ClearErrorDetail();
  WritePictureRecordBase85(out, separator, kPngRecord, png, true);
}

// ---- Reading

// Of the last size record, even if that belonged to an earlier picture.
Size gPendingPictureSize;

// Both sides must lie between 1 and 32767. The loaders ask this before they make a pixel map of
// that size.
bool HasPendingSize() {
  const auto [width, height] = gPendingPictureSize;
  return std::min(width, height) > 0 && std::max(width, height) <= kLongestSide;
}

BoxRect PendingBox() {
  const auto [width, height] = gPendingPictureSize;
  return {0, 0, width, height, height, height};
}

void LoadPictureSize(WinUfo&, std::string_view data) {
  oIMemoryStream in(data);
  // Braces fix the order of the two reads, width before height; the values behind them stay
  // unread.
  gPendingPictureSize = {in.readCompactInt(), in.readCompactInt()};
}

void LoadMonochromePicture(WinUfo& picture, std::string_view data) {
  // Data too short for the size are passed over. The picture stays empty, so a later record can
  // still fill it.
  if (!HasPendingSize() || data.size() < oPixMap::monochromeLength(gPendingPictureSize)) return;
  oPixMap pixMap(PendingBox(), kPointScale, PixelKind::Mono);
  pixMap.fromMonochromeBits(data);
  picture.loadPixMap(pixMap);
}

void LoadPngPicture(WinUfo& picture, std::string_view data) {
  if (!HasPendingSize()) return;
  const PixelRows pixels = ReadPngIntoPixels(data, gPendingPictureSize);
  oPixMap pixMap(PendingBox(), ScaleOfResolution(gDisplayMetrics.physDpi), PixelKind::Bgr24);
  pixMap.writePixels(pixels.bytes);
  picture.loadPixMap(pixMap);
}

void LoadMetafilePicture(WinUfo& picture, std::string_view data) {
  platform::wmf::Reader in(data);
  const int mapMode = in.signedDoubleWord();
  // Braces matter here too: they make the width be read before the height.
  const Size extent{in.signedDoubleWord(), in.signedDoubleWord()};
  if (const auto metafile = platform::Metafile::fromBytes(in.rest()))
    picture.setMetafile(MetafilePicture{*metafile, extent, mapMode});
}

void LoadEnhMetafilePicture(WinUfo& picture, std::string_view data) {
  picture.setMetafile(EnhMetafileToMetafilePict(data));
}

void LoadDibPicture(WinUfo& picture, std::string_view data) {
  const auto parts = platform::SplitDib(data);
  // Other depths and rows stored from the top are ignored, which leaves the picture empty.
  if (parts && parts->bitsPerPixel == kDibBits && !parts->topDown) picture.loadDib(data);
}

enum class Form { Raw, Stored, Swapped };

struct RecordKind {
  char type;
  Form form;
  void (*load)(WinUfo& picture, std::string_view data);
};

// The form must agree with the writer: PNG data are written swapped, bitmaps and metafiles
// unswapped, the size raw. Any type absent here is skipped by its character count.
constexpr RecordKind kRecordKinds[] = {
    {kSizeRecord, Form::Raw, LoadPictureSize},
    {kMonochromeRecord, Form::Raw, LoadMonochromePicture},
    {kPngRecord, Form::Swapped, LoadPngPicture},
    {kMetafileRecord, Form::Stored, LoadMetafilePicture},
    {kEnhMetafileRecord, Form::Stored, LoadEnhMetafilePicture},
    {kDibRecord, Form::Stored, LoadDibPicture},
};

// The next character outside separators, or the end.
int NextCharacter(oIStream& in) {
  // On a separator, the inner loop runs to its closing mark or to the end, and the outer one then
  // takes the next character. Several separators in a row are passed in the same way.
  int c = in.readChar();
  for (; c == kSeparator; c = in.readChar()) do
      c = in.readChar();
    while (c != kSeparator && c != oIStream::kEnd);
  return c;
}

int Needed(int character) {
  if (character == oIStream::kEnd) RaiseDamaged();
  return character;
}

// Data grow as they come, so a count alone takes no memory.
std::string ReadRaw(oIStream& in, size_t count) {
  std::string data;
  while (data.size() < count) data += char(Needed(NextCharacter(in)));
  return data;
}

std::string ReadBase85(oIStream& in, size_t count, bool swapped) {
  std::string data;
  // The space reserved is limited by what the stream still holds, so a damaged count cannot claim
  // a huge block. The extra word leaves room for the padding of the last group.
  if (const auto* text = dynamic_cast<const oIMemoryStream*>(&in))
    data.reserve(std::min(count + kWordBytes, text->bytesLeft()));
  while (data.size() < count) {
    // Characters that cannot start a group are passed over.
    int first = 0;
    while (first < kZeroDigit || first > kLastGroupStart) first = Needed(NextCharacter(in));
    uint32_t value = first - kZeroDigit;
    // The first digit weighs most. These four are read directly, because a group is not split by a
    // separator.
    for (size_t i = 1; i < kGroupLength; ++i)
      value = value * kBase + (Needed(in.readChar()) - kZeroDigit);
    for (size_t i = 0; i < kWordBytes; ++i) data += char(value >> ShiftOfByte(i, swapped));
  }
  // Cuts the padding: 5 bytes come as two groups, which decode to 8, and the last 3 are dropped.
  data.resize(count);
  return data;
}

std::string ReadData(oIStream& in, Form form) {
  const int64_t characters = in.readCompactInt();
  const int64_t bytes = in.readCompactInt();
  // The negative test comes first, since WordCount takes an unsigned number. In base 85, 5 bytes
  // must be announced with 10 characters.
  if (bytes < 0 ||
      characters != (form == Form::Raw ? bytes : int64_t(kGroupLength * WordCount(bytes))))
    RaiseDamaged();
  return form == Form::Raw ? ReadRaw(in, bytes) : ReadBase85(in, bytes, form == Form::Swapped);
}

// False when the picture's text stops in it.
bool SkipUnknownRecord(oIStream& in) {
  int left = in.readCompactInt();
  in.readCompactInt();
  // Only printable characters other than the space lower the count, so blanks and line breaks
  // between them do no harm.
  while (left > 0) {
    const int c = NextCharacter(in);
    if (c < 0 || c > INT8_MAX) return false;
    if (c >= '!' && c <= '~') --left;
  }
  return true;
}

}  // namespace

void WritePictureRecordBase85(oOStream& out, std::string_view separator, char type,
                              std::string_view data, bool swapped) {
  BeginRecord(out, separator, type, kGroupLength * WordCount(data.size()), data.size());
  char line[kLineLength];
  size_t length = 0;
  for (size_t at = 0; at < data.size(); at += kWordBytes) {
    EncodeWord(data.substr(at, kWordBytes), swapped, line + length);
    length += kGroupLength;
    // The exchange hands over the full length and starts the next line at zero. Data of 48 bytes
    // fill one line exactly and so end with a separator, which the reader skips.
    if (length == kLineLength) out.write({line, std::exchange(length, 0)}).write(separator);
  }
  out.write({line, length});
}

void WritePictureRecordRaw(oOStream& out, std::string_view separator, char type,
                           std::string_view data) {
  BeginRecord(out, separator, type, data.size(), data.size());
  // The strict comparison keeps the last line, even one of 60 characters, for the write below, so
  // no separator follows it.
  for (; data.size() > kLineLength; data.remove_prefix(kLineLength))
    out.write(data.substr(0, kLineLength)).write(separator);
  out.write(data);
}

void WritePictureRecords(oOStream& out, std::string_view lineBreak, const WinUfo& picture,
                         PictureEncoding encoding) {
  const std::string separator = kSeparator + std::string(lineBreak) + kSeparator;
  const PictureSize size = GetWinUfoSize(picture);
  if (encoding.data) WriteWinUfoRecord(out, separator, picture);
  WriteSizeRecord(out, separator, {size.width, size.height});
  if (encoding.png) WritePngRecord(out, separator, picture, {size.width, size.height});
  out.write(separator).writeChar(kEndRecord);
}

OwnedPicture ReadPictureRecords(oIStream& in) {
  auto picture = std::make_unique<WinUfo>();
  for (int type; (type = NextCharacter(in)) != kEndRecord && type != oIStream::kEnd;) {
    // Data of a known type are read even when the picture is already filled, because the stream
    // has to reach the next record.
    const auto* kind = std::ranges::find(kRecordKinds, type, &RecordKind::type);
    if (kind == std::end(kRecordKinds)) {
      // Text that stops here ends the reading, but a picture already loaded is still returned.
      if (!SkipUnknownRecord(in)) break;
    } else if (const std::string data = ReadData(in, kind->form); picture->isEmpty()) {
      kind->load(*picture, data);
    }
  }
  if (picture->isEmpty()) RaiseDamaged();
  return picture;
}
