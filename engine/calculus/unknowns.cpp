#include "engine/calculus/unknowns.h"

#include <algorithm>
#include <compare>
#include <functional>

#include "engine/algebra/polynomial.h"
#include "engine/calculus/variables.h"
#include "engine/names/binding.h"
#include "engine/names/declarations.h"
#include "engine/names/motion.h"
#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/terms/match.h"
#include "engine/terms/numbers.h"
#include "engine/terms/sources.h"
#include "engine/terms/term_text.h"

using namespace formula;

namespace {

enum class Value { Known, SolvedElsewhere, Open };
enum class Letter { Other, T, Coordinate };

// What tells the unknown from the other names, the weightiest first.
struct Likeness {
  bool isVariable;  // x rather than the constant a
  Value value;      // x rather than an m with m = 2
  bool isAsked;     // n of d/dn (N n - n^2) = 0, from which the equation has come
  Letter letter;    // x, y or z, then t
  bool isSquared;   // n of 2 N - n^2 - n, not the v of m g h - m v^2/2
  bool leads;       // but h, the last in the first summand

  auto operator<=>(const Likeness&) const = default;
};

Value ValueOf(Term name) {
  const Term definition = DefinitionInSight(name);
  if (!definition) return Value::Open;
  return Is(definition, Kind::Conclusion) ? Value::SolvedElsewhere : Value::Known;
}

Letter LetterOf(Term name) {
  if (IsCoordinate(name)) return Letter::Coordinate;
  return TermText(name) == "t" ? Letter::T : Letter::Other;
}

bool IsDerivativeBy(Term x, Term formula) {
  const bool isOne = Is(formula, Kind::Derivative) && TermsEqual(BoundVariableOf(formula), x);
  return isOne ||
         std::ranges::any_of(Children(formula), [x](Term part) { return IsDerivativeBy(x, part); });
}

int HighestPowerOf(Term x, Term term) {
  if (Is(term, Kind::Power) && TermsEqual(Child(term, 0), x) && IsIntegerTerm(Child(term, 1)))
    return TermToInteger(Child(term, 1));
  int highest = 1;
  for (Term part : Children(term)) highest = std::max(highest, HighestPowerOf(x, part));
  return highest;
}

std::ptrdiff_t CountWith(Term x, Term factor) {
  return std::ranges::count_if(Children(factor), [x](Term part) { return Occurs(x, part); });
}

bool IsSquaredIn(Term factor, Term x) {
  return Is(factor, Kind::Sum) && CountWith(x, factor) > 1 && HighestPowerOf(x, factor) > 1 &&
         HasShortSolution(x, factor);
}

bool LeadsIn(Term factor, Term x) {
  const MainVariableScope scope;
  return FindMainVariable(factor) && TermsEqual(MainVariable(), x);
}

// The x of y_1 = x^2 and y_2 = x + 2, where all names of y_1 - y_2 have a value.
std::vector<Term> NamesBehind(std::vector<Term> names) {
  constexpr std::size_t kMost = 100;
  const std::size_t given = names.size();
  for (std::size_t i = 0; i < std::min(names.size(), kMost); ++i)
    if (Term value = ValueInSight(names[i])) CollectNames(value, names);
  names.erase(names.begin(), names.begin() + given);
  return names;
}

}  // namespace

void CollectNames(Term term, std::vector<Term>& found, Term whole) {
  if (!whole) whole = term;
  const auto isTerm = [&](Term name) { return TermsEqual(name, term); };
  if (!FindVarRecord(term))
    for (Term part : Children(term)) CollectNames(part, found, whole);
  else if (IsFreeIn(whole, term) && std::ranges::none_of(found, isTerm))
    found.push_back(term);
}

bool HasShortSolution(Term x, Term factor) {
  const auto count = CountWith(x, factor);
  return count <= 1 || count == ChildCount(factor) || HighestPowerOf(x, factor) <= 2;
}

Terms UnknownsOf(std::span<const Term> factors, Term statement) {
  std::vector<Term> names;
  for (Term factor : factors) CollectNames(factor, names);
  // y = 0 tells nothing of y, so it is about the x of y = x - 4, and so is y_1 - y_2 = 0. But
  // y^2 = 4 is about y.
  if (std::ranges::all_of(names, DefinitionInSight)) {
    const std::vector<Term> behind = NamesBehind(names);
    const bool isMereName = std::ranges::all_of(factors, FindVarRecord) && !behind.empty();
    const bool isOfSeveral = names.size() > 1 && !std::ranges::all_of(behind, DefinitionInSight);
    if (isMereName || isOfSeveral) names = behind;
  }

  const Term origin = FirstOrigin(statement ? statement : gComputingStatement);
  std::erase_if(names, [](Term name) { return TermClass(name) > NameClass::Variable; });
  std::vector<std::pair<Likeness, Term>> ranked;
  for (Term x : names) {
    const auto inAny = [&](bool (*test)(Term, Term)) {
      return std::ranges::any_of(factors, [&](Term factor) { return test(factor, x); });
    };
    ranked.push_back(
        {{TermClass(x) == NameClass::Variable, ValueOf(x), origin && IsDerivativeBy(x, origin),
          LetterOf(x), inAny(IsSquaredIn), inAny(LeadsIn)},
         x});
  }
  std::ranges::stable_sort(ranked, std::greater(), &std::pair<Likeness, Term>::first);
  Terms unknowns;
  for (const auto& [likeness, x] : ranked) unknowns.push_back(Copy(x));
  return unknowns;
}
