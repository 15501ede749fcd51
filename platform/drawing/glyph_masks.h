// Characters that the toolkit has drawn once, kept as coverage to be blended straight into an
// image. The toolkit's own blending takes several times as long. For this layer only.
#pragma once

#include <QImage>
#include <unordered_map>
#include <vector>

#include "platform/drawing/font.h"

namespace platform {

class GlyphMasks {
 public:
  // Whether masks serve this font on this image; large characters would take too much room.
  static bool suit(const Font::Impl& font, const QImage& image, int ratio);

  GlyphMasks(const Font::Impl& font, int ratio) : font_(font), ratio_(ratio) {}

  // `start` and `clip` count the image's pixels.
  void blend(QImage& image, std::string_view text, QPoint start, Rgb color, const QRect& clip);

 private:
  struct Mask {
    Rect box;  // from the start of the character's baseline
    std::vector<uint8_t> coverage;
  };

  const Mask& maskOf(uint8_t character, int phase);

  const Font::Impl& font_;
  int ratio_;
  std::unordered_map<int, Mask> masks_;
};

}  // namespace platform
