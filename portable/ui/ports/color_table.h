// The program's colours for a display that shows only 256 at a time. Not called yet.
#pragma once

#include <array>

#include "portable/ui/ports/port_color.h"

using ColorPalette = std::array<PortColor, 256>;

// What the system holds stays where it is; each free (black) entry gets the program's colour.
ColorPalette CreateProgramPalette(const ColorPalette& systemPalette);
