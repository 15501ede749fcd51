/*
 * Draws one marker around a centre: a disc, a filled square or the strokes of an outline.
 * DrawMarker decides by size first and by type after that; StrokesOf gives the outline in halves
 * of the size, and Placed scales it and moves it onto the port.
 */
#include "graphs/plots/markers.h"

#include <vector>

#include "graphs/plots/plot_pens.h"
#include "view/layout/metrics.h"

namespace {

// In halves of the marker's size.
using Figure = std::vector<FinePoint>;

// Y grows downward, so -1 is the top. Closed outlines end on a point they have already passed;
// types without strokes give an empty list.
std::vector<Figure> StrokesOf(MarkerType type) {
  constexpr double kSide = 0.4, kTip = 1.5;
  switch (type) {
    case MarkerType::Octagon:
      return {{{kSide, -1},
               {-kSide, -1},
               {-1, -kSide},
               {-1, kSide},
               {-kSide, 1},
               {kSide, 1},
               {1, kSide},
               {1, -kSide},
               {kSide, -1}}};
    case MarkerType::Plus: return {{{1, 0}, {-1, 0}}, {{0, 1}, {0, -1}}};
    case MarkerType::Cross: return {{{1, 1}, {-1, -1}}, {{1, -1}, {-1, 1}}};
    // A stroke from the top inward shows where the point is.
    case MarkerType::Triangle: return {{{0, 0}, {0, -1}, {-1, 1}, {1, 1}, {0, -1}}};
    case MarkerType::Square:
      return {{{0, 0}, {0, -1}, {-1, -1}, {-1, 1}, {1, 1}, {1, -1}, {0, -1}}};
    // The tips reach beyond the nominal size: at size 10 they lie 7.5 from the centre.
    case MarkerType::Diamond:
      return {{{0, 0}, {0, -kTip}, {-kTip, 0}, {0, kTip}, {kTip, 0}, {0, -kTip}}};
    default: return {};
  }
}

Figure Placed(Figure figure, FinePoint centre, double size) {
  // With centre (50, 50) and size 10, the corner (0.4, -1) lands on (52, 45).
  for (FinePoint& point : figure) point = centre + point * (size / 2);
  return figure;
}

void DrawDisc(FinePoint centre, double size, const PortColor& colour) {
  // A stroke through a single point, with the diameter as the pen's width.
  gDrawPort->strokeSmooth({&centre, 1}, {colour, size});
}

// In space a gleam makes a ball of it.
void DrawSpot(FinePoint centre, double size, const PortColor& colour) {
  constexpr double kLeastBall = 4;
  DrawDisc(centre, size, colour);
  if (!gGraphView.is3D || size < kLeastBall) return;
  // At size 8 the gleam is 3 wide and sits 1.5 up and 1.5 left, which keeps it inside the disc.
  const double gleam = size * 3 / 8;
  DrawDisc(centre - FinePoint{gleam / 2, gleam / 2}, gleam, Paler(colour));
}

}  // namespace

void DrawMarker(FinePoint centre, MarkerType type, double size, const PortColor& colour) {
  if (size < 1) return;
  if (size < 2) return DrawDisc(centre, CurvePen(colour).width, colour);
  // Spot and SolidSquare must be handled before StrokesOf, which has no strokes for them.
  if (type == MarkerType::Spot) return DrawSpot(centre, size, colour);
  if (type == MarkerType::SolidSquare)
    return gDrawPort->fillSmooth(Placed({{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}, centre, size),
                                 colour);
  for (Figure& stroke : StrokesOf(type))
    gDrawPort->strokeSmooth(Placed(std::move(stroke), centre, size),
                            {colour, std::max(1.0, size / 8)});
}
