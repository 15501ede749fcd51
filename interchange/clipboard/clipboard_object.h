// The data object that is built afresh for each copy or drag: a list of renderings in the order in
// which they were added. A request gets the first that matches.
#pragma once

#include <vector>

#include "interchange/com/data_object.h"

// What the data objects of the clipboard have in common: they never change under a reader, and all
// their formats are canonical.
class StillDataObject : public IDataObject {
 public:
  HRESULT GetCanonicalFormatEtc(const FORMATETC*, FORMATETC*) override {
    return DATA_S_SAMEFORMATETC;
  }
  HRESULT DAdvise(const FORMATETC&, uint32_t, IAdviseSink*, uint32_t&) override { return E_FAIL; }
  HRESULT DUnadvise(uint32_t) override { return E_FAIL; }
  HRESULT EnumDAdvise(Counted<IEnumSTATDATA>&) override { return E_FAIL; }
};

// An empty one. It lives as long as a medium or an enumerator that it gave out.
Counted<IDataObject> NewClipboardObject();
// The enumerator keeps its owner alive.
Counted<IEnumFORMATETC> NewFormatEnumerator(IUnknown& owner, std::vector<FORMATETC> formats);

// Target device and index don't count.
bool MatchesFormat(const FORMATETC& request, const FORMATETC& offered);

// All of these mean the whole content.
void AddRendering(IDataObject& data, CLIPFORMAT format, const STGMEDIUM& medium);
void AddTextRendering(IDataObject& data, CLIPFORMAT format, std::string_view text);
bool Offers(IDataObject& data, CLIPFORMAT format, uint32_t tymed = TYMED_HGLOBAL);
// An empty medium when the format cannot be had in that kind.
STGMEDIUM FetchRendering(IDataObject& data, CLIPFORMAT format, uint32_t tymed = TYMED_HGLOBAL);

struct ClipboardRendering {
  FORMATETC format;
  STGMEDIUM medium;
};
// In order. Of one of the program's own objects also those that hide behind an earlier one.
std::vector<ClipboardRendering> RenderingsOf(IDataObject& data);
