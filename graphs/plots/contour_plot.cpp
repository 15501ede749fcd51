// Contours: the lines along which a function has round values.
#include <algorithm>
#include <cfenv>
#include <optional>
#include <set>
#include <utility>

#include "engine/numeric/evaluator.h"
#include "engine/numeric/range.h"
#include "engine/terms/numbers.h"
#include "graphs/graph_node.h"
#include "graphs/graph_progress.h"
#include "graphs/plots/contour_lines.h"
#include "graphs/plots/labels.h"
#include "graphs/plots/plot_pens.h"
#include "graphs/plots/plots.h"
#include "notebook/plot_settings.h"
#include "view/layout/metrics.h"

namespace {

enum { kAt = 1, kFirstRange, kSecondRange, kFunction };
enum { kSpacingButton, kColourButton, kStyleButton, kResolutionButton, kLabelsButton };
constexpr int kAtZeroOnly = 1;
constexpr int kMatchingResolution = 1;
constexpr int kWithLabels = 1;

SmoothPen PenOf(Term plot) {
  return CurvePen(ColourOfPlot(plot), CurveStyle{PlotButtonValue(plot, kStyleButton)});
}

// The function over the grid, whose steps are the units of rows and columns.
class GridFunction {
 public:
  GridFunction(Term plot, const SurfaceGrid& grid, Term function)
      : plot_(plot), grid_(grid), function_(function) {
    first_.initFromTerm(Child(plot, kFirstRange), grid.rows() - 1, StepMode::Intervals,
                        RangeEnds::AsGiven);
  }

  double at(double row, double column) {
    oPollUserBreak();
    if (row != row_) {
      MoveTo(first_, row);
      second_.initFromTerm(Child(plot_, kSecondRange), grid_.columns() - 1, StepMode::Intervals,
                           RangeEnds::AsGiven);
      row_ = row;
    }
    MoveTo(second_, column);
    return EvaluateToReal(function_);
  }

 private:
  // Rounding must not miss the axis, where a formula is most likely to have a pole.
  static void MoveTo(RangeSpec& range, double index) {
    constexpr double kNoise = 1e-12;
    const double value = range.from + index * range.step;
    range.setValue(std::abs(value) < kNoise * std::abs(range.step) ? 0 : value);
  }

  Term plot_;
  const SurfaceGrid& grid_;
  Term function_;
  RangeSpec first_, second_;
  double row_ = -1;
};

// Round values are where a formula is most likely to be undefined, and where two contours cross at
// a point of the grid, it would not show how they go on.
constexpr double kAside = 0.0001;

std::vector<double> SampleContourValues(Term plot, const SurfaceGrid& grid,
                                        GridFunction& function) {
  std::vector<double> values;
  for (int row = 0; row < grid.rows(); ++row) {
    for (int column = 0; column < grid.columns(); ++column) {
      ShowPlotProgress(values.size(), grid.points().size());
      values.push_back(function.at(row + kAside, column + kAside));
      EvaluatePlotPoint(Child(plot, kAt), grid.point(row, column));
    }
  }
  return values;
}

// Looks between the points of the grid for places where the function leaps, as it does at a pole.
class LeapFinder {
 public:
  LeapFinder(Term plot, const SurfaceGrid& grid, GridFunction& function,
             const std::vector<double>& values)
      : plot_(plot), grid_(grid), function_(function), values_(values) {}

  // Marks those that contours would have crossed. Answers how many points a side show the lines
  // beside them well.
  int mark() {
    constexpr int kUsualSide = 2, kSideForJumps = 129, kSideForPoles = 257;
    bool found = false;
    for (int row = 0; row < grid_.rows(); ++row)
      for (int column = 0; column < grid_.columns(); ++column)
        for (const Neighbour towards : {Neighbour::Right, Neighbour::Below}) {
          const Way way{row, column, towards == Neighbour::Below, towards == Neighbour::Right};
          const std::optional<Leap> leap = isSuspicious(way) ? leapOn(way) : std::nullopt;
          if (!leap) continue;
          // A level's line parts what is above it from what is below, also at a step. A curve that
          // is drawn as the zeros of a difference ends there.
          if (!leap->isPole && PlotButtonValue(plot_, kSpacingButton) != kAtZeroOnly) {
            SetStep(grid_.point(row, column), towards, leap->place);
            continue;
          }
          SetLeap(grid_.point(row, column), towards);
          hasPoles_ |= leap->isPole;
          found = true;
        }
    return !found ? kUsualSide : hasPoles_ && losesLines() ? kSideForPoles : kSideForJumps;
  }

