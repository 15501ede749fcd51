/*
 * Turns the records of a plain metafile, one after another, into those of an enhanced one. Some
 * only have their fields widened and reversed; objects, text, images and lists of points are
 * rebuilt, and the rest is dropped. The translator mirrors the plain metafile's object numbers, by
 * which records name objects, and follows whether a symbol font is selected, because text is
 * widened accordingly. The header holds totals and so is made last, in finish(), which is to be
 * called once, after the last record.
 */
#include <cmath>
#include <map>
#include <set>

#include "platform/desktop/application.h"
#include "platform/drawing/font.h"
#include "platform/metafile/dib.h"
#include "platform/metafile/enhanced.h"
#include "platform/metafile/enhanced_format.h"
#include "platform/metafile/format.h"

namespace platform {
namespace {

using namespace wmf;
using namespace emf;

constexpr uint32_t kEnhancedVersion = 0x10000;
constexpr size_t kHeaderBytes = 108;
// The screen that the picture is said to be made for; it has the display's resolution.
constexpr Size kDevicePixels{1920, 1440};
// This is 20 by 15 inches, which makes 96 pixels to the inch both ways: 1920 / 20 and 1440 / 15.
constexpr Size kDeviceMillimetres{508, 381};
constexpr Rect kUnknownBounds{0, 0, -1, -1};
constexpr int kCompatibleMode = 1;

// Records whose fields only grow, from words to double words, and come in the opposite order.
struct Counterpart {
  Record record;
  Type type;
  int words;
};

// A record belongs here only if widening and reversing its words is enough. A colour is not, as
// its two words would change places, so those records go through translateDrawing.
constexpr Counterpart kCounterparts[] = {
    {Record::SetWindowOrigin, Type::SetWindowOrigin, 2},
    {Record::SetWindowExtent, Type::SetWindowExtent, 2},
    {Record::SetBackgroundMode, Type::SetBackgroundMode, 1},
    {Record::SetFillMode, Type::SetFillMode, 1},
    {Record::SetRop, Type::SetRop, 1},
    {Record::SetTextAlign, Type::SetTextAlign, 1},
    {Record::MoveTo, Type::MoveTo, 2},
    {Record::LineTo, Type::LineTo, 2},
    {Record::IntersectClip, Type::IntersectClip, 4},
    {Record::SaveState, Type::SaveState, 0},
    {Record::RestoreState, Type::RestoreState, 1},
    {Record::Ellipse, Type::Ellipse, 4},
    {Record::Rectangle, Type::Rectangle, 4},
    {Record::RoundRectangle, Type::RoundRectangle, 6},
    {Record::Arc, Type::Arc, 8},
    {Record::Chord, Type::Chord, 8},
    {Record::Pie, Type::Pie, 8},
};

Fields Values(std::initializer_list<int64_t> values) {
  Fields fields;
  for (const int64_t value : values) fields.doubleWord(uint32_t(value));
  return fields;
}

Fields Values(const Rect& r) { return Values({r.left, r.top, r.right, r.bottom}); }

Fields& Aligned(Fields& fields) {
  while (fields.bytes.size() % kField != 0) fields.byte(0);
  return fields;
}

Fields Wide(std::u16string_view text) {
  Fields fields;
  for (const char16_t code : text) fields.word(code);
  return Aligned(fields);
}

// Where a DIB's header and its pixels lie, and their lengths, when it begins at that place.
Fields PlacesOfDib(std::string_view dib, const DibParts& parts, size_t at) {
  // The pixels must be a view into the same DIB, as the distance between the two starts is the
  // header's length. With 40 bytes before the pixels and a DIB at 80, the places are 80 and 40,
  // then 120 and the length of the pixels.
  const int64_t head = parts.pixels.data() - dib.data();
  return Values({int64_t(at), head, int64_t(at) + head, std::ssize(parts.pixels)});
}

class Translator {
 public:
  explicit Translator(Size extent) : extent_(extent) {
    // The window starts as large as the viewport, so a unit is a pixel. The picture's own
    // SetWindowExtent then changes the window alone and spreads its units over the same viewport.
    add(Type::SetMapMode, Values({kAnisotropic}));
    add(Type::SetWindowExtent, Values({pixels().width, pixels().height}));
    add(Type::SetViewportExtent, Values({pixels().width, pixels().height}));
  }

