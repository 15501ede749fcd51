/*
 * Turns the drawing calls made on a canvas into the bytes of a Windows metafile. Coordinates are
 * scaled by parts_, which setMapping() chooses and which must therefore be settled before the
 * drawing. A shape passes through useClipFor(), which drops it or brings the recorded clip up to
 * date, then through the choice of pen, brush or font, and is appended by add(). The clip has to
 * come first, because ending one forgets the remembered settings and objects. wholeFile() puts the
 * header in front once the lengths are known.
 */
#include <QPointF>
#include <cmath>
#include <limits>
#include <map>
#include <utility>

#include "platform/drawing/bitmap.h"
#include "platform/drawing/canvas.h"
#include "platform/drawing/font_impl.h"
#include "platform/metafile/dib.h"
#include "platform/metafile/format.h"
#include "platform/metafile/metafile.h"

namespace platform {
namespace {

using namespace wmf;

constexpr int kMostParts = 16;
constexpr int kThinnestPen = 0;  // one pixel on any device

// Appends the ends of straight pieces that stay within one unit of the curve.
void Flatten(QPointF start, QPointF lead, QPointF trail, QPointF end, std::vector<Point>& out) {
  // Splits the curve until both controls lie less than one unit from the chord. The cross product
  // is that distance times the chord's length, so comparing squares avoids a root: a chord of (10,
  // 0) and a control 2 above it give 400, not below 100, and the curve is halved.
  const QPointF chord = end - start;
  const double length2 = QPointF::dotProduct(chord, chord);
  const auto isNear = [&](QPointF control) {
    const double cross = chord.x() * (control - start).y() - chord.y() * (control - start).x();
    return cross * cross < length2;
  };
  // A chord of no length must stop here: its cross products are 0, which is not below 0, so
  // isNear() would fail each time and the recursion would not end.
  if (length2 == 0 || (isNear(lead) && isNear(trail)))
    return out.push_back({int(std::lround(end.x())), int(std::lround(end.y()))});

  const QPointF middle = (start + 3 * lead + 3 * trail + end) / 8;
  Flatten(start, (start + lead) / 2, (start + 2 * lead + trail) / 4, middle, out);
  Flatten(middle, (lead + 2 * trail + end) / 4, (trail + end) / 2, end, out);
}

std::vector<Point> Flattened(std::span<const Point> path, double factor) {
  if (path.empty()) return {};
  const auto at = [&](size_t i) { return QPointF(path[i].x, path[i].y) * factor; };
  std::vector<Point> points{{int(std::lround(at(0).x())), int(std::lround(at(0).y()))}};
  // Neighbouring pieces share a point, so 7 points make two pieces, at i = 0 and i = 3. Points at
  // the tail that do not complete a piece are left out.
  for (size_t i = 0; i + 3 < path.size(); i += 3)
    Flatten(at(i), at(i + 1), at(i + 2), at(i + 3), points);
  return points;
}

}  // namespace

// The canvas's units are each `parts_` of those that the records hold.
class MetafileRecorder::Impl : public Canvas {
 public:
  explicit Impl(bool divideUnits) : divideUnits_(divideUnits) {}

  void setMapping(const Rect& window, std::optional<Size> viewport) {
    // Shapes may reach as far again beyond the area.
    const int farthest = std::max({1, -window.left, -window.top, window.right, window.bottom});
    // The quotient is held between 1 and kMostParts: 40 becomes 16, 5 stays 5, and 0, from a very
    // large window, becomes 1. Coordinates recorded earlier are not scaled again, so the factor
    // must not change once drawing has begun.
    if (divideUnits_) parts_ = std::clamp(kLargestWord / 2 / farthest, 1, kMostParts);
    const Rect area = divided(window);
    add(Record::SetMapMode, Fields().word(kAnisotropic));
    if (viewport) add(Record::SetViewportExtent, Fields().yx(*viewport));
    if (window.topLeft() != Point{}) add(Record::SetWindowOrigin, Fields().yx(area.topLeft()));
    add(Record::SetWindowExtent, Fields().yx(area.size()));
  }

  void add(Record record, const Fields& fields) {
    // The length counts the record's own head and is in whole words, so `fields` must hold an even
    // number of bytes. One word of fields gives 3 + 1 = 4.
    const size_t words = kRecordHeadWords + fields.bytes.size() / kWord;
    records_.doubleWord(words).word(int(record)).raw(fields.bytes);
    longestRecord_ = std::max(longestRecord_, words);
  }

