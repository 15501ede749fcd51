/*
 * Converts between values and the characters of the notebook text, and reads a line token by
 * token. LineScanner holds a view that shrinks from the left as tokens are taken, so the text must
 * outlive both the scanner and the views it returns. Malformed input ends in RaiseDamaged, except
 * in BytesOfHex, which returns nothing instead.
 */
#include "notebook/format/record_text.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "engine/terms/handle.h"
#include "portable/runtime/error.h"

namespace {

constexpr int kHexBase = 16;
constexpr std::size_t kColourDigits = 6;

// All `count` characters must be hexadecimal digits; otherwise, or if there are too few, the
// result is -1.
int HexValue(std::string_view digits, std::size_t count) {
  unsigned value = 0;
  if (digits.size() < count) return -1;
  const char* end = digits.data() + count;
  return std::from_chars(digits.data(), end, value, kHexBase).ptr == end ? int(value) : -1;
}

}  // namespace

void ClipboardStream::store(std::string_view bytes) {
  constexpr std::size_t kTimesHeld = 16;
  // Checked before the bytes are added, so a text that would grow too long is never built.
  if (text.size() + bytes.size() > gHandleCeiling / kTimesHeld)
    oRaiseError(Message::AllocationTooLarge);
  StringStream::store(bytes);
}

std::string QuotedText(std::string_view text) {
  std::string quoted = "\"";
  for (const char c : text) {
    // Line feeds, the record mark and bytes beyond ASCII are escaped, so quoted text cannot start
    // a record or look like a continuation: a"b becomes "a\22b".
    if (c >= ' ' && c < kRecordMark && c != '"' && c != '\\')
      quoted += c;
    else
      quoted += '\\' + HexText({&c, 1});
  }
  return quoted + '"';
}

std::string HexText(std::string_view bytes) {
  StringStream out;
  for (const char c : bytes) out.writeHexByte(c);
  return out.text;
}

std::optional<std::string> BytesOfHex(std::string_view hex) {
  std::string bytes;
  for (; !hex.empty(); hex.remove_prefix(2)) {
    const int value = HexValue(hex, 2);
    // A single digit left at the end fails here, so removing two characters stays in range.
    if (value < 0) return std::nullopt;
    bytes += char(value);
  }
  return bytes;
}

std::string NumberText(double value) {
  char text[32];
  return {text, std::to_chars(text, std::end(text), value).ptr};
}

std::string WithLineFeeds(std::string_view text) {
  std::string result;
  result.reserve(text.size());
  // The line feed stays at the front of the rest and is copied with the next piece. A carriage
  // return without one is kept.
  for (std::size_t at; (at = text.find("\r\n")) != text.npos; text.remove_prefix(at + 1))
    result += text.substr(0, at);
  result += text;
  return result;
}

std::string WithoutContinuations(std::string_view text) {
  std::string result;
  for (std::size_t at; (at = text.find(kContinuation)) != text.npos;) {
    (result += text.substr(0, at)) += ' ';
    text.remove_prefix(at + kContinuation.size());
  }
  return result += text;
}

void RaiseDamaged() { oRaiseError(Message::DamagedNotebook); }

void LineScanner::skipBlanks() {
  // With nothing but blanks left the search gives npos, which the minimum turns into the whole
  // length.
  rest_.remove_prefix(std::min(rest_.find_first_not_of(' '), rest_.size()));
}

bool LineScanner::accept(std::string_view text) {
  skipBlanks();
  if (!rest_.starts_with(text)) return false;
  rest_.remove_prefix(text.size());
  return true;
}

void LineScanner::expect(std::string_view text) {
  if (!accept(text)) RaiseDamaged();
}

bool LineScanner::atEnd() {
  skipBlanks();
  return rest_.empty();
}

void LineScanner::expectEnd() {
  if (!atEnd()) RaiseDamaged();
}

std::string_view LineScanner::word(char until) {
  const char ends[] = {' ', until};
  const std::string_view text = rest_.substr(0, rest_.find_first_of({ends, std::size(ends)}));
  rest_.remove_prefix(text.size());
  return text;
}

template <class Number>
Number LineScanner::parse() {
  skipBlanks();
  Number value{};
  // Stops at the first character that does not fit, so "3>" gives 3 and leaves ">". For a double,
  // "nan" and "inf" are numbers too, and callers have to expect them.
  const auto [end, error] = std::from_chars(rest_.data(), rest_.data() + rest_.size(), value);
  if (error != std::errc()) RaiseDamaged();
  rest_.remove_prefix(end - rest_.data());
  return value;
}

int LineScanner::integer() { return parse<int>(); }

double LineScanner::real() { return parse<double>(); }

double LineScanner::number() {
  if (!accept("#")) return real();
  // "#FF8000" gives 16744448.
  const int value = HexValue(rest_, kColourDigits);
  if (value < 0) RaiseDamaged();
  rest_.remove_prefix(kColourDigits);
  return value;
}

std::string LineScanner::string() {
  expect("\"");
  std::string text;
  while (!rest_.starts_with('"')) {
    if (rest_.empty()) RaiseDamaged();
    const bool escaped = rest_[0] == '\\';
    // Without the cast, a byte above 0x7F could be negative and be taken for damage.
    const int value = escaped ? HexValue(rest_.substr(1), 2) : std::uint8_t(rest_[0]);
    if (value < 0) RaiseDamaged();
    text += char(value);
    rest_.remove_prefix(escaped ? 3 : 1);
  }
  rest_.remove_prefix(1);
  return text;
}

std::string_view LineScanner::takeRest() { return std::exchange(rest_, {}); }
