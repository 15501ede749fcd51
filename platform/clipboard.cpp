#include "platform/clipboard.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <cstdio>
#include <cstdlib>

#include "platform/text_encoding.h"
#include "platform/toolkit.h"

namespace platform {
namespace {

QString MimeTypeOf(std::string_view format) {
  const QString name = ShownText(format);
  return name.contains('/') ? name : "application/x-" + name.toLower().replace(' ', '-');
}

QString WithLineFeeds(QString text) { return text.replace("\r\n", "\n").replace('\r', '\n'); }

const QMimeData* Contents() {
  EnsureWidgets();
  return QGuiApplication::clipboard()->mimeData();
}

}  // namespace

void SetClipboard(std::optional<std::string_view> text, const std::vector<ClipboardData>& data) {
  EnsureWidgets();
  auto* contents = new QMimeData;
  if (text) contents->setText(WithLineFeeds(QString::fromStdString(ToUtf8(*text))));
  for (const auto& [format, bytes] : data)
    contents->setData(MimeTypeOf(format), QByteArray::fromStdString(bytes));
  QGuiApplication::clipboard()->setMimeData(contents);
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

bool ClipboardHas(std::string_view format) {
  const QMimeData* contents = Contents();
  return contents && contents->hasFormat(MimeTypeOf(format));
}

std::optional<std::string> ClipboardBytes(std::string_view format) {
  const QMimeData* contents = Contents();
  if (!contents || !contents->hasFormat(MimeTypeOf(format))) return std::nullopt;
  return contents->data(MimeTypeOf(format)).toStdString();
}

void ExitKeepingClipboard(int status) {
  if (!qGuiApp || !QGuiApplication::clipboard()->ownsClipboard()) std::exit(status);
  // The toolkit talks to the manager only while it is taken down; after that, static objects that
  // hold its fonts and images must not be destroyed.
  delete qGuiApp;
  std::fflush(nullptr);
  std::_Exit(status);
}

}  // namespace platform
