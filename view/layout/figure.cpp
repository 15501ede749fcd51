/*
 * Turns measured texts, shapes and laid-out children into figures, then uses the finished figure
 * twice. The makers start a figure, and put merges another into it by shifting its pieces and
 * growing its extent; the variants by top and bottom just find the axis first. Once built,
 * placeChildren writes boxes into the child terms and drawMarks draws the texts and shapes, each
 * passing over the other's pieces.
 */
#include "view/layout/figure.h"

#include <algorithm>

#include "view/layout/metrics.h"

Figure Figure::ofChild(Term child) {
  const BoxRect& box = Node(child).box;
  Figure figure;
  figure.width = box.width();
  figure.ascent = box.ascent;
  figure.descent = box.descent;
  figure.pieces_.push_back({0, 0, child});
  return figure;
}

// Heights follow from the size alone; otherwise scripts would shift with the installed face.
Figure Figure::strut(int size) {
  // At size 12 the drop is 3, so this gives 9 - 3 = 6 above the axis and 3 + 3 = 6 below.
  Figure figure;
  figure.ascent = 3 * size / 4 - BaselineDrop(size);
  figure.descent = size / 4 + BaselineDrop(size);
  return figure;
}

Figure Figure::ofText(std::string text, FontId font, int size) {
  Figure figure = strut(size);
  figure.width = gDrawPort->stringWidth(text, font);
  figure.pieces_.push_back({0, BaselineDrop(size), Text{std::move(text), font}});
  return figure;
}

Figure Figure::ofShape(Shape shape, int width, int ascent, int descent, int size) {
  Figure figure;
  figure.width = width;
  figure.ascent = ascent;
  figure.descent = descent;
  figure.pieces_.push_back({0, -ascent, SizedShape{shape, width, ascent + descent, size}});
  return figure;
}

Figure Figure::ofShape(Shape shape, int height, int size) {
  // The odd pixel goes above the axis: a height of 15 gives 8 up and 7 down.
  return ofShape(shape, ShapeWidth(shape, height, size), (height + 1) / 2, height / 2, size);
}

// Grows to the right, up and down but not to the left, so a negative x adds no room there.
Figure& Figure::put(Figure part, int x, int y) {
  width = std::max(width, x + part.width);
  ascent = std::max(ascent, part.ascent - y);
  descent = std::max(descent, part.descent + y);
  for (Piece& piece : part.pieces_)
    pieces_.push_back({piece.x + x, piece.y + y, std::move(piece.what)});
  return *this;
}

Figure& Figure::putByTop(Figure part, int x, int top) {
  const int y = top + part.ascent;
  return put(std::move(part), x, y);
}

Figure& Figure::putByBottom(Figure part, int x, int bottom) {
  const int y = bottom - part.descent;
  return put(std::move(part), x, y);
}

void Figure::placeChildren(int x, int y) const {
  for (const Piece& piece : pieces_) {
    if (const Term* child = std::get_if<Term>(&piece.what)) {
      MoveBoxRectToBaseline(Node(*child).box, x + piece.x, y + piece.y);
      // A child in the figure is on view, whatever hid it before; children left out keep their
      // flag.
      SetFlag(*child, TermFlag::Hidden, false);
    }
  }
}

void Figure::drawMarks(int x, int y, const PortColor& colour) const {
  for (const Piece& piece : pieces_) {
    const int left = x + piece.x;
    const int top = y + piece.y;
    // Pieces are not sorted by x (a denominator follows its numerator), so this must not end the
    // loop.
    if (left > gTermClipBox.right + gTextSize) continue;
    if (const auto* text = std::get_if<Text>(&piece.what)) {
      gDrawPort->drawStringColored(text->text, text->font, left, top, colour);
    } else if (const auto* shape = std::get_if<SizedShape>(&piece.what)) {
      const BoxRect box{left, top, left + shape->width, top + shape->height};
      DrawShape(*gDrawPort, shape->shape, box, shape->textSize, colour);
    }
  }
}
