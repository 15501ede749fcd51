/*
 * Compares terms node by node, or by evaluating both sides at fixed points. For values, StandIns
 * first turns undeclared names into variables, Samples gives the open names numbers and evaluates
 * both sides at each point, and Judge puts the first disagreement into words. A derivative takes
 * the same path, with SlopeAt in place of plain evaluation on the actual side. An empty string
 * means agreement, an empty Values a point to pass over.
 */
#include "tests/support/compare.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <complex>
#include <deque>
#include <functional>
#include <map>
#include <vector>

#include "engine/names/declarations.h"
#include "engine/names/term_class.h"
#include "engine/numeric/evaluator.h"
#include "engine/numeric/name_values.h"
#include "engine/terms/build.h"
#include "engine/terms/error_term.h"
#include "engine/terms/match.h"
#include "engine/terms/owned.h"
#include "portable/runtime/streams.h"

namespace {

constexpr double kRealTolerance = 1e-9;
constexpr double kValueTolerance = 1e-7;
// The difference quotient divides rounding errors by 12 * 1e-4, so slopes need a wider bound than
// values.
constexpr double kDerivativeTolerance = 1e-5;
// Without this minimum, two terms that are finite nowhere would pass as equal.
constexpr std::size_t kFewestPoints = 3;
// On both sides of 1, so that most domains hold a few.
constexpr std::array kPointValues = {0.37, 1.61, 0.83, 2.29, 0.19, 1.13, 0.59,
                                     2.87, 0.71, 1.37, 0.43, 3.53, 1.91};

// The elements of a value; none when it is not finite.
using Values = std::vector<std::complex<double>>;

// The tolerance is relative for large values and absolute below 1: at 1e-7, 1000 may be off by
// about 1e-4, but 0 only by 1e-7.
bool Near(std::complex<double> a, std::complex<double> b, double tolerance) {
  return std::abs(a - b) <= tolerance * std::max({1.0, std::abs(a), std::abs(b)});
}

Values ValuesOf(Term term) {
  Values values;
  const Message error = oCatchError([&] {
    const EvalScope scope;
    EvaluateTerm(term);
    const StackValue value = PopRawValue();
    for (int i = 0; i < value.shape().elementCount(); ++i) {
      const auto [re, im] = value.element(i);
      values.emplace_back(re, im);
    }
  });
  ClearErrorTerm();
  const auto isFinite = [](std::complex<double> z) { return std::isfinite(std::abs(z)); };
  // An error and an infinite or NaN element both give an empty result, even if other elements were
  // read before.
  return error == Message::None && std::ranges::all_of(values, isFinite) ? values : Values{};
}

// Definitions may be circular, so only a few are followed in a row.
void CollectOpenNames(Term term, std::vector<Term>& names, int definitionsLeft = 8) {
  if (!FindVarRecord(term)) {
    for (Term child : Children(term)) CollectOpenNames(child, names, definitionsLeft);
    return;
  }
  // A name with a value is replaced by the open names of that value; when the limit is used up it
  // is dropped.
  if (Term value = LookupNameValue(term, false).value) {
    if (definitionsLeft > 0) CollectOpenNames(value, names, definitionsLeft - 1);
  } else if (TermClass(term) <= NameClass::Matrix &&
             std::ranges::none_of(names, [&](Term name) { return TermsEqual(name, term); })) {
    names.push_back(term);
  }
}

struct Sample {
  Values actual;
  Values expected;
};

// `actual` gets the value of the first name at the point.
std::vector<Sample> Samples(std::initializer_list<Term> terms, Term expected,
                            const std::function<Values(double)>& actual) {
  std::vector<Term> names;
  for (Term term : terms) CollectOpenNames(term, names);
  std::deque<NameValueScope> scopes;
  for (Term name : names) scopes.emplace_back(name);

  std::vector<Sample> samples;
  for (std::size_t point = 0; point < kPointValues.size(); ++point) {
    // The first name gets kPointValues[point] itself, the x that SlopeAt is called with. The
    // others step on by point + 1: at point 1 the second name gets entry 3, so 2.29 + 0.011. At
    // the last point the step is 13 and all would meet at 1.91 but for 0.011 * n.
    for (std::size_t n = 0; n < scopes.size(); ++n)
      scopes[n].set(kPointValues[(point + n * (point + 1)) % kPointValues.size()] + 0.011 * n);
    Sample sample{actual(kPointValues[point]), ValuesOf(expected)};
    if (!sample.actual.empty() && !sample.expected.empty()) samples.push_back(std::move(sample));
  }
  return samples;
}

std::string Judge(const std::vector<Sample>& samples, double tolerance) {
  if (samples.size() < kFewestPoints) return "too few points with a finite value";
  for (const auto& [actual, expected] : samples) {
    if (actual.size() != expected.size()) return "another number of elements";
    for (std::size_t i = 0; i < actual.size(); ++i)
      if (!Near(actual[i], expected[i], tolerance))
        return oFormat("%.12g%+.12gi instead of %.12g%+.12gi", actual[i].real(), actual[i].imag(),
                       expected[i].real(), expected[i].imag());
  }
  return {};
}

// A central difference of the fourth order.
Values SlopeAt(Term term, Term variable, double x) {
  constexpr double kStep = 1e-4;
  // For the term x these give (-2 + 8 + 8 - 2) / 12 = 1.
  constexpr std::pair<int, double> kWeights[] = {{-2, 1}, {-1, -8}, {1, 8}, {2, -1}};
  NameValueScope value(variable);
  Values slope;
  for (const auto& [steps, weight] : kWeights) {
    value.set(x + steps * kStep);
    const Values values = ValuesOf(term);
    if (values.empty()) return {};
    slope.resize(values.size());
    for (std::size_t i = 0; i < values.size(); ++i) slope[i] += values[i] * weight / (12 * kStep);
  }
  return slope;
}

// Makes copies in which each undeclared name, which can take no value, is a variable of its own.
class StandIns {
 public:
  OwnedTerm in(Term term) { return OwnedTerm(replace(CopyTerm(term))); }

