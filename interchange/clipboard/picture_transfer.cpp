/*
 * Moves pictures between WinUfo and data objects, in both directions. Going out, addRenderings
 * gives a data object the picture as pixels and in whichever further formats are asked for; the
 * text, object and rich text forms share one piece of expression code. Coming in,
 * loadFromClipboard tries an expression object first, then a metafile, then pixels. The editor's
 * background and the global resolutions affect the results.
 */
#include "interchange/clipboard/picture_transfer.h"

#include <cmath>

#include "boxes/code/code.h"
#include "boxes/editor/editor.h"
#include "interchange/clipboard/clipboard.h"
#include "interchange/clipboard/clipboard_object.h"
#include "interchange/clipboard/reading.h"
#include "interchange/com/bytes.h"
#include "interchange/embedding/object_storage.h"
#include "interchange/pictures/conversions.h"
#include "interchange/pictures/expressions.h"

namespace {

constexpr int kPointsInInch = 72;

PortColor EditorsBackground() { return gExprEditor ? gExprEditor->background : kNoBackground; }

// A format that fails to render is left out, and the other one is still tried.
void AddObjectRenderings(IDataObject& data, std::string_view code, platform::Size extent) {
  for (const CLIPFORMAT format : {cfEmbedSource, cfObjectDescriptor})
    if (STGMEDIUM medium;
        Succeeded(RenderObjectData(format, &medium, {.contents = code, .extent = extent})))
      AddRendering(data, format, medium);
}

bool LoadExpression(WinUfo& picture, const ExprPtr& expression) {
  if (!expression) return false;
  picture.recordExpr(*expression, *expression, EditorsBackground(),
                     gExprEditor && gExprEditor->noBackground);
  return true;
}

// The older kind of metafile is tried first because a picture takes it as it is, while an enhanced
// one has to be converted.
bool LoadMetafile(WinUfo& picture, IDataObject& data) {
  if (const auto metafile = FetchRendering(data, CF_METAFILEPICT, TYMED_MFPICT).hMetaFilePict)
    return picture.setPicture(*metafile);
  const HGLOBAL enhanced = FetchRendering(data, CF_ENHMETAFILE, TYMED_ENHMF).hEnhMetaFile;
  return enhanced && picture.setPicture(EnhMetafileToMetafilePict(*enhanced));
}

// Images name all sorts of resolutions, and only that of a dense screen is believed.
bool IsFromDenseScreen(std::string_view dib) {
  // A DIB starts with a BITMAPINFOHEADER, in which 24 bytes of other fields precede the horizontal
  // resolution in pixels per metre.
  constexpr size_t kResolutionPlace = 24;
  constexpr double kMetresInInch = 0.0254;
  // remove_prefix must not go past the end. A block that is too short becomes empty here, and its
  // resolution then reads as 0.
  dib.remove_prefix(std::min(kResolutionPlace, dib.size()));
  // With gScreenPictureDpi at 192, a stored 7559 gives 7559 * 0.0254 = 191.9986, which rounds to
  // 192 and matches. Without rounding it would not, as whole pixels per metre seldom express a dpi
  // exactly.
  return gScreenPictureDpi > gDisplayMetrics.physDpi &&
         std::lround(TakeLowFirst<int32_t>(dib) * kMetresInInch) == gScreenPictureDpi;
}

bool LoadDib(WinUfo& picture, std::string_view dib) {
  // An expression that can be had from the bytes wins over the pixels.
  if (LoadExpression(picture, ExprFromDib(dib))) return true;
  if (!picture.loadDib(dib)) return false;
  // Of the forms in which a notebook keeps a picture, only a metafile has a resolution.
  if (IsFromDenseScreen(dib))
    picture.setMetafile(RecordBitmap(*picture.bitmap(), gScreenPictureDpi));
  return true;
}

bool LoadPixels(WinUfo& picture, IDataObject& data) {
  const HGLOBAL dib = FetchRendering(data, CF_DIB).hGlobal;
  if (dib && LoadDib(picture, *dib)) return true;
  const auto bitmap = FetchRendering(data, CF_BITMAP, TYMED_GDI).hBitmap;
  return bitmap && picture.setPicture(BitmapToMetafilePict(*bitmap));
}

}  // namespace

