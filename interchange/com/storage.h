// Structured storage: named streams of bytes under a class identifier.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "interchange/com/formats.h"
#include "interchange/com/unknown.h"

enum : uint32_t {
  STGM_READ = 0x0,
  STGM_WRITE = 0x1,
  STGM_READWRITE = 0x2,
  STGM_SHARE_EXCLUSIVE = 0x10,
  STGM_SHARE_DENY_NONE = 0x40,
  STGM_CREATE = 0x1000,  // replaces a stream of that name
};

enum class SeekFrom { Start, Here, End };

struct STATSTG {
  uint64_t cbSize = 0;  // of a stream
  GUID clsid;           // of a storage
};

class IStream : public IUnknown {
 public:
  static constexpr GUID kIid = StandardGuid(0x00C);

  // Reading less than was asked for, at the end, is no failure.
  virtual HRESULT Read(std::span<char> bytes, size_t& read) = 0;
  virtual HRESULT Write(std::string_view bytes, size_t& written) = 0;
  virtual HRESULT Seek(int64_t move, SeekFrom from) = 0;
  virtual HRESULT SetSize(uint64_t size) = 0;
  // At most so many bytes, from the position of each stream on.
  virtual HRESULT CopyTo(IStream& target, uint64_t count) = 0;
  virtual HRESULT Stat(STATSTG& status) = 0;
};

class IStorage : public IUnknown {
 public:
  static constexpr GUID kIid = StandardGuid(0x00B);

  virtual HRESULT CreateStream(std::string_view name, uint32_t mode, Counted<IStream>& stream) = 0;
  virtual HRESULT OpenStream(std::string_view name, uint32_t mode, Counted<IStream>& stream) = 0;
  // The class and all streams, also those that are open.
  virtual HRESULT CopyTo(IStorage& target) = 0;
  virtual HRESULT EnumElements(std::vector<std::string>& names) = 0;
  virtual HRESULT SetClass(const GUID& clsid) = 0;
  virtual HRESULT Stat(STATSTG& status) = 0;
};

Counted<IStream> NewStreamInMemory(std::string bytes = {});  // not called yet

// A stream that is open exclusively cannot be opened again, nor can an open one be replaced.
Counted<IStorage> NewStorageInMemory();
// A copy that refuses all modes that write; null when the original cannot be read.
Counted<IStorage> NewReadOnlyStorage(IStorage& original);  // not called yet

// All of the stream, which is left at its start; none after a failed or short read.
std::optional<std::string> ReadWholeStream(IStream& stream);
// At the stream's position. A short write is a failure.
HRESULT WriteAll(IStream& stream, std::string_view bytes);
// In place of all that it held. Room is made first, so that a full disk leaves the old bytes.
HRESULT ReplaceStreamContents(IStream& stream, std::string_view bytes);
// Creates or replaces a stream, fills and closes it.
HRESULT WriteNewStream(IStorage& storage, std::string_view name, std::string_view bytes);

// Opens a stream for reading, and for writing too where the storage allows it. `fellBack` is set,
// never cleared, when it could not be had exclusively for both.
Counted<IStream> OpenStreamAnyhow(IStorage& storage, std::string_view name,
                                  bool* fellBack = nullptr);

inline HRESULT WriteClassStg(IStorage& storage, const GUID& clsid) {
  return storage.SetClass(clsid);
}
// Writes the stream by which a container names an object whose program it doesn't have.
inline constexpr char kFormatStream[] = "\1CompObj";
HRESULT WriteFmtUserTypeStg(IStorage& storage, CLIPFORMAT format, std::string_view userType);
