// What crosses the program's border: pictures, the clipboard, the desktop, embedding.
#pragma once

#include "view/menu_actions.h"

MenuActions InterchangeMenuActions();
void InstallInterchange();
