/*
 * Draws the records of a metafile on a canvas, fitted into an area. Metafile::play() narrows the
 * clip to the area and hands the records in order to a Player, which offers them first to
 * changeState(), then to handleObject(), and last to draw(). The first two build up state_ and the
 * table of objects; drawing reads state_ and takes coordinates through map() to the canvas.
 * Selecting copies an object into the state, so later changes to the table do not touch what is
 * selected or saved. Unknown records are passed over.
 */
#include <cmath>
#include <set>
#include <utility>
#include <variant>

#include "platform/bitmap.h"
#include "platform/canvas.h"
#include "platform/font.h"
#include "platform/metafile.h"
#include "platform/metafile_format.h"

namespace platform {
namespace {

using namespace wmf;

constexpr size_t kMostObjects = 1 << 16;
constexpr size_t kMostSavedStates = 1024;
constexpr double kFarthest = 1 << 20;  // units; leaves room for the fractions of an outline
constexpr int kUsualFontHeight = 16;

struct PenObject {
  int style = int(PenStyle::Solid);
  int width = 1;
  Rgb color = kBlack;
};
struct BrushObject {
  std::optional<Brush> brush = Brush{kWhite};
};
struct FontObject {
  FontRequest request{"Arial", kUsualFontHeight};
  bool heightIsOfCell = false;
  int angle = 0;
};
using Object = std::variant<std::monostate, PenObject, BrushObject, FontObject>;

struct State {
  Point origin;
  Point extent;  // 0 until it is set: one unit is then one pixel
  PenObject pen;
  BrushObject brush;
  FontObject font;
  Rop rop = Rop::Copy;
  Rgb textColor = kBlack;
  int textAlign = 0;
  int fillMode = kEvenOdd;
  Point position;
};

// An uncompressed device-independent bitmap. Its pixels must all be there, which bounds its size.
std::optional<Bitmap> ReadDib(Reader& in) {
  const size_t headerBytes = in.doubleWord();
  if (headerBytes < kDibHeaderBytes) return std::nullopt;
  // The header's length counts its own four bytes, which are read already. The separate reader
  // takes the whole header from `in`, so a longer one is passed over and the colours follow.
  Reader header(in.bytes(headerBytes - sizeof(uint32_t)));
  const int width = int(header.doubleWord());
  const int64_t signedHeight = int32_t(header.doubleWord());
  header.word();  // planes
  const int bits = header.word();
  const bool compressed = header.doubleWord() != 0;
  header.bytes(3 * sizeof(uint32_t));  // size and resolutions
  const size_t colorsUsed = header.doubleWord();
  if (compressed || width <= 0 || std::ranges::count(std::array{1, 4, 8, 24, 32}, bits) == 0)
    return std::nullopt;

  constexpr size_t kColorBytes = 4;
  const bool indexed = bits <= 8;
  const std::string_view colors =
      in.bytes(kColorBytes * (indexed && colorsUsed == 0 ? size_t{1} << bits : colorsUsed));
  const size_t rowBytes = DibRowBytes(width, bits);
  // Dividing what is left cannot overflow, as height times row size might. The check stands before
  // the bitmap, so that a short record does not cost the memory for its pixels.
  if (!in.ok() || size_t(std::abs(signedHeight)) > in.left() / rowBytes) return std::nullopt;
  const int height = int(std::abs(signedHeight));
  Bitmap bitmap({width, height}, Bitmap::Kind::Bgr24);
  if (!bitmap.valid()) return std::nullopt;

  for (int y = 0; y < height; ++y) {
    const std::string_view row = in.bytes(rowBytes);
    const std::span<uint8_t> out = bitmap.row(signedHeight < 0 ? y : height - 1 - y);
    for (size_t x = 0; x < size_t(width); ++x) {
      std::string_view bgr = row.substr(x * bits / 8);
      if (indexed) {
        // Pixels are packed from the high bits down: at 4 bits, x = 1 is in byte 0 and is shifted
        // by 8 - 4 - 4 = 0, which gives the low half. An index beyond the table takes its last
        // colour.
        const size_t index = uint8_t(bgr[0]) >> (8 - bits - x * bits % 8) & ((1 << bits) - 1);
        bgr = colors.substr(std::min(index * kColorBytes, colors.size() - kColorBytes));
      }
      std::copy_n(bgr.begin(), 3, &out[3 * x]);
    }
  }
  return bitmap;
}

// Whatever is not white in the tile is painted, in one colour.
Brush BrushOfTile(const Bitmap& tile) {
  Brush brush{kWhite, Pattern8{}};
  const int side = int(brush.pattern->size());
  for (int y = 0; y < side; ++y) {
    for (int x = 0; x < side; ++x) {
      const Rgb color = tile.pixel({x, y});
      if (color == kWhite) continue;
      // The last colour met that is not white wins. The leftmost pixel is the highest bit: with a
      // side of 8, x = 0 sets 1 << 7.
      brush.color = color;
      (*brush.pattern)[y] |= 1 << (side - 1 - x);
    }
  }
  return brush;
}

FontObject ReadFont(Reader& in) {
  FontObject font;
  const int height = in.signedWord();
  if (height != 0) font.request.pixelHeight = std::abs(height);
  font.heightIsOfCell = height > 0;
  in.word();  // width
  font.angle = in.signedWord();
  in.word();  // orientation
  // The limit is (400 + 700) / 2 = 550, so 500 is regular and 600 is bold.
  font.request.bold = in.signedWord() > (kRegularWeight + kBoldWeight) / 2;
  font.request.italic = in.byte();
  font.request.underline = in.byte();
  in.byte();  // struck out
  const bool symbols = Charset(in.byte()) == Charset::Symbol;
  in.doubleWord();  // precisions, quality and pitch
  std::string_view face = in.bytes(std::min(in.left(), kFaceBytes));
  face = face.substr(0, face.find('\0'));
  // Only known names are taken, or a picture could make the program load fonts without end.
  if (std::ranges::count(Families(), face, &Family::face) > 0)
    font.request.face = face;
  else if (symbols)
    font.request.face = "Symbol";
  return font;
}

// All or nothing: a record too short for `count` points, 4 bytes each, gives an empty list, so no
// part of the shape is drawn.
std::vector<Point> ReadPoints(Reader& in, size_t count) {
  Reader values(in.bytes(count * 2 * kWord));
  std::vector<Point> points;
  while (values.left() > 0) points.push_back(values.xy());
  return points;
}

// Adds a quarter of an ellipse from the path's end to `end`, bulging towards `corner`.
void AddQuarter(std::vector<Point>& path, Point corner, Point end) {
  // The share of the way to the corner at which a cubic curve comes close to a quarter of a
  // circle. From (0, 10) towards (0, 0) the control moves by int(-5.523) = -5, to (0, 5).
  constexpr double kPull = 0.5523;
  const auto towardsCorner = [&](Point p) {
    return p + Point{int((corner.x - p.x) * kPull), int((corner.y - p.y) * kPull)};
  };
  path.insert(path.end(), {towardsCorner(path.back()), towardsCorner(end), end});
}

class Player {
 public:
  Player(Canvas& canvas, const Rect& area) : canvas_(canvas), area_(area) {}

