/*
 * Keeps a bitmap's pixels in a QImage and draws on them through a painter canvas that is part of
 * the bitmap's own state. Callers give places in the program's pixels, which are multiplied by the
 * ratio where they meet the image. resize() and scroll() close the canvas's painter before they
 * change the image, and reopen() ties it to the image again. scroll() and setPixel() report their
 * changes through touched().
 */
#include "platform/drawing/bitmap.h"

#include <QImage>
#include <QSaveFile>

#include "platform/desktop/application.h"
#include "platform/drawing/painter_canvas.h"
#include "platform/drawing/qt_graphics.h"

namespace platform {
namespace {

using graphics::ToQt;

constexpr int64_t kLongestSide = 32767;  // the toolkit paints no further
constexpr int64_t kMostPixels = int64_t{1} << 28;
constexpr int kBgrBytes = 3;

QImage::Format FormatOf(Bitmap::Kind kind) {
  switch (kind) {
    case Bitmap::Kind::Mono: return QImage::Format_Mono;
    case Bitmap::Kind::Bgr24: return QImage::Format_BGR888;
    case Bitmap::Kind::Screen: break;
  }
  return QImage::Format_RGB32;
}

// The products are taken in 64 bits so that they cannot overflow. 20000 x 20000 passes the limit
// on sides, but its 400,000,000 pixels exceed the 268,435,456 allowed and give a null image.
QImage WhiteImage(Size size, Bitmap::Kind kind, int ratio) {
  const int64_t width = int64_t{size.width} * ratio;
  const int64_t height = int64_t{size.height} * ratio;
  if (std::min(width, height) <= 0 || std::max(width, height) > kLongestSide ||
      width * height > kMostPixels)
    return {};
  QImage image(int(width), int(height), FormatOf(kind));
  if (kind == Bitmap::Kind::Mono) {
    // Index 0 is white and 1 black, so filling with 0 whitens the image, and setPixel() writes 1
    // for other colours.
    image.setColorTable({qRgb(255, 255, 255), qRgb(0, 0, 0)});
    image.fill(0u);
  } else {
    image.fill(Qt::white);
  }
  return image;
}

}  // namespace

struct Bitmap::Impl : PainterCanvas {
  Impl(const Bitmap* bitmap, Size newSize, Kind newKind, int newRatio, QImage pixels)
      : owner(bitmap), size(newSize), kind(newKind), ratio(newRatio), image(std::move(pixels)) {}
  // The image is destroyed before the base class, so the painter must let go of it here.
  ~Impl() override { close(); }

  const Bitmap* bitmap() const override { return owner; }
  void reopen() override {
    EnsureApplication();
    if (!image.isNull()) open(image, Rect::at({}, size), ratio);
  }
  void touched(const Rect& area) override {
    if (observer) observer(area);
  }

