// A translation catalog spells typeset expressions in some language of text. The one in force is
// the sum of the defaults and of all files loaded into it; share/VeriText.cat describes the file
// format.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>

#include "boxes/expr.h"
#include "portable/runtime/message.h"

class oIStream;

// The strings keep their escapes until they are written.
using CatalogStringTable = std::array<std::string, 256>;

struct TranslationCatalog {
  static constexpr int kTemplates = 0;
  static constexpr int kCharacters = 1;  // of the fonts that have no table of their own
  static constexpr int kFirstFont = 2;   // the characters of font entry 0, and so on
  static constexpr int kWords = 18;      // by the places of the known function names

  std::array<CatalogStringTable, kWords + 1> tables;
  std::array<ExprStyle, 40> fontEntries;  // only their font names count
  ExprPtr pattern;                        // kept for the files that hold one; may be null
};

extern std::unique_ptr<TranslationCatalog> gCatalog;

// It writes the characters that stand in no template, and then the expression code.
std::unique_ptr<TranslationCatalog> NewCatalog();
// All but the pattern.
void CopyCatalog(TranslationCatalog& to, const TranslationCatalog& from);  // not called yet

// Records that fit no table or entry are skipped. After an error, those before it stay in force.
void LoadCatalog(TranslationCatalog& catalog, oIStream& in);
// Loads one of the program's files into gCatalog. Raises FileNotFound or DamagedCatalog.
void LoadCatalogFile(std::string_view name);
// In place of all that was loaded before. It shows a failure itself.
void LoadMathMLCatalog();  // not called yet

// Every byte that is no printable ASCII as "?" and three digits, and the other way.
std::string EscapeCatalogText(std::string_view text);
std::string UnescapeCatalogText(std::string_view text);  // not called yet
// How a new catalog spells a character.
std::string DefaultCatalogString(unsigned char byte);
