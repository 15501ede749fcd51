#include "graphs/plots/contour_lines.h"

#include <algorithm>
#include <bit>
#include <unordered_map>

#include "graphs/plots/plot_pens.h"

namespace {

// No height lies farther from level 0.
constexpr int kMostLevels = 127;

struct Corner {
  int index;
  double height;
  FinePoint place;
};

// One byte of a point for each neighbour: nothing, a leap, or the place of a step.
constexpr int kLeap = 255, kFirstPlace = 1, kLastPlace = 254;

int ShiftOf(Neighbour towards) { return towards == Neighbour::Right ? 0 : 8; }
int MarkOf(const PlotPoint& point, Neighbour towards) {
  return point.tipZ >> ShiftOf(towards) & 0xFF;
}
void SetMark(PlotPoint& point, Neighbour towards, int mark) {
  point.tipZ = static_cast<Fixed>(point.tipZ | mark << ShiftOf(towards));
}

int MarkBetween(const SurfaceGrid& grid, const Corner& a, const Corner& b) {
  const int first = std::min(a.index, b.index), stride = std::abs(a.index - b.index);
  if (stride != 1 && stride != grid.columns()) return 0;
  return MarkOf(grid.points()[first], stride == 1 ? Neighbour::Right : Neighbour::Below);
}

// How the height bends along an edge, judged by the points beyond its ends; 0 if they disagree.
double BendAlong(const SurfaceGrid& grid, const Corner& a, const Corner& b) {
  const int stride = b.index - a.index;
  const int before = a.index - stride, after = b.index + stride;
  const bool inRow = stride == 1 && before / grid.columns() == after / grid.columns();
  if (before < 0 || after >= std::ssize(grid.points()) || !(inRow || stride == grid.columns()))
    return 0;
  const double atA = HeightOf(grid.points()[before]) - 2 * a.height + b.height;
  const double atB = HeightOf(grid.points()[after]) - 2 * b.height + a.height;
  return atA * atB > 0 ? 2 * atA * atB / (atA + atB) : 0;
}

// How far from a to b the line of the level crosses.
double ShareAt(const SurfaceGrid& grid, const Corner& a, const Corner& b, int level) {
  if (const int mark = MarkBetween(grid, a, b))
    return double(mark - kFirstPlace) / (kLastPlace - kFirstPlace);
  // The root of the parabola through both ends; a bend so strong that it would turn back is cut.
  const double rise = b.height - a.height;
  const double bend = std::clamp(BendAlong(grid, a, b) / (2 * rise), -1.0, 1.0);
  const double straight = (level - a.height) / rise;
  const double root = std::sqrt(std::max(0.0, (1 - bend) * (1 - bend) + 4 * bend * straight));
  return straight > 0 ? 2 * straight / (1 - bend + root) : 0;
}

ContourEnd CrossingOn(const SurfaceGrid& grid, Corner a, Corner b, int level) {
  if (a.index > b.index) std::swap(a, b);
  const std::uint64_t edge = std::uint64_t(a.index) << 28 | std::uint64_t(b.index);
  return {a.place + (b.place - a.place) * ShareAt(grid, a, b, level),
          edge << 8 | std::uint8_t(level)};
}

// The direction in which a smooth line passes b; nothing at a corner.
std::optional<FinePoint> TangentAt(FinePoint a, FinePoint b, FinePoint c) {
  constexpr double kCornerCosine = 0.75;
  const FinePoint in = (b - a) * (1 / Length(b - a)), out = (c - b) * (1 / Length(c - b));
  if (!(in.x * out.x + in.y * out.y > kCornerCosine)) return std::nullopt;
  const FinePoint mean = in * Length(c - b) + out * Length(b - a);
  return mean * (1 / Length(mean));
}

std::vector<FinePoint> RoundedOff(const std::vector<FinePoint>& line) {
  constexpr int kParts = 4;
  const std::size_t last = line.size() - 1;
  const bool isClosed = last > 2 && line.front() == line.back();
  const auto tangent = [&](std::size_t i) -> std::optional<FinePoint> {
    if (i > 0 && i < last) return TangentAt(line[i - 1], line[i], line[i + 1]);
    return isClosed ? TangentAt(line[last - 1], line[0], line[1]) : std::nullopt;
  };
  std::vector<FinePoint> rounded{line.front()};
  for (std::size_t i = 0; i < last; ++i) {
    const FinePoint chord = line[i + 1] - line[i];
    const auto departure = [&](std::size_t at) {
      const std::optional<FinePoint> direction = tangent(at);
      return direction ? *direction * Length(chord) - chord : FinePoint{};
    };
    const FinePoint atStart = departure(i), atEnd = departure(i + 1);
    for (int part = 1; part <= kParts; ++part) {
      const double t = double(part) / kParts;
      rounded.push_back(line[i] + chord * t + (atStart * (1 - t) - atEnd * t) * (t * (1 - t)));
    }
  }
  return rounded;
}

}  // namespace

