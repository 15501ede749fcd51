// The embedded notebook as data: its size, its pictures and its text.
#include <algorithm>

#include "interchange/embedding/bitmap_to_dib.h"
#include "interchange/embedding/server_object.h"
#include "interchange/embedding/transfer.h"
#include "notebook/file_view.h"
#include "notebook/notebook_calls.h"
#include "portable/runtime/error.h"
#include "portable/ui/dialogs/dialog.h"
#include "portable/ui/ports/display.h"
#include "portable/ui/ports/pixmap.h"
#include "view/notebook_view.h"

namespace {

// One format with the medium in which it may be requested. GetData() serves formats that are not
// announced, but QueryGetData() denies them.
struct Offer {
  CLIPFORMAT format;
  uint32_t tymed;
  bool announced = true;
};

constexpr Offer kOffers[] = {
    {CF_BITMAP, TYMED_GDI},
    {CF_DIB, TYMED_HGLOBAL},
    {CF_METAFILEPICT, TYMED_MFPICT},
    {cfExpression, TYMED_HGLOBAL},
    {cfEmbedSource, TYMED_ISTORAGE},
    {cfObjectDescriptor, TYMED_ISTORAGE},
    {cfLinkSource, TYMED_ISTORAGE, false},
    {cfLinkSourceDescriptor, TYMED_ISTORAGE, false},
};

// Gives null for a format not in the table, which both callers treat as a refusal.
const Offer* OfferOf(CLIPFORMAT format) {
  const Offer* found = std::ranges::find(kOffers, format, &Offer::format);
  return found == std::end(kOffers) ? nullptr : found;
}

// Painting leaves new graphs to idle time, but the container keeps this picture for good. Under a
// dialog, a command is in the middle of its work.
void PaintWithGraphs(Notebook& notebook, oPixMap& page, const BoxRect& area) {
  // This first painting also finds out which graphs are pending, so it cannot be skipped even if a
  // second one follows.
  PaintNotebook(notebook, page, area);
  if (notebook.pendingGraphs.isEmpty() || oDialogIsUp()) return;
  while (!notebook.pendingGraphs.isEmpty()) notebook.updatePendingGraphs();
  // The graphs were made after the first painting, so the page has to be painted again to show
  // them.
  PaintNotebook(notebook, page, area);
}

// Thin strokes of smoothed text are light grey, and must not get lost.
platform::Bitmap InBlackAndWhite(const platform::Bitmap& picture) {
  // The three parts of a colour are added and compared with 510, an average of 170. Grey 160 sums
  // to 480 and becomes black, while grey 180 sums to 540 and stays white.
  constexpr int kLightestInk = 3 * 170;
  platform::Bitmap result(picture.size(), platform::Bitmap::Kind::Mono);
  for (int y = 0; y < picture.size().height; ++y) {
    for (int x = 0; x < picture.size().width; ++x) {
      const platform::Rgb c = picture.pixel({x, y});
      if (platform::RedOf(c) + platform::GreenOf(c) + platform::BlueOf(c) <= kLightestInk)
        result.setPixel({x, y}, platform::kBlack);
    }
  }
  return result;
}

}  // namespace

platform::Size CQVObj::GetContentExtent() {
  // Without a view the last known size is given.
  if (!view()) return m_sizeContent;
  // If measuring throws, the assignment does not happen and the former size stays in use.
  const Message error = oCatchError([this] { m_sizeContent = view()->contentExtent(); });
  if (error != Message::None) ClearErrorDetail();
  return m_sizeContent;
}

std::optional<platform::Bitmap> CQVObj::CreateABitmap() const {
  // The size is the one last stored, as this method does not measure. After an edit
  // GetContentExtent() must run first, or the picture has the old size.
  const BoxRect area{0, 0, m_sizeContent.width, m_sizeContent.height};
  if (!view() || area.empty()) return std::nullopt;
  std::optional<platform::Bitmap> bitmap;
  const Message error = oCatchError([&] {
    // The selection must not appear in the container's picture. The scope ends with the lambda, so
    // highlighting returns even if painting throws.
    const ScopedHiliteOff withoutSelection;
    oPixMap page(area, gDisplayMetrics.physScale, PixelKind::Bgr24);
    PaintWithGraphs(*view()->notebook, page, area);
    bitmap = InBlackAndWhite(page.bitmap());
  });
  // A failure shows only as a missing bitmap, since `bitmap` is set in the last step.
  if (error != Message::None) ClearErrorDetail();
  return bitmap;
}

