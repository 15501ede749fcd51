// The program's text is one byte a character: Windows-1252, or the symbol encoding in a symbol
// font.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

char16_t UnicodeOf(uint8_t byte);
char16_t UnicodeOfSymbol(uint8_t byte);  // 0 where the encoding has no character

std::string ToUtf8(std::string_view programText);
std::string Utf8Of(char32_t code);
std::string Utf8Of(std::u16string_view utf16);
std::u16string Utf16Of(std::string_view utf8);
// A character that Windows-1252 lacks becomes the plain one that it resembles, as "⁻³" becomes
// "-3", or else a question mark.
std::string FromUtf8(std::string_view utf8);
// With accents joined to their letters where Unicode has such a character.
std::u32string CodePointsOf(std::string_view utf8);

bool IsLetter(uint8_t byte);
bool IsLetterOrDigit(uint8_t byte);

}  // namespace platform
