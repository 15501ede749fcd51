/*
 * Resets the floating-point environment, tests doubles for quiet NaN and steps them to a
 * neighbour.
 */
#include "portable/runtime/floats.h"

#include <bit>
#include <cfenv>
#include <clocale>
#include <cstdint>

namespace {

void StepDouble(double& x, double direction) {
  x = IsNonFinite(x) ? std::numeric_limits<double>::min() : std::nextafter(x, x + direction);
}

}  // namespace

void oInitFloatEnvironment() {
  std::fesetenv(FE_DFL_ENV);
  std::setlocale(LC_NUMERIC, "C");
}

bool IsQuietNaN(double x) {
  constexpr std::uint64_t kExponentAndQuietBit = 0x7FF8'0000'0000'0000;
  // All exponent bits and the top fraction bit must be set; infinity lacks the latter and fails
  // the test.
  return (std::bit_cast<std::uint64_t>(x) & kExponentAndQuietBit) == kExponentAndQuietBit;
}

void oStepDoubleUp(double& x) { StepDouble(x, 1); }

void oStepDoubleDown(double& x) { StepDouble(x, -1); }
