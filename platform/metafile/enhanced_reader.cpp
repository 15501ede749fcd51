/*
 * Plays an enhanced metafile into a recorder, so that a plain metafile comes out. The bytes are
 * first split into records; the first must be a header, whose frame sets the size of the canvas.
 * Each record but a comment then goes to the player, which tries it as a change of state, an
 * object, a path step and a drawing, in that order. The player and its Easel share one state,
 * whose mapping must be current before a shape is mapped. Comments are gathered beside the picture
 * as views of the input, which must outlive them.
 */
#include <bit>
#include <cmath>
#include <utility>

#include "platform/desktop/application.h"
#include "platform/metafile/easel.h"
#include "platform/metafile/enhanced.h"
#include "platform/metafile/enhanced_format.h"

namespace platform {
namespace {

using namespace wmf;
using namespace emf;

constexpr uint32_t kStockObject = 0x80000000;
constexpr int kFarthest = 1 << 29;  // so that sums and differences stay numbers
constexpr int kIsotropic = 7;
constexpr int kGeometricPen = 0x10000;
constexpr int kReplaceClip = 5, kNarrowClip = 1;
constexpr int kTextOfGlyphs = 0x10, kTextWithoutBox = 0x100, kTextWithRises = 0x2000;
constexpr int kUpdatePosition = 1;
// The plain metafile's unit, unless its longer side would then have too many.
constexpr double kUnitsInHimetric = 0.5;
// Coordinates of a plain metafile are signed words, which end at 32767, so this leaves room for
// shapes that reach beyond the frame.
constexpr double kMostUnits = 16000;

int ReadCoordinate(Reader& in) { return std::clamp(in.signedDoubleWord(), -kFarthest, kFarthest); }
// The braces matter: they fix the order of reading from left to right, so x comes before y. As
// arguments of an ordinary call, the two reads could come in either order.
Point ReadPoint(Reader& in) { return {ReadCoordinate(in), ReadCoordinate(in)}; }
Size ReadSize(Reader& in) { return {ReadCoordinate(in), ReadCoordinate(in)}; }

Rect ReadRect(Reader& in) {
  return {ReadCoordinate(in), ReadCoordinate(in), ReadCoordinate(in), ReadCoordinate(in)};
}

// An infinity or a NaN counts as 0, or it would spread to the points that the transform is applied
// to.
Transform ReadTransform(Reader& in) {
  const auto real = [&] {
    const float value = std::bit_cast<float>(in.doubleWord());
    return std::isfinite(value) ? value : 0.;
  };
  return {{real(), real()}, {real(), real()}, {real(), real()}};
}

std::u16string ReadWide(std::string_view bytes) {
  std::u16string text;
  for (Reader in(bytes); in.left() >= kWord;) text += char16_t(in.word());
  return text;
}

LogicalFont ReadEnhancedFont(Reader& in) {
  LogicalFont font;
  font.height = in.signedDoubleWord();
  in.doubleWord();  // width
  font.angle = in.signedDoubleWord();
  in.doubleWord();  // orientation
  font.weight = in.signedDoubleWord();
  ReadFontStyle(in, font);
  for (const char16_t code : ReadWide(in.bytes(kFaceLength * kWord))) {
    if (code == 0) break;
    font.face += char(code);
  }
  return font;
}

// Numbers 0 to 4 are solid brushes, from white through the greys to black; 5 is the hollow brush
// and 6 to 8 are the pens, as the enumerators go on from the size of the table. Numbers 9 to 17
// give the default font, and higher ones an empty object.
Object StockObject(uint32_t number) {
  static constexpr int kGreys[] = {255, 192, 128, 64, 0};
  enum { HollowBrush = std::size(kGreys), WhitePen, BlackPen, NoPen, LastFont = 17 };
  if (number < HollowBrush)
    return BrushObject::of(kSolidBrush, MakeRgb(kGreys[number], kGreys[number], kGreys[number]));
  switch (number) {
    case HollowBrush: return BrushObject::of(kNoBrush, kWhite);
    case WhitePen: return PenObject{.color = kWhite};
    case BlackPen: return PenObject{};
    case NoPen: return PenObject{.style = kNoPen};
    default: return number <= LastFont ? Object(FontObject{}) : Object();
  }
}

struct Header {
  Rect frame;                   // in hundredths of a millimetre
  FinePoint pixelsInFrameUnit;  // of the device that it was made for
};

std::optional<Header> ReadHeader(Reader in) {
  const auto type = Type(in.doubleWord());
  in.bytes(kField + kRectBytes);  // length and bounds
  const Rect frame = ReadRect(in);
  const uint32_t signature = in.doubleWord();
  in.bytes(7 * kField);  // version, counts and description
  const Size pixels = ReadSize(in);
  const Size millimetres = ReadSize(in);
  if (!in.ok() || type != Type::Header || signature != kSignature || frame.empty() ||
      std::min({pixels.width, pixels.height, millimetres.width, millimetres.height}) <= 0)
    return std::nullopt;
  return Header{frame, FinePoint{double(pixels.width) / millimetres.width,
                                 double(pixels.height) / millimetres.height} *
                           (1. / kHundredthsInMillimetre)};
}

class EnhancedPlayer {
 public:
  EnhancedPlayer(Canvas& canvas, const Rect& area, const Header& header)
      : easel_(canvas, area), pixelsInHimetric_(header.pixelsInFrameUnit) {
    const Transform inPixels{{pixelsInHimetric_.x, 0}, {0, pixelsInHimetric_.y}};
    const Rect& frame = header.frame;
    // The frame is turned into device pixels first, because the mapping of the records ends in
    // those; the canvas begins at 0, 0 wherever the frame begins. A frame of 10000 units at 0.0378
    // pixels each is 378 pixels wide, so on a canvas of 5000 each pixel becomes about 13.2 units.
    deviceToCanvas_ = Transform::between(inPixels(Fine(frame.topLeft())),
                                         inPixels(Fine({frame.width(), frame.height()})), {},
                                         Fine({area.width(), area.height()}));
    // Extents of 1 give a scale of 1 to a file that picks a scaling mode but sets no extents.
    state_.windowExtent = state_.viewportExtent = {1, 1};
    mapWindow();
  }

