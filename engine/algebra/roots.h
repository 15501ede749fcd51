// The roots of a monic polynomial: by formula up to the fourth degree, numerically for any.
#pragma once

#include <complex>
#include <optional>
#include <span>
#include <vector>

#include "engine/algebra/polynomial.h"
#include "engine/terms/owned.h"

using RootTerms = std::vector<OwnedTerm>;

RootTerms QuadraticRoots(const Polynomial& polynomial);
// These two calculate with decimals when a coefficient is one.
RootTerms CubicRoots(const Polynomial& polynomial);
RootTerms QuarticRoots(const Polynomial& polynomial);

// In exact form where one is recognised. None when a coefficient has no value or the search fails.
RootTerms NumericRoots(const Polynomial& polynomial);

// Gives decimal roots all their digits, which the formulas blur: 0.6 for 0.600000000000001. The
// others are then decimals, too, if the coefficients are.
void SharpenDecimalRoots(const Polynomial& polynomial, RootTerms& roots);

// All roots of a0 + a1 z + ... + an z^n by Laguerre's method; nothing when they cannot be found.
std::optional<std::vector<std::complex<double>>> PolynomialRoots(
    std::span<const std::complex<double>> coefficients);
