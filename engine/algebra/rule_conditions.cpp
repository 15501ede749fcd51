#include "engine/algebra/rule_conditions.h"

#include <algorithm>

#include "engine/algebra/formula.h"
#include "engine/calculus/integrate.h"
#include "engine/names/differential.h"
#include "engine/names/term_class.h"
#include "engine/terms/match.h"

using namespace formula;

namespace {

// How many factors are negative or complex. One below a fraction bar turns the other way, so it
// counts double.
int TurningFactors(Term term) {
  switch (KindOf(term)) {
    case Kind::Parentheses: return TurningFactors(Child(term, 0));
    case Kind::Negation: return 1 + TurningFactors(Child(term, 0));
    case Kind::Quotient: return TurningFactors(Child(term, 0)) + 2 * TurningFactors(Child(term, 1));
    case Kind::Product: {
      int count = 0;
      for (Term factor : Children(term)) count += TurningFactors(factor);
      return count;
    }
    default: {
      if (IsNumberTerm(term) || TermClass(term) != NameClass::Constant) return 0;
      const auto value = FiniteValueOf(term);
      return value && (value->re < 0 || value->im != 0);
    }
  }
}

}  // namespace

bool CountsAsPositive(Term term) { return TurningFactors(term) == 0; }
bool SplitsUnderRoot(Term term) { return TurningFactors(term) <= 1; }

bool HoldsWrittenMatrix(Term term) {
  return TermClass(term) == NameClass::Matrix &&
         Contains(term, [](Term part) { return Is(part, Kind::Matrix); });
}

Term BinderOf(Term term) {
  switch (KindOf(term)) {
    case Kind::Summation:
    case Kind::Limit:
    case Kind::Derivative: return Child(term, 0);
    case Kind::IteratedProduct:
    case Kind::EvaluateAt: return ChildOrNull(term, 1);
    case Kind::Integral: return FindDifferentialVariable(Child(term, 0));
    default: return nullptr;
  }
}

bool BindsVariable(Term term, Term variable) {
  Term binder = BinderOf(term);
  if (binder && TermsEqual(Is(binder, Kind::Equal) ? Child(binder, 0) : binder, variable))
    return true;
  return std::ranges::any_of(Children(term), [&](Term c) { return BindsVariable(c, variable); });
}