  void play(Type type, std::string_view record) {
    record_ = record;
    Reader in(record.substr(kRecordHeadBytes));
    if (!changeState(type, in) && !handleObject(type, in) && !handlePath(type, in)) draw(type, in);
  }

 private:
  // What an offset and a length of the record name; empty when that is not in it.
  std::string_view part(size_t at, size_t length) const {
    // Subtracting after the first test avoids forming the sum of offset and length, which could
    // overflow.
    return at <= record_.size() && length <= record_.size() - at ? record_.substr(at, length) : "";
  }

  // The header and the pixels may lie apart in the record, so each has its own offset and length;
  // they are joined here because the easel takes a DIB in one piece.
  std::string readDib(Reader& in) const {
    const auto next = [&] {
      const size_t at = in.doubleWord();
      return part(at, in.doubleWord());
    };
    std::string dib(next());
    return dib += next();
  }

  // ---- State

  FinePoint pixelsInUnit() const {
    // From the second mode on: 0.1 mm, 0.01 mm, 0.01 inch, 0.001 inch, 1/1440 inch, with y upward.
    constexpr double kHimetricInUnit[] = {10, 1, 25.4, 2.54, 2540. / 1440};
    // The table begins at the mode after kMapText. For kMapText itself the difference is -1, which
    // is huge as a size_t, so one comparison rules out the modes on either side.
    if (const size_t fixed = size_t(state_.mapMode) - kMapText - 1;
        fixed < std::size(kHimetricInUnit))
      return FinePoint{pixelsInHimetric_.x, -pixelsInHimetric_.y} * kHimetricInUnit[fixed];
    if (state_.mapMode != kAnisotropic && state_.mapMode != kIsotropic) return {1, 1};
    const Transform fit =
        Transform::between({}, Fine(state_.windowExtent), {}, Fine(state_.viewportExtent));
    if (state_.mapMode == kAnisotropic) return {fit.across.x, fit.down.y};
    // Both axes get the smaller scale but keep their own signs: a window of 100 by 100 on a
    // viewport of 300 by -200 gives 3 and -2, and so 2 and -2.
    const double least = std::min(std::abs(fit.across.x), std::abs(fit.down.y));
    return {std::copysign(least, fit.across.x), std::copysign(least, fit.down.y)};
  }

