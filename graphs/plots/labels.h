// The numbers and names that are written into a graph. They stay inside its frame and clear of one
// another.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "graphs/graph_view.h"
#include "portable/ui/ports/port.h"

// Puts a blank after every third digit, counted from the point.
std::string GroupDigits(std::string_view number);

struct NumberLabel {
  std::string text;  // ends in "x10" when there is an exponent
  std::string exponent;
};
NumberLabel FormatNumberLabel(double value, int digits);

// Each part of the alignment says which side of the box lies at the place: -1 the left or top, 0
// the middle, 1 the right or bottom. A box that would be cut moves into the room.
BoxRect PlaceBoxAt(platform::Size size, FinePoint place, FinePoint alignment,
                   const BoxRect& room = gGraphView.frame);
// Takes the box for a label of the present drawing; false when another label, or one of the
// frame's controls, is in the way.
bool ClaimLabelBox(const BoxRect& box);

// A number, set for `gDrawPort` in the text size of a level.
class NumberText {
 public:
  NumberText(double value, int digits, int level);

  platform::Size size() const { return size_; }
  // On a cleared box of that size.
  void draw(const BoxRect& box, const PortColor& colour) const;
  // With a rim of paper around each figure, and the rest of the box left as it is.
  void drawOutlined(const BoxRect& box, const PortColor& colour) const;

 private:
  struct Run {
    std::string text;
    FontId font;
    int rise;
  };
  void appendRuns(std::string_view text, int level, int rise);
  void drawRuns(int left, int bottom, const PortColor& colour) const;

  std::vector<Run> runs_;
  platform::Size size_;
};
