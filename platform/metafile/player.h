// Playing a metafile that may take long.
#pragma once

#include <functional>

#include "platform/metafile/metafile.h"

namespace platform {

// As Metafile::play does it. `poll` is called before each record, and may end the playing by an
// exception.
void PlayMetafile(const Metafile& metafile, Canvas& canvas, const Rect& area,
                  const std::function<void()>& poll);

}  // namespace platform
