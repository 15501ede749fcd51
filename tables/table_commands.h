// The commands that compute tables.
#pragma once

#include "view/menu_actions.h"

// One table for each selected formula or curve; without any, for the nearest graph's first curve.
void DoGenerateTableCommand();
// One table for each selected differential equation, which from then on defines its variable.
void DoIntegrateOdeCommand();

MenuActions TableMenuActions();
void InstallTables();
