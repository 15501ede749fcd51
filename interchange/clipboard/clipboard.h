// The clipboard holds a data object. A copy command creates one, adds renderings and puts it there.
#pragma once

#include <string_view>

#include "interchange/com/data_object.h"

// False when the desktop did not take it.
bool OleSetClipboard(IDataObject& data);
// The very object that was put there, for as long as no other program has taken the clipboard.
Counted<IDataObject> OleGetClipboard();

// The object being built; null between two copies.
extern Counted<IDataObject> gClipboardObject;

// In place of an unfinished one.
void CreateClipboardDataObject();
void DropClipboardDataObject();
// Format 0 is CF_TEXT. Without an object being built, nothing happens.
void AddClipboardTextRendering(std::string_view text, CLIPFORMAT format = 0);
// As Unicode, and in the program's own characters.
void AddClipboardUtf8(std::string_view utf8);
// Whether the clipboard took it. An object without renderings leaves the clipboard as it was.
bool PutDataObjectOnClipboard();

// The three steps for one text.
bool CopyTextToClipboard(std::string_view text, CLIPFORMAT format = 0);
// The same for text beyond the program's own characters. An unfinished object gets it, too.
bool CopyUtf8ToClipboard(std::string_view utf8);
