#include "engine/terms/special_chars.h"

#include <algorithm>
#include <iterator>

#include "engine/terms/predefined.h"

namespace {

struct SpecialChar {
  char code;
  char letter;
  char symbolByte;
};

constexpr int kFirstSmallGreek = 192;
constexpr int kFirstCapital = 218;

constexpr SpecialChar Small(char letter) {
  return {static_cast<char>(kFirstSmallGreek + letter - 'a'), letter, letter};
}
constexpr SpecialChar Capital(char letter, char symbolByte) {
  return {static_cast<char>(kFirstCapital + letter - 'A'), letter, symbolByte};
}
constexpr SpecialChar Capital(char letter) { return Capital(letter, letter); }

// clang-format off
constexpr SpecialChar kSpecialChars[] = {
    Small('a'), Small('b'), Small('c'), Small('d'), Small('e'), Small('h'), Small('i'),
    Small('j'), Small('k'), Small('l'), Small('m'), Small('n'), Small('r'), Small('s'),
    Small('t'), Small('u'), Small('v'), Small('w'), Small('x'), Small('y'), Small('z'),
    {'\xCF', 'q', 'q'},            // theta
    {'\xC6', 'f', 'f'},            // phi
    {'\xC5', 'g', 'g'},            // gamma
    {kPiSign, 'p', 'p'},
    {kDegreeSign, 'o', '\xB0'},
    {kInfinitySign, 'N', '\xA5'},
    {kGammaSign, 'G', 'G'},
    Capital('D'), Capital('F'), Capital('L'), Capital('P'), Capital('Q'), Capital('S'),
    Capital('W'), Capital('X'), Capital('Y'), Capital('J'),
    Capital('U', '\xA1'),          // upsilon with a hook
    Capital('A', '\xC0'),          // aleph
    Capital('Z', '\xD1'),          // nabla
    Capital('I', '\xC1'),          // imaginary part
    Capital('R', '\xC2'),          // real part
    Capital('B', '\xE1'),          // bra
    Capital('K', '\xF1'),          // ket
    {kHBar, 'H', 0},
    {kPrimeSign, 0, '\xA2'},
    {'\xA3', 0, '#'},
    {'\xA4', 0, '%'},
    {'\xA5', 0, '\xD8'},           // not
    {'\xA6', 0, '\xA6'},           // florin
    {'\xA7', 0, '\xC3'},           // script p
    {'\xA8', 0, '\xD0'},           // angle
    {kScriptL, 0, 0},
    {'\xAA', 0, '\xC6'},           // empty set
    {'\xAB', 0, '\xC5'},           // circled plus
    {'\xAC', 0, '\x5E'},           // perpendicular
    {'\xAD', 0, '\xC4'},           // circled times
    {'\xAE', 0, '\x5C'},           // therefore
};
// clang-format on

char LookUp(char SpecialChar::*key, char value, char SpecialChar::*wanted) {
  const auto* row = std::ranges::find(kSpecialChars, value, key);
  return value != 0 && row != std::end(kSpecialChars) ? row->*wanted : 0;
}

}  // namespace

char SpecialCharForLetter(char letter) {
  return letter == '\'' ? letter : LookUp(&SpecialChar::letter, letter, &SpecialChar::code);
}
char SpecialCharLetter(char code) { return LookUp(&SpecialChar::code, code, &SpecialChar::letter); }
char SpecialCharSymbolByte(char code) {
  return LookUp(&SpecialChar::code, code, &SpecialChar::symbolByte);
}
char SpecialCharOfSymbolByte(char byte) {
  return LookUp(&SpecialChar::symbolByte, byte, &SpecialChar::code);
}
bool IsSpecialChar(char code) { return LookUp(&SpecialChar::code, code, &SpecialChar::code) != 0; }

bool IsSmallGreekLetter(char code) {
  const char byte = SpecialCharSymbolByte(code);
  return byte >= 'a' && byte <= 'z';
}