  std::string wholeFile() {
    // A clip still open would leave a saved state without its restore, so it is closed before the
    // lengths are taken.
    endClip();
    Fields file;
    file.word(kInMemory).word(kHeaderWords).word(kVersion);
    file.doubleWord(kHeaderWords + records_.bytes.size() / kWord + kRecordHeadWords);
    // slotsInUse_ does not shrink, so its size is the largest number of places that the player's
    // table will need.
    file.word(int(slotsInUse_.size())).doubleWord(longestRecord_).word(0);
    file.raw(records_.bytes).doubleWord(kRecordHeadWords).word(int(Record::End));
    return std::move(file.bytes);
  }

  void fillRect(const Rect& r, Rgb color) override {
    if (r.empty()) return;
    fillPolygon({{r.topLeft(), {r.right, r.top}, {r.right, r.bottom}, {r.left, r.bottom}}},
                {color});
  }

  void fillPolygon(std::span<const Point> corners, const Brush& brush) override {
    std::vector<Point> points;
    for (const Point& corner : corners) points.push_back(divided(corner));
    addPolygon(points, brush, kEvenOdd);
  }

  void fillEllipse(const Rect& rect, Rgb color) override { addEllipse(divided(rect), color); }

  void polyline(std::span<const Point> points, Rgb color, PenStyle style) override {
    std::vector<Point> centres;
    for (const Point& point : points)
      centres.push_back(divided(point) + Point{parts_ / 2, parts_ / 2});
    // The format's own dashes exist for the thinnest pen only.
    addPolyline(centres, {int(style), style == PenStyle::Solid ? parts_ : kThinnestPen, color});
  }

  void fillBezier(std::span<const Point> path, Rgb color) override {
    addPolygon(Flattened(path, parts_), {color}, kEvenOdd);
  }

  void strokeBezier(std::span<const Point> path, Rgb color) override {
    addPolyline(Flattened(path, parts_), {int(PenStyle::Solid), parts_, color});
  }

  void fillOutline(std::span<const Point> path, Rgb color) override {
    addPolygon(Flattened(path, double(parts_) / kOutlineUnit), {color}, kWinding);
  }

  void strokeSmooth(std::span<const FinePoint> points, const Stroke& stroke) override {
    if (ReachOf(points, stroke.width).empty()) return;
    const Pen pen = penOf(stroke.width, stroke.color);
    ForEachDash(points, stroke, [&](std::span<const FinePoint> dash) {
      const std::vector<Point> line = divided(dash);
      // A dash whose points round to one place has no length, so it becomes a dot as wide as the
      // pen, centred there: for a width of 6 its box starts 3 to the left and 3 above.
      if (std::ranges::count(line, line.front()) < std::ssize(line)) return addPolyline(line, pen);
      const Point corner = line.front() - Point{pen.width / 2, pen.width / 2};
      addEllipse(Rect::at(corner, {pen.width, pen.width}), pen.color);
    });
  }

  void fillSmooth(std::span<const FinePoint> corners, Rgb color, FillRule rule) override {
    addPolygon(divided(corners), {color}, rule == FillRule::NonZero ? kWinding : kEvenOdd);
  }

  // Without a mesh, an edge of the cell's own colour closes the seams.
  void fillCell(const CellCorners& corners, Rgb fill, const Stroke& mesh) override {
    addPolygon(divided(corners), {fill}, kEvenOdd,
               mesh.width > 0 ? penOf(mesh.width, mesh.color) : penOf(1, fill));
  }

  void text(const Font& font, std::string_view text, Point start, Rgb color, int angle) override {
    text = text.substr(0, kLargestWord);
    const Rect reach = font.impl().reach(text);
    // Turned text may run in another direction. Its farthest corner is at most the square root of
    // 2 times the radius from the start, so a box grown by twice the radius holds it.
    const int radius = std::max({-reach.left, -reach.top, reach.right, reach.bottom});
    if (!useClipFor(divided(angle == 0 ? reach.moved(start.x, start.y)
                                       : Rect::at(start, {}).grown(2 * radius))))
      return;
    useFont(font, angle);
    set(Record::SetBackgroundMode, Fields().word(kTransparent));
    set(Record::SetTextAlign, Fields().word(kAlignBaseline));
    set(Record::SetTextColor, Fields().doubleWord(color));

    Fields fields;
    fields.yx(divided(start)).word(int(text.size())).word(0).padded(text);
    // With the advances, the layout survives where another face has to stand in.
    double x = 0;
    for (const uint8_t character : text) {
      // Rounding the running sum keeps errors from adding up: three advances of 2.4 with parts_ =
      // 1 reach 2.4, 4.8 and 7.2 and are written as 2, 3 and 2, in sum 7 and not 6.
      const double before = std::exchange(x, x + font.impl().advance(character) * parts_);
      fields.coordinate(int(std::lround(x) - std::lround(before)));
    }
    add(Record::ExtTextOut, fields);
  }

