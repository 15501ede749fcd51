// The letters and limits of the byte code, shared by its reader and its writer.
#pragma once

#include <optional>
#include <string_view>
#include <utility>

#include "boxes/expr.h"

class oIStream;

namespace code {

inline constexpr std::string_view kOpening = "]|Expr|[";
inline constexpr std::string_view kClosing = "]|[";

inline constexpr char kSeparator = '|', kEscape = '\\', kTextEnd = ';', kSlotsEnd = '.';
inline constexpr char kRowStart = '[', kRowEnd = ']', kParagraphStart = '(', kParagraphEnd = ')';
inline constexpr char kBackground = 'B', kNewStyle = 'F', kOldStyle = 'f';

inline constexpr int kMaxStyles = 1000;
inline constexpr int kMaxBoxes = 1'000'000;

inline constexpr std::pair<BoxClass, char> kClassLetters[] = {
    {BoxClass::Word, 'w'},     {BoxClass::Asian, 'a'},   {BoxClass::Pseudo, 'p'},
    {BoxClass::Picture, 'U'},  {BoxClass::Header, 'H'},  {BoxClass::Fence, 'K'},
    {BoxClass::Fraction, 'Q'}, {BoxClass::Root, 'R'},    {BoxClass::Mark, 'M'},
    {BoxClass::Integral, 'I'}, {BoxClass::Scripts, 'X'}, {BoxClass::Matrix, 'G'},
    {BoxClass::Document, 'P'}};

inline constexpr std::pair<PseudoKind, char> kPseudoLetters[] = {
    {PseudoKind::Space, 's'},     {PseudoKind::ThinSpace, 't'},  {PseudoKind::Tab, 'T'},
    {PseudoKind::ScriptEll, 'l'}, {PseudoKind::HBar, 'h'},       {PseudoKind::DotsAcross, '-'},
    {PseudoKind::DotsDown, 'v'},  {PseudoKind::DotsRising, '/'}, {PseudoKind::DotsFalling, 'b'}};

[[noreturn]] void RaiseDamaged();

template <class Value, std::size_t N>
char LetterOf(const std::pair<Value, char> (&table)[N], Value value) {
  for (const auto& [each, letter] : table)
    if (each == value) return letter;
  RaiseDamaged();
}

template <class Value, std::size_t N>
Value MeaningOf(const std::pair<Value, char> (&table)[N], char letter) {
  for (const auto& [value, each] : table)
    if (each == letter) return value;
  RaiseDamaged();
}

// Whether the byte stands for itself in a text.
constexpr bool IsPlain(char c) {
  return c > ' ' && c <= '~' && c != kEscape && c != kSeparator && c != kTextEnd;
}

// The next character outside line breaks. Like ReadNumber it raises at the end of the text and at a
// byte that is no ASCII.
char ReadCharacter(oIStream& in);
int ReadNumber(oIStream& in);

}  // namespace code
