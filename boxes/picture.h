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
};

using PicturePtr = std::unique_ptr<ExprPicture>;

// Reads a picture's records without decoding them. The picture takes its room, shows nothing and
// writes all its records back.
PicturePtr ReadStoredPicture(oIStream& in);
