#include "interchange/clipboard/clipboard.h"

#include "interchange/clipboard/clipboard_object.h"
#include "interchange/clipboard/desktop_formats.h"
#include "platform/text_encoding.h"

Counted<IDataObject> gClipboardObject;

bool OleSetClipboard(IDataObject& data) { return platform::OfferOnClipboard(OfferOf(data)); }

Counted<IDataObject> OleGetClipboard() {
  const std::any source = platform::ClipboardSource();
  const auto* own = std::any_cast<Counted<IDataObject>>(&source);
  return own ? *own : NewDesktopDataObject();
}

void CreateClipboardDataObject() { gClipboardObject = NewClipboardObject(); }

void DropClipboardDataObject() { gClipboardObject = nullptr; }

void AddClipboardTextRendering(std::string_view text, CLIPFORMAT format) {
  if (gClipboardObject) AddTextRendering(*gClipboardObject, format ? format : CF_TEXT, text);
}

void AddClipboardUtf8(std::string_view utf8) {
  AddClipboardTextRendering(platform::FromUtf8(utf8));
  if (gClipboardObject)
    AddRendering(*gClipboardObject, CF_UNICODETEXT, GlobalMedium(UnicodeBlockOf(utf8)));
}

bool PutDataObjectOnClipboard() {
  const Counted<IDataObject> data = std::exchange(gClipboardObject, nullptr);
  return data && !RenderingsOf(*data).empty() && OleSetClipboard(*data);
}

bool CopyTextToClipboard(std::string_view text, CLIPFORMAT format) {
  CreateClipboardDataObject();
  AddClipboardTextRendering(text, format);
  return PutDataObjectOnClipboard();
}

bool CopyUtf8ToClipboard(std::string_view utf8) {
  if (!gClipboardObject) CreateClipboardDataObject();
  AddClipboardUtf8(utf8);
  return PutDataObjectOnClipboard();
}