 private:
  struct Way {
    int row, column, down, right;
  };
  struct Leap {
    double place;  // as a share of the way
    bool isPole;
  };

  // A pole runs on through the picture. Where it seems to end, a line lies so close beside it that
  // both pass between the same two points.
  bool losesLines() const {
    const auto leaps = [&](int row, int column, Neighbour towards) {
      return HasLeap(grid_.point(row, column), towards);
    };
    for (int row = 0; row + 1 < grid_.rows(); ++row)
      for (int column = 0; column + 1 < grid_.columns(); ++column)
        if (leaps(row, column, Neighbour::Right) ^ leaps(row + 1, column, Neighbour::Right) ^
            leaps(row, column, Neighbour::Below) ^ leaps(row, column + 1, Neighbour::Below))
          return true;
    return false;
  }

  // Of one step along the way; 0 where there is no such step.
  double rise(const Way& way, int index) const {
    const auto valueAt = [&](int i) {
      const int row = way.row + i * way.down, column = way.column + i * way.right;
      const bool isInside =
          row >= 0 && row < grid_.rows() && column >= 0 && column < grid_.columns();
      return isInside ? values_[grid_.indexOf(row, column)] : gQuietNaN;
    };
    const double difference = std::abs(valueAt(index + 1) - valueAt(index));
    return std::isfinite(difference) ? difference : 0;
  }

  // A contour seems to cross here, and the function rises more than before and after.
  bool isSuspicious(const Way& way) const {
    const double here = rise(way, 0);
    if (here == 0) return false;
    const double a = HeightOf(grid_.point(way.row, way.column));
    const double b = HeightOf(grid_.point(way.row + way.down, way.column + way.right));
    return !std::isnan(a) && !std::isnan(b) && std::floor(a) != std::floor(b) &&
           rise(way, -1) < here && rise(way, 1) < here;
  }

  // Where halving the way does not bring the values closer, however often. In the end only the leap
  // itself is left: floor(x) has a value there, and arctan(1/x) has none.
  std::optional<Leap> leapOn(const Way& way) {
    constexpr int kHalvings = 60;
    constexpr double kCloser = 0.75, kHalf = 0.49;
    const auto valueOn = [&](double share) {
      return function_.at(way.row + share * way.down + kAside,
                          way.column + share * way.right + kAside);
    };
    const auto dividesByZero = [&](double share) {
      std::feclearexcept(FE_DIVBYZERO);
      valueOn(share);
      return std::fetestexcept(FE_DIVBYZERO) != 0;
    };
    double low = 0, high = 1;
    double atLow = values_[grid_.indexOf(way.row, way.column)];
    double atHigh = values_[grid_.indexOf(way.row + way.down, way.column + way.right)];
    const double whole = std::abs(atHigh - atLow);
    for (int i = 0; i < kHalvings; ++i) {
      const double middle = std::lerp(low, high, kHalf);
      const double value = valueOn(middle);
      const double before = std::abs(value - atLow), after = std::abs(atHigh - value);
      if (!std::isfinite(value)) return Leap{middle, true};
      if (std::max(before, after) < kCloser * whole) return std::nullopt;
      (before > after ? high : low) = middle;
      (before > after ? atHigh : atLow) = value;
    }
    const bool isPole =
        std::abs(atHigh - atLow) > 2 * whole || dividesByZero(low) || dividesByZero(high);
    return Leap{low, isPole};
  }

