// What a finite run of samples says about where it is heading.
#pragma once

#include <span>

#include "portable/runtime/floats.h"

struct LimitSample {
  double value;
  double noise;  // how much of the value may be rounding error
};

// NaN when the samples support no answer.
struct LimitEstimate {
  double value = gQuietNaN;
  double error = 0;
};

// Whether the newest samples differ by no more than rounding.
bool HasSettled(std::span<const LimitSample> samples);

// A finite value when the samples close in on one, an infinity when their steps do not shrink.
LimitEstimate EstimateLimit(std::span<const LimitSample> samples);

// Whether samples that are too slow to tell are at least well on their way to the value.
bool IsHeadingFor(std::span<const LimitSample> samples, double value);

// A weaker test: whether the newest steps speak for the value. Too few samples say nothing against
// it.
bool MayReach(std::span<const LimitSample> samples, double value);