  void play(Record record, Reader& in) {
    // Text and images set an operation of their own on the canvas, so the state's is put back
    // before the next record.
    canvas_.setRop(state_.rop);
    if (!changeState(record, in) && !handleObject(record, in)) draw(record, in);
  }

 private:
  // An extent of 0 stands for one unit a pixel, which also keeps the division defined. A negative
  // extent mirrors the picture, so sizes are taken from the absolute scale.
  double scaleX() const { return state_.extent.x ? double(area_.width()) / state_.extent.x : 1; }
  double scaleY() const { return state_.extent.y ? double(area_.height()) / state_.extent.y : 1; }

  // With an area from 10 and 200 wide, origin 100 and extent 1000, x = 600 gives 10 + 500 * 0.2 =
  // 110. `unit` multiplies before the rounding and so keeps fractions of a pixel.
  Point map(Point p, int unit = 1) const {
    const auto fit = [&](double v) {
      return int(std::lround(std::clamp(v, -kFarthest, kFarthest) * unit));
    };
    return {fit(area_.left + (p.x - state_.origin.x) * scaleX()),
            fit(area_.top + (p.y - state_.origin.y) * scaleY())};
  }

  Rect map(Point a, Point b) const {
    a = map(a);
    b = map(b);
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
  }

  bool changeState(Record record, Reader& in) {
    switch (record) {
      case Record::SetWindowOrigin: state_.origin = in.yx(); break;
      case Record::SetWindowExtent: state_.extent = in.yx(); break;
      case Record::SetFillMode: state_.fillMode = in.word(); break;
      case Record::SetTextAlign: state_.textAlign = in.word(); break;
      case Record::SetTextColor: state_.textColor = in.color(); break;
      case Record::MoveTo: state_.position = in.yx(); break;
      case Record::SetRop: state_.rop = ropOf(&RopCodes::forShapes, int(in.word())); break;
      case Record::SaveState:
        if (saved_.size() < kMostSavedStates) saved_.push_back(state_);
        break;
      case Record::RestoreState: restore(in.signedWord()); break;
      default: return false;
    }
    return true;
  }

