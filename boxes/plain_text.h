// An expression as one would type it into a letter, for programs that know nothing of boxes.
#pragma once

#include <string>

#include "boxes/expr.h"

// A line for each paragraph. Styles, marks and pictures are left out.
std::string PlainTextOfExpr(const eExpr& expression);
