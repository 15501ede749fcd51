// Streams and storages whose bytes lie in memory.

#include <algorithm>
#include <map>
#include <memory>

#include "interchange/com/storage.h"

namespace {

constexpr uint64_t kLargestStream = INT32_MAX;

constexpr bool Writes(uint32_t mode) { return mode & (STGM_WRITE | STGM_READWRITE); }
// STGM_READ is 0 and can't be tested as a bit, so reading is allowed unless the mode is for
// writing only. Mode 0x12 both reads and writes; 0x11 only writes.
constexpr bool Reads(uint32_t mode) { return !(mode & STGM_WRITE); }
constexpr bool IsExclusive(uint32_t mode) { return mode & STGM_SHARE_EXCLUSIVE; }

// The bytes of a stream, which outlast its being open.
struct Element {
  std::string bytes;
  // Counted by the constructor and destructor of MemoryStream. A stream thus closes when its last
  // reference goes, and until then CreateStream won't replace it.
  int opened = 0;
  bool exclusive = false;  // while it is open
};

class MemoryStream final : public CountedObject<IStream> {
 public:
  MemoryStream(std::shared_ptr<Element> element, uint32_t mode)
      : element_(std::move(element)), mode_(mode) {
    ++element_->opened;
    // Streams open on one element at the same time agree on this, since OpenStream lets no
    // exclusive one in beside another. The value left after closing does no harm: it is looked at
    // only while `opened` isn't 0.
    element_->exclusive = IsExclusive(mode);
  }
  ~MemoryStream() override { --element_->opened; }

  HRESULT Read(std::span<char> bytes, size_t& read) override {
    read = 0;
    if (!Reads(mode_)) return STG_E_ACCESSDENIED;
    read = take(bytes.size()).copy(bytes.data(), bytes.size());
    return S_OK;
  }

  HRESULT Write(std::string_view bytes, size_t& written) override {
    written = 0;
    // Grows the bytes where needed but never cuts them: 4 bytes written at position 8 of 10 give
    // 12, and at position 2 they leave 10. A gap left by seeking past the end fills with zeros.
    // SetSize also checks the mode and the limit, so a refused write changes nothing.
    const HRESULT result = SetSize(std::max(element_->bytes.size(), position_ + bytes.size()));
    if (Failed(result)) return result;
    written = bytes.copy(element_->bytes.data() + position_, bytes.size());
    position_ += written;
    return S_OK;
  }

  HRESULT Seek(int64_t move, SeekFrom from) override {
    const int64_t origin = from == SeekFrom::Start  ? 0
                           : from == SeekFrom::Here ? position_
                                                    : element_->bytes.size();
    // Compared without adding `move` to the origin first, as that sum could overflow. From
    // position 5 a move of -5 reaches the start and -6 is refused. Going past the end of the bytes
    // is allowed, up to the limit.
    if (move < -origin || move > int64_t(kLargestStream) - origin) return STG_E_INVALIDFUNCTION;
    position_ = origin + move;
    return S_OK;
  }

  HRESULT SetSize(uint64_t size) override {
    if (!Writes(mode_)) return STG_E_ACCESSDENIED;
    if (size > kLargestStream) return STG_E_MEDIUMFULL;
    element_->bytes.resize(size);
    return S_OK;
  }

  HRESULT CopyTo(IStream& target, uint64_t count) override {
    if (!Reads(mode_)) return STG_E_ACCESSDENIED;
    return WriteAll(target, std::string(take(count)));  // a copy: the target may share the bytes
  }

  HRESULT Stat(STATSTG& status) override {
    status = {.cbSize = element_->bytes.size()};
    return S_OK;
  }

 private:
  // Moves the position over what it gives. The view points into the element, so it must be used
  // before the bytes change.
  std::string_view take(size_t count) {
    const std::string_view all = element_->bytes;
    // The position can lie past the end after a Seek, or after another stream on the element has
    // shortened it. substr would throw there; clamped, it gives an empty view.
    const std::string_view taken = all.substr(std::min(position_, all.size()), count);
    position_ += taken.size();
    return taken;
  }

  // Shared with the storage, so an open stream can outlive the storage it came from.
  const std::shared_ptr<Element> element_;
  const uint32_t mode_;
  size_t position_ = 0;
};

class MemoryStorage final : public CountedObject<IStorage> {
 public:
  HRESULT CreateStream(std::string_view name, uint32_t mode, Counted<IStream>& stream) override {
    stream = nullptr;
    if (readOnly) return STG_E_ACCESSDENIED;
    // For a new name this inserts a null entry, which passes both checks and is filled below. The
    // early returns happen only for entries that exist, so OpenStream and CopyTo can dereference
    // what they find.
    std::shared_ptr<Element>& element = elements_[std::string(name)];
    if (element && !(mode & STGM_CREATE)) return STG_E_FILEALREADYEXISTS;
    if (element && element->opened) return STG_E_ACCESSDENIED;
    element = std::make_shared<Element>();
    stream = new MemoryStream(element, mode);
    return S_OK;
  }

  HRESULT OpenStream(std::string_view name, uint32_t mode, Counted<IStream>& stream) override {
    stream = nullptr;
    const auto found = elements_.find(name);
    if (found == elements_.end()) return STG_E_FILENOTFOUND;
    const Element& element = *found->second;
    // Two shared openings go together; an exclusive one is refused beside a shared one, whichever
    // came first.
    const bool taken = element.opened && (element.exclusive || IsExclusive(mode));
    if (taken || (readOnly && Writes(mode))) return STG_E_ACCESSDENIED;
    stream = new MemoryStream(found->second, mode);
    return S_OK;
  }

  HRESULT CopyTo(IStorage& target) override {
    // Copying onto itself would replace each element while its bytes were still being written
    // from.
    if (&target == this) return STG_E_ACCESSDENIED;
    // Stops at the first failure, leaving the streams copied so far in the target. Streams that
    // only the target has stay there.
    for (const auto& [name, element] : elements_)
      if (const HRESULT result = WriteNewStream(target, name, element->bytes); Failed(result))
        return result;
    return target.SetClass(clsid_);
  }

  HRESULT EnumElements(std::vector<std::string>& names) override {
    names.clear();
    for (const auto& [name, element] : elements_) names.push_back(name);
    return S_OK;
  }

  HRESULT SetClass(const GUID& clsid) override {
    if (readOnly) return STG_E_ACCESSDENIED;
    clsid_ = clsid;
    return S_OK;
  }

  HRESULT Stat(STATSTG& status) override {
    status = {.clsid = clsid_};
    return S_OK;
  }

  bool readOnly = false;

 private:
  GUID clsid_;
  // std::less<> lets OpenStream look up a string_view without building a string.
  std::map<std::string, std::shared_ptr<Element>, std::less<>> elements_;
};

}  // namespace

Counted<IStream> NewStreamInMemory(std::string bytes) {
  return new MemoryStream(std::make_shared<Element>(Element{std::move(bytes)}), STGM_READWRITE);
}

Counted<IStorage> NewStorageInMemory() { return new MemoryStorage; }

Counted<IStorage> NewReadOnlyStorage(IStorage& original) {
  auto* copy = new MemoryStorage;
  // A new object has a count of 0. Holding it here keeps it alive should CopyTo take and drop a
  // reference, and frees it when the copy fails.
  Counted<IStorage> storage = copy;
  if (Failed(original.CopyTo(*copy))) return nullptr;
  // Only now, since CreateStream and SetClass would have refused the copy itself.
  copy->readOnly = true;
  return storage;
}
