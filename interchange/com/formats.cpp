/*
 * Numbers clipboard formats by name from a single table that is kept for the whole process. A
 * format's number is 0xC000 plus its name's place in the table, so names are added at the end and
 * not removed or moved.
 */
#include "interchange/com/formats.h"

#include <algorithm>
#include <vector>

#include "portable/ui/file_kinds.h"

namespace {

constexpr size_t kFirstRegistered = cfExpression;

// Filled on the first call, so that a static initialiser in another file can already register a
// name.
std::vector<std::string>& Names() {
  static std::vector<std::string> names = {
      "Quorvane Forge Expression",
      "Native",
      "OwnerLink",
      "ObjectLink",
      "Embedded Object",
      "Embed Source",
      "Link Source",
      "Object Descriptor",
      "Link Source Descriptor",
      "FileName",
      "FileNameW",
      "Rich Text Format",
      "RichEdit Text and Objects",
      "Office Drawing Shape Format",
      "Encapsulated Postscript",
      "ADOBE AI3",
      "MathType EF",
      "Quorvane Forge Typeset Text",
      "Quorvane Forge Statements",
  };
  return names;
}

}  // namespace

CLIPFORMAT RegisterClipboardFormat(std::string_view name) {
  std::vector<std::string>& names = Names();
  const auto found =
      std::ranges::find_if(names, [&](auto& known) { return oSameTextNoCase(known, name); });
  // A name that isn't found gives the place after the last one, which is where it will be added.
  // The table starts with 19 names, so the first new one gets 0xC013.
  const size_t format = kFirstRegistered + (found - names.begin());
  // Tested in size_t, before the cast to 16 bits could wrap. The last number given out is 0xFFFF.
  if (name.empty() || format > UINT16_MAX) return 0;
  if (found == names.end()) names.emplace_back(name);
  return CLIPFORMAT(format);
}

std::string ClipboardFormatName(CLIPFORMAT format) {
  if (format < kFirstRegistered || format - kFirstRegistered >= Names().size()) return {};
  return Names()[format - kFirstRegistered];
}
