// Names for the items of the Compute menu that tests choose.
#pragma once

namespace MenuCommand {
enum : int {
  Calculate = 4097,
  Simplify = 4098,
  Expand = 4099,
  Collect = 4100,
  Transform = 4355,
  Factor = 4609,
  RecomputeNow = 6401,
  AlwaysRecompute = 6402,
  MakeWorking = 6657,
  AutoSimplify = 6913,
  AutoCasing = 6914,
  ArbitraryConstants = 6917,
  NumericIntegration = 6918,
};
}  // namespace MenuCommand
