// Dragging the selection with Ctrl held.
#pragma once

#include "portable/runtime/box_rect.h"

class FileView;

// Returns after the release. A double click simplifies instead, or folds a statement.
void BeginTermDrag(FileView& view, BoxPoint pressed);
