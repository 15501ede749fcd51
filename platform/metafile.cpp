/*
 * Walks a metafile record by record, both to check the bytes once, when a Metafile is made from
 * them, and to pick out the comments later.
 */
#include "platform/metafile.h"

#include "platform/metafile_format.h"

namespace platform {

using namespace wmf;

bool wmf::ForEachRecord(std::string_view metafile,
                        const std::function<void(Record, Reader&)>& visit) {
  Reader in(metafile);
  in.bytes(kHeaderWords * kWord);
  for (;;) {
    const size_t words = in.doubleWord();
    const auto record = Record(in.word());
    // The length counts the record's own head, so a smaller one would wrap around in the
    // subtraction below.
    if (!in.ok() || words < kRecordHeadWords) return false;
    if (record == Record::End) return true;
    // The visitor gets a reader of this record alone, so reading too much or too little cannot
    // shift the next one.
    Reader fields(in.bytes((words - kRecordHeadWords) * kWord));
    if (!in.ok()) return false;
    visit(record, fields);
  }
}

std::optional<Metafile> Metafile::fromBytes(std::string_view bytes) {
  if (bytes.size() >= kPlaceableBytes && Reader(bytes).doubleWord() == kPlaceableKey)
    bytes.remove_prefix(kPlaceableBytes);
  Reader header(bytes);
  const int place = header.word();
  const size_t headerWords = header.word();
  if ((place != kInMemory && place != kOnDisk) || headerWords != kHeaderWords ||
      !ForEachRecord(bytes, [](Record, Reader&) {}))
    return std::nullopt;
  return Metafile(std::string(bytes));
}

// The views point into `bytes_` and last no longer than this object's bytes.
std::vector<std::string_view> Metafile::comments() const {
  std::vector<std::string_view> found;
  ForEachRecord(bytes_, [&](Record record, Reader& in) {
    if (record != Record::Escape || in.word() != kCommentEscape) return;
    const std::string_view payload = in.bytes(in.word());
    if (in.ok()) found.push_back(payload);
  });
  return found;
}

}  // namespace platform
