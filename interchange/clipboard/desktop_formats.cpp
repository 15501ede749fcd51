#include "interchange/clipboard/desktop_formats.h"

#include <algorithm>
#include <charconv>
#include <span>

#include "interchange/clipboard/clipboard_object.h"
#include "interchange/com/bytes.h"
#include "platform/text_encoding.h"

namespace {

constexpr char kTextType[] = "text/plain";
constexpr char kHtmlType[] = "text/html";
constexpr char kRichTextType[] = "text/rtf";
constexpr const char* kMetafileTypes[] = {
    "image/wmf", "image/x-wmf", R"(application/x-openoffice-wmf;windows_formatname="Image WMF")"};
constexpr const char* kEnhMetafileTypes[] = {
    "image/emf", "image/x-emf", R"(application/x-openoffice-emf;windows_formatname="Image EMF")"};

// ---- Going out

std::string_view HtmlWithoutHeader(std::string_view description) {
  constexpr std::string_view kField = "StartHTML:";
  const size_t field = description.find(kField);
  size_t start = 0;
  if (field != description.npos)
    std::from_chars(description.begin() + field + kField.size(), description.end(), start);
  return description.substr(std::min(start, description.size()));
}

bool IsText(CLIPFORMAT format) {
  return format == cfExpression || format == cfTypeset || format == cfStatements;
}

void AddBlock(platform::Offer& offer, CLIPFORMAT format, std::string_view block) {
  const auto add = [&](std::string type, std::string_view bytes) {
    offer.data.push_back({std::move(type), std::string(bytes)});
  };
  if (format == CF_DIB)
    offer.dib = block;
  else if (format == CF_TEXT)
    add(kTextType, platform::ToUtf8(UpToTerminator(block)));
  else if (format == CF_UNICODETEXT)
    add(kTextType, Utf8OfUnicodeBlock(block));
  else if (format == cfRichText)
    add(kRichTextType, UpToTerminator(block));
  else if (format == RegisterClipboardFormat(kHtmlFormatName))
    add(kHtmlType, HtmlWithoutHeader(UpToTerminator(block)));
  else if (const std::string name = ClipboardFormatName(format); !name.empty())
    add(name, IsText(format) ? UpToTerminator(block) : block);
}

// ---- Coming in

std::optional<std::string> BytesOfAny(std::span<const char* const> types) {
  const auto type = std::ranges::find_if(types, platform::ClipboardHas);
  return type == types.end() ? std::nullopt : platform::ClipboardBytes(*type);
}

STGMEDIUM MediumOfWmfFile(std::string_view bytes) {
  const std::optional<platform::MetafilePicture> picture = platform::PictureFromWmfFile(bytes);
  return picture ? MetafileMedium(*picture) : STGMEDIUM{};
}

template <class Convert>
STGMEDIUM MediumOf(std::optional<std::string> bytes, Convert convert) {
  return bytes ? convert(std::move(*bytes)) : STGMEDIUM{};
}

struct IncomingFormat {
  CLIPFORMAT format;
  uint32_t tymed;
  bool (*isThere)();
  STGMEDIUM (*fetch)();  // empty when it fails
};

template <CLIPFORMAT kFormat>
constexpr IncomingFormat kByItsName{
    kFormat, TYMED_HGLOBAL, [] { return platform::ClipboardHas(ClipboardFormatName(kFormat)); },
    [] { return MediumOf(platform::ClipboardBytes(ClipboardFormatName(kFormat)), GlobalMedium); }};

constexpr IncomingFormat kIncomingFormats[] = {
    kByItsName<cfExpression>,
    kByItsName<cfTypeset>,
    kByItsName<cfStatements>,
    kByItsName<cfMathTypeEF>,
    {CF_UNICODETEXT, TYMED_HGLOBAL, platform::ClipboardHasText,
     [] {
       return MediumOf(platform::ClipboardUtf8(),
                       [](std::string utf8) { return GlobalMedium(UnicodeBlockOf(utf8)); });
     }},
    {CF_TEXT, TYMED_HGLOBAL, platform::ClipboardHasText,
     [] { return MediumOf(platform::ClipboardText(), GlobalMedium); }},
    {cfRichText, TYMED_HGLOBAL, [] { return platform::ClipboardHas(kRichTextType); },
     [] { return MediumOf(platform::ClipboardBytes(kRichTextType), GlobalMedium); }},
    {CF_METAFILEPICT, TYMED_MFPICT,
     [] { return std::ranges::any_of(kMetafileTypes, platform::ClipboardHas); },
     [] { return MediumOf(BytesOfAny(kMetafileTypes), MediumOfWmfFile); }},
    {CF_ENHMETAFILE, TYMED_ENHMF,
     [] { return std::ranges::any_of(kEnhMetafileTypes, platform::ClipboardHas); },
     [] { return MediumOf(BytesOfAny(kEnhMetafileTypes), EnhMetafileMedium); }},
    {CF_DIB, TYMED_HGLOBAL, platform::ClipboardHasImage,
     [] { return MediumOf(platform::ClipboardDib(), GlobalMedium); }},
};

class DesktopDataObject final : public CountedObject<StillDataObject> {
 public:
  HRESULT GetData(const FORMATETC& request, STGMEDIUM& medium) override {
    const IncomingFormat* incoming = find(request);
    medium = incoming ? incoming->fetch() : STGMEDIUM{};
    return medium.tymed == TYMED_NULL ? DV_E_FORMATETC : S_OK;
  }

