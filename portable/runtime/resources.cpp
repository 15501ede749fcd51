/*
 * Finds resource files by path and turns string tables into program text. The first oLoadResString
 * reads the files under "strings/", splits them into lines, decodes each text and fills a map,
 * which later calls only search. Folder lookups rely on the file list being sorted by path.
 */
#include "portable/runtime/resources.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>

namespace {

// What Windows-1252 has at 0x80 to 0x9F; elsewhere it agrees with Unicode.
constexpr std::u16string_view kUpperControlRow = u"€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8DŽ\x8F\x90‘’“”•–—˜™š›œ\x9DžŸ";

// Takes one character of two or three bytes off the front; text that ends early shortens it. The
// euro sign, E2 82 AC, becomes 0x20AC, stands at place 0 of the row and so yields 0x80. A code
// that Windows-1252 lacks becomes '?'.
char TakeUtf8Character(std::string_view& text) {
  const auto lead = static_cast<unsigned char>(text[0]);
  const std::size_t length = std::min<std::size_t>(lead >= 0xE0 ? 3 : 2, text.size());
  char16_t code = lead & (length == 3 ? 0x0F : 0x1F);
  for (std::size_t i = 1; i < length; ++i) code = code << 6 | (text[i] & 0x3F);
  text.remove_prefix(length);
  if (code <= 0xFF) return static_cast<char>(code);
  const std::size_t place = kUpperControlRow.find(code);
  return place == std::u16string_view::npos ? '?' : static_cast<char>(0x80 + place);
}

// The caller makes sure that a character follows the backslash. "\x41" gives 'A'; a letter without
// a special meaning stands for itself, which covers the doubled backslash.
char TakeEscape(std::string_view& text) {
  const char letter = text[1];
  text.remove_prefix(2);
  if (letter == 'x' && text.size() >= 2) {
    unsigned char code = 0;
    std::from_chars(text.data(), text.data() + 2, code, 16);
    text.remove_prefix(2);
    return static_cast<char>(code);
  }
  return letter == 'n' ? '\n' : letter == 't' ? '\t' : letter;
}

std::unordered_map<int, std::string> ReadStringTables() {
  std::unordered_map<int, std::string> strings;
  for (const ResourceFile& file : oResourceFilesIn("strings/")) {
    for (std::string_view line : oResourceLines(file.bytes)) {
      int id = 0;
      std::from_chars(line.data(), line.data() + line.size(), id);
      // Finds the first blank after the id, then the text behind the blanks. A line without a
      // blank passes npos on and is left out.
      const std::size_t start = line.find_first_not_of(" \t", line.find_first_of(" \t"));
      // When an id occurs twice, the later line wins, and files come in path order.
      if (start != std::string_view::npos) strings[id] = oDecodeResourceText(line.substr(start));
    }
  }
  return strings;
}

}  // namespace

std::span<const ResourceFile> oResourceFilesIn(std::string_view folder) {
  const std::span<const ResourceFile> files = oResourceFiles();
  // Cutting each path to the folder's length keeps the list sorted and makes all files of the
  // folder compare equal, so two binary searches bound them.
  const auto start = [&](const ResourceFile& file) { return file.path.substr(0, folder.size()); };
  return {std::ranges::lower_bound(files, folder, {}, start),
          std::ranges::upper_bound(files, folder, {}, start)};
}

ResourceBlock ResourceBlock::load(std::string_view path) {
  // The path serves as a prefix here, so longer names that begin with it turn up too and need the
  // exact comparison.
  for (const ResourceFile& file : oResourceFilesIn(path))
    if (file.path == path) return {file.bytes.data(), file.bytes.size()};
  return {};
}

std::vector<std::string_view> oResourceLines(std::string_view text) {
  std::vector<std::string_view> lines;
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\n'));
    // The last line may lack its line feed, hence the minimum.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    if (!line.empty() && line[0] != '#') lines.push_back(line);
  }
  return lines;
}

std::string oDecodeResourceText(std::string_view text) {
  // Quotes go before the escapes are decoded; a single lone quote is kept.
  if (text.size() >= 2 && text.front() == '"' && text.back() == '"')
    text = text.substr(1, text.size() - 2);
  std::string decoded;
  while (!text.empty()) {
    // A backslash at the very end has nothing to escape and is copied as it is.
    if (text[0] == '\\' && text.size() >= 2) {
      decoded += TakeEscape(text);
    } else if (text[0] & 0x80) {
      decoded += TakeUtf8Character(text);
    } else {
      decoded += text[0];
      text.remove_prefix(1);
    }
  }
  return decoded;
}

const char* oLoadResString(int id) {
  // Built on the first call and never changed afterwards, which is what keeps the returned
  // pointers valid.
  static const std::unordered_map<int, std::string> kStrings = ReadStringTables();
  const auto found = kStrings.find(id);
  return found == kStrings.end() ? nullptr : found->second.c_str();
}
