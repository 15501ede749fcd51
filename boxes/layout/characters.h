// Measuring and drawing of words and pseudo characters.
#pragma once

#include "boxes/expr.h"

class oGraphPort;
class oMeasurePort;

// The em of a size in points at a setting's level and scale.
int EmOfPoints(int points, const LayoutSetting& setting);

// For the box's own setting.
void LayOutCharacters(eChar& box, const oMeasurePort& port);
void DrawCharacters(const eChar& box, oGraphPort& port, BoxPoint origin, bool showInvisibles);

// The rest is for laid-out words.
int WidthOfCharacters(const eText& word, int count);
// How many characters lie left of a caret put at x.
int CharactersLeftOf(const eText& word, int x);

struct InkHeight {
  int above, below;  // the baseline
};
InkHeight InkOfWord(const eText& word, const oMeasurePort& port);

// The colour of what is shown only as an aid to editing.
inline constexpr PortColor kInvisiblesGrey{170, 170, 170};
