// Between the layer's plain values and the toolkit's. For the graphics files of this layer only.
#pragma once

#include <QColor>
#include <QRect>
#include <QString>

#include "platform/text_encoding.h"
#include "platform/types.h"

namespace platform::graphics {

inline QColor ToQt(Rgb color) { return QColor(RedOf(color), GreenOf(color), BlueOf(color)); }
inline Rgb FromQt(const QColor& color) { return MakeRgb(color.red(), color.green(), color.blue()); }

// An inverted rectangle is empty, where the toolkit would turn it over.
inline QRect ToQt(const Rect& rect, int ratio = 1) {
  if (rect.empty()) return {};
  return {rect.left * ratio, rect.top * ratio, rect.width() * ratio, rect.height() * ratio};
}
inline Rect FromQt(const QRect& rect) {
  return Rect::at({rect.x(), rect.y()}, {rect.width(), rect.height()});
}

inline QString ToQt(std::string_view programText) {
  return QString::fromStdString(ToUtf8(programText));
}

}  // namespace platform::graphics