  template <class Code>
  static Rop ropOf(Code RopCodes::*column, Code code) {
    const auto* found = std::ranges::find(kRopCodes, code, column);
    return found == std::end(kRopCodes) ? Rop::Copy : found->rop;
  }

  // A negative level counts back from the newest state.
  void restore(int level) {
    // With three states saved, -1 gives index 2 and 1 gives index 0. A level of 0, or one out of
    // range, changes nothing. The restored state and those after it are then dropped.
    const int index = level < 0 ? int(saved_.size()) + level : level - 1;
    if (index < 0 || index >= int(saved_.size())) return;
    state_ = saved_[index];
    saved_.resize(index);
  }

  bool handleObject(Record record, Reader& in) {
    switch (record) {
      // Braces evaluate from left to right, which the reading order needs. The pen's width is the
      // x of a point, whose y is skipped.
      case Record::CreatePen: create(PenObject{in.word() & 0xF, in.xy().x, in.color()}); break;
      case Record::CreateBrush: {
        const bool hollow = in.word() == kNoBrush;
        create(BrushObject{hollow ? std::nullopt : std::optional(Brush{in.color()})});
        break;
      }
      case Record::CreateDibBrush: {
        in.doubleWord();  // style and use of colours
        const std::optional<Bitmap> tile = ReadDib(in);
        // A tile that cannot be read still takes a place, as otherwise the numbers of later
        // objects would shift.
        create(tile ? BrushObject{BrushOfTile(*tile)} : BrushObject{});
        break;
      }
      case Record::CreateFont: create(ReadFont(in)); break;
      // These are not drawn with, but they take a place.
      case Record::CreateBitmapBrush:
      case Record::CreatePalette:
      case Record::CreateRegion: create(std::monostate{}); break;
      case Record::SelectObject: select(in.word()); break;
      case Record::DeleteObject:
        // The object stays in the table until its place is reused. As the free places form a set,
        // a repeated deletion does not offer the same place twice.
        if (const size_t slot = in.word(); slot < objects_.size()) freeSlots_.insert(slot);
        break;
      default: return false;
    }
    return true;
  }

  // The lowest free place goes first, since metafiles count on that numbering: after deleting 1
  // and 3, the next object becomes 1. With kMostObjects places and none free, the object is
  // dropped.
  void create(const auto& object) {
    if (!freeSlots_.empty())
      objects_[freeSlots_.extract(freeSlots_.begin()).value()] = object;
    else if (objects_.size() < kMostObjects)
      objects_.emplace_back(object);
  }

  void select(size_t slot) {
    if (slot >= objects_.size()) return;
    if (const auto* pen = std::get_if<PenObject>(&objects_[slot])) state_.pen = *pen;
    if (const auto* brush = std::get_if<BrushObject>(&objects_[slot])) state_.brush = *brush;
    if (const auto* font = std::get_if<FontObject>(&objects_[slot])) state_.font = *font;
  }

