/*
 * Reads one line from left to right: rest_ is the unread part, and a successful read moves it past
 * the word and the blanks behind it. A read that finds another form leaves rest_ alone, so callers
 * can try one form after the other, while the require methods throw. Both views point into the
 * caller's text, which must outlive the object.
 */
#include "portable/ui/resource_line.h"

#include <algorithm>
#include <charconv>
#include <stdexcept>

#include "portable/runtime/resources.h"

ResourceLine::ResourceLine(std::string_view line) : line_(line), rest_(line) {
  skip(0);
  indent_ = static_cast<int>(line_.size() - rest_.size());
}

// A comment ends the line.
void ResourceLine::skip(std::size_t count) {
  // With only blanks left the search gives npos, which the minimum turns into the whole rest.
  rest_.remove_prefix(std::min(rest_.find_first_not_of(' ', count), rest_.size()));
  if (rest_.starts_with('#')) rest_ = {};
}

bool ResourceLine::take(std::string_view expected) {
  const bool joined = expected.ends_with('=');  // its value may follow without a blank
  if (rest_.substr(0, joined ? expected.size() : rest_.find(' ')) != expected) return false;
  skip(expected.size());
  return true;
}

std::optional<int> ResourceLine::number() {
  constexpr std::string_view kHexPrefix = "0x";
  const bool hex = rest_.starts_with(kHexPrefix);
  const char* start = rest_.data() + (hex ? kHexPrefix.size() : 0);
  int value = 0;
  const auto [end, error] =
      std::from_chars(start, rest_.data() + rest_.size(), value, hex ? 16 : 10);
  // Overflow lands here too, with rest_ unmoved; "0x1F" gives 31.
  if (error != std::errc()) return std::nullopt;
  skip(end - rest_.data());
  return value;
}

std::optional<std::string> ResourceLine::text() {
  if (!rest_.starts_with('"')) return std::nullopt;
  // An escape counts as two characters, so \" does not close the text; a backslash at the very end
  // carries end past the size, hence >= below.
  std::size_t end = 1;
  while (end < rest_.size() && rest_[end] != '"') end += rest_[end] == '\\' ? 2 : 1;
  if (end >= rest_.size()) reject();
  std::string decoded = oDecodeResourceText(rest_.substr(0, end + 1));
  skip(end + 1);
  return decoded;
}

std::string_view ResourceLine::word() {
  const std::string_view next = rest_.substr(0, rest_.find(' '));
  skip(next.size());
  return next;
}

int ResourceLine::requireNumber() {
  const std::optional<int> value = number();
  if (!value) reject();
  return *value;
}

std::string ResourceLine::requireText() {
  std::optional<std::string> value = text();
  if (!value) reject();
  return std::move(*value);
}

void ResourceLine::reject() const {
  throw std::invalid_argument("bad line in a resource: " + std::string(line_));
}
