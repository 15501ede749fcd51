#include "engine/numeric/range.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "engine/names/declarations.h"
#include "engine/numeric/handlers.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/numbers.h"

namespace {

constexpr double kMostPoints = INT32_MAX - 1;

int LastIndexOf(double whole) {
  if (!(whole < kMostPoints)) oRaiseError(Message::NumberOutOfRange);
  return static_cast<int>(std::max(whole, -kMostPoints));
}

struct Interval {
  double lower;
  double upper;

  double clip(double x) const { return std::min(std::max(x, lower), upper); }
};

// What the working statements allow the variable. A bound without a value does not count.
Interval DeclaredInterval(Term variable, bool logarithmic) {
  if (!FindVarRecord(variable)) return {gNegInfinity, gPosInfinity};
  const auto edge = [&](Term bound, bool inclusive, double outside) {
    double x = gQuietNaN;
    if (bound) TryEvaluation(EvalMode::Names, [&] { x = EvaluateToReal(bound); });
    if (logarithmic) x = std::log10(x);
    if (!std::isfinite(x)) return outside;
    return inclusive ? x : std::nextafter(x, -outside);
  };
  const NameBounds bounds = LookupNameBounds(variable);
  return {edge(bounds.lower, bounds.lowerInclusive, gNegInfinity),
          edge(bounds.upper, bounds.upperInclusive, gPosInfinity)};
}

void RequireVariable(Term name) {
  if (!IsVariableTerm(name)) RaiseErrorAtTerm(Message::BadRangeSpec, Parent(name));
}

// The range of the term, between the multiples of the step that lie inside it.
void InitOnGrid(RangeSpec& range, Term term, double step) {
  range.initFromTerm(term, 0, StepMode::Unbounded);
  range.from = step * std::ceil(range.from / step);
  range.to = step * std::floor(range.to / step);
  range.setStep(step, StepMode::Increment);
  range.rewind();
}

}  // namespace

bool IsRangeEquation(Term term) { return Is(term, Kind::Equal) && Is(Child(term, 1), Kind::Range); }

Term BoundOfRange(Term range, int end) {
  if (!Is(range, Kind::Range)) RaiseErrorAtTerm(Message::BadRange, range);
  return Child(range, end);
}

RangeSpec::RangeSpec(double first, double last, int intervals)
    : lastIndex(intervals),
      from(first),
      to(last),
      step(intervals > 0 ? (last - first) / intervals : 0) {
  rewind();
}

void RangeSpec::initFromTerm(Term range, double x, StepMode mode, RangeEnds ends) {
  clear();
  if (!IsRangeEquation(range) || !IsVariableTerm(Child(range, 0)))
    RaiseErrorAtTerm(Message::BadRangeSpec, range);
  const double last = EvaluateToReal(Child(Child(range, 1), 1));
  const double first = EvaluateToReal(Child(Child(range, 1), 0));
  initFromBounds(Child(range, 0), first, last, x, mode, ends);
}

void RangeSpec::initFromBounds(Term name, double first, double last, double x, StepMode mode,
                               RangeEnds ends) {
  clear();
  RequireVariable(name);
  if (!std::isfinite(first) || !std::isfinite(last))
    RaiseErrorAtTerm(Message::ValueNotFinite, Parent(name));
  if (ends != RangeEnds::AsGiven) {
    const Interval allowed = DeclaredInterval(name, mode == StepMode::LogIncrement);
    first = allowed.clip(first);
    last = allowed.clip(last);
  }
  variable = name;
  from = ends == RangeEnds::ClippedToWhole ? std::ceil(first) : first;
  to = ends == RangeEnds::ClippedToWhole ? std::floor(last) : last;
  setStep(x, mode);
  rewind();
}

void RangeSpec::initIntegers(Term name, int first, int last) {
  clear();
  RequireVariable(name);
  const Interval allowed = DeclaredInterval(name, false);
  const Interval whole{std::ceil(allowed.lower), std::floor(allowed.upper)};
  variable = name;
  from = whole.clip(first);
  to = whole.clip(last);
  step = 1;
  lastIndex = LastIndexOf(to - from);
  rewind();
}

