#include "engine/algebra/known_places.h"

#include <cmath>
#include <vector>

#include "engine/algebra/formula.h"
#include "engine/algebra/sign_class.h"
#include "engine/calculus/singular_points.h"
#include "engine/calculus/variables.h"
#include "engine/names/names.h"
#include "engine/terms/match.h"
#include "portable/runtime/transient.h"

using namespace formula;

namespace {

constexpr double kNear = 1e-6;
constexpr double kFar = 1e6;

struct Place {
  Term variable;  // a copy, which the scope frees
  double at;
};
std::vector<Place>& gKnownPlaces = Transient(std::vector<Place>());

// A place that is no real number tells nothing.
void AddPlace(Term variable, Term place, double offset = 0) {
  const auto z = place && FindVarRecord(variable) ? ConstantValueOf(place) : std::nullopt;
  if (!z || HasNaN(*z) || z->im != 0) return;
  const double at = std::isinf(z->re) ? std::copysign(kFar, z->re) : z->re + offset;
  gKnownPlaces.push_back({CopyTerm(variable), at});
}

void AddPlacesOfLimit(Term limit) {
  const LimitDirection side = DirectionOfLimit(limit);
  if (side != LimitDirection::FromAbove) AddPlace(Child(limit, 0), Child(limit, 1), -kNear);
  if (side != LimitDirection::FromBelow) AddPlace(Child(limit, 0), Child(limit, 1), kNear);
}

void AddPlacesOfEquations(std::span<const Term> equations) {
  for (Term equation : equations)
    if (Is(equation, Kind::Equal)) AddPlace(Child(equation, 0), Child(equation, 1));
}

// An index and its bounds.
void AddPlacesOfIndex(std::span<const Term> bounds) {
  for (std::size_t i = 1; i < bounds.size(); ++i) AddPlace(bounds[0], bounds[i]);
}

// d/dx f is wanted where x is, if that is known.
void AddPlaceOfDerivative(Term x) {
  if (FindVarRecord(x)) AddPlace(x, ValueInSight(x));
}

// Before the operator's variable loses its value.
void AddPlacesOf(Term op) {
  switch (KindOf(op)) {
    case Kind::Power:
    case Kind::Derivative: return AddPlaceOfDerivative(BoundVariableOf(op));
    case Kind::Limit: return AddPlacesOfLimit(op);
    case Kind::EvaluateAt: return AddPlacesOfEquations(Children(op).subspan(1));
    case Kind::IteratedProduct: return AddPlacesOfIndex(Children(op).subspan(1));
    case Kind::Summation: return AddPlacesOfIndex(Children(op));
    default: return;
  }
}

std::complex<double> ValueAt(Term term, Term variable, double at) {
  return SampledTerm(term, {variable, OpenNames::Arbitrary})(at);
}

// By position, and with a copy of each: finding a value may add places for a while.
template <class Test>
bool AtAnyPlaceOf(Term term, Test test) {
  for (std::size_t i = 0; i < gKnownPlaces.size(); ++i) {
    const Place place = gKnownPlaces[i];
    if (Occurs(place.variable, term) && test(place)) return true;
  }
  return false;
}

}  // namespace

// The other constructors go through this one, so that an error in them still drops their places.
KnownPlaces::KnownPlaces() : outerCount_(gKnownPlaces.size()) {}

KnownPlaces::KnownPlaces(Term term) : KnownPlaces() {
  ForEachOperatorOf(term, [&](Term op) {
    AddPlacesOf(op);
    names_.enter(op);
  });
}

KnownPlaces::KnownPlaces(Around around) : KnownPlaces() {
  for (Term op : OperatorsOver(around.part)) {
    AddPlacesOf(op);
    names_.add(op);
    if (Encloses(around.part, BoundVariableOf(op))) RequireVariableOf(op);  // a d a is not 0
  }
  // What an integral without limits is equal to, is a function of its variable, too.
  Term formula = around.part;
  while (Parent(formula) && !IsStatementTerm(Parent(formula))) formula = Parent(formula);
  const Term variable = VariableOfOpenIntegral(formula);
  if (FindVarRecord(variable) && !VariableOfOpenIntegral(around.part)) names_.withhold(variable);
}

KnownPlaces::KnownPlaces(Term variable, Term point) : KnownPlaces() {
  for (const double offset : {-kNear, kNear}) AddPlace(variable, point, offset);
}

KnownPlaces::~KnownPlaces() {
  for (; gKnownPlaces.size() > outerCount_; gKnownPlaces.pop_back())
    FreeTerm(gKnownPlaces.back().variable);
}

void SharePlaces(Term variable, Term standIn) {
  for (std::size_t i = gKnownPlaces.size(); i-- > 0;)
    if (TermsEqual(gKnownPlaces[i].variable, variable))
      gKnownPlaces.push_back({CopyTerm(standIn), gKnownPlaces[i].at});
}

bool IsNegativeAtKnownPlace(Term term) {
  return AtAnyPlaceOf(term, [&](Place p) { return ValueAt(term, p.variable, p.at).real() < 0; });
}

bool DifferAtKnownPlace(Term a, Term b) {
  constexpr double kRoundingError = 1e-7;
  return AtAnyPlaceOf(a, [&](Place p) {
    const auto u = ValueAt(a, p.variable, p.at), v = ValueAt(b, p.variable, p.at);
    return std::isfinite(std::abs(u)) && std::abs(u - v) > kRoundingError * (1 + std::abs(v));
  });
}
