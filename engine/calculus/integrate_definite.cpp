// Integrals between two limits. F(b) - F(a) is their value only when F is continuous between the
// limits, and F(a) and F(b) are what F tends to there. Both are checked wherever numbers allow it.
#include <algorithm>
#include <cmath>

#include "engine/algebra/formula.h"
#include "engine/calculus/integrate_private.h"
#include "engine/calculus/singular_points.h"
#include "engine/calculus/variables.h"
#include "engine/names/binding.h"
#include "engine/names/dependence.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/terms/match.h"
#include "engine/terms/options.h"
#include "portable/runtime/floats.h"
#include "portable/runtime/scoped.h"

using namespace formula;

namespace {

using Number = std::complex<double>;
// A letter may stand for many numbers. What holds for one of these choices is taken to hold.
constexpr OpenNames kTrials[] = {OpenNames::Arbitrary, OpenNames::Reversed, OpenNames::Large,
                                 OpenNames::Small};

// ---- Approaching a point

constexpr double kDistances[] = {1e-3, 1e-4, 1e-5, 1e-6, 1e-7, 1e-8};
constexpr double kFarPoints[] = {1e2, 1e4, 1e6, 1e8, 1e10, 1e12};
// What shrinks at least like this from one point to the next tends to 0; the steps of ln do not.
constexpr double kSlowestDecay = 0.85;
constexpr double kRounding = 1e-13;
constexpr double kVanished = 1e-8;

using Sequence = std::vector<Number>;

// The values on the way to the point, from the side and within the room that `from` gives.
Sequence Approach(const SampledTerm& f, double point, double from) {
  Sequence values;
  if (std::isinf(point)) {
    for (const double far : kFarPoints) values.push_back(f(std::copysign(far, point)));
    // The rest has overflowed.
    while (values.size() > 1 && std::isnan(std::abs(values.back()))) values.pop_back();
    return values;
  }
  const double reach = std::clamp(from - point, -1.0, 1.0);
  for (const double distance : kDistances) values.push_back(f(point + reach * distance));
  // Rounded to 1/0, it has lost its sign.
  for (std::size_t i = 1; i < values.size(); ++i)
    if (std::isinf(values[i].real())) values[i] = std::copysign(gPosInfinity, values[i - 1].real());
  return values;
}

// Whether the differences of two sequences tend to 0, for as long as the second goes on.
bool DrawTogether(const Sequence& a, std::span<const Number> b) {
  const auto gap = [&](std::size_t i) { return std::abs(a[i] - b[i]); };
  if (b.empty() || !std::isfinite(gap(b.size() - 1))) return false;
  const double noise = kRounding * std::abs(a[0]) + kVanished * std::abs(a[0] - a.back());
  if (gap(b.size() - 1) <= noise) return true;
  for (std::size_t i = 1; i < b.size(); ++i)
    if (!(gap(i) <= kSlowestDecay * gap(i - 1))) return false;
  return a.size() == std::size(kDistances);
}

bool Settles(const Sequence& values) { return DrawTogether(values, std::span(values).subspan(1)); }

bool TendsTo(const Sequence& values, Number limit) {
  if (!std::isinf(limit.real())) return DrawTogether(values, Sequence(values.size(), limit));
  const double last = values.back().real();
  const bool runsThere = last == limit.real() || (last - values.front().real()) * limit.real() > 0;
  return runsThere && !Settles(values);
}

bool HasPoleAt(const SampledTerm& f, double point, double room) {
  return !Settles(Approach(f, point, point - room)) || !Settles(Approach(f, point, point + room));
}

bool IsContinuousAt(const SampledTerm& f, double point, double room) {
  const Sequence left = Approach(f, point, point - room), right = Approach(f, point, point + room);
  return Settles(left) && Settles(right) && DrawTogether(left, right);
}

// ---- At the limits

double RealOrNaN(Number value) { return value.imag() == 0 ? value.real() : gQuietNaN; }

// People write x itself as a limit, too. It is then a name without a value like any other.
constexpr double kArbitraryX = 0.71;

bool IsExtreme(Term term) {
  return IsInfinityTerm(term) || (Is(term, Kind::Power) && IsZeroTerm(Child(term, 0)));
}

// A limit of integration, approached from the side of the other.
class End {
 public:
  End(SampledVariable x, Term limit, Term otherLimit)
      : x_(x),
        limit_(limit),
        point_(RealOrNaN(SampledTerm(limit, x)(gQuietNaN))),
        from_(RealOrNaN(valueOf(otherLimit))) {
    RecordDefinitions(limit, x);
  }

