#include "engine/calculus/singular_points.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <unordered_set>

#include "engine/algebra/formula.h"
#include "engine/names/dependence.h"
#include "engine/names/term_class.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/name_values.h"
#include "engine/numeric/rounding.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/sources.h"
#include "engine/terms/term_text.h"
#include "portable/runtime/scoped.h"

using namespace formula;

namespace {

using Number = std::complex<double>;

// ---- Names

// Definitions may be circular, and one that reads others twice doubles with each.
constexpr int kMostDefinitionsInARow = 12;
constexpr int kMostDefinitions = 1000;

// Another for each name, so that differences of names do not vanish.
double NumberFor(Term name, OpenNames openNames) {
  constexpr int kChoices = 997;
  const double share = (std::hash<std::string>()(TermText(name)) % kChoices + 0.5) / kChoices;
  const auto shuffled = [&](double factor) { return std::fmod(factor * share, 1); };
  switch (openNames) {
    case OpenNames::Undefined: break;
    case OpenNames::Arbitrary: return (1 + share) / 2;
    case OpenNames::Reversed: return 3 / (1 + share);
    case OpenNames::Large: return 7 + std::floor(90 * shuffled(31));
    case OpenNames::Small: return (1 + shuffled(77)) / 30;
  }
  return gQuietNaN;
}

bool IsOpen(const NameValue& definition) {
  return !definition.temporary && !definition.value && !definition.isTable();
}

// f(u) -> k (2 + sin(u + k)),  f(u, v) -> k (2 + sin(u + v + k))
OwnedTerm SmoothStandIn(OwnedTerm call, OpenNames openNames) {
  const double k = NumberFor(Child(call, 0), openNames);
  OwnedTerm u = Take(call, 1);
  if (Is(u, Kind::Matrix)) u = Joined(Kind::Sum, TakeChildren(u));
  return Real(k) * (Int(2) + Call(Predefined::Sin, std::move(u) + Real(k)));
}

// A term without a value stands for what has too many definitions to write out.
class NameRemover {
 public:
  explicit NameRemover(SampledVariable x) : x_(x) {}

  OwnedTerm operator()(OwnedTerm term, int depth = 0) {
    if (!FindVarRecord(term) || TermClass(term) > NameClass::Variable) {
      const bool isOpenCall = CallsOpenFunction(term);
      ChangeChildren(term, [&](OwnedTerm part) { return (*this)(std::move(part), depth); });
      return isOpenCall ? SmoothStandIn(std::move(term), x_.openNames) : std::move(term);
    }
    if (x_ && TermsEqual(term, x_)) return term;
    const NameValue definition = LookupNameValue(term, /*guess=*/false);
    if (definition.value && ++opened_ > kMostDefinitions) return Real(gQuietNaN);
    if (definition.value && depth < kMostDefinitionsInARow)
      return (*this)(Copy(definition.value), depth + 1);
    return definition.temporary ? std::move(term) : Real(numberWithinBounds(term, depth));
  }

 private:
  double numberWithinBounds(Term name, int depth) {
    const NameBounds bounds = LookupNameBounds(name);
    const auto valueOf = [&](Term bound) -> std::optional<Complex> {
      if (!bound || depth >= kMostDefinitionsInARow || ++opened_ > kMostDefinitions) return {};
      return FiniteValueOf((*this)(Copy(bound), depth + 1));
    };
    return NumberBetween(valueOf(bounds.lower), valueOf(bounds.upper),
                         NumberFor(name, x_.openNames));
  }

