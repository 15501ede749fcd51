#include "engine/numeric/rounding.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>

#include "engine/algebra/formula.h"
#include "engine/calculus/variables.h"
#include "engine/names/binding.h"
#include "engine/names/names.h"
#include "engine/numeric/functions/builtins.h"
#include "engine/numeric/handlers.h"
#include "engine/numeric/known_values.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/numbers.h"
#include "portable/runtime/poll.h"
#include "portable/runtime/scoped.h"

namespace {

constexpr size_t kShortText = 10;
constexpr int kShakes = 6;
constexpr int kFirstGentleShake = kShakes + 1;  // from there on, of one rounding only

// To a multiple of 10^place.
double RoundedToPlace(double x, double place) {
  const double power = std::pow(10, std::abs(place));
  if (place >= 0) return std::round(x / power) * power;
  return std::isinf(x * power) ? x : std::round(x * power) / power;
}

double RoundedByError(double value, double error) {
  if (std::abs(value) <= error) return 0;
  // The error is itself an estimate, so a rounder number that it nearly reaches is preferred.
  const double place = std::ceil(std::log10(error));
  const double rounder = RoundedToPlace(value, place + 1);
  return std::abs(rounder - value) <= 2 * error ? rounder : RoundedToPlace(value, place);
}

std::vector<Complex> ElementsOfTopValue() {
  const StackValue value = TopEntry();
  std::vector<Complex> elements;
  for (int i = 0; i < value.shape().elementCount(); ++i) elements.push_back(value.element(i));
  return elements;
}

// Of a matrix, or a number alone; none where the term has no value.
std::vector<Complex> ElementsOf(Term term) {
  const auto elements = formula::Attempt([&] {
    const EvalScope scope;
    EvaluateTerm(term);
    return ElementsOfTopValue();
  });
  return elements.value_or(std::vector<Complex>());
}

// None after an error, or when it takes long.
std::vector<Complex> ElementsSoon(const std::function<void()>& evaluate) {
  constexpr std::uint32_t kMostPolls = 10'000;
  const std::uint32_t outerEnd = gLastPoll;
  const PollAllowance allowance(kMostPolls);
  const EvalScope scope(gEvalMode);
  try {
    evaluate();
    return ElementsOfTopValue();
  } catch (const oError& error) {
    const bool isOwnEnd = allowance.isUsedUp() && gPollCount <= outerEnd;
    if (error.id == Message::OutOfMemory || (error.id == Message::UserBreak && !isOwnEnd)) throw;
  }
  ClearErrorTerm();
  return {};
}

// What the changes of a number under several shakes say of its error. A few that are far larger
// come from a jump, as that of a logarithm beside its cut.
double ErrorFrom(std::array<double, kShakes> changes, double roundings) {
  constexpr double kFarLarger = 1000;
  std::ranges::sort(changes);
  double largest = 0;
  for (const double change : changes)
    if (change <= kFarLarger * changes[1]) largest = change;
  return largest / roundings;
}

double SizeOfShake() { return gRoundingProbe >= kFirstGentleShake ? 1 : kShakeInRoundings; }

// It leaves 14 digits or so.
bool IsHarmless(double error, double value) {
  constexpr double kShare = 2e-14;
  return error <= kShare * std::abs(value);
}

// Of a number that is a short decimal when it is rounded to 14 digits; else empty.
std::string ShortTextOf(double value) {
  const std::string text = FormatRealText(value, RealDigits::Rounded, ExponentStyle::LetterE);
  return text.size() < kShortText ? text : std::string();
}

// 20.4 - 19.7 is 0.7, not 0.699999999999999.
double SureDigitsOf(double value, double error) {
  if (!std::isfinite(value) || error == 0) return value;
  const double rounded = RoundedByError(value, error);
  return IsHarmless(error, value) && ShortTextOf(rounded).empty() ? value : rounded;
}

// NaN when there are none, unless what may be left of the number is negligible beside `scale`: that
// of 10^6*0.1 - 10^5 is 0.
Complex SureDigitsOf(Complex z, Complex error, double scale) {
  constexpr double kNegligible = 1e-6;
  const Complex sure{SureDigitsOf(z.re, error.re), SureDigitsOf(z.im, error.im)};
  return sure != 0 || std::max(error.re, error.im) <= kNegligible * scale ? sure : gQuietNaN;
}

// The numbers that names and arguments have there now.
std::vector<double> NumbersAt(const Grounds& grounds) {
  std::vector<double> numbers;
  for (const TemporaryValue* place : grounds.places)
    numbers.insert(numbers.end(), {1.0 * place->type, place->re, place->im});
  for (char letter = 'a'; letter <= 'z'; ++letter) {
    const StackValue value = ValueOfArgument(letter);
    if (!value || !(grounds.unsteady & Grounds::argument(letter))) continue;
    for (int cell = 1; cell < value.cellCount(); ++cell)
      numbers.push_back(value.cells[cell].number);
  }
  return numbers;
}

bool HasCancelled(Term sum) {
  constexpr double kShare = 1e-9;
  const ScopedSet steady(gRoundingProbe, 0);
  Complex total;
  double largest = 0;
  for (Term summand : Children(sum)) {
    EvaluateTerm(summand);
    const Complex z = PopComplex();
    total = total + z;
    largest = std::max(largest, ComplexMagnitude(z));
  }
  return ComplexMagnitude(total) <= kShare * largest;
}

// Not so the argument of a function, which may have been computed.
bool IsPlainNumber(Term term) { return IsAtomTerm(term) && !Is(term, Kind::Wildcard); }

// Whether the value may be 0 but for rounding. Plain numbers and their products need no shaking.
bool MayVanish(Term term) {
  constexpr KindSet kArithmetic{Kind::Negation, Kind::Sum, Kind::Product, Kind::Quotient};
  CheckRecursionDepth(term);
  term = FollowDefinitions(term);
  if (Is(term, Kind::Power)) return MayVanish(Child(term, 0));
  if (!kArithmetic.contains(KindOf(term))) return !IsPlainNumber(term);
  return std::ranges::any_of(Children(term), IsOperatorFactor) ||
         std::ranges::any_of(Children(term), MayVanish) ||
         (Is(term, Kind::Sum) && HasCancelled(term));
}

Term OperandWithEdge(Term term) {
  return Child(term, Is(term, Kind::Application) || Is(term, Kind::Quotient) ? 1 : 0);
}

void JudgeEdge(Term term) {
  PushInteger(IsOnlyRounding([&] {
    EvaluateTerm(OperandWithEdge(term));
    const double x = PopReal();
    PushReal(x - std::nearbyint(x));
  }));
}

// How many of its parts are 0, from the divisor on.
void JudgePole(Term quotient) {
  const auto vanishes = [&](int part) {
    return IsOnlyRounding([&] { EvaluateTerm(Child(quotient, part)); });
  };
  PushInteger(!vanishes(1) ? 0 : !vanishes(0) ? 1 : 2);
}

int Judged(Term term, void (*judge)(Term)) {
  gSureDigits->pushDear(term, judge);
  return PopInteger();
}

bool AreSameButForShaking(double a, double b) {
  return a == b || std::abs(a - b) <= gNumericTolerance * std::abs(a);
}

}  // namespace