  double point() const { return point_; }
  bool isDelicate(const SingularPoints& singular) const {
    return std::isinf(point_) || (!std::isnan(point_) && singular.include(point_));
  }

  OwnedTerm substitutedIn(Term f) const { return Substituted(f, x_, limit_); }

  // What f tends to; null when that cannot be told.
  OwnedTerm limitOf(Term f) const {
    if (IsFreeOf(f, x_)) return Copy(f);
    OwnedTerm value = FullySimplified(substitutedIn(withSignedPoles(Copy(f))));
    if (Contains(value, IsInfinityTerm))
      value = FullySimplified(withPlainInfinities(std::move(value)));
    const Number number = valueOf(value);
    const bool isLimit = TendsTo(Approach({f, x_}, point_, from_), number);
    // infinity^(1 - b) may be 0, and so may 0^(1 - b).
    const bool isWrittenOut = !Contains(value, IsExtreme) || std::isinf(number.real());
    if (isLimit && isWrittenOut) return value;
    if (OwnedTerm fromParts = limitOfParts(f)) return fromParts;
    if (vanishes(f)) return Int(0);
    return isLimit ? std::move(value) : OwnedTerm{};
  }

  Number valueOf(Term term) const { return SampledTerm(term, x_)(kArbitraryX); }

  // c infinity -> infinity,  c + infinity -> infinity    c a letter, say
  OwnedTerm withPlainInfinities(OwnedTerm f) const {
    ChangeChildren(f, [&](OwnedTerm part) { return withPlainInfinities(std::move(part)); });
    if (!Is(f, Kind::Product) && !Is(f, Kind::Sum)) return f;
    const double value = valueOf(f).real();
    return std::isinf(value) ? NegatedIf(value < 0, Own(NewInfinityTerm())) : std::move(f);
  }

 private:
  // 1/(1 - x) -> infinity below 1, -infinity above it
  OwnedTerm withSignedPoles(OwnedTerm f) const {
    if (std::isfinite(point_) && !std::isfinite(std::abs(valueOf(substitutedIn(f))))) {
      const Sequence values = Approach({f, x_}, point_, from_);
      const bool negative = values.back().real() < 0;
      if (TendsTo(values, negative ? gNegInfinity : gPosInfinity))
        return NegatedIf(negative, Own(NewInfinityTerm()));
    }
    ChangeChildren(f, [&](OwnedTerm part) { return withSignedPoles(std::move(part)); });
    return f;
  }

  // lim (f + g) -> lim f + lim g,  lim (f g) -> lim f lim g    all finite
  OwnedTerm limitOfParts(Term f) const {
    if (!Is(f, Kind::Sum) && !Is(f, Kind::Negation) && !Is(f, Kind::Product)) return {};
    Terms limits;
    for (Term part : Children(f)) {
      limits.push_back(limitOf(part));
      if (!limits.back() || !std::isfinite(std::abs(valueOf(limits.back())))) return {};
    }
    return NodeOf(KindOf(f), std::move(limits));
  }

  // x ln x at 0, x e^-x at infinity. Constant factors need no value for this.
  bool vanishes(Term f) const {
    Terms factors = Operands(Kind::Product, Copy(f));
    std::erase_if(factors, [&](Term factor) { return IsFreeOf(factor, x_); });
    return TendsTo(Approach({Joined(Kind::Product, std::move(factors)), x_}, point_, from_), 0);
  }

  SampledVariable x_;
  Term limit_;
  double point_;
  double from_;
};

// ---- Between the limits

struct Stretch {
  double low;
  double high;

