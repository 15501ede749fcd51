// Enhanced metafiles, the 32-bit kind that other programs prefer. The program keeps its pictures as
// plain metafiles, so these are only made from one or turned into one.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/metafile/metafile.h"

namespace platform {

// Record by record, with the comments. The description names the program that made it.
std::string EnhancedMetafileOf(const MetafilePicture& picture, std::string_view description = {});

struct EnhancedContents {
  MetafilePicture picture;
  std::vector<std::string_view> comments;  // in the given bytes; they are not in the picture
};

// None when the header is wrong, a record's length is a lie or the end is missing. Records that are
// unknown or damaged are passed over.
std::optional<EnhancedContents> ReadEnhancedMetafile(std::string_view bytes);

}  // namespace platform
