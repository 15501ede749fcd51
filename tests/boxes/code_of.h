// Expressions by their byte code, without its frame.
#pragma once

#include <string>

#include "boxes/code/code.h"
#include "portable/runtime/streams.h"

inline std::string Framed(std::string_view items) {
  return "]|Expr|[" + std::string(items) + "]|[";
}

inline ExprPtr ReadFramed(std::string_view text) {
  oIMemoryStream in(text);
  return ReadExprCode(in);
}

inline ExprPtr Expr(std::string_view items) { return ReadFramed(Framed(items)); }

inline std::string CodeOf(const eExpr& box) {
  const std::string text = ExprCodeText(box);
  return text.substr(Framed("").size() - 3, text.size() - Framed("").size());
}

// Definitions of styles that are open but for one thing.
inline const std::string kSymbolStyle = R"(F "    " """""bP8Symbol;)";
inline const std::string kBoldStyle = R"(F "    !""""""bP8*;)";
