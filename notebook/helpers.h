// Small services of notebooks for graphs, tables and the keyboard.
#pragma once

#include <span>

#include "portable/runtime/box_rect.h"
#include "portable/ui/ports/port_color.h"

class oGraphPort;
struct MenuButton;

// The significant digits that tell apart values a step from each other between two bounds.
int DigitsForRange(double step, double a, double b);

// The direction of (x, y) on a colour wheel that has red at the right.
PortColor ComplexPhaseColour(double x, double y, bool softer);
void SetColourButtonFromPortColor(const PortColor& colour, MenuButton& button);
void DrawHatchOverRect(oGraphPort& port, const BoxRect& box);

// Makes every printable character of the key table type itself.
void ResetCharacterMap(std::span<int> keystrokeTable);
