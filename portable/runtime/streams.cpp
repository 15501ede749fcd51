/*
 * Turns text and numbers into the bytes of text files and back. The writing helpers end in write()
 * or writeString(), which hand the bytes to the virtual store functions and then count them; the
 * reading helpers of oIStream draw on readChar(), and readCompactInt() also on unreadChar(). The
 * writer and the reader of an encoding mirror each other and must change together. oIMemoryStream
 * keeps a position and at most one pushed-back character, which must stay in step.
 */
#include "portable/runtime/streams.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <utility>

#include "portable/runtime/error.h"

namespace {

constexpr int kGroupBits = 6;
constexpr int kGroupMask = 63;
// Five groups hold 30 bits, so a 32-bit value can need a sixth.
constexpr int kMostGroups = 6;

std::string FormatArguments(const char* format, va_list arguments) {
  // Measuring uses up a va_list, so it works on a copy. A failure measures as negative and gives
  // an empty text.
  va_list again;
  va_copy(again, arguments);
  std::string text(std::max(0, std::vsnprintf(nullptr, 0, format, again)), '\0');
  va_end(again);
  std::vsnprintf(text.data(), text.size() + 1, format, arguments);
  return text;
}

int HexDigitValue(int c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  return 0;
}

// The lowest six bits less 32, from -32 to 31: '_' gives -1 and '@' gives -32.
int SignedGroup(int c) { return (c & kGroupMask) - ' '; }

}  // namespace

std::string oFormat(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  std::string text = FormatArguments(format, arguments);
  va_end(arguments);
  return text;
}

oOStream& oOStream::write(std::string_view bytes) {
  store(bytes);
  count_ += static_cast<int>(bytes.size());
  return *this;
}

oOStream& oOStream::writeString(std::string_view text) {
  storeString(text);
  count_ += static_cast<int>(text.size());
  return *this;
}

oOStream& oOStream::printf(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const std::string text = FormatArguments(format, arguments);
  va_end(arguments);
  return writeString(text);
}

oOStream& oOStream::printLine(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const std::string text = FormatArguments(format, arguments);
  va_end(arguments);
  return writeLine(text);
}

// Groups of six bits, the highest first and signed; with two or more, a letter counts them.
oOStream& oOStream::writeCompactInt(std::int32_t value) {
  // Widened first, because the smallest 32-bit value has no positive counterpart in 32 bits.
  const std::int64_t magnitude = std::abs(std::int64_t{value});
  // The top group keeps one bit for the sign, so 31 fits one group and 32 needs two. 100 has the
  // groups 1 and 36 and is written as b!D.
  int groups = 1;
  while (groups < kMostGroups && magnitude >> (kGroupBits * groups - 1) != 0) ++groups;
  if (groups > 1) writeChar(static_cast<char>('a' + groups - 1));
  while (groups-- > 0)
    writeChar(static_cast<char>(' ' + (value >> (kGroupBits * groups) & kGroupMask)));
  return *this;
}

oOStream& oOStream::writeHexByte(std::uint8_t value) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  const char digits[] = {kDigits[value >> 4], kDigits[value & 15]};
  return write({digits, 2});
}

oOStream& oOStream::writeHex16(std::uint16_t value) {
  return writeHexByte(value & 0xFF).writeHexByte(value >> 8);
}

oOStream& oOStream::writeHex32(std::uint32_t value) {
  return writeHex16Pair(value & 0xFFFF, value >> 16);
}

oOStream& oOStream::writeHex16Pair(std::uint16_t a, std::uint16_t b) {
  return writeHex16(a).writeHex16(b);
}

// An error passes outward: a block cut short by a full disk must not count as written.
oOStream& oOStream::writeHexBlock(std::span<const std::uint8_t> bytes) {
  for (const std::uint8_t byte : bytes) writeHexByte(byte);
  return *this;
}

void oOMemoryStream::store(std::string_view bytes) {
  for (const char c : bytes) {
    if (c == '\n') buffer_ += '\r';
    buffer_ += c;
  }
}

