// Where the dragged selection can be dropped, and what it does there.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "engine/terms/derivation.h"
#include "portable/runtime/box_rect.h"

// In the notebook's coordinates.
struct DropFeedback {
  std::vector<BoxRect> frames;  // where the selection goes
  std::vector<BoxRect> tints;   // what it replaces
  std::vector<BoxRect> bars;    // the gap that it goes into, or the way that it takes
};

struct DropTarget {
  DropFeedback feedback;
  std::function<void()> drop;  // good until the notebook changes
};

std::optional<DropTarget> FindDropTarget(BoxPoint point);

// Set by the developers' test mode: a part may be dropped into a placeholder.
inline bool gPlaceholderDropArmed = false;

void ReapplyDraggedCommute(Term conclusion, StepWords words);
