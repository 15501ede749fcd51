// Laying out and drawing terms. A node's box is relative to its parent's, and its ascent reaches
// down to the axis. The metrics must have been set for the port (metrics.h).
#pragma once

#include <cstdint>

#include "engine/terms/term.h"
#include "view/layout/figure.h"

// How a parent changes the looks of a child.
enum class Guise : std::uint8_t {
  Plain,
  Subtracted,     // a negation among the later terms of a sum
  Bare,           // a matrix or typed brackets, without the brackets
  Cases,          // the matrix of a conditional
  BelowExponent,  // a subscript that shares its base with an exponent
};

// All that a term's layout depends on outside the term.
struct Setting {
  int level = 0;
  bool tight = false;  // no space around signs
  bool low = false;    // exponents rise less
  int brackets = 0;    // round, square, curly
  Guise guise = Guise::Plain;

  bool operator==(const Setting&) const = default;
};

// The setting of a formula's last layout.
Setting SettingOf(Term term);

// These keep a layout that is still valid. The box of a term stays where it was.
void LayoutTerm(Term term, const Setting& setting);
inline void LayoutTerm(Term term, int level) { LayoutTerm(term, Setting{.level = level}); }
inline void LayoutTermNode(Term term) { LayoutTerm(term, 0); }
// Drops the layouts of the term and of all below it.
void ClearTermLayouts(Term term);
// Whether the term has a box among its siblings.
inline bool IsPlaced(Term term) {
  return term && HasFlag(term, TermFlag::LayoutValid) && !HasFlag(term, TermFlag::Hidden);
}
// Gives a term that stays where it is a new size.
void ResizeTermBox(Term term, int width, int ascent, int descent);

// The look of a formula that is not collapsed. Lays its children out.
Figure DescribeFormula(Term term, const Setting& setting);
// The figure of a child alone; of a "?" for an empty slot.
Figure ChildFigure(Term child, const Setting& setting);

// Draws a child of the term being drawn.
void DrawTermNode(Term term);
// Draws a term at its own left and top.
void DrawTerm(Term term);