  void stretch(const Rect& to, const Bitmap& source, const Rect& from, bool) override {
    const Rect part = from.intersected(source.bounds());
    const Rect place = divided(to);
    if (part.empty() || !source.valid() || !useClipFor(place)) return;
    const Size size{part.width() * source.ratio(), part.height() * source.ratio()};
    Fields fields;
    fields.doubleWord(codes().forImages).word(0).yx(size).yx(Point{});
    fields.yx(place.size()).yx(place.topLeft()).raw(DibOfPart(source, part));
    add(Record::StretchDib, fields);
  }

 private:
  struct Pen {
    int style;
    int width;
    Rgb color;
  };
  static constexpr Pen kNoEdge{kNoPen, 0, kBlack};

  // The pen, brush or font that is selected, and its place in the player's table of objects.
  struct Selected {
    std::string fields;
    std::optional<int> slot;
  };

  // Multiplies, in spite of its name, and clamps before rounding so that the result stays within
  // kLargestWord: with parts_ = 4, 2.3 becomes 9.2 and then 9.
  int divided(double units) const {
    return int(std::lround(std::clamp<double>(units * parts_, -kLargestWord, kLargestWord)));
  }
  Point divided(Point p) const { return {divided(p.x), divided(p.y)}; }
  Rect divided(const Rect& r) const {
    return {divided(r.left), divided(r.top), divided(r.right), divided(r.bottom)};
  }
  std::vector<Point> divided(std::span<const FinePoint> points) const {
    if (ReachOf(points, 0).empty()) return {};
    std::vector<Point> result;
    for (const FinePoint& p : points) result.push_back({divided(p.x), divided(p.y)});
    return result;
  }

  Pen penOf(double width, Rgb color) const {
    // A width of 0.1 with parts_ = 4 rounds to 0, which would mean the device's thinnest pen and
    // not a width that scales with the picture.
    return {int(PenStyle::Solid), std::max(1, divided(width)), color};
  }

  // Records a clip only where it cuts something off. False when nothing would be left.
  bool useClipFor(const Rect& reach) {
    const Rect wanted = clip() ? reach.intersected(divided(*clip())) : reach;
    if (wanted.empty()) return false;
    // The recorded clip may stay if it leaves the same part of this shape visible. With a clip of
    // 0 to 100 across, a shape from 10 to 50 needs none, one from 50 to 150 has it recorded, and a
    // later one from 20 to 30 keeps it.
    if ((recordedClip_ ? reach.intersected(*recordedClip_) : reach) == wanted) return true;
    endClip();
    if (wanted == reach) return true;
    const Rect area = divided(*clip());
    add(Record::SaveState, {});
    add(Record::IntersectClip, Fields().yx(Point{area.right, area.bottom}).yx(area.topLeft()));
    recordedClip_ = area;
    return true;
  }

  // A clip goes only with the whole state, so all else must then be said again.
  void endClip() {
    // The player goes back to the pen, font and modes it had at SaveState, so the memories are
    // emptied. The slots stay, since the table of objects is not part of the saved state.
    if (!std::exchange(recordedClip_, std::nullopt)) return;
    add(Record::RestoreState, Fields().word(-1));
    settings_.clear();
    for (Selected* selected : {&pen_, &brush_, &font_}) selected->fields.clear();
  }

  const RopCodes& codes() const { return *std::ranges::find(kRopCodes, rop(), &RopCodes::rop); }

  void set(Record record, const Fields& fields) {
    if (std::exchange(settings_[record], fields.bytes) != fields.bytes) add(record, fields);
  }

  void select(Selected& selected, Record creator, const Fields& fields) {
    if (selected.fields == fields.bytes) return;
    // A new object takes the first free place.
    const int slot = int(std::ranges::find(slotsInUse_, false) - slotsInUse_.begin());
    slotsInUse_.resize(std::max<size_t>(slotsInUse_.size(), slot + 1));
    slotsInUse_[slot] = true;
    add(creator, fields);
    add(Record::SelectObject, Fields().word(slot));
    // The old object goes after the new one is selected, since one in use must not be deleted.
    // With places 0 to 2 taken, a pen replacing the one in 0 goes to 3, and the next new object to
    // 0.
    if (selected.slot) {
      add(Record::DeleteObject, Fields().word(*selected.slot));
      slotsInUse_[*selected.slot] = false;
    }
    selected = {fields.bytes, slot};
  }

  void usePen(const Pen& pen) {
    set(Record::SetRop, Fields().word(codes().forShapes));
    select(pen_, Record::CreatePen,
           Fields().word(pen.style).xy({pen.width, 0}).doubleWord(pen.color));
  }

