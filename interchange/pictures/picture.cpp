#include "interchange/pictures/picture.h"

#include <algorithm>

#include "boxes/layout/layout.h"
#include "engine/terms/held_memory.h"
#include "interchange/pictures/codec.h"
#include "interchange/pictures/conversions.h"
#include "interchange/pictures/expressions.h"
#include "platform/metafile/dib.h"
#include "platform/metafile/player.h"
#include "portable/runtime/error.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/streams.h"
#include "portable/ui/ports/pixmap.h"

using platform::Bitmap;
using platform::kHimetricInInch;
using platform::Rect;
using platform::Size;

namespace {

// A few bytes of a metafile can ask for any size.
constexpr int kLongestSide = 32000;  // screen pixels
constexpr int64_t kMostRenderedPixels = 1 << 25;
constexpr double kInchesInMetre = 39.37;
constexpr int kRenderedBits = 32;

int Rescaled(int value, int64_t times, int over) {
  return int(std::clamp<int64_t>(value * times / over, 0, INT32_MAX));
}

Size Rescaled(Size size, int64_t times, int over) {
  return {Rescaled(size.width, times, over), Rescaled(size.height, times, over)};
}

PictureSize SizeInPixels(const WinUfo& picture, int rounding) {
  const auto pixels = [&](int64_t himetric) {
    const int64_t count = (himetric * gDisplayMetrics.physDpi + rounding) / kHimetricInInch;
    return int(std::clamp<int64_t>(count, 0, kLongestSide));
  };
  const auto [width, height] = picture.himetricSize();
  return {pixels(width), pixels(height), pixels(picture.himetricBaseline())};
}

size_t BytesOf(const std::optional<Bitmap>& bitmap) {
  if (!bitmap) return 0;
  const size_t pixels = size_t(bitmap->size().width) * bitmap->size().height;
  switch (bitmap->kind()) {
    case Bitmap::Kind::Mono: return pixels / 8;
    case Bitmap::Kind::Bgr24: return pixels * 3;
    case Bitmap::Kind::Screen: break;
  }
  return pixels * sizeof(uint32_t) * bitmap->ratio() * bitmap->ratio();
}

// The pixels of a drawing that would otherwise hold up each repaint.
struct KeptDrawing {
  KeptDrawing(Size size, int ratio)
      : memory(sizeof(uint32_t) * size.width * size.height * ratio * ratio),
        pixels(size, Bitmap::Kind::Screen, ratio) {}

  HeldMemory memory;
  Bitmap pixels;
};

}  // namespace

struct WinUfo::Contents {
  PictureSizeRecord record;
  int descent = 0;
  std::optional<Bitmap> bitmap;
  // That of a bitmap doubles the memory and is seldom wanted, so it waits until then.
  mutable std::optional<MetafilePicture> metafile;
  HeldMemory pixelMemory{BytesOf(bitmap)};
  mutable std::optional<KeptDrawing> kept;
  mutable bool drawsQuickly = false;

  const Bitmap* keptDrawing(Size size, int ratio) const;
};

// What Esc leaves undone stays so until the picture is drawn at another size.
const Bitmap* WinUfo::Contents::keptDrawing(Size size, int ratio) const {
  constexpr size_t kLongDrawing = 1 << 15;  // bytes; a shorter one is never slow
  constexpr uint32_t kMoment = 50;          // milliseconds
  if (drawsQuickly || bitmap || metafile->metafile.bytes().size() < kLongDrawing ||
      int64_t{size.width} * size.height > kMostRenderedPixels)
    return nullptr;
  if (kept && kept->pixels.size() == size && kept->pixels.ratio() == ratio) return &kept->pixels;
  kept.reset();
  const uint32_t start = oTickCount();
  const Message error = oCatchError([&] {
    Bitmap& pixels = kept.emplace(size, ratio).pixels;
    if (!pixels.valid()) oRaiseError(Message::OutOfMemory);
    platform::PlayMetafile(metafile->metafile, pixels.canvas(), pixels.bounds(),
                           oPollUserBreakAfterMuchWork);
  });
  drawsQuickly = error == Message::None && oTickCount() - start < kMoment;
  if (drawsQuickly || (error != Message::None && error != Message::UserBreak)) kept.reset();
  return kept ? &kept->pixels : nullptr;
}

void WinUfo::clear() { contents_.reset(); }

void WinUfo::copyFrom(const WinUfo* source) { contents_ = source ? source->contents_ : nullptr; }

void WinUfo::setMetafile(std::optional<MetafilePicture> picture) {
  if (!picture) return clear();
  std::optional<PictureSizeRecord> record = FindPictureHeader(picture->metafile);
  if (!record) {
    record = SizeRecordOfExtent(picture->extent);
    picture->metafile = picture->metafile.withComment(EncodePictureHeader(*record));
  }
  const int descent = std::min(FindDescent(picture->metafile), record->size.height);
  contents_.reset(new Contents{*record, descent, std::nullopt, std::move(picture)});
}

bool WinUfo::setPicture(std::optional<MetafilePicture> picture) {
  setMetafile(std::move(picture));
  return !isEmpty();
}