  void translate(Record record, Reader& in) {
    const auto* plain = std::ranges::find(kCounterparts, record, &Counterpart::record);
    if (plain == std::end(kCounterparts)) {
      if (!translateObject(record, in)) translateDrawing(record, in);
      return;
    }
    Fields fields;
    // Putting each word in front of the earlier ones reverses them: the plain SetWindowExtent
    // holds height, then width, and the result is width, then height.
    for (int i = 0; i < plain->words; ++i) fields = Values({in.signedWord()}).raw(fields.bytes);
    if (in.ok()) add(plain->type, fields);
    // Restoring a state also brings back its font, so the flag is saved and restored along with
    // it.
    if (record == Record::SaveState) savedSymbols_.push_back(inSymbolFont_);
    if (record == Record::RestoreState && !savedSymbols_.empty()) {
      inSymbolFont_ = savedSymbols_.back();
      savedSymbols_.pop_back();
    }
  }

  std::string finish(std::string_view description) {
    constexpr int kEndBytes = 20;
    // The end record must be added before the header is written, because the header counts it. Its
    // last field repeats its length: a head of 8 bytes and three fields make 20.
    add(Type::End, Values({0, kEndBytes - kField, kEndBytes}));
    // The name of the program, and an empty one for the picture.
    const std::u16string names =
        description.empty() ? u"" : Widened(description, false) + std::u16string(2, 0);
    const std::string text = Wide(names).bytes;
    // Three letters and two zeros are five characters, or ten bytes, padded to twelve; the header
    // record is then 120 bytes long, while its count of characters stays 5.
    const int64_t length = kHeaderBytes + text.size();

    Fields file = Values({int(Type::Header), length});
    file.raw(Values(Rect{0, 0, pixels().width - 1, pixels().height - 1}).bytes);
    file.raw(Values(Rect::at({}, extent_)).bytes)
        .doubleWord(kSignature)
        .doubleWord(kEnhancedVersion);
    file.doubleWord(length + records_.bytes.size()).doubleWord(count_ + 1);
    // Handle 0 is reserved, hence the one more. Places of deleted objects stay in the map and are
    // used again, so its size is the most that were needed at one time.
    file.doubleWord(isSymbolFont_.size() + 1);  // handles
    file.doubleWord(names.size()).doubleWord(names.empty() ? 0 : kHeaderBytes).doubleWord(0);
    file.doubleWord(kDevicePixels.width).doubleWord(kDevicePixels.height);
    file.doubleWord(kDeviceMillimetres.width).doubleWord(kDeviceMillimetres.height);
    constexpr int kMicrometres = 1000;
    // The first three fields stay empty, as there is no pixel format. With these five the header
    // comes to 108 bytes, which is kHeaderBytes and where the text begins.
    file.raw(Values({0, 0, 0, kDeviceMillimetres.width * kMicrometres,
                     kDeviceMillimetres.height * kMicrometres})
                 .bytes);
    return std::move(file.raw(text).raw(records_.bytes).bytes);
  }

 private:
  Size pixels() const {
    const auto of = [](double himetric) {
      return std::max(1, int(std::lround(himetric * kDisplayDpi / kHimetricInInch)));
    };
    return {of(extent_.width), of(extent_.height)};
  }

  // Takes the fields by value, as they are padded in place before the length is written. A comment
  // of 5 bytes has 9 with its own length field, is padded to 12 and gets a record length of 20.
  void add(Type type, Fields fields) {
    records_.doubleWord(uint32_t(type)).doubleWord(kRecordHeadBytes + Aligned(fields).bytes.size());
    records_.raw(fields.bytes);
    ++count_;
  }

