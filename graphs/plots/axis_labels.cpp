#include "graphs/plots/axis_labels.h"

#include <algorithm>
#include <vector>

#include "engine/names/names.h"
#include "engine/numeric/evaluator.h"
#include "engine/terms/owned.h"
#include "graphs/graph_node.h"
#include "graphs/plots/labels.h"
#include "graphs/plots/plot_cover.h"
#include "graphs/plots/plot_pens.h"
#include "notebook/plot_settings.h"
#include "portable/runtime/scoped.h"
#include "view/layout/metrics.h"
#include "view/layout/term_layout.h"

namespace {

enum { kSideButton };
constexpr int kOtherSide = 2;

// How the labels of one axis are set.
struct Lettering {
  int side;   // 1 where `across` points, -1 on the other
  int level;  // of the text's size
  double distance = 1;
};

struct Tick {
  AxisPoint point;
  double value;
  int depth;
};

// Where there is little room. It still leaves a gap after the tick.
constexpr double kClose = 0.7;

// The distance counts the gaps between an axis and its numbers.
FinePoint PlaceBeside(const AxisPoint& point, int side, double distance) {
  return point.place + point.across * (side * distance * 2 * TickReach());
}

BoxRect BoxBeside(const AxisPoint& point, platform::Size size, int side, double distance = 1) {
  return PlaceBoxAt(size, PlaceBeside(point, side, distance), point.across * -side);
}

// A label that the frame has pushed back touches its tick, which in space covers it.
bool IsClear(const BoxRect& box, const AxisPoint& point, int side) {
  constexpr double kJustBeyondTick = 0.6;
  if (gGraphView.is3D) return !IsCovered(box);
  const FinePoint tip = PlaceBeside(point, side, kJustBeyondTick);
  return !BoxRectContainsPoint(box, RoundToPixel({tip.x - 0.5, tip.y - 0.5}));
}

// The end of a grid line beside a number would look like its sign.
void ClearBeside(const BoxRect& box) {
  BoxRect wide = box;
  InsetBoxRect(wide, -3 * gLineWeight, 0);
  if (IsMarked(wide) && !IsCovered(wide)) gDrawPort->eraseRect(wide);
}

class AxisNumbers {
 public:
  explicit AxisNumbers(Term axis) : axis_(axis) {
    constexpr double kNoise = 1e-5;
    TickStepper stepper(Child(axis, kAxisRange), 0);
    digits_ = stepper.digits();
    for (int i = 0; i < stepper.count() && ShouldContinuePlotting(); ++i) {
      stepper.setTickIndex(i);
      const std::optional<AxisPoint> point = AxisPointAt(axis, stepper);
      if (!point) continue;
      double value = EvaluateToReal(Child(axis, kAxisLabel));
      // A name that only says what the axis shows, such as "time", has no value.
      if (std::isnan(value)) value = stepper.value();
      const bool isZero = !stepper.isLogarithmic() && std::abs(value) < kNoise * stepper.span();
      ticks_.push_back({*point, isZero ? 0 : value, EvaluatePointDepth(Child(axis, kAxisAt))});
    }
  }

  // Tiny type is for margins that the user has chosen.
  Lettering chooseLettering() const {
    const Lettering usual = usualLettering(), tiny{usual.side, kSmallestLevel};
    return !gGraphView.is3D && countBesideAxis(tiny) > countBesideAxis(usual) ? tiny : usual;
  }

  bool haveRoom() const { return countBesideAxis(usualLettering()) == std::ssize(ticks_); }

  // In space, a number without room beside an upright axis takes the other side, or else is written
  // over the plot. Along the other axes that is only done for two numbers, which it takes to read a
  // scale.
  void draw(Lettering lettering) const {
    constexpr int kFewest = 2;
    // A label is wider than its tick, and may lie a little behind the cells beside that.
    constexpr int kLead = kFixedOne / 4;
    const bool isUpright = isUprightInSpace();
    std::vector<const Tick*> crowded;
    for (const Tick& tick : ticks_)
      if (!drawBeside(tick, lettering) &&
          !(isUpright && drawBeside(tick, {-lettering.side, lettering.level})))
        crowded.push_back(&tick);
    if (!isUpright && ticks_.size() - crowded.size() >= kFewest) return;
    for (const Tick* tick : crowded) {
      const auto [text, box] = labelOf(*tick, lettering);
      if (!IsHidden(box, tick->depth - kLead) && ClaimLabelBox(box))
        text.drawOutlined(box, ColourOfPlot(axis_));
    }
  }

 private:
  bool isUprightInSpace() const {
    const auto isUpright = [](const Tick& tick) {
      return std::abs(tick.point.across.x) > std::abs(tick.point.across.y);
    };
    return gGraphView.is3D && std::ranges::all_of(ticks_, isUpright);
  }

  struct Label {
    NumberText text;
    BoxRect box;
  };
  Label labelOf(const Tick& tick, Lettering lettering) const {
    const NumberText text(tick.value, digits_, lettering.level);
    return {text, BoxBeside(tick.point, text.size(), lettering.side, lettering.distance)};
  }

  bool drawBeside(const Tick& tick, Lettering lettering) const {
    const auto [text, box] = labelOf(tick, lettering);
    if (IsCovered(box) || !ClaimLabelBox(box)) return false;
    ClearBeside(box);
    text.draw(box, ColourOfPlot(axis_));
    return true;
  }

