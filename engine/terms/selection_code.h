// What is selected of a term: one of these codes, a range of its children or characters, or a
// block of a matrix. Derivation steps record such codes.
#pragma once

inline constexpr int kSelectWhole = -1;
inline constexpr int kSelectWholeToo = -2;
inline constexpr int kCaretBefore = -3;
inline constexpr int kCaretAfter = -4;

constexpr bool IsWholeCode(int code) { return code == kSelectWhole || code == kSelectWholeToo; }
constexpr bool IsCaretCode(int code) { return code == kCaretBefore || code == kCaretAfter; }
// The eight codes below zero are set aside for special meanings.
constexpr bool IsPackedCode(int code) { return code >= 0 || code < -8; }

// The end is exclusive; equal ends are a caret between two children or characters.
constexpr int RangeCode(int first, int end) {
  return first <= end ? first << 16 | end : end << 16 | first;
}
constexpr int FirstOfRangeCode(int code) { return code >> 16; }
constexpr int EndOfRangeCode(int code) { return code & 0x7FFF; }
