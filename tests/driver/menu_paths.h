// Items of the main menu by what a person reads, such as "Compute > Isolate".
#pragma once

#include <string_view>

// The item whose path ends with these texts, without mnemonics, keys and final dots. Throws
// std::runtime_error when there is none, or several.
int MenuItemNamed(std::string_view path);
