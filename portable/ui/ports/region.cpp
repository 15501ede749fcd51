/*
 * Paints, inverts or frames an area by filling its rectangles one by one through a single device
 * context of a native port. Inverting and framing use Rop::Invert, so doing the same again brings
 * the old pixels back.
 */
#include "portable/ui/ports/region.h"

#include "portable/ui/ports/native_port.h"

namespace {

void Fill(const platform::Region& area, oNativePort& port, platform::Rop rop) {
  const PortDc dc(port, rop);
  // Without a device context nothing is drawn.
  if (!dc) return;
  for (const platform::Rect& rect : area.rects())
    dc->fillRect(rect.moved(port.origin.x, port.origin.y), port.background.rgb());
}

}  // namespace

// Without a box the area stays empty; either way no earlier handle shares it.
oRegion NewRegion(const BoxRect* box) {
  oRegion region;
  if (box) region.area().add(ToRect(*box));
  return region;
}

void RegionXorRect(oRegion& region, const BoxRect& box) { region.area().xorRect(ToRect(box)); }
void OffsetRegion(oRegion& region, int dx, int dy) { region.area().offset(dx, dy); }

void PaintRegion(const oRegion& region, oNativePort& port) {
  Fill(region.area(), port, platform::Rop::Copy);
}

void InvertRegion(const oRegion& region, oNativePort& port) {
  Fill(region.area(), port, platform::Rop::Invert);
}

void FrameRegionXor(const oRegion& region, oNativePort& port, int width) {
  Fill(region.area().border(width), port, platform::Rop::Invert);
}
