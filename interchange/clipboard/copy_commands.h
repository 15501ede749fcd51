// The Edit menu's copies that are more than notebook text, and what Paste needs of this room.
#pragma once

#include "view/menu_actions.h"

MenuActions ClipboardMenuActions();
void InstallClipboard();
