// An area of the plane made of rectangles. A plain value: copies are cheap and independent.
#pragma once

#include <memory>
#include <vector>

#include "platform/types.h"

class QRegion;

namespace platform {

class Region {
 public:
  Region() = default;
  explicit Region(const Rect& rect);

  void add(const Rect& rect);
  void add(const Region& other);  // not called yet
  void subtract(const Rect& rect);
  void subtract(const Region& other);
  void intersect(const Rect& rect);
  void intersect(const Region& other);
  void xorRect(const Rect& rect);
  void offset(int dx, int dy);

  bool empty() const;
  bool meets(const Rect& rect) const;
  bool contains(Point point) const;  // not called yet
  Rect bounds() const;
  std::vector<Rect> rects() const;  // none overlap

  // The band of this width along the inside of the region's edge.
  Region border(int width) const;

  bool operator==(const Region& other) const;

  const QRegion& native() const;  // for this layer only

 private:
  void assign(const QRegion& area);

  std::shared_ptr<const QRegion> area_;  // null when never set
};

}  // namespace platform