  SampledVariable x_;
  int opened_ = 0;
};

template <class Evaluate>
Number NumberFrom(Evaluate evaluate) {
  const auto [re, im] = Attempt(evaluate).value_or(gQuietNaN);
  return {re, im};
}

// ---- Zeros of a curve

constexpr int kCells = 200;
constexpr int kRefinements = 80;
constexpr double kFarthest = 1e15;
// A second zero in a cell is looked for from here on, in parts of the cell.
constexpr double kBeside = 1e-5;
// A search keeps this part of the range away from a zero at its end.
constexpr double kClearance = 1e-7;

// The imaginary part counts, since a logarithm or root jumps where that changes sign.
bool LieOpposite(Number a, Number b) { return a.real() * b.real() < 0 || a.imag() * b.imag() < 0; }

double SignChangeBetween(const SampledTerm& g, double low, double high) {
  const Number atLow = g(low);
  for (int i = 0; i < kRefinements; ++i) {
    const double middle = (low + high) / 2;
    const Number value = g(middle);
    (value == 0.0 || LieOpposite(atLow, value) ? high : low) = middle;
  }
  return high;
}

double LeastBetween(const SampledTerm& g, double low, double high) {
  for (int i = 0; i < kRefinements; ++i) {
    const double third = (high - low) / 3;
    if (std::abs(g(low + third)) < std::abs(g(high - third)))
      high -= third;
    else
      low += third;
  }
  return (low + high) / 2;
}

// Evenly spaced near 0, and in even ratios far from it.
std::vector<double> GridBetween(double low, double high) {
  std::vector<double> grid{low};
  for (int i = 1; i < kCells; ++i)
    grid.push_back(std::sinh(std::lerp(std::asinh(low), std::asinh(high), 1.0 * i / kCells)));
  grid.push_back(high);
  return grid;
}

void AddZerosBetween(const SampledTerm& g, double low, double high, std::vector<double>& zeros) {
  const double clearance = kClearance * std::min(1.0, high - low);
  const double first = g.vanishesAt(low) ? low + clearance : low;
  const double last = g.vanishesAt(high) ? high - clearance : high;
  const std::vector<double> grid = GridBetween(first, last);
  std::vector<Number> values;
  for (const double point : grid) values.push_back(g(point));

  for (int i = 0; i <= kCells; ++i) {
    const int left = std::max(i - 1, 0), right = std::min(i + 1, kCells);
    if (LieOpposite(values[i], values[right]))
      zeros.push_back(SignChangeBetween(g, grid[i], grid[right]));

    // A dip may hide a double zero, or two that lie close together.
    const auto [lower, higher] = std::minmax({std::abs(values[left]), std::abs(values[right])});
    if (!(std::abs(values[i]) <= lower && std::abs(values[i]) < higher)) continue;
    const double least = LeastBetween(g, grid[left], grid[right]);
    const bool isInside = least > first + clearance && least < last - clearance;
    if (!isInside || !g.vanishesAt(least)) continue;
    zeros.push_back(least);
    const double beside = kBeside * (grid[right] - grid[left]);
    if (LieOpposite(values[left], g(least - beside)))
      zeros.push_back(SignChangeBetween(g, grid[left], least - beside));
    if (LieOpposite(g(least + beside), values[right]))
      zeros.push_back(SignChangeBetween(g, least + beside, grid[right]));
  }
}

}  // namespace

double NumberBetween(std::optional<Complex> low, std::optional<Complex> high, double positive) {
  const double share = positive / (1 + positive);
  if (low && high) return std::lerp(low->re, high->re, share);
  if (low) return std::max(low->re, 0.0) + positive;
  if (high) return high->re > 0 ? high->re * share : high->re - positive;
  return positive;
}

SampledTerm::SampledTerm(Term term, SampledVariable x) : x_(x) {
  std::optional<Untraced> trial;
  if (x.openNames != OpenNames::Undefined) trial.emplace();
  term_ = NameRemover(x)(Copy(term));
}

Number SampledTerm::operator()(double at) const {
  return NumberFrom([&] {
    const NameValueScope value(x_, at);
    return EvaluateToComplex(term_);
  });
}

bool SampledTerm::vanishesAt(double at) const {
  constexpr double kNegligible = 1e-10, kNearby = 1e-3;
  const auto sizeAt = [&](double place) { return std::abs((*this)(place)); };
  const double size = sizeAt(at), around = std::fmax(sizeAt(at - kNearby), sizeAt(at + kNearby));
  if (size <= kNegligible * around) return true;
  // Rounding leaves nothing of a value beside a pole, either.
  if (kNearby * size > around) return false;
  const NameValueScope value(x_, at);
  return VanishesWithinRounding(term_);
}

void RecordDefinitions(Term term, Term x) { SampledTerm(term, {x, OpenNames::Undefined}); }

Number ArbitraryValueOf(Term term) {
  const Untraced trial;
  const OwnedTerm numbers = NameRemover({nullptr, OpenNames::Arbitrary})(Copy(term));
  return NumberFrom([&] { return EvaluateToComplex(numbers); });
}

bool CallsOpenFunction(Term term) {
  if (!Is(term, Kind::Application)) return false;
  const Term function = Child(term, 0);
  return IsUndeclaredName(BaseName(function)) ||
         (FindVarRecord(function) && TermClass(term) <= NameClass::Variable &&
          IsOpen(LookupNameValue(function, /*guess=*/false)));
}

