// The shapes of characters, for drawings that place and stretch them freely.
#pragma once

#include <vector>

#include "platform/drawing/font.h"

namespace platform {

// The points of a glyph count these parts of the em, from the start of its baseline.
inline constexpr int kGlyphUnit = 1000;

struct GlyphOutline {
  std::vector<Point> path;  // as `Canvas::fillOutline` takes it; empty when no font has the sign
  Rect ink;
  int advance = 0;
};

// The size of the request does not count.
GlyphOutline OutlineOfGlyph(const FontRequest& request, char16_t character);

}  // namespace platform
