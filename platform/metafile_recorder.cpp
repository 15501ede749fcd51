/*
 * Records drawing calls as the bytes of a Windows metafile, for a player to repeat later. Each
 * call first selects a pen, brush or font and the settings it needs, then appends one record to a
 * growing byte string; settings and objects equal to those in force are not written again. Curves
 * are turned into straight pieces and fractional points into whole ones on the way. The header
 * needs the total length, the longest record and the number of object places, so it is put in
 * front only when the file is asked for.
 */
#include <QImage>
#include <cmath>
#include <limits>
#include <map>
#include <utility>

#include "platform/bitmap.h"
#include "platform/canvas.h"
#include "platform/font_impl.h"
#include "platform/metafile.h"
#include "platform/metafile_format.h"

namespace platform {
namespace {

using namespace wmf;

constexpr int kLargestWord = std::numeric_limits<int16_t>::max();
constexpr int kBgrBits = 24;

// Builds little-endian bytes.
struct Fields {
  // Only the low eight bits survive the cast, so word() can pass a whole int twice. A negative
  // value comes out in two's complement: -2 gives FE FF.
  Fields& byte(int value) {
    bytes += char(value);
    return *this;
  }
  Fields& word(int value) { return byte(value).byte(value >> 8); }
  Fields& doubleWord(uint32_t value) { return word(int(value & 0xFFFF)).word(int(value >> 16)); }
  // What lies too far out stays far out, instead of wrapping around into the picture.
  Fields& coordinate(int value) { return word(std::clamp(value, -kLargestWord, kLargestWord)); }
  Fields& xy(Point p) { return coordinate(p.x).coordinate(p.y); }
  Fields& yx(Point p) { return coordinate(p.y).coordinate(p.x); }
  // Height goes first here as well, since most of the format's records store their arguments back
  // to front.
  Fields& yx(Size size) { return yx(Point{size.width, size.height}); }
  Fields& raw(std::string_view more) {
    bytes += more;
    return *this;
  }
  // Records are counted in words, so an odd number of bytes gets a zero behind it.
  Fields& padded(std::string_view more) {
    return more.size() % kWord ? raw(more).byte(0) : raw(more);
  }
  // The fields after the bit count stay zero, because resize() fills up to the full header length.
  // The height is written positive, which in a DIB means that the bottom row comes first.
  Fields& dibHeader(Size size, int bitsPerPixel) {
    const size_t end = bytes.size() + kDibHeaderBytes;
    doubleWord(kDibHeaderBytes).doubleWord(size.width).doubleWord(size.height);
    word(1).word(bitsPerPixel);  // one plane; no compression
    bytes.resize(end);
    return *this;
  }
  // A palette entry has four bytes. The word for red supplies the fourth, a zero.
  Fields& dibColor(Rgb color) {
    return byte(BlueOf(color)).byte(GreenOf(color)).word(RedOf(color));
  }

  std::string bytes;
};

// Appends the ends of straight pieces that stay within one unit of the curve.
void Flatten(QPointF start, QPointF lead, QPointF trail, QPointF end, std::vector<Point>& out) {
  // The cross product divided by the chord's length is the distance of a control point from the
  // chord, so comparing the squares avoids a root. With a chord of 10 and a control point 0.9
  // away, 81 < 100 ends the recursion.
  const QPointF chord = end - start;
  const double length2 = QPointF::dotProduct(chord, chord);
  const auto isNear = [&](QPointF control) {
    const double cross = chord.x() * (control - start).y() - chord.y() * (control - start).x();
    return cross * cross < length2;
  };
  if (length2 == 0 || (isNear(lead) && isNear(trail)))
    return out.push_back({int(std::lround(end.x())), int(std::lround(end.y()))});

  // Halves the curve at its middle. The first half ends where the second starts, and a call
  // appends only its end, so no joint appears twice and the caller has to supply the very first
  // point.
  const QPointF middle = (start + 3 * lead + 3 * trail + end) / 8;
  Flatten(start, (start + lead) / 2, (start + 2 * lead + trail) / 4, middle, out);
  Flatten(middle, (lead + 2 * trail + end) / 4, (trail + end) / 2, end, out);
}

// Takes a start point followed by three points for each curve, neighbours sharing an end: 7 points
// make 2 curves. Points left over at the end are ignored. Dividing by the unit before flattening
// keeps the fractions until the final rounding.
std::vector<Point> Flattened(std::span<const Point> path, int unit = 1) {
  if (path.empty()) return {};
  const auto at = [&](size_t i) { return QPointF(path[i].x, path[i].y) / unit; };
  std::vector<Point> points{{int(std::lround(at(0).x())), int(std::lround(at(0).y()))}};
  for (size_t i = 0; i + 3 < path.size(); i += 3)
    Flatten(at(i), at(i + 1), at(i + 2), at(i + 3), points);
  return points;
}

std::vector<Point> Rounded(std::span<const FinePoint> points) {
  if (ReachOf(points, 0).empty()) return {};
  std::vector<Point> result;
  // Rounds down on both sides of zero: -0.5 becomes -1, where a plain cast would give 0 and make
  // that pixel twice as wide.
  for (const FinePoint& p : points) result.push_back({int(std::floor(p.x)), int(std::floor(p.y))});
  return result;
}

// A thin stroke stays visible: 0.4 would round to 0 and becomes 1.
int PenWidth(const Stroke& stroke) { return std::max(1, int(std::lround(stroke.width))); }

}  // namespace

class MetafileRecorder::Impl : public Canvas {
 public:
  explicit Impl(bool edgeOutlines) : edgeOutlines_(edgeOutlines) {}

