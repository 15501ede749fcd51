#include "interchange/clipboard/clipboard_object.h"

#include <algorithm>

namespace {

class CCBEnumFormatEtc final : public CountedObject<IEnumFORMATETC> {
 public:
  CCBEnumFormatEtc(IUnknown& owner, std::vector<FORMATETC> items, size_t position = 0)
      : owner_(&owner), items_(std::move(items)), position_(position) {}

  HRESULT Next(uint32_t count, FORMATETC* formats, uint32_t* fetched) override {
    if (fetched) *fetched = 0;
    if (items_.empty()) return S_FALSE;
    if (!fetched && count != 1) return E_POINTER;
    if (!formats || left() == 0) return S_FALSE;
    count = std::min(count, left());
    std::copy_n(items_.begin() + position_, count, formats);
    position_ += count;
    if (fetched) *fetched = count;
    return S_OK;
  }

  HRESULT Skip(uint32_t count) override {
    if (count > left()) return S_FALSE;
    position_ += count;
    return S_OK;
  }

  HRESULT Reset() override {
    position_ = 0;
    return S_OK;
  }

  HRESULT Clone(Counted<IEnumFORMATETC>& clone) override {
    clone = new CCBEnumFormatEtc(*owner_, items_, position_);
    return S_OK;
  }

 private:
  uint32_t left() const { return uint32_t(items_.size() - position_); }

  Counted<IUnknown> owner_;
  std::vector<FORMATETC> items_;
  size_t position_;
};

// Nobody aggregates it, so it is its own controlling object.
class CCBObj final : public CountedObject<StillDataObject> {
 public:
  HRESULT GetData(const FORMATETC& request, STGMEDIUM& medium) override {
    const STGMEDIUM* stored = find(request);
    if (!stored) return DV_E_FORMATETC;
    medium = *stored;
    medium.pUnkForRelease = this;
    return S_OK;
  }

  HRESULT GetDataHere(const FORMATETC& request, STGMEDIUM& medium) override {
    const STGMEDIUM* stored = find(request);
    if (!stored) return DV_E_FORMATETC;
    if (request.tymed == TYMED_ISTORAGE && stored->pstg && medium.pstg) {
      medium.tymed = TYMED_ISTORAGE;
      return stored->pstg->CopyTo(*medium.pstg);
    }
    if (!(request.tymed & TYMED_ISTREAM) || !stored->pstm || !medium.pstm) return DV_E_FORMATETC;
    medium.tymed = TYMED_ISTREAM;
    // From its start, wherever the last reader has left it.
    const std::optional<std::string> bytes = ReadWholeStream(*stored->pstm);
    return bytes ? WriteAll(*medium.pstm, *bytes) : STG_E_READFAULT;
  }

  HRESULT QueryGetData(const FORMATETC& request) override { return find(request) ? S_OK : S_FALSE; }

  HRESULT SetData(const FORMATETC* format, const STGMEDIUM* medium, bool release) override {
    if (!release) return E_FAIL;
    if (format && medium)
      renderings.push_back({*format, *medium});
    else
      renderings.clear();
    return S_OK;
  }

  HRESULT EnumFormatEtc(uint32_t direction, Counted<IEnumFORMATETC>& formats) override {
    formats = nullptr;
    if (direction != DATADIR_GET) return E_FAIL;
    std::vector<FORMATETC> items;
    for (const ClipboardRendering& rendering : renderings) items.push_back(rendering.format);
    formats = NewFormatEnumerator(*this, std::move(items));
    return S_OK;
  }

  std::vector<ClipboardRendering> renderings;

 private:
  const STGMEDIUM* find(const FORMATETC& request) const {
    for (const auto& [format, medium] : renderings)
      if (MatchesFormat(request, format)) return &medium;
    return nullptr;
  }
};

}  // namespace

Counted<IDataObject> NewClipboardObject() { return new CCBObj; }

Counted<IEnumFORMATETC> NewFormatEnumerator(IUnknown& owner, std::vector<FORMATETC> formats) {
  return new CCBEnumFormatEtc(owner, std::move(formats));
}

bool MatchesFormat(const FORMATETC& request, const FORMATETC& offered) {
  return request.cfFormat == offered.cfFormat && request.tymed & offered.tymed &&
         request.dwAspect == offered.dwAspect;
}

void AddRendering(IDataObject& data, CLIPFORMAT format, const STGMEDIUM& medium) {
  const FORMATETC content = ContentFormat(format, medium.tymed);
  data.SetData(&content, &medium, true);
}

void AddTextRendering(IDataObject& data, CLIPFORMAT format, std::string_view text) {
  AddRendering(data, format, GlobalMedium(std::string(text) + '\0'));
}

bool Offers(IDataObject& data, CLIPFORMAT format, uint32_t tymed) {
  return data.QueryGetData(ContentFormat(format, tymed)) == S_OK;
}

STGMEDIUM FetchRendering(IDataObject& data, CLIPFORMAT format, uint32_t tymed) {
  STGMEDIUM medium;
  return Succeeded(data.GetData(ContentFormat(format, tymed), medium)) ? medium : STGMEDIUM{};
}

std::vector<ClipboardRendering> RenderingsOf(IDataObject& data) {
  if (const auto* own = dynamic_cast<CCBObj*>(&data)) return own->renderings;
  std::vector<ClipboardRendering> renderings;
  Counted<IEnumFORMATETC> formats;
  if (Failed(data.EnumFormatEtc(DATADIR_GET, formats)) || !formats) return renderings;
  for (FORMATETC format; formats->Next(1, &format, nullptr) == S_OK;)
    if (STGMEDIUM medium; Succeeded(data.GetData(format, medium)))
      renderings.push_back({format, medium});
  return renderings;
}