  void mapWindow() {
    const Transform toDevice = Transform::between(Fine(state_.windowOrigin), {1, 1},
                                                  Fine(state_.viewportOrigin), pixelsInUnit());
    state_.toCanvas = state_.world.then(toDevice).then(deviceToCanvas_);
  }

  void modifyWorld(Reader& in) {
    enum { Reset = 1, Before, After, Replace };
    const Transform given = ReadTransform(in);
    // A point passes through the left transform first, so Before applies the given one ahead of
    // the old world and After behind it. The matrix precedes the mode in the record and is read
    // even for Reset, which has no use for it.
    switch (in.doubleWord()) {
      case Reset: state_.world = {}; break;
      case Before: state_.world = given.then(state_.world); break;
      case After: state_.world = state_.world.then(given); break;
      case Replace: state_.world = given; break;
    }
  }

  void clipTo(const Figure& figure, int mode) {
    if (mode == kReplaceClip) easel_.resetClip();
    if ((mode == kReplaceClip || mode == kNarrowClip) && !figure.empty()) easel_.clipTo(figure);
  }

  // Only the bounding box of the region is used, not its list of rectangles. It is in device
  // pixels, so it bypasses the world and window mapping.
  void clipToRegion(Reader& in) {
    const bool hasRegion = in.doubleWord() != 0;
    const int mode = in.signedDoubleWord();
    in.bytes(4 * kField);  // the region's counts
    const Figure corners{deviceToCanvas_(Fine(ReadPoint(in))),
                         deviceToCanvas_(Fine(ReadPoint(in)))};
    clipTo(hasRegion ? corners : Figure(), mode);
  }

  // The mapping is worked out again after each record that is known here, whether it concerns the
  // mapping or not, so a new case needs no step for it. IntersectClip maps its box with what the
  // records before it left.
  bool changeState(Type type, Reader& in) {
    switch (type) {
      case Type::SetMapMode: state_.mapMode = in.signedDoubleWord(); break;
      case Type::SetWindowOrigin: state_.windowOrigin = ReadPoint(in); break;
      case Type::SetWindowExtent: state_.windowExtent = ReadPoint(in); break;
      case Type::SetViewportOrigin: state_.viewportOrigin = ReadPoint(in); break;
      case Type::SetViewportExtent: state_.viewportExtent = ReadPoint(in); break;
      case Type::SetWorld: state_.world = ReadTransform(in); break;
      case Type::ModifyWorld: modifyWorld(in); break;
      case Type::SetFillMode: state_.fillMode = in.signedDoubleWord(); break;
      case Type::SetTextAlign: state_.textAlign = in.signedDoubleWord(); break;
      case Type::SetTextColor: state_.textColor = in.color(); break;
      case Type::SetRop: state_.rop = RopOf(&RopCodes::forShapes, in.signedDoubleWord()); break;
      case Type::IntersectClip: easel_.clipTo(easel_.rectangle(ReadRect(in))); break;
      case Type::ClipToRegion: clipToRegion(in); break;
      case Type::SaveState: easel_.save(); break;
      case Type::RestoreState: easel_.restore(in.signedDoubleWord()); break;
      default: return false;
    }
    mapWindow();
    return true;
  }

  // Takes the reader by value: a field is read before the type is known to be an object's, and the
  // later handlers must still begin at that field.
  bool handleObject(Type type, Reader in) {
    const uint32_t handle = in.doubleWord();
    switch (type) {
      case Type::CreatePen:
        objects_[handle] =
            PenObject{in.signedDoubleWord() & kPenStyleBits, ReadPoint(in).x, in.color()};
        break;
      case Type::CreateExtendedPen: {
        in.bytes(4 * kField);  // a pattern
        const int style = in.signedDoubleWord();
        const int width = ReadCoordinate(in);
        const bool isHollow = in.doubleWord() == kNoBrush;
        objects_[handle] = PenObject{isHollow ? kNoPen : style & kPenStyleBits,
                                     style & kGeometricPen ? width : 0, in.color()};
        break;
      }
      case Type::CreateBrush: {
        const int style = in.signedDoubleWord();
        objects_[handle] = BrushObject::of(style, in.color());
        break;
      }
      case Type::CreateDibBrush:
        in.doubleWord();  // use of colours
        objects_[handle] = BrushObject::ofTile(readDib(in));
        break;
      case Type::CreateFont: objects_[handle] = FontObject::of(ReadEnhancedFont(in)); break;
      case Type::SelectObject:
        // Without the high bit the handle is a key of the table. Looking up one that was never
        // made adds an empty object there, which is then selected.
        easel_.select(handle & kStockObject ? StockObject(handle & ~kStockObject)
                                            : objects_[handle]);
        break;
      case Type::DeleteObject: objects_.erase(handle); break;
      default: return false;
    }
    return true;
  }

