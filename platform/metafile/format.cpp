/*
 * Walks the records of a metafile and decodes the parameters of its font, text and image records.
 * ForEachRecord hands the visitor a reader confined to one record, and ReadFont, ReadText and
 * ReadImage consume such a reader field by field, so their reads must stay in file order. Reading
 * too far marks the reader as failed instead of stopping, which callers learn from ok().
 */
#include "platform/metafile/format.h"

#include "platform/metafile/dib.h"
#include "platform/text_encoding.h"

namespace platform::wmf {

std::vector<Point> Reader::points(size_t count) {
  Reader values(bytes(count * 2 * kWord));
  std::vector<Point> result;
  while (values.left() > 0) result.push_back(values.xy());
  return result;
}

// A record's length includes its own head of three words, so 5 words leave 4 bytes of fields. A
// length below 3 would make that subtraction wrap around, so it ends the walk with 0. By then the
// visitor has already seen the records before the damage.
size_t ForEachRecord(std::string_view metafile, const std::function<void(Record, Reader&)>& visit) {
  Reader in(metafile);
  in.bytes(kHeaderWords * kWord);
  for (;;) {
    const size_t words = in.doubleWord();
    const auto record = Record(in.word());
    if (!in.ok() || words < kRecordHeadWords) return 0;
    if (record == Record::End) return metafile.size() - in.left();
    Reader fields(in.bytes((words - kRecordHeadWords) * kWord));
    if (!in.ok()) return 0;
    visit(record, fields);
  }
}

void ReadFontStyle(Reader& in, LogicalFont& font) {
  font.italic = in.byte();
  font.underline = in.byte();
  in.byte();  // struck out
  font.charset = in.byte();
  in.bytes(3);  // precisions and quality
  font.pitchAndFamily = in.byte();
}

LogicalFont ReadFont(Reader& in) {
  LogicalFont font;
  font.height = in.signedWord();
  in.word();  // width
  font.angle = in.signedWord();
  in.word();  // orientation
  font.weight = in.signedWord();
  ReadFontStyle(in, font);
  const std::string_view face = in.bytes(std::min(in.left(), kFaceLength));
  font.face = face.substr(0, face.find('\0'));
  return font;
}

TextRecord ReadText(Record record, Reader& in) {
  TextRecord result;
  const bool isExtended = record == Record::ExtTextOut;
  if (isExtended) result.place = in.yx();
  const size_t length = in.word();
  if (isExtended) result.options = in.word();
  if (result.options & (kTextOpaque | kTextClipped))
    result.box = {in.signedWord(), in.signedWord(), in.signedWord(), in.signedWord()};
  result.text = in.bytes(length);
  // Text of odd length is followed by a filler byte, so 5 characters take 6 bytes. A record that
  // ends without the filler is still accepted.
  in.bytes(std::min(in.left(), length % kWord));
  if (!isExtended) result.place = in.yx();
  if (!in.ok()) return {};
  if (isExtended && in.left() >= length * kWord)
    while (result.advances.size() < length) result.advances.push_back(in.signedWord());
  return result;
}

ImageRecord ReadImage(Record record, Reader& in) {
  const auto readRect = [&](bool withSides) {
    const Point sides = withSides ? in.yx() : Point{};
    return Rect::at(in.yx(), {sides.x, sides.y});
  };
  ImageRecord image{in.doubleWord()};
  if (record == Record::StretchDib) in.word();  // use of colours
  if (record != Record::PatternBlit) image.from = readRect(record != Record::CopyBlit);
  // Without pixels, a word stands for the missing source.
  constexpr size_t kRectBytes = 4 * kWord;
  if (record != Record::PatternBlit && in.left() == kRectBytes + kWord) in.word();
  image.to = readRect(true);
  image.dib = in.rest();
  // CopyBlit stores no sides for its source, so they come from the destination, which has only now
  // been read.
  if (record == Record::CopyBlit) image.from = Rect::at(image.from.topLeft(), image.to.size());
  if (record == Record::StretchDib) image.from = OtherWayUp(image.from, image.dib);
  return image;
}

// In a bottom-up DIB of 100 rows, a part from 10 to 30 becomes 70 to 90. Top and bottom trade
// places, which keeps their order, and both are held within the image.
Rect OtherWayUp(const Rect& part, std::string_view dib) {
  const std::optional<DibParts> parts = SplitDib(dib);
  if (!parts || parts->topDown) return part;
  const auto flipped = [&](int64_t y) {
    return int(std::clamp<int64_t>(parts->size.height - y, 0, parts->size.height));
  };
  return {part.left, flipped(part.bottom), part.right, flipped(part.top)};
}

std::u16string Widened(std::string_view text, bool isSymbol) {
  std::u16string wide;
  for (const uint8_t byte : text) wide += isSymbol ? char16_t(kSymbolPage | byte) : UnicodeOf(byte);
  return wide;
}

}  // namespace platform::wmf
