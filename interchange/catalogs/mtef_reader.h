// Turns an equation in the binary equation format MTEF into boxes. No command offers it yet.
#pragma once

#include <string_view>

#include "boxes/expr.h"

// The object records of versions 1 to 3, as a row. It warns that the translation may be inexact;
// when not all of the data was understood, it says so and the row is empty.
ExprPtr ReadMtefEquation(std::string_view data);
// For data with a header, of versions 1 to 5: says that this is not there yet, and answers null.
ExprPtr ReadMtefData(std::string_view data);
