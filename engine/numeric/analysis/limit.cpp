// Limits by sampling: the distance to a finite target is halved, the point on the way to an
// infinite one multiplied. Close to the target cancellation can eat every digit and leave samples
// that agree perfectly on a wrong value, so each sample is taken again with all intermediate values
// shaken, and sampling ends where that begins to matter. The answer has only the digits that are
// supported.
#include <algorithm>
#include <cfenv>
#include <cfloat>
#include <cmath>
#include <optional>
#include <random>
#include <vector>

#include "engine/algebra/formula.h"
#include "engine/calculus/variables.h"
#include "engine/numeric/analysis/convergence.h"
#include "engine/numeric/analysis/recognize.h"
#include "engine/numeric/handlers.h"
#include "engine/numeric/name_values.h"
#include "engine/numeric/operators.h"
#include "engine/numeric/rounding.h"
#include "engine/numeric/wide_values.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"

namespace {

constexpr double kFirstOffset = 0.1340291204;
// Not whole numbers, at which cos(pi x) would look constant.
constexpr double kFarStartUp = 10492842 + kFirstOffset;
constexpr double kFarStartDown = -10392023 - kFirstOffset;
constexpr double kFarGrowth = 100, kDenseGrowth = 1.25;
constexpr double kFirstWhole = 8;

// A function may look constant until the target is quite near.
constexpr size_t kFewestHalvings = 30;
constexpr size_t kFewestFarSamples = 4;

// A sum up to x takes longer with each sample.
constexpr std::uint32_t kMostPolls = 1'000'000;

constexpr int kShakes = 3;
constexpr double kHarmlessNoise = 1e-13;  // relative to the value
constexpr double kNoiseMargin = 1000;     // a step must be that much larger than its noise

// The points origin + offset, origin + offset * factor, ...
struct Path {
  double origin;
  double offset;
  double factor;
};

struct Approach {
  std::vector<LimitSample> samples;
  size_t inRange = 0;  // how many were taken before anything overflowed or underflowed

  std::span<const LimitSample> trusted() const { return std::span(samples).first(inRange); }
  bool hasLeftRange() const { return inRange < samples.size(); }
};

bool Agree(LimitEstimate a, LimitEstimate b) {
  return a.value == b.value || std::abs(a.value - b.value) <= 2 * (a.error + b.error);
}

bool CountsUpTo(Term x, Term f) {
  const OwnedTerm opened = WithCallsOpened(WithDefinitionsOpened(formula::Copy(f), x));
  return RunsUpTo(x, opened, {Kind::Summation, Kind::IteratedProduct});
}

bool IsSlow(Term part) {
  constexpr KindSet kKinds{Kind::Summation, Kind::IteratedProduct, Kind::Integral, Kind::Limit};
  return kKinds.contains(KindOf(part));
}

class LimitSampler {
 public:
  LimitSampler(Term variable, Term expression, int element, double target)
      : variable_(variable),
        expression_(expression),
        element_(element),
        target_(target),
        counts_(std::isinf(target) && CountsUpTo(variable, expression)),
        isSlow_(counts_ || formula::Contains(expression, IsSlow)) {}

  // From above (side +1) or below (-1). Where the value at the target fits, it is the exact answer.
  LimitEstimate oneSided(int side) { return valueFrom(side).value_or(LimitEstimate{}); }

  // Where the function has values on one side only, as x ln(x) at 0, that side tells.
  LimitEstimate twoSided() {
    const auto below = valueFrom(-1), above = valueFrom(+1);
    if (!below || !above) return below.value_or(above.value_or(LimitEstimate{}));
    if (!Agree(*below, *above)) return {};
    return below->error < above->error ? *below : *above;
  }