  double room() const { return std::min(1.0, high - low); }
  double roomAround(double point) const { return std::min(point - low, high - point); }
  // Not the middle, where symmetry would hide a difference.
  double inner() const {
    constexpr double kOffCentre = 0.43;
    return std::isinf(low) ? std::min(high, 0.0) - room() : low + kOffCentre * room();
  }
};

// Nothing unless both limits are real numbers, and differ.
std::optional<Stretch> RangeBetween(const End& a, const End& b) {
  if (!std::islessgreater(a.point(), b.point())) return std::nullopt;
  return Stretch{std::min(a.point(), b.point()), std::max(a.point(), b.point())};
}

// Whether the test holds for each stretch between the cuts that is wide enough to be sampled.
template <class Test>
bool HoldsOnEachStretch(Stretch range, std::vector<double> cuts, Test test) {
  constexpr double kNarrowest = 1e-5;
  cuts.push_back(range.high);
  double low = range.low;
  return std::ranges::all_of(cuts, [&](double cut) {
    const Stretch stretch{std::exchange(low, cut), cut};
    return stretch.room() < kNarrowest * range.room() || test(stretch);
  });
}

// f of "f d x", wherever the differential stands: with 1/x for d, it is 1.
SampledTerm SampledIntegrand(Term integrand, SampledVariable x) {
  const OwnedTerm d = Named(Predefined::Differential);
  return {Substituted(integrand, d, Int(1) / Copy(x)), x};
}

// Simplify writes sqrt(x^2) as x, which holds only on one side of 0.
bool AreSameIntegrand(Term written, Term simplified, SampledVariable x, Stretch range) {
  constexpr double kTolerance = 1e-6;
  const SampledTerm f = SampledIntegrand(written, x), g = SampledIntegrand(simplified, x);
  const auto cuts = SingularPoints(written, x).between(range.low, range.high);
  return HoldsOnEachStretch(range, cuts, [&](Stretch stretch) {
    const auto agreeAt = [&](double point) {
      const Number expected = f(point);
      return !(std::abs(g(point) - expected) > kTolerance * std::abs(expected));
    };
    // A cut at which a function only touches the end of a branch is easily missed.
    constexpr double kShares[] = {0.07, 0.31, 0.61, 0.93};
    const auto agreeAtShare = [&](double share) {
      return agreeAt(std::lerp(stretch.low, stretch.high, share));
    };
    return agreeAt(stretch.inner()) &&
           (std::isinf(stretch.high - stretch.low) || std::ranges::all_of(kShares, agreeAtShare));
  });
}

// Where a part of the integrand is not real, a formula made for real values may lie on another
// branch. Only a difference that the numeric derivative can be trusted with counts.
bool IsOnRightBranch(const SampledTerm& f, const SampledTerm& integrand, Stretch stretch) {
  constexpr double kStep = 1e-4, kTolerance = 1e-6, kSafety = 100;
  const double point = stretch.inner(), h = kStep * stretch.room();
  const auto slope = [&](double step) { return (f(point + step) - f(point - step)) / (2 * step); };
  const Number expected = integrand(point), found = slope(h);
  const double doubt = std::abs(found - slope(2 * h)) + kRounding * std::abs(f(point)) / h;
  return !(std::abs(found - expected) > kTolerance * std::abs(expected) + kSafety * doubt);
}

bool IsIntegral(Term term) { return Is(term, Kind::Integral); }
bool IsConditional(Term term) { return Is(term, Kind::Conditional); }

// A large summand that is continuous anyway would drown a small jump.
OwnedTerm DoubtfulSummands(Term f, SampledVariable x) {
  Terms summands = Operands(Kind::Sum, Copy(f));
  std::erase_if(summands, [&](Term summand) { return SingularPoints(summand, x).areImpossible(); });
  return Joined(Kind::Sum, std::move(summands));
}

bool IsContinuousAcross(Term f, SampledVariable x, Stretch range, const std::vector<double>& cuts) {
  const SampledTerm doubtful(DoubtfulSummands(f, x), x);
  return std::ranges::all_of(
      cuts, [&](double cut) { return IsContinuousAt(doubtful, cut, range.roomAround(cut)); });
}

bool HoldsThroughout(Term antiderivative, Term integrand, SampledVariable x, Stretch range,
                     const std::vector<double>& cuts) {
  // What an open integral will become cannot be checked, so its integrand must be harmless.
  if (Contains(antiderivative, IsIntegral)) return cuts.empty();

  const SampledTerm f(antiderivative, x), slope = SampledIntegrand(integrand, x);
  return IsContinuousAcross(antiderivative, x, range, cuts) &&
         HoldsOnEachStretch(range, cuts, [&](Stretch s) { return IsOnRightBranch(f, slope, s); });
}

// ---- The antiderivative

bool IsSeries(Term term) {
  return Is(term, Kind::Sum) && std::ranges::any_of(Children(term), IsPlaceholderTerm);
}

// Whether a name in the term stands for a function of x, so that no limit can be put into it.
bool HidesVariable(Term term, Term x) {
  if (Is(term, Kind::Summation)) return false;
  if (Is(term, Kind::Application)) return HidesVariable(Child(term, 1), x);
  if (FindVarRecord(term)) return !TermsEqual(term, x) && !IsFreeOf(term, x);
  return std::ranges::any_of(Children(term), [&](Term part) { return HidesVariable(part, x); });
}

// With all reduction formulas carried out, and without a constant, which would only cancel. Null
// when it has no values to subtract.
OwnedTerm UsableAntiderivative(Term integrand, Term x) {
  const ScopedSet noConstant(gAutoCasing, false);
  OwnedTerm f = FullySimplified(FullySimplified(Integrated(nullptr, Copy(integrand))));
  const bool hidesX = !Contains(f, IsIntegral) && HidesVariable(f, x);
  const Term open = VariableOfOpenIntegral(f);
  const bool isOpen = open && TermsEqual(open, x) && !Is(f, Kind::Sum);  // of which a part is found
  return hidesX || isOpen || Contains(f, IsSeries) ? OwnedTerm{} : std::move(f);
}

// c ln(u) -> c ln(-u)    u negative at the point. The two differ by a constant, which is not real.
void MakeLogarithmsReal(Term f, SampledVariable x, double point) {
  const auto dependsOnX = [&](Term part) { return !IsFreeOf(part, x); };
  const bool isMultiple =
      Is(f, Kind::Product) && std::ranges::count_if(Children(f), dependsOnX) == 1;
  if (isMultiple || Is(f, Kind::Sum) || Is(f, Kind::Negation)) {
    for (Term part : Children(f)) MakeLogarithmsReal(part, x, point);
  } else if (Is(f, Kind::Application) && Is(Child(f, 0), Predefined::Ln) && dependsOnX(f)) {
    const Number u = SampledTerm(Child(f, 1), x)(point);
    if (u.imag() == 0 && u.real() < 0) Put(f, 1, -Take(f, 1));
  }
}

// The row that holds for each of these choices of numbers takes the place of a conditional.
OwnedTerm WithChosenRows(OwnedTerm f, Term x, std::span<const OpenNames> choices) {
  return WithRowsWhere(std::move(f), [&](Term condition) {
    return std::ranges::all_of(choices, [&](OpenNames numbers) {
      return SampledTerm(condition, {x, numbers})(gQuietNaN) == 1.0;
    });
  });
}

// F(b) - F(a), as limits where F is not simply defined. Null when there is no such difference.
OwnedTerm DifferenceOfLimits(Term f, const End& a, const End& b, const SingularPoints& singular) {
  if (Contains(f, IsIntegral) || Contains(f, IsConditional)) return {};
  const auto at = [&](const End& end) {
    return end.isDelicate(singular) ? end.limitOf(f) : end.substitutedIn(f);
  };
  OwnedTerm atA = at(a), atB = at(b);
  if (!atA || !atB) return {};
  const double first = a.valueOf(atA).real(), last = b.valueOf(atB).real();
  if (std::isinf(first) && first == last) return {};
  return a.withPlainInfinities(std::move(atB) - std::move(atA));
}

// a of "a" or of "x = a"
Term LimitOf(Term integral, int child) {
  Term limit = Child(integral, child);
  return Is(limit, Kind::Equal) ? Child(limit, 1) : limit;
}

bool IsLimitOfAnotherVariable(Term limit, Term x) {
  return Is(limit, Kind::Equal) && !TermsEqual(Child(limit, 0), x);
}

OwnedTerm EvaluatedUnchecked(Term integral, Term x) {
  return EvaluatedAtLimits(Integrated(nullptr, Copy(Child(integral, 0))), integral, x);
}

// Whether the value is that of the integral, by numbers. Nothing when these cannot be had, as while
// an integral is open in it.
std::optional<bool> IsNumericValueOf(Term integral, Term value, SampledVariable x) {
  constexpr double kTolerance = 1e-6, kLeast = 1e-10;
  const auto numberOf = [&](Term term) { return SampledTerm(term, x)(kArbitraryX); };
  const Number expected = numberOf(integral);
  if (!std::isfinite(std::abs(expected)) || Contains(value, IsIntegral)) return std::nullopt;
  return std::abs(numberOf(value) - expected) <= kTolerance * std::abs(expected) + kLeast;
}

// Null where F is no antiderivative throughout, or has no limit at an end.
OwnedTerm CheckedDifference(OwnedTerm f, Term integral, SampledVariable x) {
  const OwnedTerm chosen = WithChosenRows(Copy(f), x, {{x.openNames}});
  const SingularPoints singular(chosen, x);
  const End a(x, LimitOf(integral, 1), LimitOf(integral, 2));
  const End b(x, LimitOf(integral, 2), LimitOf(integral, 1));
  if (const auto range = RangeBetween(a, b)) {
    std::vector<double> cuts = singular.between(range->low, range->high);
    // x sqrt(x^2 + 2 + 1/x^2) changes its sign at 0, which x^3/3 + x does not show.
    std::ranges::copy(SingularPoints(Child(integral, 0), x).between(range->low, range->high),
                      std::back_inserter(cuts));
    std::ranges::sort(cuts);
    if (!HoldsThroughout(chosen, Child(integral, 0), x, *range, cuts)) return {};
    if (cuts.empty()) MakeLogarithmsReal(f, x, range->inner());
  }
  const bool isOpen = a.isDelicate(singular) || b.isDelicate(singular);
  // Without Auto Simplify the steps are to be seen.
  OwnedTerm value =
      isOpen ? DifferenceOfLimits(WithChosenRows(std::move(f), x, kTrials), a, b, singular)
      : gRepeatSimplify ? EvaluatedAtLimits(std::move(f), integral, x)
                        : EvaluatedUnchecked(integral, x);
  // Where 1 - cos(x) is rounded to 0, sin(x)/sqrt(1 - cos(x)) seems to have a pole.
  return value && IsNumericValueOf(integral, value, x) == false ? OwnedTerm() : std::move(value);
}

// What `attempt` makes of the first choice of numbers that it does not refuse.
template <class Attempt>
auto WithAnyNumbers(Term integral, Term x, Attempt attempt) {
  auto result = attempt(SampledVariable{x, kTrials[0]});
  if (result || !HoldsOpenNames(integral, x)) return result;
  for (const OpenNames numbers : std::span(kTrials).subspan(1))
    if ((result = attempt(SampledVariable{x, numbers}))) break;
  return result;
}

// What has no value differs from nothing.
bool Differ(Number a, Number b) {
  constexpr double kTolerance = 1e-6, kLeast = 1e-10;
  const double smaller = std::fmin(std::abs(a), std::abs(b));
  return a != b && std::abs(a - b) > kTolerance * smaller + kLeast;
}

// What `find` makes of the first choice of numbers that it does not refuse. Null if another choice
// leads to another value: from 1 to infinity, 1/x^b has 1/(b - 1) only for b > 1.
template <class Find>
OwnedTerm ValueForAllNumbers(Term integral, Term x, Find find) {
  const std::size_t choices = HoldsOpenNames(integral, x) ? std::size(kTrials) : 1;
  OwnedTerm value;
  for (const OpenNames numbers : std::span(kTrials).first(choices)) {
    const SampledVariable sampled{x, numbers};
    const auto numberOf = [&](Term term) { return SampledTerm(term, sampled)(kArbitraryX); };
    OwnedTerm other = find(sampled);
    if (!value)
      value = std::move(other);
    else if (other && !TermsEqual(value, other) && Differ(numberOf(value), numberOf(other)))
      return {};
  }
  return value;
}

std::optional<Stretch> RangeOf(Term integral, SampledVariable x) {
  Term a = LimitOf(integral, 1), b = LimitOf(integral, 2);
  return RangeBetween({x, a, b}, {x, b, a});
}

// Null when the antiderivative does not give it.
OwnedTerm ValueOf(Term integral, Term x) {
  Term integrand = Child(integral, 0);
  // As a limit, A is a number.
  AssumedClasses numbers;
  for (Term limit : Children(integral).subspan(1))
    WalkTermTree(limit, [&](Term part) {
      if (FindVarRecord(part) && TermClass(part) == NameClass::Matrix)
        numbers.add(part, NameClass::Variable);
    });
  OwnedTerm f = UsableAntiderivative(integrand, x);
  if (!f) return {};
  const auto isSmooth = [x](Term term) { return SingularPoints(term, {x}).areImpossible(); };
  if (!isSmooth(f) || !isSmooth(integrand) || Contains(integral, IsInfinityTerm))
    return ValueForAllNumbers(integral, x, [&](SampledVariable sampled) {
      return CheckedDifference(Copy(f), integral, sampled);
    });
  return gRepeatSimplify ? EvaluatedAtLimits(std::move(f), integral, x)
                         : EvaluatedUnchecked(integral, x);
}

}  // namespace

