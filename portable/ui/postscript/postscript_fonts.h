// What the program's fonts are called in PostScript, and which of them a document uses.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "portable/ui/ports/fonts.h"

struct PostScriptFont {
  std::string name;   // without the characters that would end a PostScript name
  int size = 0;       // points
  bool bold = false;  // still to be imitated, like the next
  bool italic = false;
  bool underline = false;
  TextKind kind = TextKind::Latin;
};

PostScriptFont PostScriptFontInfo(FontId font);

// The standard PostScript font that a face is like, else the face's own name.
std::string PostScriptFamilyName(std::string_view face, bool bold, bool italic);
// From the "name" table of a font file, which may be damaged.
std::optional<std::string> ReadTrueTypePostScriptName(std::string_view nameTable);

struct PSUsedFont {
  FontId font;
  TextKind kind;
  std::string name;
};

extern std::vector<PSUsedFont> gPSUsedFonts;  // newest first; no name occurs twice
void PSFreeUsedFonts();
void PSRecordUsedFont(FontId font);