double SupportedDigits(double value, double error) {
  if (!std::isfinite(value) || error == 0) return value;
  if (error <= gNumericTolerance * std::abs(value)) {
    const std::string text = ShortTextOf(value);
    return text.empty() ? value : ParseNumeralText(text);
  }
  if (std::abs(value) <= 2 * error) return 0;
  // What is 0.93755 or 0.00001 off may be 0.9375 or 0.9376, but is 0.938.
  double place = std::ceil(std::log10(error));
  const auto isSure = [&] {
    return RoundedToPlace(value - error, place) == RoundedToPlace(value + error, place);
  };
  while (!isSure()) ++place;
  const double sure = RoundedToPlace(value, place);
  return sure == 0 ? gQuietNaN : sure;
}

void ShakeTopValue() {
  const StackValue value = TopEntry();
  if (value.shape().type == ValueType::Integer) return;
  std::uniform_real_distribution<double> share(-SizeOfShake(), SizeOfShake());
  for (int i = 0; i < value.shape().elementCount(); ++i) {
    // Beside a shake that is itself rounded away, the others would look like jumps.
    const double any = share(gShaker), roundings = std::copysign(std::max(1.0, std::abs(any)), any);
    value.setElement(i, (1 + roundings * DBL_EPSILON) * value.element(i));
  }
}