bool MaySimplifyIntegrand(Term integral, Term simplified, Term x) {
  Term written = Child(integral, 0);
  if (TermsEqual(written, simplified) || SingularPoints(written, {x}).areImpossible()) return true;
  return WithAnyNumbers(integral, x, [&](SampledVariable sampled) {
    const auto range = RangeOf(integral, sampled);
    return !range || AreSameIntegrand(written, simplified, sampled, *range);
  });
}

OwnedTerm EvaluatedAtLimits(OwnedTerm antiderivative, Term integral, Term x) {
  OwnedTerm result = Unary(Kind::EvaluateAt, std::move(antiderivative));
  for (Term limit : Children(integral).subspan(1))
    AppendChild(result, Is(limit, Kind::Equal) ? CopyTerm(limit)
                                               : MakeEquation(CopyTerm(x), CopyTerm(limit)));
  return result;
}

Term DifferenceAtOpenEnds(Term f, Term x, Term from, Term to) {
  const auto find = [&](SampledVariable sampled) {
    const SingularPoints singular(f, sampled);
    const End a(sampled, from, to), b(sampled, to, from);
    const bool isOpen = a.isDelicate(singular) || b.isDelicate(singular);
    return isOpen ? DifferenceOfLimits(f, a, b, singular) : OwnedTerm();
  };
  return ValueForAllNumbers(f, x, find).release();
}

