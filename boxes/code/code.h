// The byte code: an expression as plain ASCII text, for notebooks, the clipboard and web pages.
//
//   code      = "]|Expr|[" item* "]|["
//   row       = "[" item* "]"
//   paragraph = "(" item* ")"
//   item      = "B" int                      background, first in the root
//             | "F" int*14 text              a new style; it takes the next number
//             | "f" int                      an earlier style; 0 is the open one
//             | "w" text | "a" text          a word of single or of double bytes
//             | "p" kind                     a pseudo character
//             | "U" picture "."
//             | "H" int int int*             alignment, number of tabs, tabs
//             | template int row* "."        variant and slots
//             | "G" int int row* "."         a matrix: rows, columns, cells
//             | "P" int "!" paragraph* "."   a document
//   template  = "K" fence | "Q" fraction | "R" root | "M" mark | "I" integral | "X" scripts
//   text      = (char | "\" hex hex)* ";"
//
// Anything between two bars is a line break and is skipped.
#pragma once

#include <string>
#include <string_view>

#include "boxes/expr.h"

class oIStream;
class oOMemoryStream;
class oOStream;

struct ExprCodeOptions {
  std::string_view lineBreak;            // empty: all on one line
  PortColor background = kNoBackground;  // written when set
  PictureEncoding pictures;
  bool resolveStyles = false;  // against the default style
};

// The stream that the writers of codes and of catalog text share; set by whoever makes it.
extern oOMemoryStream* gExprCodeOut;

// Whether the tree is within the depth and size that the reader accepts.
bool FitsExprCode(const eExpr& box);
// A null stream is gExprCodeOut. Raises rather than write what could not be read again.
void WriteExprCode(oOStream* out, const eExpr& box, const ExprCodeOptions& options = {});
std::string ExprCodeText(const eExpr& box, const ExprCodeOptions& options = {});

// Skips what stands before the code and leaves the stream right after it. The result is a row.
ExprPtr ReadExprCode(oIStream& in);
// Null when there is no code before the first NUL, or a damaged one.
ExprPtr ReadExprCodeFromBytes(std::string_view bytes);
bool HasExprCode(std::string_view text);
