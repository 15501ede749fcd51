#include "interchange/clipboard/compound_file.h"

#include <algorithm>
#include <cctype>
#include <span>

#include "interchange/com/bytes.h"

namespace {

constexpr std::string_view kSignature = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1";
constexpr uint16_t kMinorVersion = 0x3E, kMajorVersion = 3, kLowByteFirst = 0xFFFE;
constexpr uint16_t kSectorShift = 9, kSmallSectorShift = 6;
constexpr size_t kSectorSize = 1 << kSectorShift;
constexpr size_t kLinksInSector = kSectorSize / sizeof(uint32_t);
constexpr uint32_t kLeastLargeStream = 4096;
constexpr size_t kMostTableSectors = 109;  // that the header can list
constexpr size_t kNameSize = 64, kEntrySize = 128;

constexpr uint32_t kNone = 0xFFFFFFFF, kEndOfChain = 0xFFFFFFFE, kTableSector = 0xFFFFFFFD;

size_t CountOfUnits(size_t size, size_t unit) { return (size + unit - 1) / unit; }

std::string Padded(std::string bytes, size_t unit, char filler = '\0') {
  bytes.resize(CountOfUnits(bytes.size(), unit) * unit, filler);
  return bytes;
}

// Sectors of one size, and the table that links each to the next of its chain.
struct Sectors {
  // Answers the first sector of the chain.
  uint32_t add(std::string_view chain) {
    if (chain.empty()) return kEndOfChain;
    const auto first = uint32_t(links.size());
    bytes += Padded(std::string(chain), size);
    while (links.size() < bytes.size() / size) links.push_back(uint32_t(links.size() + 1));
    links.back() = kEndOfChain;
    return first;
  }

  std::string table() const {
    std::string text;
    for (const uint32_t link : links) text += LowFirst(link);
    return Padded(text, kSectorSize, char(kNone));
  }

  size_t size;
  std::string bytes;
  std::vector<uint32_t> links;
};

struct Entry {
  enum Type : uint8_t { Unused = 0, Stream = 2, Root = 5 };

  std::string bytes() const {
    constexpr char kBlack = 1;
    constexpr size_t kStateAndTimes = 20;
    std::string wide;
    for (const unsigned char letter : name + '\0') wide += LowFirst(uint16_t{letter});
    return Padded(Padded(wide, kNameSize) + LowFirst(uint16_t(type == Unused ? 0 : wide.size())) +
                      char(type) + kBlack + LowFirst(left) + LowFirst(right) + LowFirst(child) +
                      GuidBytes(clsid) + std::string(kStateAndTimes, '\0') + LowFirst(start) +
                      LowFirst(size),
                  kEntrySize);
  }

  std::string name;
  Type type = Unused;
  uint32_t start = 0;
  uint32_t size = 0;
  GUID clsid;
  uint32_t left = kNone, right = kNone, child = kNone;
};

bool ComesFirst(std::string_view a, std::string_view b) {
  const auto upper = [](unsigned char letter) { return std::toupper(letter); };
  if (a.size() != b.size()) return a.size() < b.size();
  return std::ranges::lexicographical_compare(a, b, {}, upper, upper);
}

// Links the sorted entries [from, to) into a search tree, and answers its top.
uint32_t LinkAsTree(std::span<Entry> entries, uint32_t from, uint32_t to) {
  if (from == to) return kNone;
  const uint32_t middle = (from + to) / 2;
  entries[middle].left = LinkAsTree(entries, from, middle);
  entries[middle].right = LinkAsTree(entries, middle + 1, to);
  return middle;
}

std::string DirectoryOf(std::vector<Entry> entries) {
  entries.front().child = LinkAsTree(entries, 1, uint32_t(entries.size()));
  while (entries.size() * kEntrySize % kSectorSize != 0) entries.emplace_back();
  std::string directory;
  for (const Entry& entry : entries) directory += entry.bytes();
  return directory;
}

struct Chain {
  uint32_t start;
  uint32_t count;
};

std::string Header(uint32_t directory, Chain table, Chain smallTable) {
  constexpr size_t kReserved = 10;
  std::string header = std::string(kSignature) + GuidBytes({});
  for (const uint16_t field :
       {kMinorVersion, kMajorVersion, kLowByteFirst, kSectorShift, kSmallSectorShift})
    header += LowFirst(field);
  header.append(kReserved, '\0');
  for (const uint32_t field : {table.count, directory, 0u, kLeastLargeStream, smallTable.start,
                               smallTable.count, kEndOfChain, 0u})
    header += LowFirst(field);
  for (uint32_t i = 0; i < table.count; ++i) header += LowFirst(table.start + i);
  return Padded(header, kSectorSize, char(kNone));
}

}  // namespace

HRESULT WriteCompoundFile(IStorage& storage, std::string& file) {
  STATSTG status;
  std::vector<std::string> names;
  if (const HRESULT result = storage.Stat(status); Failed(result)) return result;
  if (const HRESULT result = storage.EnumElements(names); Failed(result)) return result;
  std::ranges::sort(names, ComesFirst);

  Sectors large{kSectorSize}, small{1 << kSmallSectorShift};
  std::vector<Entry> entries(1);
  for (const std::string& name : names) {
    if (name.size() >= kNameSize / sizeof(char16_t)) return E_INVALIDARG;
    const Counted<IStream> stream = OpenStreamAnyhow(storage, name);
    const std::optional<std::string> bytes = stream ? ReadWholeStream(*stream) : std::nullopt;
    if (!bytes) return STG_E_READFAULT;
    Sectors& home = bytes->size() < kLeastLargeStream ? small : large;
    entries.push_back({name, Entry::Stream, home.add(*bytes), uint32_t(bytes->size())});
  }
  // The small sectors are together the root's own stream.
  entries.front() = {"Root Entry", Entry::Root, large.add(small.bytes),
                     uint32_t(small.bytes.size()), status.clsid};
  const Chain smallTable{large.add(small.table()), uint32_t(small.table().size() / kSectorSize)};
  const uint32_t directory = large.add(DirectoryOf(std::move(entries)));

  // The table lists its own sectors too.
  const Chain table{uint32_t(large.links.size()),
                    uint32_t(CountOfUnits(large.links.size(), kLinksInSector - 1))};
  if (table.count > kMostTableSectors) return STG_E_MEDIUMFULL;
  large.links.insert(large.links.end(), table.count, kTableSector);
  file = Header(directory, table, smallTable) + large.bytes + large.table();
  return S_OK;
}
