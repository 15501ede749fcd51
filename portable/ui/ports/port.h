// Ports: one way to measure and draw for windows, pixmaps, pictures, printers and PostScript.
#pragma once

#include <memory>
#include <span>
#include <string_view>

#include "platform/drawing/canvas.h"
#include "portable/runtime/box_rect.h"
#include "portable/runtime/memory.h"
#include "portable/ui/ports/display.h"
#include "portable/ui/ports/fonts.h"
#include "portable/ui/ports/port_color.h"

class oPixMap;
class oRegion;

enum class DrawMode { Normal = 1, Xor = 2 };  // what is drawn twice by Xor is gone
enum class Dash { Solid, Dotted, Dashed, Sparse };

// What drawIntegralSigns lays over the signs, and how it shapes them.
struct IntegralFlags {
  static constexpr int kRing = 0x01;   // with kArrow: the arrow is at the right
  static constexpr int kArrow = 0x02;  // a ring with an arrowhead
  static constexpr int kStraight = 0x10;
};

using platform::CellCorners;
using platform::FinePoint;
using platform::kOutlineUnit;

// For antialiased lines. It is round, and centred on the line.
struct SmoothPen {
  PortColor color;
  double width = 1;  // in the port's units; less than one is fine
  Dash dash = Dash::Solid;
  double travelled = 0;    // along the curve before this line, so that the dashes go on evenly
  bool continued = false;  // other lines go on from both ends, and must not be overlapped
  bool crisp = false;      // a level or upright line is moved onto whole pixels
};

constexpr platform::Rect ToRect(const BoxRect& box) {
  return {box.left, box.top, box.right, box.bottom};
}
constexpr BoxRect ToBoxRect(const platform::Rect& rect) {
  return {rect.left, rect.top, rect.right, rect.bottom, 0, 0};
}

struct StringMetrics {
  int left = 0;
  int right = 0;
  int overhang = 0;        // of the last character
  int italicOverhang = 0;  // the same in an italic font, else 0
};

// Measures text for a device, in that device's units.
class oMeasurePort : public oObject {
 public:
  explicit oMeasurePort(int portScale = gDisplayMetrics.physScale, bool forPostScript = false);
  oMeasurePort(const oMeasurePort&) = delete;
  oMeasurePort& operator=(const oMeasurePort&) = delete;

  int stringWidth(std::string_view text, FontId font) const;
  BoxRect stringBox(std::string_view text, FontId font) const;            // see GlyphOutlineBox
  StringMetrics stringMetrics(std::string_view text, FontId font) const;  // not called yet

  void setScale(int newScale);

  int scale = kPointScale;  // sixteenths of a unit in a point
  int unitsPerPoint = 1;
  bool postScript = false;
};

std::unique_ptr<oMeasurePort> NewMeasurePort(int scale, bool postScript = false);
oMeasurePort& ScreenMeasurePort();

// The drawing interface; by itself it draws nothing. y grows downward, and angles are hundredths
// of a degree, anticlockwise.
class oGraphPort : public oMeasurePort {
 public:
  using oMeasurePort::oMeasurePort;

  // (x, y) is the start of the baseline, except with DrawMode::Xor, where it is the top left
  // corner.
  void drawString(std::string_view text, FontId font, int x, int y);
  virtual void drawStringColored(std::string_view text, FontId font, int x, int y,
                                 const PortColor& color, DrawMode mode = DrawMode::Normal);
  virtual void drawStringRotated(std::string_view text, FontId font, int x, int y,
                                 const PortColor& color, DrawMode mode, int angle);
  void drawStringRotatedPlain(std::string_view text, FontId font, int x, int y,
                              const PortColor& color, DrawMode mode, int angle) {
    drawStringRotated(text, font, x, y, color, mode, angle);
  }

  // A line includes both ends, and its width lies below and right of them.
  virtual void beginLine(int lineWidth, const PortColor& color, Dash dash = Dash::Solid,
                         DrawMode mode = DrawMode::Normal);
  void beginLineSimple(int lineWidth);
  virtual void moveTo(int x, int y);
  void moveBy(int dx, int dy);  // not called yet
  virtual void lineTo(int x, int y);
  void lineBy(int dx, int dy);
  virtual void dotAt(int x, int y);
  virtual void endLine();

