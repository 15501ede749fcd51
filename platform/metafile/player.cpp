/*
 * Plays a metafile onto a canvas, record by record. PlayMetafile first decides whether the canvas
 * can take the picture directly or needs it as a bitmap, and then feeds each record to a Player.
 * The Player keeps the mapping, position, colours and object table that earlier records set up,
 * and the easel draws with them, so records must arrive in file order. Drawing shares one state
 * with the easel, through a reference.
 */
#include "platform/metafile/player.h"

#include <set>
#include <utility>

#include "platform/drawing/bitmap.h"
#include "platform/drawing/painter_canvas.h"
#include "platform/metafile/dib.h"
#include "platform/metafile/easel.h"

namespace platform {
namespace {

using namespace wmf;

// Records name an object by a 16-bit slot, so more objects than this could not be selected.
constexpr size_t kMostObjects = 1 << 16;

// The reference to the state is bound to the easel, so the easel must stay declared before it. The
// constructor maps the window at once, because a picture may draw before it sets one.
class Player {
 public:
  Player(Canvas& canvas, const Rect& area) : easel_(canvas, area), area_(area) { mapWindow(); }

  // Each step answers whether the record was its own, and only what neither claims reaches draw(),
  // which passes over unknown kinds.
  void play(Record record, Reader& in) {
    if (!changeState(record, in) && !handleObject(record, in)) draw(record, in);
  }

 private:
  // Until the window has an extent, one unit is one pixel.
  void mapWindow() {
    state_.toCanvas =
        Transform::between(Fine(state_.windowOrigin), Fine(state_.windowExtent),
                           Fine(area_.topLeft()), Fine({area_.width(), area_.height()}));
  }

  bool changeState(Record record, Reader& in) {
    switch (record) {
      case Record::SetWindowOrigin: state_.windowOrigin = in.yx(); break;
      case Record::SetWindowExtent: state_.windowExtent = in.yx(); break;
      case Record::SetFillMode: state_.fillMode = in.word(); break;
      case Record::SetTextAlign: state_.textAlign = in.word(); break;
      case Record::SetTextColor: state_.textColor = in.color(); break;
      case Record::MoveTo: state_.position = in.yx(); break;
      case Record::SetRop: state_.rop = RopOf(&RopCodes::forShapes, int(in.word())); break;
      case Record::IntersectClip: easel_.clipTo(easel_.rectangle(in.backwardRect())); break;
      case Record::SaveState: easel_.save(); break;
      case Record::RestoreState: easel_.restore(in.signedWord()); break;
      default: return false;
    }
    // Done after every state record rather than just the two for the window, since restoring a
    // state can bring back another window too.
    mapWindow();
    return true;
  }

  bool handleObject(Record record, Reader& in) {
    switch (record) {
      case Record::CreatePen:
        // Braces evaluate from left to right, which matches the record: style, width as a point of
        // which only x is used, then colour.
        create(PenObject{in.word() & kPenStyleBits, in.xy().x, in.color()});
        break;
      case Record::CreateBrush: {
        // Read in a statement of its own, because the order in which function arguments are
        // evaluated is not fixed and the style comes before the colour.
        const int style = in.word();
        create(BrushObject::of(style, in.color()));
        break;
      }
      case Record::CreateDibBrush:
        in.doubleWord();  // style and use of colours
        create(BrushObject::ofTile(in.rest()));
        break;
      case Record::CreateFont: create(FontObject::of(ReadFont(in))); break;
      // These are not drawn with, but they take a place.
      case Record::CreateBitmapBrush:
      case Record::CreatePalette:
      case Record::CreateRegion: create(std::monostate{}); break;
      case Record::SelectObject:
        if (const size_t slot = in.word(); slot < objects_.size()) easel_.select(objects_[slot]);
        break;
      case Record::DeleteObject:
        // The slot is only marked as free and keeps its object until create() reuses it. Deleting
        // it twice has no further effect, as the slots form a set.
        if (const size_t slot = in.word(); slot < objects_.size()) freeSlots_.insert(slot);
        break;
      default: return false;
    }
    return true;
  }

  // Slots must come out as they did when the picture was recorded, so the lowest free one is taken
  // first. With 0, 1 and 2 in use, deleting 1 and then 0 makes the next object 0 and the one after
  // it 1. When the table is full, the object is dropped.
  void create(const auto& object) {
    if (!freeSlots_.empty())
      objects_[freeSlots_.extract(freeSlots_.begin()).value()] = object;
    else if (objects_.size() < kMostObjects)
      objects_.emplace_back(object);
  }

  void draw(Record record, Reader& in) {
    switch (record) {
      case Record::Polygon: return easel_.fillAndStroke({easel_.map(in.points(in.word()))});
      case Record::PolyPolygon: {
        // The counts of all figures come first and then their points in one run. Counts of 3 and 4
        // are thus followed by 7 points, which the loop divides up.
        Reader counts(in.bytes(in.word() * kWord));
        std::vector<Figure> figures;
        while (counts.left() > 0) figures.push_back(easel_.map(in.points(counts.word())));
        return easel_.fillAndStroke(figures);
      }
      case Record::Polyline: return easel_.stroke(easel_.map(in.points(in.word())));
      case Record::LineTo: {
        // The end of the line becomes the position where the next LineTo starts.
        const Point from = std::exchange(state_.position, in.yx());
        if (in.ok()) easel_.stroke(easel_.map({{from, state_.position}}));
        return;
      }
      case Record::Rectangle:
      case Record::RoundRectangle:
      case Record::Ellipse:
      case Record::Arc:
      case Record::Chord:
      case Record::Pie: return drawInBox(record, in);
      case Record::SetPixel: {
        const Rgb color = in.color();
        const Point place = in.yx();
        if (in.ok()) easel_.drawPixel(place, color);
        return;
      }
      case Record::TextOut:
      case Record::ExtTextOut: return drawText(ReadText(record, in));
      case Record::PatternBlit:
      case Record::CopyBlit:
      case Record::StretchBlit:
      case Record::StretchDib: {
        const auto [ropCode, from, to, dib] = ReadImage(record, in);
        if (in.ok()) easel_.drawImage(to, dib, from, ropCode);
        return;
      }
      default: return;
    }
  }

