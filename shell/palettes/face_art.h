// What the files of faces share. A face is drawn in a cell of 24 x 24 whose top row and left column
// are the grid's hairline. It keeps about three pixels from the edge and has one accent.
#pragma once

#include <span>

#include "portable/ui/ports/sketch.h"

struct Face {
  int code;
  void (*draw)(sketch::Sketch&);
};

std::span<const Face> GraphFaces();
std::span<const Face> TemplateFaces();
std::span<const Face> CommandFaces();
// For these the code says what to draw.
void DrawMatrixFace(sketch::Sketch& s, int rows, int columns);
void DrawKeyFace(sketch::Sketch& s, int code);
void DrawSwitchFace(sketch::Sketch& s, int code, bool on);

namespace sketch {

inline constexpr double kMid = 12.5;

inline Run Letter(std::u16string_view text, double size = 15, double rise = 0, double gap = 0) {
  return {text, Type::Italic, size, kText, rise, gap};
}
inline Run Upright(std::u16string_view text, double size = 15, double rise = 0, double gap = 0) {
  return {text, Type::Roman, size, kText, rise, gap};
}
inline Run In(const PortColor& colour, Run run) {
  run.colour = colour;
  return run;
}
// The letter that stands for the selection.
inline Run Taken(double size = 15, std::u16string_view text = u"x") {
  return In(kAccent, Letter(text, size));
}

inline void Parens(Sketch& s, double reach, double height, double y = kMid) {
  constexpr double kWidth = 3.4;
  s.glyph(u'(', {kMid - reach, y - height / 2}, kWidth, height);
  s.glyph(u')', {kMid + reach - kWidth, y - height / 2}, kWidth, height);
}

}  // namespace sketch
