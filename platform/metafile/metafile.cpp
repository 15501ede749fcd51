/*
 * Checks metafile bytes, reads and adds comment records, and converts between bare metafiles and
 * files with a placeable header. Loading strips that header and turns its box and resolution into
 * a physical extent; saving derives a box and resolution from the window and the extent. Both
 * directions look for the window in the records themselves, and additions go through WithRecord,
 * which keeps the totals in the standard header right.
 */
#include "platform/metafile/metafile.h"

#include <cmath>

#include "platform/desktop/application.h"
#include "platform/metafile/format.h"

namespace platform {
namespace {

using namespace wmf;

// Byte offsets into the standard header of two 32-bit values, both counted in words.
constexpr size_t kLengthAt = 6;
constexpr size_t kLongestRecordAt = 12;
constexpr size_t kHeaderBytes = kHeaderWords * kWord;
constexpr size_t kEndBytes = kRecordHeadWords * kWord;

struct Placement {
  Rect box;
  int unitsInInch;
};

std::optional<Placement> PlacementOf(std::string_view file) {
  Reader in(file);
  if (file.size() < kPlaceableBytes || in.doubleWord() != kPlaceableKey) return std::nullopt;
  in.word();  // a handle
  const Point from = in.xy();
  const Point to = in.xy();
  return Placement{{from.x, from.y, to.x, to.y}, in.word()};
}

// The area that the metafile first says it draws on; its sides may be negative.
std::optional<Rect> WindowOf(const Metafile& metafile) {
  Point origin;
  std::optional<Point> extent;
  ForEachRecord(metafile.bytes(), [&](Record record, Reader& in) {
    // Once an extent is found, later windows are ignored, and so is an origin that follows it. The
    // origin must therefore come first to count.
    if (record == Record::SetWindowOrigin && !extent) origin = in.yx();
    if (record == Record::SetWindowExtent && !extent) extent = in.yx();
  });
  if (!extent || extent->x == 0 || extent->y == 0) return std::nullopt;
  return Rect::at(origin, {extent->x, extent->y});
}

// The bytes must start with the standard header, the offset must lie behind it on a record
// boundary, and the fields must fill whole words. A comment of 5 bytes has 2 + 2 + 6 bytes of
// fields, hence 3 + 5 = 8 words.
std::string WithRecord(std::string bytes, size_t at, Record record, const Fields& fields) {
  const uint32_t words = kRecordHeadWords + fields.bytes.size() / kWord;
  bytes.insert(at, Fields().doubleWord(words).word(int(record)).raw(fields.bytes).bytes);
  const auto put = [&](size_t place, uint32_t value) {
    bytes.replace(place, sizeof value, Fields().doubleWord(value).bytes);
  };
  put(kLengthAt, bytes.size() / kWord);
  put(kLongestRecordAt,
      std::max(words, Reader(std::string_view(bytes).substr(kLongestRecordAt)).doubleWord()));
  return bytes;
}

}  // namespace

std::optional<Metafile> Metafile::fromBytes(std::string_view bytes) {
  if (PlacementOf(bytes)) bytes.remove_prefix(kPlaceableBytes);
  Reader header(bytes);
  const int place = header.word();
  const size_t headerWords = header.word();
  if ((place != kInMemory && place != kOnDisk) || headerWords != kHeaderWords) return std::nullopt;
  // The walk serves only to check the structure and find the end. Whatever follows the end record
  // is cut off, so that withComment can count back from the last byte.
  const size_t length = ForEachRecord(bytes, [](Record, Reader&) {});
  if (length == 0) return std::nullopt;
  return Metafile(std::string(bytes.substr(0, length)));
}

// The views point into the shared bytes and last only as long as some copy of the metafile does. A
// payload that claims more than its record holds is left out.
std::vector<std::string_view> Metafile::comments() const {
  std::vector<std::string_view> found;
  ForEachRecord(bytes(), [&](Record record, Reader& in) {
    if (record != Record::Escape || in.word() != kCommentEscape) return;
    const std::string_view payload = in.bytes(in.word());
    if (in.ok()) found.push_back(payload);
  });
  return found;
}

Metafile Metafile::withComment(std::string_view payload) const {
  if (payload.size() > UINT16_MAX) return *this;
  return Metafile(
      WithRecord(bytes(), bytes().size() - kEndBytes, Record::Escape,
                 Fields().word(kCommentEscape).word(int(payload.size())).padded(payload)));
}

std::optional<MetafilePicture> PictureFromWmfFile(std::string_view bytes) {
  std::optional<Metafile> metafile = Metafile::fromBytes(bytes);
  if (!metafile) return std::nullopt;
  const std::optional<Rect> window = WindowOf(*metafile);
  const auto [box, unitsInInch] =
      PlacementOf(bytes).value_or(Placement{window.value_or(Rect{}), kDisplayDpi});
  if (box.width() == 0 || box.height() == 0 || unitsInInch == 0) return std::nullopt;
  // The header is about to go, and with it all that is known of the picture's area.
  if (!window) {
    // Both records go in right behind the header, so the one inserted last comes first. The origin
    // is added second because WindowOf needs it ahead of the extent.
    const std::string sized = WithRecord(metafile->bytes(), kHeaderBytes, Record::SetWindowExtent,
                                         Fields().yx(box.size()));
    metafile = Metafile::fromBytes(
        WithRecord(sized, kHeaderBytes, Record::SetWindowOrigin, Fields().yx(box.topLeft())));
  }
  return MetafilePicture{*metafile,
                         {std::abs(box.width()) * kHimetricInInch / unitsInInch,
                          std::abs(box.height()) * kHimetricInInch / unitsInInch}};
}

std::string WmfFileOfPicture(const MetafilePicture& picture) {
  const Size extent{std::max(1, picture.extent.width), std::max(1, picture.extent.height)};
  const Rect window = WindowOf(picture.metafile).value_or(Rect::at({}, extent));
  // Some readers take the box for the window and some for the size, so it tries to be both.
  const double exact = std::abs(double(window.width())) * kHimetricInInch / extent.width;
  // A window 1000 units wide on an extent of 2540 gives 1000 units in an inch; an extent 1270 high
  // then makes the box 500 high. At least 1 is written, since PictureFromWmfFile rejects 0. The
  // height uses the unrounded value to keep the proportions.
  const int unitsInInch = int(std::clamp<double>(std::round(exact), 1, kLargestWord));
  const double height =
      std::min<double>(double(extent.height) * exact / kHimetricInInch, kLargestWord);
  const Point size{std::abs(window.width()), int(std::lround(height))};

  Fields header;
  header.doubleWord(kPlaceableKey).word(0).xy(window.topLeft()).xy(window.topLeft() + size);
  header.word(unitsInInch).doubleWord(0);
  int checksum = 0;
  // The checksum is the exclusive or of the ten words before it.
  for (Reader in(header.bytes); in.left() > 0;) checksum ^= in.word();
  return header.word(checksum).raw(picture.metafile.bytes()).bytes;
}

}  // namespace platform