  // An object takes the first free place there, and the handle after that place's number here.
  int64_t newHandle() {
    // Places are numbered from 0 without gaps, so the size of the map is the next new one. If 0 to
    // 2 are taken and 1 is deleted, the next object gets place 1 and handle 2.
    if (freeSlots_.empty()) freeSlots_.insert(isSymbolFont_.size());
    const size_t slot = freeSlots_.extract(freeSlots_.begin()).value();
    isSymbolFont_[slot] = std::nullopt;
    return slot + 1;
  }

  bool translateObject(Record record, Reader& in) {
    switch (record) {
      case Record::CreatePen:
        add(Type::CreatePen, Values({newHandle(), in.word(), in.xy().x, 0, in.color()}));
        break;
      case Record::CreateBrush:
        add(Type::CreateBrush, Values({newHandle(), in.word(), in.color(), in.word()}));
        break;
      case Record::CreateDibBrush: addDibBrush(in); break;
      case Record::CreateFont: addFont(ReadFont(in)); break;
      // These are not translated but still take a place, or the numbers of later objects would no
      // longer match.
      case Record::CreateBitmapBrush:
      case Record::CreatePalette:
      case Record::CreateRegion: newHandle(); break;
      case Record::SelectObject:
        if (const auto found = isSymbolFont_.find(in.word()); found != isSymbolFont_.end()) {
          inSymbolFont_ = found->second.value_or(inSymbolFont_);
          add(Type::SelectObject, Values({int64_t(found->first + 1)}));
        }
        break;
      case Record::DeleteObject:
        // A freed place stays in the map, so it is the insertion that tells a first deletion from
        // a repeated one, which writes nothing.
        if (const size_t slot = in.word();
            isSymbolFont_.contains(slot) && freeSlots_.insert(slot).second)
          add(Type::DeleteObject, Values({int64_t(slot + 1)}));
        break;
      default: return false;
    }
    return true;
  }

  void addDibBrush(Reader& in) {
    constexpr size_t kDibAt = 32;
    in.doubleWord();  // style and use of colours
    const std::string_view dib = in.rest();
    // The place is taken before the DIB is examined, so that one which cannot be split still
    // counts in the numbering.
    const int64_t handle = newHandle();
    if (const auto parts = SplitDib(dib))
      add(Type::CreateDibBrush,
          Values({handle, 0}).raw(PlacesOfDib(dib, *parts, kDibAt).bytes).raw(dib));
  }

  void addFont(const LogicalFont& font) {
    constexpr size_t kFontBytes = 324;  // with the handle, and further names that stay empty
    const bool isSymbol = Charset(font.charset) == Charset::Symbol;
    const int64_t handle = newHandle();
    isSymbolFont_[handle - 1] = isSymbol;
    Fields fields = Values({handle, font.height, 0, font.angle, font.angle, font.weight});
    fields.byte(font.italic).byte(font.underline).byte(false).byte(font.charset);
    fields.word(0).byte(0).byte(font.pitchAndFamily);
    // One character less than the field holds, so that a zero from the resizing below ends the
    // name.
    fields.raw(Wide(Widened(font.face.substr(0, kFaceLength - 1), false)).bytes);
    fields.bytes.resize(kFontBytes);
    add(Type::CreateFont, fields);
  }