  // The axis has its way, unless more numbers find room in smaller type or, in space, where the
  // axes are foreshortened and the type is small anyway, on the other side or clear of the grid
  // there.
  Lettering usualLettering() const {
    const int side = PlotButtonValue(axis_, kSideButton) == kOtherSide ? -1 : 1;
    if (!gGraphView.is3D) return best({{side, 0}, {side, 1}});
    const Lettering onEither = best({{side, 1}, {-side, 1}});
    return isUprightInSpace() ? best({onEither, {-side, kSmallestLevel, kClose}}) : onEither;
  }

  // The first of those with the most room.
  Lettering best(std::initializer_list<Lettering> choice) const {
    return std::ranges::max(choice, {}, [&](Lettering one) { return countClear(one); });
  }

  int countBesideAxis(Lettering lettering) const {
    int count = 0;
    for (const Tick& tick : ticks_)
      count += IsClear(labelOf(tick, lettering).box, tick.point, lettering.side);
    return count;
  }

  // And how many of these stand beside the grid.
  std::pair<int, int> countClear(Lettering lettering) const {
    const ScopedSet trial(gGraphView.labels);
    std::pair<int, int> counts;
    for (const Tick& tick : ticks_) {
      const BoxRect box = labelOf(tick, lettering).box;
      if (!IsClear(box, tick.point, lettering.side) || !ClaimLabelBox(box)) continue;
      ++counts.first;
      counts.second += !IsMarked(box);
    }
    return counts;
  }

  Term axis_;
  std::vector<Tick> ticks_;
  int digits_ = 0;
};

// Between the first two numbers that leave room for it, or else beyond them.
std::optional<BoxRect> ClaimNameBox(Term axis, platform::Size size, int side) {
  constexpr int kFarthest = 4;
  TickStepper ticks(Child(axis, kAxisRange), 0);
  std::vector<AxisPoint> gaps;
  for (int i = 0; i < std::max(ticks.count() - 1, 1); ++i) {
    ticks.setAfterTick(i);
    if (const std::optional<AxisPoint> point = AxisPointAt(axis, ticks)) gaps.push_back(*point);
  }
  for (int distance = 1; distance <= kFarthest; ++distance) {
    for (const int tried : {side, gGraphView.is3D ? -side : side}) {
      for (const AxisPoint& gap : gaps) {
        const BoxRect box = BoxBeside(gap, size, tried, distance);
        if (!IsCovered(box) && ClaimLabelBox(box)) return box;
      }
    }
  }
  return std::nullopt;
}

void DrawAxisLabel(Term axis, Lettering lettering) {
  const OwnedTerm name(CopyTerm(Child(axis, kAxisLabel)));
  BoxRect& own = Node(name).box;
  // Only a long name shrinks with the numbers.
  for (const int level : {0, lettering.level}) {
    ClearTermLayouts(name);
    LayoutTerm(name, level);
    if (own.width() <= gTextSize) break;
  }
  const std::optional<BoxRect> box = ClaimNameBox(axis, ToRect(own).size(), lettering.side);
  if (!box) return;
  OffsetBoxRect(own, box->left - own.left, box->top - own.top);
  const ScopedSet unclipped(gTermClipBox, gGraphView.frame);
  const ScopedSet colour(gDrawPort->foreground, ColourOfPlot(axis));
  gDrawPort->eraseRect(*box);
  DrawTerm(name);
}

}  // namespace

std::optional<AxisPoint> AxisPointAt(Term axis, TickStepper& ticks) {
  constexpr double kNudge = 1e-4;
  const double value = ticks.value();
  const double length = ticks.end() - ticks.start();
  const double nudge = kNudge * (ticks.isLogarithmic() ? std::copysign(value, length) : length);
  const double share = (value - ticks.start()) / length;
  if (!(share > -kNudge && share < 1 + kNudge)) return std::nullopt;

  ticks.setValue(value + nudge);
  const std::optional<FinePoint> ahead = ToPort(EvaluateToScreen(Child(axis, kAxisAt)));
  ticks.setValue(value);
  const std::optional<ScreenPoint> here = EvaluateToScreen(Child(axis, kAxisAt));
  if (!here || !ahead) return std::nullopt;
  BoxRect frame = gGraphView.frame;
  InsetBoxRect(frame, -1, -1);
  if (!BoxRectContainsPoint(frame, RoundToPixel(*here))) return std::nullopt;

  const FinePoint along = *ahead - *ToPort(here);
  const double greater = std::max(std::abs(along.x), std::abs(along.y));
  if (greater == 0) return std::nullopt;
  return AxisPoint{*ToPort(here), FinePoint{-along.y, along.x} * (1 / greater)};
}

double TickReach() { return PointsOnPort(3); }

bool HaveAxisNumbersRoom(Term graph) {
  bool haveRoom = true;
  ForEachPlot(graph, [&](Term plot) {
    if (Is(plot, Kind::AxisPlot)) haveRoom &= AxisNumbers(plot).haveRoom();
  });
  return haveRoom;
}

// No name takes the place of a number.
void DrawAxisLabels(Term graph) {
  std::vector<std::pair<Term, Lettering>> axes;
  ForEachPlot(graph, [&](Term plot) {
    if (!Is(plot, Kind::AxisPlot)) return;
    const AxisNumbers numbers(plot);
    numbers.draw(axes.emplace_back(plot, numbers.chooseLettering()).second);
  });
  for (const auto& [axis, lettering] : axes) {
    const ScopedSet context(gNameContextTheory, Parent(axis));
    DrawAxisLabel(axis, lettering);
  }
}
