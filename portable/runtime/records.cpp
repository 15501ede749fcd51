/*
 * Splits a stream into tagged records and hands the stream to the handler found for each tag, or
 * skips the record. Handlers take over right after the tag and must consume their record, since
 * the next tag is read from wherever they stop. A separate part decodes Base64.
 */
#include "portable/runtime/records.h"

#include <algorithm>
#include <vector>

namespace {

struct TaggedHandler {
  std::string tag;
  RecordHandler handler;
};

constexpr std::size_t kMostHandlers = 64;
constexpr std::size_t kTagLength = 2;
std::vector<TaggedHandler> gRecordHandlers;

// Shorter than a tag at the end of the stream.
std::string ReadTag(oIStream& in) {
  int first = in.readChar();
  while (first == '\n') first = in.readChar();
  in.unreadChar(first);
  const std::string tag = in.read(kTagLength);
  // A tag may stand behind "%%", so "%%AB" yields "AB".
  return tag == "%%" ? in.read(kTagLength) : tag;
}

// A following line that begins with a blank or tab still belongs to the record. Its first
// character has to be read to tell, and is put back if it starts something new.
void SkipRecord(oIStream& in) {
  int next = ' ';
  while (next == ' ' || next == '\t') {
    in.readUntil('\n');
    next = in.readChar();
  }
  in.unreadChar(next);
}

}  // namespace

void oClearRecordHandlers() { gRecordHandlers.clear(); }

bool oAddRecordHandler(std::string_view tag, RecordHandler handler) {
  if (gRecordHandlers.size() == kMostHandlers) return false;
  gRecordHandlers.push_back({std::string(tag), handler});
  return true;
}

void oReadTaggedRecords(oIStream& in) {
  for (std::string tag; (tag = ReadTag(in)).size() == kTagLength;) {
    // The tag has already swallowed its line feed, so SkipRecord would lose the next line.
    if (tag.ends_with('\n')) continue;  // a line of one character
    const auto found = std::ranges::find(gRecordHandlers, tag, &TaggedHandler::tag);
    (found == gRecordHandlers.end() ? SkipRecord : found->handler)(in);
  }
}

int Base64Index(char c) {
  const std::size_t index = gBase64Alphabet.find(c);
  return index == std::string_view::npos ? 0 : static_cast<int>(index);
}

std::string DecodeBase64(std::string_view text) {
  std::string bytes;
  unsigned bits = 0;
  int bitCount = 0;
  for (const char c : text.substr(0, text.find('='))) {
    bits = bits << 6 | Base64Index(c);
    bitCount += 6;
    if (bitCount < 8) continue;
    bitCount -= 8;
    bytes += static_cast<char>(bits >> bitCount);
  }
  return bytes;
}
