/*
 * Builds whole-stream reading and writing on the single calls of IStream and IStorage, and writes
 * the stream that describes an object's format. A step that fails ends the work, and its result
 * goes back to the caller. WriteAll turns a short write into a failure, and the functions that
 * store bytes all go through it.
 */
#include "interchange/com/storage.h"

#include "interchange/com/bytes.h"

namespace {

// Tried in this order: writing matters more than exclusiveness, so a shared stream that can be
// written comes before an exclusive one that can't.
constexpr uint32_t kOpeningModes[] = {
    STGM_READWRITE | STGM_SHARE_EXCLUSIVE,
    STGM_READWRITE | STGM_SHARE_DENY_NONE,
    STGM_READ | STGM_SHARE_EXCLUSIVE,
    STGM_READ | STGM_SHARE_DENY_NONE,
};

constexpr std::string_view kFormatStreamStart("\x01\x00\xFE\xFF\x03\x0A\x00\x00\xFF\xFF\xFF\xFF",
                                              12);
constexpr int32_t kStandardFormatFollows = -1;

// Its length, then the text with a terminator; an empty text is only the length 0.
std::string CountedText(std::string_view text) {
  if (text.empty()) return LowFirst(uint32_t(0));
  // The length counts the terminator: "Native" is stored as 7, six letters and a zero byte.
  return LowFirst(uint32_t(text.size() + 1)) + std::string(text) + '\0';
}

// A named format is stored as its name. A nameless one has -1 in place of the length and then its
// number, so CF_TEXT gives -1, 1. Format 0 becomes an empty text.
std::string FormatField(CLIPFORMAT format) {
  const std::string name = ClipboardFormatName(format);
  if (!name.empty() || !format) return CountedText(name);
  return LowFirst(kStandardFormatFollows) + LowFirst(uint32_t(format));
}

}  // namespace

std::optional<std::string> ReadWholeStream(IStream& stream) {
  STATSTG status;
  if (Failed(stream.Stat(status)) || Failed(stream.Seek(0, SeekFrom::Start))) return std::nullopt;

  // Piece by piece, since the size is only what the stream claims.
  std::string bytes;
  char piece[4096];
  while (bytes.size() < status.cbSize) {
    size_t read = 0;
    // Reading nothing before the claimed size is reached counts as failure; without that test the
    // loop would never end. A stream of 5000 bytes takes two full reads, of 4096 and 904.
    if (Failed(stream.Read(piece, read)) || read == 0) return std::nullopt;
    bytes.append(piece, read);
  }
  stream.Seek(0, SeekFrom::Start);
  return bytes;
}

HRESULT WriteAll(IStream& stream, std::string_view bytes) {
  size_t written = 0;
  if (const HRESULT result = stream.Write(bytes, written); Failed(result)) return result;
  return written == bytes.size() ? S_OK : STG_E_MEDIUMFULL;
}

HRESULT ReplaceStreamContents(IStream& stream, std::string_view bytes) {
  STATSTG status;
  HRESULT result = stream.Stat(status);
  if (Succeeded(result) && status.cbSize < bytes.size()) result = stream.SetSize(bytes.size());
  if (Succeeded(result)) result = stream.Seek(0, SeekFrom::Start);
  if (Succeeded(result)) result = WriteAll(stream, bytes);
  // Cuts off what is left of longer old contents. With 4 bytes in place of 10, nothing grows, 4
  // are written and the other 6 go here.
  return Failed(result) ? result : stream.SetSize(bytes.size());
}

HRESULT WriteNewStream(IStorage& storage, std::string_view name, std::string_view bytes) {
  Counted<IStream> stream;
  const HRESULT result =
      storage.CreateStream(name, STGM_CREATE | STGM_SHARE_EXCLUSIVE | STGM_WRITE, stream);
  return Failed(result) ? result : WriteAll(*stream, bytes);
}

Counted<IStream> OpenStreamAnyhow(IStorage& storage, std::string_view name, bool* fellBack) {
  for (const uint32_t mode : kOpeningModes) {
    Counted<IStream> stream;
    if (Succeeded(storage.OpenStream(name, mode, stream))) return stream;
    // Set at the first refusal, so it is also true when no mode works and the answer is null.
    if (fellBack) *fellBack = true;
  }
  return nullptr;
}

HRESULT WriteFmtUserTypeStg(IStorage& storage, CLIPFORMAT format, std::string_view userType) {
  STATSTG status;
  // The class comes from the storage, so it must be set there before this call.
  if (const HRESULT result = storage.Stat(status); Failed(result)) return result;
  const std::string noProgramName = CountedText("");
  return WriteNewStream(storage, kFormatStream,
                        std::string(kFormatStreamStart) + GuidBytes(status.clsid) +
                            CountedText(userType) + FormatField(format) + noProgramName);
}