  const Bitmap* owner;
  Size size;
  Kind kind;
  int ratio;
  QImage image;
  std::function<void(const Rect&)> observer;
};

Bitmap::Bitmap(Size size, Kind kind)
    : Bitmap(size, kind, kind == Kind::Screen ? PixelRatio() : 1) {}

Bitmap::Bitmap(Size size, Kind kind, int ratio)
    : impl_(std::make_unique<Impl>(this, size, kind, ratio, WhiteImage(size, kind, ratio))) {}

Bitmap::Bitmap(const Bitmap& other)
    : impl_(std::make_unique<Impl>(this, other.size(), other.kind(), other.ratio(),
                                   other.image().copy())) {}

// The Impl changes hands whole and needs its new owner. The bitmap moved from has none left and
// may only be destroyed or assigned to.
Bitmap::Bitmap(Bitmap&& other) noexcept : impl_(std::move(other.impl_)) {
  if (impl_) impl_->owner = this;
}

Bitmap& Bitmap::operator=(Bitmap other) noexcept {
  impl_ = std::move(other.impl_);
  if (impl_) impl_->owner = this;
  return *this;
}

Bitmap::~Bitmap() = default;

bool Bitmap::valid() const {
  // An empty bitmap has a null image too but counts as valid: 0 x 5 passes, while -1 x 5 fails.
  return !image().isNull() || std::min(size().width, size().height) == 0;
}
Size Bitmap::size() const { return impl_->size; }
Bitmap::Kind Bitmap::kind() const { return impl_->kind; }
int Bitmap::ratio() const { return impl_->ratio; }
Canvas& Bitmap::canvas() { return *impl_; }
const QImage& Bitmap::image() const { return impl_->image; }

void Bitmap::setObserver(std::function<void(const Rect&)> observer) {
  impl_->observer = std::move(observer);
}

void Bitmap::limitDrawing(std::optional<Region> area) { impl_->setLimit(std::move(area)); }

void Bitmap::resize(Size newSize, int newRatio) {
  if (newSize == size() && newRatio == ratio()) return;
  // Only the image is replaced, not the Impl, so the canvas, observer and limit live on. Both
  // painters are closed before the images move.
  Bitmap resized(newSize, kind(), newRatio);
  resized.canvas().stretch(bounds(), *this, bounds());
  resized.impl_->close();
  impl_->close();
  impl_->image = std::move(resized.impl_->image);
  impl_->size = newSize;
  impl_->ratio = newRatio;
}

void Bitmap::scroll(const Rect& area, int dx, int dy) {
  const Rect inside = area.intersected(bounds());
  const Rect to = inside.moved(dx, dy).intersected(inside);
  if (to.empty() || image().isNull()) return;
  // The copy keeps source and target apart where they overlap. With an area 10 wide and dx = 3,
  // columns 0 to 6 land on 3 to 9.
  const QImage moved = image().copy(ToQt(to.moved(-dx, -dy), ratio()));
  // Neither the canvas's clip nor the limit has a say here.
  impl_->close();
  QPainter(&impl_->image).drawImage(ToQt(to, ratio()), moved);
  impl_->touched(to);
}

Rgb Bitmap::pixel(Point point) const {
  if (image().isNull() || !bounds().contains(point)) return kWhite;
  const QRgb color = image().pixel(point.x * ratio(), point.y * ratio());
  return MakeRgb(qRed(color), qGreen(color), qBlue(color));
}

void Bitmap::setPixel(Point point, Rgb color) {
  if (image().isNull() || !bounds().contains(point)) return;
  const uint value = kind() == Kind::Mono ? color != kWhite : ToQt(color).rgb();
  for (int y = 0; y < ratio(); ++y)
    for (int x = 0; x < ratio(); ++x)
      impl_->image.setPixel(point.x * ratio() + x, point.y * ratio() + y, value);
  impl_->touched(Rect::at(point, {1, 1}));
}

// Here y counts rows of the image. The span leaves out the scan line's padding: 5 pixels give 15
// bytes of the 16 stored.
std::span<uint8_t> Bitmap::row(int y) {
  if (kind() != Kind::Bgr24 || y < 0 || y >= image().height()) return {};
  return {impl_->image.scanLine(y), size_t(image().width()) * kBgrBytes};
}

std::span<const uint8_t> Bitmap::row(int y) const {
  if (kind() != Kind::Bgr24 || y < 0 || y >= image().height()) return {};
  return {image().constScanLine(y), size_t(image().width()) * kBgrBytes};
}

Bitmap Bitmap::twoColored(Rgb ink, Rgb paper) const {
  Bitmap result(size(), Kind::Screen, ratio());
  // The mask has 1 where a pixel is exactly white, hence ink first and paper second in its colour
  // table. A nearly white 254, 254, 254 becomes ink.
  QImage mask = image()
                    .convertToFormat(QImage::Format_RGB32)
                    .createMaskFromColor(ToQt(kWhite).rgb(), Qt::MaskInColor);
  mask.setColorTable({ToQt(ink).rgb(), ToQt(paper).rgb()});
  result.impl_->image = mask.convertToFormat(QImage::Format_RGB32);
  return result;
}

bool Bitmap::operator==(const Bitmap& other) const {
  return size() == other.size() && ratio() == other.ratio() &&
         image().convertToFormat(QImage::Format_RGB32) ==
             other.image().convertToFormat(QImage::Format_RGB32);
}

bool Bitmap::savePng(const std::string& path) const {
  // QSaveFile replaces the file at the path only on commit(), so a failed write leaves the older
  // one as it was.
  QSaveFile file(QString::fromStdString(path));
  return file.open(QIODevice::WriteOnly) && image().save(&file, "PNG") && file.commit();
}

}  // namespace platform
