// One sheet with the palette, the names of its cells and the keys, made from the program's tables.
#pragma once

#include <string>
#include <vector>

struct ReferenceLine {
  std::string name;
  std::string key;  // empty when it has none
  int code = 0;     // of its cell; 0 for a menu item
};
// The cells of the palette, then the menu items whose keys are not among theirs.
std::vector<ReferenceLine> QuickReferenceLines();

void PrintQuickReference();
