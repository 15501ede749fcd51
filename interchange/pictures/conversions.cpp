/*
 * Converts pictures between bitmaps, DIBs, metafiles and enhanced metafiles. Bitmaps become
 * metafiles by being drawn into a recorder at their own size, and the enhanced form is then made
 * from that. Sizes pass between pixels and himetric units, hundredths of a millimetre, by way of
 * the display's physDpi. Input that cannot be converted gives an empty result.
 */
#include "interchange/pictures/conversions.h"

#include "boxes/code/code_letters.h"
#include "platform/metafile/dib.h"
#include "platform/metafile/enhanced.h"

using platform::Bitmap;

PictureHeader SizeRecordOfExtent(platform::Size extent) {
  const auto pixels = [](int64_t himetric) {
    // The wide type keeps the product from overflowing. At 96 dots per inch, 2540 units give 96
    // pixels, while 13 units would give 0 and are raised to 1.
    return std::max(1, int(himetric * gDisplayMetrics.physDpi / platform::kHimetricInInch));
  };
  const platform::Size size{pixels(extent.width), pixels(extent.height)};
  return {size, size, gDisplayMetrics.physDpi};
}

MetafilePicture RecordBitmap(const Bitmap& bitmap, int resolution) {
  oPictPort port(ToBoxRect(bitmap.bounds()), 0, 0, resolution);
  port.canvas()->stretch(bitmap.bounds(), bitmap, bitmap.bounds());
  return port.closePicture();
}

std::string MetafilePictToEnhMetafile(const MetafilePicture& picture) {
  return platform::EnhancedMetafileOf(picture);
}

// The size is that of the frame: the bounds count another device's pixels, and only those with ink.
std::optional<MetafilePicture> EnhMetafileToMetafilePict(std::string_view enhanced) {
  const auto contents = platform::ReadEnhancedMetafile(enhanced);
  if (!contents) return std::nullopt;
  MetafilePicture picture = contents->picture;
  // The first comment that begins with the opening code is carried over to the new metafile.
  // Without one, only the size header is added.
  const auto found = std::ranges::find_if(contents->comments, [](std::string_view comment) {
    return comment.starts_with(code::kOpening);
  });
  if (found != contents->comments.end()) picture.metafile = picture.metafile.withComment(*found);
  picture.metafile =
      picture.metafile.withComment(EncodePictureHeader(SizeRecordOfExtent(picture.extent)));
  return picture;
}

std::string BitmapToEnhMetafile(const Bitmap& bitmap) {
  // An invalid or empty bitmap gives no metafile, and so an empty string.
  const std::optional<MetafilePicture> picture = BitmapToMetafilePict(bitmap);
  return picture ? platform::EnhancedMetafileOf(*picture, "Veridane Interactive") : "";
}

std::optional<MetafilePicture> DibToMetafilePict(std::string_view dib) {
  const std::optional<Bitmap> bitmap = platform::BitmapFromDib(dib);
  if (!bitmap) return std::nullopt;
  return RecordBitmap(*bitmap, gDisplayMetrics.physDpi);
}

std::optional<MetafilePicture> BitmapToMetafilePict(const Bitmap& bitmap) {
  // Must come before the recording, which uses the bounds both as mapping and as source and
  // target.
  if (!bitmap.valid() || bitmap.bounds().empty()) return std::nullopt;
  platform::MetafileRecorder recorder;
  recorder.setMapping(bitmap.bounds(), std::nullopt);
  recorder.canvas().stretch(bitmap.bounds(), bitmap, bitmap.bounds());
  // The reverse of the pixel sum in SizeRecordOfExtent: 48 pixels at 96 dots per inch give 48 *
  // 2540 / 96 = 1270 units.
  const auto himetric = [](int pixels) {
    return pixels * platform::kHimetricInInch / gDisplayMetrics.physDpi;
  };
  return MetafilePicture{recorder.finish(),
                         {himetric(bitmap.size().width), himetric(bitmap.size().height)},
                         platform::kMapText};
}
