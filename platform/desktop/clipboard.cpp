#include "platform/desktop/clipboard.h"

#include <QBuffer>
#include <QClipboard>
#include <QCursor>
#include <QDrag>
#include <QGuiApplication>
#include <QImage>
#include <QImageReader>
#include <QMimeData>
#include <QPainter>
#include <QPointer>
#include <QTimer>
#include <QtEndian>
#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "platform/desktop/clipboard_owner.h"
#include "platform/metafile/dib.h"
#include "platform/text_encoding.h"
#include "platform/windows/toolkit.h"

namespace platform {
namespace {

// The best first.
constexpr const char* kImageTypes[] = {"image/png",  "image/bmp",  "image/tiff",
                                       "image/webp", "image/jpeg", "image/gif"};
// The toolkit's name for a bitmap file without its file header.
constexpr char kDibFormat[] = "dib";
constexpr int kDibBits = 24;
constexpr int64_t kLongestSide = 32767;
constexpr int64_t kMostPixels = int64_t{1} << 26;
// A bit for each pixel, packed as tightly as deflate can.
constexpr int64_t kMostPixelsInAByte = 8 * 1032;
constexpr int kDragPollMilliseconds = 20;

struct OfferedData : QMimeData {
  std::any source;
};

QString MimeTypeOf(std::string_view format) {
  const QString name = ShownText(format);
  return name.contains('/') ? name : "application/x-" + name.toLower().replace(' ', '-');
}

QString WithLineFeeds(QString text) { return text.replace("\r\n", "\n").replace('\r', '\n'); }

const QMimeData* Contents() {
  EnsureWidgets();
  return ClipboardOwnerAnswers() ? QGuiApplication::clipboard()->mimeData() : nullptr;
}

OfferedData* NewOfferedData(const Offer& offer) {
  EnsureWidgets();
  auto* contents = new OfferedData;
  contents->source = offer.source;
  for (const auto& [format, bytes] : offer.data) {
    if (format == "text/plain")
      contents->setText(WithLineFeeds(QString::fromStdString(bytes)));
    else
      contents->setData(MimeTypeOf(format), QByteArray::fromStdString(bytes));
  }
  if (const QImage image = QImage::fromData(QByteArrayView(offer.dib), kDibFormat); !image.isNull())
    contents->setImageData(image);
  return contents;
}

// The decoder takes room for a chunk before it notices that the chunk's length is a lie.
bool PngChunksAreWhole(QByteArrayView png) {
  constexpr qsizetype kSignatureSize = 8, kLengthSize = 4, kFrameSize = 12;
  for (qsizetype at = kSignatureSize; at + kFrameSize <= png.size();) {
    if (png.sliced(at + kLengthSize).startsWith("IEND"))
      return qFromBigEndian<quint32>(png.data() + at) == 0;
    at += kFrameSize + qFromBigEndian<quint32>(png.data() + at);
  }
  return false;
}

// The size is judged before any room is taken for the pixels.
QImage DecodeImage(QByteArray bytes) {
  QBuffer buffer(&bytes);
  QImageReader reader(&buffer);
  const std::string type = "image/" + reader.format().toStdString();
  if (std::ranges::find(kImageTypes, type) == std::end(kImageTypes)) return {};
  if (type == "image/png" && !PngChunksAreWhole(bytes)) return {};
  const int64_t width = reader.size().width(), height = reader.size().height();
  if (std::min(width, height) <= 0 || std::max(width, height) > kLongestSide ||
      width * height > std::min<int64_t>(kMostPixels, kMostPixelsInAByte * bytes.size()))
    return {};
  reader.setAutoTransform(true);
  return reader.read();
}

QImage ImageIn(const QMimeData& contents) {
  if (dynamic_cast<const OfferedData*>(&contents) && contents.hasImage())
    return contents.imageData().value<QImage>();
  for (const char* type : kImageTypes)
    if (contents.hasFormat(type))
      if (QImage image = DecodeImage(contents.data(type)); !image.isNull()) return image;
  return {};
}

QImage OnWhite(QImage image) {
  if (image.hasAlphaChannel()) {
    image.convertTo(QImage::Format_ARGB32_Premultiplied);
    QPainter painter(&image);
    painter.setCompositionMode(QPainter::CompositionMode_DestinationOver);
    painter.fillRect(image.rect(), Qt::white);
  }
  return image;
}

}  // namespace

bool OfferOnClipboard(const Offer& offer) {
  const QPointer<QMimeData> contents = NewOfferedData(offer);
  QGuiApplication::clipboard()->setMimeData(contents);
  return contents && Contents() == contents;
}

bool SetClipboard(std::optional<std::string_view> text, std::vector<ClipboardData> data) {
  if (text) data.push_back({"text/plain", ToUtf8(*text)});
  return OfferOnClipboard({std::move(data)});
}

std::any ClipboardSource() {
  const auto* ours = dynamic_cast<const OfferedData*>(Contents());
  return ours ? ours->source : std::any();
}

std::optional<std::string> ClipboardText() {
  const std::optional<std::string> utf8 = ClipboardUtf8();
  return utf8 ? std::optional(FromUtf8(*utf8)) : std::nullopt;
}

std::optional<std::string> ClipboardUtf8() {
  const QMimeData* contents = Contents();
  if (!contents || !contents->hasText()) return std::nullopt;
  return WithLineFeeds(contents->text()).toStdString();
}

bool ClipboardHasText() {
  const QMimeData* contents = Contents();
  return contents && contents->hasText();
}

bool ClipboardHas(std::string_view format) {
  const QMimeData* contents = Contents();
  return contents && contents->hasFormat(MimeTypeOf(format));
}

std::optional<std::string> ClipboardBytes(std::string_view format) {
  const QMimeData* contents = Contents();
  if (!contents || !contents->hasFormat(MimeTypeOf(format))) return std::nullopt;
  return contents->data(MimeTypeOf(format)).toStdString();
}

bool ClipboardHasImage() {
  const QMimeData* contents = Contents();
  return (contents && contents->hasImage()) || std::ranges::any_of(kImageTypes, ClipboardHas);
}

std::optional<std::string> ClipboardDib() {
  const QMimeData* contents = Contents();
  const QImage image = contents ? OnWhite(ImageIn(*contents)) : QImage();
  if (image.isNull()) return std::nullopt;
  return DibOfImage(image, kDibBits, {image.dotsPerMeterX(), image.dotsPerMeterY()});
}

bool DragOffer(const Offer& offer, const std::function<bool(bool)>& goOn) {
  QMimeData* const contents = NewOfferedData(offer);
  auto* const drag = new QDrag(qGuiApp);  // the toolkit deletes it when the taker is done
  drag->setMimeData(contents);
  QTimer poll;
  QObject::connect(&poll, &QTimer::timeout, [&] {
    CallFromToolkit([&] {
      if (!goOn(QGuiApplication::mouseButtons() & (Qt::LeftButton | Qt::RightButton)))
        QDrag::cancel();
    });
  });
  poll.start(kDragPollMilliseconds);
  const Qt::DropAction action = drag->exec(Qt::CopyAction | Qt::MoveAction, Qt::CopyAction);
  ForgetMouseButton();
  return action != Qt::IgnoreAction;
}

Point PointerInDrag() { return AsPoint(QCursor::pos()); }

void ExitKeepingClipboard(int status) {
  if (!qGuiApp || !QGuiApplication::clipboard()->ownsClipboard()) std::exit(status);
  // The toolkit talks to the manager only while it is taken down; after that, static objects that
  // hold its fonts and images must not be destroyed.
  delete qGuiApp;
  std::fflush(nullptr);
  std::_Exit(status);
}

}  // namespace platform
