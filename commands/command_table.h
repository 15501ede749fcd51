// The Compute menu: its items, their commands, and the steps that a recompute runs again.
#pragma once

#include "view/menu_actions.h"

MenuActions ComputeMenuActions();

// Fills this room's rows in the calls of the engine, the notebook and the view.
void InstallCommands();
