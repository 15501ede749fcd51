/*
 * Computes the discrete Fourier transform by repeated doubling: the samples are put in
 * bit-reversed order, then neighbouring blocks are merged in place until one block spans them all.
 * The function for tables pads the values, runs the transform and chooses a real or a complex
 * table for the result.
 */
#include "engine/numeric/tables/fourier.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <vector>

#include "engine/numeric/tables/table.h"
#include "engine/terms/error_term.h"
#include "engine/terms/numbers.h"

namespace {

void ReorderByReversedBits(std::span<Complex> samples) {
  // The variable reversed counts along with i, but from the top bit down: for 8 samples it runs 4,
  // 2, 6, 1, 5, 3, 7. Swapping only where i is smaller keeps a pair from being swapped back.
  for (size_t i = 1, reversed = 0; i < samples.size(); ++i) {
    size_t bit = samples.size() / 2;
    for (; reversed & bit; bit /= 2) reversed ^= bit;
    reversed |= bit;
    if (i < reversed) std::swap(samples[i], samples[reversed]);
  }
}

}  // namespace

void FourierTransformInPlace(std::span<Complex> samples, FourierDirection direction) {
  const size_t n = samples.size();
  const bool forward = direction == FourierDirection::Forward;
  std::vector<Complex> roots(n / 2);
  for (size_t k = 0; k < roots.size(); ++k) {
    const double angle = (forward ? 2 : -2) * std::numbers::pi * k / n;
    roots[k] = {std::cos(angle), std::sin(angle)};
  }

  ReorderByReversedBits(samples);
  for (size_t half = 1; half < n; half *= 2) {
    for (size_t block = 0; block < n; block += 2 * half) {
      for (size_t k = 0; k < half; ++k) {
        Complex& even = samples[block + k];
        Complex& odd = samples[block + k + half];
        // The stride picks the roots for this block size from those for n. The product is kept
        // apart because odd is overwritten before even.
        const Complex turned = roots[k * (n / (2 * half))] * odd;
        odd = even - turned;
        even = even + turned;
      }
      oPollUserBreak();
    }
  }
  if (forward)
    for (Complex& z : samples) z = z / static_cast<double>(n);
}

Term NewFourierTransformTable(Term table, FourierDirection direction) {
  if (!Is(table, Kind::Table)) RaiseErrorAtTerm(Message::FourierNeedsTable, table);
  const int count = TableOf(table).count;
  std::vector<Complex> samples(std::bit_ceil<size_t>(std::max(count, 2)));
  for (int i = 0; i < count; ++i) samples[i] = TableEntry(table, i);
  FourierTransformInPlace(samples, direction);

  // 5 values with a step of 0.5 are padded to 8, which gives 1 / (8 * 0.5) = 0.25.
  const double step = 1 / (samples.size() * TableOf(table).step);
  // Rounding leaves imaginary parts in the measure of the largest sample.
  const double largest = ComplexMagnitude(std::ranges::max(samples, {}, ComplexMagnitude));
  const auto isComplex = [&](Complex z) { return std::abs(z.im) > gNumericTolerance * largest; };
  if (std::ranges::any_of(samples, isComplex)) return NewComplexTable(0, step, samples);
  Term real = NewRealTable(0, step, static_cast<int>(samples.size()));
  std::ranges::transform(samples, TableCells(real).begin(), &Complex::re);
  return real;
}