 private:
  // Nothing where the function has no values.
  std::optional<LimitEstimate> valueFrom(int side) {
    if (counts_) return overWholeNumbers();
    Approach approach = follow(pathFrom(side));
    Approach nearer = approach;
    const auto startedTooFar = [&] {
      return std::isinf(target_) && nearer.inRange < kFewestFarSamples;
    };
    if (startedTooFar()) nearer = follow({0, std::copysign(1 / kFirstOffset, target_), 2});
    // Too few samples would not tell whether the others are a mere overflow.
    if (startedTooFar() && !nearer.samples.empty())
      nearer = follow({0, std::copysign(1 + kFirstOffset, target_), kDenseGrowth});
    if (approach.samples.empty()) approach = nearer;
    const LimitEstimate estimate = unlessFactorialTurns(estimateFrom(approach, nearer));
    if (std::isnan(estimate.value) && needsWholeNumbers()) return overWholeNumbers();
    const double atTarget = valueAt(target_);
    const bool fits = std::isnan(estimate.value)
                          ? approach.samples.empty() || IsHeadingFor(approach.samples, atTarget)
                          : Agree(estimate, {atTarget});
    if (fits && std::isnan(atTarget) && approach.samples.empty()) return std::nullopt;
    return fits ? LimitEstimate{atTarget} : estimate;
  }

  Path pathFrom(int side) const {
    if (std::isfinite(target_)) return {target_, side * kFirstOffset, 0.5};
    return {0, target_ > 0 ? kFarStartUp : kFarStartDown, kFarGrowth};
  }

  // (-1/2)^x has no value between them.
  bool needsWholeNumbers() {
    return std::isinf(target_) && std::isnan(valueAt(std::copysign(1 / kFirstOffset, target_))) &&
           std::isfinite(valueAt(std::copysign(kFirstWhole, target_)));
  }

  // x!/100^x shrinks up to 100, and then grows beyond all bounds.
  LimitEstimate unlessFactorialTurns(const LimitEstimate& estimate) {
    constexpr double kNearest = 256, kFarthestSum = 512, kFarthest = 1e4;
    const auto isFactorial = [](Term part) { return Is(part, Kind::Factorial); };
    if (!(target_ > 0) || !std::isinf(target_) || !std::isfinite(estimate.value) ||
        !formula::Contains(expression_, isFactorial))
      return estimate;
    for (double x = kNearest; x <= (counts_ ? kFarthestSum : kFarthest); x *= 2) {
      const double far = valueAt(x);
      if (std::isnan(far)) return {};
      if (std::abs(far) > 1 / DBL_EPSILON) return {std::copysign(gPosInfinity, far)};
    }
    return estimate;
  }

  LimitEstimate overWholeNumbers() {
    const auto from = [&](double origin) {
      return EstimateLimit(follow({origin, std::copysign(kFirstWhole, target_), 2}).trusted());
    };
    const LimitEstimate even = from(0), odd = from(1);
    return Agree(even, odd) ? unlessFactorialTurns(even) : LimitEstimate{};
  }

  // Samples that went out of range count only as far as the earlier ones bear them out.
  static LimitEstimate estimateFrom(const Approach& approach, const Approach& nearer) {
    const LimitEstimate early = EstimateLimit(nearer.trusted());
    LimitEstimate whole = EstimateLimit(approach.samples);
    if (const LimitEstimate other = EstimateLimit(nearer.samples);
        Agree(other, whole) && other.error < whole.error)
      whole = other;
    if (std::isfinite(early.value))
      return Agree(early, whole) && whole.error < early.error ? whole : early;
    if (std::isnan(whole.value)) return early;
    const bool isBorneOut = nearer.hasLeftRange() && MayReach(nearer.trusted(), whole.value);
    return approach.hasLeftRange() && !isBorneOut ? LimitEstimate{} : whole;
  }

  // As far as it comes in reasonable time.
  Approach follow(Path path) {
    Approach approach;
    const std::uint32_t outerEnd = gLastPoll;
    const PollAllowance allowance(kMostPolls);
    const EvalScope scope(gEvalMode);  // an end within a sample leaves its parts on the stack
    try {
      followAllOf(path, approach);
    } catch (const oError& error) {
      const bool isOwnEnd = allowance.isUsedUp() && gPollCount <= outerEnd;
      if (error.id != Message::UserBreak || !isOwnEnd) throw;
    }
    return approach;
  }