  void draw(Record record, Reader& in) {
    switch (record) {
      case Record::Polygon: return drawPolygons({ReadPoints(in, in.word())});
      case Record::PolyPolygon: {
        Reader counts(in.bytes(in.word() * kWord));
        std::vector<std::vector<Point>> polygons;
        while (counts.left() > 0) polygons.push_back(ReadPoints(in, counts.word()));
        return drawPolygons(polygons);
      }
      case Record::Polyline: return drawLine(ReadPoints(in, in.word()));
      case Record::LineTo: {
        const Point from = std::exchange(state_.position, in.yx());
        if (in.ok()) drawLine({from, state_.position});
        return;
      }
      case Record::Rectangle:
      case Record::Ellipse: {
        // The far corner comes first and lies outside the figure: an end of 10 makes 9 the last
        // unit.
        const Point end = in.yx() - Point{1, 1};
        const Point start = in.yx();
        if (!in.ok()) return;
        if (record == Record::Ellipse) return drawEllipse(start, end);
        return drawPolygons({{start, {end.x, start.y}, end, {start.x, end.y}}});
      }
      case Record::SetPixel: {
        const Rgb color = in.color();
        const Point place = in.yx();
        if (in.ok()) canvas_.fillRect(Rect::at(map(place), {1, 1}), color);
        return;
      }
      case Record::TextOut: {
        const size_t length = in.word();
        const std::string_view text = in.bytes(length);
        in.bytes(length % kWord);
        const Point place = in.yx();
        if (in.ok()) drawText(text, place);
        return;
      }
      case Record::ExtTextOut: return drawExtendedText(in);
      case Record::StretchDib: return drawImage(in);
      default: return;
    }
  }

  void drawPolygons(const std::vector<std::vector<Point>>& polygons) {
    // One figure, each further polygon joined to the first by a way there and back.
    std::vector<Point> corners;
    for (const std::vector<Point>& polygon : polygons) {
      if (polygon.empty()) return;
      corners.insert(corners.end(), polygon.begin(), polygon.end());
      // For A and B the path goes round A, over to B, round B and back. The joining way is taken
      // in both directions and so encloses nothing, and the edges below are drawn per polygon,
      // which keeps it unseen.
      if (polygons.size() > 1) corners.insert(corners.end(), {polygon[0], polygons[0][0]});
    }
    if (state_.brush.brush && !corners.empty()) fill(corners, *state_.brush.brush);
    for (std::vector<Point> edge : polygons) {
      edge.push_back(edge.front());
      drawLine(edge);
    }
  }

  void fill(std::vector<Point> corners, const Brush& brush) {
    // Thin shapes would fall between the pixels when the picture shrinks.
    const bool shrunk = std::min(std::abs(scaleX()), std::abs(scaleY())) < 1;
    if (brush.pattern || (!shrunk && state_.fillMode != kWinding)) {
      for (Point& corner : corners) corner = map(corner);
      return canvas_.fillPolygon(corners, brush);
    }
    // Starts at the last corner so that the figure is closed. Straight sides become curves with
    // their controls on the ends: a triangle takes 1 + 3 * 3 = 10 points.
    std::vector<Point> path{map(corners.back(), kOutlineUnit)};
    for (const Point& corner : corners) {
      const Point end = map(corner, kOutlineUnit);
      path.insert(path.end(), {path.back(), end, end});
    }
    canvas_.fillOutline(path, brush.color);
  }

  void drawLine(std::vector<Point> points) {
    const PenObject& pen = state_.pen;
    if (pen.style == kNoPen) return;
    for (Point& point : points) point = map(point);
    const double reach = pen.width * std::abs(scaleX()) / 2;
    if (pen.width <= 1 || reach < 1) {
      const bool isKnown = pen.style <= int(PenStyle::Dotted);
      return canvas_.polyline(points, pen.color, isKnown ? PenStyle(pen.style) : PenStyle::Solid);
    }
    const int radius = int(std::min(reach, kFarthest));
    for (size_t i = 0; i < points.size(); ++i) {
      canvas_.fillEllipse(Rect::at(points[i], {}).grown(radius), pen.color);
      if (i == 0 || points[i] == points[i - 1]) continue;
      const Point a = points[i - 1];
      const Point b = points[i];
      // `side` is at right angles to the piece and `radius` long: from (0, 0) to (10, 0) with
      // radius 3, `across` is 0.3 and `side` is (0, 3). Equal neighbours were skipped above, as
      // their distance of 0 would be the divisor. The discs round off the ends and joints.
      const double across = radius / std::hypot(b.x - a.x, b.y - a.y);
      const Point side{int(std::lround((a.y - b.y) * across)),
                       int(std::lround((b.x - a.x) * across))};
      canvas_.fillPolygon({{a + side, b + side, b - side, a - side}}, {pen.color});
    }
  }

