// The small pieces of the notebook text format that its writer and its reader share.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "portable/runtime/streams.h"

inline constexpr char kRecordMark = '~';
inline constexpr std::string_view kVersionMark = "~v ";
inline constexpr std::string_view kRootRecord = "~M";
inline constexpr std::string_view kEndRecord = "~@";
// Stands between two tokens of a long line, and counts as a blank.
inline constexpr std::string_view kContinuation = "~\n ";

inline constexpr int kPlainFormat = 200;
inline constexpr int kGreatestLockKey = 0xFFFFF;

struct RecordFlag {
  static constexpr char Collapsed = 'c';
  static constexpr char Locked = 'k';
  static constexpr char Working = 'w';
  static constexpr char GraphGenerated = 'g';
  static constexpr char NeverShown = 'h';
};

// Keeps the bytes as they come, line feeds too.
class StringStream : public oOStream {
 public:
  std::string text;

 protected:
  void store(std::string_view bytes) override { text += bytes; }
};

// For the clipboard, which holds a text many times over, each time in another format. Raises when
// there is no room for that.
class ClipboardStream : public StringStream {
 private:
  void store(std::string_view bytes) override;
};

std::string QuotedText(std::string_view text);
std::string HexText(std::string_view bytes);
std::optional<std::string> BytesOfHex(std::string_view hex);
// The shortest text that reads back as the same number.
std::string NumberText(double value);

std::string WithLineFeeds(std::string_view text);
std::string WithoutContinuations(std::string_view text);

[[noreturn]] void RaiseDamaged();

// Takes one line apart from its left. Whatever is asked for and is not there raises.
class LineScanner {
 public:
  explicit LineScanner(std::string_view line) : rest_(line) {}

  // Skips blanks, and the text if it follows.
  bool accept(std::string_view text);
  void expect(std::string_view text);
  bool atEnd();
  void expectEnd();

  bool atDigit() const { return !rest_.empty() && rest_[0] >= '0' && rest_[0] <= '9'; }
  // Up to the next blank or the given character.
  std::string_view word(char until = ' ');
  int integer();
  double real();
  // A number, or "#" and six hexadecimal digits.
  double number();
  bool atString() { return skipBlanks(), rest_.starts_with('"'); }
  std::string string();
  std::string_view takeRest();

 private:
  void skipBlanks();
  template <class Number>
  Number parse();

  std::string_view rest_;
};
