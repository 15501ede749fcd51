// Small smooth drawings on any port: icons, the faces of buttons, key caps. Places are fractions of
// a pixel, so a rule is crisp when it runs through the middle of pixels, as at 5.5.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "portable/ui/ports/native_port.h"

namespace sketch {

inline constexpr PortColor kText{28, 34, 44};      // mathematics
inline constexpr PortColor kInk{84, 104, 134};     // labels and outlines
inline constexpr PortColor kFaint{164, 177, 197};  // axes
inline constexpr PortColor kTint{234, 240, 248};   // the ground of labels, the fill of icons
inline constexpr PortColor kHairline{226, 232, 241};
inline constexpr PortColor kBorder{184, 195, 211};
inline constexpr PortColor kWorking{214, 72, 36};
inline constexpr PortColor kAccent = kProgramBlue;
inline constexpr PortColor kPaper = kPortWhite;
inline constexpr PortColor kNone{.set = 0};

// Slanted and curved lines look as heavy as a rule when they are a little wider.
inline constexpr double kRule = 1;
inline constexpr double kSlanted = 1.15;
inline constexpr double kCurve = 1.25;

using Spot = FinePoint;
using Spots = std::vector<Spot>;

Spots Plot(double from, double to, const std::function<Spot(double)>& at);
// Of an ellipse with these half axes; the angles are degrees, anticlockwise.
Spots Arc(Spot centre, double a, double b, double from, double to);
Spots operator+(Spots first, const Spots& second);

enum class Type { Roman, Italic, Bold, Sans, SansBold };

// The size is in pixels.
struct Run {
  std::u16string_view text;
  Type type;
  double size;
  PortColor colour = kText;
  double rise = 0;
  double gap = 0;  // more room before it
};

class Sketch {
 public:
  // `zoom` is the number of the port's units in one pixel of the drawing.
  explicit Sketch(oGraphPort& port, BoxPoint corner = {}, double zoom = 1)
      : port_(port), corner_{double(corner.x), double(corner.y)}, zoom_(zoom) {}

  void fill(const Spots& corners, const PortColor& colour);
  void bar(double left, double top, double width, double height, const PortColor& colour = kText);
  // Without a width, the accent draws curves and all other colours rules.
  void line(const Spots& spots, const PortColor& colour = kInk, double width = 0);
  void rule(const Spots& spots, const PortColor& colour = kInk) { line(spots, colour, kRule); }
  void shape(const Spots& corners, const PortColor& edge = kInk, const PortColor& inside = kTint,
             double width = kSlanted);
  void box(Spot topLeft, Spot bottomRight, const PortColor& edge = kInk,
           const PortColor& inside = kTint, double rounding = 1);
  void oval(Spot centre, double a, double b, const PortColor& edge = kInk,
            const PortColor& inside = kNone, double width = 0);
  void dots(const Spots& centres, const PortColor& colour = kAccent, double radius = 1.45);
  // The line ends in a solid head.
  void arrow(Spots spots, const PortColor& colour = kAccent, double head = 4);

  // Sets the runs ink to ink, a pixel apart, centred on x.
  void set(const std::vector<Run>& runs, double x, double baseline);
  // One sign, stretched to fill a box.
  void glyph(char16_t sign, Spot topLeft, double width, double height,
             const PortColor& colour = kText);
  // Small print, centred on x: each character begins on a whole pixel, where it is sharpest.
  void caption(std::string_view text, Type type, double x, double baseline, const PortColor& colour,
               int spacing = 1);

 private:
  Spot place(Spot spot) const { return corner_ + spot * zoom_; }
  Spots place(Spots spots) const;
  void fillGlyph(Type type, char16_t sign, Spot start, Spot em, const PortColor& colour);

  oGraphPort& port_;
  Spot corner_;
  double zoom_;
};

}  // namespace sketch
