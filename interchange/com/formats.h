// Clipboard formats: the standard ones, and those that get their number by name.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

using CLIPFORMAT = uint16_t;

inline constexpr CLIPFORMAT CF_TEXT = 1;
inline constexpr CLIPFORMAT CF_BITMAP = 2;
inline constexpr CLIPFORMAT CF_METAFILEPICT = 3;
inline constexpr CLIPFORMAT CF_DIB = 8;
inline constexpr CLIPFORMAT CF_UNICODETEXT = 13;
inline constexpr CLIPFORMAT CF_ENHMETAFILE = 14;

// Known from the start, in the order of their names in formats.cpp.
enum : CLIPFORMAT {
  cfExpression = 0xC000,
  cfNative,
  cfOwnerLink,
  cfObjectLink,
  cfEmbeddedObject,
  cfEmbedSource,
  cfLinkSource,
  cfObjectDescriptor,
  cfLinkSourceDescriptor,
  cfFileName,
  cfFileNameW,
  cfRichText,
  cfRichEditTextAndObjects,
  cfOfficeDrawingShape,
  cfEncapsulatedPostscript,
  cfAdobeAI3,
  cfMathTypeEF,
  cfTypeset,     // expression code of what a comment shows of a copy
  cfStatements,  // the records of whole statements
};

// The same number for the same name in any letter case; 0 for an empty name, or when the numbers
// have run out.
CLIPFORMAT RegisterClipboardFormat(std::string_view name);
// Empty for a standard format and for a number that nobody registered.
std::string ClipboardFormatName(CLIPFORMAT format);
