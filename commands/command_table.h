// The Compute menu: its items, their commands, and the steps that a recompute runs again.
#pragma once

#include "view/menu_actions.h"

MenuActions ComputeMenuActions();

// Registers the command codes, and fills this room's rows in the calls of the notebook and the
// view.
void InstallCommands();