  void followAllOf(Path path, Approach& approach) {
    auto& samples = approach.samples;
    const size_t fewest = path.factor == kFarGrowth ? kFewestFarSamples : kFewestHalvings;
    for (double x; (x = path.origin + path.offset) != target_; path.offset *= path.factor) {
      const double value = valueAt(x);
      const bool inRange = !std::fetestexcept(kOutOfRange);
      // The domain may begin nearer to the target.
      if (std::isnan(value) && samples.empty()) continue;
      // Infinite or 0 only because a part of it is: (x!)^(1/x).
      const bool isExtreme = std::isinf(value) || value == 0;
      const bool hasLeftRange = !inRange && isExtreme && !MayReach(samples, value);
      if (std::isnan(value) || hasLeftRange) break;

      const LimitSample sample{value, noiseAt(x, value)};
      const bool drowning = !samples.empty() && sample.noise > kHarmlessNoise * std::abs(value) &&
                            sample.noise * kNoiseMargin > std::abs(value - samples.back().value);
      // The last sample may carry some noise, but not a sudden flood of it.
      if (drowning && sample.noise > kNoiseMargin * samples.back().noise && samples.size() > 1)
        break;
      if (inRange && approach.inRange == samples.size()) ++approach.inRange;
      samples.push_back(sample);
      if (drowning || std::isinf(value) || (samples.size() >= fewest && HasSettled(samples))) break;
    }
  }

  double valueAt(double x, int shake = 0) {
    const ScopedSet probe(gRoundingProbe, shake);
    variable_.set(x);
    if (std::fetestexcept(kOutOfRange)) std::feclearexcept(kOutOfRange);  // which takes long
    EvaluateTerm(expression_);
    oPollUserBreak();
    const double value = RealIfImagNegligible(PopElement(element_));
    const bool isEnough = isSlow_ || !std::fetestexcept(kOutOfRange);
    return isEnough ? value : ValueInWideRange(expression_, value);
  }

  double noiseAt(double x, double value) {
    if (std::isinf(value)) return 0;
    double largest = 0;
    for (int shake = 1; shake <= kShakes; ++shake) {
      const double change = std::abs(valueAt(x, shake) - value);
      largest = std::max(largest, std::isnan(change) ? gPosInfinity : change);
    }
    return 2 * largest / kShakeInRoundings;
  }

  NameValueScope variable_;
  Term expression_;
  int element_;
  double target_;
  bool counts_;  // up to the variable, which goes to infinity
  bool isSlow_;  // and not evaluated twice
};

}  // namespace

void EvalLimit(Term limit) {
  // Who shakes the values sees how far this one may be off.
  const double shake = gRoundingProbe ? std::uniform_real_distribution<double>(-1, 1)(gShaker) : 0;
  const ScopedSet steady(gRoundingProbe, 0);
  Term variable = Child(limit, 0), expression = Child(limit, 2);
  EvaluateTerm(Child(limit, 1));
  const double target = PopReal();
  if (std::isnan(target) || IsRoundedNumber(Child(limit, 1)) || !IsVariableTerm(variable))
    return PushReal(gQuietNaN);

  const LimitDirection direction = DirectionOfLimit(limit);
  double largestError = 0;
  const auto pushLimitOf = [&](Term f, int element) {
    // The same limit gets the same answer every time.
    const ScopedSet repeatable(gShaker, std::minstd_rand());
    LimitSampler sampler(variable, f, element, target);
    const bool isTwoSided = direction == LimitDirection::TwoSided && std::isfinite(target);
    const auto [found, error] =
        isTwoSided ? sampler.twoSided()
                   : sampler.oneSided(direction == LimitDirection::FromAbove ? 1 : -1);
    const double value = SupportedDigits(found, error);
    const double mayBeOff = std::isfinite(value) ? error + std::abs(value - found) : 0;
    largestError = std::max(largestError, mayBeOff);
    const bool isZero = std::isfinite(target) && std::abs(value) < gNumericTolerance;
    PushReal((isZero ? 0 : value) + shake * mayBeOff);
  };
  if (FindVarRecord(expression))
    if (Term value = LookupNameValue(expression).value; Is(value, Kind::Matrix)) expression = value;
  const double nearby =
      std::isfinite(target) ? target + kFirstOffset : std::copysign(kFirstWhole, target);
  PushElements(expression, variable, nearby, [&](int i) {
    // By itself, an element does not suffer from the overflow of another.
    Is(expression, Kind::Matrix) ? pushLimitOf(Child(expression, i), kScalar)
                                 : pushLimitOf(expression, i);
  });
  gLimitError = largestError;
}
