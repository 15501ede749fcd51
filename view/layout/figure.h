// A figure is how one term looks: its texts and shapes and the places of its children. Layout keeps
// the places and drawing draws the rest, so what is measured and what is drawn cannot differ.
#pragma once

#include <string>
#include <variant>
#include <vector>

#include "boxes/layout/glyph_shapes.h"
#include "engine/terms/term.h"
#include "portable/ui/ports/port.h"

// x counts from the left edge and y down from the axis, on which fraction bars and signs lie.
class Figure {
 public:
  // Of a term that has been laid out.
  static Figure ofChild(Term child);
  static Figure ofText(std::string text, FontId font, int size);
  static Figure ofShape(Shape shape, int width, int ascent, int descent, int size);
  // At the shape's own width, centred on the axis.
  static Figure ofShape(Shape shape, int height, int size);
  // Nothing, as high as a character.
  static Figure strut(int size);

  // Puts a part with its left edge at x and its axis at y, and grows to hold it.
  Figure& put(Figure part, int x, int y);
  Figure& putByTop(Figure part, int x, int top);
  Figure& putByBottom(Figure part, int x, int bottom);
  // At the right end.
  Figure& add(Figure part) { return put(std::move(part), width, 0); }
  Figure& skip(int gap) {
    width += gap;
    return *this;
  }

  int height() const { return ascent + descent; }

  // Gives the children their boxes for a figure whose left end of the axis is at (x, y).
  void placeChildren(int x, int y) const;
  void drawMarks(int x, int y, const PortColor& colour) const;

  int width = 0;
  int ascent = 0;
  int descent = 0;

 private:
  struct Text {
    std::string text;
    FontId font;
  };
  struct SizedShape {
    Shape shape;
    int width, height, textSize;
  };
  // A child is placed by its axis, a text by its baseline, a shape by its top.
  struct Piece {
    int x, y;
    std::variant<Term, Text, SizedShape> what;
  };

  std::vector<Piece> pieces_;
};

// Characters stand this far below the axis.
constexpr int BaselineDrop(int size) { return size / 4; }

template <class... Parts>
Figure Row(Figure first, Parts... rest) {
  (first.add(std::move(rest)), ...);
  return first;
}
inline Figure Space(int width) { return std::move(Figure().skip(width)); }