float HeightOf(const PlotPoint& point) {
  const float height = std::bit_cast<float>(std::array{point.tipX, point.tipY});
  return std::abs(height) < kMostLevels ? height : std::numeric_limits<float>::quiet_NaN();
}

void SetHeight(PlotPoint& point, double height) {
  const auto halves = std::bit_cast<std::array<Fixed, 2>>(static_cast<float>(height));
  point.tipX = halves[0];
  point.tipY = halves[1];
}

void SetLeap(PlotPoint& point, Neighbour towards) { SetMark(point, towards, kLeap); }
void SetStep(PlotPoint& point, Neighbour towards, double share) {
  SetMark(point, towards, int(std::lround(std::lerp(kFirstPlace, kLastPlace, share))));
}
bool HasLeap(const PlotPoint& point, Neighbour towards) { return MarkOf(point, towards) == kLeap; }

void TraceContourCell(const SurfaceGrid& grid, int cell, std::vector<ContourPiece>& pieces) {
  std::array<Corner, 4> all;
  std::size_t count = 0;
  for (const int index : {cell, cell + 1, cell + grid.columns() + 1, cell + grid.columns()})
    if (const float height = HeightOf(grid.points()[index]); !std::isnan(height))
      all[count++] = {index, height};
  if (count < 3) return;
  const std::span corners(all.data(), count);
  const auto [lowest, highest] = std::ranges::minmax(corners, {}, &Corner::height);
  const int firstLevel = static_cast<int>(std::floor(lowest.height)) + 1;
  if (firstLevel > highest.height) return;

  double centre = 0;
  for (Corner& corner : corners) {
    const std::optional<FinePoint> place = PlaceOf(grid.points()[corner.index]);
    if (!place) return;
    corner.place = *place;
    centre += corner.height / double(count);
  }
  for (int level = firstLevel; level <= highest.height; ++level) {
    std::array<ContourEnd, 4> ends;
    std::size_t found = 0;
    for (std::size_t i = 0; i < count; ++i) {
      const Corner &a = corners[i], &b = corners[(i + 1) % count];
      if ((a.height < level) != (b.height < level) && MarkBetween(grid, a, b) != kLeap)
        ends[found++] = CrossingOn(grid, a, b, level);
    }
    // At a saddle the lines cut off the two corners that are unlike the centre.
    if (found == 4 && (centre < level) != (corners[0].height < level)) std::swap(ends[1], ends[3]);
    for (std::size_t i = 0; i + 1 < found; i += 2) pieces.push_back({level, ends[i], ends[i + 1]});
  }
}

std::vector<std::vector<FinePoint>> JoinContourPieces(const std::vector<ContourPiece>& pieces) {
  std::unordered_multimap<std::uint64_t, std::size_t> piecesAt;
  for (std::size_t i = 0; i < pieces.size(); ++i)
    for (const ContourEnd& end : {pieces[i].from, pieces[i].to}) piecesAt.emplace(end.key, i);
  std::vector<bool> used(pieces.size());

  // Rounding of the grid's points would turn a tiny piece any way.
  const double tiny = PointsOnPort(0.25);
  const auto follow = [&](ContourEnd end, std::vector<FinePoint>& line) {
    for (;;) {
      const auto [first, last] = piecesAt.equal_range(end.key);
      const auto next = std::find_if(first, last, [&](auto entry) { return !used[entry.second]; });
      if (next == last) return;
      used[next->second] = true;
      const ContourPiece& piece = pieces[next->second];
      end = piece.from.key == end.key ? piece.to : piece.from;
      if (Length(end.place - line.back()) >= tiny) line.push_back(end.place);
    }
  };

  std::vector<std::vector<FinePoint>> lines;
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    if (used[i]) continue;
    std::vector line{pieces[i].from.place};
    follow(pieces[i].from, line);
    std::ranges::reverse(line);
    follow(pieces[i].from, line);
    if (line.size() > 1) lines.push_back(RoundedOff(line));
  }
  return lines;
}
