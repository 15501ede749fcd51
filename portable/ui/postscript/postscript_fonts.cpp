/*
 * Finds the PostScript name of a font, tells which part of its style still has to be imitated, and
 * keeps the list of names that a port declares in its heading. A table of standard faces gives a
 * first name; for a font that is neither a symbol font nor an alias, the name in the font file
 * replaces it if it can be read. The list is global and is read while a port is constructed, so it
 * has to be filled before that.
 */
#include "portable/ui/postscript/postscript_fonts.h"

#include <array>

#include "portable/ui/ports/display.h"

std::vector<PSUsedFont> gPSUsedFonts;

namespace {

struct StandardFont {
  std::array<std::string_view, 4> faceBeginnings;
  std::string_view plain, bold, italic, boldItalic;
};

// clang-format off
constexpr StandardFont kStandardFonts[] = {
    {{"Book"},
     "Bookman-Light", "Bookman-Demi", "Bookman-LightItalic", "Bookman-DemiItalic"},
    {{"Courier", "Fixedsys"},
     "Courier", "Courier-Bold", "Courier-Oblique", "Courier-BoldOblique"},
    {{"MS Sans Serif", "Helv", "Arial", "System"},
     "Helvetica", "Helvetica-Bold", "Helvetica-Oblique", "Helvetica-BoldOblique"},
    {{"Century"},
     "NewCenturySchlbk-Roman", "NewCenturySchlbk-Bold", "NewCenturySchlbk-Italic",
     "NewCenturySchlbk-BoldItalic"},
    {{"Symbol"},
     "Symbol", "Symbol", "Symbol", "Symbol"},
    {{"MS Serif", "Times", "Roman", "Tms Rmn"},
     "Times-Roman", "Times-Bold", "Times-Italic", "Times-BoldItalic"},
};
// clang-format on

bool EndsName(char c) {
  // Where char is signed, bytes from 0x80 up are negative and fall to the first test; where it is
  // unsigned, to the second.
  return c <= ' ' || c > '~' || std::string_view("()<>[]{}/%").find(c) != std::string_view::npos;
}

}  // namespace

std::string PostScriptFamilyName(std::string_view face, bool bold, bool italic) {
  if (face.empty()) face = "Times";
  const auto begins = [&](std::string_view start) {
    // Unused places of faceBeginnings are empty, and any string starts with an empty one: without
    // this test each face would match the first row and become Bookman.
    return !start.empty() && face.starts_with(start);
  };
  for (const StandardFont& font : kStandardFonts) {
    if (std::ranges::none_of(font.faceBeginnings, begins)) continue;
    if (bold) return std::string(italic ? font.boldItalic : font.bold);
    return std::string(italic ? font.italic : font.plain);
  }
  return std::string(face);
}

std::optional<std::string> ReadTrueTypePostScriptName(std::string_view nameTable) {
  constexpr size_t kCountAt = 2, kStringsAt = 4, kFirstRecordAt = 6;
  constexpr size_t kIdAt = 6, kLengthAt = 8, kOffsetAt = 10, kRecordBytes = 12;
  constexpr size_t kPostScriptNameId = 6;
  constexpr size_t kLongestName = 49;
  if (nameTable.size() < kFirstRecordAt) return std::nullopt;
  const auto word = [&](size_t at) {
    return size_t(uint8_t(nameTable[at]) << 8 | uint8_t(nameTable[at + 1]));
  };

  // The table's own count is capped by the records that fit: 50 claimed in 30 bytes becomes (30 -
  // 6) / 12 = 2, so word stays inside the table.
  const size_t count = std::min(word(kCountAt), (nameTable.size() - kFirstRecordAt) / kRecordBytes);
  for (size_t i = 0; i < count; ++i) {
    const size_t record = kFirstRecordAt + i * kRecordBytes;
    const size_t start = word(kStringsAt) + word(record + kOffsetAt);
    const size_t length = word(record + kLengthAt);
    if (word(record + kIdAt) != kPostScriptNameId || start + length > nameTable.size()) continue;
    // The name is ASCII, in one byte a character or in two.
    std::string name(nameTable.substr(start, length));
    // Two-byte text has a zero before each ASCII letter: 00 41 00 72 becomes Ar.
    std::erase(name, '\0');
    if (!name.empty()) return name.substr(0, kLongestName);
  }
  return std::nullopt;
}

PostScriptFont PostScriptFontInfo(FontId font) {
  const FontKey key = FontKeyOf(font);
  const platform::Family& family = FamilyRecordOrDefault(key.family);
  PostScriptFont info{PostScriptFamilyName(family.face, key.bold, key.italic), key.size, key.bold,
                      key.italic, key.underline};

  // Compared before the blanks are erased below, or My Font would count as renamed. Arial in bold
  // has become Helvetica-Bold, so its bold is dropped; an unlisted face keeps its name and, unless
  // the font file says otherwise, its flags.
  bool nameHasStyle = info.name != family.face;
  if (family.charset == platform::Charset::Symbol) {
    info.name = kSymbolFace;
    info.kind = TextKind::Symbol;
    nameHasStyle = false;
  } else if (family.isAlias) {
    nameHasStyle = true;
  } else {
    const platform::Font& device = EnsureFontForScale(font, gDisplayMetrics.physScale);
    if (const auto name = ReadTrueTypePostScriptName(device.fileTable("name"))) {
      info.name = *name;
      nameHasStyle = device.hasOwnStyle();
    }
  }
  if (nameHasStyle) info.bold = info.italic = false;
  std::erase_if(info.name, EndsName);
  return info;
}

void PSFreeUsedFonts() { gPSUsedFonts.clear(); }

void PSRecordUsedFont(FontId font) {
  PostScriptFont info = PostScriptFontInfo(font);
  // Names are compared, not ids, so one face in two sizes gives one entry, with the id that came
  // first.
  if (std::ranges::count(gPSUsedFonts, info.name, &PSUsedFont::name) == 0)
    gPSUsedFonts.insert(gPSUsedFonts.begin(), {font, info.kind, std::move(info.name)});
}