  Term plot_;
  const SurfaceGrid& grid_;
  GridFunction& function_;
  const std::vector<double>& values_;
  bool hasPoles_ = false;
};

// Without the poles, which lose the value that was found beside them. Where rounding has missed
// one, it is still out of all proportion to that.
std::pair<double, double> SpanOfValues(const SurfaceGrid& grid, std::vector<double>& values,
                                       GridFunction& function) {
  constexpr double kProportion = 2;
  double low = gPosInfinity, high = gNegInfinity;
  for (int i = 0; i < std::ssize(values); ++i) {
    if (!std::isfinite(values[i]) || (values[i] >= low && values[i] <= high)) continue;
    const double value = function.at(i / grid.columns(), i % grid.columns());
    if (std::abs(value) <= kProportion * std::abs(values[i]))
      low = std::min(low, value), high = std::max(high, value);
    if (std::isinf(value)) values[i] = gQuietNaN;
  }
  return {low, high};
}

// Sets the grid's base and step, and answers the highest level. `bounds` is a range, or null.
double ChooseContourLevels(const SurfaceGrid& grid, int spacing, Term bounds,
                           std::vector<double>& values, GridFunction& function) {
  if (spacing == kAtZeroOnly) {
    constexpr double kBeyond = 1.1;
    double farthest = 0;
    for (const double value : values)
      if (std::isfinite(value)) farthest = std::max(farthest, std::abs(value));
    grid.levelBase() = 0;
    grid.levelStep() = kBeyond * farthest;
    return 1;
  }
  const std::pair sampled = SpanOfValues(grid, values, function);
  const auto [low, high] =
      bounds ? std::minmax({EvaluateToReal(Child(bounds, 0)), EvaluateToReal(Child(bounds, 1))})
             : sampled;
  const double step = high > low ? RoundDownToNiceStep(std::ldexp(high - low, 1 - spacing)) : 0;
  grid.levelStep() = step;
  grid.levelBase() = step > 0 ? step * std::floor(low / step) : 0;
  return step > 0 ? std::ceil((high - grid.levelBase()) / step) : 0;
}

// Gives each point its height. Answers how many points a side the lines need.
int MeasureHeights(Term plot, const SurfaceGrid& grid) {
  constexpr double kLevelsBeyond = 16;
  Term function = Child(plot, kFunction), bounds = nullptr;
  if (Is(function, Kind::Equal)) {
    if (Is(Child(function, 1), Kind::Range)) bounds = Child(function, 1);
    function = Child(function, 0);
  }
  GridFunction gridFunction(plot, grid, function);
  std::vector<double> values = SampleContourValues(plot, grid, gridFunction);
  const double top = ChooseContourLevels(grid, PlotButtonValue(plot, kSpacingButton), bounds,
                                         values, gridFunction);
  for (std::size_t i = 0; PlotPoint & point : grid.points()) {
    const double height = (values[i++] - grid.levelBase()) / grid.levelStep();
    SetHeight(point,
              height >= -kLevelsBeyond && height <= top + kLevelsBeyond ? height : gQuietNaN);
    point.tipZ = 0;
  }
  return LeapFinder(plot, grid, gridFunction, values).mark();
}

// The heights stay until the samples are dropped; a point that has one counts as coloured.
SurfaceGrid ComputeContourLevels(Term plot) {
  SurfaceGrid grid(plot);
  const auto hasHeight = [](const PlotPoint& point) { return point.has(PointBit::ColourComputed); };
  if (std::ranges::all_of(grid.points(), hasHeight)) return grid;
  while (MeasureHeights(plot, grid) > grid.rows() &&
         PlotButtonValue(plot, kSpacingButton) == kAtZeroOnly) {
    ResizeSurfaceGrid(plot, 1);
    grid = SurfaceGrid(plot);
  }
  for (PlotPoint& point : grid.points()) point.flags |= PointBit::ColourComputed;
  return grid;
}

template <class Visit>
void ForEachCell(const SurfaceGrid& grid, Visit visit) {
  for (int row = 0; row + 1 < grid.rows(); ++row)
    for (int column = 0; column + 1 < grid.columns() && ShouldContinuePlotting(); ++column)
      visit(grid.indexOf(row, column));
}

std::vector<ContourPiece> PiecesOfCell(const SurfaceGrid& grid, int cell) {
  std::vector<ContourPiece> pieces;
  TraceContourCell(grid, cell, pieces);
  return pieces;
}

// Offers the pieces in about eight by eight cells, until one of each level has been taken.
template <class Take>
void ChooseLabelPlaces(Term plot, const SurfaceGrid& grid, Take take) {
  if (PlotButtonValue(plot, kSpacingButton) == kAtZeroOnly ||
      PlotButtonValue(plot, kLabelsButton) != kWithLabels)
    return;
  const int mask = (grid.rows() - 2) / 8;
  std::set<int> labelled;
  ForEachCell(grid, [&](int cell) {
    const int nextRow = cell / grid.columns() + 1, nextColumn = cell % grid.columns() + 1;
    if ((nextRow | nextColumn) & mask) return;
    for (const ContourPiece& piece : PiecesOfCell(grid, cell)) {
      if (labelled.contains(piece.level) || !take(cell, piece)) continue;
      labelled.insert(piece.level);
      return;
    }
  });
}

bool DrawContourLabel(Term plot, const SurfaceGrid& grid, const ContourPiece& piece) {
  constexpr double kNoise = 0.01;
  const double step = grid.levelStep();
  const double value = grid.levelBase() + piece.level * step;
  const NumberText text(std::abs(value) < kNoise * step ? 0 : value,
                        DigitsForRange(step, grid.levelBase(), 10 * step) + 3,
                        gGraphView.is3D ? 1 : 0);
  const BoxRect box = PlaceBoxAt(text.size(), piece.from.place, {});
  if (!ClaimLabelBox(box)) return false;
  text.draw(box, ColourOfPlot(plot));
  return true;
}

void DrawContoursPlot(Term plot) {
  const SurfaceGrid grid = ComputeContourLevels(plot);
  std::vector<ContourPiece> pieces;
  ForEachCell(grid, [&](int cell) { TraceContourCell(grid, cell, pieces); });
  {
    const ScopedClip clip(*gDrawPort, DataArea());
    for (const std::vector<FinePoint>& line : JoinContourPieces(pieces))
      if (ShouldContinuePlotting()) gDrawPort->strokeSmooth(line, PenOf(plot));
  }
  ChooseLabelPlaces(plot, grid, [&](int, const ContourPiece& piece) {
    return DrawContourLabel(plot, grid, piece);
  });
}

// The lines of a cell come after the surface in the cells around it, and a label after those lines.
// The code of a label is the complement of its cell's, which keeps the level.
void AddContourItems(Term plot, PlotItemList& items) {
  constexpr int kLabelLead = kFixedOne / 4;
  const SurfaceGrid grid = ComputeContourLevels(plot);
  const auto depthOf = [&](int cell) {
    const auto at = [&](int offset) { return PointDepth(grid.points()[cell + offset]); };
    const auto [near, far] =
        std::minmax({at(0), at(1), at(grid.columns()), at(grid.columns() + 1)});
    return near - (far - near) / 2 - 1;
  };
  ForEachCell(grid, [&](int cell) { items.add(plot, cell, depthOf(cell)); });
  ChooseLabelPlaces(plot, grid, [&](int cell, const ContourPiece& piece) {
    grid.points()[cell].setWord(static_cast<std::uint16_t>(piece.level));
    items.add(plot, ~cell, depthOf(cell) - kLabelLead);
    return true;
  });
}

void DrawContourItem(Term plot, int code) {
  const SurfaceGrid grid(plot);
  for (const ContourPiece& piece : PiecesOfCell(grid, std::max(code, ~code))) {
    if (code >= 0)
      gDrawPort->strokeSmooth({{piece.from.place, piece.to.place}}, PenOf(plot));
    else if (static_cast<std::uint16_t>(piece.level) == grid.points()[~code].word())
      return void(DrawContourLabel(plot, grid, piece));
  }
}

void ResizeContourGrid(Term plot, int direction) {
  if (PlotButtonValue(plot, kResolutionButton) != kMatchingResolution || !SampleBufferOf(plot))
    return;
  // One that was refined for its leaps begins anew.
  const int before = (1 << (GetGraphResolution(plot) - direction)) + 1;
  if (SurfaceGrid(plot).rows() == before) return ResizeSurfaceGrid(plot, direction);
  FreeHandle(std::exchange(SampleBufferOf(plot), {}));
}

}  // namespace

const PlotKind kContourPlot{
    .draw2D = DrawContoursPlot,
    .countItems = CountGridPoints,
    .addItems = AddContourItems,
    .drawItem = DrawContourItem,
    .invalidate = ClearSurfaceGrid,
    .resize = ResizeContourGrid,
};
