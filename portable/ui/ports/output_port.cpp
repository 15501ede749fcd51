/*
 * Collects drawing that leaves the program, either as PostScript text or as a recorded picture. A
 * picture starts with a header comment that holds its size and resolution; closePicture ends the
 * recording and reads that comment back to work out the picture's size in himetric units.
 * PostScript pieces are written by a nested port into a memory stream, one at a time, and
 * closePostScript hands over the text.
 */
#include "portable/ui/ports/output_port.h"

#include <array>

#include "portable/runtime/streams.h"
#include "portable/ui/postscript/postscript_port.h"

bool gOmitPictureViewport = false;

namespace {

constexpr std::string_view kHeaderMagic = "QVKF";
constexpr int kValueBytes = 4;
// Below this scale a unit is too coarse for the thin strokes of mathematics.
constexpr int kFineScale = 64;

// The values of the header comment, in the order in which they follow the magic.
std::array<int*, 5> ValuesOf(PictureHeader& header) {
  return {&header.viewport.width, &header.viewport.height, &header.size.width, &header.size.height,
          &header.resolution};
}

std::optional<PictureHeader> Decode(std::string_view bytes) {
  PictureHeader header;
  // The length must equal that of an encoded header: 4 bytes of magic and 5 values of 4 bytes, 24
  // in all.
  if (!bytes.starts_with(kHeaderMagic) || bytes.size() != EncodePictureHeader(header).size())
    return {};
  const char* next = bytes.data() + kHeaderMagic.size();
  // Low byte first, as EncodePictureHeader writes them; the OR needs the values to start at zero.
  for (int* value : ValuesOf(header))
    for (int i = 0; i < kValueBytes; ++i) *value |= uint8_t(*next++) << 8 * i;
  // A resolution of 0 passes, so closePicture has to guard its division.
  if (header.size.width <= 0 || header.size.height <= 0 || header.resolution < 0) return {};
  return header;
}

platform::Size Rescaled(platform::Size size, int64_t times, int over) {
  return {int(size.width * times / over), int(size.height * times / over)};
}

}  // namespace

struct oOutputPort::Embedding {
  explicit Embedding(const PostScriptPage& page) : port(stream, page) {}

  // Declared before the port that writes to it, since members are destroyed in reverse order.
  oOMemoryStream stream;
  oPostScriptPort port;
};

oOutputPort::oOutputPort(int portScale) : oNativePort(portScale) {}
oOutputPort::~oOutputPort() = default;

oPostScriptPort& oOutputPort::openPostScript(const BoxRect& box, BoxPoint offset, int portScale,
                                             int rotation) {
  embedding_.reset();
  embedding_ = std::make_unique<Embedding>(
      PostScriptPage{.box = box, .offset = offset, .scale = portScale, .rotation = rotation});
  return embedding_->port;
}

std::string oOutputPort::closePostScript() {
  // Moved out first, so that no piece stays open even if finish raises an error.
  const std::unique_ptr<Embedding> closed = std::move(embedding_);
  if (!closed) return {};
  closed->port.finish();
  return closed->stream.takeBuffer();
}

std::string EncodePictureHeader(PictureHeader header) {
  std::string bytes(kHeaderMagic);
  for (const int* value : ValuesOf(header))
    for (int i = 0; i < kValueBytes; ++i) bytes += char(*value >> 8 * i);
  return bytes;
}

std::optional<PictureHeader> FindPictureHeader(const platform::Metafile& metafile) {
  std::optional<PictureHeader> last;
  for (const std::string_view comment : metafile.comments())
    if (const auto header = Decode(comment)) last = header;
  return last;
}

oPictPort::oPictPort(const BoxRect& box, int kind, int ascent, int resolution)
    : oOutputPort(ScaleOfResolution(resolution)), pictureKind(kind), recorder_(scale < kFineScale) {
  BoxRect area = box;
  area.descent = box.height() - ascent;
  setArea(area);
  // After setArea, which would overwrite the extra unit.
  ++width;
  ++height;

  const platform::Size size = ToRect(box).size();
  // For 600 units at 300 to the inch on a 96 dpi display, the viewport is 600 * 96 / 300 = 192
  // pixels. The resolution is a divisor here and must not be 0; NewPictPort sees to that.
  const PictureHeader header{Rescaled(size, gDisplayMetrics.physDpi, resolution), size, resolution};
  escape(EncodePictureHeader(header));
  recorder_.setMapping(ToRect(box),
                       gOmitPictureViewport ? std::nullopt : std::optional(header.viewport));
}

bool oPictPort::escape(std::string_view bytes) { return recorder_.comment(bytes); }

MetafilePicture oPictPort::closePicture() {
  platform::Metafile metafile = recorder_.finish();
  const PictureHeader header = FindPictureHeader(metafile).value_or(PictureHeader{});
  return {std::move(metafile),
          Rescaled(header.size, platform::kHimetricInInch, std::max(1, header.resolution))};
}

std::unique_ptr<oPictPort> NewPictPort(const BoxRect& box, int kind, int ascent, int resolution) {
  return std::make_unique<oPictPort>(box, kind, ascent,
                                     resolution > 0 ? resolution : gDisplayMetrics.physDpi);
}
