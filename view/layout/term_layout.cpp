#include "view/layout/term_layout.h"

#include <algorithm>

#include "engine/terms/error_term.h"
#include "portable/runtime/scoped.h"
#include "view/layout/metrics.h"
#include "view/layout/statements.h"

namespace {

// How a setting is kept in a node's layout byte. The bracket shape stands among the flags.
constexpr int kLevelMask = 0x03;
constexpr int kTightBit = 0x04;
constexpr int kLowBit = 0x08;
constexpr int kGuiseShift = 4;

// In text sizes: a fresh result beyond these is collapsed when the notebook asks for that.
constexpr int kCollapseWidth = 32;
constexpr int kCollapseHeight = 16;

constexpr int kLevelsBetweenChecks = 64;

int gDepth = 0;
// Where the box of the term being drawn lies in the port.
BoxPoint gOrigin;

void StoreSetting(Term term, const Setting& setting) {
  TermNode& node = Node(term);
  node.sizeLevel = setting.level | (setting.tight ? kTightBit : 0) | (setting.low ? kLowBit : 0) |
                   static_cast<int>(setting.guise) << kGuiseShift;
  node.flags = (node.flags & ~TermFlag::BracketShape) | setting.brackets << kBracketShapeShift;
}

Figure CollapsedMarker(int size) {
  const int rule = RuleThickness(size);
  const int half = size / 4;
  const auto block = [&](int width, int height) {
    return Figure::ofShape(Shape::FractionBar, width, 0, height, size);
  };
  Figure marker = Figure::strut(size);
  marker.put(block(size, rule), 0, -half).put(block(size, rule), 0, half - rule);
  marker.put(block(rule, 2 * half), 0, -half).put(block(rule, 2 * half), size - rule, -half);
  for (int dot = 1; dot <= 3; ++dot)
    marker.put(block(2 * rule, 2 * rule), dot * size / 4 - rule, -rule);
  return Row(Space(size / 8), std::move(marker), Space(size / 8));
}

Figure DescribeCollapsed(Term term, Setting setting) {
  const int size = TextSizeAt(setting.level);
  for (Term child : Children(term))
    if (child) SetFlag(child, TermFlag::Hidden);
  if (!IsNaryTerm(term) || ChildCount(term) == 0) return CollapsedMarker(size);

  const Figure dots = Figure::ofText("...", TermFont(FontRole::Text, setting.level), size);
  const Term shown = Child(term, std::min<int>(Node(term).level, ChildCount(term) - 1));
  setting.guise = Guise::Plain;
  return Row(dots, ChildFigure(shown, setting), dots);
}

Figure Describe(Term term, const Setting& setting) {
  const ScopedSet depth(gDepth, gDepth + 1);
  if (gDepth % kLevelsBetweenChecks == 0) {
    const ScopedSet uninterrupted(gPollingOff, true);
    CheckRecursionDepth(term);
  }
  const bool collapsed = HasFlag(term, TermFlag::Collapsed) && !IsAtomTerm(term);
  return collapsed ? DescribeCollapsed(term, setting) : DescribeFormula(term, setting);
}

bool CollapsesByItself(Term term, const Figure& figure, int size) {
  return HasFlag(term, TermFlag::FreshResult) && CurrentLooks().autoCollapsar &&
         !IsRelationTerm(term) &&
         (figure.width > kCollapseWidth * size || figure.height() > kCollapseHeight * size);
}

void LayoutFormula(Term term, const Setting& setting) {
  if (HasFlag(term, TermFlag::LayoutValid) && SettingOf(term) == setting) return;
  SetFlag(term, TermFlag::LayoutValid, false);
  Figure figure = Describe(term, setting);
  if (CollapsesByItself(term, figure, TextSizeAt(setting.level))) {
    SetFlag(term, TermFlag::Collapsed);
    figure = Describe(term, setting);
  }
  figure.placeChildren(0, figure.ascent);
  ResizeTermBox(term, figure.width, figure.ascent, figure.descent);
  StoreSetting(term, setting);
  SetFlag(term, TermFlag::FreshResult, false);
  SetFlag(term, TermFlag::LayoutValid);
}

void DrawFormula(Term term) {
  const Figure figure = Describe(term, SettingOf(term));
  figure.placeChildren(0, figure.ascent);
  figure.drawMarks(gTermRect.left, gTermRect.baseline(), gDrawPort->foreground);
  for (Term child : Children(term))
    if (IsPlaced(child)) DrawTermNode(child);
}

}  // namespace

Setting SettingOf(Term term) {
  const TermNode& node = Node(term);
  return {.level = node.sizeLevel & kLevelMask,
          .tight = (node.sizeLevel & kTightBit) != 0,
          .low = (node.sizeLevel & kLowBit) != 0,
          .brackets = node.flags >> kBracketShapeShift,
          .guise = static_cast<Guise>(node.sizeLevel >> kGuiseShift)};
}

void LayoutTerm(Term term, const Setting& setting) {
  if (IsStatementTerm(term))
    LayoutStatement(term);
  else
    LayoutFormula(term, setting);
}

void ClearTermLayouts(Term term) {
  if (!term) return;
  SetFlag(term, TermFlag::LayoutValid | TermFlag::Drawn, false);
  for (Term child : Children(term)) ClearTermLayouts(child);
}

void ResizeTermBox(Term term, int width, int ascent, int descent) {
  BoxRect& box = Node(term).box;
  box = {box.left, box.top, box.left + width, box.top + ascent + descent, ascent, descent};
}

Figure ChildFigure(Term child, const Setting& setting) {
  if (!child)
    return Figure::ofText("?", TermFont(FontRole::Text, setting.level), TextSizeAt(setting.level));
  LayoutTerm(child, setting);
  return Figure::ofChild(child);
}

void DrawTermNode(Term term) {
  BoxRect box = Node(term).box;
  OffsetBoxRect(box, gOrigin.x, gOrigin.y);
  BoxRect reach = WithInkMargin(box);
  // A statement's marks reach to the right of it.
  if (IsStatementTerm(term)) reach.right = std::max(reach.right, gTermClipBox.right);
  if (!BoxRectsMeet(reach, gTermClipBox)) return;

  const ScopedSet origin(gOrigin, BoxPoint{box.left, box.top});
  const ScopedSet rect(gTermRect, box);
  if (IsStatementTerm(term))
    DrawStatement(term);
  else
    DrawFormula(term);
  SetFlag(term, TermFlag::Hidden, false);
  SetFlag(term, TermFlag::Drawn);
}

void DrawTerm(Term term) {
  const ScopedSet origin(gOrigin, BoxPoint{});
  DrawTermNode(term);
}