  // The length covers the record's own head and is counted in words, so the fields must have an
  // even number of bytes. Writing past this method would leave longestRecord_ wrong.
  void add(Record record, const Fields& fields) {
    const size_t words = kRecordHeadWords + fields.bytes.size() / kWord;
    records_.doubleWord(words).word(int(record)).raw(fields.bytes);
    longestRecord_ = std::max(longestRecord_, words);
  }

  // Changes nothing in the recorder, so recording can go on afterwards. The total counts the
  // header, the records and the closing record, which is added here and never stored. The object
  // count is the largest number of places ever needed, as slotsInUse_ does not shrink.
  std::string wholeFile() const {
    Fields file;
    file.word(kInMemory).word(kHeaderWords).word(kVersion);
    file.doubleWord(kHeaderWords + records_.bytes.size() / kWord + kRecordHeadWords);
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
    usePen(kNoPen);
    useBrush(brush);
    addPolygon(corners, kEvenOdd);
  }

  void fillEllipse(const Rect& rect, Rgb color) override {
    usePen(kNoPen);
    useBrush({color});
    // Without a pen, an ellipse comes out one unit smaller.
    add(Record::Ellipse, Fields().yx(Point{rect.right + 1, rect.bottom + 1}).yx(rect.topLeft()));
  }

  void polyline(std::span<const Point> points, Rgb color, PenStyle style) override {
    usePen(int(style), color);
    addPolyline(points);
  }

  void fillBezier(std::span<const Point> path, Rgb color) override {
    fillPolygon(Flattened(path), {color});
  }

  void strokeBezier(std::span<const Point> path, Rgb color) override {
    polyline(Flattened(path), color, PenStyle::Solid);
  }

  // Nonzero winding lets overlapping parts of an outline stay filled, where even-odd would punch
  // holes. A pen in the same colour also covers the edge.
  void fillOutline(std::span<const Point> path, Rgb color) override {
    usePen(edgeOutlines_ ? int(PenStyle::Solid) : kNoPen, color);
    useBrush({color});
    addPolygon(Flattened(path, kOutlineUnit), kWinding);
  }

  // The format's own dashes exist for the thinnest pen only, so each dash is a line.
  void strokeSmooth(std::span<const FinePoint> points, const Stroke& stroke) override {
    if (ReachOf(points, stroke.width).empty()) return;
    ForEachDash(points, stroke, [&](std::span<const FinePoint> dash) {
      const std::vector<Point> line = Rounded(dash);
      const int width = PenWidth(stroke);
      // A dash whose points all round to the same place has no length to draw, so it becomes a
      // dot. Width 5 at (10, 10) gives a square from (8, 8) with sides of 5 around the ellipse.
      if (std::ranges::count(line, line.front()) == std::ssize(line))
        return fillEllipse(Rect::at(line.front() - Point{width / 2, width / 2}, {width, width}),
                           stroke.color);
      // Stands inside the loop because a dot before it has selected the null pen. For a run of
      // lines select() drops the repeats.
      usePen(int(PenStyle::Solid), stroke.color, width);
      addPolyline(line);
    });
  }

  void fillSmooth(std::span<const FinePoint> corners, Rgb color) override {
    usePen(edgeOutlines_ ? int(PenStyle::Solid) : kNoPen, color);
    useBrush({color});
    addPolygon(Rounded(corners), kWinding);
  }

