// What the clipboard holds, as text or as an expression. Whatever cannot be had comes as nothing.
#pragma once

#include <optional>
#include <string>

#include "boxes/expr.h"
#include "interchange/com/data_object.h"

// The class of the companion equation editor's objects.
inline constexpr GUID kExpressionClass = {
    0x2F8B6D41, 0x7A93, 0x4C1E, {0xB0, 0x5D, 0x93, 0xE2, 0xC7, 0xA1, 0x8F, 0x64}};

struct ClipboardContents {
  bool expression = false;  // any text may be one
  bool picture = false;
  bool richText = false;
  size_t textLength = 0;

  bool operator==(const ClipboardContents&) const = default;
};
ClipboardContents QueryClipboardContents();

// In the program's own characters: an expression object's code, else text, else our private format.
std::optional<std::string> GetClipboardText();
// In UTF-8 with line feeds. Expression code comes before the text that stands for it elsewhere,
// unless a formula is selected and the text can be one.
std::optional<std::string> TextToPaste();

// In UTF-8, as other programs get a part of a comment.
std::string PlainTextOf(ExprPtr expression, const PortColor& background = kNoBackground);

// Null unless the data are an object of the equation editor; only then is `code` set.
ExprPtr ExprObjectFromClipboard(IDataObject& data, std::string* code = nullptr);

// The data of an equation in the format of other editors; null when there are none.
HGLOBAL ReadClipboardMtef();  // not called yet
