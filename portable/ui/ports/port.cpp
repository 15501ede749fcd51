/*
 * Measures text at a given scale and supplies the common part of ports that draw. The drawing
 * primitives do nothing here, and the convenience methods pass them the port's own colours or pen
 * position, so a derived port need only override the primitives it supports. Bounds, clip, origin,
 * pen and colours are the shared state: setArea sets bounds and clip together, relocate shifts
 * both and sets the origin, and ScopedClip narrows the clip for a while. The free functions at the
 * end wrap text and draw hatching through this interface alone.
 */
#include "portable/ui/ports/port.h"

#include <string>

#include "portable/runtime/error.h"

oMeasurePort::oMeasurePort(int portScale, bool forPostScript) : postScript(forPostScript) {
  setScale(portScale);
}

void oMeasurePort::setScale(int newScale) {
  scale = newScale;
  unitsPerPoint = UnitsPerPoint(newScale);
}

int oMeasurePort::stringWidth(std::string_view text, FontId font) const {
  return EnsureFontForScale(font, scale).width(text);
}

BoxRect oMeasurePort::stringBox(std::string_view text, FontId font) const {
  return GlyphOutlineBox(text, font, scale);
}

StringMetrics oMeasurePort::stringMetrics(std::string_view text, FontId font) const {
  // Leaves before text.back(), which needs at least one character.
  if (text.empty()) return {};
  const BoxRect box = stringBox(text, font);
  // The overhang is counted in eighths of the descent, rounded: class 3 with a descent of 16 gives
  // (2 * 16 + 4) / 8 = 4. Italic text then has a slant of 18 / 4 = 4, which moves left by 4 and
  // raises the overhang to 5.
  StringMetrics metrics{box.left, box.right,
                        ((OverhangClass(text.back()) - 1) * box.descent + 4) / 8};
  if (FontKeyOf(font).italic) {
    const int slant = (box.descent + 2) / 4;
    metrics.left += slant;
    metrics.overhang += slant / 4;
    metrics.italicOverhang = metrics.overhang;
  }
  return metrics;
}

std::unique_ptr<oMeasurePort> NewMeasurePort(int scale, bool postScript) {
  return std::make_unique<oMeasurePort>(scale, postScript);
}

oMeasurePort& ScreenMeasurePort() {
  // One object serves every caller, so a change of its scale would reach them all.
  static oMeasurePort port;
  return port;
}

void oGraphPort::drawStringColored(std::string_view, FontId, int, int, const PortColor&, DrawMode) {
}
void oGraphPort::drawStringRotated(std::string_view, FontId, int, int, const PortColor&, DrawMode,
                                   int) {}
void oGraphPort::beginLine(int, const PortColor&, Dash, DrawMode) {}
void oGraphPort::dotAt(int, int) {}
void oGraphPort::endLine() {}
void oGraphPort::fillRect(const BoxRect&, const PortColor&) {}
void oGraphPort::paintRegion(const oRegion&) {}
void oGraphPort::fillPolygon(std::span<BoxPoint>, const PortColor*, DrawMode, int) {}
void oGraphPort::frameRect(const BoxRect&, int, const PortColor&, Dash, DrawMode) {}
void oGraphPort::fillOval(const BoxRect&) {}
void oGraphPort::fillOutline(std::span<const BoxPoint>, const PortColor&) {}
void oGraphPort::drawIntegralSigns(const BoxRect&, int, int, int, int) {}
void oGraphPort::drawBrace(const BoxRect&, int, int, bool) {}
void oGraphPort::strokeSmooth(std::span<const FinePoint>, const SmoothPen&) {}
void oGraphPort::fillSmooth(std::span<const FinePoint>, const PortColor&) {}
void oGraphPort::fillCell(const CellCorners&, const PortColor&, double) {}
bool oGraphPort::isBoxVisible(int, int, platform::Size) const { return false; }
void oGraphPort::copyPort(int, int, oGraphPort&) {}
void oGraphPort::drawPixMapAt(int, int, const oPixMap&) {}
void oGraphPort::drawPixMapInBox(const BoxRect&, const oPixMap&) {}
void oGraphPort::drawMaskedPixMap(int, int, const oPixMap&, const PortColor&, const PortColor&) {}
void oGraphPort::drawResourceImage(int, const BoxRect&, const PortColor&, const PortColor&,
                                   DrawMode) {}

void oGraphPort::drawString(std::string_view text, FontId font, int x, int y) {
  drawStringColored(text, font, x, y, foreground);
}

void oGraphPort::beginLineSimple(int lineWidth) { beginLine(lineWidth, foreground); }
void oGraphPort::moveTo(int x, int y) { pen_ = {x, y}; }
void oGraphPort::moveBy(int dx, int dy) { moveTo(pen_.x + dx, pen_.y + dy); }
// Moves the pen without drawing. An override must leave pen_ at the end point too, since moveBy
// and lineBy count from it.
void oGraphPort::lineTo(int x, int y) { pen_ = {x, y}; }
void oGraphPort::lineBy(int dx, int dy) { lineTo(pen_.x + dx, pen_.y + dy); }
void oGraphPort::eraseRect(const BoxRect& box) { fillRect(box, background); }

void oGraphPort::drawResourceImageDefault(int id, const BoxRect& box) {
  drawResourceImage(id, box, foreground, background);
}

void oGraphPort::setClip(const BoxRect* box) { clipToBounds(box); }

void oGraphPort::clipToBounds(const BoxRect* box) {
  if (box)
    IntersectBoxRect(*box, bounds, clip);
  else
    clip = bounds;
}

