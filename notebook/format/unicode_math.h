// Mathematics as other programs put it on the clipboard: "2πr² ≤ 3×10⁸".
#pragma once

#include <string>
#include <string_view>
#include <vector>

// Values as other programs write them, for `ReadableCells`, which knows the signs of our own files:
// all else beyond ASCII only parts the values.
std::string CellTextOf(std::string_view utf8);

// ASCII, with Greek letters and signs by the codes that they have in names. Empty when the notebook
// has no way to write one of the characters.
std::string MathTextOf(std::string_view utf8);

// Such a text, in which numbers that would otherwise lose digits keep them: 1.50, or one of 20
// digits.
std::string WithTypedDigits(std::string_view mathText);

// Such a text for `ParseTermText`.
std::string LinearNotationOf(std::string_view mathText);
// The other way: one line in UTF-8, with real Greek letters if it reads back as the same term.
std::string UnicodeTextOfNotation(std::string_view notation);

// The command that types the character into a formula; none when a formula cannot hold it.
int FormulaCodeOf(char32_t character);
// The commands that type the text into a comment, line ends and tabs included. What is raised or
// lowered is typed into a script, which a step to the right leaves.
std::vector<int> CommentCodesOf(std::string_view utf8);
