// Pictures as Windows metafiles: a recorder that is a canvas, and a player for bytes from anywhere.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/types.h"

namespace platform {

class Canvas;

// How a picture's units relate to the device's.
inline constexpr int kMapText = 1;
inline constexpr int kAnisotropic = 8;

inline constexpr int kHimetricInInch = 2540;  // hundredths of a millimetre

// It never changes, so that copies share their bytes.
class Metafile {
 public:
  // Takes a metafile with or without the "placeable" header in front. None when the header is
  // wrong, a record's length is a lie or the end is missing.
  static std::optional<Metafile> fromBytes(std::string_view bytes);

  const std::string& bytes() const { return *bytes_; }  // without a placeable header

  // The payloads of the comment records, in order.
  std::vector<std::string_view> comments() const;
  // With one more comment at the end, unless that does not fit a record.
  Metafile withComment(std::string_view payload) const;

  // Draws the picture stretched over the area and clipped to it. Records that are unknown or
  // damaged are passed over.
  void play(Canvas& canvas, const Rect& area) const;

 private:
  friend class MetafileRecorder;
  explicit Metafile(std::string bytes) : bytes_(std::make_shared<std::string>(std::move(bytes))) {}

  std::shared_ptr<const std::string> bytes_;
};

// A metafile does not know how large it wants to be.
struct MetafilePicture {
  Metafile metafile;
  Size extent;  // in hundredths of a millimetre
  int mapMode = kAnisotropic;
};

// As files hold them, with the size in a "placeable" header. Without one, a unit counts as a pixel.
std::optional<MetafilePicture> PictureFromWmfFile(std::string_view bytes);
std::string WmfFileOfPicture(const MetafilePicture& picture);

class MetafileRecorder {
 public:
  // A metafile has only whole units. Where the canvas's are too coarse for smooth shapes,
  // `divideUnits` records in as small parts of them as the picture's area leaves room for.
  explicit MetafileRecorder(bool divideUnits = false);
  ~MetafileRecorder();

  Canvas& canvas();

  // False when the payload does not fit a record.
  bool comment(std::string_view payload);
  // The picture's area in its own units and, if given, the pixels that it would like to cover.
  void setMapping(const Rect& window, std::optional<Size> viewport);

  Metafile finish();

 private:
  class Impl;
  std::unique_ptr<Impl> impl_;
};

}  // namespace platform