  // ---- Paths: between their beginning and their end, shapes are collected and not drawn

  bool handlePath(Type type, Reader& in) {
    // MoveTo, CloseFigure and EndPath return early because the path must stay: an ended path waits
    // for the record that fills, strokes or clips with it. The remaining cases use the path up or
    // drop it, and go on to the clearing below.
    switch (type) {
      case Type::MoveTo:
        state_.position = ReadPoint(in);
        figureGoesOn_ = false;
        return true;
      case Type::CloseFigure:
        if (!path_.empty()) path_.back().push_back(path_.back().front());
        figureGoesOn_ = false;
        return true;
      case Type::EndPath: inPath_ = false; return true;
      case Type::BeginPath:
      case Type::AbortPath: break;
      case Type::FillPath: easel_.fill(path_); break;
      case Type::StrokeAndFillPath: easel_.fillAndStroke(path_); break;
      case Type::StrokePath:
        for (const Figure& figure : path_) easel_.stroke(figure);
        break;
      case Type::ClipToPath: {
        Figure all;
        for (const Figure& figure : path_) all.insert(all.end(), figure.begin(), figure.end());
        clipTo(all, in.signedDoubleWord());
        break;
      }
      default: return false;
    }
    path_.clear();
    inPath_ = type == Type::BeginPath;
    figureGoesOn_ = false;
    return true;
  }

  // A line from the position carries on the last figure if that is still open, and its first point
  // is skipped, being already the end of that figure. After MoveTo A, LineTo B makes the figure A,
  // B and LineTo C adds only C. A line that brings its own start is a figure by itself and leaves
  // none open.
  void addLine(const Figure& line, bool fromPosition) {
    if (!inPath_) return easel_.stroke(line);
    if (line.empty()) return;
    if (!fromPosition || !figureGoesOn_) path_.push_back({line.front()});
    path_.back().insert(path_.back().end(), line.begin() + 1, line.end());
    figureGoesOn_ = fromPosition;
  }

  // In a path, a shape becomes a line that returns to its first point, so that stroking the path
  // later draws the closing side as well.
  void addShapes(std::vector<Figure> figures) {
    if (!inPath_) return easel_.fillAndStroke(figures);
    for (Figure& figure : figures) {
      if (!figure.empty()) figure.push_back(figure.front());
      addLine(figure, false);
    }
  }

  // ---- Drawing

  void draw(Type type, Reader& in) {
    if (type >= Type::Curves && type <= Type::Polygons) return drawPoints(type, in, false);
    // This rests on the order of the enumerators: the short types run parallel to the long ones,
    // so ShortPolyline, 87 - 85 + 2, becomes 4, which is Polyline. Types 88 to 90 have no short
    // name but are turned in the same way.
    if (type >= Type::ShortCurves && type <= Type::ShortPolygons)
      return drawPoints(Type(int(type) - int(Type::ShortCurves) + int(Type::Curves)), in, true);
    if (type >= Type::Ellipse && type <= Type::Pie) return drawInBox(type, in);
    switch (type) {
      case Type::LineTo: {
        const Point from = std::exchange(state_.position, ReadPoint(in));
        return addLine(easel_.map({{from, state_.position}}), true);
      }
      case Type::SetPixel: {
        const Point place = ReadPoint(in);
        return easel_.drawPixel(place, in.color());
      }
      case Type::Text:
      case Type::WideText: return drawText(in, type == Type::WideText);
      case Type::CopyBlit:
      case Type::StretchBlit: return drawBlit(in, type == Type::StretchBlit);
      case Type::StretchDib: return drawDib(in);
      default: return;
    }
  }