double RoundingNoiseOf(Term term) {
  const std::vector<Complex> elements = ElementsOf(term);
  if (elements.empty()) return 0;
  const ScopedSet steady(gRoundingProbe);
  const ScopedSet repeatable(gShaker, std::minstd_rand());
  double largest = 0;
  for (gRoundingProbe = 1; gRoundingProbe <= kShakes; ++gRoundingProbe) {
    const std::vector<Complex> shaken = ElementsOf(term);
    for (std::size_t i = 0; i < std::min(shaken.size(), elements.size()); ++i)
      if (const double change = ComplexMagnitude(shaken[i] - elements[i]); std::isfinite(change))
        largest = std::max(largest, change);
  }
  return largest;
}

bool VanishesWithinRounding(Term term) {
  const auto value = formula::FiniteValueOf(term);
  return value && ComplexMagnitude(*value) <= RoundingNoiseOf(term);
}

bool IsInexact(Term term) {
  const auto isDecimal = [](Term t) {
    return Is(t, Kind::Real) && RealValue(t) != std::floor(RealValue(t));
  };
  return formula::Contains(term, isDecimal) && !HasName(term);
}

bool SureDigits::push(const std::function<void()>& evaluate) {
  const double chance = gRandomSeed;
  evaluate();
  const StackValue value = TopEntry();
  if (value.shape().type == ValueType::Integer) return true;

  const std::vector<Complex> elements = ElementsOfTopValue();
  const std::vector<Complex> errors = errorsOf(elements, evaluate, chance);
  double scale = 1;
  for (const Complex z : elements)
    if (const double size = ComplexMagnitude(z); std::isfinite(size)) scale = std::max(scale, size);
  bool isSure = true;
  for (std::size_t i = 0; i < errors.size(); ++i) {
    const Complex sure = SureDigitsOf(elements[i], errors[i], scale);
    isSure = isSure && (HasNaN(elements[i]) || !HasNaN(sure));
    value.setElement(i, sure);
  }
  return isSure;
}

std::vector<Complex> SureDigits::errorsOf(const std::vector<Complex>& elements,
                                          const std::function<void()>& evaluate, double chance) {
  std::vector<Complex> errors = errorsFrom(1, elements, evaluate, chance);
  // The error is taken for a share of what a shake changes, but no shake changes a sine by more
  // than 2. Where one rounding already does as much, its change is the error.
  constexpr double kSmallShare = 1e-6, kFarMore = 4;
  const auto isSmall = [](Complex error, Complex z) {
    return std::max(error.re, error.im) <= kSmallShare * ComplexMagnitude(z);
  };
  if (std::ranges::equal(errors, elements, isSmall) || errors.empty()) return errors;
  const std::vector<Complex> gentle = errorsFrom(kFirstGentleShake, elements, evaluate, chance);
  for (std::size_t i = 0; i < gentle.size(); ++i) {
    if (gentle[i].re > kFarMore * errors[i].re) errors[i].re = gentle[i].re;
    if (gentle[i].im > kFarMore * errors[i].im) errors[i].im = gentle[i].im;
  }
  return errors;
}

std::vector<Complex> SureDigits::errorsFrom(int firstShake, const std::vector<Complex>& elements,
                                            const std::function<void()>& evaluate, double chance) {
  const ScopedSet shaking(isShaking_, true);
  const ScopedSet steady(gRoundingProbe);
  const ScopedSet repeatable(gShaker, std::minstd_rand());
  std::vector<std::array<double, kShakes>> re(elements.size()), im(elements.size());
  for (int shake = 0; shake < kShakes; ++shake) {
    gRoundingProbe = firstShake + shake;
    const ScopedSet sameChance(gRandomSeed, chance);
    const auto anew = SetKnownValuesAside();
    const std::vector<Complex> shaken = ElementsSoon(evaluate);
    if (shaken.size() != elements.size()) return {};
    for (std::size_t i = 0; i < elements.size(); ++i) {
      const Complex change = shaken[i] - elements[i];
      re[i][shake] = std::isfinite(change.re) ? std::abs(change.re) : 0;
      im[i][shake] = std::isfinite(change.im) ? std::abs(change.im) : 0;
    }
  }
  gRoundingProbe = firstShake;
  const double roundings = SizeOfShake();
  std::vector<Complex> errors;
  for (std::size_t i = 0; i < elements.size(); ++i)
    errors.push_back({ErrorFrom(re[i], roundings), ErrorFrom(im[i], roundings)});
  return errors;
}

