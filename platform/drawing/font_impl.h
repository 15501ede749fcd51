// The inside of a font, for the canvases of this layer.
#pragma once

#include <QRawFont>
#include <array>
#include <map>

#include "platform/drawing/font.h"
#include "platform/drawing/glyph_masks.h"

class QPainter;

namespace platform {

class Typeface;

struct Font::Impl {
  // A character that the face lacks is taken from its regular style, then from a face that has
  // nearly everything.
  static constexpr int kSources = 3;

  double advance(uint8_t character) const;
  // Around all ink of the text, from the start of its baseline.
  Rect reach(std::string_view text) const;
  // In the painter's pen. The painter counts image pixels, `ratio` of them to one of the font's.
  void draw(QPainter& painter, std::string_view text, QPointF start, int ratio) const;
  const QRawFont& sized(int source, int ratio) const;
  GlyphMasks& masks(int ratio) const {
    return masksByRatio.try_emplace(ratio, *this, ratio).first->second;
  }

  FontRequest request;
  FontMetrics metrics;
  Typeface& typeface;
  mutable std::map<int, std::array<QRawFont, kSources>> sizedByRatio;
  mutable std::map<int, GlyphMasks> masksByRatio;
};

}  // namespace platform