  static std::vector<Point> readPoints(Reader& in, size_t count, bool isShort) {
    if (isShort) return in.points(count);
    std::vector<Point> points;
    for (Reader each(in.bytes(count * 2 * kField)); each.left() > 0;)
      points.push_back(ReadPoint(each));
    return points;
  }

  void drawPoints(Type type, Reader& in, bool isShort) {
    in.bytes(kRectBytes);
    const size_t count = in.doubleWord();
    if (type == Type::Polygons || type == Type::Polylines) {
      in.doubleWord();  // all points together
      std::vector<Figure> figures;
      // The lengths of the figures come first, then the points of all in one row. The lengths have
      // a reader of their own, while the other moves on from one figure's points to the next's.
      for (Reader counts(in.bytes(count * kField)); counts.left() > 0;)
        figures.push_back(easel_.map(readPoints(in, counts.doubleWord(), isShort)));
      if (type == Type::Polygons) return addShapes(std::move(figures));
      for (const Figure& figure : figures) addLine(figure, false);
      return;
    }
    std::vector<Point> points = readPoints(in, count, isShort);
    if (points.empty()) return;
    const bool fromPosition = type == Type::CurvesTo || type == Type::PolylineTo;
    // The old position becomes the first point, and the last point becomes the new position. From
    // here on both kinds have the same form: three points of CurvesTo make four with the start,
    // which is one segment.
    if (fromPosition) points.insert(points.begin(), std::exchange(state_.position, points.back()));
    const Figure given = easel_.map(points);
    if (type == Type::Polygon) return addShapes({given});
    if (type != Type::Curves && type != Type::CurvesTo) return addLine(given, fromPosition);
    Figure curve{given.front()};
    // Each segment takes three points after the start, so seven points give two, beginning at 1
    // and 4. Points at the end that do not fill a segment are left out.
    for (size_t i = 1; i + 2 < given.size(); i += 3)
      AppendCurve(curve, given[i], given[i + 1], given[i + 2]);
    addLine(curve, fromPosition);
  }

  void drawInBox(Type type, Reader& in) {
    const Rect box = ReadRect(in);
    // Ellipses and rectangles have no fields after the box, and what these reads yield is not used
    // for them. For a rounded rectangle, the first pair is the sides of the corners' oval.
    const Point start = ReadPoint(in), end = ReadPoint(in);
    switch (type) {
      case Type::Ellipse: return addShapes({easel_.ellipse(box)});
      case Type::Rectangle: return addShapes({easel_.rectangle(box)});
      case Type::RoundRectangle: return addShapes({easel_.roundRectangle(box, start)});
      case Type::Arc: return addLine(easel_.arc(box, start, end, ArcKind::Open), false);
      case Type::Chord: return addShapes({easel_.arc(box, start, end, ArcKind::Chord)});
      default: return addShapes({easel_.arc(box, start, end, ArcKind::Pie)});
    }
  }

  void drawText(Reader& in, bool isWide) {
    in.bytes(kRectBytes + 3 * kField);  // bounds, mode and scales
    const Point given = ReadPoint(in);
    const size_t length = in.doubleWord(), textAt = in.doubleWord();
    const int options = in.signedDoubleWord();
    const Rect box = options & kTextWithoutBox ? Rect{} : ReadRect(in);
    const size_t advancesAt = in.doubleWord();
    if (!in.ok() || options & kTextOfGlyphs) return;

    const std::u16string text =
        isWide ? ReadWide(part(textAt, length * kWord)) : Widened(part(textAt, length), false);
    // With rises, each advance is followed by a rise; steps of eight bytes pick the first and skip
    // the second. An offset of 0 means that there are no advances.
    const size_t step = options & kTextWithRises ? 2 * kField : kField;
    std::vector<int> advances;
    for (Reader each(part(advancesAt, advancesAt ? length * step : 0)); each.left() > 0;)
      advances.push_back(Reader(each.bytes(step)).signedDoubleWord());

    const bool atPosition = state_.textAlign & kUpdatePosition;
    const Rect clip = state_.clip;
    if (options & kTextClipped && box != Rect{}) easel_.clipTo(easel_.rectangle(box));
    easel_.drawText(text, atPosition ? state_.position : given, advances);
    state_.clip = clip;
    // The sum is formed in 64 bits, since an advance can be near 2^31 and is not limited when
    // read, and is then brought back to the range of a coordinate. Without advances the position
    // stays.
    for (const int64_t advance : atPosition ? advances : std::vector<int>())
      state_.position.x =
          int(std::clamp<int64_t>(state_.position.x + advance, -kFarthest, kFarthest));
  }

