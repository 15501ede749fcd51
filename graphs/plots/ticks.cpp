#include "graphs/plots/ticks.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/numeric/evaluator.h"
#include "engine/terms/error_term.h"
#include "engine/terms/numbers.h"
#include "engine/terms/special_names.h"

namespace {

constexpr double kFewMantissas[] = {1, 2, 5};
constexpr double kSomeMantissas[] = {1, 1.5, 2, 3, 4, 5, 6, 8};
constexpr double kManyMantissas[] = {1, 1.2, 1.4, 1.6, 1.8, 2, 2.5, 3, 3.5, 4, 4.5, 5, 6, 7, 8, 9};

// In steps: how far inside the ends the ticks stay.
constexpr double kLinearMargin = 0.001;
constexpr double kLogMargin = 0.01;

double TenTo(double exponent) { return std::pow(10, exponent); }

std::span<const double> MantissasFor(double decadesInStep) {
  constexpr double kForFew = 0.3162, kForSome = 0.1414;
  if (decadesInStep > kForFew) return kFewMantissas;
  if (decadesInStep > kForSome) return kSomeMantissas;
  return kManyMantissas;
}

}  // namespace

TickStepper::TickStepper(Term range, double step) {
  if (!Is(range, Kind::Equal) || !Is(Child(range, 1), Kind::Range))
    RaiseErrorAtTerm(Message::BadRangeSpec, range);
  Term variable = Child(range, 0);
  const bool isLog = Is(variable, Kind::Application) && Is(Child(variable, 0), Predefined::Log);
  if (isLog) variable = SkipParentheses(Child(variable, 1));
  if (!IsVariableTerm(variable)) RaiseErrorAtTerm(Message::BadRangeSpec, range);

  // A logarithmic scale may reach beyond the numbers that there are; its ticks end with those.
  constexpr double kMostDecades = std::numeric_limits<double>::max_exponent10 - 1;
  const auto bound = [&](int end) {
    const double value = EvaluateToReal(Child(Child(range, 1), end));
    return isLog && std::isfinite(value) ? std::clamp(value, -kMostDecades, kMostDecades) : value;
  };
  const double a = bound(0), b = bound(1);
  start_ = isLog ? TenTo(a) : a;
  end_ = isLog ? TenTo(b) : b;
  if (!std::isfinite(b - a) || !std::isfinite(end_ - start_) || !std::isfinite(step))
    RaiseErrorAtTerm(Message::ValueNotFinite, range);
  const double size = step != 0 ? std::abs(step) : RoundDownToNiceStep((b - a) / 3);

  constexpr double kFinestForMantissas = 0.1;
  if (a == b && step == 0) {
    range_.initFromBounds(variable, a, b, 0, StepMode::Unbounded);
  } else if (!isLog) {
    stepBy(variable, a, b, size, step != 0 ? -kLinearMargin : kLinearMargin, StepMode::Increment);
  } else if (size >= 1) {
    mode_ = Mode::Decades;
    stepBy(variable, a, b, size, kLogMargin, StepMode::LogIncrement);
  } else if (size >= kFinestForMantissas) {
    stepByMantissas(variable, a, b, size);
  } else {
    mode_ = Mode::WithinDecade;
    stepBy(variable, start_, end_, RoundDownToNiceStep(TenTo((a + b) / 2) * (TenTo(size) - 1)),
           kLogMargin, StepMode::Increment);
  }
}

void TickStepper::stepBy(Term variable, double low, double high, double step, double margin,
                         StepMode mode) {
  if (low > high) step = -step;
  range_.initFromBounds(variable, step * std::ceil(low / step + margin),
                        step * std::floor(high / step - margin), step, mode);
}

// The value at the start has a tick, that at the end none.
void TickStepper::stepByMantissas(Term variable, double low, double high, double decades) {
  mode_ = Mode::Mantissas;
  mantissas_ = MantissasFor(decades);
  const bool rises = low < high;
  const auto nextTick = [&](double exponent) {
    const double decade = std::floor(exponent);
    const double mantissa = TenTo(exponent - decade);
    const auto place = rises ? std::ranges::lower_bound(mantissas_, mantissa)
                             : std::ranges::upper_bound(mantissas_, mantissa);
    return decade * double(mantissas_.size()) + double(place - mantissas_.begin()) - !rises;
  };
  const double step = rises ? 1 : -1;
  range_.initFromBounds(variable, nextTick(low), nextTick(high) - step, step, StepMode::Increment,
                        RangeEnds::AsGiven);
}

double TickStepper::valueAt(double index) const {
  const double place = range_.from + index * range_.step;
  if (mode_ != Mode::Mantissas) return mode_ == Mode::Decades ? TenTo(place) : place;
  const double inDecade = double(mantissas_.size());
  const double decade = std::floor(place / inDecade);
  return TenTo(decade) * mantissas_[static_cast<std::size_t>(place - decade * inDecade)];
}

void TickStepper::setTickIndex(int index) { setValue(valueAt(index)); }

void TickStepper::setAfterTick(int index) {
  setValue(mode_ == Mode::Mantissas ? (valueAt(index) + valueAt(index + 1)) / 2
                                    : valueAt(index + 0.5));
}

bool TickStepper::isMajor() const {
  constexpr double kSlack = 0.001;
  if (mode_ == Mode::Linear) return std::abs(std::remainder(value() / range_.step, 10)) <= kSlack;
  const double exponent = std::log10(value());
  return std::abs(mode_ == Mode::Decades ? std::remainder(exponent / range_.step, 10)
                                         : std::remainder(exponent, 1)) <= kSlack;
}

int TickStepper::digits() const { return DigitsForRange(range_.step, range_.from, range_.to) + 2; }
