// The floating-point environment: nothing traps, and undefined results are values.
#pragma once

#include <cmath>
#include <limits>

inline constexpr double gPosInfinity = std::numeric_limits<double>::infinity();
inline constexpr double gNegInfinity = -gPosInfinity;
inline constexpr double gQuietNaN = std::numeric_limits<double>::quiet_NaN();

// Masks all floating-point exceptions and makes number text independent of the user's locale.
void oInitFloatEnvironment();

bool IsQuietNaN(double x);  // not called yet
inline bool IsInfinity(double x) { return std::isinf(x); }
inline bool IsNonFinite(double x) { return !std::isfinite(x); }

// To the neighbouring double; what is not finite becomes the smallest positive normal double.
void oStepDoubleUp(double& x);    // not called yet
void oStepDoubleDown(double& x);  // not called yet
