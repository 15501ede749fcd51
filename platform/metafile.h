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

class Metafile {
 public:
  // Takes a metafile with or without the "placeable" header in front. None when the header is
  // wrong, a record's length is a lie or the end is missing.
  static std::optional<Metafile> fromBytes(std::string_view bytes);

  const std::string& bytes() const { return bytes_; }  // without a placeable header

  // The payloads of the comment records, in order.
  std::vector<std::string_view> comments() const;

  // Draws the picture stretched over the area and clipped to it. Records that are unknown or
  // damaged are passed over.
  void play(Canvas& canvas, const Rect& area) const;

 private:
  friend class MetafileRecorder;
  explicit Metafile(std::string bytes) : bytes_(std::move(bytes)) {}

  std::string bytes_;
};

class MetafileRecorder {
 public:
  // A metafile has only whole units. With `edgeOutlines`, the outlines of thin shapes are also
  // drawn with a pen, so that they do not fall apart where units are coarse.
  explicit MetafileRecorder(bool edgeOutlines = false);
  ~MetafileRecorder();

  // Only text is clipped to the canvas's clip.
  Canvas& canvas();

  // False when the payload does not fit a record.
  bool comment(std::string_view payload);
  // The picture's area in its own units and, if given, the pixels that it would like to cover.
  void setMapping(const Rect& window, std::optional<Size> viewport);

  Metafile finish() const;

 private:
  class Impl;
  std::unique_ptr<Impl> impl_;
};

}  // namespace platform
