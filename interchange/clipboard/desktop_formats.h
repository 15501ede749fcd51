// The border between data objects and the desktop, which knows formats by their media types.
#pragma once

#include <string>
#include <string_view>

#include "interchange/com/data_object.h"
#include "platform/desktop/clipboard.h"

inline constexpr char kHtmlFormatName[] = "HTML Format";

// The desktop has room for one rendering of a format, and gets the last. The offer's source is the
// data object.
platform::Offer OfferOf(IDataObject& data);
// What another program has on the clipboard; nothing is fetched before it is asked for.
Counted<IDataObject> NewDesktopDataObject();

// A block of CF_UNICODETEXT, and the other way. The text ends at a terminator or with the block.
std::string UnicodeBlockOf(std::string_view utf8);
std::string Utf8OfUnicodeBlock(std::string_view block);
