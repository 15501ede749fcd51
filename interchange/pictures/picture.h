// The picture object: a metafile that knows its size and baseline, or the pixels of a bitmap.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "boxes/picture.h"
#include "interchange/com/results.h"
#include "platform/drawing/bitmap.h"
#include "portable/ui/ports/output_port.h"

class IDataObject;
class eExpr;
class oPixMap;

// Resolutions in dots to the inch.
inline int gPictureDpi = 72;       // at which an expression is recorded
inline int gScreenPictureDpi = 0;  // of pixels for other programs; 0 is gDisplayMetrics.physDpi
inline int gCopyPictureDpi = 600;  // of NewWinUfoFromExpr, and of a picture that names none

using PictureSizeRecord = PictureHeader;

// What a picture can offer beside its pixels. No command asks for any of it.
struct FurtherRenderings {
  bool metafile = false;
  bool enhMetafile = false;
  bool code = false;
  bool object = false;
  bool richText = false;
};

// Copies share their contents, so that undo and the clipboard cost nothing for a large picture.
class WinUfo final : public ExprPicture {
 public:
  bool isEmpty() const { return !contents_; }
  void clear();
  void copyFrom(const WinUfo* source);  // not called yet

  // Each of these clears the picture first. A metafile without a size record gets one.
  void setMetafile(std::optional<MetafilePicture> picture);
  bool setPicture(std::optional<MetafilePicture> picture);  // whether there was one
  void setBitmap(platform::Bitmap bitmap, int resolution);
  // At the screen's resolution. False for a damaged one.
  bool loadDib(std::string_view dib);
  void loadPixMap(const oPixMap& pixMap);

  // Draws the box into the picture and hides the code of `expression` in it. The box is laid out
  // for gPictureDpi. An error leaves the picture as it was.
  void recordExpr(const eExpr& expression, eExpr& box, const PortColor& background,
                  bool transparent);
  // The hidden expression, or an empty row.
  std::unique_ptr<eExpr> expr() const;

  const MetafilePicture* metafile() const;  // null only when empty
  const platform::Bitmap* bitmap() const;
  PictureSizeRecord sizeRecord() const;
  // In the units of the size record; the baseline counts from the top.
  platform::Rect bounds() const { return platform::Rect::at({}, sizeRecord().size); }
  int baseline() const;
  platform::Size himetricSize() const;
  int himetricBaseline() const;

  // The picture on white, stretched to a size. Not valid() when that is absurd.
  platform::Bitmap render(platform::Size size) const;
  // A packed DIB of 32 bits, as fine as gScreenPictureDpi; empty when there can be none.
  std::string renderDib() const;
  // Raises when the file cannot be written.
  void saveEnhMetafile(const std::string& path) const;

  // These three are defined beside the clipboard.
  void addRenderings(IDataObject& data, const FurtherRenderings& further) const;
  void loadFromClipboard();
  // The picture as an embedded object that holds the code, by default that of its own expression.
  HRESULT writeRtf(std::string& rtf, std::string_view code = {}) const;

  PicturePtr clone() const override { return std::make_unique<WinUfo>(*this); }
  PictureSize size() const override;
  void write(oOStream& out, std::string_view lineBreak, PictureEncoding encoding) const override;
  void draw(oGraphPort& port, int x, int y) const override;

 private:
  struct Contents;
  int resolution() const;
  void drawOn(platform::Canvas& canvas, const platform::Rect& area) const;

  std::shared_ptr<const Contents> contents_;
};

using OwnedPicture = std::unique_ptr<WinUfo>;

OwnedPicture NewWinUfoFromPixMap(const oPixMap& pixMap);  // not called yet

// In screen pixels, rounded down, as files and tags name it.
PictureSize GetWinUfoSize(const WinUfo& picture);
inline void DrawWinUfo(const WinUfo* picture, oGraphPort& port, int x, int y) {
  if (picture) picture->draw(port, x, y);
}
inline void SaveWinUfoAsEnhMetafile(const std::string& path, const WinUfo& picture) {
  picture.saveEnhMetafile(path);
}