OwnedTerm WithStandIns(OwnedTerm term) {
  ChangeChildren(term, WithStandIns);
  return CallsOpenFunction(term) ? SmoothStandIn(std::move(term), OpenNames::Arbitrary)
                                 : std::move(term);
}

bool HoldsOpenNames(Term term, Term x) {
  const Untraced trial;
  std::unordered_set<Term> definitions;  // one may hold itself
  const auto isOpen = [&](auto& self, Term part) -> bool {
    if (x && TermsEqual(part, x)) return false;
    if (CallsOpenFunction(part)) return true;
    if (!FindVarRecord(part) || TermClass(part) > NameClass::Variable)
      return std::ranges::any_of(Children(part), [&](Term child) { return self(self, child); });
    const NameValue definition = LookupNameValue(part, /*guess=*/false);
    return IsOpen(definition) || (definition.value && definitions.insert(definition.value).second &&
                                  self(self, definition.value));
  };
  return isOpen(isOpen, term);
}

std::vector<double> ZerosBetween(Term term, Term x, double low, double high) {
  std::vector<double> zeros;
  AddZerosBetween({term, {x}}, low, high, zeros);
  return zeros;
}

std::vector<double> ZerosOf(Term term, Term x) {
  constexpr double kFarthestRoot = 1e4;
  const OwnedTerm inverse = Int(1) / Copy(term);
  return SingularPoints(inverse, {x, OpenNames::Arbitrary}).between(-kFarthestRoot, kFarthestRoot);
}

bool IsZeroAt(double place, Term term, Term x) {
  return SampledTerm(term, {x, OpenNames::Arbitrary}).vanishesAt(place);
}

SingularPoints::SingularPoints(Term term, SampledVariable x) : x_(x) { collect(term); }

void SingularPoints::collect(Term term) {
  CheckRecursionDepth(term);
  const bool isWholePower = Is(term, Kind::Power) && Is(Child(term, 1), Kind::Integer);
  if (Is(term, Kind::Quotient)) guardAgainstZero(Child(term, 1));
  if (IsPowerOrRoot(term) && !isWholePower) guardAgainstZero(Child(term, 0));
  if (Is(term, Kind::Application) && !IsFreeOf(term, x_)) collectOfCall(term);
  for (Term child : Children(term)) collect(child);
}

void SingularPoints::collectOfCall(Term call) {
  using enum Predefined;
  Term u = Child(call, 1);
  const auto isOneOf = [&](std::initializer_list<Predefined> functions) {
    return std::ranges::count(functions, PredefinedNumberOfFunction(Child(call, 0))) > 0;
  };
  if (isOneOf({None, Sin, Cos, Exp, Sinh, Cosh, Tanh, Sech})) return;
  if (isOneOf({Arctan, Arcsinh})) return guard(Pow(Copy(u), 2) + Int(1));
  if (isOneOf({Tan, Sec})) return guard(Call(Cos, Copy(u)));
  if (isOneOf({Cot, Csc})) return guard(Call(Sin, Copy(u)));
  if (isOneOf({Arcsin, Arccos, Arcsec, Arccsc, Arccosh, Arctanh, Arccoth, Arcsech}))
    guard(Pow(Copy(u), 2) - Int(1));
  guardAgainstZero(u);
}

void SingularPoints::guard(Term term) {
  RecordDefinitions(term, x_);
  guards_.emplace_back(term, x_);
}

// The zeros of a product are easier to find in its factors.
void SingularPoints::guardAgainstZero(Term term) {
  if (IsFreeOf(term, x_)) return;
  if (Is(term, Kind::Product)) {
    for (Term factor : Children(term)) guardAgainstZero(factor);
  } else if (IsPowerOrRoot(term) || Is(term, Kind::Quotient) || Is(term, Kind::Negation) ||
             Is(term, Kind::AbsoluteValue)) {
    guardAgainstZero(Child(term, 0));
  } else {
    guard(term);
  }
}

bool SingularPoints::include(double point) const {
  return std::ranges::any_of(guards_, [=](auto& g) { return g.vanishesAt(point); });
}

std::vector<double> SingularPoints::between(double low, double high) const {
  low = std::isinf(low) ? std::min(-kFarthest, 2 * high) : low;
  high = std::isinf(high) ? std::max(kFarthest, 2 * low) : high;
  std::vector<double> points;
  for (const SampledTerm& g : guards_) AddZerosBetween(g, low, high, points);
  std::ranges::sort(points);
  points.erase(std::unique(points.begin(), points.end()), points.end());
  return points;
}
