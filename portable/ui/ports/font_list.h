// The installed font families, the standard ones among them, and the classes of characters.
// The list builds itself when it is first asked.
#pragma once

#include <string>
#include <string_view>

#include "platform/drawing/font.h"

using FamilyId = int;  // from 1
inline constexpr FamilyId kNoFamily = -1;

enum class FamilySlot { Default, Fixed, Sans, Symbol, Variable, Serif, System };

inline constexpr std::string_view kSymbolFace = "Symbol";
inline constexpr std::string_view kOwnSymbolFace = "Glyfon";

// Copied from the current notebook's preferences.
extern bool gUseOwnSymbolFont;

void BuildFontList();

FamilyId FamilyOfName(std::string_view face);  // kNoFamily unless installed
const platform::Family* FamilyRecord(FamilyId family);
const platform::Family& FamilyRecordOrDefault(FamilyId family);
// Replaces the record of a family, or with kNoFamily adds one.
FamilyId AddFamily(FamilyId family, const platform::Family& record);

FamilyId StandardFamily(FamilySlot slot);
FamilyId SymbolFamily();
// The family of that name, else the standard family that it is known to be like, else the default.
FamilyId FontFamilyForName(std::string_view face);

// The families in the order of their names, counted from 0.
int FamilyCount();
const platform::Family* FamilyAtNameOrder(int position);
int NameOrderOfFace(std::string_view face);  // -1 unless installed
std::string GetFontFaceName(int position);

// How the bytes of a text in this face are to be read.
enum class TextKind : char { Unknown = '?', Symbol = 's', Latin = 'i' };
TextKind FontKindOfName(std::string_view face);  // not called yet

enum class CharClass { Letter, Digit, Other, Blank };
CharClass oCharClass(char character);

// Whether a character's top right stays back (0), is ordinary (1) or reaches out (2).
int OverhangClass(char character);