  void drawEllipse(Point start, Point end) {
    const Rect box = map(start, end);
    if (state_.brush.brush) canvas_.fillEllipse(box, state_.brush.brush->color);
    if (state_.pen.style == kNoPen) return;
    const Point middle{box.left + box.width() / 2, box.top + box.height() / 2};
    // Goes round from the left by the top in 1 + 4 * 3 = 13 points. The quarters must be in order,
    // since AddQuarter() begins at the path's end.
    std::vector<Point> path{{box.left, middle.y}};
    AddQuarter(path, {box.left, box.top}, {middle.x, box.top});
    AddQuarter(path, {box.right, box.top}, {box.right, middle.y});
    AddQuarter(path, {box.right, box.bottom}, {middle.x, box.bottom});
    AddQuarter(path, {box.left, box.bottom}, {box.left, middle.y});
    canvas_.strokeBezier(path, state_.pen.color);
  }

  void drawExtendedText(Reader& in) {
    const Point place = in.yx();
    const size_t length = in.word();
    const int options = in.word();
    const CanvasState saved(canvas_);
    // The box is there with either option and must be read even when it does not clip, because the
    // text comes after it. play() has set a clip by now, so clip() has a value.
    if (options & (kTextOpaque | kTextClipped)) {
      const Point corner = in.xy();
      const Rect box = map(corner, in.xy());
      if (options & kTextClipped) canvas_.setClip(canvas_.clip()->intersected(box));
    }
    const std::string_view text = in.bytes(length);
    if (in.ok()) drawText(text, place);
  }

  void drawText(std::string_view text, Point place) {
    FontRequest request = state_.font.request;
    double height = std::min(request.pixelHeight * std::abs(scaleY()), kFarthest);
    // The request has to name the height of the characters, so a cell's height is reduced in the
    // font's own ratio: if characters of 40 make a cell of 50, a wanted cell of 40 gives 40 * 40 /
    // 50 = 32.
    if (state_.font.heightIsOfCell) {
      const Font measure(request);
      height *= double(measure.request().pixelHeight) / std::max(1, measure.metrics().height());
    }
    request.pixelHeight = int(std::lround(height));
    const Font font(request);

    Point start = map(place);
    // The values overlap, centre 6 containing right 2 and baseline 24 containing bottom 8, so
    // whole masks are compared. The canvas gets the start of the baseline: top alignment, 0, moves
    // down by the ascent, and baseline alignment moves nothing.
    const int across = state_.textAlign & kAlignCentre;
    const int down = state_.textAlign & kAlignBaseline;
    if (across == kAlignCentre) start.x -= font.width(text) / 2;
    if (across == kAlignRight) start.x -= font.width(text);
    if (down == kAlignBottom) start.y -= font.metrics().descent;
    if (down == 0) start.y += font.metrics().ascent;
    canvas_.setRop(Rop::Copy);
    canvas_.text(font, text, start, state_.textColor, state_.font.angle);
  }

  void drawImage(Reader& in) {
    canvas_.setRop(ropOf(&RopCodes::forImages, in.doubleWord()));
    in.word();  // use of colours
    const Point fromSize = in.yx();
    const Point from = in.yx();
    const Point toSize = in.yx();
    const Point to = in.yx();
    const std::optional<Bitmap> image = ReadDib(in);
    if (!image) return;
    // The part is counted from the bottom row.
    const Rect part =
        Rect::at({from.x, image->size().height - from.y - fromSize.y}, {fromSize.x, fromSize.y});
    // For an image 10 high, a part 4 high counted from 0 begins at row 10 - 0 - 4 = 6.
    canvas_.stretch(map(to, to + toSize), *image, part.intersected(image->bounds()), true);
  }

  Canvas& canvas_;
  Rect area_;
  State state_;
  std::vector<State> saved_;
  std::vector<Object> objects_;
  std::set<size_t> freeSlots_;
};

}  // namespace

void Metafile::play(Canvas& canvas, const Rect& area) const {
  const CanvasState saved(canvas);
  canvas.setClip(canvas.clip() ? canvas.clip()->intersected(area) : area);
  Player player(canvas, area);
  // Whether the records led to an end record is not passed on, so a caller learns nothing of an
  // incomplete picture.
  ForEachRecord(bytes_, [&](Record record, Reader& in) { player.play(record, in); });
}

}  // namespace platform
