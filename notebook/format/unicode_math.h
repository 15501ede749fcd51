// Mathematics as other programs put it on the clipboard: "2πr² ≤ 3×10⁸".
#pragma once

#include <string>
#include <string_view>

// ASCII, with Greek letters and signs by the codes that they have in names. Empty when the notebook
// has no way to write one of the characters.
std::string MathTextOf(std::string_view utf8);

// Such a text for `ParseTermText`.
std::string LinearNotationOf(std::string_view mathText);
