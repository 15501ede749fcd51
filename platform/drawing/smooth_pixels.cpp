#include "platform/drawing/smooth_pixels.h"

#include <cmath>
#include <functional>
#include <utility>
#include <vector>

#include "platform/drawing/qt_graphics.h"

namespace platform {
namespace {

constexpr float kWhole = 256;  // the share of a pixel that is fully covered
// So much ink hardly shows being put on twice, but would be missed in the notch of a joint.
constexpr float kSolid = 0.7f;
constexpr double kStraightEnough = 0.02;

// How much of a pixel a line covers whose middle passes at this distance from the pixel's centre.
float LineCoverage(float distance, float width) {
  return std::clamp(width / 2 + 0.5f - distance, 0.0f, std::min(width, 1.0f));
}

// A level or upright line moves to where it fills whole pixels, and unless it is fainter than
// one pixel it takes a whole width.
void AlignWithPixels(std::span<FinePoint> points, double& width) {
  const double whole = std::max(1.0, std::round(width));
  for (const auto across : {&FinePoint::x, &FinePoint::y}) {
    const auto [low, high] = std::ranges::minmax(points, {}, across);
    if (high.*across - low.*across > kStraightEnough) continue;
    const double middle = std::floor(low.*across - whole / 2 + 0.5) + whole / 2;
    for (FinePoint& point : points) point.*across = middle;
    if (width > 1) width = whole;
  }
}

// The pixels that the pieces of one line cover. Each keeps its greatest share and is inked once,
// or the joints would show as beads.
class LineMask {
 public:
  explicit LineMask(const Rect& area) : area_(area) {
    shares().resize(std::max(shares().size(), size_t(area.width()) * area.height()));
  }

  void cover(FinePoint from, FinePoint to, double width, bool cutOff) {
    const double reach = width / 2 + 0.5;
    const double dx = to.x - from.x, dy = to.y - from.y;
    const double lengthSquared = dx * dx + dy * dy;
    const double perLength = lengthSquared > 0 ? 1 / lengthSquared : 0;
    if (cutOff && lengthSquared == 0) return;

    const int top = within(std::min(from.y, to.y) - reach, area_.top, area_.bottom);
    const int bottom = within(std::max(from.y, to.y) + reach + 1, area_.top, area_.bottom);
    for (int y = top; y < bottom; ++y) {
      // Only the stretch of the line that comes within reach of this row matters.
      const double py = y + 0.5 - from.y;
      const double enter = dy == 0 ? 0 : dx * std::clamp((py - reach) / dy, 0.0, 1.0);
      const double leave = dy == 0 ? dx : dx * std::clamp((py + reach) / dy, 0.0, 1.0);
      const int left = within(from.x + std::min(enter, leave) - reach, area_.left, area_.right);
      const int right =
          within(from.x + std::max(enter, leave) + reach + 1, area_.left, area_.right);
      for (int x = left; x < right; ++x) {
        const double px = x + 0.5 - from.x;
        const double along = (px * dx + py * dy) * perLength;
        const double t = std::clamp(along, 0.0, 1.0);
        const double offX = px - t * dx, offY = py - t * dy;
        const float distance = std::sqrt(float(offX * offX + offY * offY));
        const float coverage = LineCoverage(distance, float(width));
        if (cutOff && (along < 0 || along >= 1) && coverage < kSolid) continue;
        uint16_t& share = shareAt(x, y);
        share = std::max(share, uint16_t(kWhole * coverage));
      }
      if (left < right) runs_.push_back({left, y, right, y + 1});
    }
  }

  // Hands out each covered pixel once, and leaves the mask clear for the next line.
  template <class Visit>
  void drain(Visit visit) {
    for (const Rect& run : runs_)
      for (int x = run.left; x < run.right; ++x)
        if (const uint16_t share = std::exchange(shareAt(x, run.top), 0)) visit(x, run.top, share);
  }

