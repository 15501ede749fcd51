// Joins the rooms' lists of menu actions, runs the chosen one and keeps the items' marks.
#pragma once

// Shows what goes wrong; false for an id that is no command.
bool DispatchMenuCommand(int id);
bool IsMenuCommand(int id);

// Has the frame hand its menu choices here, and the menus follow the current notebook.
void InstallDispatcher();
