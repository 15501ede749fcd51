#include "engine/names/differential.h"

#include "engine/names/names.h"
#include "engine/names/term_class.h"
#include "engine/terms/build.h"
#include "engine/terms/special_names.h"

bool EndsInDifferential(Term term) {
  if (!Is(term, Kind::Product) || ChildCount(term) < 2) return false;
  Term d = Child(term, ChildCount(term) - 2);
  NormalizeNameOrNumeral(d);
  return IsDifferentialOperator(d) && IsVariableTerm(LastChild(term)) &&
         TermClass(LastChild(term)) < NameClass::Function;
}

OwnedTerm FactorsBeforeDifferential(Term term) {
  return OwnedTerm(EndsInDifferential(term) ? CopyChildRange(term, 0, ChildCount(term) - 2)
                                            : nullptr);
}

Term FindDifferentialVariable(Term integrand) {
  if (!integrand || Is(integrand, Kind::Integral)) return nullptr;
  if (EndsInDifferential(integrand)) return LastChild(integrand);
  for (int i = ChildCount(integrand) - 1; i >= FirstBodyChild(integrand); --i)
    if (Term variable = FindDifferentialVariable(Child(integrand, i))) return variable;
  return nullptr;
}

bool IsDifferentialProduct(Term term) { return EndsInDifferential(term) && ChildCount(term) == 2; }
