// The strip under the menu bar and its toolbars: rows of the full palette's cells. All are hidden
// at first, and a right click on the strip's border offers them. Nothing of them is stored.
#pragma once

#include <span>

#include "shell/palettes/grid.h"
#include "view/menu_actions.h"

class oWindow;

// The strip, with the toolbar of graphs.
void CreateToolbars();
oWindow* ToolbarStrip();  // for tests
// In a row of its own, with the cells at these units of the full palette.
void AddToolbar(std::span<const GridUnit> definition);

// A number that no toolbar has is ignored.
void ToggleToolbar(int n);
void HideAllToolbars();
void ShowAllToolbars();
// For when a switch or a style that a button shows has changed.
void UpdateVisibleToolbars();

MenuActions ToolbarMenuActions();
