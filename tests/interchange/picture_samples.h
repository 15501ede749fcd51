// Small pictures of each kind, and their text.
#pragma once

#include <string>

#include "boxes/code/code.h"
#include "interchange/pictures/codec.h"
#include "interchange/pictures/expressions.h"
#include "portable/runtime/error.h"
#include "portable/runtime/streams.h"

inline constexpr platform::Rgb kSampleRed = platform::MakeRgb(255, 0, 0);
inline constexpr platform::Rgb kSampleBlue = platform::MakeRgb(0, 0, 255);

// Red in its upper half.
inline WinUfo BitmapPicture(platform::Size size) {
  platform::Bitmap pixels(size, platform::Bitmap::Kind::Bgr24);
  pixels.canvas().fillRect({0, 0, size.width, size.height / 2}, kSampleRed);
  WinUfo picture;
  picture.setBitmap(std::move(pixels), gDisplayMetrics.physDpi);
  return picture;
}

// Blue in its right half, with the given comments.
inline WinUfo DrawnPicture(platform::Size size, const std::vector<std::string>& comments = {}) {
  oPictPort port({0, 0, size.width, size.height}, 0, 0, gDisplayMetrics.physDpi);
  port.canvas()->fillRect({size.width / 2, 0, size.width, size.height}, kSampleBlue);
  for (const std::string& comment : comments) port.escape(comment);
  WinUfo picture;
  picture.setMetafile(port.closePicture());
  return picture;
}

inline constexpr char kFractionCode[] = "]|Expr|[Q![w1;][R [wx;][].].]|[";

inline WinUfo FormulaPicture(std::string_view code = kFractionCode, bool transparent = true) {
  const ExprPtr box = ReadExprCodeFromBytes(code);
  return *NewWinUfoFromExpr(*box, *box, PortColor::of(kSampleRed), transparent);
}

inline std::string TextOf(const WinUfo& picture, PictureEncoding encoding = {},
                          std::string_view lineBreak = {}) {
  oOMemoryStream out;
  WritePictureRecords(out, lineBreak, picture, encoding);
  return out.takeBuffer();
}

inline std::string RecordOf(char type, std::string_view data) {
  oOMemoryStream out;
  if (type == '1' || type == '2')
    WritePictureRecordRaw(out, "||", type, data);
  else
    WritePictureRecordBase85(out, "||", type, data, type == '3');
  return out.takeBuffer();
}

inline std::string SizeRecord(int width, int height) {
  oOMemoryStream data;
  data.writeCompactInt(width).writeCompactInt(height).write("___");
  return RecordOf('1', data.takeBuffer());
}

inline WinUfo PictureOfText(std::string_view text) {
  oIMemoryStream in(text);
  return *ReadPictureRecords(in);
}

inline Message ErrorOfText(std::string_view text) {
  return oCatchError([&] { PictureOfText(text); });
}
