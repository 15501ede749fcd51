/*
 * Chooses the icon of a statement and draws it from strokes instead of stored bitmaps. A
 * statement's kind and state select a StatementIcon, Drawings holds the strokes for it, and Draw
 * scales them to the box at hand. The same drawings are registered as resource pictures in three
 * sizes, so both uses show the same art. DrawModeIcon obeys the user's display setting, while the
 * padlock is drawn regardless of it.
 */
#include "view/layout/icons.h"

#include <map>
#include <vector>

#include "engine/terms/payload.h"
#include "portable/ui/ports/pixmap.h"
#include "portable/ui/ports/sketch.h"
#include "view/layout/metrics.h"
#include "view/print.h"

namespace {

using sketch::kInk;
using sketch::Spots;

// Icons are designed on a square of this side.
constexpr int kGrid = 16;

// One step of a drawing, in grid units: a filled area, an outlined and tinted area, or an open
// line.
struct Stroke {
  enum class Way { Solid, Framed, Line };

  Way way;
  Spots spots;
  PortColor colour = kInk;
};
using Drawing = std::vector<Stroke>;

Spots Circle(double x, double y, double radius) {
  return sketch::Arc({x, y}, radius, radius, 0, 360);
}

Stroke Framed(Spots spots) { return {Stroke::Way::Framed, std::move(spots)}; }
Stroke Solid(Spots spots) { return {Stroke::Way::Solid, std::move(spots)}; }
Stroke Line(Spots spots) { return {Stroke::Way::Line, std::move(spots)}; }
Stroke Dot(double x, double y) { return Solid(Circle(x, y, 1.3)); }
// Marks the working variants. It is larger than Dot, 2.1 against 1.3, and has the working colour
// to stand out on a frame.
Stroke HotDot(double x, double y) {
  return {Stroke::Way::Solid, Circle(x, y, 2.1), sketch::kWorking};
}

// Built on the first call and kept to the end of the program; RegisterStatementIcons relies on
// that. Any icon that IconOfStatement can return, except None, needs an entry, as DrawModeIcon
// looks it up with at, which throws on a missing key.
const std::map<StatementIcon, Drawing>& Drawings() {
  using enum StatementIcon;
  // Strokes used by several icons are defined once and copied into the map, so a working icon
  // differs from its plain form by the dot alone.
  static const Stroke square = Framed({{3.5, 3.5}, {12.5, 3.5}, {12.5, 12.5}, {3.5, 12.5}});
  static const Stroke triangle = Framed({{8, 2.5}, {13.5, 12.5}, {2.5, 12.5}});
  static const Stroke tableHead = Line({{3.5, 6.5}, {12.5, 6.5}});
  static const Stroke tableSide = Line({{6.5, 3.5}, {6.5, 12.5}});
  static const Stroke axes = Line({{2.5, 2.5}, {2.5, 13.5}, {13.5, 13.5}});
  static const Stroke wave = Line({{3, 11}, {5, 6}, {7, 5}, {9, 9}, {11, 10}, {13, 4}});
  static const std::map<StatementIcon, Drawing> drawings{
      {Assumption, {square}},
      {WorkingAssumption, {square, HotDot(8, 8)}},
      {Conclusion, {triangle}},
      {WorkingConclusion, {triangle, HotDot(8, 9.2)}},
      {Table, {square, tableHead, tableSide}},
      {WorkingTable, {square, tableHead, tableSide, HotDot(9.5, 9.5)}},
      {Declaration, {Framed({{8, 2.5}, {13.5, 8}, {8, 13.5}, {2.5, 8}})}},
      {GraphGenerated, {square, Line({{5, 11}, {7, 7}, {9, 9}, {11, 5}})}},
      {Independence,
       {Line({{2.5, 12.5}, {13.5, 12.5}}), Line({{6.5, 3}, {6.5, 12.5}}),
        Line({{9.5, 3}, {9.5, 12.5}})}},
      {Rule,
       {Framed(
           {{2.5, 6.5}, {8.5, 6.5}, {8.5, 3.5}, {13.5, 8}, {8.5, 12.5}, {8.5, 9.5}, {2.5, 9.5}})}},
      {Comment,
       {Framed({{2.5, 3.5},
                {13.5, 3.5},
                {13.5, 10.5},
                {8, 10.5},
                {4.5, 13.5},
                {4.5, 10.5},
                {2.5, 10.5}})}},
      {CaseTheory, {Framed(Circle(8, 8, 5))}},
      {Graph2D, {axes, wave}},
      {Graph3D, {Line({{7.5, 2}, {7.5, 9.5}, {14, 9.5}}), Line({{7.5, 9.5}, {2.5, 14}})}},
      {Curve, {wave}},
      {Scatter, {Dot(4, 11), Dot(7, 6), Dot(10, 10), Dot(12, 4)}},
      {Surface, {Framed({{6, 4}, {14, 5}, {10, 12}, {2, 11}}), Line({{10, 4.5}, {6, 11.5}})}},
      {Contour, {Framed(Circle(8, 8, 5.5)), Framed(Circle(7, 7, 2.5))}},
      {Tag, {Framed({{2.5, 8}, {6, 4.5}, {13.5, 4.5}, {13.5, 11.5}, {6, 11.5}}), Dot(6.5, 8)}},
      {Field, {Line({{3, 13}, {11, 5}}), Solid({{13.5, 2.5}, {12, 8}, {8, 4}})}},
      {Axis,
       {Line({{2, 8.5}, {14, 8.5}}), Line({{5.5, 6}, {5.5, 11}}), Line({{10.5, 6}, {10.5, 11}})}},
      {GridLines,
       {Line({{2, 5.5}, {14, 5.5}}), Line({{2, 10.5}, {14, 10.5}}), Line({{5.5, 2}, {5.5, 14}}),
        Line({{10.5, 2}, {10.5, 14}})}},
  };
  return drawings;
}

// Strokes are painted in order, so a tinted frame has to come before the dot or lines upon it.
void Draw(oGraphPort& port, const Drawing& drawing, const BoxRect& box) {
  // Only the width sets the scale, 32 pixels giving a factor of 2, so boxes should be square.
  sketch::Sketch s(port, {box.left, box.top}, double(box.width()) / kGrid);
  for (const auto& [way, spots, colour] : drawing) {
    switch (way) {
      case Stroke::Way::Solid: s.fill(spots, colour); break;
      case Stroke::Way::Framed: s.shape(spots, colour, sketch::kTint, sketch::kRule); break;
      case Stroke::Way::Line: s.rule(spots, colour); break;
    }
  }
}

constexpr auto kIconKindTable = KindTable<StatementIcon>(StatementIcon::None)
                                    .with(Kind::Assumption, StatementIcon::Assumption)
                                    .with(Kind::Conclusion, StatementIcon::Conclusion)
                                    .with(Kind::Table, StatementIcon::Table)
                                    .with(Kind::Declaration, StatementIcon::Declaration)
                                    .with(Kind::Independence, StatementIcon::Independence)
                                    .with(Kind::Rule, StatementIcon::Rule)
                                    .with({Kind::Comment, Kind::Picture}, StatementIcon::Comment)
                                    .with(Kind::CaseTheory, StatementIcon::CaseTheory)
                                    .with(Kind::Graph2D, StatementIcon::Graph2D)
                                    .with(Kind::Graph3D, StatementIcon::Graph3D)
                                    .with(Kind::CurvePlot, StatementIcon::Curve)
                                    .with(Kind::ScatterPlot, StatementIcon::Scatter)
                                    .with(Kind::SurfacePlot, StatementIcon::Surface)
                                    .with(Kind::ContourPlot, StatementIcon::Contour)
                                    .with(Kind::TagPlot, StatementIcon::Tag)
                                    .with(Kind::VectorFieldPlot, StatementIcon::Field)
                                    .with(Kind::AxisPlot, StatementIcon::Axis)
                                    .with(Kind::GridPlot, StatementIcon::GridLines);

}  // namespace

