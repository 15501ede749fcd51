// The Edit menu's copies that are more than notebook text, and what Paste needs of this room.
#pragma once

#include "portable/runtime/message.h"
#include "view/menu_actions.h"

// The clipboard has a picture and nothing else, and it is damaged or of no kind that can be read.
inline constexpr Message kPictureNotPasted{907};

MenuActions ClipboardMenuActions();
void InstallClipboard();
