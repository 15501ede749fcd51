/*
 * Cuts a fine line into its inked dashes, and finds the whole pixels that a set of points with a
 * margin can touch.
 */
#include "platform/drawing/stroke.h"

#include <cmath>
#include <vector>

namespace platform {

double Length(FinePoint vector) { return std::sqrt(vector.x * vector.x + vector.y * vector.y); }

Stroke Stroke::scaled(double factor) const {
  Stroke result = *this;
  for (double* length : {&result.width, &result.dash, &result.gap, &result.travelled})
    *length *= factor;
  return result;
}

// Walks the line with `untilChange`, the length left until ink turns to gap or back, which is
// carried over from one segment to the next. With dash 6, gap 4 and 13 travelled, the phase is 3,
// so the first 3 units are inked.
void ForEachDash(std::span<const FinePoint> line, const Stroke& stroke,
                 const std::function<void(std::span<const FinePoint>)>& visit) {
  if (line.empty()) return;
  if (stroke.gap <= 0) return visit(line);

  const double period = stroke.dash + stroke.gap;
  const double phase = std::fmod(stroke.travelled, period);
  bool inked = phase <= stroke.dash;
  double untilChange = (inked ? stroke.dash : period) - phase;
  std::vector<FinePoint> dash{line.front()};
  for (size_t i = 1; i < line.size(); ++i) {
    const FinePoint step = line[i] - line[i - 1];
    const double length = Length(step);
    // A segment of no length never enters this loop, so nothing is divided by zero.
    for (; untilChange < length; untilChange += inked ? stroke.dash : stroke.gap) {
      const FinePoint change = line[i - 1] + step * (untilChange / length);
      dash.push_back(change);
      if (inked) visit(dash);
      // The points handed to `visit` are overwritten here, so they hold only during the call.
      dash.assign(1, change);
      inked = !inked;
    }
    untilChange -= length;
    dash.push_back(line[i]);
  }
  if (inked) visit(dash);
}

Rect ReachOf(std::span<const FinePoint> points, double margin) {
  constexpr double kFarthest = 1 << 24;
  if (points.empty()) return {};
  FinePoint low = points.front(), high = low;
  for (const FinePoint& point : points) {
    // Written as a negation, because a comparison with NaN is false and would otherwise let it
    // pass.
    if (!(std::abs(point.x) + std::abs(point.y) + margin < kFarthest)) return {};
    low = {std::min(low.x, point.x), std::min(low.y, point.y)};
    high = {std::max(high.x, point.x), std::max(high.y, point.y)};
  }
  // The soft edge touches the pixels whose centres lie within one more pixel. The shift keeps the
  // numbers positive, where cutting off the fraction rounds down.
  const auto whole = [](double place) { return int(place + 2 * kFarthest) - int(2 * kFarthest); };
  const double reach = margin + 0.5;
  return {whole(low.x - reach), whole(low.y - reach), whole(high.x + reach) + 1,
          whole(high.y + reach) + 1};
}

}  // namespace platform
