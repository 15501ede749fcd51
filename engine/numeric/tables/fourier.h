// The discrete Fourier transform of tables.
#pragma once

#include <span>

#include "engine/numeric/complex.h"
#include "engine/terms/term.h"

// Forward:  X_k = (1/N) sum of x_j e^(+2 pi i j k / N)
// Inverse:  x_j =       sum of X_k e^(-2 pi i j k / N)
enum class FourierDirection { Forward, Inverse };

// The number of samples is a power of two.
void FourierTransformInPlace(std::span<Complex> samples, FourierDirection direction);

// A new table with the transform of the values, padded with zeros to a power of two; it is real
// when all its values are. Raises at the term when that is no table.
Term NewFourierTransformTable(Term table, FourierDirection direction);