HRESULT CQVObj::RenderBitmap(STGMEDIUM& medium) const {
  std::optional<platform::Bitmap> bitmap = CreateABitmap();
  // The reason is no longer known here: no view, an empty area and a failed painting all give this
  // code.
  if (!bitmap) return STG_E_MEDIUMFULL;
  medium = BitmapMedium(std::move(*bitmap));
  return S_OK;
}

HRESULT CQVObj::RenderDIB(STGMEDIUM& medium) const {
  constexpr int kBitsPerPixel = 8;
  const std::optional<platform::Bitmap> bitmap = CreateABitmap();
  std::optional<std::string> dib =
      bitmap ? BitmapToDib(*bitmap, DibCompression::None, kBitsPerPixel) : std::nullopt;
  if (!dib) return STG_E_MEDIUMFULL;
  medium = GlobalMedium(std::move(*dib));
  return S_OK;
}

HRESULT CQVObj::RenderMetafilePict(STGMEDIUM& medium) const {
  std::optional<METAFILEPICT> picture = GetObjectPicture(*this);
  if (!picture) return STG_E_MEDIUMFULL;
  medium = MetafileMedium(std::move(*picture));
  return S_OK;
}

HRESULT CQVObj::RenderExpressionFormat(STGMEDIUM& medium) const {
  std::optional<std::string> text = WriteObjectToMemoryBuffer(*this);
  if (!text) return E_FAIL;
  medium = GlobalMedium(std::move(*text));
  return S_OK;
}

// A request may name several aspects and media, of which one must be ours.
HRESULT CQVIDataObject::GetData(const FORMATETC& request, STGMEDIUM& medium) {
  const Offer* offer = OfferOf(request.cfFormat);
  if (!offer || !(request.dwAspect & DVASPECT_CONTENT) || !(request.tymed & offer->tymed))
    return DV_E_FORMATETC;
  switch (request.cfFormat) {
    case CF_BITMAP: return m_obj.RenderBitmap(medium);
    case CF_DIB: return m_obj.RenderDIB(medium);
    case CF_METAFILEPICT: return m_obj.RenderMetafilePict(medium);
    case cfExpression: return m_obj.RenderExpressionFormat(medium);
    // The remaining formats go to RenderObjectData() with the object itself as the rendering, so
    // CQVObj has to stay convertible to ObjectRendering.
    default: return RenderObjectData(request.cfFormat, &medium, m_obj);
  }
}

HRESULT CQVIDataObject::QueryGetData(const FORMATETC& request) {
  const Offer* offer = OfferOf(request.cfFormat);
  // Equality makes this stricter than GetData(). For CF_BITMAP a request naming both TYMED_GDI and
  // TYMED_HGLOBAL is refused here, though GetData() would serve it.
  const bool exact = offer && request.dwAspect == DVASPECT_CONTENT && request.tymed == offer->tymed;
  return exact && offer->announced ? S_OK : DV_E_FORMATETC;
}

HRESULT CQVIDataObject::GetCanonicalFormatEtc(const FORMATETC* given, FORMATETC* canonical) {
  if (!canonical) return E_INVALIDARG;
  // Read before anything is written, because the next line would erase the device if both pointers
  // named the same structure.
  const bool forDevice = given && given->ptd;
  // Cleared even when the call goes on to fail, so the caller never finds a stray pointer to free.
  canonical->ptd = nullptr;
  if (!given) return E_INVALIDARG;
  if (const HRESULT result = QueryGetData(*given); Failed(result)) return result;
  *canonical = *given;
  canonical->ptd = nullptr;
  // The pictures do not depend on the device, so a request with one is reduced to the same request
  // without it. If there was none, the caller learns that both are equal.
  return forDevice ? S_OK : DATA_S_SAMEFORMATETC;
}

HRESULT CQVIDataObject::EnumFormatEtc(uint32_t, Counted<IEnumFORMATETC>& formats) {
  // No enumerator is made; the result sends the caller to the formats in the registry.
  formats = nullptr;
  return OLE_S_USEREG;
}

HRESULT CQVIDataObject::DAdvise(const FORMATETC& format, uint32_t flags, IAdviseSink* sink,
                                uint32_t& connection) {
  // The holder gets this data object along with the sink, since a sink may ask to be sent the data
  // at once.
  return m_obj.m_dataAdviseHolder.Advise(*this, format, flags, sink, connection);
}

HRESULT CQVIDataObject::DUnadvise(uint32_t connection) {
  // The number must come from DAdvise(). Connections made through CQVIOleObject::Advise() are kept
  // in another holder.
  return m_obj.m_dataAdviseHolder.Unadvise(connection);
}

HRESULT CQVIDataObject::EnumDAdvise(Counted<IEnumSTATDATA>& connections) {
  return m_obj.m_dataAdviseHolder.EnumAdvise(connections);
}
