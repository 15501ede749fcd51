// Areas made of rectangles, such as the highlight of a selection, in port coordinates.
#pragma once

#include <memory>

#include "platform/drawing/region.h"
#include "portable/runtime/box_rect.h"

class oNativePort;

// A handle: copies share one area and see each other's changes. The area goes with the last one.
class oRegion {
 public:
  oRegion() : body_(std::make_shared<platform::Region>()) {}

  const platform::Region& area() const { return *body_; }
  platform::Region& area() { return *body_; }

 private:
  std::shared_ptr<platform::Region> body_;
};

oRegion NewRegion(const BoxRect* box = nullptr);  // not called yet
inline oRegion DuplicateRegion(const oRegion& region) { return region; }
// Whether the two share their area, not whether their areas are alike.
inline bool RegionsEqual(const oRegion& a, const oRegion& b) { return &a.area() == &b.area(); }

void RegionXorRect(oRegion& region, const BoxRect& box);  // not called yet
void OffsetRegion(oRegion& region, int dx, int dy);       // not called yet

void PaintRegion(const oRegion& region, oNativePort& port);  // in the background colour
void InvertRegion(const oRegion& region, oNativePort& port);
void FrameRegionXor(const oRegion& region, oNativePort& port, int width);
