#include "boxes/picture.h"

#include <algorithm>
#include <string>
#include <vector>

#include "boxes/code_letters.h"
#include "portable/runtime/error.h"
#include "portable/runtime/streams.h"

namespace {

constexpr char kSizeRecord = '1';
constexpr char kMonochromeRecord = '2';
constexpr char kEndRecord = '9';
constexpr std::size_t kLineLength = 60;
constexpr int kMaxSide = 32000;

struct PictureRecord {
  char type;
  int byteCount;
  std::string characters;
};

PictureRecord ReadRecord(oIStream& in, char type) {
  const int characterCount = code::ReadNumber(in);
  PictureRecord record{type, code::ReadNumber(in), {}};
  const bool blanksCount = type == kSizeRecord || type == kMonochromeRecord;
  while (std::ssize(record.characters) < characterCount)
    if (const char c = code::ReadCharacter(in); c != ' ' || blanksCount) record.characters += c;
  return record;
}

PictureSize SizeInRecord(const PictureRecord& record) {
  oIMemoryStream in(record.characters);
  const int width = std::clamp(code::ReadNumber(in), 0, kMaxSide);
  const int height = std::clamp(code::ReadNumber(in), 0, kMaxSide);
  return {width, height, height};
}

class StoredPicture : public ExprPicture {
 public:
  explicit StoredPicture(oIStream& in) {
    for (char type; (type = code::ReadCharacter(in)) != kEndRecord;) {
      records_.push_back(ReadRecord(in, type));
      if (type == kSizeRecord) size_ = SizeInRecord(records_.back());
    }
    if (std::ranges::count(records_, kSizeRecord, &PictureRecord::type) == std::ssize(records_))
      oRaiseError(Message::DamagedNotebook);
  }

  PicturePtr clone() const override { return std::make_unique<StoredPicture>(*this); }
  PictureSize size() const override { return size_; }

  // A record that was left out could not be made again, so the encoding is not asked.
  void write(oOStream& out, std::string_view lineBreak, PictureEncoding) const override {
    const std::string separator = code::kSeparator + std::string(lineBreak) + code::kSeparator;
    for (const auto& [type, byteCount, characters] : records_) {
      out.write(separator).writeChar(type);
      out.writeCompactInt(static_cast<int>(characters.size())).writeCompactInt(byteCount);
      for (std::size_t at = 0; at < characters.size(); at += kLineLength)
        out.write(separator).write(std::string_view(characters).substr(at, kLineLength));
    }
    out.write(separator).writeChar(kEndRecord);
  }

 private:
  std::vector<PictureRecord> records_;
  PictureSize size_;
};

}  // namespace

PicturePtr ReadStoredPicture(oIStream& in) { return std::make_unique<StoredPicture>(in); }
