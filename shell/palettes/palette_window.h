// The palette's window. Which palette shows is a preference of each notebook.
#pragma once

#include "shell/palettes/layouts.h"
#include "view/menu_actions.h"

class oWindow;

inline PaletteKind gPaletteKind = PaletteKind::None;  // the one that shows
inline oWindow* gPaletteWindow = nullptr;

// Registers the faces and fills the calls that the rooms below make.
void InitPalettes();
MenuActions PaletteMenuActions();

// For the release of a cell or a toolbar's button; 0 does nothing.
void RunCellCommand(int code);

// For the current notebook; choosing the palette that it has leaves it with none.
void SelectPaletteKind(PaletteKind kind);
// Makes the window and its switches follow the current notebook.
void RefreshPaletteWindow();