 private:
  Term replace(Term term) {
    if (!Is(term, Kind::Name)) return MapChildren(term, [&](Term child) { return replace(child); });
    const OwnedTerm name(term);
    // Subscripts count down from the largest, away from low ones in the terms. emplace keeps the
    // entry of a name met before, so equal names share a variable, also across two terms copied by
    // one StandIns.
    const int index = kMaxSubscript - static_cast<int>(indices_.size());
    return MakeSubscript(NewNameTerm("t"),
                         NewIntegerTerm(indices_.emplace(LeafText(name), index).first->second));
  }

  std::map<std::string, int> indices_;
};

bool IsName(Term term) { return Is(term, Kind::Name) || Is(term, Kind::DeclaredName); }

// Expects terms of one kind, as SameTree checks first. A real b of 0 matches only 0, since the
// tolerance is relative to b.
bool SamePayload(Term a, Term b) {
  switch (KindOf(a)) {
    case Kind::Integer: return IntegerValue(a) == IntegerValue(b);
    case Kind::Real:
      return std::abs(RealValue(a) - RealValue(b)) <= kRealTolerance * std::abs(RealValue(b));
    case Kind::Numeral:
    case Kind::Wildcard: return LeafText(a) == LeafText(b);
    case Kind::Matrix: return GetMatrixDims(a) == GetMatrixDims(b);
    case Kind::Limit: return DirectionOfLimit(a) == DirectionOfLimit(b);
    default: return true;
  }
}

}  // namespace

bool SameTree(Term a, Term b) {
  if (!a || !b) return a == b;
  // A bound and an unbound name differ in kind, so names are compared before the kinds are.
  if (IsName(a) && IsName(b)) return NameText(a) == NameText(b);
  return KindOf(a) == KindOf(b) && SamePayload(a, b) &&
         std::ranges::equal(Children(a), Children(b), SameTree);
}

std::string DifferenceInValue(Term actualTerm, Term expectedTerm) {
  StandIns standIns;
  const OwnedTerm actual = standIns.in(actualTerm);
  const OwnedTerm expected = standIns.in(expectedTerm);
  return Judge(Samples({expected, actual}, expected, [&](double) { return ValuesOf(actual); }),
               kValueTolerance);
}

std::string DifferenceInDerivative(Term antiderivativeTerm, Term integrandTerm, Term variable) {
  StandIns standIns;
  const OwnedTerm antiderivative = standIns.in(antiderivativeTerm);
  const OwnedTerm integrand = standIns.in(integrandTerm);
  std::vector<Sample> samples =
      Samples({variable, integrand, antiderivative}, integrand,
              [&](double x) { return SlopeAt(antiderivative, variable, x); });
  // Where the integrand is not real, a right antiderivative may lie on another branch.
  std::vector<Sample> real = samples;
  // For the square root of x - 1, 6 of the 13 points drop out and the other 7 decide. If fewer
  // than three real points remain, all samples are judged.
  std::erase_if(real, [](const Sample& s) {
    return !Near(s.expected.front(), s.expected.front().real(), kRealTolerance);
  });
  return Judge(real.size() >= kFewestPoints ? real : samples, kDerivativeTolerance);
}
