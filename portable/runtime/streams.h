// The streams through which all text files and blocks pass, with their compact encodings.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "portable/runtime/memory.h"

// On its own a sink that only counts.
class oOStream : public oObject {
 public:
  oOStream& write(std::string_view bytes);
  oOStream& writeString(std::string_view text);
  oOStream& writeChar(char c) { return writeString({&c, 1}); }
  oOStream& writeLine(std::string_view text) { return writeString(text).writeChar('\n'); }
  [[gnu::format(printf, 2, 3)]] oOStream& printf(const char* format, ...);
  [[gnu::format(printf, 2, 3)]] oOStream& printLine(const char* format, ...);

  // One to seven printable characters.
  oOStream& writeCompactInt(std::int32_t value);
  // Upper-case digits; words go low byte first.
  oOStream& writeHexByte(std::uint8_t value);
  oOStream& writeHex16(std::uint16_t value);
  oOStream& writeHex32(std::uint32_t value);
  oOStream& writeHex16Pair(std::uint16_t a, std::uint16_t b);
  oOStream& writeHexBlock(std::span<const std::uint8_t> bytes);  // not called yet

  virtual void close() {}

  // The bytes handed in so far, before line ends are translated.
  int count() const { return count_; }

 protected:
  virtual void store(std::string_view) {}
  virtual void storeString(std::string_view text) { store(text); }

 private:
  int count_ = 0;
};

// Stores every line feed as carriage return and line feed.
class oOMemoryStream : public oOStream {
 public:
  std::string takeBuffer() { return std::move(buffer_); }

 private:
  void store(std::string_view bytes) override;

  std::string buffer_;
};

// Writes beside the target; only close() puts the file in its place. A stream that is destroyed
// or abandoned before that leaves the old file as it was. Failures raise CannotWriteFile (or
// FileAccessDenied, FileNotFound for a missing folder) with the path as detail.
class oOFileStream : public oOStream {
 public:
  // A line feed ends a line: with LF when binary, else with CR LF. In write() alone, so does a
  // carriage return.
  oOFileStream(std::string path, bool binary);
  // For a name that nobody has chosen: a link of that name is replaced, not followed, and only the
  // user can read the file. Binary.
  struct Private {};
  oOFileStream(std::string path, Private);
  oOFileStream(const oOFileStream&) = delete;
  ~oOFileStream() override { abandon(); }

  // The bytes as they are, for files that are no text.
  void writeRaw(std::string_view bytes);
  void close() override;
  void abandon();

 private:
  void store(std::string_view bytes) override;
  void storeString(std::string_view text) override;
  void flush();
  [[noreturn]] void fail();

  std::string target_, opened_, buffer_;
  int file_ = -1;
  bool binary_;
};

class oIStream : public oObject {
 public:
  static constexpr int kEnd = -1;

  virtual int readChar() = 0;
  virtual void unreadChar(int) {}
  // Up to `size` bytes without translating line ends; answers how many.
  virtual std::size_t readBlock(char*, std::size_t) { return 0; }
  virtual int tell() const { return 0; }
  virtual void seek(int) {}

  std::string read(std::size_t size);
  // Up to the terminator, which is consumed, to the end, or to `limit` characters.
  std::string readUntil(char terminator, std::size_t limit = std::string::npos);
  // Raises DamagedNotebook at a character that begins no number, and at the end.
  std::int32_t readCompactInt();
  // Raises DamagedNotebook at the end.
  void skipPast(char c);
  // What is no hexadecimal digit counts as 0.
  std::uint8_t readHexByte();
  std::uint16_t readHex16();
  std::uint32_t readHex32();
  std::pair<std::uint32_t, std::uint32_t> readHex32Pair();  // not called yet
  void readHexBlock(std::span<std::uint8_t> bytes);         // not called yet
};

// Reads the caller's bytes, which must outlive it. CR, CR LF and NUL are a line feed; the bytes
// 128 to 254 come as negative values.
class oIMemoryStream : public oIStream {
 public:
  explicit oIMemoryStream(std::string_view bytes) : bytes_(bytes) {}

  int readChar() override;
  void unreadChar(int c) override;
  std::size_t readBlock(char* buffer, std::size_t size) override;
  int tell() const override { return static_cast<int>(position_); }
  void seek(int position) override;
  std::size_t bytesLeft() const { return bytes_.size() - position_; }

 protected:
  // The next byte as 0 to 255, with CR and CR LF as a line feed.
  int readByte();

  std::string_view bytes_;

 private:
  std::size_t position_ = 0;
  int pushedBack_ = kEnd;
};

// Gives bytes as 0 to 255; CR and CR LF are a line feed. Raises as oReadFile does.
class oIFileStream : public oIMemoryStream {
 public:
  explicit oIFileStream(const std::string& path);
  oIFileStream(const oIFileStream&) = delete;

  int readChar() override { return readByte(); }
  // The rest of the file, untranslated.
  std::string readAll();

 private:
  std::string contents_;
};

std::unique_ptr<oIFileStream> NewIFileStream(const std::string& path);

// Text formatted as by printf, of any length.
[[gnu::format(printf, 1, 2)]] std::string oFormat(const char* format, ...);
