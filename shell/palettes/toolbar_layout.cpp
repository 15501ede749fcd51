/*
 * Places the visible toolbars in rows and finds a new place for one that was dragged.
 * LayoutToolbars turns rows and positions into boxes; DropToolbar compares an outline with those
 * boxes and changes only rows and positions. A drop therefore needs a layout before it, and
 * another after it for the boxes to follow.
 */
#include "shell/palettes/toolbar_layout.h"

#include <algorithm>

namespace {

// In the order of reading.
std::vector<ToolbarSlot*> VisibleToolbars(std::span<ToolbarSlot> toolbars) {
  std::vector<ToolbarSlot*> visible;
  for (ToolbarSlot& toolbar : toolbars)
    if (toolbar.visible) visible.push_back(&toolbar);
  std::ranges::stable_sort(visible, {}, [](const ToolbarSlot* toolbar) {
    return std::pair(toolbar->row, toolbar->position);
  });
  return visible;
}

struct Target {
  int row;
  int position = 0;
  bool newRow = true;
};

// At least one toolbar must be visible, since an outline below them all takes its row from the
// last.
Target TargetOf(const std::vector<ToolbarSlot*>& visible, const BoxRect& outline) {
  constexpr int kQuarter = kToolbarHeight / 4;
  const int middle = (outline.top + outline.bottom) / 2;
  const auto hit = std::ranges::find_if(visible, [&](const ToolbarSlot* toolbar) {
    // The last quarter of a row is passed on to the next one, whose first quarter means a new row
    // above it.
    return middle <= toolbar->box.bottom - kQuarter;
  });
  if (hit == visible.end()) return {visible.back()->row + 1};
  const int row = (*hit)->row;
  if (middle <= (*hit)->box.top + kQuarter) return {row};

  int position = 0;
  // The outline goes behind the last toolbar whose middle lies left of its left edge.
  for (const ToolbarSlot* toolbar : visible)
    if (toolbar->row == row && outline.left > toolbar->box.left + toolbar->box.width() / 2)
      position = toolbar->position + 1;
  return {row, position, false};
}

}  // namespace

int LayoutToolbars(std::span<ToolbarSlot> toolbars) {
  const ToolbarSlot* last = nullptr;
  for (ToolbarSlot* toolbar : VisibleToolbars(toolbars)) {
    BoxPoint corner;
    if (last && last->row == toolbar->row) corner = {last->box.right, last->box.top};
    if (last && last->row != toolbar->row) corner = {0, last->box.bottom};
    const int width = kToolbarGripWidth + kCellSide * int(toolbar->buttons.size()) + 2;
    toolbar->box = {corner.x, corner.y, corner.x + width, corner.y + kToolbarHeight};
    last = toolbar;
  }
  return last ? last->box.bottom : 0;
}

// Only the order of rows and positions counts, so the gap that it leaves needs no closing.
void DropToolbar(std::span<ToolbarSlot> toolbars, int n, const BoxRect& outline) {
  const Target target = TargetOf(VisibleToolbars(toolbars), outline);
  // Hidden toolbars move along too, so they keep their order for when they show again. Toolbar n
  // may be shifted as well, but is overwritten below.
  for (ToolbarSlot& other : toolbars) {
    if (target.newRow && other.row >= target.row) ++other.row;
    if (!target.newRow && other.row == target.row && other.position >= target.position)
      ++other.position;
  }
  toolbars[n].row = target.row;
  toolbars[n].position = target.position;
}

BoxRect ToolbarButtonBox(const ToolbarSlot& toolbar, int button) {
  const int left = toolbar.box.left + kToolbarGripWidth + button * kCellSide;
  return {left, toolbar.box.top + 1, left + kCellSide, toolbar.box.top + 1 + kCellSide};
}