void WinUfo::setBitmap(Bitmap bitmap, int resolution) {
  if (!bitmap.valid() || bitmap.bounds().empty()) return clear();
  const Size size = bitmap.size();
  const PictureSizeRecord record{Rescaled(size, gDisplayMetrics.physDpi, resolution), size,
                                 resolution};
  contents_.reset(new Contents{record, 0, std::move(bitmap)});
}

bool WinUfo::loadDib(std::string_view dib) {
  clear();
  if (auto pixels = platform::BitmapFromDib(dib))
    setBitmap(std::move(*pixels), gDisplayMetrics.physDpi);
  return !isEmpty();
}

void WinUfo::loadPixMap(const oPixMap& pixMap) {
  setBitmap(pixMap.bitmap(), (pixMap.scale * 9 + 1) / 2);
}

const MetafilePicture* WinUfo::metafile() const {
  if (isEmpty()) return nullptr;
  if (!contents_->metafile) contents_->metafile = RecordBitmap(*bitmap(), resolution());
  return &*contents_->metafile;
}

const Bitmap* WinUfo::bitmap() const {
  return contents_ && contents_->bitmap ? &*contents_->bitmap : nullptr;
}

PictureSizeRecord WinUfo::sizeRecord() const {
  return isEmpty() ? PictureSizeRecord{} : contents_->record;
}

int WinUfo::baseline() const { return isEmpty() ? 0 : bounds().height() - contents_->descent; }

int WinUfo::resolution() const {
  const int named = sizeRecord().resolution;
  return named != 0 ? named : gCopyPictureDpi;
}

Size WinUfo::himetricSize() const {
  if (isEmpty()) return {};
  Size size = Rescaled(bounds().size(), kHimetricInInch, resolution());
  if (size.width == 0) size.width = metafile()->extent.width;
  if (size.height == 0) size.height = metafile()->extent.height;
  return size;
}

int WinUfo::himetricBaseline() const { return Rescaled(baseline(), kHimetricInInch, resolution()); }

// Rounded: in a room one pixel short a bitmap would lose its middle row, a fraction's bar perhaps.
PictureSize WinUfo::size() const { return SizeInPixels(*this, kHimetricInInch / 2); }

PictureSize GetWinUfoSize(const WinUfo& picture) { return SizeInPixels(picture, 0); }

void WinUfo::drawOn(platform::Canvas& canvas, const Rect& area) const {
  if (bitmap())
    canvas.stretch(area, *bitmap(), bitmap()->bounds());
  else if (!isEmpty())
    metafile()->metafile.play(canvas, area);
}

void WinUfo::draw(oGraphPort& port, int x, int y) const {
  auto* native = dynamic_cast<oNativePort*>(&port);
  if (!native) return;
  const PictureSize room = sizeAt(port.scale, GetExprDrawOptions().doubleSize);
  const Rect area = Rect::at(native->toDevice(x, y), {room.width, room.height});
  const PortDc canvas{*native};
  if (!canvas || isEmpty()) return;
  const Bitmap* screen = canvas->bitmap();
  const Bitmap* kept =
      screen ? contents_->keptDrawing({room.width, room.height}, screen->ratio()) : nullptr;
  if (!kept) return drawOn(canvas.dc(), area);
  // The paper shows through what the drawing leaves white.
  canvas->setRop(platform::Rop::And);
  canvas->stretch(area, *kept, kept->bounds());
}

Bitmap WinUfo::render(Size size) const {
  const bool isAbsurd = !bitmap() && int64_t{size.width} * size.height > kMostRenderedPixels;
  // Smooth shapes and text are drawn well on the screen's kind of pixels only.
  Bitmap pixels(isAbsurd ? Size{-1, -1} : size,
                bitmap() ? Bitmap::Kind::Bgr24 : Bitmap::Kind::Screen, 1);
  if (pixels.valid()) drawOn(pixels.canvas(), pixels.bounds());
  return pixels;
}

std::string WinUfo::renderDib() const {
  if (bitmap()) return platform::DibFromBitmap(*bitmap(), kRenderedBits);
  const int dpi = gScreenPictureDpi != 0 ? gScreenPictureDpi : gDisplayMetrics.physDpi;
  const Bitmap pixels = render(Rescaled(sizeRecord().viewport, dpi, gDisplayMetrics.physDpi));
  if (!pixels.valid() || pixels.bounds().empty()) return {};
  const int inMetre = int(dpi * kInchesInMetre);
  return platform::DibFromBitmap(pixels, kRenderedBits, {inMetre, inMetre});
}

void WinUfo::saveEnhMetafile(const std::string& path) const {
  if (isEmpty()) return;
  oOFileStream file(path, true);
  file.writeRaw(MetafilePictToEnhMetafile(*metafile()));
  file.close();
}

void WinUfo::write(oOStream& out, std::string_view lineBreak, PictureEncoding encoding) const {
  WritePictureRecords(out, lineBreak, *this, encoding);
}

OwnedPicture NewWinUfoFromPixMap(const oPixMap& pixMap) {
  auto picture = std::make_unique<WinUfo>();
  picture->loadPixMap(pixMap);
  return picture;
}
