// The items of the File, Edit, Notebook and Help menus that no other room brings.
#pragma once

#include "view/menu_actions.h"

MenuActions ShellMenuActions();
