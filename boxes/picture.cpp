/*
 * Sizes a picture for a port, multiplying in 64 bits before the one division, which drops any
 * fraction.
 */
#include "boxes/picture.h"

#include "portable/ui/ports/display.h"

PictureSize ExprPicture::sizeAt(int scale, bool doubled) const {
  const auto units = [&](std::int64_t pixels) {
    return static_cast<int>(pixels * (doubled ? 2 : 1) * scale / gDisplayMetrics.physScale);
  };
  const auto [width, height, baseline] = size();
  return {units(width), units(height), units(baseline)};
}