std::string oIStream::read(std::size_t size) {
  std::string text;
  for (int c; text.size() < size && (c = readChar()) != kEnd;) text += static_cast<char>(c);
  return text;
}

std::string oIStream::readUntil(char terminator, std::size_t limit) {
  std::string text;
  // The limit is tested before reading: with limit 3, "abc," gives abc and leaves the comma in the
  // stream.
  for (int c; text.size() < limit && (c = readChar()) != kEnd;) {
    if (static_cast<char>(c) == terminator) break;
    text += static_cast<char>(c);
  }
  return text;
}

std::int32_t oIStream::readCompactInt() {
  const int lead = readChar();
  // A number left out before one of these reads as 0, and the character goes back for the caller.
  if (lead == '\0' || lead == '}') {
    unreadChar(lead);
    return 0;
  }
  if (lead >= ' ' && lead <= '`') return SignedGroup(lead);
  if (lead < 'b' || lead > 'f') oRaiseError(Message::DamagedNotebook);

  const auto readGroup = [this] {
    const int c = readChar();
    if (c == kEnd) oRaiseError(Message::DamagedNotebook);
    return c;
  };
  // The first group carries the sign; being unsigned, the value can lose surplus sign bits at the
  // top as later groups shift in.
  auto value = static_cast<std::uint32_t>(SignedGroup(readGroup()));
  for (int further = lead - 'a'; further > 0; --further)
    value = value << kGroupBits | ((readGroup() - ' ') & kGroupMask);
  return static_cast<std::int32_t>(value);
}

void oIStream::skipPast(char wanted) {
  for (int c; (c = readChar()) != kEnd;)
    if (static_cast<char>(c) == wanted) return;
  oRaiseError(Message::DamagedNotebook);
}

std::uint8_t oIStream::readHexByte() {
  // A statement of its own, since the operands of | may be evaluated in either order.
  const int high = HexDigitValue(readChar());
  return static_cast<std::uint8_t>(high << 4 | HexDigitValue(readChar()));
}

std::uint16_t oIStream::readHex16() {
  const int low = readHexByte();
  return static_cast<std::uint16_t>(low | readHexByte() << 8);
}

std::uint32_t oIStream::readHex32() {
  const std::uint32_t low = readHex16();
  return low | std::uint32_t{readHex16()} << 16;
}

std::pair<std::uint32_t, std::uint32_t> oIStream::readHex32Pair() {
  return {readHex32(), readHex32()};
}

void oIStream::readHexBlock(std::span<std::uint8_t> bytes) {
  for (std::uint8_t& byte : bytes) byte = readHexByte();
}

int oIMemoryStream::readByte() {
  if (position_ == bytes_.size()) return kEnd;
  int c = static_cast<unsigned char>(bytes_[position_++]);
  // A pushed-back character stands in for the byte at its place, so position_ advances as it would
  // without one.
  if (pushedBack_ != kEnd) c = std::exchange(pushedBack_, kEnd);
  if (c != '\r') return c;
  if (position_ < bytes_.size() && bytes_[position_] == '\n') ++position_;
  return '\n';
}

int oIMemoryStream::readChar() {
  const int c = readByte();
  if (c == '\0') return '\n';
  // As a signed value the byte 255 would be taken for the end.
  return c == 0xFF ? c : static_cast<signed char>(c);
}

void oIMemoryStream::unreadChar(int c) {
  // One step back is enough even after CR LF: the position is then at the LF, which the
  // pushed-back line feed replaces. There is room for one character.
  if (c == kEnd || position_ == 0) return;
  --position_;
  pushedBack_ = c & 0xFF;
}

std::size_t oIMemoryStream::readBlock(char* buffer, std::size_t size) {
  const std::size_t count = bytes_.copy(buffer, size, position_);
  if (count > 0 && pushedBack_ != kEnd)
    buffer[0] = static_cast<char>(std::exchange(pushedBack_, kEnd));
  position_ += count;
  return count;
}

void oIMemoryStream::seek(int position) {
  // readByte() and readBlock() rely on the position never passing the size, hence the clamping.
  position_ = std::min<std::size_t>(std::max(position, 0), bytes_.size());
  pushedBack_ = kEnd;
}
