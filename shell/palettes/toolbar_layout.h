// Where toolbars stand in their strip: in rows, each row from the left.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "shell/palettes/grid.h"

struct ToolbarSlot {
  std::vector<PaletteCell> buttons;
  int row = 0;
  int position = 0;
  bool visible = false;
  std::optional<std::string> name;  // once the user has given one
  BoxRect box;                      // in the strip, while it is visible
};

inline constexpr int kToolbarGripWidth = 11;
inline constexpr int kToolbarHeight = kCellSide + 3;

// Sets the boxes, and answers the height of all rows.
int LayoutToolbars(std::span<ToolbarSlot> toolbars);
// Gives toolbar n the row and position at which its outline was dropped: within a quarter of a
// row's edge a new row, else that row.
void DropToolbar(std::span<ToolbarSlot> toolbars, int n, const BoxRect& outline);

BoxRect ToolbarButtonBox(const ToolbarSlot& toolbar, int button);