void RangeSpec::setStep(double x, StepMode mode) {
  if (mode == StepMode::Unbounded) {
    lastIndex = -1;
  } else if (mode == StepMode::Intervals) {
    constexpr double kCountSlack = 1e-10;
    lastIndex = LastIndexOf(std::floor(x + kCountSlack));
    step = x == 0 ? 0 : (to - from) / x;
  } else {
    if (x == 0) oRaiseError(Message::ZeroIncrement);
    // Rounding must not cost the last point.
    const double slack = (std::abs(to) + std::abs(from)) * gNumericTolerance / 10;
    lastIndex = LastIndexOf(std::floor((to - from) / x + slack / std::abs(x)));
    step = x;
  }
}

void RangeSpec::clear() {
  release();
  variable = nullptr;
  index = lastIndex = 0;
  from = to = step = 0;
}

void RangeSpec::release() { value_.reset(); }

void RangeSpec::rewind() {
  index = 0;
  assignCurrent();
}

void RangeSpec::toLast() {
  index = lastIndex;
  assignCurrent();
}

bool RangeSpec::next() {
  ++index;
  assignCurrent();
  return !isDone();
}

bool RangeSpec::previous() {
  --index;
  assignCurrent();
  return !isDone();
}

void RangeSpec::assignCurrent() {
  if (!isDone()) setIndexValue(index);
}

void RangeSpec::setValue(double x) {
  currentValue = x;
  if (!variable) return;
  if (!value_) value_.emplace(variable);
  value_->set(x);
}

Term RangeSpec::valueTerm() const { return NewRealTerm(currentValue); }

Term FindRangeVariable(Term term) {
  if (IsRangeEquation(term) && IsVariableTerm(Child(term, 0))) return Child(term, 0);
  if (Is(term, Kind::Matrix) && IsVariableTerm(Child(term, 0))) return Child(term, 0);
  Term only = FindVariableInTerm(term);
  return only && !FindVariableInTerm(term, {.excluded1 = only}) ? only : nullptr;
}

double RoundDownToNiceStep(double x) {
  const double size = std::abs(x);
  if (size == 0) return DBL_MIN;
  if (!std::isnormal(size)) return 0;
  // The logarithm may be rounded either way, so the search starts a decade above it.
  for (int decade = static_cast<int>(std::floor(std::log10(size))) + 1; decade >= DBL_MIN_10_EXP;
       --decade) {
    for (const int digit : {5, 2, 1}) {
      const double power = std::pow(10, std::abs(decade));
      const double step = decade < 0 ? digit / power : digit * power;
      if (size < 1 ? step < size : step <= size) return step;
    }
  }
  return 0;
}

RangeSpecList::RangeSpecList(Term ranges) {
  if (Is(ranges, Kind::Product) || Is(ranges, Kind::Matrix)) {
    terms_.assign(Children(ranges).begin(), Children(ranges).end());
  } else if (ranges && !IsPlaceholderTerm(ranges)) {
    terms_.push_back(ranges);
  }
  // Each is measured with the variables before it at their first values.
  std::vector<RangeSpec> specs(terms_.size());
  for (int i = 0; i < count(); ++i) {
    specs[i].initFromTerm(terms_[i], 1, StepMode::Intervals);
    totalSpan_ += std::abs(specs[i].to - specs[i].from);
  }
}

double RangeSpecList::averageSpan() const { return terms_.empty() ? 1 : totalSpan_ / count(); }

int RangeSpecList::prepareGrid(double gridStep) {
  gridStep_ = gridStep;
  pointCounts_.clear();
  std::vector<RangeSpec> specs(terms_.size());
  double points = 1;
  for (int i = 0; i < count(); ++i) {
    InitOnGrid(specs[i], terms_[i], gridStep);
    pointCounts_.push_back(specs[i].pointCount());
    points *= std::max(specs[i].pointCount(), 0);
    if (specs[i].isUnbounded()) specs[i].setValue(specs[i].from);
  }
  return pointTotal_ = LastIndexOf(points);
}

void RangeSpecList::sample(const std::function<bool(int)>& visit) {
  int number = 0;
  if (pointTotal_ > 0) sampleLevel(0, number, visit);
}

bool RangeSpecList::sampleLevel(int depth, int& number, const std::function<bool(int)>& visit) {
  if (depth == count()) return visit(number++);
  RangeSpec range;
  InitOnGrid(range, terms_[depth], gridStep_);
  if (range.pointCount() != pointCounts_[depth])
    RaiseErrorAtTerm(Message::RangeCountChanged, terms_[depth]);
  do {
    oPollUserBreak();
    if (!sampleLevel(depth + 1, number, visit)) return false;
  } while (range.next());
  return true;
}
