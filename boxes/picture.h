// Pictures as boxes see them.
#pragma once

#include <memory>
#include <string_view>

class oGraphPort;
class oIStream;
class oOStream;

// In screen pixels.
struct PictureSize {
  int width = 0;
  int height = 0;
  int baseline = 0;  // from the top
};

// The forms in which a picture is written as text.
struct PictureEncoding {
  bool data = true;
  bool png = false;
};

class ExprPicture {
 public:
  virtual ~ExprPicture() = default;

  virtual std::unique_ptr<ExprPicture> clone() const = 0;
  virtual PictureSize size() const = 0;
  virtual void write(oOStream& out, std::string_view lineBreak, PictureEncoding encoding) const = 0;
  virtual void draw(oGraphPort& /*port*/, int /*x*/, int /*y*/) const {}
  // Whether the picture used the click.
  virtual bool handleClick(int /*x*/, int /*y*/, bool /*isDouble*/) { return false; }

  // Its room on a port of this scale. It keeps its proportion to the text, so that what fits a page
  // on the screen fits it on paper.
  PictureSize sizeAt(int scale, bool doubled) const;
};

using PicturePtr = std::unique_ptr<ExprPicture>;
