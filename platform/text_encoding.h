// The program's text is one byte a character: Windows-1252, or the symbol encoding in a symbol
// font.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

char16_t UnicodeOf(uint8_t byte);
char16_t UnicodeOfSymbol(uint8_t byte);  // 0 where the encoding has no character

std::string ToUtf8(std::string_view programText);
std::string Utf8Of(char32_t code);
std::string Utf8Of(std::u16string_view utf16);
std::u16string Utf16Of(std::string_view utf8);
// A character that Windows-1252 lacks becomes the plain one that it resembles, or else a question
// mark. Raised and lowered digits keep their meaning: "10⁻³ x₁" becomes "10^-3 x_1".
std::string FromUtf8(std::string_view utf8);
// With accents joined to their letters where Unicode has such a character, and with plain letters
// for those of the mathematical alphabets, such as 𝑥.
std::u32string CodePointsOf(std::string_view utf8);

// What is raised or lowered together, as in "10⁻³" and "x₁", or a text between two such rows.
struct ScriptRow {
  char mark = 0;              // '^' or '_'; 0 for what is neither
  std::u32string characters;  // as they look on the line
};
// Windows-1252 has ¹, ² and ³, so that a row of only these can stay as it is.
enum class Squares { AreScripts, StayCharacters };
std::vector<ScriptRow> ScriptRowsOf(std::u32string_view text, Squares squares);

bool IsLetter(uint8_t byte);
bool IsLetterOrDigit(uint8_t byte);

}  // namespace platform
