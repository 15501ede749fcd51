// What each item of the menu bar does, and which of them carry a check mark.
#pragma once

// Shows what goes wrong; false for an id that is no command.
bool DispatchMenuCommand(int id);
bool IsMenuCommand(int id);

// Has the frame hand its menu choices here, and the menus follow the current notebook.
void InstallDispatcher();
