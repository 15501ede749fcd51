// One sheet that shows what the ports can draw, the same on every port.
#pragma once

#include <vector>

#include "portable/ui/ports/port.h"

// The whole sheet in the units of a port of this scale.
BoxRect SheetBox(int scale);
std::vector<FontId> SheetFonts();
void DrawSheet(oGraphPort& port);