platform::Stroke oGraphPort::strokeOf(const SmoothPen& pen) const {
  // In pen widths, by Dash; the round ends take one width from each gap.
  static constexpr struct {
    double dash, gap;
  } kPatterns[] = {{0, 0}, {0.25, 2.5}, {4, 3.5}, {0.25, 6}};
  const auto [dash, gap] = kPatterns[size_t(pen.dash)];
  // Dashes are sized for at least this width, so that those of a very thin pen do not shrink away;
  // the pen's own width stays as it is. With a unit of 2 the third pattern has dashes of 8 and
  // gaps of 7.
  const double unit = std::max(pen.width, double(scale) / kPointScale);
  return {pen.color.rgb(), pen.width,     dash * unit, gap * unit,
          pen.travelled,   pen.continued, pen.crisp};
}

void oGraphPort::setColors(const PortColor* newForeground, const PortColor* newBackground) {
  // Copied before the background changes, since newForeground may point to this port's own
  // background. Passing the port's two colours crosswise therefore swaps them.
  const PortColor ink = newForeground ? *newForeground : kPortBlack;
  background = newBackground ? *newBackground : kPortWhite;
  foreground = ink;
}

void oGraphPort::setArea(const BoxRect& box) {
  clip = bounds = box;
  width = box.width();
  height = box.height();
}

// Size and relative clip stay the same: moving bounds from left 10 to 40 takes a clip at 15 to 45
// and sets the origin's x to -40.
void oGraphPort::relocate(int x, int y) {
  const int dx = x - bounds.left;
  const int dy = y - bounds.top;
  OffsetBoxRect(bounds, dx, dy);
  OffsetBoxRect(clip, dx, dy);
  origin = {-x, -y};
}

void oGraphPort::drawTestGrid() {
  constexpr int kStep = 25;
  constexpr int kTick = 10;
  constexpr int kRightLabel = 60;
  constexpr int kLabelDrop = 3;
  // Starts at the first multiple of 25 within the bounds: a top of 30 gives 54 / 25 * 25 = 50.
  for (int y = (bounds.top + kStep - 1) / kStep * kStep; y < bounds.bottom; y += kStep) {
    beginLineSimple(1);
    moveTo(bounds.left, y);
    lineBy(kTick, 0);
    moveTo(bounds.right - 1, y);
    lineBy(-kTick, 0);
    endLine();
    const std::string label = " " + std::to_string(y);
    drawString(label, kDefaultFont, bounds.left + kTick, y + kLabelDrop);
    drawString(label, kDefaultFont, bounds.right - kRightLabel, y + kLabelDrop);
  }
}

ScopedClip::ScopedClip(oGraphPort& port, const BoxRect& box) : port_(port), saved_(port.clip) {
  BoxRect narrow = saved_;
  IntersectBoxRect(saved_, box, narrow);
  port_.setClip(&narrow);
  // setClip may cut the box further to the port's bounds; the field is set to exactly the narrowed
  // box.
  port_.clip = narrow;
}

ScopedClip::~ScopedClip() {
  // An error that left the destructor would end the program. The saved clip is put back after the
  // block, so it returns even then.
  try {
    port_.setClip(&saved_);
  } catch (const oError&) {
    // Only a stream can fail here, and it fails again when it is closed.
  }
  port_.clip = saved_;
}

namespace {

size_t LineLength(const oGraphPort& port, std::string_view text, FontId font, int room) {
  for (size_t end = 0;; ++end) {
    end = std::min(text.find_first_of(" \r\n", end), text.size());
    const int wide = port.stringWidth(text.substr(0, end), font);
    if (wide > room) {
      // Breaks at the last blank that still lies before the overflowing word: when "ab cd ef" is
      // too wide, the answer is 5. A blank at 0 is passed over, as it would give an empty line.
      const size_t blank = text.substr(0, end).rfind(' ');
      if (blank != text.npos && blank > 0) return blank;
      // A single long word is cut in proportion to the room and down to an even count: 11
      // characters, 100 wide in a room of 50, give 5 and then 4.
      return end * room / wide / 2 * 2;
    }
    if (end == text.size() || text[end] != ' ') return end;
  }
}

}  // namespace

void DrawWrappedText(oGraphPort& port, std::string_view text, FontId font, const BoxRect& box) {
  constexpr int kMostLines = 100;
  const FontMetrics metrics = FontMetricsForSize(font, port.scale);
  // The limit also ends the loop when the room is so narrow that LineLength answers 0 and no text
  // is used up.
  for (int line = 0; line < kMostLines; ++line) {
    const size_t length = LineLength(port, text, font, std::max(0, box.width()));
    port.drawString(text.substr(0, length), font, box.left,
                    box.top + line * metrics.lineHeight + metrics.ascent);
    if (length == text.size()) return;

    // Blanks at the break are dropped, then a single line break as CR, LF or both, so that a
    // second one still makes an empty line. The min covers text that ends in blanks, where the
    // search finds nothing.
    text.remove_prefix(std::min(text.find_first_not_of(' ', length), text.size()));
    if (text.starts_with('\r')) text.remove_prefix(1);
    if (text.starts_with('\n')) text.remove_prefix(1);
  }
}

void DrawHatchOverRect(oGraphPort& port, const BoxRect& box) {
  constexpr int kHatchPoints = 8;
  const ScopedClip clip(port, box);
  // At small scales the division can give 0, and the loop below would never advance.
  const int spacing = std::max(1, kHatchPoints * port.scale / kPointScale);
  port.beginLineSimple(port.unitsPerPoint);
  // Starts one height to the left, because the lines rise at 45 degrees: with left 100 and height
  // 30, the first runs from 70 at the bottom to 100 at the top. The clip cuts off what lies
  // outside the box.
  for (int x = box.left - box.height(); x < box.right; x += spacing) {
    port.moveTo(x, box.bottom);
    port.lineTo(x + box.height(), box.top);
  }
  port.endLine();
}