 private:
  // All zero between lines, and kept so that a long line need not clear a whole picture.
  static std::vector<uint16_t>& shares() {
    static std::vector<uint16_t> kept;
    return kept;
  }
  static int within(double place, int low, int high) {
    return int(std::clamp<double>(std::floor(place), low, high));
  }
  uint16_t& shareAt(int x, int y) {
    return shares()[size_t(y - area_.top) * area_.width() + x - area_.left];
  }

  Rect area_;
  std::vector<Rect> runs_;
};

// The four edges of a cell side by side, so that the processor measures them all at once.
class CellEdges {
 public:
  CellEdges(const CellCorners& corners, Point origin) {
    for (size_t i = 0; i < corners.size(); ++i) {
      x_[i] = float(corners[i].x - origin.x - 0.5);
      y_[i] = float(corners[i].y - origin.y - 0.5);
    }
    const Four nextX{x_[1], x_[2], x_[3], x_[0]};
    nextY_ = Four{y_[1], y_[2], y_[3], y_[0]};
    dx_ = nextX - x_;
    dy_ = nextY_ - y_;
    perLength_ = 1 / (dx_ * dx_ + dy_ * dy_ + kTiny);
  }

  // From a pixel's centre to the nearest edge, squared; negative outside, by the even-odd rule.
  float signedSquare(float x, float y) const {
    const Four px = x - x_, py = y - y_;
    Four t = (px * dx_ + py * dy_) * perLength_;
    t = t < 0 ? 0 : t;
    t = t > 1 ? 1 : t;
    const Four offX = px - t * dx_, offY = py - t * dy_;
    const Four square = offX * offX + offY * offY;
    const auto crosses = ((y_ > y) ^ (nextY_ > y)) & ((px * dy_ < py * dx_) ^ (dy_ < 0));
    const float nearest = std::min(std::min(square[0], square[1]), std::min(square[2], square[3]));
    return crosses[0] ^ crosses[1] ^ crosses[2] ^ crosses[3] ? nearest : -nearest;
  }

 private:
  using Four = float __attribute__((vector_size(4 * sizeof(float))));
  static constexpr float kTiny = 1e-12f;  // keeps an edge without length from dividing by zero