  void drawBlit(Reader& in, bool isStretched) {
    constexpr size_t kTransformBytes = 6 * kField;
    in.bytes(kRectBytes);
    const Point corner = ReadPoint(in);
    const Rect to = Rect::at(corner, ReadSize(in));
    const uint32_t ropCode = in.doubleWord();
    const Point from = ReadPoint(in);
    in.bytes(kTransformBytes + 2 * kField);  // of the source, with its background and colours
    const std::string dib = readDib(in);
    const Size size = isStretched ? ReadSize(in) : to.size();
    if (in.ok()) easel_.drawImage(to, dib, Rect::at(from, size), ropCode);
  }

  void drawDib(Reader& in) {
    in.bytes(kRectBytes);
    const Point corner = ReadPoint(in), fromCorner = ReadPoint(in);
    const Rect from = Rect::at(fromCorner, ReadSize(in));
    const std::string dib = readDib(in);
    in.doubleWord();  // use of colours
    const uint32_t ropCode = in.doubleWord();
    const Rect to = Rect::at(corner, ReadSize(in));
    // The source rectangle of this record counts from the bottom of the image and the easel counts
    // from the top, hence the turn.
    if (in.ok()) easel_.drawImage(to, dib, OtherWayUp(from, dib), ropCode);
  }

  Easel easel_;
  // Names the easel's own state, so it must be declared after the easel, and what a restore brings
  // back is seen here at once.
  Easel::State& state_ = easel_.state;
  FinePoint pixelsInHimetric_;
  Transform deviceToCanvas_;
  std::string_view record_;
  std::map<uint32_t, Object> objects_;
  std::vector<Figure> path_;  // no figure of it is empty
  bool inPath_ = false;
  bool figureGoesOn_ = false;
};

// Whole records; none unless they lead to the end.
std::vector<std::pair<Type, std::string_view>> SplitRecords(std::string_view bytes) {
  std::vector<std::pair<Type, std::string_view>> records;
  for (;;) {
    Reader in(bytes);
    const auto type = Type(in.doubleWord());
    const size_t length = in.doubleWord();
    // A length of at least eight bytes makes each round advance and leaves a head for the callers
    // to cut off. When the bytes run out before the end record, any length fails one of the two
    // tests, and the whole file is refused.
    if (length < kRecordHeadBytes || length > bytes.size()) return {};
    if (type == Type::End) return records;
    records.emplace_back(type, bytes.substr(0, length));
    bytes.remove_prefix(length);
  }
}

}  // namespace

std::optional<EnhancedContents> ReadEnhancedMetafile(std::string_view bytes) {
  const auto records = SplitRecords(bytes);
  const std::optional<Header> header =
      records.empty() ? std::nullopt : ReadHeader(Reader(records.front().second));
  if (!header) return std::nullopt;
  const Size extent = header->frame.size();
  // A frame 20000 units wide gets 10000 at 0.5. One 50000 wide would get 25000, so its scale drops
  // to 16000 / 50000 = 0.32.
  const double scale =
      std::min(kUnitsInHimetric, kMostUnits / std::max(extent.width, extent.height));
  const Rect area{0, 0, int(std::ceil(extent.width * scale)),
                  int(std::ceil(extent.height * scale))};

  MetafileRecorder recorder;
  recorder.setMapping(area, std::nullopt);
  std::vector<std::string_view> comments;
  EnhancedPlayer player(recorder.canvas(), area, *header);
  for (const auto& [type, record] : records) {
    Reader in(record.substr(kRecordHeadBytes));
    if (type == Type::Comment)
      comments.push_back(in.bytes(in.doubleWord()));
    else
      player.play(type, record);
  }
  // The extent stays in hundredths of a millimetre, while the metafile's coordinates are in the
  // units of the area.
  return EnhancedContents{{recorder.finish(), extent}, std::move(comments)};
}

}  // namespace platform