  void fillCell(const CellCorners& corners, Rgb fill, const Stroke& mesh) override {
    // A cell without a mesh still gets a one-unit pen, in its own fill colour, so its edge is
    // painted too.
    usePen(int(PenStyle::Solid), mesh.width > 0 ? mesh.color : fill, PenWidth(mesh));
    useBrush({fill});
    addPolygon(Rounded(corners), kEvenOdd);
  }

  void text(const Font& font, std::string_view text, Point start, Rgb color, int angle) override {
    // The count is a signed word in the file, so longer text is cut at 32767 bytes.
    text = text.substr(0, kLargestWord);
    useFont(font, angle);
    set(Record::SetBackgroundMode, Fields().word(kTransparent));
    set(Record::SetTextAlign, Fields().word(kAlignBaseline));
    set(Record::SetTextColor, Fields().doubleWord(color));

    Fields fields;
    // The count is the length without padding. The rectangle may follow only if the flag announces
    // it, or a player would read it as text.
    fields.yx(start).word(int(text.size())).word(clip() ? kTextClipped : 0);
    if (clip()) fields.xy(clip()->topLeft()).xy({clip()->right, clip()->bottom});
    fields.padded(text);
    // With the advances, the layout survives where another face has to stand in.
    double x = 0;
    for (const uint8_t character : text) {
      // Rounds the running position rather than each advance, so errors do not add up. Three
      // advances of 5.4 end at 5, 11 and 16 and are written as 5, 6, 5; rounded one by one they
      // would lose a unit.
      const double before = std::exchange(x, x + font.impl().advance(character));
      fields.coordinate(int(std::lround(x) - std::lround(before)));
    }
    add(Record::ExtTextOut, fields);
  }

  void stretch(const Rect& to, const Bitmap& source, const Rect& from, bool) override {
    // The rectangle is in the bitmap's units, while the image holds ratio pixels for each of them,
    // so everything is scaled before copying.
    const int ratio = source.ratio();
    const QImage image =
        source.image()
            .copy(from.left * ratio, from.top * ratio, from.width() * ratio, from.height() * ratio)
            .convertToFormat(QImage::Format_BGR888);
    // The rectangle needs its own test, since QImage::copy() takes a null one to mean the whole
    // image.
    if (from.empty() || image.isNull()) return;
    const Size size{image.width(), image.height()};

    Fields fields;
    fields.doubleWord(codes().forImages).word(0).yx(size).yx(Point{});
    fields.yx(to.size()).yx(to.topLeft()).dibHeader(size, kBgrBits);
    // DIB rows run from the bottom up, each filled to a multiple of four bytes: 3 pixels take 9
    // bytes and are padded to 12.
    for (int y = size.height - 1; y >= 0; --y) {
      std::string row(reinterpret_cast<const char*>(image.scanLine(y)), size.width * kBgrBits / 8);
      row.resize(DibRowBytes(size.width, kBgrBits));
      fields.raw(row);
    }
    add(Record::StretchDib, fields);
  }

 private:
  // The pen, brush or font that is selected, and its place in the player's table of objects.
  struct Selected {
    std::string fields;
    std::optional<int> slot;
  };

  // Each mode that rop() can return needs a row in the table, as the result of the search is used
  // unchecked.
  const RopCodes& codes() const { return *std::ranges::find(kRopCodes, rop(), &RopCodes::rop); }

  // Remembers the last fields for each kind of record and writes only a change. The first use is
  // always written, because the remembered string starts out empty.
  void set(Record record, const Fields& fields) {
    if (std::exchange(settings_[record], fields.bytes) != fields.bytes) add(record, fields);
  }

  // The player hands out places by the same rule, so objects must be created and deleted nowhere
  // else. The new object is selected before the old one is deleted, since a selected one must not
  // go. With pen, brush and font in 0, 1 and 2, a new pen takes 3 and frees 0, and the next new
  // brush takes 0. Four places are thus enough.
  void select(Selected& selected, Record creator, const Fields& fields) {
    if (selected.fields == fields.bytes) return;
    // A new object takes the first free place.
    const int slot = int(std::ranges::find(slotsInUse_, false) - slotsInUse_.begin());
    slotsInUse_.resize(std::max<size_t>(slotsInUse_.size(), slot + 1));
    slotsInUse_[slot] = true;
    add(creator, fields);
    add(Record::SelectObject, Fields().word(slot));
    if (selected.slot) {
      add(Record::DeleteObject, Fields().word(*selected.slot));
      slotsInUse_[*selected.slot] = false;
    }
    selected = {fields.bytes, slot};
  }