  void useBrush(const Brush& brush) {
    if (!brush.pattern)
      return select(brush_, Record::CreateBrush,
                    Fields().word(kSolidBrush).doubleWord(brush.color).word(0));
    Fields fields;
    fields.word(kDibBrush).word(0).raw(DibOfPattern(*brush.pattern, brush.color));
    select(brush_, Record::CreateDibBrush, fields);
  }

  void useFont(const Font& font, int angle) {
    const FontRequest& request = font.request();
    // Other programs know only one font of the symbol encoding.
    std::string face =
        font.charset() == Charset::Symbol ? kSymbolFace : request.face.substr(0, kFaceLength - 1);
    face.resize(kFaceLength);
    Fields fields;
    // A negative height asks for the height of the characters, a positive one for that of the
    // whole cell.
    fields.coordinate(-divided(request.pixelHeight)).word(0).word(angle).word(angle);
    fields.word(request.bold ? kBoldWeight : kRegularWeight);
    fields.byte(request.italic).byte(request.underline).byte(false).byte(int(font.charset()));
    select(font_, Record::CreateFont, fields.doubleWord(0).raw(face));
  }

  // The points alone do not tell how far a pen paints: a width of 5 is given 5 / 2 + 1 = 3 units
  // beyond them. Fewer than two points make nothing to draw.
  bool useClipFor(std::span<const Point> points, const Pen& pen) {
    if (points.size() < 2) return false;
    const auto [left, right] = std::ranges::minmax(points, {}, &Point::x);
    const auto [top, bottom] = std::ranges::minmax(points, {}, &Point::y);
    return useClipFor(
        Rect{left.x, top.y, right.x, bottom.y}.grown(pen.style == kNoPen ? 0 : pen.width / 2 + 1));
  }

  void addEllipse(const Rect& rect, Rgb color) {
    if (!useClipFor(rect)) return;
    usePen(kNoEdge);
    useBrush({color});
    // Without a pen, an ellipse comes out one unit smaller.
    add(Record::Ellipse, Fields().yx(Point{rect.right + 1, rect.bottom + 1}).yx(rect.topLeft()));
  }

  void addPolygon(std::span<const Point> corners, const Brush& brush, int fillMode,
                  const Pen& pen = kNoEdge) {
    if (!useClipFor(corners, pen)) return;
    usePen(pen);
    useBrush(brush);
    set(Record::SetFillMode, Fields().word(fillMode));
    addPoints(Record::Polygon, corners.first(std::min<size_t>(corners.size(), kLargestWord)));
  }

  void addPolyline(std::span<const Point> points, const Pen& pen) {
    if (!useClipFor(points, pen)) return;
    usePen(pen);
    while (points.size() > 1) {
      const size_t count = std::min<size_t>(points.size(), kLargestWord);
      addPoints(Record::Polyline, points.first(count));
      // The last point starts the next run, so the line has no gap: with a limit of 4, 7 points
      // would go as 1 to 4 and 4 to 7. The one point then left ends the loop.
      points = points.subspan(count - 1);
    }
  }

  void addPoints(Record record, std::span<const Point> points) {
    Fields fields;
    fields.word(int(points.size()));
    for (const Point& point : points) fields.xy(point);
    add(record, fields);
  }

  bool divideUnits_;
  int parts_ = 1;
  // The clip in force at the end of the records, in their units; it has a value just while a
  // SaveState is open.
  std::optional<Rect> recordedClip_;
  Fields records_;
  size_t longestRecord_ = kRecordHeadWords;
  std::map<Record, std::string> settings_;
  std::vector<bool> slotsInUse_;
  Selected pen_, brush_, font_;
};

MetafileRecorder::MetafileRecorder(bool divideUnits) : impl_(std::make_unique<Impl>(divideUnits)) {}
MetafileRecorder::~MetafileRecorder() = default;

Canvas& MetafileRecorder::canvas() { return *impl_; }

bool MetafileRecorder::comment(std::string_view payload) {
  // The length is a 16-bit field, so 65536 bytes are refused and nothing is recorded. An odd
  // payload within the limit is padded to whole words.
  if (payload.size() > std::numeric_limits<uint16_t>::max()) return false;
  impl_->add(Record::Escape,
             Fields().word(kCommentEscape).word(int(payload.size())).padded(payload));
  return true;
}

void MetafileRecorder::setMapping(const Rect& window, std::optional<Size> viewport) {
  impl_->setMapping(window, viewport);
}

Metafile MetafileRecorder::finish() { return Metafile(impl_->wholeFile()); }

}  // namespace platform