// A statement generated by a graph keeps that icon even when it is a working one. Otherwise a
// working table or conclusion gets its own variant, and whatever else counts as working shows as a
// working assumption, even if its kind has no icon.
StatementIcon IconOfStatement(Term statement) {
  using enum StatementIcon;
  if (IsAssumptionOrConclusion(statement) &&
      HasStatementBit(statement, StatementBit::GraphGenerated))
    return GraphGenerated;
  const StatementIcon icon = kIconKindTable[KindOf(statement)];
  if (!IsWorkingStatement(statement)) return icon;
  if (icon == Table) return WorkingTable;
  return icon == Conclusion ? WorkingConclusion : WorkingAssumption;
}

// The inGraph argument matters for one setting only, and an unknown setting hides the icons.
bool AreIconsShown(bool inGraph) {
  switch (CurrentLooks().showIcons) {
    case kIconsAlways: return true;
    case kIconsInGraphsOnly: return inGraph;
    case kIconsUnlessPrinting: return !gRootBeingPrinted;
    default: return false;
  }
}

// None is tested before the lookup because the map has no drawing for it.
void DrawModeIcon(StatementIcon icon, const BoxRect& box, bool inGraph) {
  if (icon != StatementIcon::None && AreIconsShown(inGraph))
    Draw(*gDrawPort, Drawings().at(icon), box);
}

// The lock covers just the upper half of the grid, down to y = 8, so in a box of 16 its lower 8
// pixels stay empty.
void DrawPadlock(const BoxRect& box) {
  static const Drawing padlock{
      Line({{6.3, 4}, {6.3, 1.6}, {7.2, 0.6}, {8.8, 0.6}, {9.7, 1.6}, {9.7, 4}}),
      Solid({{5, 3}, {11, 3}, {11, 8}, {5, 8}})};
  Draw(*gDrawPort, padlock, box);
}

// Registers each drawing at 8, 16 and 32 pixels.
void RegisterStatementIcons() {
  constexpr int kLargeTableIcon = 13840;
  constexpr int kLargeIdsApart = 8;
  for (const auto& [icon, drawing] : Drawings()) {
    const int id = static_cast<int>(icon);
    // Large pictures are numbered from the table icon: that one gets 13840, and an icon whose id
    // is 2 higher gets 13856.
    const int large =
        kLargeTableIcon + kLargeIdsApart * (id - static_cast<int>(StatementIcon::Table));
    // The small picture takes the number after the icon's own, so no two icons may have adjacent
    // ids.
    for (const auto& [picture, side] :
         {std::pair{id + 1, kGrid / 2}, {id, kGrid}, {large, 2 * kGrid}}) {
      const BoxRect box{0, 0, side, side};
      const Drawing* art = &drawing;
      // The drawing runs later, so the lambda copies the box and a pointer. The pointer stays
      // valid because it leads into the static map; copying the strokes themselves is not needed.
      RegisterResourceImage(picture,
                            {{side, side}, [=](oGraphPort& port) { Draw(port, *art, box); }});
    }
  }
}
