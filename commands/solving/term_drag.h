// Dragging the selection with Ctrl held.
#pragma once

#include "portable/runtime/box_rect.h"
#include "portable/ui/ports/port_color.h"

class FileView;

inline constexpr PortColor kDragOutlineColour{110, 110, 110};

// Returns after the release. A double click simplifies instead, or folds a statement.
void BeginTermDrag(FileView& view, BoxPoint pressed, bool isDoubleClick);
