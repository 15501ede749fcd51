// What the players of both kinds of metafile draw with: the state that the records change, and the
// shapes that they ask for. Nothing that it is given is trusted.
#pragma once

#include <map>
#include <optional>
#include <variant>
#include <vector>

#include "platform/drawing/canvas.h"
#include "platform/drawing/font.h"
#include "platform/metafile/format.h"

namespace platform::wmf {

struct Transform {
  FinePoint across{1, 0};  // what becomes of one step to the right
  FinePoint down{0, 1};
  FinePoint shift;

  // Takes one rectangle, given by a corner and sides that may be negative, to another.
  static Transform between(FinePoint from, FinePoint fromSides, FinePoint to, FinePoint toSides);

  FinePoint operator()(FinePoint p) const { return across * p.x + down * p.y + shift; }
  Transform then(const Transform& next) const;
};

constexpr FinePoint Fine(Point p) { return {double(p.x), double(p.y)}; }

struct PenObject {
  int style = int(PenStyle::Solid);
  int width = 0;
  Rgb color = kBlack;
};

struct BrushObject {
  static BrushObject of(int style, Rgb color);
  static BrushObject ofTile(std::string_view dib);

  std::optional<Brush> brush = Brush{kWhite};
};

struct FontObject {
  static FontObject of(const LogicalFont& font);

  FontRequest request{"Arial", 16};
  bool heightIsOfCell = false;
  int angle = 0;
};

using Object = std::variant<std::monostate, PenObject, BrushObject, FontObject>;

// Points of the canvas.
using Figure = std::vector<FinePoint>;

enum class ArcKind { Open, Chord, Pie };

class Easel {
 public:
  struct State {
    int mapMode = kMapText;
    Point windowOrigin, windowExtent, viewportOrigin, viewportExtent;
    Transform world;
    Transform toCanvas;  // the player keeps it in step with the above
    Rect clip;           // on the canvas
    PenObject pen;
    BrushObject brush;
    FontObject font;
    Rop rop = Rop::Copy;
    Rgb textColor = kBlack;
    int textAlign = 0;
    int fillMode = kEvenOdd;
    Point position;
  };

  Easel(Canvas& canvas, const Rect& area);

  void save();
  void restore(int level);  // a negative level counts back from the newest state
  void select(const Object& object);
  void clipTo(const Figure& figure);  // to its bounds
  void resetClip() { state.clip = area_; }

  Figure map(std::span<const Point> points) const;
  Figure rectangle(const Rect& box) const;
  Figure roundRectangle(const Rect& box, Point ovalSides) const;
  Figure ellipse(const Rect& box) const { return arc(box, {}, {}, ArcKind::Open); }
  // Anticlockwise between the rays through two points.
  Figure arc(const Rect& box, Point start, Point end, ArcKind kind) const;

  void fill(const std::vector<Figure>& figures);
  void stroke(const Figure& line);
  void fillAndStroke(const std::vector<Figure>& figures);
  void drawEllipse(const Rect& box);
  void drawPixel(Point place, Rgb color);
  // `advances` are empty, or the room of each character.
  void drawText(std::u16string_view text, Point place, std::span<const int> advances);
  // `from` counts from the top; without a DIB, the brush fills the place.
  void drawImage(const Rect& to, std::string_view dib, std::optional<Rect> from, uint32_t ropCode);

  State state;

 private:
  Canvas& canvas(Rop rop);
  const Font& fontFor(const FontRequest& request);
  double penWidth() const;
  bool drawsUnitForUnit() const;
  bool fillAsRule(const Figure& figure, Rgb color);

  Canvas& canvas_;
  CanvasState saved_;
  Rect area_;
  std::vector<State> stack_;
  std::map<FontRequest, Font> fonts_;
};

// Appends a cubic segment to a figure that holds its start.
void AppendCurve(Figure& figure, FinePoint lead, FinePoint trail, FinePoint end);

}  // namespace platform::wmf
