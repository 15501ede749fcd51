#include "engine/numeric/analysis/convergence.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

namespace {

using Samples = std::span<const LimitSample>;

constexpr size_t kWindow = 4;
constexpr double kRounding = 1e-15;
constexpr double kFlat = 1e-20;
constexpr double kLargestError = 1e-4;  // relative above 1
constexpr double kSlowestRatio = 0.9;   // between two steps, for extrapolation
constexpr double kNoiseGain = 10;       // of that extrapolation

double Step(Samples samples, size_t k) { return samples[k].value - samples[k - 1].value; }

double Spread(Samples samples) {
  const auto [low, high] = std::ranges::minmax(samples, {}, &LimitSample::value);
  return high.value - low.value;
}

double NoiseOf(const LimitSample& sample) {
  return sample.noise + kRounding * std::abs(sample.value);
}

// +1 or -1 when all steps go that way, else 0.
int Trend(Samples samples) {
  const int direction = Step(samples, 1) > 0 ? 1 : -1;
  for (size_t k = 1; k < samples.size(); ++k)
    if (!(Step(samples, k) * direction > 0)) return 0;
  return direction;
}

// A logarithm's steps stay equal; those of whatever converges shrink.
bool Diverges(Samples samples) {
  constexpr double kUndiminished = 0.99;
  const size_t last = samples.size() - 1;
  if (samples.size() <= kWindow || Trend(samples.last(kWindow + 1)) == 0) return false;
  const double step = std::abs(Step(samples, last));
  return step > kLargestError && step >= kUndiminished * std::abs(Step(samples, last / 2)) &&
         step >= kUndiminished * std::abs(Step(samples, last - 1));
}

// A plunge too steep for the other tests.
bool Vanishes(Samples samples) {
  if (samples.size() < kWindow || std::abs(samples.back().value) >= kFlat) return false;
  return Trend(samples.last(kWindow)) * samples.back().value < 0;
}

// The newest sample, when the newest few lie much closer together than the few before them.
std::optional<LimitEstimate> NewestIfClosingIn(Samples samples) {
  const size_t window = std::clamp<size_t>(samples.size() / 2, 2, kWindow);
  const double spread = Spread(samples.last(window));
  const double noise = NoiseOf(samples.back());
  const bool closingIn =
      samples.size() >= 2 * window && spread <= Spread(samples.last(2 * window).first(window)) / 2;
  if (!closingIn && spread > kNoiseGain * noise) return {};
  return LimitEstimate{samples.back().value, spread + noise};
}

// Aitken's rule: the sum of the steps after sample k, if they go on shrinking as the last two did.
std::optional<double> Extrapolate(Samples samples, size_t k) {
  const double ratio = Step(samples, k) / Step(samples, k - 1);
  if (!(ratio > 0 && ratio <= kSlowestRatio)) return {};
  return samples[k].value + Step(samples, k) * ratio / (1 - ratio);
}

// The newest samples are the noisiest, so an earlier extrapolation may be the best.
std::optional<LimitEstimate> BestExtrapolation(Samples samples) {
  std::optional<LimitEstimate> best;
  for (size_t k = samples.size(); k-- > kWindow;) {
    const auto value = Extrapolate(samples, k);
    const auto before = Extrapolate(samples, k - 1);
    const auto earlier = Extrapolate(samples, k - 2);
    if (!value || !before || !earlier) break;
    const double error = std::abs(*value - *before) + std::abs(*before - *earlier) +
                         kNoiseGain * NoiseOf(samples[k]);
    if (best && std::abs(*value - best->value) > error + best->error) break;
    if (!best || error < best->error) best = {*value, error};
  }
  return best;
}

// Those before the first that is mostly noise.
Samples ClearOnes(Samples samples) {
  constexpr double kNegligible = 1e-9, kClearness = 10;
  const auto isNoise = [](const LimitSample& sample) {
    return sample.noise > kNegligible && std::abs(sample.value) < kClearness * sample.noise;
  };
  return samples.first(std::ranges::find_if(samples, isNoise) - samples.begin());
}

// What the rule makes of the samples closes in, too, only faster.
std::vector<LimitSample> Extrapolated(Samples samples) {
  std::vector<LimitSample> closer;
  for (size_t k = 2; k < samples.size(); ++k) {
    const auto value = Extrapolate(samples, k);
    if (value)
      closer.push_back({*value, kNoiseGain * NoiseOf(samples[k])});
    else
      closer.clear();
  }
  return closer;
}

}  // namespace

bool HasSettled(Samples samples) {
  if (samples.size() < kWindow) return false;
  const Samples newest = samples.last(kWindow);
  const double spread = Spread(newest);
  if (spread <= kRounding * std::abs(newest.back().value)) return true;
  return spread < kFlat && std::abs(Step(newest, kWindow - 1)) <= std::abs(Step(newest, 1));
}

LimitEstimate EstimateLimit(Samples samples) {
  if (samples.empty()) return {};
  if (std::isinf(samples.back().value)) return {samples.back().value};
  if (samples.size() < 2) return {};
  if (Vanishes(samples)) return {0, kFlat};
  if (Diverges(samples)) return {std::copysign(gPosInfinity, Step(samples, samples.size() - 1))};

  std::optional<LimitEstimate> best = NewestIfClosingIn(samples);
  for (const auto& other : {BestExtrapolation(samples), BestExtrapolation(Extrapolated(samples))})
    if (other && (!best || other->error < best->error)) best = other;
  if (!best || !(best->error <= kLargestError * std::max(1., std::abs(best->value)))) return {};
  if (std::abs(best->value) > 2 * best->error) return *best;
  // The sum of (-20)^k/k! leaves only noise of its summands, which doesn't make it 0.
  const Samples clear = ClearOnes(samples);
  const bool isSure = clear.size() == samples.size() || std::isfinite(EstimateLimit(clear).value);
  return isSure ? *best : LimitEstimate{};
}

bool IsHeadingFor(Samples samples, double value) {
  constexpr double kShareOfWayLeft = 0.75;
  if (samples.size() < 2 * kWindow) return false;
  const Samples laterHalf = samples.last(samples.size() / 2);
  const double left = value - laterHalf.back().value;
  if (!(Trend(laterHalf) * left > 0)) return false;
  return std::isinf(value) || left / (value - laterHalf.front().value) <= kShareOfWayLeft;
}

bool MayReach(Samples samples, double value) {
  const size_t last = samples.size() - 1;
  if (samples.size() < (std::isinf(value) ? 3 : 2)) return true;
  if (std::isinf(value)) {
    const double step = Step(samples, last);
    return step * value > 0 && std::abs(step) >= std::abs(Step(samples, last - 1));
  }
  return std::abs(value - samples[last].value) <=
         kSlowestRatio * std::abs(value - samples[last - 1].value);
}
