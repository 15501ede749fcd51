// The menus of the toolbars, and the dialog that renames one.
#pragma once

#include "shell/palettes/toolbar_layout.h"

namespace ToolbarCommand {
enum : int { Rename = 1, Hide = 2, HideAll = 0xAF01, ShowAll = 0xAF02, FirstToggle = 0xAF05 };
}

std::string GetToolbarName(std::span<const ToolbarSlot> toolbars, int n);

// Each opens at the pointer and answers the `ToolbarCommand` chosen, or 0.
int RunToolbarListMenu(std::span<const ToolbarSlot> toolbars);
int RunToolbarMenu(std::span<const ToolbarSlot> toolbars, int n);
// The items of a popup cell's sub-palette; answers the code chosen, or 0.
int ShowToolbarPopup(int code);

bool RunToolbarRenameDialog(std::string& name);
