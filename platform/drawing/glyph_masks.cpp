/*
 * Draws text by mixing a colour straight into an image's pixels through coverage masks, one for
 * each character and phase. The caller asks suit first. blend then walks the text, rounds each
 * character's place to a quarter pixel and takes the mask of that phase from maskOf. maskOf has
 * the toolkit draw a mask that is not there yet and keeps it for later text.
 */
#include "platform/drawing/glyph_masks.h"

#include <QPainter>
#include <cmath>

#include "platform/drawing/font_impl.h"
#include "platform/drawing/qt_graphics.h"
#include "platform/drawing/smooth_pixels.h"

namespace platform {
namespace {

constexpr int kPhases = 4;       // places for a character within one pixel
constexpr int kLargestEm = 512;  // more than the largest letters on any screen
constexpr uint32_t kFull = 255;

// Coverage ends at 255 but a whole share is 256, so the upper half gains one: 255 becomes 256, 128
// becomes 129, and 127 stays.
QRgb Mix(QRgb paper, QRgb ink, uint32_t coverage) {
  return MixPixel(paper, ink, coverage + (coverage >> 7));
}

}  // namespace

bool GlyphMasks::suit(const Font::Impl& font, const QImage& image, int ratio) {
  return image.format() == QImage::Format_RGB32 && !font.request.underline &&
         font.request.pixelHeight * ratio <= kLargestEm;
}

const GlyphMasks::Mask& GlyphMasks::maskOf(uint8_t character, int phase) {
  // A phase is below kPhases, so keys cannot collide: character 65 at phase 2 has key 262, and
  // character 66 starts at 264.
  const auto [place, isNew] = masks_.try_emplace(character * kPhases + phase);
  Mask& mask = place->second;
  if (!isNew) return mask;

  const std::string text(1, char(character));
  const QRect reach = graphics::ToQt(font_.reach(text), ratio_);
  QImage paper(reach.size(), QImage::Format_RGB32);
  paper.fill(Qt::white);
  {
    QPainter painter(&paper);
    font_.draw(painter, text, QPointF(double(phase) / kPhases, 0) - reach.topLeft(), ratio_);
  }
  const auto coverage = [&](int x, int y) { return uint8_t(kFull - qGreen(paper.pixel(x, y))); };

  Rect ink;
  for (int y = 0; y < paper.height(); ++y)
    for (int x = 0; x < paper.width(); ++x)
      if (coverage(x, y) > 0) ink = ink.united(Rect::at({x, y}, {1, 1}));
  for (int y = ink.top; y < ink.bottom; ++y)
    for (int x = ink.left; x < ink.right; ++x) mask.coverage.push_back(coverage(x, y));
  mask.box = ink.moved(reach.x(), reach.y());
  return mask;
}

void GlyphMasks::blend(QImage& image, std::string_view text, QPoint start, Rgb color,
                       const QRect& clip) {
  const QRgb ink = graphics::ToQt(color).rgb();
  const Rect allowed = graphics::FromQt(clip);
  QRgb* const pixels = reinterpret_cast<QRgb*>(image.bits());
  const size_t stride = image.bytesPerLine() / sizeof(QRgb);

  double x = 0;
  for (const uint8_t character : text) {
    // The sum itself stays unrounded, so errors do not pile up. At ratio 1, x = 7.3 gives place
    // 29, which is pixel 7 at phase 1.
    const int place = int(std::lround(x * ratio_ * kPhases));
    x += font_.advance(character);
    const Mask& mask = maskOf(character, place % kPhases);
    const Rect box = mask.box.moved(start.x() + place / kPhases, start.y());
    const Rect part = box.intersected(allowed);
    if (part.empty()) continue;
    for (int y = part.top; y < part.bottom; ++y) {
      const uint8_t* coverage = &mask.coverage[(y - box.top) * box.width() + part.left - box.left];
      QRgb* row = pixels + y * stride + part.left;
      for (int i = 0; i < part.width(); ++i) row[i] = Mix(row[i], ink, coverage[i]);
    }
  }
}

}  // namespace platform