  // Shapes pass through here before they are drawn, so this is also where their raster operation
  // is set. Images carry theirs in their own record.
  void usePen(int style, Rgb color = kBlack, int width = 1) {
    set(Record::SetRop, Fields().word(codes().forShapes));
    select(pen_, Record::CreatePen, Fields().word(style).xy({width, 0}).doubleWord(color));
  }

  void useBrush(const Brush& brush) {
    if (!brush.pattern)
      return select(brush_, Record::CreateBrush,
                    Fields().word(kSolidBrush).doubleWord(brush.color).word(0));
    // The pattern becomes a square DIB of one bit a pixel, where 0 is white and 1 the brush
    // colour. One double word a row fits sides up to 32, and its low byte holds the leftmost
    // pixels.
    const int side = int(brush.pattern->size());
    Fields fields;
    fields.word(kDibBrush)
        .word(0)
        .dibHeader({side, side}, 1)
        .dibColor(kWhite)
        .dibColor(brush.color);
    for (int y = side - 1; y >= 0; --y) fields.doubleWord((*brush.pattern)[y]);
    select(brush_, Record::CreateDibBrush, fields);
  }

  void useFont(const Font& font, int angle) {
    const FontRequest& request = font.request();
    // Leaves room for a closing zero: longer names are cut, shorter ones filled with zeros to the
    // fixed length.
    std::string face = request.face.substr(0, kFaceBytes - 1);
    face.resize(kFaceBytes);
    Fields fields;
    // A negative height asks for the height of the characters rather than of the line cell. The
    // angle is given twice, for the line of text and for the single characters.
    fields.coordinate(-request.pixelHeight).word(0).word(angle).word(angle);
    fields.word(request.bold ? kBoldWeight : kRegularWeight);
    fields.byte(request.italic).byte(request.underline).byte(false).byte(int(font.charset()));
    select(font_, Record::CreateFont, fields.doubleWord(0).raw(face));
  }

  void addPolygon(std::span<const Point> corners, int fillMode) {
    set(Record::SetFillMode, Fields().word(fillMode));
    addPoints(Record::Polygon, corners.first(std::min<size_t>(corners.size(), kLargestWord)));
  }

  // Splits long lines into records that share a point, so no gap shows. 40000 points give one
  // record of 32767 and one of 7234. The last step leaves a single point, which ends the loop.
  void addPolyline(std::span<const Point> points) {
    while (points.size() > 1) {
      const size_t count = std::min<size_t>(points.size(), kLargestWord);
      addPoints(Record::Polyline, points.first(count));
      points = points.subspan(count - 1);
    }
  }

  void addPoints(Record record, std::span<const Point> points) {
    if (points.size() < 2) return;
    Fields fields;
    fields.word(int(points.size()));
    for (const Point& point : points) fields.xy(point);
    add(record, fields);
  }

  bool edgeOutlines_;
  Fields records_;
  // Starts at the length of the closing record, which does not pass through add(), so even an
  // empty picture states a correct maximum.
  size_t longestRecord_ = kRecordHeadWords;
  std::map<Record, std::string> settings_;
  std::vector<bool> slotsInUse_;
  Selected pen_, brush_, font_;
};

MetafileRecorder::MetafileRecorder(bool edgeOutlines)
    : impl_(std::make_unique<Impl>(edgeOutlines)) {}
MetafileRecorder::~MetafileRecorder() = default;

Canvas& MetafileRecorder::canvas() { return *impl_; }

// The length is stored as an unsigned word, without the padding. A longer payload writes nothing
// and returns false.
bool MetafileRecorder::comment(std::string_view payload) {
  if (payload.size() > std::numeric_limits<uint16_t>::max()) return false;
  impl_->add(Record::Escape,
             Fields().word(kCommentEscape).word(int(payload.size())).padded(payload));
  return true;
}

// Affects only what is recorded after it. The mode has to come first, because a player ignores
// extents in its default mode. These records bypass set(), so each call writes them anew.
void MetafileRecorder::setMapping(const Rect& window, std::optional<Size> viewport) {
  impl_->add(Record::SetMapMode, Fields().word(kAnisotropic));
  if (viewport) impl_->add(Record::SetViewportExtent, Fields().yx(*viewport));
  if (window.topLeft() != Point{})
    impl_->add(Record::SetWindowOrigin, Fields().yx(window.topLeft()));
  impl_->add(Record::SetWindowExtent, Fields().yx(window.size()));
}

Metafile MetafileRecorder::finish() const { return Metafile(impl_->wholeFile()); }

}  // namespace platform
