#include "notebook/format/unicode_math.h"

#include <climits>
#include <cstdio>
#include <utility>

#include "boxes/command_codes.h"
#include "engine/terms/owned.h"
#include "engine/terms/predefined.h"
#include "engine/terms/special_chars.h"
#include "engine/terms/term_text.h"
#include "notebook/format/record_text.h"
#include "platform/text_encoding.h"

namespace {

constexpr char32_t kFirstNonAscii = 0x80;

struct Spelling {
  std::u32string_view characters;
  std::string_view text;
};
constexpr Spelling kSpellings[] = {
    {U"−–", "-"},         {U"×·⋅∙∗", "*"},
    {U"÷⁄∕", "/"},        {U"≤⩽", "<="},
    {U"≥⩾", ">="},        {U"≠", "!="},
    {U"…", "..."},        {U"\u00A0\u2009\u202F", " "},  // blanks
    {U"ℏħ", {&kHBar, 1}}, {U"ℓ", {&kScriptL, 1}},
};

// Other code points for letters of the symbol font.
constexpr std::u32string_view kVariants = U"µϵ∆";
constexpr std::u32string_view kUsualForms = U"μεΔ";

constexpr std::u32string_view kSuperscripts = U"⁰¹²³⁴⁵⁶⁷⁸⁹⁻";
constexpr std::string_view kOnTheLine = "0123456789-";

// Signs whose spelling would mean something else when it is typed key by key.
constexpr std::pair<std::string_view, int> kSignCommands[] = {{"<=", Command::LessOrEqual},
                                                              {">=", Command::GreaterOrEqual},
                                                              {"!=", Command::NotEqual},
                                                              {"...", Command::Range}};

// 0 when the symbol font lacks the character.
unsigned char SymbolByteOf(char32_t code) {
  if (const std::size_t place = kVariants.find(code); place != kVariants.npos)
    code = kUsualForms[place];
  for (int byte = 0; byte <= UCHAR_MAX; ++byte)
    if (platform::UnicodeOfSymbol(byte) == code) return byte;
  return 0;
}

// 0 when names cannot hold the character.
char SpecialCharOf(char32_t code) { return SpecialCharOfSymbolByte(char(SymbolByteOf(code))); }

// Empty when there is none.
std::string SpellingOf(char32_t code) {
  if (code < kFirstNonAscii) return {char(code)};
  for (const auto& [characters, text] : kSpellings)
    if (characters.find(code) != characters.npos) return std::string(text);
  const char special = SpecialCharOf(code);
  return special ? std::string{special} : std::string();
}

std::string Escaped(unsigned char code) {
  char text[sizeof "\\FF"];
  std::snprintf(text, sizeof text, "\\%02X", code);
  return text;
}

bool IsConstantSign(char code) {
  return code == kPiSign || code == kInfinitySign || code == kDegreeSign;
}

std::string WithRealLetters(std::string_view notation) {
  constexpr std::size_t kDigits = 2;
  std::string text;
  for (std::size_t i = 0; i < notation.size(); ++i) {
    const auto code =
        notation[i] == '\\' ? BytesOfHex(notation.substr(i + 1, kDigits)) : std::nullopt;
    const char byte = code && !code->empty() ? SpecialCharSymbolByte(code->front()) : 0;
    text += byte ? platform::Utf8Of(platform::UnicodeOfSymbol(byte)) : std::string{notation[i]};
    if (byte) i += kDigits;
  }
  return text;
}

// Empty for a text that is no term.
std::string Reread(std::string_view notation) {
  const OwnedTerm term(ParseTermText(notation).term);
  return term ? TermText(term) : "";
}

}  // namespace

std::string MathTextOf(std::string_view utf8) {
  std::string text;
  bool wasRaised = false;
  for (const char32_t code : platform::CodePointsOf(utf8)) {
    const std::size_t place = kSuperscripts.find(code);
    const bool raised = place != kSuperscripts.npos;
    if (raised != wasRaised) text += raised ? '^' : ' ';
    wasRaised = raised;

    const std::string spelling = raised ? std::string{kOnTheLine[place]} : SpellingOf(code);
    if (spelling.empty()) return {};
    text += spelling;
  }
  return text;
}

std::string LinearNotationOf(std::string_view mathText) {
  std::string notation;
  for (std::size_t i = 0; i < mathText.size(); ++i) {
    const char code = mathText[i];
    if (IsConstantSign(code)) {
      // In 2πr and π(r + 1) it is a factor: neither part of a name nor a function.
      const std::size_t next = mathText.find_first_not_of(' ', i + 1);
      const bool beforeBracket = next != mathText.npos && mathText[next] == '(';
      notation += ' ' + Escaped(code) + (beforeBracket ? '*' : ' ');
    } else if (IsSpecialChar(code)) {
      notation += Escaped(code);
    } else {
      notation += code;
    }
  }
  return notation;
}

std::string UnicodeTextOfNotation(std::string_view notation) {
  const std::string text = WithRealLetters(notation);
  const bool readsBack =
      text == notation || Reread(LinearNotationOf(MathTextOf(text))) == Reread(notation);
  return readsBack ? text : std::string(notation);
}

int FormulaCodeOf(char32_t character) {
  if (const std::size_t place = kSuperscripts.find(character); place != kSuperscripts.npos)
    return Command::Raised + kOnTheLine[place];
  const std::string text = MathTextOf(platform::Utf8Of(character));
  for (const auto& [spelling, command] : kSignCommands)
    if (text == spelling) return command;
  return text.empty() ? int{Command::None} : static_cast<unsigned char>(text.front());
}

int CommentCodeOf(char32_t character) {
  const unsigned char byte = platform::FromUtf8(platform::Utf8Of(character)).front();
  if (platform::UnicodeOf(byte) == character) return Command::Key + byte;
  if (const int symbol = SymbolByteOf(character)) return Command::SymbolCharacter + symbol;
  const int code = FormulaCodeOf(character);
  if (code == Command::None || Command::FamilyOf(code) == Command::Raised)
    return Command::Key + byte;
  if (char(code) == kHBar) return Command::HBar;
  return char(code) == kScriptL ? Command::ScriptL : code;
}