// A sum comes to its values in the same order, so the search begins behind the last one. It gives
// up before that takes longer than another evaluation.
SureDigits::Value* SureDigits::findValue(Dear& dear) {
  constexpr std::size_t kMostTried = 100;
  for (std::size_t i = 0; i < std::min(dear.values.size(), kMostTried); ++i) {
    const std::size_t at = (dear.next + i) % dear.values.size();
    Value& value = dear.values[at];
    if (value.grounds.unsteady & Grounds::kChance ||
        !std::ranges::equal(value.circumstances, NumbersAt(value.grounds), AreSameButForShaking))
      continue;
    dear.next = at + 1;
    return &value;
  }
  return nullptr;
}

SureDigits::Value SureDigits::evaluateDear(Term term, void (*evaluate)(Term)) {
  Value found;
  {
    const ScopeExit handOn([&, outer = gGrounds] {
      if (outer) outer->add(found.grounds);
    });
    const ScopedSet watched(gGrounds, &found.grounds);
    const ScopedSet inner(isInDear_, true);
    const ScopedSet steady(gRoundingProbe, 0);
    gIntegralError = {};
    evaluate(term);
  }
  const StackValue value = PopRawValue();
  found.circumstances = NumbersAt(found.grounds);
  found.cells.assign(value.cells, value.cells + value.cellCount());
  found.error = Is(term, Kind::Integral) ? gIntegralError.error
                : Is(term, Kind::Limit)  ? gLimitError
                                         : 0;
  return found;
}

void SureDigits::pushDear(Term term, void (*evaluate)(Term)) {
  if (isInDear_ || (gRoundingProbe && !isShaking_)) return evaluate(term);
  Dear& dear = dear_[term];
  if (!TermsEqual(dear.term, term)) dear = {formula::Copy(term)};
  Value* found = isShaking_ ? findValue(dear) : nullptr;
  if (!found)
    found = &dear.values.emplace_back(evaluateDear(term, evaluate));
  else if (gGrounds)
    gGrounds->add(found->grounds);

  PushCopy({found->cells.data()});
  if (!isShaking_ || found->error == 0) return;
  const StackValue value = TopEntry();
  std::uniform_real_distribution<double> share(-SizeOfShake(), SizeOfShake());
  for (int i = 0; i < value.shape().elementCount(); ++i)
    value.setElement(i, value.element(i) + share(gShaker) * found->error);
}

bool SureDigits::isOfShownValue() const { return !isInDear_ && (isShaking_ || !gRoundingProbe); }

bool IsOnlyRounding(const std::function<void()>& push) {
  if (gRoundingProbe) {  // whoever shakes it wants to see it jump
    push();
    PopRawValue();
    return false;
  }
  SureDigits digits;
  const ScopedSet shown(gSureDigits, &digits);
  digits.push([&] { EvaluateWithArgumentsAnew(push); });
  const StackValue value = PopRawValue();
  for (int i = 0; i < value.shape().elementCount(); ++i)
    if (const Complex z = value.element(i); z != 0 && !HasNaN(z)) return false;
  return true;
}

bool MayBeAtEdge(Operand x, double edge) {
  constexpr double kLargestDifferent = 1e4;  // what a difference of 0 may have been made of
  return gSureDigits && gSureDigits->isOfShownValue() && !x.isStacked() &&
         MayBeRounding(x.number - edge, edge == 0 ? kLargestDifferent : 1);
}

Operand PutAtEdge(Term term, Operand x, double edge) {
  if (!MayBeAtEdge(x, edge)) return x;
  Term operand = OperandWithEdge(term);
  const bool mayBeOff = edge == 0 ? MayVanish(operand) : !IsPlainNumber(FollowDefinitions(operand));
  return mayBeOff && Judged(term, JudgeEdge) ? Operand::real(edge) : x;
}

int CountZerosAtPole(Term quotient, Operand divisor) {
  const bool isZero = !divisor.isStacked() && divisor.number == 0;
  if (isZero ? !gSureDigits->isOfShownValue() : !MayBeAtEdge(divisor, 0)) return 0;
  return MayVanish(Child(quotient, isZero ? 0 : 1)) ? Judged(quotient, JudgePole) : 0;
}
