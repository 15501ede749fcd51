#include "notebook/cascade/root_order.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <vector>

#include "engine/algebra/formula.h"
#include "engine/calculus/variables.h"
#include "engine/names/names.h"
#include "engine/terms/derivation.h"
#include "engine/terms/sources.h"
#include "notebook/cascade/cascade.h"

using namespace formula;

namespace {

Term FirstNameIn(Term term) {
  if (FindVarRecord(term)) return term;
  for (Term part : Children(term))
    if (const Term name = FirstNameIn(part)) return name;
  return nullptr;
}

// 3 of x - 3
std::optional<double> RootOf(Term factor) {
  const Term x = FirstNameIn(factor);
  if (!x) return std::nullopt;
  const auto at = [&](int place) { return FiniteValueOf(Substituted(factor, x, Int(place))); };
  const auto start = at(0), next = at(1), last = at(2);
  if (!start || !next || !last || start->im != 0) return std::nullopt;
  const double slope = next->re - start->re;
  if (slope == 0 || std::abs(last->re - next->re - slope) > 1e-9 * std::abs(slope))
    return std::nullopt;
  return -start->re / slope;
}

struct LinearFactor {
  int index;
  double root;
};

// Of (x - 3)(x + 2) = 0. None when a factor has another form.
std::vector<LinearFactor> LinearFactorsOf(Term equation) {
  std::vector<LinearFactor> found;
  const Term product = Is(equation, Kind::Equal) ? Child(equation, 0) : nullptr;
  if (!Is(product, Kind::Product)) return found;
  for (int i = 0; i < ChildCount(product); ++i) {
    if (!FirstNameIn(Child(product, i))) continue;
    const auto root = RootOf(Child(product, i));
    if (!root) return {};
    found.push_back({i, *root});
  }
  return found;
}

// Which of them has the least root, the next one, and so on.
std::vector<int> ByRoots(const std::vector<LinearFactor>& factors) {
  std::vector<int> places(factors.size());
  std::iota(places.begin(), places.end(), 0);
  std::ranges::stable_sort(places, {}, [&](int place) { return factors[place].root; });
  return places;
}

// Whether something else than the next step reads a solution.
bool IsSolutionUsed(Term conclusion) {
  return std::ranges::any_of(DependentsOf(conclusion), [&](Term dependent) {
    if (!Is(dependent, Kind::Conclusion) || Sources(dependent).front() != conclusion) return true;
    return IsWorkingStatement(dependent) || IsSolutionUsed(dependent);
  });
}

}  // namespace

void KeepOrderOfRoots(Term conclusion, Term before) {
  const Term formula = StatementBody(conclusion);
  if (!Is(formula, Kind::Equal) || !Is(Child(formula, 0), Kind::Product) ||
      !std::ranges::any_of(DependentsOf(conclusion), PicksFactor) || !IsSolutionUsed(conclusion))
    return;
  const auto old = LinearFactorsOf(before), now = LinearFactorsOf(formula);
  if (old.size() != now.size()) return;
  const std::vector<int> oldPlaces = ByRoots(old), places = ByRoots(now);
  std::vector<OwnedTerm> factors(now.size());
  for (std::size_t rank = 0; rank < now.size(); ++rank)
    factors[oldPlaces[rank]] = Copy(Child(Child(formula, 0), now[places[rank]].index));
  for (std::size_t i = 0; i < now.size(); ++i)
    Put(Child(formula, 0), now[i].index, std::move(factors[i]));
}
