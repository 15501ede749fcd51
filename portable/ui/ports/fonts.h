// Fonts by index. An index stands for a family, a size in points and a style for the whole run,
// and serves every port at that port's scale.
#pragma once

#include <string>
#include <string_view>

#include "platform/drawing/font.h"
#include "portable/runtime/box_rect.h"
#include "portable/ui/ports/font_list.h"

using FontId = int;
inline constexpr FontId kDefaultFont = 0;

struct FontSpec {
  std::string face;
  int size = 12;  // points
  bool bold = false;
  bool italic = false;
  bool underline = false;

  friend bool operator==(const FontSpec&, const FontSpec&) = default;
};

struct FontKey {
  FamilyId family = kNoFamily;
  int size = 0;
  bool bold = false;
  bool italic = false;
  bool underline = false;

  friend auto operator<=>(const FontKey&, const FontKey&) = default;
};

struct FontMetrics {
  int height = 0;
  int ascent = 0;
  int descent = 0;
  int lineHeight = 0;
  int halfHeight = 0;
  int gap = 0;
};

// Makes sure that the default font has its index. Whatever needs that calls it.
void InitFontCache();
// Lets go of every device font; the indexes stay valid.
void ReleaseDeviceFonts();

FontId FindOrAddFontEntry(const FontKey& key);
FontId FindFontForSpec(const FontSpec& spec);
// 12 points of: c, f fixed; d default; h sans; p system; s symbol; v variable; else serif.
FontId FontIndexForStyleLetter(char letter);

// An index that names no font counts as the default font, here and in every port.
FontKey FontKeyOf(FontId font);
FontSpec GetFontSpec(FontId font);

// From the size alone, and so the same for every family.
FontMetrics FontMetricsForSize(FontId font, int scale);
// From the font itself.
FontMetrics FontMetricsInto(FontId font, int scale);

// The device's font, measured once for each scale (0: the screen's). Only so many are kept, so use
// it at once.
const platform::Font& EnsureFontForScale(FontId font, int scale);

// In these two boxes of a text, `descent` is the way from the top down to the line on which the
// characters stand, and `ascent` the way to the alignment line, a quarter of the height above it.
// The first is not called yet.
BoxRect TextExtentBox(std::string_view text, FontId font, int scale);    // as high as the font
BoxRect GlyphOutlineBox(std::string_view text, FontId font, int scale);  // as high as the ink

// On the screen: the number of characters left of a caret put at x, and the x of such a caret.
int CaretIndexAtX(std::string_view text, FontId font, int x);  // not called yet
int TextWidthToPosition(std::string_view text, FontId font, int position);