void WinUfo::addRenderings(IDataObject& data, const FurtherRenderings& further) const {
  // The metafile and the expression are dereferenced below without a check, so an empty picture
  // has to leave here.
  if (isEmpty()) return;
  if (std::string dib = renderDib(); !dib.empty())
    AddRendering(data, CF_DIB, GlobalMedium(std::move(dib)));
  if (further.metafile) AddRendering(data, CF_METAFILEPICT, MetafileMedium(*metafile()));
  if (further.enhMetafile)
    AddRendering(data, CF_ENHMETAFILE, EnhMetafileMedium(MetafilePictToEnhMetafile(*metafile())));
  if (!further.code && !further.object && !further.richText) return;

  const std::string code =
      ExprCodeText(*expr(), {.background = EditorsBackground(), .pictures = {.data = false}});
  if (further.code)
    for (const CLIPFORMAT format : {CLIPFORMAT(cfExpression), CF_TEXT})
      AddTextRendering(data, format, code);
  if (further.object) AddObjectRenderings(data, code, himetricSize());
  // writeRtf sets the text only when it succeeds, so a failure adds no rich text and leaves the
  // earlier renderings in place.
  if (std::string rtf; further.richText && Succeeded(writeRtf(rtf, code)))
    AddTextRendering(data, cfRichText, rtf);
}

void WinUfo::loadFromClipboard() {
  clear();
  const Counted<IDataObject> data = OleGetClipboard();
  if (!LoadExpression(*this, ExprObjectFromClipboard(*data)) && !LoadMetafile(*this, *data))
    LoadPixels(*this, *data);
}

void AddWinUfoToClipboard(const WinUfo* picture) {
  if (picture && gClipboardObject) picture->addRenderings(*gClipboardObject, {});
  // This happens even when there was no picture to add.
  if (gScreenPictureDpi != 0) gPictureDpi = gScreenPictureDpi;
}

OwnedPicture NewWinUfoFromClipboard() {
  auto picture = std::make_unique<WinUfo>();
  picture->loadFromClipboard();
  return picture;
}

std::string GetClipboardMetafile() {
  const Counted<IDataObject> data = OleGetClipboard();
  // The enhanced kind comes first here, unlike in LoadMetafile, because it is what the caller gets
  // and needs no conversion.
  if (const HGLOBAL enhanced = FetchRendering(*data, CF_ENHMETAFILE, TYMED_ENHMF).hEnhMetaFile)
    return *enhanced;
  const auto metafile = FetchRendering(*data, CF_METAFILEPICT, TYMED_MFPICT).hMetaFilePict;
  return metafile ? MetafilePictToEnhMetafile(*metafile) : std::string();
}

OwnedPicture NewPictureOnEditorsGround(eExpr& box) {
  return NewWinUfoFromExpr(box, box, EditorsBackground(), !EditorsBackground().set);
}

OwnedPicture NewEmptyExprPicture() {
  const ExprPtr row = NewRowBox();
  return NewWinUfoFromExpr(*row, *row, kPortWhite, true);
}

BoxRect InflateBoxByMargins(BoxRect box, const BoxRect& margins) {
  const auto units = [](int points) {
    // Adding half the divisor rounds a margin of 0 or more to the nearest unit: 5 points at 96 dpi
    // give (480 + 36) / 72 = 7, where plain division would give 6.
    return (points * gPictureDpi + kPointsInInch / 2) / kPointsInInch;
  };
  box.left -= units(margins.left);
  box.top -= units(margins.top);
  box.right += units(margins.right);
  box.bottom += units(margins.bottom);
  return box;
}
