// Ranges "variable = a...b" and the stepping of a variable through them.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "engine/numeric/name_values.h"
#include "engine/terms/term.h"

// What the number that comes with a range means.
enum class StepMode {
  Unbounded,     // nothing: the range has ends but no points
  Increment,     // the step
  Intervals,     // how many steps lie between the ends
  LogIncrement,  // the step, the ends being decimal logarithms of the variable's values
};

// What is done to the ends of a range.
enum class RangeEnds {
  Clipped,  // moved inside the declared bounds of the variable
  AsGiven,
  ClippedToWhole,  // clipped, then rounded inward
};

// Each step gives the variable a temporary value, which ends with release() or with the record.
class RangeSpec {
 public:
  RangeSpec() = default;
  RangeSpec(double first, double last, int intervals);  // not called yet

  // Each leaves the range at its first point.
  void initFromTerm(Term range, double x, StepMode mode, RangeEnds ends = RangeEnds::Clipped);
  void initFromBounds(Term name, double first, double last, double x, StepMode mode,
                      RangeEnds ends = RangeEnds::Clipped);
  void initIntegers(Term name, int first, int last);
  void setStep(double x, StepMode mode);
  void clear();
  void release();

  void rewind();
  void toLast();
  bool next();      // false when done
  bool previous();  // likewise
  void assignCurrent();
  void setValue(double x);
  void setIndexValue(int i) { setValue(from + i * step); }  // the index stays

  bool isDone() const { return index > lastIndex || index < 0; }
  bool isUnbounded() const { return lastIndex < 0; }
  int pointCount() const { return lastIndex + 1; }
  // The current value as a new term.
  Term valueTerm() const;

  Term variable = nullptr;
  int index = 0;
  int lastIndex = 0;
  double from = 0;
  double to = 0;
  double step = 0;
  double currentValue = 0;

 private:
  std::optional<NameValueScope> value_;
};

// The variable of a range, the first element of a list, or the only variable in a term; else null.
Term FindRangeVariable(Term term);

// 1, 2 or 5 times a power of ten: at most |x|, and strictly less when |x| < 1.
double RoundDownToNiceStep(double x);

// Whether it has the form "v = a...b".
bool IsRangeEquation(Term term);

// The lower (0) or upper (1) end of "a...b". Raises for whatever else stands in its place.
Term BoundOfRange(Term range, int end);

// The ranges of a plot that is sampled over a grid. Later ranges may depend on earlier variables.
class RangeSpecList {
 public:
  // None for a placeholder, else one range or a product or matrix of ranges.
  explicit RangeSpecList(Term ranges);

  int count() const { return static_cast<int>(terms_.size()); }
  // The mean length of the ranges; 1 when there is none.
  double averageSpan() const;
  // Snaps the ranges to multiples of the step and returns the number of grid points.
  int prepareGrid(double gridStep);
  // Gives the variables the values of each grid point, the last varying fastest, and calls `visit`
  // with the number of the point until it answers false.
  void sample(const std::function<bool(int)>& visit);

 private:
  bool sampleLevel(int depth, int& number, const std::function<bool(int)>& visit);

  std::vector<Term> terms_;
  std::vector<int> pointCounts_;
  int pointTotal_ = 0;
  double totalSpan_ = 0;
  double gridStep_ = 1;
};