  void translateDrawing(Record record, Reader& in) {
    switch (record) {
      case Record::SetTextColor: return add(Type::SetTextColor, Values({in.color()}));
      case Record::SetBackgroundColor: return add(Type::SetBackgroundColor, Values({in.color()}));
      case Record::SetPixel: {
        const Rgb color = in.color();
        const Point place = in.yx();
        return add(Type::SetPixel, Values({place.x, place.y, color}));
      }
      case Record::Polygon: return addPoints(Type::ShortPolygon, {}, in.word(), in);
      case Record::Polyline: return addPoints(Type::ShortPolyline, {}, in.word(), in);
      case Record::PolyPolygon: {
        Fields counts;
        size_t total = 0;
        for (Reader each(in.bytes(in.word() * kWord)); each.left() > 0;) {
          const size_t count = each.word();
          counts.doubleWord(count);
          total += count;
        }
        return addPoints(Type::ShortPolygons, counts, total, in);
      }
      case Record::TextOut:
      case Record::ExtTextOut: return addText(ReadText(record, in));
      case Record::CopyBlit:
      case Record::StretchBlit:
      case Record::StretchDib: return addImage(ReadImage(record, in));
      case Record::Escape: {
        if (in.word() != kCommentEscape) return;
        const std::string_view payload = in.bytes(in.word());
        if (in.ok()) add(Type::Comment, Values({std::ssize(payload)}).raw(payload));
        return;
      }
      default: return;
    }
  }

  void addPoints(Type type, const Fields& counts, size_t total, Reader& in) {
    // Points are pairs of words with x first in both formats, so their bytes are copied as they
    // are into the short types of record.
    const std::string_view points = in.bytes(total * 2 * kWord);
    Fields fields = Values(kUnknownBounds);
    if (type == Type::ShortPolygons) fields.doubleWord(counts.bytes.size() / kField);
    if (in.ok()) add(type, fields.doubleWord(total).raw(counts.bytes).raw(points));
  }

  void addText(const TextRecord& text) {
    // The head, the bounds, eight fields, the box and the offset of the advances come before the
    // text: 8 + 16 + 32 + 16 + 4.
    constexpr int64_t kTextAt = 76;
    if (text.text.empty()) return;
    const std::string wide = Wide(Widened(text.text, inSymbolFont_)).bytes;
    Fields fields = Values(kUnknownBounds);
    fields.raw(Values({kCompatibleMode, 0, 0, text.place.x, text.place.y, std::ssize(text.text),
                       kTextAt, text.options & (kTextOpaque | kTextClipped)})
                   .bytes);
    fields.raw(Values(text.box).bytes);
    // The advances follow the padded text: three characters take 8 bytes, which puts the advances
    // at 84. An offset of 0 tells that there are none.
    fields.doubleWord(text.advances.empty() ? 0 : kTextAt + wide.size()).raw(wide);
    for (const int advance : text.advances) fields.doubleWord(advance);
    add(Type::WideText, fields);
  }

  void addImage(const ImageRecord& image) {
    constexpr size_t kDibAt = 80;
    const std::optional<DibParts> parts = SplitDib(image.dib);
    if (!parts) return;
    // This record counts the source from the bottom of the image; the enhanced reader turns the
    // rectangle back in the same way.
    const Rect from = OtherWayUp(image.from, image.dib);
    Fields fields = Values(kUnknownBounds);
    fields.raw(
        Values({image.to.left, image.to.top, from.left, from.top, from.width(), from.height()})
            .bytes);
    fields.raw(PlacesOfDib(image.dib, *parts, kDibAt).bytes);
    fields.raw(Values({0, image.ropCode, image.to.width(), image.to.height()}).bytes);
    add(Type::StretchDib, std::move(fields.raw(image.dib)));
  }

  Size extent_;
  Fields records_;
  size_t count_ = 0;
  std::map<size_t, std::optional<bool>> isSymbolFont_;  // for each place; none when it is no font
  std::set<size_t> freeSlots_;
  bool inSymbolFont_ = false;
  std::vector<bool> savedSymbols_;
};

}  // namespace

std::string EnhancedMetafileOf(const MetafilePicture& picture, std::string_view description) {
  // Sides of zero or less become 1, because the header's frame is made from them and an empty
  // frame is refused on reading.
  Translator translator({std::max(1, picture.extent.width), std::max(1, picture.extent.height)});
  ForEachRecord(picture.metafile.bytes(),
                [&](Record record, Reader& in) { translator.translate(record, in); });
  return translator.finish(description);
}

}  // namespace platform
