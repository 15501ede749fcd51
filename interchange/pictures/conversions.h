// Between metafile pictures and the other forms in which pictures come and go. Enhanced metafiles
// and DIBs are plain bytes here; damaged ones convert to nothing.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/drawing/bitmap.h"
#include "portable/ui/ports/output_port.h"

std::string MetafilePictToEnhMetafile(const MetafilePicture& picture);
std::optional<MetafilePicture> EnhMetafileToMetafilePict(std::string_view enhanced);
std::optional<MetafilePicture> DibToMetafilePict(std::string_view dib);  // not called yet
std::optional<MetafilePicture> BitmapToMetafilePict(const platform::Bitmap& bitmap);
std::string BitmapToEnhMetafile(const platform::Bitmap& bitmap);  // not called yet

// In screen pixels, at least one each way.
PictureHeader SizeRecordOfExtent(platform::Size extent);
// A metafile with a size record that draws each pixel as one unit at that resolution.
MetafilePicture RecordBitmap(const platform::Bitmap& bitmap, int resolution);
