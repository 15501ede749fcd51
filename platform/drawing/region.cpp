/*
 * Keeps an area as a shared QRegion that is never altered. Each change computes a new one from
 * native() and puts it in place through assign, so copies that share the old one keep their value.
 * A region never set reads as empty.
 */
#include "platform/drawing/region.h"

#include <QRegion>

#include "platform/drawing/qt_graphics.h"

namespace platform {

using graphics::FromQt;
using graphics::ToQt;

Region::Region(const Rect& rect) { assign(ToQt(rect)); }

// The reference holds only until this region is next assigned.
const QRegion& Region::native() const {
  static const QRegion nothing;
  return area_ ? *area_ : nothing;
}

void Region::assign(const QRegion& area) { area_ = std::make_shared<const QRegion>(area); }

void Region::add(const Rect& rect) { assign(native().united(ToQt(rect))); }
void Region::add(const Region& other) { assign(native().united(other.native())); }
void Region::subtract(const Rect& rect) { assign(native().subtracted(ToQt(rect))); }
void Region::subtract(const Region& other) { assign(native().subtracted(other.native())); }
void Region::intersect(const Rect& rect) { assign(native().intersected(ToQt(rect))); }
void Region::intersect(const Region& other) { assign(native().intersected(other.native())); }
void Region::xorRect(const Rect& rect) { assign(native().xored(ToQt(rect))); }
void Region::offset(int dx, int dy) { assign(native().translated(dx, dy)); }

bool Region::empty() const { return native().isEmpty(); }
bool Region::meets(const Rect& rect) const { return native().intersects(ToQt(rect)); }
bool Region::contains(Point point) const { return native().contains(QPoint(point.x, point.y)); }
Rect Region::bounds() const { return FromQt(native().boundingRect()); }

std::vector<Rect> Region::rects() const {
  std::vector<Rect> result;
  for (const QRect& rect : native()) result.push_back(FromQt(rect));
  return result;
}

// For a 10 by 10 square and width 2, outside is a frame one unit thick; grown by 2 it reaches two
// units inward, and the intersection keeps just those. Without the extra unit around the bounds, a
// plain rectangle would have no outside and no border.
Region Region::border(int width) const {
  // The border is what lies within reach of the outside.
  Region outside(bounds().grown(1));
  outside.subtract(*this);
  Region band;
  for (const Rect& rect : outside.rects()) band.add(rect.grown(width));
  band.intersect(*this);
  return band;
}

// Compares the areas covered, so a region never set equals an empty one.
bool Region::operator==(const Region& other) const {
  return native().xored(other.native()).isEmpty();
}

}  // namespace platform