  void drawInBox(Record record, Reader& in) {
    const bool isArc = record == Record::Arc || record == Record::Chord || record == Record::Pie;
    // For a rounded rectangle this pair is the size of the corners; for arcs it is the end point,
    // stored ahead of the start. The box comes last in both.
    const Point end = isArc || record == Record::RoundRectangle ? in.yx() : Point{};
    const Point start = isArc ? in.yx() : Point{};
    Rect box = in.backwardRect();
    // The right and bottom edges of a box are not part of the shape, so a box from 0 to 100 is
    // drawn from 0 to 99.
    --box.right;
    --box.bottom;
    if (!in.ok()) return;
    if (record == Record::Ellipse) return easel_.drawEllipse(box);
    if (record == Record::Arc) return easel_.stroke(easel_.arc(box, start, end, ArcKind::Open));
    if (record == Record::Rectangle) return easel_.fillAndStroke({easel_.rectangle(box)});
    if (!isArc) return easel_.fillAndStroke({easel_.roundRectangle(box, end)});
    easel_.fillAndStroke(
        {easel_.arc(box, start, end, record == Record::Pie ? ArcKind::Pie : ArcKind::Chord)});
  }

  void drawText(const TextRecord& text) {
    // A clip in the text record holds for that text alone, so the earlier one is put back
    // afterwards.
    const Rect clip = state_.clip;
    if (text.options & kTextClipped) easel_.clipTo(easel_.rectangle(text.box));
    // Whether bytes are symbols depends on the font selected now: its face must belong to a family
    // with the symbol charset.
    const bool isSymbol = std::ranges::any_of(Families(), [&](const Family& family) {
      return family.charset == Charset::Symbol && family.face == state_.font.request.face;
    });
    easel_.drawText(Widened(text.text, isSymbol), text.place, text.advances);
    state_.clip = clip;
  }

  Easel easel_;
  Easel::State& state_ = easel_.state;
  Rect area_;
  std::vector<Object> objects_;
  std::set<size_t> freeSlots_;
};

// Looks ahead without drawing. Codes that are not in the table count as Copy, just as they do for
// RopOf elsewhere.
bool UsesRops(std::string_view metafile) {
  bool uses = false;
  ForEachRecord(metafile, [&](Record record, Reader& in) {
    switch (record) {
      case Record::SetRop: uses |= RopOf(&RopCodes::forShapes, int(in.word())) != Rop::Copy; break;
      case Record::PatternBlit:
      case Record::CopyBlit:
      case Record::StretchBlit:
      case Record::StretchDib:
        uses |= RopOf(&RopCodes::forImages, in.doubleWord()) != Rop::Copy;
        break;
      default: break;
    }
  });
  return uses;
}

// As an image, no finer than the eye needs it.
void PlayThroughPixels(const Metafile& metafile, Canvas& canvas, const Rect& area,
                       const std::function<void()>& poll) {
  constexpr int64_t kMostPixels = 1 << 23;
  Size size{std::abs(area.width()), std::abs(area.height())};
  // Halves both sides until the product fits: 8000 by 6000 becomes 4000 by 3000 and then 2000 by
  // 1500. The product is taken in 64 bits, as large sides would overflow an int.
  while (int64_t{size.width} * size.height > kMostPixels)
    size = {std::max(1, size.width / 2), std::max(1, size.height / 2)};
  Bitmap pixels(size, Bitmap::Kind::Screen, 1);
  if (!pixels.valid()) return;
  // This relies on the bitmap's canvas not being one that needs pixels itself, or the call would
  // lead back here.
  PlayMetafile(metafile, pixels.canvas(), pixels.bounds(), poll);
  canvas.stretch(area, pixels, pixels.bounds());
}

}  // namespace

void PlayMetafile(const Metafile& metafile, Canvas& canvas, const Rect& area,
                  const std::function<void()>& poll) {
  // Without a clip the area is compared with itself, so only an empty area is skipped.
  if (area.intersected(canvas.clip().value_or(area)).empty()) return;
  const auto* painted = dynamic_cast<const PainterCanvas*>(&canvas);
  if (painted && !painted->combinesPixels() && UsesRops(metafile.bytes()))
    return PlayThroughPixels(metafile, canvas, area, poll);
  Player player(canvas, area);
  ForEachRecord(metafile.bytes(), [&](Record record, Reader& in) {
    // Called before each record, even those that draw nothing, so the function must not be empty.
    // That is why Metafile::play passes one that does nothing.
    poll();
    player.play(record, in);
  });
}

void Metafile::play(Canvas& canvas, const Rect& area) const {
  PlayMetafile(*this, canvas, area, [] {});
}

}  // namespace platform
