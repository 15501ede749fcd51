// The round values at which an axis has ticks and a grid has lines.
#pragma once

#include <span>

#include "engine/numeric/range.h"

class TickStepper {
 public:
  // The range is "x = a...b", or "log x = a...b" over decades. A step of 0 chooses its own, and
  // then leaves the ends without a tick.
  TickStepper(Term range, double step);

  int count() const { return std::max(0, range_.pointCount()); }
  bool isLogarithmic() const { return mode_ != Mode::Linear; }
  // These two give the variable its value, until the stepper ends.
  void setTickIndex(int index);
  void setAfterTick(int index);  // half way to the next
  void setValue(double x) { range_.setValue(x); }
  double value() const { return range_.currentValue; }

  // Whether the present value is every tenth one, or on a fine logarithmic scale a power of ten.
  bool isMajor() const;
  // How many digits tell the ticks apart.
  int digits() const;
  // The values at the ends of the range, and from the first tick to the last.
  double start() const { return start_; }
  double end() const { return end_; }
  double span() const { return std::abs(range_.to - range_.from); }

 private:
  enum class Mode { Linear, Decades, WithinDecade, Mantissas };

  void stepBy(Term variable, double low, double high, double step, double margin, StepMode mode);
  void stepByMantissas(Term variable, double low, double high, double decades);
  double valueAt(double index) const;

  RangeSpec range_;
  Mode mode_ = Mode::Linear;
  double start_ = 0, end_ = 0;
  // For mantissas, the range counts through all decades: 0 is 1, and the table's length is 10.
  std::span<const double> mantissas_;
};
