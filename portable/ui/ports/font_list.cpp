/*
 * Numbers the installed font families and finds them by id, by name, by alphabetical position or
 * by the slot they fill. The list is built at the first use or by BuildFontList, which first
 * records the platform's families and then picks one for each slot. An id is an index into the
 * vector plus one, and since records are replaced or appended but not removed, it holds until the
 * list is rebuilt. Positions in name order, in contrast, shift when a name is added.
 */
#include "portable/ui/ports/font_list.h"

#include <array>
#include <map>
#include <optional>
#include <vector>

#include "platform/text_encoding.h"
#include "portable/ui/ports/fonts.h"

bool gUseOwnSymbolFont = false;

namespace {

using platform::Charset;
using platform::Family;

// Relies on System being the last slot. A new slot also needs its row in kCandidates, where a
// missing one would silently be empty.
constexpr size_t kSlotCount = size_t(FamilySlot::System) + 1;
constexpr std::string_view kInterfaceFace = "Arial";

// In the order of FamilySlot: the faces that may fill a slot, and that it stands in for.
const std::array<std::vector<std::string_view>, kSlotCount> kCandidates{{
    {},
    {"Courier New", "Lucida Console", "Fixedsys", "Terminal", "Courier"},
    {"Arial", "Verdana", "Tahoma", "Microsoft Sans Serif", "Trebuchet MS", "Helvetica", "Helv"},
    {kSymbolFace, kOwnSymbolFace},
    {},
    {"Times New Roman", "Georgia", "Palatino Linotype", "Garamond", "Times", "Tms Rmn"},
    {},
}};

struct FontList {
  std::vector<Family> families;  // the first has the id 1
  std::map<std::string, FamilyId, std::less<>> byName;
  std::array<FamilyId, kSlotCount> standard{};
};

std::optional<FontList> gFontList;

FontList& List() {
  if (!gFontList) BuildFontList();
  return *gFontList;
}

// Slots without candidates, or with none installed, get the interface face, or kNoFamily if that
// is missing too.
FamilyId FirstInstalled(const std::vector<std::string_view>& faces) {
  for (const std::string_view face : faces)
    if (const FamilyId family = FamilyOfName(face); family != kNoFamily) return family;
  return FamilyOfName(kInterfaceFace);
}

}  // namespace

void BuildFontList() {
  // The empty list must exist first: AddFamily and FamilyOfName reach it through List, which would
  // otherwise call this function again without end.
  gFontList.emplace();
  // A face that the platform reports twice keeps its first id and takes the later record.
  for (const Family& family : platform::Families()) AddFamily(FamilyOfName(family.face), family);
  std::ranges::transform(kCandidates, gFontList->standard.begin(), FirstInstalled);
}

FamilyId FamilyOfName(std::string_view face) {
  const auto found = List().byName.find(face);
  return found == List().byName.end() ? kNoFamily : found->second;
}

// The pointer leads into the vector, so it may dangle after the next AddFamily or BuildFontList.
const Family* FamilyRecord(FamilyId family) {
  return family >= 1 && family <= int(List().families.size()) ? &List().families[family - 1]
                                                              : nullptr;
}

const Family& FamilyRecordOrDefault(FamilyId family) {
  const Family* record = FamilyRecord(family);
  return record ? *record : *FamilyRecord(StandardFamily(FamilySlot::Sans));
}

// Replaces the record when the id has one; otherwise appends it and answers the new id, whatever
// id was passed.
FamilyId AddFamily(FamilyId family, const Family& record) {
  FontList& list = List();
  if (FamilyRecord(family)) {
    list.families[family - 1] = record;
  } else {
    list.families.push_back(record);
    family = int(list.families.size());
  }
  return list.byName[list.families[family - 1].face] = family;
}

FamilyId StandardFamily(FamilySlot slot) {
  // The symbol slot is looked up at each call, so that a change of gUseOwnSymbolFont takes effect
  // without rebuilding the list.
  return slot == FamilySlot::Symbol ? SymbolFamily() : List().standard[size_t(slot)];
}

// The platform always offers both faces.
FamilyId SymbolFamily() { return FamilyOfName(gUseOwnSymbolFont ? kOwnSymbolFace : kSymbolFace); }

// A face that is not installed gets the family of the slot that lists it: "Helv" leads to Arial
// where that is installed. Names in no row get the default slot.
FamilyId FontFamilyForName(std::string_view face) {
  if (const FamilyId family = FamilyOfName(face); family != kNoFamily) return family;
  for (size_t slot = 0; slot < kSlotCount; ++slot)
    if (std::ranges::count(kCandidates[slot], face) > 0) return StandardFamily(FamilySlot(slot));
  return StandardFamily(FamilySlot::Default);
}

int FamilyCount() { return int(List().byName.size()); }

const Family* FamilyAtNameOrder(int position) {
  if (position < 0 || position >= FamilyCount()) return nullptr;
  return FamilyRecord(std::next(List().byName.begin(), position)->second);
}

int NameOrderOfFace(std::string_view face) {
  const auto found = List().byName.find(face);
  return found == List().byName.end() ? -1 : int(std::distance(List().byName.begin(), found));
}

std::string GetFontFaceName(int position) {
  const Family* family = FamilyAtNameOrder(position);
  // The leading question mark is what FontKindOfName recognizes as Unknown.
  return family ? family->face : "???";
}

TextKind FontKindOfName(std::string_view face) {
  if (face.starts_with('?')) return TextKind::Unknown;
  // A face that is not installed is judged by the family standing in for it.
  const bool symbols = FamilyRecordOrDefault(FontFamilyForName(face)).charset == Charset::Symbol;
  return symbols ? TextKind::Symbol : TextKind::Latin;
}

CharClass oCharClass(char character) {
  if (platform::IsLetter(character)) return CharClass::Letter;
  // The cast matters where char is signed: codes from 0x80 up would be negative and pass as ASCII.
  const bool isAscii = uint8_t(character) <= '\x7F';
  if (!isAscii) return platform::IsLetterOrDigit(character) ? CharClass::Digit : CharClass::Other;
  if ((character >= '0' && character <= '9') || character == '@' || character == '`')
    return CharClass::Digit;
  return character == ' ' || character == '\t' ? CharClass::Blank : CharClass::Other;
}

// Gives 0 for characters that stay back, 2 for those that reach out and 1 for the rest: 'A' is 0,
// 'a' 1 and 'f' 2.
int OverhangClass(char character) {
  constexpr std::string_view kStayBack = "AL_bhk\x7F";
  constexpr std::string_view kReachOut = "FPTVWYfvw";
  if (kStayBack.find(character) != kStayBack.npos) return 0;
  return kReachOut.find(character) != kReachOut.npos ? 2 : 1;
}
