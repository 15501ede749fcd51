// The numbers and names that are written into a graph. They stay inside its frame and clear of one
// another.
#pragma once

#include <string>
#include <string_view>

#include "portable/ui/ports/port.h"

// Puts a blank after every third digit, counted from the point.
std::string GroupDigits(std::string_view number);

struct NumberLabel {
  std::string text;  // ends in "x10" when there is an exponent
  std::string exponent;
};
NumberLabel FormatNumberLabel(double value, int digits);

// Each part of the alignment says which side of the box lies at the place: -1 the left or top, 0
// the middle, 1 the right or bottom. A box that would be cut moves into the frame.
BoxRect PlaceBoxAt(platform::Size size, FinePoint place, FinePoint alignment);
// Takes the box for a label of the present drawing; false when another label is in the way.
bool ClaimLabelBox(const BoxRect& box);

// On a cleared box; false, and nothing drawn, when there is no room.
bool DrawNumberLabel(double value, FinePoint place, FinePoint alignment, int digits,
                     const PortColor& colour);