bool MayEvaluateAtLimits(Term boundaryTerm, Term integral, Term x) {
  if (ChildCount(integral) == 1) return true;
  const ScopedSet noConstant(gAutoCasing, false);
  const OwnedTerm f = FullySimplified(Copy(boundaryTerm));
  return WithAnyNumbers(integral, x, [&](SampledVariable sampled) {
    const auto range = RangeOf(integral, sampled);
    if (!range) return true;
    const auto cutsOf = [&](Term term) {
      return SingularPoints(term, sampled).between(range->low, range->high);
    };
    const SampledTerm integrand = SampledIntegrand(Child(integral, 0), sampled);
    const auto isPole = [&](double cut) {
      return HasPoleAt(integrand, cut, range->roomAround(cut));
    };
    return std::ranges::none_of(cutsOf(Child(integral, 0)), isPole) &&
           IsContinuousAcross(f, sampled, *range, cutsOf(f));
  });
}

OwnedTerm ConfirmedDifference(Term antiderivative, Term integral, Term x) {
  const ScopedSet noConstant(gAutoCasing, false);
  const ScopedSet repeat(gRepeatSimplify, true);
  const OwnedTerm f = FullySimplified(Copy(antiderivative));
  OwnedTerm value = FullySimplified(EvaluatedAtLimits(Copy(antiderivative), integral, x));
  const auto isConfirmed = [&](SampledVariable sampled) {
    return IsNumericValueOf(integral, value, sampled) == true;
  };
  // What an open integral will become cannot be checked.
  if (Contains(f, IsIntegral) || WithAnyNumbers(integral, x, isConfirmed)) return value;

  return WithAnyNumbers(integral, x, [&](SampledVariable sampled) {
    OwnedTerm found = CheckedDifference(Copy(f), integral, sampled);
    return found ? FullySimplified(std::move(found)) : OwnedTerm();
  });
}

OwnedTerm IntegrateBetweenLimits(OwnedTerm integral, Term x) {
  const bool isForeign = IsLimitOfAnotherVariable(Child(integral, 1), x) ||
                         IsLimitOfAnotherVariable(Child(integral, 2), x);
  OwnedTerm simplified = SimplifiedIntegrand(Copy(Child(integral, 0)));
  if (!isForeign && !MaySimplifyIntegrand(integral, simplified, x)) return integral;
  if (gRepeatSimplify) Put(integral, 0, std::move(simplified));
  OwnedTerm value = isForeign ? EvaluatedUnchecked(integral, x) : ValueOf(integral, x);
  return value ? std::move(value) : std::move(integral);
}
