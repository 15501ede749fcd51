// The marks over or under a row: dots, bars, hats and arrows.
#pragma once

#include "boxes/variants.h"
#include "portable/runtime/box_rect.h"

class oGraphPort;
struct PortColor;

int MarkHeight(MarkKind kind, int textSize);
void DrawMark(oGraphPort& port, int variant, const BoxRect& box, int textSize,
              const PortColor& colour);