  virtual void fillRect(const BoxRect& box, const PortColor& color);
  void eraseRect(const BoxRect& box);
  virtual void paintRegion(const oRegion& region);
  // Without a fill colour, an open polyline. `outline` is the width of an edge in the foreground
  // colour, or 0. A native port leaves the points moved by its origin.
  virtual void fillPolygon(std::span<BoxPoint> points, const PortColor* fill,
                           DrawMode mode = DrawMode::Normal, int outline = 0);
  virtual void frameRect(const BoxRect& box, int lineWidth, const PortColor& color,
                         Dash dash = Dash::Solid, DrawMode mode = DrawMode::Normal);
  virtual void fillOval(const BoxRect& box);
  // Fills a closed path smoothly, by the non-zero rule: the first point, then two control points
  // and an end for each cubic segment, all in kOutlineUnit parts of a unit.
  virtual void fillOutline(std::span<const BoxPoint> path, const PortColor& color);
  virtual void drawIntegralSigns(const BoxRect& box, int spacing, int count, int flags,
                                 int strokeWidth);
  // One rounded corner (1 to 4) of a large bracket.
  virtual void drawBrace(const BoxRect& box, int strokeWidth, int corner, bool horizontal);

  // Antialiased, and placed finer than a unit: the pixel (x, y) has its centre at (x + 0.5,
  // y + 0.5). A single point gives a disc as wide as the pen.
  virtual void strokeSmooth(std::span<const FinePoint> points, const SmoothPen& pen);
  virtual void fillSmooth(std::span<const FinePoint> corners, const PortColor& color);
  // Leaves no seam toward cells that share its edges. The mesh is an edge in the foreground colour.
  virtual void fillCell(const CellCorners& corners, const PortColor& fill, double meshWidth);

  virtual bool isBoxVisible(int x, int y, platform::Size size) const;
  // Fills the destination with this port's pixels from (x, y) on.
  virtual void copyPort(int x, int y, oGraphPort& destination);
  virtual void drawPixMapAt(int x, int y, const oPixMap& pixMap);
  virtual void drawPixMapInBox(const BoxRect& box, const oPixMap& pixMap);
  // White pixels come out as `paper`, all others as `ink`.
  virtual void drawMaskedPixMap(int x, int y, const oPixMap& pixMap, const PortColor& ink,
                                const PortColor& paper);
  virtual void drawResourceImage(int id, const BoxRect& box, const PortColor& ink,
                                 const PortColor& paper, DrawMode mode = DrawMode::Normal);
  void drawResourceImageDefault(int id, const BoxRect& box);  // not called yet

  virtual void setClip(const BoxRect* box);  // null: the bounds
  void setColors(const PortColor* newForeground, const PortColor* newBackground);
  void drawTestGrid();  // not called yet

  // Makes the box the port's bounds, clip and size.
  void setArea(const BoxRect& box);
  // Gives the surface's top left corner the coordinates (x, y); bounds and clip move along.
  void relocate(int x, int y);

  BoxPoint origin{};  // added to every coordinate on its way to the device
  int width = 0;
  int height = 0;
  BoxRect bounds{};
  BoxRect clip{};
  PortColor foreground = kPortBlack;
  PortColor background = kPortWhite;

 protected:
  void clipToBounds(const BoxRect* box);
  platform::Stroke strokeOf(const SmoothPen& pen) const;

  BoxPoint pen_{};
};

// Narrows a port's clip to a box until the end of the scope.
class ScopedClip {
 public:
  ScopedClip(oGraphPort& port, const BoxRect& box);
  ScopedClip(const ScopedClip&) = delete;
  ScopedClip& operator=(const ScopedClip&) = delete;
  ~ScopedClip();

 private:
  oGraphPort& port_;
  BoxRect saved_;
};

// Breaks the text into lines as wide as the box, at blanks where it can.
void DrawWrappedText(oGraphPort& port, std::string_view text, FontId font, const BoxRect& box);

void DrawHatchOverRect(oGraphPort& port, const BoxRect& box);
