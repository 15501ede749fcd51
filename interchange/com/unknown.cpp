/*
 * Converts identifiers to and from their stored bytes, and text between UTF-8 and UTF-16. Text
 * goes through std::filesystem::path, whose exception for ill-formed input becomes an empty
 * optional. The buffer versions build on the string versions and add the cutting to size.
 */
#include "interchange/com/unknown.h"

#include <algorithm>
#include <filesystem>

#include "interchange/com/bytes.h"

namespace {

// The standard library converts between the two only for the names of files.
template <class Text, class Convert>
auto Converted(Text text, Convert convert) -> std::optional<decltype(convert(text))> {
  try {
    return convert(text);
  } catch (const std::filesystem::filesystem_error&) {
    return std::nullopt;
  }
}

template <class Char>
bool CopyTerminated(std::span<Char> buffer, const std::optional<std::basic_string<Char>>& text) {
  if (!text) return false;
  // Counts the terminator in: "abc" fills a buffer of 4 and gives true. A buffer of 3 gets the
  // letters with no terminator, and the answer is false.
  std::copy_n(text->c_str(), std::min(text->size() + 1, buffer.size()), buffer.begin());
  return text->size() < buffer.size();
}

}  // namespace

std::string GuidBytes(const GUID& guid) {
  return LowFirst(guid.data1) + LowFirst(guid.data2) + LowFirst(guid.data3) +
         std::string(guid.data4.begin(), guid.data4.end());
}

std::optional<GUID> GuidFromBytes(std::string_view bytes) {
  if (bytes.size() < kGuidSize) return std::nullopt;
  // Braces evaluate from left to right, which this relies on: each call takes its number off the
  // front, leaving the last eight bytes for the copy below.
  GUID guid{TakeLowFirst<uint32_t>(bytes), TakeLowFirst<uint16_t>(bytes),
            TakeLowFirst<uint16_t>(bytes)};
  std::copy_n(bytes.begin(), guid.data4.size(), guid.data4.begin());
  return guid;
}

std::optional<std::u16string> WideText(std::string_view text) {
  return Converted(text, [](const std::filesystem::path& name) { return name.u16string(); });
}

std::optional<std::string> MultiByteText(std::u16string_view wide) {
  return Converted(wide, [](const std::filesystem::path& name) { return name.string(); });
}

bool CopyAnsiToWide(std::span<char16_t> wide, std::string_view text) {
  return CopyTerminated(wide, WideText(text));
}

bool WideToMultiByteCopy(std::span<char> text, std::u16string_view wide) {
  return CopyTerminated(text, MultiByteText(wide));
}