  // The desktop has neither streams nor storages, and takes nothing but whole offers.
  HRESULT GetDataHere(const FORMATETC&, STGMEDIUM&) override { return DV_E_FORMATETC; }
  HRESULT SetData(const FORMATETC*, const STGMEDIUM*, bool) override { return E_FAIL; }

  HRESULT QueryGetData(const FORMATETC& request) override { return find(request) ? S_OK : S_FALSE; }

  HRESULT EnumFormatEtc(uint32_t direction, Counted<IEnumFORMATETC>& formats) override {
    formats = nullptr;
    if (direction != DATADIR_GET) return E_FAIL;
    std::vector<FORMATETC> items;
    for (const IncomingFormat& incoming : kIncomingFormats)
      if (incoming.isThere()) items.push_back(ContentFormat(incoming.format, incoming.tymed));
    formats = NewFormatEnumerator(*this, std::move(items));
    return S_OK;
  }

 private:
  static const IncomingFormat* find(const FORMATETC& request) {
    for (const IncomingFormat& incoming : kIncomingFormats)
      if (MatchesFormat(request, ContentFormat(incoming.format, incoming.tymed)))
        return incoming.isThere() ? &incoming : nullptr;
    return nullptr;
  }
};

}  // namespace

platform::Offer OfferOf(IDataObject& data) {
  platform::Offer offer{.source = Counted(&data)};
  for (const auto& [format, medium] : RenderingsOf(data)) {
    if (medium.hGlobal) AddBlock(offer, format.cfFormat, *medium.hGlobal);
    if (medium.hMetaFilePict)
      for (const char* type : kMetafileTypes)
        offer.data.push_back({type, platform::WmfFileOfPicture(*medium.hMetaFilePict)});
    if (medium.hEnhMetaFile)
      for (const char* type : kEnhMetafileTypes) offer.data.push_back({type, *medium.hEnhMetaFile});
  }
  return offer;
}

Counted<IDataObject> NewDesktopDataObject() { return new DesktopDataObject; }

std::string UnicodeBlockOf(std::string_view utf8) {
  std::string block;
  for (const char16_t unit : platform::Utf16Of(utf8) + u'\0') block += LowFirst(unit);
  return block;
}

std::string Utf8OfUnicodeBlock(std::string_view block) {
  std::u16string text;
  while (block.size() >= sizeof(char16_t)) text += TakeLowFirst<char16_t>(block);
  return platform::Utf8Of(text.substr(0, text.find(u'\0')));
}
