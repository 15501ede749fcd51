// Pictures on their way to and from the clipboard.
#pragma once

#include <string>

#include "interchange/pictures/picture.h"

// To the data object being built. A null or empty picture adds nothing.
void AddWinUfoToClipboard(const WinUfo* picture);
// Never null; empty when the clipboard has nothing that makes a picture.
OwnedPicture NewWinUfoFromClipboard();
// An enhanced metafile, of whichever kind the clipboard has; empty when it has neither.
std::string GetClipboardMetafile();  // not called yet

// On the background of the comment being edited, else on a transparent white one.
OwnedPicture NewPictureOnEditorsGround(eExpr& box);
OwnedPicture NewEmptyExprPicture();  // not called yet
// Margins are in points, the box in units of gPictureDpi.
BoxRect InflateBoxByMargins(BoxRect box, const BoxRect& margins);  // not called yet
