// Ports that draw on a canvas of the platform: windows, pixmaps, pictures and printers.
#pragma once

#include <optional>

#include "platform/drawing/bitmap.h"
#include "platform/drawing/canvas.h"
#include "portable/ui/ports/port.h"

// All drawing stays inside `clip`.
inline constexpr PortColor kSelectionColour{0xBF, 0xDF, 0xFF};

class oNativePort : public oGraphPort {
 public:
  using oGraphPort::oGraphPort;

  // Where the drawing goes, asked anew for each operation; null draws nothing. A port in a window
  // answers with the canvas of that window's pixels.
  virtual platform::Canvas* canvas() { return nullptr; }

  void drawStringColored(std::string_view text, FontId font, int x, int y, const PortColor& color,
                         DrawMode mode = DrawMode::Normal) override;
  void drawStringRotated(std::string_view text, FontId font, int x, int y, const PortColor& color,
                         DrawMode mode, int angle) override;

  void beginLine(int lineWidth, const PortColor& color, Dash dash = Dash::Solid,
                 DrawMode mode = DrawMode::Normal) override;
  void lineTo(int x, int y) override;
  void dotAt(int x, int y) override;
  void endLine() override;

  void fillRect(const BoxRect& box, const PortColor& color) override;
  void paintRegion(const oRegion& region) override;
  void fillPolygon(std::span<BoxPoint> points, const PortColor* fill,
                   DrawMode mode = DrawMode::Normal, int outline = 0) override;
  void frameRect(const BoxRect& box, int lineWidth, const PortColor& color, Dash dash = Dash::Solid,
                 DrawMode mode = DrawMode::Normal) override;
  void fillOval(const BoxRect& box) override;
  void fillOutline(std::span<const BoxPoint> path, const PortColor& color) override;
  void drawIntegralSigns(const BoxRect& box, int spacing, int count, int flags,
                         int strokeWidth) override;
  void drawBrace(const BoxRect& box, int strokeWidth, int corner, bool horizontal) override;

  void strokeSmooth(std::span<const FinePoint> points, const SmoothPen& pen) override;
  void fillSmooth(std::span<const FinePoint> corners, const PortColor& color) override;
  void fillCell(const CellCorners& corners, const PortColor& fill, double meshWidth) override;

  void copyPort(int x, int y, oGraphPort& destination) override;
  void drawPixMapAt(int x, int y, const oPixMap& pixMap) override;
  void drawPixMapInBox(const BoxRect& box, const oPixMap& pixMap) override;
  void drawMaskedPixMap(int x, int y, const oPixMap& pixMap, const PortColor& ink,
                        const PortColor& paper) override;
  void drawResourceImage(int id, const BoxRect& box, const PortColor& ink, const PortColor& paper,
                         DrawMode mode = DrawMode::Normal) override;

  // Leaves `clip` one unit wider and higher than the box.
  void setClip(const BoxRect* box) override;

  // Turns white into kSelectionColour and keeps text of any colour readable; it cannot be undone.
  void tintAsSelected(const BoxRect& box);
  // Feedback that a second call takes away again.
  void invertBox(const BoxRect& box);  // swaps background and highlight colour; not called yet
  void invertBoxDc(const BoxRect& box);
  void xorFrameBox(const BoxRect& box, int lineWidth);
  void invertRegion(const oRegion* region);                   // not called yet
  void xorFrameRegion(const oRegion* region, int lineWidth);  // not called yet
  void invertPolyline(std::span<const BoxPoint> points);      // not called yet

  platform::Point toDevice(int x, int y) const { return {x + origin.x, y + origin.y}; }
  platform::Rect toDevice(const BoxRect& box) const {
    return ToRect(box).moved(origin.x, origin.y);
  }

 private:
  struct Pen {
    int width = 1;
    PortColor color;
    Dash dash = Dash::Solid;
    DrawMode mode = DrawMode::Normal;
  };

  void drawThickLine(platform::Point from, platform::Point to, const Pen& pen);

  std::optional<Pen> line_;  // between beginLine and endLine
};

// A port over a canvas that someone else owns, such as that of an item of a list or menu.
class oCanvasPort : public oNativePort {
 public:
  oCanvasPort(platform::Canvas& target, const BoxRect& area) : target_(target) { setArea(area); }
  platform::Canvas* canvas() override { return &target_; }

 private:
  platform::Canvas& target_;
};

// A port's canvas for one operation, clipped as the port is. False when the port has none.
class PortDc {
 public:
  explicit PortDc(oNativePort& port, platform::Rop rop = platform::Rop::Copy);
  PortDc(oNativePort& port, DrawMode mode);

  explicit operator bool() const { return canvas_ != nullptr; }
  platform::Canvas& dc() const { return *canvas_; }
  platform::Canvas* operator->() const { return canvas_; }

 private:
  platform::Canvas* canvas_;
  std::optional<platform::CanvasState> saved_;
};

// The stripes that dash a line which runs dx to the right and dy down.
platform::Pattern8 oDashPattern(Dash dash, int dx, int dy);
