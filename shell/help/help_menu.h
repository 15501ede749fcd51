// The Help menu, the tips and references of the Examples menu, and the Starter Library.
#pragma once

#include "view/menu_actions.h"

// None of them needs a notebook, or changes the one that is open.
MenuActions HelpMenuActions();
// Registers the pictures, and hands the starter dialog to the notebooks.
void InstallHelp();