  Four x_{}, y_{}, nextY_, dx_, dy_, perLength_;
};

// Along each side of a pixel, which a shape covers part by part.
constexpr int kParts = 4;

// The first part whose middle is at or beyond a place.
int PartFrom(double place) { return int(std::ceil(place - 0.5)); }

// Places count parts of a pixel.
struct Edge {
  int top, bottom;  // the rows whose middles it crosses
  double x;         // where it crosses the next of them
  double perRow;
  int turn;  // 1 downward, -1 upward
};

// The topmost last.
std::vector<Edge> EdgesOf(std::span<const FinePoint> corners, const Rect& area) {
  std::vector<Edge> edges;
  for (size_t i = 0; i < corners.size(); ++i) {
    FinePoint from = corners[i] * kParts, to = corners[(i + 1) % corners.size()] * kParts;
    const int turn = from.y < to.y ? 1 : -1;
    if (turn < 0) std::swap(from, to);
    const int top = std::max(PartFrom(from.y), area.top * kParts);
    const int bottom = std::min(PartFrom(to.y), area.bottom * kParts);
    if (top >= bottom) continue;
    const double perRow = (to.x - from.x) / (to.y - from.y);
    edges.push_back({top, bottom, from.x + (top + 0.5 - from.y) * perRow, perRow, turn});
  }
  std::ranges::sort(edges, std::greater(), &Edge::top);
  return edges;
}

}  // namespace

SmoothPixels::SmoothPixels(QImage& image, const Rect& clip, int ratio)
    : pixels_(reinterpret_cast<QRgb*>(image.bits())),
      stride_(image.bytesPerLine() / ptrdiff_t(sizeof(QRgb))),
      clip_(graphics::FromQt(graphics::ToQt(clip, ratio))),
      ratio_(ratio) {}

void SmoothPixels::stroke(std::span<const FinePoint> points, const Stroke& stroke) {
  std::vector<FinePoint> line;
  for (const FinePoint& point : points) line.push_back(point * ratio_);
  double width = stroke.width * ratio_;
  if (stroke.crisp) AlignWithPixels(line, width);
  const Rect area = ReachOf(line, width / 2).intersected(clip_);
  if (area.empty()) return;

  LineMask mask(area);
  const bool dashed = stroke.gap > 0;
  ForEachDash(line, stroke.scaled(ratio_), [&](std::span<const FinePoint> dash) {
    if (dash.size() == 1) mask.cover(dash[0], dash[0], width, false);
    for (size_t i = 1; i < dash.size(); ++i)
      mask.cover(dash[i - 1], dash[i], width, stroke.continued && !dashed);
  });
  const QRgb ink = graphics::ToQt(stroke.color).rgb();
  mask.drain([&](int x, int y, uint32_t share) { row(y)[x] = MixPixel(row(y)[x], ink, share); });
}

void SmoothPixels::fill(std::span<const FinePoint> corners, Rgb color, FillRule rule) {
  std::vector<FinePoint> shape;
  for (const FinePoint& corner : corners) shape.push_back(corner * ratio_);
  const Rect area = ReachOf(shape, 0).intersected(clip_);
  if (area.empty()) return;

  const QRgb ink = graphics::ToQt(color).rgb();
  const int left = area.left * kParts, width = area.width() * kParts;
  std::vector<Edge> waiting = EdgesOf(shape, area), crossed;
  std::vector<int> turns(width + 1);
  for (int y = area.top; y < area.bottom; ++y) {
    std::vector<int> covered(area.width());
    for (int part = y * kParts; part < (y + 1) * kParts; ++part) {
      for (; !waiting.empty() && waiting.back().top == part; waiting.pop_back())
        crossed.push_back(waiting.back());
      std::erase_if(crossed, [part](const Edge& edge) { return edge.bottom == part; });
      for (Edge& edge : crossed) {
        turns[std::clamp(PartFrom(edge.x) - left, 0, width)] += edge.turn;
        edge.x += edge.perRow;
      }
      int winding = 0;
      for (int x = 0; x < width; ++x) {
        winding += std::exchange(turns[x], 0);
        covered[x / kParts] += rule == FillRule::NonZero ? winding != 0 : winding & 1;
      }
    }
    for (int x = 0; x < area.width(); ++x) {
      QRgb& pixel = row(y)[area.left + x];
      pixel = MixPixel(pixel, ink, uint32_t(kWhole) * covered[x] / (kParts * kParts));
    }
  }
}

// The fill is whole up to the edges and fades only beyond them, so neighbours leave no seam. The
// mesh is mixed into the fill before that goes onto the paper, so a line that two cells share is
// no darker than one.
void SmoothPixels::fillCell(const CellCorners& corners, Rgb fill, const Stroke& mesh) {
  CellCorners cell = corners;
  for (FinePoint& corner : cell) corner = corner * ratio_;
  const float meshWidth = float(mesh.width * ratio_);
  const float solid = std::max(0.0f, meshWidth / 2 - 0.5f);  // how far beyond the edges
  const Rect area = ReachOf(cell, solid).intersected(clip_);
  const CellEdges edges(cell, area.topLeft());
  const QRgb paint = graphics::ToQt(fill).rgb();
  const QRgb ink = graphics::ToQt(mesh.color).rgb();
  const float reachSquared = (solid + 1) * (solid + 1);

  for (int y = area.top; y < area.bottom; ++y) {
    QRgb* const pixels = row(y) + area.left;
    for (int x = 0; x < area.width(); ++x) {
      const float square = edges.signedSquare(float(x), float(y - area.top));
      if (square <= -reachSquared) continue;
      if (square >= reachSquared) {
        pixels[x] = paint;
        continue;
      }
      const float distance = std::sqrt(std::abs(square));
      const QRgb colour =
          MixPixel(paint, ink, uint32_t(kWhole * LineCoverage(distance, meshWidth)));
      const float coverage = square < 0 ? std::clamp(solid + 1 - distance, 0.0f, 1.0f) : 1;
      pixels[x] = MixPixel(pixels[x], colour, uint32_t(kWhole * coverage));
    }
  }
}

}  // namespace platform
