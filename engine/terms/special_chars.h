// The Greek letters and signs that names may hold beside Roman letters and digits.
#pragma once

inline constexpr char kPrimeSign = '\xA2';
inline constexpr char kScriptL = '\xA9';
inline constexpr char kHBar = '\xE1';

// A special character has a code in names, a letter by which it is typed after an apostrophe, and
// a byte in the symbol font. These answer 0 where there is no counterpart.
char SpecialCharForLetter(char letter);
char SpecialCharLetter(char code);
char SpecialCharSymbolByte(char code);
char SpecialCharOfSymbolByte(char byte);
bool IsSpecialChar(char code);
bool IsSmallGreekLetter(char code);
